// Fetches files from another host by FTP, SCP or SFTP and installs them on this switch.
#pragma once

#include <string>

namespace mox {

struct RemoteFile {
    std::string protocol; // "ftp", or begins with "scp" or "sftp"
    std::string host;     // name or address
    std::string user;
    std::string password; // may be empty
    std::string path;     // a relative path starts in the user's own folder
    std::string port;     // empty: the protocol's standard port
};

struct Download {
    bool succeeded = false;
    std::string error; // what to tell the user; empty when the file came but could not be installed
};

// Downloads a text file without its carriage returns. Only the owner can read the target. Blocks until the transfer has
// ended.
Download mox_downloadFile(const RemoteFile&, const std::string& target);

// Downloads the configuration files that the platform asks for and installs them unchanged in /etc/tarix. The fabric id
// names the logical switch that they are for.
Download downloadFiles(const RemoteFile& folder, int fabricId);

} // namespace mox
