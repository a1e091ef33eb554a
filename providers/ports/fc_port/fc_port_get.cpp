// Zorvant_SwitchFCPort: how a port is read.
#include <cstdlib>

#include "platform/switch/switch_records.h"
#include "providers/common/service_errors.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "providers/ports/port_keys.h"
#include "tarix/isw.h"

namespace mox {

namespace {

// What the request says of a link whose need of buffers it wants to know: -2 for what it leaves out.
struct LinkPlan {
    int32_t speed = -2;
    int32_t distance = -2;
    int32_t frameSize = -2;

    explicit LinkPlan(std::span<const MOX_ValueMapEntry> entries)
    {
        for (const auto& entry : entries) {
            const std::string_view name = entry.mapId ? entry.mapId : "";
            const auto value = static_cast<int32_t>(strtol(entry.value ? entry.value : "", nullptr, 10));
            // The beginning of a name is enough.
            if (std::string_view("portBufSpeed").starts_with(name))
                speed = value;
            else if (std::string_view("portBufDistance").starts_with(name))
                distance = value;
            else if (std::string_view("portBufFrameSize").starts_with(name))
                frameSize = value;
        }
    }
};

// A plan that the platform refuses makes the whole request void.
bool hasPossiblePlan(FcPortGet& get)
{
    const auto* property = find(get.instance, ZORVANT_SWITCHFCPORT_PORTBUFFERS_ID);
    if (!property || mapsOf(*property).empty())
        return true;
    const int code = get.shared<BufferNeeds>().code;
    if (code >= 0)
        return true;
    addPropertyError(get.session, get.instance, *property->id, portAnswer(get.port, code));
    return false;
}

// An EX-port is read only while the FC router answers.
bool hasRouter(FcPortGet& get)
{
    constexpr int notRunning = -5;
    if (!get.isA(PortRecord::EX_PORT))
        return true;
    const auto& router = get.sharedByAll<RouterView>();
    if (router.portStatus != 0)
        addObjectError(get.session, get.instance, mox_get_fcr_errstr(router.portStatus));
    if (router.routeStatus == 0)
        return true;
    const char* text =
        router.routeStatus == notRunning ? "FC Router daemon is not running" : "Error retrieving routers information";
    get.reportOperation(platformError(router.routeStatus, text, MOX_ERROR, MOX_AREA_FC_ROUTE));
    return false;
}

} // namespace

RouterView::RouterView(const FcPortReading&)
{
    ExPort* found = nullptr;
    int count = 0;
    portStatus = isw_get_ex_ports(&found, &count);
    const std::unique_ptr<ExPort, decltype(&free)> owner(found, free);
    for (int i = 0; found && i < count; ++i)
        ports[found[i].port] = found[i].config;

    IswRoute* table = nullptr;
    count = 0;
    routeStatus = isw_get_routes(&table, &count);
    const std::unique_ptr<IswRoute, decltype(&free)> tableOwner(table, free);
    if (table)
        routes.assign(table, table + count);
    else if (routeStatus == 0)
        routeStatus = -1;
}

BufferNeeds::BufferNeeds(const FcPortGet& get)
{
    const auto* property = find(get.instance, ZORVANT_SWITCHFCPORT_PORTBUFFERS_ID);
    const LinkPlan plan(property ? mapsOf(*property) : std::span<const MOX_ValueMapEntry>());
    code = portCfgCalcBufferInfo(get.port, plan.distance, plan.speed, plan.frameSize, &needs, 0);
}

PortWords portSettings(int32_t port)
{
    PortWords settings;
    settings.status = fportGetCfgBm(switchHandle(), port, settings.words);
    return settings;
}

PortWords portCapabilities(int32_t port)
{
    PortWords capabilities;
    capabilities.status = fportGetCapBm(switchHandle(), port, capabilities.words);
    return capabilities;
}

mox_obj_err_t portError(int code, std::string_view text)
{
    return platformError(code, text, code < 0 ? MOX_ERROR : MOX_WARNING, MOX_AREA_PLATFORM_PORT);
}

mox_obj_err_t portAnswer(int32_t port, int code)
{
    char text[640] = "";
    portCfgFailureMsg(code, port, text, sizeof text);
    return portError(code, text);
}

const PortWords& FcPortGet::settings()
{
    if (!knownSettings)
        knownSettings = portSettings(port);
    return *knownSettings;
}

bool FcPortGet::hasSettings()
{
    const int status = settings().status;
    if (status != 0)
        report(platformError(status, "portGetCfgBm failed", MOX_ERROR, MOX_AREA_PLATFORM_PORT));
    return status == 0;
}

const PortWords& FcPortGet::capabilities()
{
    if (!knownCapabilities)
        knownCapabilities = portCapabilities(port);
    return *knownCapabilities;
}

SlotPort FcPortGet::place()
{
    if (!knownPlace) {
        knownPlace.emplace();
        fportGetSlot(handle, port, &knownPlace->slot, nullptr, &knownPlace->port);
    }
    return *knownPlace;
}

const Wwn& FcPortGet::wwn()
{
    if (!knownWwn)
        knownWwn = portWwn(port);
    return *knownWwn;
}

void readFcPort(FcPortReading& reading, MOX_Session* session, MOX_Instance& instance, int32_t port)
{
    const auto* record = isUserPort(port) ? usablePort(port) : nullptr;
    if (!record)
        return addObjectError(session, instance, libraryError(MOX_INVALID_PORT, "invalid port number."));
    FcPortGet get(session, instance, reading, port, *record);
    if (get.isRest() && isReservedForEncryption(port))
        return addObjectError(session, instance, reservedForEncryption);
    if (hasRouter(get) && hasPossiblePlan(get))
        check(getProperties(get, fcPortRules()));
}

} // namespace mox
