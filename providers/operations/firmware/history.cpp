// Zorvant_FirmwareHistory: the platform's log of firmware downloads.
#include <cerrno>
#include <ctime>
#include <memory>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/log.h"
#include "platform/text/values.h"
#include "providers/operations/firmware/classes.h"
#include "tarix/fup_history.h"

namespace mox {
namespace {

constexpr size_t longestEntry = 290;

struct Entry {
    GlogRecord last{}; // the last record of the entry
    std::string text;
};

// Reads an entry, which may consist of several records, and subtracts them from the records left.
std::optional<Entry> readEntry(Glog* log, int32_t& recordsLeft)
{
    Entry entry;
    auto& record = entry.last;
    std::optional<int> part;
    do {
        if (recordsLeft-- <= 0 || !glog_readlog(log, &record))
            return std::nullopt;
        part = part ? *part + 1 : record.part;
        entry.text.append(record.data, std::clamp<int>(record.length, 0, sizeof record.data));
    } while (*part < record.parts);
    entry.text.resize(longestEntry);
    return entry;
}

class EntryGet : public PropertyGet {
public:
    EntryGet(MOX_Session* session, MOX_Instance& object, const Entry& entry, size_t number)
        : PropertyGet(session, object), entry(entry), number(number)
    {
    }

    const Entry& entry;
    const size_t number;
};

void getTimeStamp(EntryGet& get)
{
    const std::string written = get.entry.text.substr(0, firmwareLogVersionAt);
    tm local{};
    const bool isTime = strptime(written.c_str(), "%a %b %d %H:%M:%S %Y", &local);
    local.tm_isdst = -1;
    if (const auto text = isTime ? mox_TimeToRFC3339(mktime(&local)) : ""; !text.empty())
        get.valueAs(mox_ptype_string, text.c_str());
    else
        MOX_LOG(Debug, "Error in converting to IETF. Time = %s", written.c_str());
}

void getSwitchName(EntryGet& get)
{
    get.value(textOfField(get.entry.last.switchName));
}

constexpr PropertyRule<EntryGet> rules[] = {
    {FIRMWAREHISTORY_SEQUENCENUMBER, [](EntryGet& get) { get.value(get.number); }},
    {FIRMWAREHISTORY_TIMESTAMP, getTimeStamp},
    {FIRMWAREHISTORY_SWITCHNAME, getSwitchName},
    {FIRMWAREHISTORY_SLOTNUMBER, [](EntryGet& get) { get.value(get.entry.last.slot); }},
    {FIRMWAREHISTORY_PROCESSID, [](EntryGet& get) { get.value(get.entry.last.processId); }},
    {FIRMWAREHISTORY_FIRMWAREVERSION, [](EntryGet& get) { get.value(get.entry.text.c_str() + firmwareLogVersionAt); }},
};

} // namespace

MOX_Result mox_EnumerateFirmwareHistoryInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (!isRestSession(session))
        return list.finish(IfNone::AddEmptyList);
    int32_t recordsLeft = 0;
    errno = 0;
    const std::unique_ptr<Glog, decltype(&glog_closelog)> log(glog_openlog(firmwareLog, &recordsLeft), glog_closelog);
    if (!log && (errno == EMFILE || errno == ENFILE)) // there may well be a log
        return list.error(applicationError(-1, "Open log failed. Unable to retrieve version history."),
                          MOX_OP_ENUMERATE_INSTANCES);
    if (!log || recordsLeft <= 0) {
        MOX_LOG(Debug, "%s", log ? "No records found" : "Open log failed.Unable to retrieve version history.");
        return success();
    }
    while (recordsLeft > 0) {
        const auto entry = readEntry(log.get(), recordsLeft);
        if (!entry)
            return list.error(applicationError(-1, "Read log failed. Unable to retrieve version history."),
                              MOX_OP_ENUMERATE_INSTANCES);
        const size_t number = list.size() + 1;
        list.add([&](MOX_Instance& object) {
            EntryGet get(session, object, *entry, number);
            return getProperties(get, rules);
        });
    }
    return list.finish(IfNone::NullList);
}

} // namespace mox
