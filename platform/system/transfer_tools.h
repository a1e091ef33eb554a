// What scp, sftp and the FTP tools are given, so that no password is an argument and no path means more than itself.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/system/descriptor.h"

namespace mox {

// Runs the tool that its arguments name.
constexpr char systemScript[] = "/tarix/lantrex/htdocs/vyx_system_script";

// Keeps a password where moxdaskpass reads it when the SSH client asks: in memory that only
// processes of our own user can open.
class PasswordOffer {
public:
    explicit PasswordOffer(std::string_view password);
    bool stands() const { return written; }
    std::vector<std::string> environment() const; // of the SSH client

private:
    Descriptor file;
    bool written;
};

bool hasControlCharacter(std::string_view);

// A path of which every character means itself: in a URL, and to the SSH tools, which split it at
// blanks or hand it to a shell at the other end.
std::string urlPath(std::string_view path);
std::string sshPath(std::string_view path);

} // namespace mox
