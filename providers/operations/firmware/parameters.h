// What a request for a firmware download asks for.
#pragma once

#include <string_view>

#include "providers/operations/transfer_connection.h"

namespace mox {

struct FirmwareRequest : TransferConnection {
    bool staged = false; // downloaded, and activated by a later request
    bool activate = false;
    bool sync = false; // of the standby processor with the active one
    bool cleanInstall = false;
};

// What is wrong ends the method, as refuse() does. It is left for those who poll; most of it on the object too.
void mox_ValidateFwdlParamsInstance(MOX_Session*, MOX_Instance&, FirmwareRequest& out);

// A download is running, or the check before it.
bool isFirmwareBusy();

// Tells those who poll why nothing was started.
void mox_add_validation_err(std::string_view text);

} // namespace mox
