// Zorvant_syslogserver: the servers that the logs are forwarded to.
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/system/child.h"
#include "platform/system/settle.h"
#include "providers/logging/log_administration.h"
#include "providers/logging/settings/classes.h"
#include "tarix/syslogd.h"

namespace mox {

using namespace logging;
using namespace std::chrono_literals;

namespace {

constexpr int32_t plainPort = 514;
constexpr int32_t portOfNewServer = 6514;

constexpr Word<> answerTexts[] = {
    {"Address/Host name already configured", SYSLOG_ALREADY_CONFIGURED},
    {"Maximum number of addresses exceeded", SYSLOG_TOO_MANY},
    {"Not a valid IP address/hostname", SYSLOG_BAD_ADDRESS},
    {"No syslogd address/hostname configured", SYSLOG_NOT_CONFIGURED},
    {"Failure in hostname resolution", SYSLOG_UNRESOLVED},
    {"Name or service not known In Case of host name, configure the DNS server using dnsconfig command",
     SYSLOG_NO_NAME_SERVER},
    {"Failed to get server CA certificate file stat", SYSLOG_CERTIFICATE_UNREADABLE},
    {"Server CA certificate is required before configuring secure syslog server IP", SYSLOG_NO_CERTIFICATE},
};

MOX_Result syslog_mox_print_msg(int answer)
{
    if (answer == SYSLOG_DONE)
        return success();
    return failure(MOX_INVALID_PARAMETER, wordOfValue(answerTexts, answer, "Unable to process this operation"));
}

struct Server {
    std::string address;
    int32_t port = portOfNewServer;
    bool secure = false;

    bool operator==(const Server&) const = default;
    int add() const { return syslogdIpAdd(address.c_str(), port, secure); }
    int32_t shownPort() const { return port ? port : plainPort; }
};

struct ServerList {
    ServerList()
    {
        SyslogServers record{};
        status = syslogdIpGetNew(&record);
        for (int i = 0; status == 0 && i < std::min(record.count, syslogServerLimit); ++i)
            servers.push_back({std::string(textOfField(record.address[i])), record.port[i], record.secure[i] > 0});
    }

    const Server* find(std::string_view address) const
    {
        const auto found = std::ranges::find(servers, address, &Server::address);
        return found == servers.end() ? nullptr : &*found;
    }

    int status;
    std::vector<Server> servers;
};

// Adds a server or changes its settings. If the daemon keeps answering that it has the server already, the server is
// removed and added again. If that fails, it gets its old settings back.
int store(const Server& server, const ServerList& before)
{
    constexpr int tries = 5;
    for (int i = 0; i < tries; ++i) {
        if (const int answer = server.add(); answer != SYSLOG_ALREADY_CONFIGURED)
            return answer;
        letSettle(2s);
    }
    if (before.status != 0)
        return SYSLOG_ALREADY_CONFIGURED; // its old settings are not known, so it must not be removed
    MOX_LOG(Trace, "Address/Hostname %s is already configured.Remove and configure it", server.address.c_str());
    bestEffort(syslogdIpRemove(server.address.c_str())); // if this fails, so does the next call
    letSettle(1s);
    const int answer = server.add();
    MOX_LOG(Trace, "Server %s is update/added with rc: %d", server.address.c_str(), answer);
    if (const auto* former = before.find(server.address); former && answer != SYSLOG_DONE)
        bestEffort(former->add());
    return answer;
}

enum class Mode { Add, Update };

MOX_Result mox_AddSyslogadminInstance(const MOX_Instance& instance, Mode mode)
{
    const auto* key = find(instance, ZORVANT_SYSLOGSERVER_SYSLOGSERVERINFO_ID);
    if (!key)
        return failure(MOX_INVALID_PARAMETER);
    openEventLog();
    const ServerList list;
    const auto* stored = list.find(textOf(*key));
    if (stored && mode == Mode::Add)
        return failure(MOX_INVALID_PARAMETER, "cannot add, server already exists");
    if (!stored && mode == Mode::Update)
        return failure(MOX_INVALID_PARAMETER, "cannot update, server not found");

    Server server = stored ? *stored : Server{std::string(textOf(*key))};
    if (const auto secure = findInteger(instance, ZORVANT_SYSLOGSERVER_SECUREMODE_ID))
        server.secure = *secure == 1;
    const auto givenPort = findInteger(instance, ZORVANT_SYSLOGSERVER_PORT_ID);
    const int64_t port = givenPort.value_or(server.port);
    if ((givenPort || server.secure) && (port < 1 || port > UINT16_MAX))
        return failure(MOX_INVALID_PARAMETER, "Invalid Port , Range 1..65535");
    if (stored && server.secure == stored->secure && (port == stored->port || port == stored->shownPort()))
        return success();
    server.port = static_cast<int32_t>(port);
    if (server.address.empty())
        return failure(MOX_INVALID_PARAMETER, "Failed to set server");
    if (!isPlainArgument(server.address, sizeof SyslogServers{}.address[0] - 1))
        return syslog_mox_print_msg(SYSLOG_BAD_ADDRESS);
    check(syslog_mox_print_msg(store(server, list)));
    MOX_LOG(Trace, "%s syslog server adress:%s port:%d secure mode:%d", stored ? "Update" : "Add",
            server.address.c_str(), server.port, server.secure);
    return success();
}

} // namespace

} // namespace mox

MOX_Result mox::mox_GetSyslogadminInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    openEventLog();
    const auto* key = find(*instance, ZORVANT_SYSLOGSERVER_SYSLOGSERVERINFO_ID);
    if (!key)
        return success();
    const ServerList list;
    const auto* server = list.find(textOf(*key));
    if (!server) {
        const char* text = list.status ? "failed to get syslog server list" : "Server not added in syslog server list";
        addObjectError(session, *instance, applicationError(list.status, text));
        return failure(list.status ? MOX_INVALID_PARAMETER : MOX_NO_DATA, text);
    }
    setIfAsked(*instance, ZORVANT_SYSLOGSERVER_PORT_ID, server->shownPort());
    setIfAsked(*instance, ZORVANT_SYSLOGSERVER_SECUREMODE_ID, server->secure);
    return success();
}

MOX_Result mox::mox_EnumerateSyslogIpInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const ServerList stored;
    if (stored.status != 0)
        return list.error(libraryError(MOX_NOT_FOUND, "Failed to get syslog server list"));
    for (const auto& server : stored.servers) {
        auto& object = list.addBare();
        set(session, object, ZORVANT_SYSLOGSERVER_SYSLOGSERVERINFO_ID, server.address);
        set(session, object, ZORVANT_SYSLOGSERVER_PORT_ID, server.shownPort());
        set(session, object, ZORVANT_SYSLOGSERVER_SECUREMODE_ID, server.secure);
        MOX_LOG(Trace, "syslog server adress:%s port:%d secure mode:%d", server.address.c_str(), server.shownPort(),
                server.secure);
    }
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox::mox_EnumerateSyslogadminInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return enumerateThroughKeys(session, id, targetWwn, out);
}

MOX_Result mox::mox_CreateSyslogadminInstance(MOX_Session*, MOX_Instance* instance, const uint8_t*)
{
    return mox_AddSyslogadminInstance(*instance, Mode::Add);
}

MOX_Result mox::mox_SetSyslogadminInstance(MOX_Session*, MOX_Instance* instance, const uint8_t*)
{
    return mox_AddSyslogadminInstance(*instance, Mode::Update);
}

MOX_Result mox::mox_DeleteSyslogadminInstance(MOX_Session*, MOX_Instance* instance, const uint8_t*)
{
    const auto address = findText(*instance, ZORVANT_SYSLOGSERVER_SYSLOGSERVERINFO_ID);
    if (!address)
        return failure(MOX_INVALID_PARAMETER, "Missing Key Property");
    return syslog_mox_print_msg(syslogdIpRemoveNew(std::string(*address).c_str()));
}
