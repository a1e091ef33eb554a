#include "tarix/md_settings.h"
#include "tarix/standin/monitoring/calls.h"

using namespace tarix;

namespace {

constexpr std::pair<int, const char*> texts[] = {
    {MD_TEXT_TOO_LONG, "The value is too long"},
    {MD_BAD_NAME, "Invalid name"},
    {MD_BAD_GROUP, "Invalid group"},
    {MD_BAD_ACTION, "Invalid action"},
    {MD_BAD_MONITOR, "Invalid monitoring system"},
    {MD_BAD_TIME_BASE, "Invalid time base"},
    {MD_BAD_OPERATOR, "Invalid logical operator"},
    {MD_BAD_THRESHOLD, "Invalid threshold value"},
    {MD_NO_SUCH_RULE, "The rule does not exist"},
    {MD_NO_SUCH_POLICY, "The policy does not exist"},
    {MD_NO_SUCH_GROUP, "The group does not exist"},
    {MD_NAME_TAKEN, "The name exists already"},
    {MD_IN_USE, "It is in use and cannot be deleted"},
    {MD_PREDEFINED, "It is predefined and cannot be changed that way"},
    {MD_LIMIT_REACHED, "The limit has been reached"},
    {MD_BAD_GROUP_TYPE, "Invalid group type"},
    {MD_BAD_OPTIONS, "Invalid options"},
    {MD_BAD_ACTION_ENTRY, "Invalid entry in the list of actions"},
    {MD_BAD_PORT, "Invalid port"},
    {MD_MEMBERS_OUT_OF_RANGE, "Members out of range"},
    {MD_RECIPIENTS_TOO_LONG, "Too many or too long e-mail addresses"},
    {MD_BAD_ADDRESS, "Invalid e-mail address"},
    {MD_RULE_NAME_TOO_LONG, "A rule name has at most 72 characters"},
    {MD_RULE_LIMIT_REACHED, "The limit of rules has been reached"},
    {MD_RELAY_HALF_CLEARED, "Relay host and domain are set or cleared together"},
    {MD_BAD_QUIET_TIME, "Invalid quiet time"},
    {MD_NOT_QUARANTINED, "The port is not quarantined"},
    {MD_TIMEOUT_WITH_CLEAR, "The un-quarantine timeout cannot be both set and cleared"},
    {MD_PATTERN_MISSING, "The feature needs a pattern"},
    {MD_BAD_MEMBERS, "Invalid members"},
    {MD_BAD_UNQUARANTINE_TIMEOUT, "Invalid un-quarantine timeout"},
    {MD_NO_SUCH_FPI_PROFILE, "The FPI profile does not exist"},
    {MD_DESCRIPTION_TOO_LONG, "A description has at most 80 characters"},
    {MD_NO_SUCH_FLOW_PROFILE, "The flow profile does not exist"},
    {MD_SUBJECT_TOO_LONG, "A subject has at most 256 characters"},
    {MD_BODY_TOO_LONG, "A body has at most 512 characters"},
    {MD_BAD_MAIL_FIELD, "A test mail has a subject and a body only"},
    {MD_NO_RECIPIENTS, "No recipient is configured"},
    {MD_NOTHING_TO_CHANGE, "There is nothing to change"},
    {MD_BAD_DECOMMISSION_MODE, "Invalid decommission mode"},
    {MD_GROUP_NAME_TOO_LONG, "A group name has at most 32 characters"},
    {MD_POLICY_NAME_TOO_LONG, "A policy name has at most 32 characters"},
    {MD_FPI_NAME_TOO_LONG, "An FPI profile name has at most 32 characters"},
    {MD_BAD_FEATURE, "Invalid group feature"},
    {MD_GROUP_TYPE_FIXED, "The type of a group cannot be changed"},
    {MD_NO_SUCH_COLLECTION, "The collection does not exist"},
    {MD_NO_SUCH_DEVICE, "The logins of the device are not known"},
    {MD_NO_QUARANTINED_DEVICE, "No quarantined device was found"},
    {MD_FOREIGN_PORT, "The port is not one of this switch"},
    {MD_BAD_QUARANTINE_ACTION, "The action is clear or clear-all"},
    {MD_STILL_QUARANTINED, "Some ports are still quarantined"},
    {MD_RELEASE_FAILED, "The port could not be taken out of quarantine"},
    {MD_NO_PORT_NAME, "The name of the port cannot be read"},
};

std::string textOf(int code)
{
    const auto found = std::ranges::find(texts, code, &std::pair<int, const char*>::first);
    return found != std::end(texts) ? found->second : "Monitoring error " + std::to_string(code);
}

} // namespace

void mapCliErrToStr(int code, char* text, int size, const void*)
{
    snprintf(text, size, "%s", textOf(code).c_str());
}

void mapCliErrToStrWrapper(int code, char* text, int size, const void* context)
{
    std::string words = textOf(code);
    if (context && code == MD_NO_SUCH_FPI_PROFILE)
        words.append(": ").append(static_cast<const FpiProfile*>(context)->name);
    if (context && code == MD_RULE_LIMIT_REACHED)
        words.append(": ").append(std::to_string(*static_cast<const int32_t*>(context)));
    snprintf(text, size, "%s", words.c_str());
}

void fpi_process_md_errs(int code, const FpiProfile* context, char* text, int size)
{
    mapCliErrToStrWrapper(code, text, size, code == MD_NO_SUCH_FPI_PROFILE ? context : nullptr);
}
