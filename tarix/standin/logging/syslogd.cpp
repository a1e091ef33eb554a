// The syslog daemon's list of servers.
#include <cstdio>

#include "tarix/standin/call.h"
#include "tarix/standin/logging/syslog_servers.h"
#include "tarix/standin/mgmt/host_names.h"
#include "tarix/standin/presets.h"
#include "tarix/syslogd.h"

using namespace tarix;

namespace {

constexpr int plainPort = 514;
constexpr int securePort = 6514;

Syslog& forwarding()
{
    return model().part<Syslog>();
}

int removeServer(const char* address)
{
    const auto isIt = [&](const Syslog::Server& server) { return server.address == address; };
    return std::erase_if(forwarding().servers, isIt) ? SYSLOG_DONE : SYSLOG_NOT_CONFIGURED;
}

const PresetShare share(Stage::Settings, [](Preset) { forwarding().servers = {{"192.0.2.51", plainPort}}; });

} // namespace

int syslogdIpGetNew(SyslogServers* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *out = {};
    for (const auto& server : forwarding().servers) {
        if (out->count == syslogServerLimit)
            break;
        const int place = out->count++;
        snprintf(out->address[place], sizeof out->address[place], "%s", server.address.c_str());
        out->port[place] = server.port;
        out->secure[place] = server.secure;
    }
    return 0;
}

int syslogdIpAdd(const char* address, int port, int secure)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& servers = forwarding().servers;
    if (!isHostOrAddress(address) || port < 0 || port > UINT16_MAX)
        return SYSLOG_BAD_ADDRESS;
    if (secure && !forwarding().hasCertificate)
        return SYSLOG_NO_CERTIFICATE;
    const Syslog::Server server{address, port ? port : secure ? securePort : plainPort, secure != 0};
    if (const auto known = std::ranges::find(servers, address, &Syslog::Server::address); known != servers.end()) {
        if (known->port == server.port && known->secure == server.secure)
            return SYSLOG_ALREADY_CONFIGURED;
        *known = server;
        return SYSLOG_DONE;
    }
    if (servers.size() >= syslogServerLimit)
        return SYSLOG_TOO_MANY;
    servers.push_back(server);
    return SYSLOG_DONE;
}

int syslogdIpRemove(const char* address)
{
    const Call call(__func__);
    return call.fails ? call.code : removeServer(address);
}

int syslogdIpRemoveNew(const char* address)
{
    const Call call(__func__);
    return call.fails ? call.code : removeServer(address);
}

int syslogdIpClear()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    forwarding().servers.clear();
    return 0;
}

int syslogdFacilityGet()
{
    const Call call(__func__);
    return call.fails ? call.code : forwarding().facility;
}

int syslogdFacilitySet(int facility)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (facility < 0 || facility > 7)
        return -1;
    forwarding().facility = facility;
    return 0;
}

int syslogdGetSourceIP()
{
    const Call call(__func__);
    return call.fails ? call.code : forwarding().fromChassisAddress;
}

int syslogdUpdateSourceIP(int ofChassis)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (ofChassis != 0 && ofChassis != 1)
        return -1;
    forwarding().fromChassisAddress = ofChassis;
    return 0;
}
