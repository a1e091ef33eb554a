// The texts of the result codes.
#include "platform/text/words.h"
#include "tarix/md_settings.h"
#include "tarix/standin/monitoring/calls.h"

using namespace tarix;

namespace {

constexpr mox::Word<> texts[] = {
    {"The value is too long", MD_TEXT_TOO_LONG},
    {"Invalid name", MD_BAD_NAME},
    {"Invalid group", MD_BAD_GROUP},
    {"Invalid action", MD_BAD_ACTION},
    {"Invalid monitoring system", MD_BAD_MONITOR},
    {"Invalid time base", MD_BAD_TIME_BASE},
    {"Invalid logical operator", MD_BAD_OPERATOR},
    {"Invalid threshold value", MD_BAD_THRESHOLD},
    {"The rule does not exist", MD_NO_SUCH_RULE},
    {"The policy does not exist", MD_NO_SUCH_POLICY},
    {"The group does not exist", MD_NO_SUCH_GROUP},
    {"The name exists already", MD_NAME_TAKEN},
    {"It is in use and cannot be deleted", MD_IN_USE},
    {"It is predefined and cannot be changed that way", MD_PREDEFINED},
    {"The limit has been reached", MD_LIMIT_REACHED},
    {"Invalid group type", MD_BAD_GROUP_TYPE},
    {"Invalid options", MD_BAD_OPTIONS},
    {"Invalid entry in the list of actions", MD_BAD_ACTION_ENTRY},
    {"Invalid port", MD_BAD_PORT},
    {"Members out of range", MD_MEMBERS_OUT_OF_RANGE},
    {"Too many or too long e-mail addresses", MD_RECIPIENTS_TOO_LONG},
    {"Invalid e-mail address", MD_BAD_ADDRESS},
    {"A rule name has at most 72 characters", MD_RULE_NAME_TOO_LONG},
    {"The limit of rules has been reached", MD_RULE_LIMIT_REACHED},
    {"Relay host and domain are set or cleared together", MD_RELAY_HALF_CLEARED},
    {"Invalid quiet time", MD_BAD_QUIET_TIME},
    {"The port is not quarantined", MD_NOT_QUARANTINED},
    {"The un-quarantine timeout cannot be both set and cleared", MD_TIMEOUT_WITH_CLEAR},
    {"The feature needs a pattern", MD_PATTERN_MISSING},
    {"Invalid members", MD_BAD_MEMBERS},
    {"Invalid un-quarantine timeout", MD_BAD_UNQUARANTINE_TIMEOUT},
    {"The FPI profile does not exist", MD_NO_SUCH_FPI_PROFILE},
    {"A description has at most 80 characters", MD_DESCRIPTION_TOO_LONG},
    {"The flow profile does not exist", MD_NO_SUCH_FLOW_PROFILE},
    {"A subject has at most 256 characters", MD_SUBJECT_TOO_LONG},
    {"A body has at most 512 characters", MD_BODY_TOO_LONG},
    {"A test mail has a subject and a body only", MD_BAD_MAIL_FIELD},
    {"No recipient is configured", MD_NO_RECIPIENTS},
    {"There is nothing to change", MD_NOTHING_TO_CHANGE},
    {"Invalid decommission mode", MD_BAD_DECOMMISSION_MODE},
    {"A group name has at most 32 characters", MD_GROUP_NAME_TOO_LONG},
    {"A policy name has at most 32 characters", MD_POLICY_NAME_TOO_LONG},
    {"An FPI profile name has at most 32 characters", MD_FPI_NAME_TOO_LONG},
    {"Invalid group feature", MD_BAD_FEATURE},
    {"The type of a group cannot be changed", MD_GROUP_TYPE_FIXED},
    {"The collection does not exist", MD_NO_SUCH_COLLECTION},
    {"The logins of the device are not known", MD_NO_SUCH_DEVICE},
    {"No quarantined device was found", MD_NO_QUARANTINED_DEVICE},
    {"The port is not one of this switch", MD_FOREIGN_PORT},
    {"The action is clear or clear-all", MD_BAD_QUARANTINE_ACTION},
    {"Some ports are still quarantined", MD_STILL_QUARANTINED},
    {"The port could not be taken out of quarantine", MD_RELEASE_FAILED},
    {"The name of the port cannot be read", MD_NO_PORT_NAME},
};

std::string textOf(int code)
{
    const char* known = mox::wordOfValue(texts, code);
    return known ? known : "Monitoring error " + std::to_string(code);
}

} // namespace

void mapCliErrToStr(int code, char* text, int size)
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
