// Zorvant_History: the environment monitor's log of inserted and removed units.
#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/chassis/environment/classes.h"
#include "providers/chassis/hardware.h"
#include "providers/chassis/product_names.h"

using namespace mox;

namespace {

using HistoryGet = GetFrom<EmHistoryEntry>;

bool holdsExtensionBlade(int32_t slot)
{
    EmInventory blade{};
    return em_GetOneInventory(EM_CLASS_BLADE, slot, &blade) == 0 &&
           textOfField(blade.model).starts_with(extensionBladeModel);
}

void getType(HistoryGet& get)
{
    constexpr size_t longest = 24;
    const char* name = emConvertObjType(get.from.type);
    if (!name)
        return;
    const auto type = cutText(name, longest);
    const bool hostsApplications =
        type.starts_with("AP BLADE") || (type.starts_with("SW BLADE") && holdsExtensionBlade(get.from.unit));
    get.value(hostsApplications ? "application blade" : strToLowerCase(type));
}

void getEvent(HistoryGet& get)
{
    constexpr Word<> events[] = {{"inserted", EmHistoryEntry::INSERTED}, {"removed", EmHistoryEntry::REMOVED}};
    get.value(wordOfValue(events, get.from.event, "invalid"));
}

void getTime(HistoryGet& get)
{
    if (const auto text = mox_TimeToRFC3339(get.from.time); !text.empty())
        get.value(text);
}

template <auto field>
void getNumber(HistoryGet& get)
{
    const auto text = textOfField(get.from.*field);
    valueOrUnsupported(get, !beginsBlank(text), text);
}

constexpr FillRule<EmHistoryEntry> rules[] = {
    {HISTORY_FRUTYPE, getType},
    {HISTORY_UNITNUMBER, showField<&EmHistoryEntry::unit>},
    {HISTORY_FRUSTATE, getEvent},
    {HISTORY_DATE, getTime},
    {HISTORY_SERIALNUMBER, getNumber<&EmHistoryEntry::serialNumber>},
    {HISTORY_PARTNUMBER, getNumber<&EmHistoryEntry::partNumber>},
};

} // namespace

MOX_Result mox::mox_EnumerateHistoryInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t*,
                                              MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_HISTORY_ID, out);
    int count = 0;
    if (const int status = em_GetGenericCount(emHistoryEntries, &count))
        return list.error(monitorError(status, "unable to retrieve history information"), MOX_OP_ENUMERATE_INSTANCES);
    MOX_LOG(Info, "total history count:%d", count);
    const int status = readInRanges(count, em_GetHistoryInfo, [&](const EmHistoryEntry& entry) {
        list.add(entry, rules);
        return false;
    });
    if (status != 0)
        return list.error(monitorError(status, "unable to get history information"), MOX_OP_ENUMERATE_INSTANCES);
    return list.finish(IfNone::NoEntries);
}
