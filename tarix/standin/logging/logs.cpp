// The error log and the audit log.
#include "tarix/standin/logging/logs.h"

#include <ctime>

#include "platform/big_endian.h"
#include "tarix/ham.h"
#include "tarix/optional.h"
#include "tarix/standin/call.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/rights.h"

using namespace tarix;
using mox::RecordReader;
using mox::RecordWriter;
namespace place = ras_record;

namespace {

constexpr place::Text messageText{108, 280};

Logs& logs()
{
    return model().part<Logs>();
}

uint32_t severityOf(const RasMessage& message)
{
    for (uint32_t severity = RAS_CRITICAL; severity <= RAS_INFO; ++severity)
        if ((message.flags & RasMessage::OVERRIDE) == rasOverride(severity))
            return severity;
    return message.severity;
}

void append(std::deque<LogEntry>& log, size_t room, const LogEntry& entry)
{
    log.push_back(entry);
    if (log.size() > room)
        log.pop_front();
}

bool isAudited(const LogEntry& entry)
{
    const auto& auditing = logs().auditing;
    return auditing.enabled && !rasIsInternal(entry.id) && !entry.messageFlags &&
           auditing.classes >> entry.auditClass & 1 && static_cast<int32_t>(entry.severity) <= auditing.severity;
}

void logFrom(const LogicalSwitch& source, const RasMessage& message, LogEntry entry)
{
    entry.id = message.id;
    entry.name = message.name;
    entry.severity = severityOf(message);
    entry.fabricId = source.fabricId;
    entry.switchName = source.name;
    entry.auditClass = auditClassOf(message.id);
    if ((message.flags & RasMessage::CLASS) == RasMessage::CLASS)
        entry.messageFlags = place::ffdc;
    if (isAudited(entry))
        append(logs().audit, auditLogRoom, entry);
    const int32_t state = filterOf(message).state;
    if (message.flags & RasMessage::AUDIT || (state != RAS_UNFILTERED && state != RAS_ENABLED))
        return;
    entry.globalSequence = ++logs().globalSequence;
    entry.externalSequence = rasIsInternal(message.id) ? 0 : ++logs().externalSequence;
    append(logs().messages, rasLogRoom, entry);
}

void put(RecordWriter& record, place::Text field, std::string_view text)
{
    record.at(field.offset).text(text.substr(0, field.width - 1), field.width);
}

RecordWriter recordOf(const LogEntry& entry, size_t size)
{
    RecordWriter record(size);
    record.at(place::fabricId).u8(static_cast<uint8_t>(entry.fabricId));
    record.at(place::kind).u8(entry.slot < 0 ? place::withoutSlot : 0).u8(static_cast<uint8_t>(entry.slot));
    record.at(place::eventFlags).u32(entry.eventFlags).at(place::objectId).u32(entry.entity);
    record.at(place::line).i32(entry.line).at(place::time).u32(entry.time);
    record.at(place::globalSequence).u32(entry.globalSequence).u32(entry.externalSequence);
    record.at(place::messageFlags).u32(entry.messageFlags).i32(entry.auditClass).u32(entry.severity);
    record.at(place::entity).u32(entry.entity);
    put(record, place::component, "mox");
    put(record, place::file, entry.file);
    put(record, place::messageId, entry.name);
    put(record, place::switchName, entry.switchName);
    put(record, messageText, entry.text);
    return record;
}

RecordWriter auditRecordOf(const LogEntry& entry)
{
    auto record = recordOf(entry, place::auditSize);
    const auto putKnown = [&](place::Text field, const std::string& text) {
        put(record, field, text.empty() ? "NONE" : text);
    };
    putKnown(place::user, entry.caller.effectiveName);
    putKnown(place::address, entry.caller.effectiveAddress);
    putKnown(place::interface, entry.caller.interface ? std::to_string(entry.caller.interface) : "");
    putKnown(place::applicationUser, entry.caller.applicationUser);
    putKnown(place::role, entry.caller.role);
    putKnown(place::application, entry.caller.applicationName);
    return record;
}

// Writes the reply of a log: the number of records, and then the records.
class Reply {
public:
    explicit Reply(void* buffer) : start(static_cast<char*>(buffer)) {}
    ~Reply() { RecordWriter().u32(count + logs().overstated).str().copy(start, sizeof count); }

    void add(const RecordWriter& record, size_t lead = 0)
    {
        used += lead;
        used += record.str().copy(start + used, record.size());
        ++count;
    }

private:
    char* start;
    uint32_t count = 0;
    size_t used = sizeof count;
};

int printTime(const char* function, const void* record, char* text, int size, bool universal)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    const time_t time = RecordReader(record, place::size).at(place::time).u32();
    tm parts{};
    (universal ? gmtime_r : localtime_r)(&time, &parts);
    return strftime(text, size, "%Y/%m/%d-%T", &parts) ? 0 : -1;
}

// Reads a list of audit classes. Returns them as a mask, or an AuditClassAnswer if the list is wrong.
int classesIn(const char* text)
{
    int mask = 0;
    for (char* end = nullptr;; text = end + 1) {
        const long number = strtol(text, &end, 10);
        if (number < AUDIT_ZONE || number > AUDIT_RAS || (*end && *end != ','))
            return AUDIT_CLASS_INVALID;
        if (mask >> number & 1)
            return AUDIT_CLASS_REPEATED;
        mask |= 1 << number;
        if (!*end)
            return mask;
    }
}

const PresetShare share(Stage::Late, [](Preset) {
    constexpr uint32_t started = 0x50001;
    logs().auditing.enabled = 1;
    logs().auditing.severity = RAS_INFO;
    logs().auditing.classes = classesIn("1,2,3,4,5,7,8,9,10");
    LogEntry entry;
    entry.text = "The switch has started.";
    entry.time = 1'700'000'000;
    entry.caller = {.name = "", .effectiveName = "", .effectiveAddress = "", .role = "", .applicationUser = ""};
    for (const auto& [number, logicalSwitch] : model().switches)
        logFrom(logicalSwitch, *findMessage(started), entry);
});

const ClassRights auditRights(
    {"Zorvant_AuditCfg", "Zorvant_Auditlog", "Zorvant_logsetting", "Zorvant_LogQuietControl"}, Context::Chassis,
    {{"securityadmin", Access::Modify}, {"operator", Access::Observe}, {"basicswitchadmin", Access::Observe}});

const ClassRights chassisRights({"Zorvant_LogMsg", "Zorvant_LogModule", "Zorvant_GlobalErrLog", "Zorvant_syslogserver",
                                 "Zorvant_Trace", "Zorvant_SysMonitor", "Zorvant_Netstat_Interface_Info"},
                                Context::Chassis);

} // namespace

void tarix::logMessage(uint32_t id, const std::string& text, const char* file, int line)
{
    const auto* source = currentSwitch();
    const auto* message = findMessage(id);
    if (!source || !message)
        return;
    LogEntry entry;
    entry.text = text;
    entry.time = static_cast<uint32_t>(time(nullptr));
    entry.slot = model().chassis.slotBased ? getThisCPSlot() : -1;
    entry.file = file;
    entry.line = line;
    entry.caller = environment();
    logFrom(*source, *message, std::move(entry));
}

// ---- The error log

int raslogm_get_log(void* buffer, const RasLogQuery* query)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* current = currentSwitch();
    Reply reply(buffer);
    for (const auto& entry : logs().messages) {
        const bool isOfSwitch = current && entry.fabricId == current->fabricId && !rasIsInternal(entry.id);
        if (query->log == RAS_GLOBAL_LOG || isOfSwitch)
            reply.add(recordOf(entry, place::size));
    }
    return 0;
}

int raslogm_clear_log()
{
    const Call call(__func__);
    if (!call.fails)
        logs().messages.clear();
    return call.code;
}

int raslogm_printSeverity(const void* record, char* text, int size)
{
    constexpr const char* words[] = {"NONE", "CRITICAL", "ERROR", "WARNING", "INFO"};
    const Call call(__func__);
    const uint32_t severity = RecordReader(record, place::size).at(place::severity).u32();
    return call.fails ? call.code : severity < std::size(words) ? snprintf(text, size, "%s", words[severity]) : -1;
}

int raslogm_printTimestamp(const void* record, char* text, int size, int universal)
{
    return printTime(__func__, record, text, size, universal);
}

int raslogm_printLocalTimestamp(const void* record, char* text, int size)
{
    return printTime(__func__, record, text, size, false);
}

int raslogm_msg2str(const void* record, char* text, int size)
{
    const Call call(__func__);
    const auto stored = RecordReader(record, place::size).at(messageText.offset).text(messageText.width);
    return call.fails ? call.code : snprintf(text, size, "%s", stored.c_str());
}

int raslogm_oid2str(uint32_t objectId, char* text, int size)
{
    const Call call(__func__);
    if (!call.fails)
        snprintf(text, size, "port %u", objectId - 1);
    return call.code;
}

// ---- The audit log

int ads_init_object(AuditDump*, int)
{
    return Call(__func__).code;
}

int ads_release_object(AuditDump*)
{
    return Call(__func__).code;
}

int ads_get_log(AuditDump*, void* buffer)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    Reply reply(buffer);
    for (const auto& entry : logs().audit)
        reply.add(auditRecordOf(entry), place::auditLead);
    return 0;
}

int ads_clear_log(AuditDump*)
{
    const Call call(__func__);
    if (!call.fails)
        logs().audit.clear();
    return call.code;
}

int audit_get_cfg(AuditConfiguration* out)
{
    const Call call(__func__);
    if (!call.fails)
        *out = logs().auditing;
    return call.code;
}

int audit_set_severity(int severity)
{
    const Call call(__func__);
    if (!call.fails)
        logs().auditing.severity = severity;
    return call.code;
}

int audit_filter_state(int on)
{
    const Call call(__func__);
    if (!call.fails)
        logs().auditing.enabled = on;
    return call.code;
}

int audit_class_check(const char* classes, int* state)
{
    const Call call(__func__);
    *state = logs().auditing.enabled;
    return call.fails ? call.code : std::min(classesIn(classes), 0);
}

int audit_class_set(const char* classes)
{
    const Call call(__func__);
    const int mask = classesIn(classes);
    if (call.fails || mask < 0)
        return call.fails ? call.code : mask;
    logs().auditing.classes = mask;
    return 0;
}
