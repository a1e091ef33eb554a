// Zorvant_zone: zones, including peer zones.
#include <algorithm>

#include "providers/fabric/zoning/classes.h"
#include "providers/fabric/zoning/zoning.h"

using namespace mox;

namespace {

const ZoningClass zones = {
    .type = ZONING_ZONE,
    .name = ZORVANT_ZONE_ZONENAME_ID,
    .members = ZORVANT_ZONE_ZONEMEMBER_ID,
    .memberKind = "entry-name",
    .nameTooLong = "Zone name is too long",
    .membersMissing = "Missing zone-member attribute in the request",
    .membersEmpty = "Invalid or missing zone members in the zone object",
    .memberInvalid = "Invalid attribute in the zone object",
};

enum ZoneType : int32_t {
    ORDINARY_ZONE = 0,
    PEER_ZONE = 1,
    TARGET_DRIVEN_ZONE = 2, // a peer zone that a device creates and changes itself
};

[[noreturn]] void refuseZone(const ZoningListRequest& request, const char* text)
{
    request.refuse(MOX_INVALID_PARAMETER, format("%s - %s", text, request.name.c_str()));
}

[[noreturn]] void refuseWithoutPrincipal(const ZoningListRequest& request, int32_t code)
{
    request.refuse(code, request.name + ": zonecreate not allowed without principal member");
}

// ---- The type

int32_t allowedType(const ZoningRequest& request, int32_t type)
{
    if (type == TARGET_DRIVEN_ZONE && request.opcode != MOX_OP_DELETE)
        request.refuse(MOX_INVALID_PARAMETER, "This operation is not allowed for Target Driven Peer Zones");
    return type;
}

std::optional<int64_t> mox_GetZoneTypeProperty(const ZoningRequest& request)
{
    const auto code = findInteger(request.instance, ZORVANT_ZONE_ZONETYPE_ID);
    if (!code)
        return {};
    if (*code > TARGET_DRIVEN_ZONE)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid zone type in the request");
    return allowedType(request, static_cast<int32_t>(*code));
}

std::optional<int64_t> mox_GetZoneTypeStringProperty(const ZoningRequest& request)
{
    const auto* property = find(request.instance, ZORVANT_ZONE_ZONETYPESTRING_ID);
    if (!property)
        return {};
    for (const int32_t type : {ORDINARY_ZONE, PEER_ZONE, TARGET_DRIVEN_ZONE}) {
        if (textOf(*property) == rest_zone_get_zonetype_string(type))
            return allowedType(request, type);
    }
    request.refuse(MOX_INVALID_PARAMETER, "Invalid zone-type-string specified in the request");
}

bool isPeerZone(const ZoningRequest& request)
{
    const auto code = mox_GetZoneTypeProperty(request);
    return request.agreed({code, mox_GetZoneTypeStringProperty(request)},
                          "'zone-type' and 'zone-type-string' fields do not convey the same type") == PEER_ZONE;
}

// ---- The members

bool isPrincipal(const MOX_ValueMapEntry& member)
{
    return isMember(member, "principal-entry-name");
}

bool hasPrincipal(const ZoningListRequest& request)
{
    return std::ranges::any_of(request.members(), isPrincipal);
}

// Builds the member text of a peer zone: a member with which the zoning service marks such zones, the principal
// members, then the others. Returns no text when a member is invalid.
std::optional<std::string> check_populate_peer_zone(ZoningListRequest& request)
{
    std::string principals, others;
    for (const auto& member : request.members()) {
        if (!isPrincipal(member) && !isMember(member, zones.memberKind))
            return {};
        appendMember(isPrincipal(member) ? principals : others, member);
    }
    if (!principals.empty() && !others.empty())
        principals += ';';
    std::vector<char> mark(principals.size() + others.size() + 256); // the service is not told the size
    const int32_t result = znCreatePeerZnPropMbr(!hasPrincipal(request), orNull(principals), orNull(others),
                                                 mark.data(), request.newStatus());
    request.check(result != 0 ? result : request.status.errNum);
    return mark.data() + (';' + principals) + others;
}

std::string readMembers(ZoningListRequest& request, bool isPeer)
{
    if (const auto text = isPeer ? check_populate_peer_zone(request) : request.memberText())
        return *text;
    if (request.opcode == MOX_OP_DELETE)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid zone members in the zone object");
    if (isPeer && request.opcode == MOX_OP_SET)
        request.refuse(
            platformError(-1, std::string(zones.memberInvalid) + " - " + request.name, MOX_ERROR, MOX_AREA_ZONE));
    refuseZone(request, zones.memberInvalid);
}

// Adds members to a peer zone. Unless the zone exists, the request needs a principal member.
void addPeers(ZoningListRequest& request, const std::string& members)
{
    const int32_t result = request.add(members);
    if (result != 0 && request.status.errNum == ZONING_ERROR_NO_PRINCIPAL)
        refuseWithoutPrincipal(request, result);
    request.check(result);
}

} // namespace

MOX_Result mox::mox_GetZoneInstance(MOX_Session*, const uint8_t*, MOX_Instance* instance)
{
    return leaveZoningOut(instance);
}

MOX_Result mox::mox_EnumerateZoneInstances(MOX_Session*, const MOX_ClassId*, const uint8_t*, MOX_InstanceList*)
{
    return success();
}

MOX_Result mox::mox_CreateZoneInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ZoningListRequest request(session, instance, MOX_OP_CREATE, zones);
    const bool isPeer = isPeerZone(request);
    request.requireMembers();
    if (!request.hasMembers())
        refuseZone(request, "Invalid zone members in the zone object");
    const auto members = readMembers(request, isPeer);
    if (isPeer && !hasPrincipal(request))
        addPeers(request, members);
    else
        request.check(request.create(members));
    return success();
}

MOX_Result mox::mox_SetZoneInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ZoningListRequest request(session, instance, MOX_OP_SET, zones);
    const bool isPeer = isPeerZone(request);
    if (!request.hasMembers())
        refuseZone(request, zones.membersEmpty);
    const auto members = readMembers(request, isPeer);
    if (isPeer && !hasPrincipal(request))
        refuseWithoutPrincipal(request, MOX_INVALID_PARAMETER);
    request.check(request.replace(members));
    return success();
}

MOX_Result mox::mox_DeleteZoneInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ZoningListRequest request(session, instance, MOX_OP_DELETE, zones);
    const bool isPeer = isPeerZone(request);
    const bool isWhole = request.entries().empty();
    request.check(isWhole ? request.removeList() : request.remove(readMembers(request, isPeer)));
    return success();
}
