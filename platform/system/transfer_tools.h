// Prepares what scp, sftp and the FTP tools are given, so that no password is an argument and no character of a path
// has a special meaning.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/descriptor.h"

namespace mox {

// This script runs the tool that its arguments name.
constexpr char systemScript[] = "/tarix/lantrex/htdocs/vyx_system_script";

// Keeps a password for moxdaskpass, which the SSH client runs to ask for it. It is in a named pipe that only our own
// user can open, and so never on a disk, and gone when this process ends.
class PasswordOffer {
public:
    explicit PasswordOffer(std::string_view password);
    ~PasswordOffer();
    PasswordOffer(const PasswordOffer&) = delete;
    PasswordOffer& operator=(const PasswordOffer&) = delete;

    bool stands() const { return isFilled; }
    std::vector<std::string> environment() const; // of the SSH client

private:
    std::string pipeName() const { return folder + "/answers"; }

    std::string folder;
    Descriptor pipe;
    bool isMade = false;
    bool isFilled = false;
};

// Escape a path so that every character stands for itself: in a URL, and for the SSH tools, which split it at blanks or
// pass it to a shell at the other end.
std::string urlPath(std::string_view path);
std::string sshPath(std::string_view path);

// Splits a path into its folder, which ends in "/", and its file name. The folder of a bare name is "./". Returns
// nothing for a path that ends in "/".
struct FileLocation {
    std::string folder;
    std::string name;
};
std::optional<FileLocation> mox_ParseFileName(std::string_view path);

// Replaces everything but letters and digits by "%" and two hexadecimal digits.
std::string mox_ConvertSplChar(std::string_view text);

} // namespace mox
