// Zorvant_ErrLog and Zorvant_GlobalErrLog: the log of the logical switch, and that of the chassis.
#include <mutex>

#include <mox/logging.h>

#include "platform/log.h"
#include "providers/logging/logs/classes.h"
#include "providers/logging/logs/records.h"

namespace mox {

using namespace logging;
namespace place = ras_record;

namespace {

constexpr char noTimestamp[] = "Timestamp is not loaded";
constexpr char noMessage[] = "Message is not loaded";
constexpr size_t longestSwitchName = 31;
constexpr size_t longestSourceName = 15;

// Returns a text that the platform has made. If it could not, the enumeration fails.
std::string loaded(std::optional<std::string> text, const char* reason, int32_t code = MOX_NO_RESOURCES)
{
    if (!text)
        fail(code, reason);
    return std::move(*text);
}

bool isFfdc(const LogRecord& record)
{
    return record.word(place::messageFlags) & place::ffdc && !(record.word(place::eventFlags) & place::ffdcCancelled);
}

uint8_t slotOf(const LogRecord& record)
{
    return record.byte(place::kind) == place::withoutSlot ? 0 : record.byte(place::slot);
}

std::string onOneLine(std::string text)
{
    if (text.ends_with('\n'))
        text.pop_back();
    std::ranges::replace(text, '\n', ' ');
    return text;
}

void fillOfSwitch(MOX_Session* session, MOX_Instance& row, const LogRecord& record)
{
    const auto put = [&](const MOX_PropertyDesc& descriptor, auto value) { set(session, row, descriptor, value); };
    const auto time = record.time();
    if (time.empty())
        fail(MOX_NO_RESOURCES, noTimestamp);
    put(ZORVANT_ERRLOG_TIMESTAMP_ID, time);
    held(property(session, row, ZORVANT_ERRLOG_SEVERITY_ID)).setType(mox_ptype_string);
    put(ZORVANT_ERRLOG_SEVERITY_ID, loaded(record.severity(), "Severity is not loaded", MOX_NOT_FOUND));
    put(ZORVANT_ERRLOG_MESSAGETEXT_ID, loaded(record.message(), noMessage));
    put(ZORVANT_ERRLOG_MESSAGEID_ID, record.messageId());
    put(ZORVANT_ERRLOG_ESEQ_ID, record.word(place::externalSequence));
    put(ZORVANT_ERRLOG_FFDC_ID, isFfdc(record));
    put(ZORVANT_ERRLOG_FID_ID, record.byte(place::fabricId));
    put(ZORVANT_ERRLOG_SLOTID_ID, slotOf(record));
    put(ZORVANT_ERRLOG_SWITCHNAME_ID, record.text(place::switchName, longestSwitchName));
    const auto entity = record.entity();
    if (!entity)
        MOX_LOG(Trace, "Failed to get oid_str info to %s", record.messageId().c_str());
    setTextIfAny(property(session, row, ZORVANT_ERRLOG_EVENTINFO_ID), entity);
}

void fillOfChassis(MOX_Session* session, MOX_Instance& row, const LogRecord& record)
{
    const auto put = [&](const MOX_PropertyDesc& descriptor, auto value) { set(session, row, descriptor, value); };
    put(ZORVANT_GLOBALERRLOG_TIMESTAMP_ID, loaded(record.timestamp(), noTimestamp));
    put(ZORVANT_GLOBALERRLOG_LTIMESTAMP_ID, loaded(record.localTimestamp(), "Local Timestamp is not loaded"));
    put(ZORVANT_GLOBALERRLOG_MESSAGETEXT_ID, onOneLine(loaded(record.message(), noMessage)));
    put(ZORVANT_GLOBALERRLOG_MESSAGEID_ID, record.messageId());
    put(ZORVANT_GLOBALERRLOG_GSEQ_ID, record.word(place::globalSequence));
    put(ZORVANT_GLOBALERRLOG_ESEQ_ID, record.word(place::externalSequence));
    put(ZORVANT_GLOBALERRLOG_FID_ID, record.byte(place::fabricId));
    put(ZORVANT_GLOBALERRLOG_OID_ID, record.word(place::objectId));
    put(ZORVANT_GLOBALERRLOG_SLOTID_ID, slotOf(record));
    put(ZORVANT_GLOBALERRLOG_SEVERITY_ID, record.word(place::severity));
    put(ZORVANT_GLOBALERRLOG_FFDC_ID, isFfdc(record));
    put(ZORVANT_GLOBALERRLOG_SWITCHNAME_ID, record.text(place::switchName, longestSwitchName));
    put(ZORVANT_GLOBALERRLOG_FILEINFO_ID, record.text(place::file, longestSourceName));
    put(ZORVANT_GLOBALERRLOG_LINENUM_ID, record.word(place::line));
    put(ZORVANT_GLOBALERRLOG_COMPNAME_ID, record.text(place::component, longestSourceName));
    const auto entity = record.entity();
    if (!entity)
        MOX_LOG(Trace, "Failed to get oid_str to %s", record.messageId().c_str());
    put(ZORVANT_GLOBALERRLOG_EVENTINFO_ID, entity.value_or(""));
}

MOX_Result listLog(RasLog log, MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                   MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (__log_init__() != 0)
        return list.error(libraryError(MOX_NOT_FOUND, noCatalogue));
    const LogBuffer buffer(rasLogSize);
    if (!buffer.data())
        return failure(MOX_NO_RESOURCES, "Raslog List Allocation failed");
    const RasLogQuery query{.log = log};
    if (raslogm_get_log(buffer.data(), &query) < 0)
        return failure(MOX_NO_RESOURCES, "Corrupted Errorlog");
    const auto records = buffer.records(place::size);
    if (records.empty() && log == RAS_GLOBAL_LOG)
        return failure(MOX_NO_RESOURCES, "Failed to gather raslog events");
    std::optional<RowWriter> rows;
    if (!beginRows(rows, session, *id, targetWwn, out))
        return list.error(libraryError(MOX_NOT_FOUND, "Object Allocation fail"));
    const auto fill = log == RAS_GLOBAL_LOG ? fillOfChassis : fillOfSwitch;
    for (const auto& record : records) {
        fill(session, rows->next(), record);
        rows->write();
    }
    rows->finish();
    return success();
}

} // namespace

} // namespace mox

MOX_Result mox::mox_EnumerateErrLogInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    return listLog(RAS_ERROR_LOG, session, id, targetWwn, out);
}

MOX_Result mox::mox_EnumerateErrLogInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    static std::mutex listing; // may be locked under the global lock, since its holder never waits for that
    const std::lock_guard lock(listing);
    return enumerateThroughKeys(session, id, targetWwn, out);
}

MOX_Result mox::mox_EnumerateGlobalErrLogInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                      const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return listLog(RAS_GLOBAL_LOG, session, id, targetWwn, out);
}

MOX_Result mox::mox_EnumerateGlobalErrLogInstances(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateThroughKeys(session, id, targetWwn, out);
}
