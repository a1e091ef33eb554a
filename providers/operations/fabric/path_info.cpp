// PathInfo: lists the hops from this switch to another domain, and the way back if asked.
#include "core/kit/required.h"
#include "platform/big_endian.h"
#include "platform/ports/ports.h"
#include "providers/operations/diagnostics.h"
#include "providers/operations/fabric/classes.h"
#include "tarix/fabric_probes.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

constexpr int32_t noPort = -1;

struct Hop {
    int16_t domain;
    int16_t inPort;
    int16_t outPort;
    uint16_t bandwidth;
    bool hasNext;
    int16_t cost;
    std::string name;
};

PathInfoRequest mox_ValidatePathInfoParamsInstance(const ObjectRequest& request)
{
    const auto refuse = [&](const MOX_PropertyDesc& descriptor, const char* text) {
        refuseProperty(request, descriptor, libraryError(MOX_INVALID_PARAMETER, text));
    };
    const auto within = [&](const MOX_PropertyDesc& descriptor, int32_t lowest, int32_t highest, const char* fault) {
        const auto value = findInteger(request.instance, descriptor);
        if (value && (*value < lowest || *value > highest))
            refuse(descriptor, fault);
        return static_cast<int32_t>(value.value_or(-1));
    };
    const SwitchRecord limits = switchRecord() ? *switchRecord() : SwitchRecord{};

    PathInfoRequest path;
    path.sourcePort =
        within(ZORVANT_PATHINFOPARAMS_SRCPORT_ID, noPort, limits.userPorts, "Source Port value is incorrect ");
    if (path.sourcePort != noPort && portType(path.sourcePort) == PortMap::F_TRUNK)
        refuse(ZORVANT_PATHINFOPARAMS_SRCPORT_ID, "Source port is an F trunk port");
    if (!find(request.instance, ZORVANT_PATHINFOPARAMS_DESTDOMAINID_ID))
        refuseObject(request, MOX_MISSING_KEY, "Missing Destination DomainID");
    path.domain =
        within(ZORVANT_PATHINFOPARAMS_DESTDOMAINID_ID, 1, limits.domainLimit, "Destination domain Id is incorrect ");
    path.destinationPort =
        within(ZORVANT_PATHINFOPARAMS_DESTPORT_ID, noPort, limits.userPorts, "Destination PortId is incorrect ");
    path.fabricId = within(ZORVANT_PATHINFOPARAMS_FABRICID_ID, 1, UINT16_MAX, "FabricID property value is invalid");
    if (path.fabricId > 0)
        path.flags |= PathInfoRequest::FABRIC_GIVEN;
    if (findInteger(request.instance, ZORVANT_PATHINFOPARAMS_ISREVERSE_ID).value_or(0))
        path.flags |= PathInfoRequest::WAY_BACK;
    return path;
}

// Reads the hops of a reply. Returns nothing if the lengths or types of its records are wrong.
std::optional<std::vector<Hop>> hopsOf(RecordReader reply)
{
    constexpr size_t fixedPart = 24, longestName = 33;
    const int32_t total = reply.at(8).i16();
    const int32_t header = reply.at(15).u8();
    if (header == 0 || header > total || size_t(total) > reply.size())
        return std::nullopt;
    std::vector<Hop> hops;
    size_t place = header;
    do {
        const uint16_t type = reply.at(place).u16();
        const uint16_t length = reply.u16();
        auto record = reply.at(place).record(length);
        if (!reply.ok() || type != pathHopRecord || length < fixedPart || length == UINT16_MAX)
            return std::nullopt;
        hops.push_back({record.at(4).i16(), record.i16(), record.i16(), record.u16(), record.u16() != 0, record.i16(),
                        record.at(fixedPart).text(std::min(longestName, length - fixedPart))});
        place += length;
    } while (place < size_t(total) && hops.back().hasNext);
    return hops;
}

std::vector<Hop> trace(const ObjectRequest& request, const PathInfoRequest& path)
{
    constexpr int shortestPathReply = 48;
    const int room = msEstimatePathInfoSize(&path);
    if (room <= 0)
        fail(MOX_NO_RESOURCES);
    std::string bytes(room, '\0');
    int length = room;
    if (const int32_t code = pathinfoCLI(&path, sizeof path, bytes.data(), &length))
        refuseObject(request, applicationError(code, "Pathinfo failed : IPC Error"));

    RecordReader reply(bytes.data(), std::clamp(length, 0, room));
    if (length < shortestPathReply || reply.u32() != pathReplyMark)
        refuseObject(request, applicationError(-1, reply.at(0).text(reply.size())));
    auto hops = hopsOf(reply);
    if (!hops)
        refuseObject(request, applicationError(-1, "Invalid Path Info"));
    return std::move(*hops);
}

InstancePtr mox_CreatePathInfoObject(MOX_Session* session, const uint8_t* targetWwn, const Hop& hop, bool isWayBack,
                                     size_t position)
{
    auto object = newObject(session, targetWwn, ZORVANT_PATHINFO_ID);
    set(session, *object, ZORVANT_PATHINFO_HOP_ID, position);
    set(session, *object, ZORVANT_PATHINFO_ISREVERSE_ID, isWayBack);
    set(session, *object, ZORVANT_PATHINFO_DOMAINID_ID, hop.domain);
    set(session, *object, ZORVANT_PATHINFO_INPORT_ID, hop.inPort);
    set(session, *object, ZORVANT_PATHINFO_OUTPORT_ID, hop.outPort);
    set(session, *object, ZORVANT_PATHINFO_BANDWIDTH_ID, hop.bandwidth);
    set(session, *object, ZORVANT_PATHINFO_LINKCOST_ID, hop.cost);
    set(session, *object, ZORVANT_PATHINFO_NAME_ID, hop.name);
    return object;
}

} // namespace

MOX_Result mox::mox_PathInfo(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    const SoleInput input{ZORVANT_PATHINFOPARAMS_ID.name, "Invalid Class Name - Zorvant_PathInfoParams class expected",
                          "Invalid number of objects"};
    return withSoleInput(session, operation, input, [&](const ObjectRequest& request) {
        const auto path = mox_ValidatePathInfoParamsInstance(request);
        InstanceList answer;
        bool isWayBack = false;
        for (const auto& hop : trace(request, path)) {
            answer.add(mox_CreatePathInfoObject(session, targetWwn, hop, isWayBack, answer.size()));
            // The way back begins after the destination. Across fabrics a domain id may occur twice, so there it is
            // known by its missing output port.
            isWayBack |= path.flags & PathInfoRequest::FABRIC_GIVEN ? hop.outPort == noPort : hop.domain == path.domain;
        }
        addResults(*operation, answer.release());
    });
}
