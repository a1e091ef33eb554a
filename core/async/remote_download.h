// Fetches files from another host by FTP, SCP or SFTP and installs them on this switch.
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

// Fetches the configuration files that the platform asks for from a remote folder, and installs them
// unchanged in /etc/tarix. The fabric id names the logical switch that they are for.
Download downloadFiles(const RemoteFile& folder, int fabricId);

} // namespace mox
