// Fetches a file from another host by FTP, SCP or SFTP and installs it on this switch.
#pragma once

#include <string>

namespace mox {

struct RemoteFile {
    std::string protocol; // begins with "ftp", "scp" or "sftp"
    std::string host;     // name or address
    std::string user;
    std::string password; // may be empty
    std::string path;     // without a folder: in the user's own one
    std::string port;     // empty: the protocol's
};

struct Download {
    bool succeeded = false;
    std::string error; // what to tell the user; empty when the file came but could not be installed
};

// The target, which only its owner can read, gets the file without its carriage returns. Blocks until the transfer has
// ended.
Download mox_downloadFile(const RemoteFile&, const std::string& target);

} // namespace mox
