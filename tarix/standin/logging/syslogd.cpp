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
    if (!isHostName(address) || port < 0 || port > UINT16_MAX)
        return SYSLOG_BAD_ADDRESS;
    if (std::ranges::count(servers, address, &Syslog::Server::address))
        return SYSLOG_ALREADY_CONFIGURED;
    if (servers.size() >= syslogServerLimit)
        return SYSLOG_TOO_MANY;
    servers.push_back({address, port ? port : secure ? securePort : plainPort, secure != 0});
    return SYSLOG_DONE;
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
