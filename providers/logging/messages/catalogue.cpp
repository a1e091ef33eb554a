#include "providers/logging/messages/catalogue.h"

#include "platform/events.h"
#include "platform/log.h"

RasLibrary* log_msgcat = nullptr;
const RasCatalogue* log_cat_ptr = nullptr;
const RasFilter* log_msgid_fil = nullptr;
int32_t log_msg_count = 0;
int32_t log_init_check = 0;
pthread_mutex_t msgcat_Lock = PTHREAD_MUTEX_INITIALIZER;
const char* const raslogm_severity_str[5] = {"NONE", "CRITICAL", "ERROR", "WARNING", "INFO"};

namespace mox::logging {

namespace {

constexpr uint32_t severityChanged = 0x5000c;
constexpr uint32_t internalSeverityChanged = 0x10050016;

// Opens the catalogue. Returns NULL, or the name of the handle that could not be opened.
const char* openCatalogue()
{
    if (!(log_msgcat = rlmc_init()))
        return "log_msgcat";
    if (!(log_cat_ptr = rlmc_get_catalog(log_msgcat, catalogueName)))
        return "log_cat_ptr";
    if (!(log_msgid_fil = rlmc_get_msgblock_fil(log_cat_ptr)))
        return "log_msgid_fil";
    log_msg_count = log_cat_ptr->count;
    log_init_check = 1;
    return nullptr;
}

const RasCatalogue* findCatalogue(const char* name)
{
    const auto* catalogue = rlmc_get_catalog(log_msgcat, name);
    if (!catalogue)
        traceText("msgcat not found ");
    return catalogue;
}

} // namespace

void requireCatalogue(const ObjectRequest& request)
{
    if (__log_init__() != 0)
        request.refuse(MOX_INVALID_PARAMETER, notOpened);
}

std::optional<uint32_t> log_find_cat_msg_id(std::string_view name)
{
    const auto* catalogue = findCatalogue(catalogueName);
    if (!catalogue)
        return std::nullopt;
    for (int32_t i = 0; i < catalogue->count; ++i) {
        if (const auto* message = rlmc_get_idx_msg(catalogue, i); message && message->name == name)
            return message->id;
    }
    MOX_LOG(Trace, "log_find_cat_msg_id ERROR: md NULL");
    return std::nullopt;
}

const RasMessage* definitionOf(uint32_t id)
{
    RasMessageKey key{id, {}, {}};
    copyText(key.catalogue, catalogueName);
    return rlmc_get_msg(&key);
}

std::optional<uint32_t> get_user_conf_severity(std::string_view text)
{
    if (matchesWord(text, "default", Match::LeadingAnyCase))
        return RAS_NO_SEVERITY;
    return valueOfWord(severityWords, text, Match::LeadingAnyCase);
}

const char* get_current_severity(uint32_t flags, uint32_t defaultSeverity)
{
    for (const auto& [word, severity] : severityWords) {
        if ((flags & RasMessage::OVERRIDE) == rasOverride(severity))
            return word;
    }
    return get_default_severity(defaultSeverity);
}

const char* get_default_severity(uint32_t severity)
{
    return wordOfValue(severityWords, severity, "unknown");
}

void reportRefusal(PropertySet& set, Refusal refusal)
{
    if (refusal)
        set.report(platformError(-1, refusal, MOX_ERROR, MOX_AREA_FABRIC));
}

Refusal log_set_user_conf_severity(const char* name, uint32_t severity)
{
    const auto id = log_find_cat_msg_id(name);
    if (!id) {
        traceText(format("raslog_set_user_conf_severity: Invalid message id: %s\n", name));
        return "Invalid message passed";
    }
    const auto* message = definitionOf(*id);
    if (!message) {
        traceText(format("Cannot retrieve msg definition, Log = %s\n", name));
        return "Could not find message definition";
    }
    if (message->flags & RasMessage::AUDIT) {
        traceText(format("Cannot set severity to an auditlog message %s.\n", name));
        return "Cannot set severity to an auditlog message";
    }
    if (severity > RAS_INFO) {
        traceText("raslog_set_user_conf_severity: Unknown severity\n");
        return "Invalid severity passed";
    }
    if (raslog_conf_severity(*id, catalogueName, rasOverride(severity)) != 0)
        return "Severity set failed";
    const uint32_t inForce = severity == RAS_NO_SEVERITY ? message->severity : severity;
    raiseEvent(rasIsInternal(*id) ? internalSeverityChanged : severityChanged, name,
               raslogm_severity_str[inForce <= RAS_INFO ? inForce : 0]);
    return nullptr;
}

} // namespace mox::logging

int32_t __log_init__()
{
    pthread_mutex_lock(&msgcat_Lock);
    const char* missing = log_init_check ? nullptr : mox::logging::openCatalogue();
    pthread_mutex_unlock(&msgcat_Lock);
    if (missing)
        MOX_LOG(Trace, "__log_init__ ERROR: %s NULL", missing);
    return missing ? -1 : 0;
}

int32_t get_msg_count(const char* name)
try {
    const auto* catalogue = name ? mox::logging::findCatalogue(name) : nullptr;
    return catalogue ? catalogue->count : 0;
} catch (const std::bad_alloc&) {
    return 0;
}
