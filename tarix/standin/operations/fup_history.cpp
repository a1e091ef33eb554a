/*
 * Checks whether a firmware image can be reached, and plays back the firmware history as a log.
 * Opening the log turns each line of the history file into two records in a queue; each read takes
 * one off, and closing frees the queue.
 */
#include "tarix/fup_history.h"

#include <cstdio>
#include <deque>
#include <sstream>

#include "tarix/ham.h"
#include "tarix/standin/call.h"
#include "tarix/standin/operations/files.h"

using namespace tarix;

// The handle that callers hold between opening and closing. Records that have been read are gone
// from it.
struct Glog {
    std::deque<GlogRecord> records;
};

namespace {

// Adds an entry for a line "PROCESS VERSION TIME" of the firmware commands. The time is one record, and the version the
// next.
void addEntry(Glog& log, const std::string& line)
{
    GlogRecord record{};
    std::string version, time;
    std::istringstream text(line);
    // The time comes last because getline takes the rest of the line, spaces included.
    std::getline(text >> record.processId >> version >> std::ws, time);
    record.slot = static_cast<uint16_t>(model().chassis.slotBased ? getThisCPSlot() : 0);
    snprintf(record.switchName, sizeof record.switchName, "%s", model().switches.at(0).name.c_str());
    record.parts = 2;
    // Cuts the time or pads it with zero bytes to the length set by firmwareLogVersionAt.
    time.resize(firmwareLogVersionAt);
    for (const auto& data : {time, version}) {
        // The same record is pushed twice, as part 1 and part 2. Its length tells how many bytes
        // of the data belong to the part.
        ++record.part;
        record.length = static_cast<int16_t>(data.copy(record.data, sizeof record.data));
        log.records.push_back(record);
    }
}

// Keeps the result of the last check for fup_sanity_status_get, which must be called on the same
// thread. It points to literals, so nothing has to be freed.
thread_local const char* sanityMessage = "";

} // namespace

int check_local_platform(int32_t* platform)
{
    const Call call(__func__);
    *platform = model().chassis.boardModel;
    return call.code;
}

int soft_upgrade_sanity(int, const char*, int, const char* host, const char*, const char* path, const char*, int32_t,
                        char[10], int32_t* outcome, uint32_t)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // An image counts as present if its "release" file can be read; a null host or path fails
    // before any string is built.
    const bool exists = host && path && contentOf(std::string("/remote/") + host + '/' + path + "/release");
    sanityMessage = exists ? "" : "The server is inaccessible or the firmware path is invalid.";
    return *outcome = exists ? 0 : -1;
}

int fup_sanity_status_get(char* text, int size)
{
    snprintf(text, size, "%s", sanityMessage);
    return 0;
}

// Gives null for another log or an unreadable file, and then leaves the count alone. The count is
// of records, so three lines give 6.
Glog* glog_openlog(int log, int32_t* records)
{
    const Call call(__func__);
    const auto text = call.fails || log != firmwareLog ? std::nullopt : contentOf("/var/log/firmware_history");
    if (!text)
        return nullptr;
    auto* opened = new Glog;
    std::istringstream lines(*text);
    for (std::string line; std::getline(lines, line);)
        addEntry(*opened, line);
    *records = static_cast<int32_t>(opened->records.size());
    return opened;
}

// Returns 1 with a record, and 0 once the queue is empty.
int glog_readlog(Glog* log, GlogRecord* out)
{
    const Call call(__func__);
    if (call.fails || log->records.empty())
        return call.code;
    *out = log->records.front();
    log->records.pop_front();
    return 1;
}

void glog_closelog(Glog* log)
{
    delete log;
}
