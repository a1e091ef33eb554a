#include "providers/operations/transfer_connection.h"

#include <cstring>
#include <string_view>
#include <mox/classes/identity_ssh.h>

#include "core/kit/provider.h"
#include "core/objects/secrets.h"
#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/system/child.h"
#include "platform/text/addresses.h"
#include "providers/operations/classes.h"

namespace mox {
namespace {

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool isUser(std::string_view text)
{
    return isPlainArgument(text, 128) && text.find_first_of(specialCharacters) == std::string_view::npos;
}

template <size_t longest>
bool isAtMost(std::string_view text)
{
    return text.size() <= longest;
}

// The texts that every connection must have, in the order in which they are checked.
constexpr struct {
    const MOX_PropertyDesc& property;
    std::string RemoteFile::*field;
    bool (*accepts)(std::string_view);
    const char* refusal;
    const char* withoutValue = refusal;
} texts[] = {
    {ZORVANT_CONNECTION_PROTOCOL_ID, &RemoteFile::protocol, isAtMost<127>, "Protocol value is incorrect "},
    {ZORVANT_CONNECTION_HOSTIP_ID, &RemoteFile::host, isHost, "Ip address/domain verification failed",
     "Host IP value is incorrect "},
    {ZORVANT_CONNECTION_USER_ID, &RemoteFile::user, isUser, "User name is incorrect "},
    {ZORVANT_CONNECTION_PASSWORD_ID, &RemoteFile::password, isAtMost<128>, "Password value is incorrect "},
    {ZORVANT_CONNECTION_PATH_ID, &RemoteFile::path, [](std::string_view path) { return isPlainArgument(path, 1024); },
     "Path value is incorrect "},
};

// Reads the object in steps. A step returns false if it has put an error on the object.
struct Reading {
    MOX_Session* session;
    MOX_Instance& object;
    TransferConnection& out;

    bool refuse(const MOX_PropertyDesc& property, std::string_view text) const
    {
        addPropertyError(session, object, property, libraryError(MOX_INVALID_PARAMETER, text));
        return false;
    }

    bool takeTexts() const
    {
        for (const auto& text : texts) {
            const auto* property = find(object, text.property);
            if (!property) {
                const auto missing = format("Missing %s property", text.property.name);
                addObjectError(session, object, libraryError(MOX_MISSING_KEY, missing));
                return false;
            }
            if (!property->value.string)
                return refuse(text.property, text.withoutValue);
            if (!text.accepts(property->value.string))
                return refuse(text.property, text.refusal);
            out.*text.field = property->value.string;
        }
        return true;
    }

    bool takePort() const
    {
        const auto port = findInteger(object, ZORVANT_CONNECTION_PORT_ID);
        if (!port)
            return true;
        if (*port < 1 || *port > 65535)
            return refuse(ZORVANT_CONNECTION_PORT_ID, "Valid range of port is 1-65535");
        out.port = std::to_string(*port);
        return true;
    }

    bool forgetHostKey() const
    {
        if (!findInteger(object, ZORVANT_CONNECTION_DELETESSHKEY_ID).value_or(0))
            return true;
        // In the list of known hosts, these names stand for several servers.
        if (out.host == "all" || out.host.find(',') != std::string::npos) {
            addObjectError(session, object,
                           libraryError(MOX_INVALID_PARAMETER, "Error while attempting to delete the SSH Key"));
            return false;
        }
        const auto wwn = switchWwn();
        const auto known = newObject(session, wwn.data(), ZORVANT_SSHUTIL_KNOWNHOST_ID);
        set(session, *known, ZORVANT_SSHUTIL_KNOWNHOST_REMOTEHOSTNAME_ID, knownName());
        const auto result = MOX_DeleteInstance(session, known.get(), wwn.data());
        char reason[256] = "";
        if (MOX_CheckErrors(&result, known.get(), 0, nullptr, reason, sizeof reason) != 0)
            MOX_LOG(Failure, "No SSH host key of %s was deleted: %s", out.host.c_str(), reason);
        return true;
    }

    // Returns the server's name as the SSH client stores it.
    std::string knownName() const
    {
        const bool isSsh = out.protocol == "scp" || out.protocol == "sftp";
        const std::string standardPort = isSsh ? "22" : out.protocol == "ftp" ? "21" : out.port;
        return out.port.empty() || out.port == standardPort ? out.host : '[' + out.host + "]:" + out.port;
    }
};

} // namespace

bool isHost(std::string_view text)
{
    const std::string host(text);
    if (host.empty() || !isPlainArgument(text, 253))
        return false;
    return isLetter(host[0]) || mox_validate_ip(host.c_str()) || validateDNSName(host.c_str()) == 0;
}

TransferConnection::~TransferConnection()
{
    explicit_bzero(password.data(), password.size());
}

bool mox_ValidateConnectionInstance(MOX_Session* session, MOX_Instance& object, TransferConnection& out)
{
    const Reading reading{session, object, out};
    return reading.takeTexts() && reading.takePort() && reading.forgetHostKey();
}

InstancePtr withoutPassword(MOX_Session* session, const MOX_Instance& object)
{
    auto copy = newObject(session, object.targetWwn, object.classId);
    for (const auto& property : object.properties) {
        if (isSecret(*property->id))
            continue;
        const MOX_Property shown{property->id, copyValue(property->id->type, property->value), property->unsupported};
        check(MOX_AddProperty(session, copy.get(), &shown));
    }
    return copy;
}

} // namespace mox
