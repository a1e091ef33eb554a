// Zorvant_SwitchFCPort: reading a port.
#include <cstdlib>

#include "platform/switch/switch_records.h"
#include "providers/common/service_errors.h"
#include "providers/fcr/fcr.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "providers/ports/port_keys.h"
#include "tarix/isw.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// The link for which a request wants to know the buffers that it would need. -2 stands for what the request leaves out.
struct LinkPlan {
    int32_t speed = -2;
    int32_t distance = -2;
    int32_t frameSize = -2;

    explicit LinkPlan(std::span<const MOX_ValueMapEntry> entries)
    {
        for (const auto& entry : entries) {
            const auto name = idOfEntry(entry);
            const long long given = strtoll(textOfEntry(entry).data(), nullptr, 10);
            const auto value = static_cast<int32_t>(std::clamp<long long>(given, INT32_MIN, INT32_MAX));
            // Names may be abbreviated.
            if (std::string_view("portBufSpeed").starts_with(name))
                speed = value;
            else if (std::string_view("portBufDistance").starts_with(name))
                distance = value;
            else if (std::string_view("portBufFrameSize").starts_with(name))
                frameSize = value;
        }
    }
};

// Whether the platform accepts the link that the request describes, if it describes one. Otherwise nothing is read.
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

// The tables of the FC router: EX-ports, and routes by port.
struct ExPorts {
    explicit ExPorts(const FcPortReading&)
    {
        ExPort* found = nullptr;
        int count = 0;
        isListed = isw_get_ex_ports(&found, &count) == 0 && found;
        const Allocated<ExPort> owner(found);
        for (int i = 0; isListed && i < count; ++i)
            byPort.try_emplace(found[i].port, found[i].config);
    }

    bool isListed;
    std::map<int32_t, ExPortConfig> byPort;
};

struct Routes {
    explicit Routes(const FcPortReading&)
    {
        IswRoute* found = nullptr;
        int count = 0;
        code = isw_get_routes(&found, &count);
        const Allocated<IswRoute> owner(found);
        if (code == 0 && !found)
            code = -1;
        for (int i = 0; code == 0 && i < count; ++i)
            byPort.emplace(found[i].port, found[i]);
    }

    int code;
    std::multimap<int32_t, IswRoute> byPort;
};

// Whether the FC router answers, without which an EX-port cannot be read.
bool hasRouter(FcPortGet& get)
{
    if (!get.isA(PortRecord::EX_PORT))
        return true;
    if (get.exPort().code != 0)
        addObjectError(get.session, get.instance, mox_get_fcr_errstr(get.exPort().code));
    const int code = get.sharedByAll<Routes>().code;
    if (code == 0)
        return true;
    get.reportOperation(fcr::readError(code, "Error retrieving routers information", fcr::notRunning));
    return false;
}

} // namespace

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
    return portError(code, portCodeText(port, code));
}

mox_obj_err_t unknownCapabilities(int code)
{
    return portFailure(code, "portGetCapBm failed");
}

std::string portCodeText(int32_t port, int code)
{
    char text[640] = "";
    portCfgFailureMsg(code, port, text, sizeof text);
    return std::string(textOfField(text));
}

bool endsTunnel(const PortRecord& record)
{
    if (record.kind & PortRecord::E_PORT && record.attributes & PortRecord::EXTENSION)
        return true;
    return record.kind & PortRecord::EX_PORT && record.kind & KIND_VIRTUAL && !(record.flags & PortRecord::ACTIVE) &&
           record.attributes & PortRecord::VE_PORT;
}

bool FcPortGet::isLogical() const
{
    return fportLogicalPort(handle, port) != 0;
}

bool FcPortGet::isIcl() const
{
    return fportICLPort(handle, port) != 0;
}

bool FcPortGet::isFcoe() const
{
    return fportFcoEPort(handle, port) != 0;
}

bool FcPortGet::isDport()
{
    return settings().has(PortConfig::dport) || record.dportState & PortRecord::DPORT;
}

bool FcPortGet::hasApplicationHeader()
{
    return capabilities().has(PortCapability::applicationHeader) ||
           capabilities().has(PortCapability::applicationHeaderOld);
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
        report(portFailure(status, "portGetCfgBm failed"));
    return status == 0;
}

const PortWords& FcPortGet::capabilities()
{
    if (!knownCapabilities)
        knownCapabilities = portCapabilities(port);
    return *knownCapabilities;
}

bool FcPortGet::hasCapabilities()
{
    const int status = capabilities().status;
    if (status != 0)
        report(unknownCapabilities(status));
    return status == 0;
}

const ExPortAnswer& FcPortGet::exPort()
{
    if (knownExPort)
        return *knownExPort;
    auto& answer = knownExPort.emplace();
    if (!isA(PortRecord::EX_PORT))
        return answer;
    const auto* all = reading.ofAllPorts ? &sharedByAll<ExPorts>() : nullptr;
    if (!all || !all->isListed)
        answer.code = isw_get_ex_cfg(port, &answer.config);
    else if (const auto listed = all->byPort.find(port); listed != all->byPort.end())
        answer.config = listed->second;
    return answer;
}

bool FcPortGet::hasExPortConfig()
{
    const int code = exPort().code;
    if (code != 0)
        report(mox_get_fcr_errstr(code));
    return code >= 0;
}

std::vector<const IswRoute*> FcPortGet::routesFrom(int32_t domain)
{
    std::vector<const IswRoute*> found;
    for (auto [route, end] = sharedByAll<Routes>().byPort.equal_range(port); route != end; ++route) {
        if (fcr::isDomain(domain) && static_cast<int32_t>(route->second.routerAddress >> 16 & 0xff) == domain)
            found.push_back(&route->second);
    }
    return found;
}

const PortPlace& FcPortGet::place()
{
    if (!knownPlace) {
        knownPlace.emplace(PortPlace{{-1, -1}});
        fportGetSlot(handle, port, &knownPlace->slot, &knownPlace->subslot, &knownPlace->port);
    }
    return *knownPlace;
}

int32_t FcPortGet::bladeId() const
{
    int id = 0;
    bestEffort(fGetBladeID(handle, switchGetPhySlotNum(port), &id));
    return id;
}

const Wwn& FcPortGet::wwn()
{
    if (!knownWwn)
        knownWwn = portWwn(port);
    return *knownWwn;
}

void mox_getport(FcPortReading& reading, MOX_Session* session, MOX_Instance& instance, int32_t port)
{
    const auto* record = isUserPort(port) ? usablePort(port) : nullptr;
    if (!record)
        return addObjectError(session, instance, libraryError(MOX_INVALID_PORT, "invalid port number."));
    FcPortGet get(session, instance, reading, port, *record);
    if (get.isRest() && isReservedForEncryption(port))
        return addObjectError(session, instance, reservedForEncryption);
    if (!hasRouter(get) || !hasPossiblePlan(get))
        return;
    if (get.isRest()) {
        if (!usablePort(port)) // a blade can be removed at any time
            addOperationError(session, instance, MOX_OP_GET,
                              portFailure(-1, "Failed to retrieve the port information"));
        measureBuffers(get);
    }
    check(getProperties(get, fcPortRules()));
}

} // namespace mox
