// Shared by the classes for logs and auditing.
#pragma once

#include "core/kit/enumeration.h"
#include "platform/text/words.h"
#include "tarix/logs.h"
#include "tarix/ras_catalogue.h"

namespace mox::logging {

constexpr Word<uint32_t> severityWords[] = {
    {"critical", RAS_CRITICAL}, {"error", RAS_ERROR}, {"warning", RAS_WARNING}, {"info", RAS_INFO}};

// The audit classes that REST clients can choose.
constexpr Word<> auditClassWords[] = {
    {"zone", AUDIT_ZONE},         {"security", AUDIT_SECURITY}, {"configuration", AUDIT_CONFIGURATION},
    {"firmware", AUDIT_FIRMWARE}, {"fabric", AUDIT_FABRIC},     {"ls", AUDIT_LS},
    {"cli", AUDIT_CLI},           {"pelk", AUDIT_PELK}};

// Enumerates a class: first the keys of its objects, then their other properties. The mutex `listing` that some callers
// hold meanwhile guards no data: it only keeps two lists of a class from being made at once.
MOX_Result enumerateThroughKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out);

// Returns the text of a key. Refuses the request if the key is missing or empty, each with its own text.
std::string_view requiredKey(const ObjectRequest&, const MOX_PropertyDesc&, std::string_view missing,
                             std::string_view empty);

// Writes a text into the trace of the logging services.
void traceText(const std::string& text, const char* function = __builtin_FUNCTION(), int line = __builtin_LINE());

// Raises an event about a failure in the administration of the logs.
void raiseInternalFailure(const std::string& text);

} // namespace mox::logging
