// Zorvant_Auditlog: the audit log, and its clearing.
#include <cstdio>
#include <mutex>

#include <mox/logging.h>

#include "platform/application_error.h"
#include "platform/log.h"
#include "providers/logging/logs/classes.h"
#include "providers/logging/logs/records.h"
#include "tarix/product.h"

namespace mox {

using namespace logging;
namespace place = ras_record;

namespace {

constexpr char notReleased[] = "Failed to release Auditlog";
constexpr size_t longestName = 50;
constexpr size_t longestApplicationUser = 64;

// Keeps the platform's dump service open while this object exists.
class OpenDump {
public:
    OpenDump()
    {
        if (const int status = ads_init_object(&dump, 0); status < 0)
            fail(status, "Failed to Initialize Auditlog");
    }
    ~OpenDump()
    {
        if (isOpen && release() < 0)
            MOX_LOG(Failure, "%s", notReleased);
    }
    OpenDump(const OpenDump&) = delete;
    OpenDump& operator=(const OpenDump&) = delete;

    int release()
    {
        isOpen = false;
        return ads_release_object(&dump);
    }

    AuditDump dump{};

private:
    bool isOpen = true;
};

std::string nameIn(const LogRecord& record, place::Text field, Match match = Match::Exact, size_t longest = longestName)
{
    auto name = record.text(field, longest);
    return matchesWord(name, "NONE", match) ? "none" : name;
}

bool isCommandOfRoot(const LogRecord& record)
{
    return record.word(place::auditClass) == AUDIT_CLI && record.text(place::role) == "root";
}

const char* classOf(const LogRecord& record)
{
    const auto number = static_cast<int32_t>(record.word(place::auditClass));
    return number == AUDIT_RAS ? "ras" : wordOfValue(auditClassWords, number, "system");
}

std::string firstLine(std::string text)
{
    text.erase(std::ranges::find_if(text, [](unsigned char c) { return c < ' ' || c == 0x7f; }), text.end());
    return text;
}

// Fills the properties that every session gets.
void fillEntry(MOX_Session* session, MOX_Instance& row, const LogRecord& record, size_t position)
{
    const auto put = [&](const MOX_PropertyDesc& descriptor, auto value) { set(session, row, descriptor, value); };
    const auto time = record.time();
    if (time.empty())
        MOX_LOG(Failure, "Error in converting to IETF. Time = %s", std::to_string(record.word(place::time)).c_str());
    put(ZORVANT_AUDITLOG_SEQ_ID, position);
    put(ZORVANT_AUDITLOG_TIMESTAMP_ID, time);
    put(ZORVANT_AUDITLOG_MESSAGEID_ID, record.messageId());
    const auto message = record.message();
    setTextIfAny(property(session, row, ZORVANT_AUDITLOG_MESSAGETEXT_ID),
                 message ? std::optional(firstLine(*message)) : std::nullopt);
    setTextIfAny(property(session, row, ZORVANT_AUDITLOG_SEVERITY_ID), record.severity());
    put(ZORVANT_AUDITLOG_EVENTCLASS_ID, classOf(record));
    put(ZORVANT_AUDITLOG_USERNAME_ID, nameIn(record, place::user));
    put(ZORVANT_AUDITLOG_ROLE_ID, nameIn(record, place::role, Match::AnyCase));
    put(ZORVANT_AUDITLOG_IP_ID, nameIn(record, place::address));
    put(ZORVANT_AUDITLOG_INTERFACE_ID, nameIn(record, place::interface));
    put(ZORVANT_AUDITLOG_APP_ID, nameIn(record, place::application));
    put(ZORVANT_AUDITLOG_SWITCHNAME_ID, record.text(place::switchName));
    put(ZORVANT_AUDITLOG_FID_ID, record.byte(place::fabricId));
}

void fillRestLeaves(MOX_Session* session, MOX_Instance& row, const LogRecord& record)
{
    const auto entity = record.entity();
    if (!entity)
        MOX_LOG(Trace, "Failed to get oid_str to msg_id: %s", record.messageId().c_str());
    setTextIfAny(property(session, row, ZORVANT_AUDITLOG_EVENTINFO_ID), entity);
    set(session, row, ZORVANT_AUDITLOG_APPUSERNAME_ID,
        nameIn(record, place::applicationUser, Match::Exact, longestApplicationUser));
}

MOX_Result clearAuditLog()
{
    OpenDump open;
    const int status = ads_clear_log(&open.dump);
    MOX_LOG(Trace, "## return code = %d", status);
    if (status != 0)
        return failure(status, "Failed to clear Auditlog");
    const int released = open.release();
    return released < 0 ? failure(released, notReleased) : success();
}

} // namespace

} // namespace mox

MOX_Result mox::mox_EnumerateAuditDumpInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    OpenDump open;
    if (__log_init__() != 0)
        return list.error(libraryError(MOX_NOT_FOUND, noCatalogue));
    const LogBuffer buffer(auditLogSize);
    if (!buffer.data())
        return list.error(libraryError(MOX_NOT_FOUND, "Failed to allocate memory for audit logs"));
    const int status = ads_get_log(&open.dump, buffer.data());
    if (status < 0)
        return list.error(applicationError(status, "Failed to read Auditlog"));
    std::vector<LogRecord> records;
    if (status == 0)
        records = buffer.records(place::auditSize, place::auditLead);

    std::optional<RowWriter> rows;
    if (isRestSession(session) && !beginRows(rows, session, *id, targetWwn, out))
        return list.error(libraryError(MOX_NOT_FOUND, "Object Allocation fail"));
    for (size_t i = 0; i < records.size(); ++i) {
        if (isCommandOfRoot(records[i]))
            continue;
        auto& row = rows ? rows->next() : list.addBare();
        fillEntry(session, row, records[i], i + 1);
        if (rows) {
            fillRestLeaves(session, row, records[i]);
            rows->write();
        }
    }
    if (!rows)
        return list.finish(IfNone::AddEmptyList);
    rows->finish();
    return success();
}

MOX_Result mox::mox_EnumerateAuditDumpInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    static std::mutex listing; // may be locked under the global lock, since its holder never waits for that
    const std::lock_guard lock(listing);
    return enumerateThroughKeys(session, id, targetWwn, out);
}

MOX_Result mox_ClearAuditLogInstances()
{
    return mox::guarded(mox::clearAuditLog);
}

int32_t get_auditm_reserved(char* buffer, int32_t size, int32_t flag)
{
    if (!buffer)
        return -1;
    char field[42] = "";
    if (flag == 0) {
        ReleaseInfo release{};
        char version[26] = "";
        mox::bestEffort(get_release_info(0, &release)); // the version stays empty if this fails
        release.version[sizeof release.version - 1] = '\0';
        sscanf(release.version, "Tarix Version %25s", version);
        snprintf(field, sizeof field, "%s, , , , , , , ", version);
    }
    const auto length = static_cast<int32_t>(strlen(field));
    if (size < length)
        return -1;
    if (const size_t used = strnlen(buffer, size); used < static_cast<size_t>(size))
        mox::copyText(buffer + used, size - used, field);
    return length;
}
