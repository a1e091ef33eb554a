// Zorvant_RestTrunkShow: each port of the trunk groups, with the other end of its link.
#include <cstring>

#include <mox/ports.h>

#include "core/kit/enumeration.h"
#include "platform/daemon_request.h"
#include "providers/ports/trunks/classes.h"
#include "providers/ports/trunks/trunk_groups.h"
#include "tarix/fabric.h"
#include "tarix/isw.h"
#include "tarix/port_link.h"

using namespace mox;

namespace {

constexpr const auto& groupKey = ZORVANT_RESTTRUNKSHOW_TRUNKINDEX_ID;
constexpr const auto& portKey = ZORVANT_RESTTRUNKSHOW_SOURCEPORT_ID;

// ---- The other end of a link

constexpr int nameSize = 32;
// Both the daemon request in deviceAt and the limit that fabSetIpcTimeout hands out use this, so a
// change moves the two together.
constexpr int32_t secondsForFabric = 10;

// An empty domain means that none was found, which differs from domain 0 until findMember settles
// it. An empty name is looked up there by domain.
struct Neighbour {
    uint16_t port = 0;
    Wwn wwn{};
    std::optional<int32_t> domain;
    std::string name;
};

// If the edge switch cannot be read, the port is 65535, the WWN stays zero and the domain empty.
// If only its name fails, the rest is kept and the name left empty.
Neighbour edgeSwitchAt(int32_t port)
{
    IswEdge edge{};
    if (isw_get_edge_wwn_info(port, &edge) != 0)
        return {.port = UINT16_MAX};
    Neighbour neighbour{static_cast<uint16_t>(getPortByPWWN(edge.portWwn)), std::to_array(edge.switchWwn), edge.domain};
    // At most 31 characters are taken, so the name needs no terminating null.
    if (EdgeNeighbour named{}; isw_get_edge_nbrwwn_info(edge.switchWwn, &named) == 0)
        neighbour.name.assign(named.switchName, strnlen(named.switchName, nameSize - 1));
    return neighbour;
}

// Tries the domains in turn until one has the wanted WWN. With a limit of 240 that is 1 to 239, or
// 0 to 239 if the fabric allows domain 0.
std::optional<int32_t> domainOf(const Wwn& wanted)
{
    const auto& own = *switchRecord();
    const int32_t first = own.fabric.flags & FabricParameters::DOMAIN_ZERO_ALLOWED ? 0 : 1;
    for (int32_t domain = first; domain < own.domainLimit; ++domain) {
        // The WWN starts from zero for each domain, and a failed read is passed over, so nothing
        // left from an earlier domain can match.
        if (Wwn wwn{}; ffabGetWwn(switchHandle(), domain, wwn.data()) >= 0 && wwn == wanted)
            return domain;
    }
    return std::nullopt;
}

Neighbour switchAt(int32_t port)
{
    Wwn otherPort{};
    bestEffort(fgetNpPortName(switchHandle(), port, otherPort.data()));
    Neighbour neighbour{.port = static_cast<uint16_t>(getPortByPWWN(otherPort.data()))};
    // The node name has to be fetched before domainOf, which searches the fabric for exactly this
    // WWN.
    bestEffort(fgetNpNodeName(switchHandle(), port, neighbour.wwn.data()));
    neighbour.domain = domainOf(neighbour.wwn);
    return neighbour;
}

// Fills in no domain and no name, as the daemon's reply is read only for a WWN and a port. Since
// findMember asks about each member, a bad reply for one link refuses the request whichever port
// it names.
Neighbour deviceAt(const ObjectRequest& request, int32_t port)
{
    constexpr DaemonMessage whoIsThere{
        .service = "FABRIC_IPC", .number = 58, .replyRoom = 28, .seconds = secondsForFabric};
    const auto reply = askDaemon(whoIsThere, RecordWriter().i32(port));
    auto reader = reply.reader();
    Neighbour neighbour;
    neighbour.wwn = reader.at(8).wwn();
    neighbour.port = static_cast<uint16_t>(reader.u32());
    // This one check covers both reads above.
    if (!reader.ok())
        refuseProperty(request, groupKey, trunkError(MOX_OBJECT_NOT_FOUND, "Unable to fetch port deatils."));
    return neighbour;
}

// EX is tested before E, as in the performance class. What is neither is taken for a device.
Neighbour neighbourAt(const ObjectRequest& request, int32_t port)
{
    if (hasKind(port, PortRecord::EX_PORT))
        return edgeSwitchAt(port);
    return hasKind(port, PortRecord::E_PORT) ? switchAt(port) : deviceAt(request, port);
}

std::string nameOfDomain(int32_t domain)
{
    // The length is bounded by the buffer, so a name that fills all 32 bytes without a null is
    // still read correctly. A failed lookup gives an empty name.
    char name[nameSize]{};
    return fabGetName(domain, name, nameSize) < 0 ? "" : std::string(name, strnlen(name, nameSize));
}

// ---- Kinds of links

bool portIsFPort(int32_t port)
{
    // A port without a usable record is no F-port, so hasSwitch treats its link as one to a
    // switch.
    const auto* record = usablePort(port);
    return record && isFPort(*record);
}

bool isInterChassisLink(int32_t port)
{
    const auto* record = usablePort(port);
    // For a port that is neither usable nor plain, the flag is taken from the port of its trunk
    // area instead.
    if (!record && !isPlainPort(port))
        record = usablePort(getTrunkAreaFromPort(port));
    return record && record->attributes & PortRecord::ICL;
}

uint32_t addressOf(int32_t port)
{
    constexpr uint8_t shared = 19;
    const auto* record = usablePort(port);
    if (!record)
        return UINT32_MAX;
    // A port whose address byte is 19 has its own bits in the other byte: 64 there gives 64 | 19 =
    // 83. Any other address byte is used as it is.
    const uint8_t last = record->addressByte == shared ? record->sharedAddressByte | shared : record->addressByte;
    return fabGetID(switchRecord(), static_cast<uint8_t>(switchRecord()->domain), static_cast<uint8_t>(record->area),
                    last);
}

bool leadsToGateway(int32_t port)
{
    // Starts at 0 because the call's failure is tolerated; a failure that writes nothing then
    // leaves the link a plain F-port.
    int isGateway = 0;
    bestEffort(fswitchGetAGForPID(switchHandle(), addressOf(port), &isGateway));
    return isGateway != 0;
}

// ---- Properties

class MemberGet : public TrunkGet {
public:
    using TrunkGet::TrunkGet;

    // The other end of an F-port is a device, of which at best the WWN and the port are known.
    bool hasSwitch() const { return !portIsFPort(port); }
    // For a device, a first WWN byte of zero means that nothing is known of it. Links to switches
    // pass whatever their WWN.
    bool hasNeighbour() const { return hasSwitch() || neighbour.wwn[0] != 0; }

    int32_t port = 0;
    // Points into this object's own load, so the load must not be read again, nor the object
    // copied, while this is in use.
    const TrunkEntry* member = nullptr;
    Neighbour neighbour;
};

// Finds the member for the request's port. Asks for the other end of every link; the domain of the first one counts for
// all of them.
void findMember(MemberGet& get)
{
    int32_t trunkDomain = 0;
    for (const auto& member : membersIn(get.load)) {
        const auto port = static_cast<uint16_t>(member.port);
        auto neighbour = neighbourAt(get, port);
        // The address tells the first entry of the load from the others, as it does for the MASTER
        // property.
        if (&member == get.load.members)
            trunkDomain = neighbour.domain.value_or(0);
        // This test must stay below the lines above: if the request names the second port, the
        // first member's domain is still needed.
        if (port != get.port)
            continue;
        // With 5 as the first member's domain, a member found in domain 7 shows 5, and one without
        // a domain shows 0. From here on the domain has a value, which the next lines and
        // getNeighbourDomain rely on.
        neighbour.domain = neighbour.domain ? trunkDomain : 0;
        if (neighbour.name.empty())
            neighbour.name = nameOfDomain(*neighbour.domain);
        get.member = &member;
        get.neighbour = std::move(neighbour);
    }
}

void getOtherPort(MemberGet& get)
{
    get.hasNeighbour() ? get.value(get.neighbour.port) : get.unsupported();
}

void getNeighbourWwn(MemberGet& get)
{
    get.hasNeighbour() ? get.value(wwnText(get.neighbour.wwn.data())) : get.unsupported();
}

void getNeighbourName(MemberGet& get)
{
    get.hasSwitch() ? get.value(get.neighbour.name) : get.unsupported();
}

void getNeighbourDomain(MemberGet& get)
{
    get.hasSwitch() ? get.valueAs(mox_ptype_uint16, *get.neighbour.domain) : get.unsupported();
}

// EX ports are named before inter-chassis links, so a port that is both is an inter-fabric link.
// For any other kind of trunk no value is set here.
void getTrunkType(MemberGet& get)
{
    if (get.load.trunkKind == TrunkPerfRecord::F_PORT_TRUNK)
        get.value(leadsToGateway(get.port) ? "f-port-access-gateway" : "f-port");
    else if (get.load.trunkKind == TrunkPerfRecord::ISL_TRUNK)
        get.value(hasKind(get.port, PortRecord::EX_PORT) ? "inter-fabric-link"
                  : isInterChassisLink(get.port)         ? "inter-chassis-link"
                                                         : "inter-switch-link");
}

// These rules use the member pointer without a test, so they may run only after findMember has
// found the port.
constexpr PropertyRule<MemberGet> rules[] = {
    {RESTTRUNKSHOW_DESTPORT, getOtherPort},
    {RESTTRUNKSHOW_NEIGHBORWWN, getNeighbourWwn},
    {RESTTRUNKSHOW_NEIGHBORSWITCHNAME, getNeighbourName},
    {RESTTRUNKSHOW_NEIGHBORDOMAIN, getNeighbourDomain},
    {RESTTRUNKSHOW_LINKDESKEW, [](MemberGet& get) { get.value(get.member->deskew); }},
    {RESTTRUNKSHOW_MASTER, [](MemberGet& get) { get.value(get.member == get.load.members); }},
    {RESTTRUNKSHOW_TRUNKTYPE, getTrunkType},
};

// Tells a port that works alone from a wrong group number, for the error text only. If the port
// cannot be read, the answer is no.
bool isSingleLink(int32_t port)
{
    TrunkPerfRecord link{};
    return fabPortPerformance(port, &link) == 0 &&
           (link.trunkKind == TrunkPerfRecord::SINGLE_ISL || link.trunkKind == TrunkPerfRecord::SINGLE_F_PORT);
}

} // namespace

MOX_Result mox::mox_GetRestTrunkShowInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MemberGet get(session, *instance);
    const int32_t group = requiredGroup(get, groupKey, "missing GROUP property");
    const auto port = requiredKeyInteger(get, portKey, "Invalid Source Port in Request");
    // findMember compares the members with this, so it has to be set first.
    get.port = static_cast<int32_t>(port);
    if (!readGroup(get, groupKey, group))
        refuseProperty(get, groupKey, isSingleLink(get.port) ? trunkError(-13, "Not a Trunked Link.") : noSuchGroup);
    if (membersIn(get.load).empty())
        refuseProperty(get, groupKey, trunkError(MOX_OBJECT_NOT_FOUND, "NO Trunking Links."));
    findMember(get);
    if (!get.member)
        refuseProperty(get, portKey, trunkError(-12, "Given Port not part of the trunk."));
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateRestTrunkShowInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                       MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const int32_t trunk : mox_GetUnifiedTrunkList()) {
        // A new record for each trunk: one without a master keeps it empty and adds no keys,
        // instead of repeating the members of the trunk before.
        TrunkPerfRecord record{};
        const auto master = mox_GetUnifiedTrunkMaster(trunk);
        // One unreadable trunk ends the whole enumeration with an error. The master is looked up
        // by the platform's own number, with no 1 to take off as in readGroup.
        if (master && fabPortPerformance(getPortByPWWN(master->data()), &record) != 0)
            return list.error(trunkError(-8, "Internal Error Getting Trunk Info."));
        for (const auto& member : membersIn(record)) {
            auto& object = list.addBare();
            set(session, object, groupKey, trunk + 1);
            set(session, object, portKey, member.port);
        }
    }
    return list.finish(IfNone::AddEmptyList);
}

// Fills the caller's array, which needs room for two numbers, and returns that same array. It
// stands outside the unnamed namespace, so other files can link to it.
int32_t* fabSetIpcTimeout(int32_t timeLimit[2])
{
    timeLimit[0] = secondsForFabric;
    timeLimit[1] = 0;
    return timeLimit;
}
