#include "providers/ethernet/extension/extension_ports.h"

#include "platform/log.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/ethernet/cee/interface_requests.h"
#include "tarix/blades.h"
#include "tarix/chassis.h"
#include "tarix/esm.h"
#include "tarix/ge_port.h"
#include "tarix/product.h"

namespace mox::inline ge {

namespace {

int32_t firstPort(int32_t slot, int32_t kind)
{
    return esm_get_min_port(slot, -1, -1, kind);
}

// The last port of a slot that clients can name: its first LAN port, or its last GE port if it has no LAN ports. LAN
// ports have higher numbers than GE ports.
int32_t lastNamedPort(int32_t slot)
{
    const int32_t lan = firstPort(slot, ESM_LAN_PORT);
    if (lan >= 0)
        return lan;
    return std::max(esm_get_max_port(slot, -1, -1, ESM_GE_PORT), esm_get_max_port(slot, -1, -1, ESM_XGE_PORT));
}

} // namespace

bool isExtensionSwitch(const MOX_Session* session)
{
    return IsESMCapableFCIPSwitch(session->flags) != 0;
}

void requireExtensionForRest(const MOX_Session* session)
{
    if (session && !isExtensionSwitch(session) && isRestSession(session))
        fail(MOX_NOT_SUPPORTED, "REST operation is not supported on this platform");
}

void mox_LogAndAddMoxError(const ObjectRequest& request, int32_t code, const std::string& text)
{
    request.reportOperation(libraryError(code, text));
    MOX_LOG(Failure, "%s", text.c_str());
}

void mox_LogAndAddVyxError(const ObjectRequest& request, int32_t code, const std::string& text)
{
    request.reportOperation(extensionError(code, text));
    MOX_LOG(Failure, "%s", text.c_str());
}

mox_obj_err_t extensionError(int32_t code, std::string_view text)
{
    return serviceError(code, text, MOX_AREA_EXTENSION_SERVICE);
}

void endRequest()
{
    throw Failure{success()};
}

void refuseLogged(const ObjectRequest& request, int32_t code, const std::string& text)
{
    mox_LogAndAddMoxError(request, code, text);
    endRequest();
}

void refuseAbsentPort(const ObjectRequest& request, SlotPort place)
{
    refuseLogged(request, MOX_INVALID_PARAMETER,
                 format("GE port %d/%d is not present in the system", place.slot, place.port));
}

SlotPort requestedPlace(const ObjectRequest& request, const SlotPortKeys& keys)
{
    SlotPort place;
    if (failed(mox_get_slot_port_key_values(request.session, request.instance, keys, place, PortKind::GE)))
        endRequest();
    return place;
}

GigePort requestedGePort(const ObjectRequest& request, const SlotPortKeys& keys)
{
    const SlotPort place = requestedPlace(request, keys);
    const int32_t port = fswitchGeUserPortNumber(place.slot, 0, place.port);
    if (!findGePort(port))
        refuseAbsentPort(request, place);
    return {port, place.slot, place.port};
}

bool EsmPort::isPresent() const
{
    return esm_port_present(number, kind) != 0;
}

std::string EsmPort::restName() const
{
    return kind == ESM_LAN_PORT ? format("%d/%s", place.slot, "LAN") : slotPortText(place);
}

EsmPort esmPortAt(SlotPort place)
{
    const int32_t kind = get_esm_port_type_from_slot_port(place.slot, place.port);
    return {place, kind, esm_get_uport(place.slot, place.port, kind)};
}

std::vector<EsmPort> allEsmPorts()
{
    std::vector<EsmPort> ports;
    const bool hasSlots = isSlotBased();
    for (int32_t slot = hasSlots, lastSlot = hasSlots ? fchassisGetNumSlots() : 0; slot <= lastSlot; ++slot) {
        if (!esm_is_extn_slot(slot))
            continue;
        for (int32_t port = std::max(firstPort(slot, ESM_GE_PORT), 0), last = lastNamedPort(slot); port <= last; ++port)
            if (const EsmPort found = esmPortAt({slot, port}); found.number >= 0)
                ports.push_back(found);
    }
    return ports;
}

int32_t mox_lanPortToUport(std::string_view name, int32_t slot)
{
    constexpr std::string_view stem = "lan";
    if (slot < 0 || !matchesWord(name, stem, Match::LeadingAnyCase))
        return -1;
    const int32_t first = firstPort(slot, ESM_LAN_PORT);
    const auto offset = name.size() == stem.size() ? uint16_t{0} : parseNumber<uint16_t>(name.substr(stem.size()));
    if (first < 0 || !offset)
        return -1;
    return std::max(esm_get_uport(slot, first + *offset, ESM_LAN_PORT), -1);
}

MOX_InstanceList iscsiPortList(MOX_Session* session, const uint8_t* targetWwn, SlotPort place)
{
    const auto* entry = MOX_getClassByName(iscsiPortClass);
    if (!entry)
        fail(MOX_INVALID_PARAMETER, "Cannot find class");
    auto object = newObject(session, targetWwn, *entry->classId);
    for (const auto& [name, value] : {std::pair("Slot", place.slot), std::pair("ISCSIPort", place.port)}) {
        const auto* descriptor = MOX_getPropertyIdByName(entry->classId, name);
        if (!descriptor)
            fail(MOX_INVALID_PARAMETER);
        auto& key = property(session, *object, *descriptor);
        held(key).setType(mox_ptype_uint16);
        setInteger(key, value);
    }
    return listOf(std::move(object));
}

} // namespace mox::inline ge
