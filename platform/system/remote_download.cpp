#include "platform/system/remote_download.h"

#include <ftw.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <string_view>
#include <vector>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/transfer_tools.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "tarix/cfgupdown.h"
#include "tarix/ls.h"

namespace mox {
namespace {

constexpr char installFolder[] = "/etc/tarix/";
constexpr char transferFailed[] = "Login/File Information Incorrect";

using Words = std::vector<std::string>;

// A private folder for the fetched files, in which nobody else can plant links.
class DownloadFolder {
public:
    DownloadFolder() : place(path("/tmp/mox_download.XXXXXX")), isMade(mkdtemp(place.data())) {}
    ~DownloadFolder()
    {
        const auto removeEntry = [](const char* name, const struct stat*, int, FTW*) { return remove(name); };
        if (isMade && nftw(place.c_str(), removeEntry, 4, FTW_DEPTH | FTW_PHYS) != 0)
            MOX_LOG(Important, "%s stays", place.c_str());
    }
    DownloadFolder(const DownloadFolder&) = delete;
    DownloadFolder& operator=(const DownloadFolder&) = delete;

    bool exists() const { return isMade; }
    const std::string& argument() const { return place; }
    std::string file(const std::string& name) const { return "/tmp" + place.substr(place.rfind('/')) + '/' + name; }

private:
    std::string place; // below the root folder of the switch
    bool isMade;
};

bool isFileName(std::string_view name)
{
    return !name.empty() && name != "." && name != ".." && name.find('/') == std::string_view::npos &&
           !hasControlCharacter(name);
}

// Whether the transfer tools will take no part of this for an option or for another line of input.
bool isSound(const RemoteFile& remote)
{
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    return !remote.host.empty() && isPlainArgument(remote.host) && isPlainArgument(remote.user) &&
           std::all_of(remote.port.begin(), remote.port.end(), isDigit) && !hasControlCharacter(remote.path);
}

// Runs a transfer tool. The command line is logged, so it must not hold a password.
bool transfer(const Words& command, ChildOptions options)
{
    options.timeLimit = std::chrono::minutes(30);
    Words words{systemScript};
    words.insert(words.end(), command.begin(), command.end());
    std::string line;
    for (const auto& word : words)
        line += word + ' ';
    MOX_LOG(Trace, "%s", line.c_str());
    const auto result = runChild(words, options);
    MOX_LOG(Trace, "state :%d", result.status);
    return result.succeeded();
}

// The tool reads the URL from its standard input, because the URL holds the password.
bool fetchByFtp(const RemoteFile& remote, const std::string& remotePath, const Words& toolOptions)
{
    const bool isIpv6 = remote.host.find(':') != std::string::npos;
    const auto host = isIpv6 ? '[' + remote.host + ']' : remote.host;
    const auto port = remote.port.empty() ? "" : ':' + remote.port;
    Words command{"/bin/wget", "-T", "60", "-t", "1"};
    command.insert(command.end(), toolOptions.begin(), toolOptions.end());
    command.insert(command.end(), {"-i", "-"});
    auto password = mox_ConvertSplChar(remote.password);
    ChildOptions options;
    options.input = format("ftp://%s:%s@%s%s/%s\n", mox_ConvertSplChar(remote.user).c_str(), password.c_str(),
                           host.c_str(), port.c_str(), urlPath(remotePath).c_str());
    const bool done = transfer(command, options);
    for (auto* secret : {&password, &options.input})
        explicit_bzero(secret->data(), secret->size());
    return done;
}

// Accepts and remembers the key of an unknown server, and refuses a changed key. A server that stops answering is given
// up after a minute, as with FTP. The remote path comes from sshPath().
bool fetchBySsh(const RemoteFile& remote, Words command, const std::string& remotePath, const Words& destination,
                const std::string& input = {})
{
    const PasswordOffer password(remote.password);
    if (!password.stands())
        return false;
    command.insert(command.end(), {"-oStrictHostKeyChecking=accept-new", "-oConnectTimeout=60",
                                   "-oServerAliveInterval=20", "-oServerAliveCountMax=3"});
    if (!remote.port.empty())
        command.push_back("-oPort=" + remote.port);
    command.insert(command.end(), {"--", remote.user + "@[" + remote.host + "]:" + remotePath});
    command.insert(command.end(), destination.begin(), destination.end());
    return transfer(command, {.environment = password.environment(), .input = input});
}

enum class Protocol { Ftp, Scp, Sftp, Unknown };

// "ftps" is not "ftp", which would send the password in the clear.
Protocol protocolOf(const RemoteFile& remote)
{
    if (remote.protocol == "ftp")
        return Protocol::Ftp;
    if (remote.protocol.starts_with("scp"))
        return Protocol::Scp;
    return remote.protocol.starts_with("sftp") ? Protocol::Sftp : Protocol::Unknown;
}

bool fetchFile(const RemoteFile& remote, const DownloadFolder& folder)
{
    switch (protocolOf(remote)) {
    case Protocol::Ftp:
        return fetchByFtp(remote, remote.path, {"-P", folder.argument()});
    case Protocol::Scp:
        return fetchBySsh(remote, {"/usr/bin/scp", "-q"}, sshPath(remote.path), {folder.argument()});
    default:
        Words command{"/usr/bin/sftp"};
        if (!remote.password.empty())
            command.push_back("-oPreferredAuthentications=password");
        return fetchBySsh(remote, command, sshPath(remote.path), {folder.argument()});
    }
}

bool fetchFiles(const RemoteFile& remote, const Words& names, const DownloadFolder& folder)
{
    const auto joined = [&names](auto escape) {
        std::string list;
        for (const auto& name : names)
            list += (list.empty() ? "" : ",") + escape(name);
        return list;
    };
    const auto remoteFolder = sshPath(remote.path) + '/';
    switch (protocolOf(remote)) {
    case Protocol::Ftp:
        return fetchByFtp(remote, remote.path + '/',
                          {"-P", folder.argument(), "-nd", "-l", "1", "-r", "-A", joined(std::identity())});
    case Protocol::Scp: {
        const auto list = joined(sshPath);
        return fetchBySsh(remote, {"/usr/bin/scp", "-q"}, remoteFolder + (names.size() == 1 ? list : '{' + list + '}'),
                          {folder.argument()});
    }
    default:
        std::string batch;
        for (const auto& name : names)
            batch += "get " + remoteFolder + sshPath(name) + ' ' + folder.argument() + "/\n";
        return fetchBySsh(remote, {"/usr/bin/sftp", "-oBatchMode=no", "-b", "-"}, sshPath(remote.path), {}, batch);
    }
}

// Asks the platform which files it needs. Empty when it does not answer.
Words wantedFiles(const RemoteFile& remote, int fabricId)
{
    const auto protocol = protocolOf(remote);
    P2aHost host{};
    host.protocol = protocol == Protocol::Ftp ? 1 : protocol == Protocol::Scp ? 2 : 0;
    host.flags = P2aHost::SEVERAL_FILES;
    host.logicalSwitch = ls_mgr_get_ls_id(fabricId);
    const auto chassisRole = callerVariable("CHASSIS_ROLEID");
    const int mode = !VF_ENABLED() ? 2 : !chassisRole.empty() && atoi(chassisRole.c_str()) >= 0 ? 1 : 0;
    char list[2048] = "";
    int32_t status = 0;
    if (p2a_files_send_receive(&host, list, 2, &status, mode, 0) < 0)
        return {};
    return splitList(textOfField(list));
}

bool install(const std::string& file, const std::string& target, bool asText)
{
    auto data = readFile(file);
    if (data && asText)
        std::erase(*data, '\r');
    if (data && writeFile(target, *data, 0600))
        return true;
    MOX_LOG(Important, "%s could not be installed as %s", file.c_str(), target.c_str());
    return false;
}

} // namespace

Download mox_downloadFile(const RemoteFile& remote, const std::string& target)
{
    const auto location = mox_ParseFileName(remote.path);
    if (!location || !isFileName(location->name))
        return {false, "Invalid File Name"};
    if (protocolOf(remote) == Protocol::Unknown)
        return {false, "Invalid protocol value"};
    const DownloadFolder folder;
    if (!isSound(remote) || !folder.exists() || !fetchFile(remote, folder))
        return {false, transferFailed};
    return {install(folder.file(location->name), target, true), ""};
}

Download downloadFiles(const RemoteFile& remote, int fabricId)
{
    if (protocolOf(remote) == Protocol::Unknown)
        return {false, "Invalid protocol value"};
    const auto names = wantedFiles(remote, fabricId);
    const DownloadFolder folder;
    const auto hasCome = [&](const std::string& name) { return readFile(folder.file(name)).has_value(); };
    if (names.empty() || !std::ranges::all_of(names, isFileName) || !isSound(remote) || !folder.exists() ||
        !fetchFiles(remote, names, folder) || !std::ranges::all_of(names, hasCome))
        return {false, transferFailed};
    for (const auto& name : names)
        if (!install(folder.file(name), installFolder + name, false))
            return {false, transferFailed};
    return {true, ""};
}

} // namespace mox
