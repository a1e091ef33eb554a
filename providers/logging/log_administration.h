// What the classes of logging and audit share.
#pragma once

#include <mutex>

#include "core/kit/enumeration.h"
#include "platform/text/words.h"
#include "tarix/logs.h"
#include "tarix/ras_catalogue.h"

namespace mox::logging {

constexpr Word<uint32_t> severityWords[] = {
    {"critical", RAS_CRITICAL}, {"error", RAS_ERROR}, {"warning", RAS_WARNING}, {"info", RAS_INFO}};

// The classes that REST clients can have audited.
constexpr Word<> auditClassWords[] = {
    {"zone", AUDIT_ZONE},         {"security", AUDIT_SECURITY}, {"configuration", AUDIT_CONFIGURATION},
    {"firmware", AUDIT_FIRMWARE}, {"fabric", AUDIT_FABRIC},     {"ls", AUDIT_LS},
    {"cli", AUDIT_CLI},           {"pelk", AUDIT_PELK}};

// The key enumeration, whose objects then get the properties that they lack.
MOX_Result enumerateThroughKeys(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn, MOX_InstanceList* out,
                                std::string_view missingArguments = "objects cannot be NULL");

// A key that has to be there and to have a text.
std::string_view requiredKey(const ObjectRequest&, const MOX_PropertyDesc&, std::string_view missing,
                             std::string_view empty);

// Into the trace of the logging services.
void traceText(const std::string& text, const char* function = __builtin_FUNCTION(), int line = __builtin_LINE());

// An event about a failure of the administration of the logs itself.
void raiseInternalFailure(const std::string& text);

} // namespace mox::logging
