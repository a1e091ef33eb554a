#include "providers/operations/dport/dport.h"

#include "core/kit/list_values.h"
#include "platform/ports/ports.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/operations/dport/classes.h"

namespace mox::dport {

std::optional<KeyedPort> slotPortKey(const MOX_Instance& instance)
{
    const auto* key = find(instance, ZORVANT_PORTDIAG_SLOTPORT_ID);
    if (!key || listedEntries(*key).empty())
        return std::nullopt;
    KeyedPort named;
    for (const auto& entry : listedEntries(*key)) {
        const int32_t number = parseNumber(trimbuffer(textOfEntry(entry))).value_or(-1);
        if (idOfEntry(entry).starts_with("Slot"))
            named.place.slot = number;
        else if (idOfEntry(entry).starts_with("Port"))
            named.place.port = number;
        else
            named.hasForeignEntry = true;
    }
    return named;
}

std::optional<KeyedPort> nameKey(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    const auto name = findText(instance, descriptor);
    if (!name)
        return std::nullopt;
    const auto place = process_slotport_str(*name);
    return place ? KeyedPort{*place} : KeyedPort{};
}

int32_t mox_checkPortDiagPort(SlotPort place)
{
    const int32_t port = place.slot < 0 || place.port < 0 ? -1 : fchassisUserPortNumber(place.slot, 0, place.port);
    if (port < 0)
        return noSuchPort;
    return usablePort(port) && !fportLogicalPort(switchHandle(), port) ? port : notPhysical;
}

mox_obj_err_t dportError(int32_t code, const char* text)
{
    return platformError(code, orEmpty(text ? text : fabDportErrCodeStr(code)), MOX_ERROR, MOX_AREA_FABRIC);
}

} // namespace mox::dport
