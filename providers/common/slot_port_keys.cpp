#include "providers/common/slot_port_keys.h"

#include "core/kit/provider.h"
#include "platform/log.h"
#include "platform/ports/gige_ports.h"
#include "platform/ports/ports.h"
#include "tarix/esm.h"

namespace mox {
namespace {

MOX_Result refuse(MOX_Session* session, MOX_Instance& instance, int32_t code, const std::string& text)
{
    constexpr size_t longest = 127;
    const auto error = libraryError(code, text.substr(0, longest));
    MOX_LOG(Failure, "%s", error.library.desc);
    addObjectError(session, instance, error);
    return failure(code);
}

bool gePortExists(const SlotPort& place, int kind)
{
    const int port = esm_get_uport(place.slot, place.port, kind);
    MOX_LOG(Trace, "uport[%d]", port);
    return esm_port_present(port, kind) != 0;
}

MOX_Result readTwoNumbers(MOX_Session* session, MOX_Instance& instance, const SlotPortKeys& keys, SlotPort& out)
{
    const auto slot = findInteger(instance, keys.slot);
    if (!slot)
        return refuse(session, instance, MOX_MISSING_KEY, "SlotNumber is absent.");
    const auto port = findInteger(instance, keys.port);
    if (!port)
        return refuse(session, instance, MOX_MISSING_KEY, "PortNumber is absent.");
    out = {static_cast<uint16_t>(*slot), static_cast<uint16_t>(*port)};
    return success();
}

// Reads "3/LAN", which stands for the first LAN port of the blade.
MOX_Result readLanPort(MOX_Session* session, MOX_Instance& instance, const std::string& text, SlotPort& out)
{
    const auto slot = process_slot_str(text);
    if (!slot || !text.ends_with("/LAN")) // "3/LAN2" is not the first one
        return refuse(session, instance, MOX_MISSING_KEY,
                      format("Invalid slot/%s value (%s) specified", "LAN", text.c_str()));
    out = {*slot, esm_get_min_port(*slot, -1, -1, ESM_LAN_PORT)};
    if (gePortExists(out, ESM_LAN_PORT))
        return success();
    return refuse(session, instance, MOX_INVALID_PARAMETER,
                  format("GE port %d/LAN is not present in the system", *slot));
}

} // namespace

std::optional<SlotPort> plainSlotPort(std::string_view text)
{
    return std::ranges::count(text, '/') == 1 ? process_slotport_str(text) : std::nullopt;
}

MOX_Result mox_get_slot_port_key_values(MOX_Session* session, MOX_Instance& instance, const SlotPortKeys& keys,
                                        SlotPort& out, PortKind kind)
{
    const auto* property = find(instance, keys.slotPort);
    const std::string text(property ? textOf(*property) : "");
    if (text.empty()) {
        if (!isRestSession(session))
            return readTwoNumbers(session, instance, keys, out);
        return refuse(session, instance, MOX_MISSING_KEY,
                      property ? "Invalid slot/port value (\"\") specified" : "Missing name attribute in request.");
    }
    if (kind == PortKind::GE && text.find("LAN") != text.npos)
        return readLanPort(session, instance, text, out);

    const auto place = plainSlotPort(text);
    if (!place)
        return refuse(session, instance, MOX_MISSING_KEY,
                      format("Invalid slot/port value (%s) specified", text.c_str()));
    out = *place;
    const bool exists = kind == PortKind::GE ? gePortExists(out, ESM_GE_PORT)
                                             : isUserPort(fchassisUserPortNumber(out.slot, 0, out.port));
    if (exists)
        return success();
    return refuse(
        session, instance, MOX_INVALID_PARAMETER,
        format("%s %d/%d is not present in the system", kind == PortKind::GE ? "GE port" : "Port", out.slot, out.port));
}

} // namespace mox
