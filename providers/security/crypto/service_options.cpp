// The options for the ciphers and protocols of SSH, HTTPS, RADIUS, LDAP and syslog, and for certificate validation.
#include "providers/security/crypto/options.h"

#include "platform/log.h"
#include "platform/result.h"
#include "platform/text/words.h"
#include "providers/security/crypto/store.h"
#include "providers/security/crypto_commands.h"
#include "tarix/chassis.h"
#include "tarix/crypto.h"
#include "tarix/ham.h"

namespace mox {
namespace {

// Supplies the rules by which the options of SSH, TLS clients and servers, and certificate
// validation are checked, applied and compared with what is configured. Each row of the table
// joins an option code with three functions that take the option as given in the template. Lists
// are judged by the cipher utility on this processor and, where there is a healthy standby, on
// that one too. Applying mostly goes through store, which also collects restart and failure flags
// in the shared cryptoTemplateState, for use once the whole template is done.
bool standbyIsOlderThan(int majorNumber, int minorNumber, int patchNumber)
{
    CpVersion version{};
    // The arrays compare number by number from the left: 8.2.0 is older than 8.2.1, but 9.0.0 is
    // not. A standby whose version cannot be read does not count as older.
    return getstandbyCPVersion(&version) == 0 &&
           std::array<int, 3>{version.majorNumber, version.minorNumber, version.patchNumber} <
               std::array{majorNumber, minorNumber, patchNumber};
}

bool validateOnStandbyCP(const std::string& check, const std::string& list)
{
    SystemModule* module = nullptr;
    const bool isSlotBased = sysCfgIsSlotBased(module);
    sysModClose(&module);
    // Without slots or a healthy standby there is nothing to ask, so the list passes on the word
    // of this processor alone.
    if (!isSlotBased || !(getHAMStat() & HAM_STANDBY_HEALTHY))
        return true;
    // Standbys before 8.2.1 are called by a fixed path instead of the one in cipherTool.
    const std::string tool = standbyIsOlderThan(8, 2, 1) ? "/tarix/sbin/cipherutil" : cipherTool;
    return passesOnStandby(tool + ' ' + check + ' ' + shellWord(list));
}

// ---- Validation

bool isKnownOnBothProcessors(const std::string& check, const std::string& list)
{
    // The local check runs first and its result is kept, so the standby is asked even if this
    // processor has already rejected the list.
    const bool isKnownHere = runCipherTool({check, list});
    return validateOnStandbyCP(check, list) && isKnownHere;
}

// How the cipher utility's subcommands for a list end.
std::string sshListName(const SetOption& option)
{
    return option.code == OPT_SSH_KEX ? "kex" : option.code == OPT_SSH_MAC ? "mac" : "enc";
}

std::string tlsListName(const SetOption& option)
{
    // TLS 1.3 ciphers have subcommands of their own, so the HTTPS list for it is checked with
    // "validatetls1.3cipher" and every other TLS list with "validatetlscipher".
    return option.code == OPT_HTTPS_TLS13_CIPHERS ? "tls1.3cipher" : "tlscipher";
}

bool isSshList(const SetOption& option)
{
    // The format is checked before the list becomes an argument of any command, here or on the
    // standby.
    return secValidateSSHCipherFormat(option.value.c_str()) == 0 &&
           isKnownOnBothProcessors("validate" + sshListName(option), option.value);
}

bool isTlsList(const SetOption& option)
{
    return secValidateTLSCipherFormat(option.value.c_str()) == 0 &&
           isKnownOnBothProcessors("validate" + tlsListName(option), option.value);
}

bool isProtocol(const SetOption& option)
{
    return isOneOf(option, {"TLSv1", "TLSv1.2", "Any"});
}

bool isHttpsProtocol(const SetOption& option)
{
    // Only HTTPS accepts TLSv1.3, and only if the standby is not known to be older than 9.0.0; all
    // other words follow the common rule.
    if (!isOneOf(option, {"TLSv1.3"}))
        return isProtocol(option);
    if (!standbyIsOlderThan(9, 0, 0))
        return true;
    MOX_LOG(Debug, "Standby CP doesnot support TLSv1.3");
    return false;
}

bool isValidationMode(const SetOption& option)
{
    return isOneOf(option, {"Basic", "Strict"});
}

// ---- Applying

// Gives the list to the SSH service without storing it. Its group stores the lists after the service has started with
// them.
bool replaceSshList(const SetOption& option)
{
    return runCipherTool({"replace" + sshListName(option), option.value, "1"});
}

// Stores the option and adds to the shared flags: the restarts on success, the failure flags
// otherwise. The flags are only ever added to here, so several options of one service lead to a
// single restart.
template <uint32_t restarts = 0, uint32_t onFailure = 0>
bool store(const SetOption& option)
{
    if (storeOption(option.code, option.value)) {
        cryptoTemplateState.restartFlags |= restarts;
        return true;
    }
    trace(format("Opt %d : Apply failed !!!", option.code));
    cryptoTemplateState.requestFlags |= onFailure;
    return false;
}

constexpr auto storeForHttps = store<RESTART_HTTPS, TMPL_FLAG_HTTPS_APPLY_FAILED>;

// ---- Verifying: a setting that cannot be read is not in force.

bool hasSshList(const SetOption& option)
{
    const auto running = storedOption(option.code);
    if (!running)
        return false;
    // An empty result means that the lists agree; otherwise it holds the received and the
    // configured entry to trace.
    const auto mismatch = firstMismatch(option.value, *running);
    if (mismatch)
        trace(format("Mismatch:: Received- %s Configured- %s", mismatch->first.c_str(), mismatch->second.c_str()));
    return !mismatch;
}

bool hasTlsList(const SetOption& option)
{
    const auto running = storedOption(option.code);
    // The utility compares the lists itself and expects the configured one before the wanted one.
    return running && runCipherTool({"verify" + tlsListName(option), *running, option.value});
}

bool hasWord(const SetOption& option)
{
    const auto running = storedOption(option.code);
    return running && isOneOf(option, {*running});
}

// The columns are the option code, then the functions that validate, apply and verify. SSH rows
// set no restart flag, as the lists go straight to the service. The row for X509 validation asks
// for no restart either, but a failure to store it raises the HTTPS failure flag.
constexpr OptionRule rules[] = {
    {OPT_SSH_KEX, isSshList, replaceSshList, hasSshList},
    {OPT_SSH_MAC, isSshList, replaceSshList, hasSshList},
    {OPT_SSH_ENC, isSshList, replaceSshList, hasSshList},
    {OPT_RADIUS_CIPHERS, isTlsList, store<>, hasTlsList},
    {OPT_LDAP_CIPHERS, isTlsList, store<>, hasTlsList},
    {OPT_RADIUS_PROTOCOL, isProtocol, store<>, hasWord},
    {OPT_LDAP_PROTOCOL, isProtocol, store<>, hasWord},
    {OPT_HTTPS_CIPHERS, isTlsList, storeForHttps, hasTlsList},
    {OPT_HTTPS_PROTOCOL, isHttpsProtocol, storeForHttps, hasWord},
    {OPT_HTTPS_TLS13_CIPHERS, isTlsList, storeForHttps, hasTlsList},
    {OPT_SYSLOG_CIPHERS, isTlsList, store<RESTART_SYSLOG>, hasTlsList},
    {OPT_SYSLOG_PROTOCOL, isProtocol, store<RESTART_SYSLOG>, hasWord},
    {OPT_X509_VALIDATION, isValidationMode, store<0, TMPL_FLAG_HTTPS_APPLY_FAILED>, hasWord},
};

} // namespace

constexpr std::span<const OptionRule> serviceRules = rules;

// Takes the arguments by value because the path of the utility is put in front of them.
bool runCipherTool(std::vector<std::string> arguments)
{
    arguments.insert(arguments.begin(), cipherTool);
    return runChild(arguments).succeeded();
}

bool passesOnStandby(const std::string& line)
{
    char output[SEC_RSH_OUTPUT_SIZE]{};
    // The remote command's own output is discarded and its exit status is printed only if it is
    // not zero. A check that ends with 1 therefore leaves "1" in the buffer, and one that passes
    // leaves it empty.
    sec_run_rsh_cmd((line + " > /dev/null 2>&1 || echo $?").c_str(), output);
    return output[0] == '\0';
}

} // namespace mox
