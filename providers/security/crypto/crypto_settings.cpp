// The crypto settings of the chassis. A request changes one of them, through the switch's crypto command.
#include "providers/security/crypto/classes.h"

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/application_error.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/security/crypto/store.h"
#include "providers/security/crypto_commands.h"
#include "tarix/crypto.h"
#include "tarix/ls.h"
#include "tarix/security.h"

namespace mox {
namespace {

constexpr int32_t unreadable = -2;
constexpr int32_t commandNotStarted = 0x50000;
constexpr int programNotRun = 127;
constexpr size_t longestCommand = 1023;
constexpr size_t longestVersion = 1023;
constexpr char commandFailed[] = "Operation failed, invalid configuration";

enum class Kind { SshList, TlsList, HttpsProtocol, Protocol, ValidationMode };

struct TextSetting {
    int32_t option;
    Kind kind;
    const char* group; // the command's name for the group
    const char* attribute;
    const char* whenUnreadable; // these three name the setting in error texts
    const char* whenEmpty;
    const char* whenInvalid = whenEmpty;

    bool inGroup(std::string_view name) const { return name == group; }
};

// Indexed like the class's properties.
constexpr TextSetting textSettings[] = {
    {OPT_SSH_ENC, Kind::SshList, "SSH", "Enc", "SSH cipher list", "SSH Cipher"},
    {OPT_SSH_KEX, Kind::SshList, "SSH", "Kex", "SSH Kex Algorithms list", "SSH Kex"},
    {OPT_SSH_MAC, Kind::SshList, "SSH", "Mac", "SSH MACs list", "SSH MAC"},
    {OPT_HTTPS_CIPHERS, Kind::TlsList, "HTTPS", "Ciphers", "HTTP cipher list", "HTTPS Cipher"},
    {OPT_HTTPS_TLS13_CIPHERS, Kind::TlsList, "HTTPS", "Ciphers_tlsv1.3", "HTTP TLSv3 cipher list",
     "HTTPS TLSv1.3 Cipher"},
    {OPT_RADIUS_CIPHERS, Kind::TlsList, "AAA", "RAD_Ciphers", "RADIUS cipher list", "RADIUS Cipher"},
    {OPT_LDAP_CIPHERS, Kind::TlsList, "AAA", "LDAP_Ciphers", "LDAP cipher list", "LDAP Cipher"},
    {OPT_SYSLOG_CIPHERS, Kind::TlsList, "LOG", "Syslog_Ciphers", "SYSLOG cipher list", "SYSLOG Cipher",
     "Syslog Cipher"},
    {OPT_HTTPS_PROTOCOL, Kind::HttpsProtocol, "HTTPS", "Protocol", "HTTPS protocol", "HTTPS TLS PROTOCOL"},
    {OPT_RADIUS_PROTOCOL, Kind::Protocol, "AAA", "RAD_Protocol", "RADIUS protocol", "RADIUS TLS PROTOCOL"},
    {OPT_LDAP_PROTOCOL, Kind::Protocol, "AAA", "LDAP_Protocol", "LDAP protocol", "LDAP TLS PROTOCOL"},
    {OPT_SYSLOG_PROTOCOL, Kind::Protocol, "LOG", "Syslog_Protocol", "SYSLOG protocol", "SYSLOG TLS PROTOCOL",
     "Syslog TLS PROTOCOL"},
    {OPT_X509_VALIDATION, Kind::ValidationMode, "X509v3", "Validation", "X509v3 validation", "Validation Mode"},
};

const TextSetting* textSettingOf(const MOX_Property& property)
{
    const auto index = static_cast<size_t>(property.id->index);
    return index < std::size(textSettings) ? &textSettings[index] : nullptr;
}

// ---- Get

std::optional<std::string> shownText(const TextSetting& setting)
{
    const auto stored = storedOption(setting.option);
    const bool isProtocol = setting.kind == Kind::Protocol || setting.kind == Kind::HttpsProtocol;
    if (stored && (setting.kind == Kind::ValidationMode || (isProtocol && stored == "Any")))
        return strToLowerCase(*stored);
    return stored;
}

constexpr Word<> selfTestStates[] = {
    {"not-run", FIPS_SELFTESTS_NOT_RUN}, {"fail", FIPS_SELFTESTS_FAILED}, {"pass", FIPS_SELFTESTS_PASSED}};

std::optional<bool> selfTestsEnabled()
{
    const int state = secFipsGet("fips.selftests");
    if (state < 0)
        return std::nullopt;
    return wordOfValue(selfTestStates, state) != nullptr;
}

std::optional<bool> fipsInside()
{
    const int state = secFipsGet("fips.inside");
    const int verdict = verify_fipsinside(state);
    if (verdict < 0)
        return std::nullopt;
    return verdict == FIPS_INSIDE_ON && state == FIPS_INSIDE_ON;
}

void getText(PropertyGet& get)
{
    const auto& setting = *textSettingOf(*get.property);
    const auto text = shownText(setting);
    if (!text)
        get.refuse(securityError(unreadable, format("Failed to get %s from the config file", setting.whenUnreadable)));
    get.value(*text);
}

constexpr char noSelfTestState[] = "Failed to get BootUP selftests status";

void getSelfTestsEnabled(PropertyGet& get)
{
    const auto enabled = selfTestsEnabled();
    if (!enabled)
        get.refuse(securityError(unreadable, noSelfTestState));
    get.value(*enabled);
}

void getSelfTestStatus(PropertyGet& get)
{
    const int state = secFipsGet("fips.selftests");
    if (state < 0)
        get.refuse(securityError(unreadable, noSelfTestState));
    if (const char* word = wordOfValue(selfTestStates, state))
        get.value(word);
    else
        get.unsupported();
}

void getFipsInside(PropertyGet& get)
{
    const auto inForce = fipsInside();
    if (!inForce)
        get.refuse(securityError(unreadable, "Error in getting fips inside configuration."));
    get.value(*inForce);
}

constexpr PropertyRule<> rules[] = {
    {SECCRYPTOCFG_SSHCIPHERCONFIGURATION, getText},
    {SECCRYPTOCFG_SSHKEXCONFIGURATION, getText},
    {SECCRYPTOCFG_SSHMACCONFIGURATION, getText},
    {SECCRYPTOCFG_HTTPSCIPHERCONFIGURATION, getText},
    {SECCRYPTOCFG_HTTPSTLSV13CIPHERCONFIGURATION, getText},
    {SECCRYPTOCFG_RADIUSCIPHERCONFIGURATION, getText},
    {SECCRYPTOCFG_LDAPCIPHERCONFIGURATION, getText},
    {SECCRYPTOCFG_SYSLOGCIPHERCONFIGURATION, getText},
    {SECCRYPTOCFG_HTTPSTLSPROTOCOL, getText},
    {SECCRYPTOCFG_RADIUSTLSPROTOCOL, getText},
    {SECCRYPTOCFG_LDAPTLSPROTOCOL, getText},
    {SECCRYPTOCFG_SYSLOGTLSPROTOCOL, getText},
    {SECCRYPTOCFG_VALIDATIONMODE, getText},
    {SECCRYPTOCFG_CRYPTOVERSION,
     [](PropertyGet& get) { get.value(cutText(orEmpty(fips_get_crpyto_version()), longestVersion)); }},
    {SECCRYPTOCFG_BOOTUPSELFTESTENABLED, getSelfTestsEnabled},
    {SECCRYPTOCFG_BOOTUPSELFTESTSTATUS, getSelfTestStatus},
    {SECCRYPTOCFG_FIPSINSIDEENABLED, getFipsInside},
};

// ---- Set

// Whether the property differs from the stored setting. A setting that cannot be read counts as different, since the
// change would be lost otherwise.
bool isChange(const MOX_Property& property)
{
    if (const auto* setting = textSettingOf(property))
        return shownText(*setting) != textOf(property);
    if (property.id->index == SECCRYPTOCFG_BOOTUPSELFTESTENABLED)
        return selfTestsEnabled() != (integerOf(property) != 0);
    if (property.id->index == SECCRYPTOCFG_FIPSINSIDEENABLED)
        return fipsInside() != (integerOf(property) != 0);
    return false;
}

bool isValid(Kind kind, const std::string& value)
{
    if (hasControlCharacter(value))
        return false;
    switch (kind) {
    case Kind::SshList:
        return secValidateSSHCipherFormat(value.c_str()) == 0;
    case Kind::TlsList:
        return secValidateTLSCipherFormat(value.c_str()) == 0;
    case Kind::ValidationMode:
        return matchesWord(value, "Basic", Match::AnyCase) || matchesWord(value, "Strict", Match::AnyCase);
    default:
        return validateProtocolRange(value.c_str(), kind == Kind::HttpsProtocol) >= 0;
    }
}

std::vector<std::string> commandFor(const char* group, const char* attribute, const std::string& value,
                                    const char* program = "secCryptoCfg")
{
    return {program, "--apply", "-group", group, "-attr", attribute, "-value", value};
}

// Runs a command and returns its wait status.
int security_cmd_execute(const std::vector<std::string>& command)
{
    const auto result = runChild(command, {.timeLimit = cryptoTimeLimit});
    MOX_LOG(Trace, "Response: %s", result.output.c_str());
    MOX_LOG(Trace, "Execute CMD [%s] Ret [%d]", joinList(command, " ").c_str(), result.status);
    return result.status;
}

void changeText(const ObjectRequest& request, const TextSetting& setting, const std::string& value)
{
    if (value.empty())
        request.refuse(MOX_MISSING_KEY, format("Empty %s property", setting.whenEmpty));
    auto command = commandFor(setting.group, setting.attribute, value);
    if (!setting.inGroup("AAA"))
        command.push_back("-force");
    if (!isValid(setting.kind, value) || joinList(command, " ").size() > longestCommand)
        request.refuse(MOX_MISSING_KEY, format("Invalid %s property", setting.whenInvalid));
    if (security_cmd_execute(command) != 0)
        request.refuse(MOX_INVALID_PARAMETER, commandFailed);
    if (setting.inGroup("HTTPS") || setting.inGroup("X509v3"))
        restartHttps();
}

// Changes the FIPS inside mode. The output of this command says what went wrong.
void changeFipsInside(const ObjectRequest& request, const char* value)
{
    const auto result = runChild(commandFor("Compliance", "FIPSInside", value, "seccryptocfg"),
                                 {.keepErrors = false, .timeLimit = cryptoTimeLimit});
    for (const auto& line : result.lines()) {
        if (!contains(line, "FIPS inside mode has been set to") &&
            !contains(line, "FIPS inside mode is already in requested state"))
            request.refuse(-1, line);
    }
    if (result.exitCode() == programNotRun)
        fail(commandNotStarted);
    if (!result.ranToItsEnd() || (!result.succeeded() && result.output.empty()))
        request.refuse(MOX_INVALID_PARAMETER, commandFailed);
}

void change(const ObjectRequest& request, const MOX_Property& property)
{
    if (const auto* setting = textSettingOf(property))
        return changeText(request, *setting, std::string(textOf(property)));
    const char* value = integerOf(property) ? "yes" : "no";
    if (property.id->index == SECCRYPTOCFG_FIPSINSIDEENABLED)
        changeFipsInside(request, value);
    else if (security_cmd_execute(commandFor("Compliance", "BootUpSelfTests", value)) != 0)
        request.refuse(MOX_INVALID_PARAMETER, commandFailed);
}

} // namespace

MOX_Result mox_GetSecCryptoCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const LogicalSwitchGuard chassis(0);
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateSecCryptoCfgInstances(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                              MOX_InstanceList* out)
{
    return enumerateOne(session, &ZORVANT_SECCRYPTOCFG_ID, targetWwn, out, mox::mox_GetSecCryptoCfgInstance);
}

MOX_Result mox_SetSecCryptoCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const LogicalSwitchGuard chassis(0);
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    if (instance->properties.empty())
        request.refuse(MOX_INVALID_PARAMETER, "Missing SecCryptoCfg property");
    const CallerEnvironment caller(*session);

    const MOX_Property* changed = nullptr;
    for (const auto& property : instance->properties) {
        if (isChange(*property) && std::exchange(changed, property.get()))
            request.refuse(MOX_INVALID_PARAMETER, "More than one property specified for configuration");
    }
    if (changed)
        change(request, *changed);
    return success();
}

} // namespace mox
