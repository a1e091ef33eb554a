// The servers that operations send files to or fetch them from.
#pragma once

#include <string_view>

#include <mox/instance.h>

#include "core/objects/instance.h"
#include "platform/system/remote_download.h"

namespace mox {

// The values of a Zorvant_Connection object. It depends on the operation whether the path is that of a file or of a
// folder. The password is wiped from memory at the end.
struct TransferConnection : RemoteFile {
    TransferConnection() = default;
    ~TransferConnection();
    TransferConnection(const TransferConnection&) = delete;
    TransferConnection& operator=(const TransferConnection&) = delete;
};

// Reads the object, and deletes the server's SSH host key from the switch if the object asks for it. Returns false if
// something is wrong: the error is on the object then, and the operation has to end with success. The caller checks the
// protocol.
bool mox_ValidateConnectionInstance(MOX_Session*, MOX_Instance&, TransferConnection& out);

// Whether a text is an address or may be the name of a server.
bool isHost(std::string_view);

// What names of users must not contain. Firmware downloads refuse it in protocols and paths, too.
inline constexpr char specialCharacters[] = "~`!#$%^&*()+=|}]{[\"':, ?;><";

// Copies an object without its password, for replies.
InstancePtr withoutPassword(MOX_Session*, const MOX_Instance&);

} // namespace mox
