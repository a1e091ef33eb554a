// The parameters of a request for a firmware download.
#pragma once

#include <string_view>

#include "providers/operations/transfer_connection.h"

namespace mox {

struct FirmwareRequest : TransferConnection {
    bool staged = false; // only downloaded; a later request activates it
    bool activate = false;
    bool sync = false; // copies the firmware of the active processor to the standby processor
    bool cleanInstall = false;
};

// Reads the parameters. If one is wrong, the method ends, as with refuse(). Clients that poll find the error, and most
// errors are on the object too.
void mox_ValidateFwdlParamsInstance(MOX_Session*, MOX_Instance&, FirmwareRequest& out);

// Whether a firmware download, or the check before it, is running.
bool isFirmwareBusy();

// Stores the reason why no download was started, for clients that poll.
void mox_add_validation_err(std::string_view text);

} // namespace mox
