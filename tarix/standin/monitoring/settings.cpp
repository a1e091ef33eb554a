// The settings of the monitoring suite for the whole switch: actions, mails, quiet time and notifications.
#include "tarix/standin/monitoring/calls.h"
#include "tarix/standin/monitoring/store.h"

using namespace tarix;
using namespace tarix::md;

namespace {

constexpr MdAction actions[] = {
    {"RASLOG", "raslog", 0x1},
    {"SNMP", "snmp-trap", 0x2},
    {"EMAIL", "e-mail", 0x4},
    {"FENCE", "port-fence", 0x8},
    {"SFP_MARGINAL", "sfp-marginal", 0x10},
    {"DECOM", "decommission", 0x20},
    {"TOGGLE", "port-toggle", 0x40},
    {"FMS", "fms", 0x80},
    {"UNQUAR", "un-quarantine", 0x100},
    {"SW_CRITICAL", "sw-critical", 0x200},
    {"SW_MARGINAL", "sw-marginal", 0x400},
    {"SDDQ", "sddq", 0x800},
    {"UNINSTALL_VTAP", "vtap-uninstall", 0x1000},
    {"RE_BALANCE", "re-balance", 0x2000},
    {"FPIN", "fpin", 0x4000},
    {"", "", -1},
};
constexpr uint32_t allActions = 0x7fff;
constexpr const char* severities[] = {"CRITICAL", "ERROR", "WARNING", "INFO"};
constexpr const char* notificationModes[] = {"DEFAULT", "ADAPTIVE", "NONE"};

MonitoringSettings& settings()
{
    return here<MonitoringSettings>();
}

void storeMailField(std::string& stored, const char* given)
{
    if (*given)
        stored = same(given, "NONE") ? "" : given;
}

} // namespace

bool md::areActions(const std::string& list)
{
    return same(list, "NONE") || std::ranges::all_of(splitList(list), [](const auto& word) {
               return std::ranges::any_of(actions, [&](const MdAction& action) { return same(action.word, word); });
           });
}

const MdAction* md_get_action_bmap()
{
    return actions;
}

int md_get_actions(char text[MD_ACTION_TEXT_SIZE])
{
    return answer(__func__, [&] {
        snprintf(text, MD_ACTION_TEXT_SIZE, "%s", settings().actions.c_str());
        return 0;
    });
}

int md_set_actions(const char* text)
{
    return answer(__func__, [&]() -> int {
        if (!areActions(text))
            return MD_BAD_OPTIONS;
        settings().actions = *text ? text : "NONE";
        return 0;
    });
}

void mdGetActionsString(uint32_t bits, char* text, int size)
{
    Names words;
    for (const MdAction& action : actions)
        if (action.bit != -1 && bits & action.bit)
            words.push_back(action.word);
    snprintf(text, size, "%s", joinList(words).c_str());
}

int md_config_get_supported_actions(uint32_t* bits, int* status)
{
    *bits = allActions;
    return change(__func__, status, [] { return 0; });
}

const char* mdGetActionSeverityStr(int severity)
{
    return severity >= 1 && severity <= std::ssize(severities) ? severities[severity - 1] : nullptr;
}

int md_config_get_relay_ip_dname(char** relayHost, char** domain, int* status)
{
    return change(__func__, status, [&] {
        if (!settings().relayHost.empty()) {
            *relayHost = strdup(settings().relayHost.c_str());
            *domain = strdup(settings().domain.c_str());
        }
        return 0;
    });
}

char* md_config_get_email_address(int* status)
{
    return handOut(
        __func__, [] { return unlessEmpty(settings().recipients); }, status);
}

char* md_config_get_from_address(int* status)
{
    return handOut(
        __func__, [] { return unlessEmpty(settings().sender); }, status);
}

int validateEmailAddress(const char* addresses, int most)
{
    return answer(__func__, [&]() -> int {
        const Names listed = splitList(addresses);
        if (std::ssize(listed) > most)
            return MD_RECIPIENTS_TOO_LONG;
        const auto isAddress = [](const std::string& address) {
            return std::ranges::count(address, '@') == 1 && address.front() != '@' && address.back() != '@' &&
                   std::ranges::all_of(address, [](unsigned char c) { return isgraph(c); });
        };
        return same(addresses, "NONE") || (!listed.empty() && std::ranges::all_of(listed, isAddress)) ? 0
                                                                                                      : MD_BAD_ADDRESS;
    });
}

int md_cfg_email_update(const MdMailRecord* record)
{
    return answer(__func__, [&] {
        storeMailField(settings().recipients, record->recipients);
        storeMailField(settings().sender, record->sender);
        return 0;
    });
}

int relayHostConfig(const MdMailRecord* record)
{
    return answer(__func__, [&] {
        const bool clears = record->operation == MdMailRecord::CLEAR_RELAY;
        settings().relayHost = clears ? "" : record->relayHost;
        settings().domain = clears ? "" : record->domain;
        return 0;
    });
}

int mdWelcomeMail(const MdMailRecord* record)
{
    return answer(__func__, [&]() -> int {
        if (settings().recipients.empty())
            return MD_NO_RECIPIENTS;
        settings().sentMails.push_back(std::string(record->subject) + ": " + record->body);
        return 0;
    });
}

int md_config_get_effective_decom_mode(int* mode, int* status)
{
    return change(__func__, status, [&] {
        *mode = settings().decommissionMode;
        return 0;
    });
}

int md_set_decom_behavior(int mode)
{
    return answer(__func__, [&] {
        settings().decommissionMode = mode;
        return 0;
    });
}

void mdGetGlobalQtConfig(uint32_t* seconds)
{
    run(__func__, [&] { *seconds = settings().quietTime; });
}

int mdSetGlobalQtConfig(int, const char* seconds)
{
    return answer(__func__, [&]() -> int {
        if (!isItValidQuietTimeout(seconds))
            return MD_BAD_QUIET_TIME;
        settings().quietTime = atoi(seconds);
        return 0;
    });
}

int mdGetPelkNotifyMode(int* mode)
{
    return answer(__func__, [&] {
        *mode = settings().notificationMode;
        return 0;
    });
}

const char* getPelkNotifModeStr(int mode)
{
    return mode >= 0 && mode < std::ssize(notificationModes) ? notificationModes[mode] : "UNKNOWN";
}

int mdProcessPelkNotifyMode(const char* text)
{
    return answer(__func__, [&]() -> int {
        for (int mode = 0; mode < std::ssize(notificationModes); mode++) {
            if (same(text, notificationModes[mode])) {
                settings().notificationMode = mode;
                return MD_FIRST_NOTIFICATION_SET + mode;
            }
        }
        return MD_BAD_OPTIONS;
    });
}
