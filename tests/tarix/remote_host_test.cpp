// The transfer commands can access the folder of a remote host, but nothing else.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tarix/standin/control.h"
#include "tarix/standin/files.h"

using namespace tarix;

namespace {

// Shell commands that copy a file from or to a remote host: the file $2 of the host $1 to /tmp/fetched, or /tmp/sent to
// $2 on the host.
constexpr const char* fetches[] = {
    R"sh("$MOX_ROOT/usr/bin/scp" "me@[$1]:$2" "$MOX_ROOT/tmp/fetched")sh",
    R"sh("$MOX_ROOT/usr/bin/sftp" "me@[$1]:$2" "$MOX_ROOT/tmp/fetched")sh",
    R"sh(echo "ftp://me:word@$1/$2" | "$MOX_ROOT/bin/wget" -O "$MOX_ROOT/tmp/fetched" -i -)sh",
};
constexpr const char* sends[] = {
    R"sh("$MOX_ROOT/usr/bin/scp" "$MOX_ROOT/tmp/sent" "me@[$1]:$2")sh",
    R"sh(echo "put $MOX_ROOT/tmp/sent $2" | "$MOX_ROOT/usr/bin/sftp" -b - "me@[$1]")sh",
    R"sh(echo "host $1" | "$MOX_ROOT/bin/ncftpput" -f - -C "$MOX_ROOT/tmp/sent" "$2")sh",
};

constexpr struct Route {
    const char* host;
    const char* path;
    const char* leadsTo;
    bool isOpen = false;
} routes[] = {
    {"192.0.2.30", "file", "/remote/192.0.2.30/file", true},
    {"..", "file", "/file"},
    {".", "192.0.2.30/file", "/remote/192.0.2.30/file"},
    {"../etc", "file", "/etc/file"},
    {"192.0.2.30/../..", "file", "/file"},
    {"192.0.2.30", "../../file", "/file"},
};

bool succeeds(const char* line, const Route& route)
{
    const auto start = "export MOX_ROOT=" + path("/") + "; set -- " + route.host + ' ' + route.path + "; ";
    return system((start + line).c_str()) == 0;
}

TEST(RemoteHost, NeitherItsNameNorAPathLeadsOutOfItsFolder)
{
    reset();
    writeFile("/tmp/sent", "sent");
    for (const auto& route : routes) {
        SCOPED_TRACE(std::string(route.host) + ' ' + route.path);
        for (const char* line : fetches) {
            writeFile(route.leadsTo, "kept");
            EXPECT_EQ(succeeds(line, route), route.isOpen) << line;
            EXPECT_EQ(std::filesystem::remove(path("/tmp/fetched")), route.isOpen) << line;
        }
        std::filesystem::remove(path(route.leadsTo));
        for (const char* line : sends) {
            EXPECT_EQ(succeeds(line, route), route.isOpen) << line;
            EXPECT_EQ(std::filesystem::remove(path(route.leadsTo)), route.isOpen) << line;
        }
    }
}

} // namespace
