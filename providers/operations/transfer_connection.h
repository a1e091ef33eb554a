// The servers that operations send files to or fetch them from.
#pragma once

#include <mox/instance.h>

#include "core/async/remote_download.h"
#include "core/objects/instance.h"

namespace mox {

// What a Zorvant_Connection object says. The path is that of a file or of a folder, as the operation
// wants it; the password is wiped with the record.
struct TransferConnection : RemoteFile {
    TransferConnection() = default;
    ~TransferConnection();
    TransferConnection(const TransferConnection&) = delete;
    TransferConnection& operator=(const TransferConnection&) = delete;
};

// Reads the object, and makes the switch forget the SSH host key of the server if the object asks for
// it. False when something is wrong: the object then says what, and the operation ends with success.
// The protocol is for the operation to check.
bool mox_ValidateConnectionInstance(MOX_Session*, MOX_Instance&, TransferConnection& out);

// What a reply shows of an object that holds a login.
InstancePtr withoutPassword(MOX_Session*, const MOX_Instance&);

} // namespace mox
