// The message catalogue, and the logs that raised messages go into.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>

#include "tarix/logs.h"
#include "tarix/ras_catalogue.h"
#include "tarix/standin/model.h"
#include "tarix/standin/used_memory.h"

namespace tarix {

struct KnownMessage {
    enum class Kind { Ordinary, AuditOnly, Ffdc };

    uint32_t id;
    const char* text;
    RasSeverity severity = RAS_INFO;
    Kind kind = Kind::Ordinary;
};
std::span<const KnownMessage> knownMessages();

// Messages that functions of the switch OS log by themselves, without an id from the caller.
enum OwnMessage : uint32_t {
    SWITCH_HALTED = 0x50003,
    CONFIGURATION_UPLOADED = 0x180020,
    CONFIGURATION_NOT_UPLOADED = 0x180021,
    PORT_NPIV_CHANGED = 0x3f0060,
    SWITCH_WAS_ENABLED = 0x470030,
    SWITCH_WAS_DISABLED = 0x470031,
};
void logOwnMessage(uint32_t message, ...); // followed by the arguments of its text

// Find a message in the current catalogue, or return NULL.
RasMessage* findMessage(uint32_t id);
RasMessage* findMessage(std::string_view name);
RasFilter& filterOf(const RasMessage&);
AuditClass auditClassOf(uint32_t id);

struct LogEntry {
    uint32_t id = 0;
    std::string name;
    std::string text;
    uint32_t severity = RAS_INFO;
    uint32_t time = 0;
    uint32_t globalSequence = 0;
    uint32_t externalSequence = 0; // 0 for an internal message
    int fabricId = 0;
    std::string switchName;
    int slot = -1; // -1 if there is none
    uint32_t messageFlags = 0;
    uint32_t eventFlags = 0;
    uint32_t entity = 0; // the number of the user port plus 1, or 0 for none
    std::string file;
    int line = 0;
    int auditClass = 0;
    RequestEnvironment caller;
};

// Part of the model. A full log drops its oldest entries.
struct Logs {
    std::deque<LogEntry> messages;
    std::deque<LogEntry> audit;
    uint32_t globalSequence = 0;
    uint32_t externalSequence = 0;
    AuditConfiguration auditing = usedMemory<AuditConfiguration>();
    uint32_t overstated = 0; // for tests: added to the counts of the replies
};

// Adds a message of the catalogue to the logs that take it, for the current logical switch and its caller.
void logMessage(uint32_t id, const std::string& text, const char* file = "", int line = 0);

} // namespace tarix
