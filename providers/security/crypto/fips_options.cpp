// The options of the groups FIPS and Compliance, and the self-tests of the crypto library.
#include "providers/security/crypto/options.h"

#include "platform/log.h"
#include "platform/result.h"
#include "platform/system/child.h"
#include "platform/text/comma_lists.h"
#include "platform/text/words.h"
#include "providers/security/crypto/store.h"
#include "providers/security/crypto_commands.h"
#include "tarix/crypto.h"
#include "tarix/security.h"

// Holds the rules that accept, apply and verify the options of FIPS and Compliance, and the
// self-tests that a template can start by name. A row of rules joins an option's code to a check
// of its value, a change wrapped in traced, and a comparison with the running state. Changes
// return 0 for success, whether they come from the fipscfg tool, a platform call or the tests, and
// traced turns that into a bool. Services are not restarted here: zeroizing only leaves bits in
// cryptoTemplateState.restartFlags. The codes in this table must equal the rows' positions, since
// selfTests is indexed by them.
const SelfTestName paramLookUp[20] = {
    {"DH", 0},           {"DRBG", 1},           {"AES", 2},          {"AES_GCM", 3},
    {"RSA", 4},          {"RSA2048_SHA256", 5}, {"DES", 6},          {"DSA", 7},
    {"SHA1", 8},         {"SHA256", 9},         {"SHA384", 10},      {"SHA512", 11},
    {"HMAC_SHA1", 12},   {"HMAC_SHA224", 13},   {"HMAC_SHA256", 14}, {"HMAC_SHA384", 15},
    {"HMAC_SHA512", 16}, {"SHA3", 17},          {"ECDSA", 18},       {"ECDH", 19},
};

namespace mox {
namespace {

// ---- Self-tests

enum class Tests { All, Default };

struct SelfTest {
    // Used only in the log line of a failed test.
    const char* function;
    // Returns 1 for a pass; the callers here count other values as a failure. A row missing at the
    // end of selfTests would leave this null, and selfTestsOf calls it without a check.
    int (*run)();
    // Default marks a test that belongs to both sets. A row that leaves this out runs only for
    // "all" or by its own name.
    Tests among = Tests::All;
};

// Indexed by the tests' codes.
constexpr SelfTest selfTests[std::size(paramLookUp)] = {
    {"FIPS_dh_test", FIPS_dh_test},
    {"FIPS_selftest_drbg", FIPS_selftest_drbg},
    {"FIPS_selftest_aes", FIPS_selftest_aes, Tests::Default},
    {"FIPS_selftest_aesgcm", FIPS_selftest_aesgcm, Tests::Default},
    {"FIPS_rsa_test", FIPS_rsa_test, Tests::Default},
    {"FIPS_signature_SHA256_test", [] { return FIPS_signature_SHA256_test(0); }},
    {"FIPS_des_test", FIPS_des_test},
    {"FIPS_dsa_test", FIPS_dsa_test},
    {"FIPS_sha1_test", FIPS_sha1_test},
    {"FIPS_sha256_test", FIPS_sha256_test},
    {"FIPS_sha384_test", FIPS_sha384_test},
    {"FIPS_sha512_test", FIPS_sha512_test, Tests::Default},
    {"FIPS_hmac_sha1_test", FIPS_hmac_sha1_test},
    {"FIPS_hmac_sha224_test", FIPS_hmac_sha224_test},
    {"FIPS_hmac_sha256_test", FIPS_hmac_sha256_test},
    {"FIPS_hmac_sha384_test", FIPS_hmac_sha384_test},
    {"FIPS_hmac_sha512_test", [] { return FIPS_hmac_sha512_test(0); }, Tests::Default},
    {"FIPS_sha3_test", FIPS_sha3_test},
    {"FIPS_ECDSA_Sign_Verify_test", [] { return FIPS_ECDSA_Sign_Verify_test(0); }, Tests::Default},
    {"FIPS_ecdh_test", FIPS_ecdh_test},
};

// Compares with ==, so letter case counts here, unlike for "all" and "default": "AES" gives 2,
// "aes" gives -1. The -1 lies outside the table's codes, 0 to 19.
int32_t getParamCode(std::string_view name)
{
    const auto row = std::ranges::find(paramLookUp, name, &SelfTestName::name);
    return row == std::end(paramLookUp) ? -1 : row->code;
}

// Each of these returns 0, or -1 if a test fails. The remaining tests still run after a failure.
int32_t selfTestsOf(Tests wanted)
{
    int32_t result = 0;
    for (const auto& test : selfTests) {
        // The set is tested before the call, so a test outside the wanted set is not run at all.
        if ((wanted == Tests::All || test.among == wanted) && test.run() != 1) {
            MOX_LOG(Failure, "%s failed", test.function);
            result = -1;
        }
    }
    return result;
}

int32_t selfTestsAll()
{
    return selfTestsOf(Tests::All);
}

int32_t selfTestsDefault()
{
    return selfTestsOf(Tests::Default);
}

int32_t selfTestsParam(int32_t code)
{
    // Only the lower bound is checked. The code must come from getParamCode, which returns -1 or a
    // valid index; -1 ends in the failure below.
    if (code >= 0 && selfTests[code].run() == 1)
        return 0;
    MOX_LOG(Failure, "SelfTest param failed for param %d", code);
    return -1;
}

// ---- Validation

bool beginsWithYes(const SetOption& option)
{
    return matchesWord(option.value, "yes", Match::LeadingAnyCase);
}

bool beginsWithYesOrNo(const SetOption& option)
{
    return beginsWithYes(option) || matchesWord(option.value, "no", Match::LeadingAnyCase);
}

bool isYes(const SetOption& option)
{
    return isOneOf(option, {"yes"});
}

bool isYesOrNo(const SetOption& option)
{
    return isOneOf(option, {"yes", "no"});
}

// Accepts the words that runSelfTests understands, so an unknown test name is refused during
// validation, before a test has run.
bool namesSelfTests(const SetOption& option)
{
    return isOneOf(option, {"all", "default"}) || getParamCode(option.value) >= 0;
}

bool hasDataProcessor()
{
    // A return value of 0 stands for yes here.
    return IsFipsSupportedFCIPSwitch() == 0;
}

// Without a data processor, any value is accepted here and refused when it is applied.
bool suitsDataProcessor(const SetOption& option)
{
    return !hasDataProcessor() || isYesOrNo(option);
}

// ---- Applying: each function returns an exit code or the platform's code. The values may come unchecked: an unknown
// word turns nothing off.

int fipsTool(std::string_view arguments)
{
    // Splits at spaces, so no single argument may contain one. "--enable selftests -nowarn"
    // becomes three words, and the tool's path in front makes four.
    auto command = splitList(arguments, " ");
    command.insert(command.begin(), "/tarix/rbin/fipscfg");
    return runChild(command, {.timeLimit = cryptoTimeLimit}).exitCode();
}

int turnSelfTests(const SetOption& option)
{
    // Refuses an unknown word before the tool runs; otherwise the choice below would take
    // everything but "yes" as a request to disable.
    if (!beginsWithYesOrNo(option))
        return -1;
    return fipsTool(beginsWithYes(option) ? "--enable selftests -nowarn" : "--disable selftests -nowarn");
}

int turnFipsInside(const SetOption& option)
{
    if (!isYesOrNo(option))
        return -1;
    return fipsTool(isYes(option) ? "--enable fipsinside -nowarn" : "--disable fipsinside -nowarn");
}

int turnBootProm(const SetOption& option)
{
    if (!beginsWithYesOrNo(option))
        return -1;
    // Lives until the function returns, so it spans the whole call that follows.
    const ChildSection section;
    return ChangeBootPromState(beginsWithYes(option));
}

// Restarts the services even when the tool fails, since keys may be gone then, too.
template <uint32_t restarts>
int zeroize(const SetOption& option)
{
    // Other words, "no" among them, count as success without running the tool or asking for a
    // restart.
    if (!beginsWithYes(option))
        return 0;
    // The exit code is kept until the restart bits are set, because those do not depend on it.
    const int code = fipsTool("--zeroize -nowarn -sessnoterm");
    // Adds its bits with OR, so that restarts requested by other options and groups stay set.
    cryptoTemplateState.restartFlags |= restarts;
    return code;
}

int runSelfTests(const SetOption& option)
{
    // The two words for sets are tried first, then the value is taken as a test's name. "AES_GCM"
    // gives code 3, so selfTests[3] runs FIPS_selftest_aesgcm. An unknown name gives -1, which
    // selfTestsParam logs and returns as a failure.
    return isOneOf(option, {"all"})       ? selfTestsAll()
           : isOneOf(option, {"default"}) ? selfTestsDefault()
                                          : selfTestsParam(getParamCode(option.value));
}

int testIntegrity(const SetOption& option)
{
    // With "no" the test is skipped and the option still counts as applied.
    return isYes(option) ? fips_integrity_test() : 0;
}

int notSupported()
{
    MOX_LOG(Debug, "This operation is not supported on this platform");
    return -1;
}

int turnDataProcessorTests(const SetOption& option)
{
    // Comes before the check of the value, since validation lets every value through on a platform
    // without a data processor. There the option fails even for "no".
    if (!hasDataProcessor())
        return notSupported();
    if (!isYesOrNo(option))
        return -1;
    return fipsTool(isYes(option) ? "--enable selftests -nowarn -dp enable test"
                                  : "--enable selftests -nowarn -dp disable test");
}

int zeroizeDataProcessor(const SetOption& option)
{
    if (!hasDataProcessor())
        return notSupported();
    // Unlike zeroize, this sets no restart bits.
    return isYes(option) ? fipsTool("--zeroize -nowarn -dp test") : 0;
}

// The line in the trace file for an option that has failed. Empty for options that only the line of their group names.
std::string failureLine(const SetOption& option, int code)
{
    // The default argument is evaluated where the lambda is called, so the trace shows the line of
    // the case that failed, not of this lambda.
    const auto ofFips = [](const char* what, int line = __builtin_LINE()) {
        return format("grpFIPSApply:%d:%s failed", line, what);
    };
    switch (option.code) {
    case OPT_FIPS_SELFTESTS:
        // A failure to enable gives no line of its own; grpFIPSApply still names the option in its
        // "Error" line.
        return beginsWithYes(option) ? "" : ofFips("Selftest");
    case OPT_FIPS_ZEROIZE:
        return ofFips("zeroize");
    case OPT_FIPS_BOOTPROM:
        return beginsWithYes(option) ? "" : ofFips("Boot prom disable");
    case OPT_FIPS_INSIDE:
        return ofFips("Fips Inside");
    }
    // The names used in the trace differ in part from those in the template: the option
    // BootUpSelfTests that fails with -1 gives "Apply BootupSelfTest failed -1".
    static constexpr Word<> ofCompliance[] = {
        {"BootupSelfTest", OPT_COMPLIANCE_BOOTUP_SELFTESTS},
        {"Bootprom", OPT_COMPLIANCE_BOOTPROM},
        {"Zeroize", OPT_COMPLIANCE_ZEROIZE},
        {"FipsInside", OPT_COMPLIANCE_FIPS_INSIDE},
        {"SelfTest", OPT_COMPLIANCE_SELFTESTS},
        {"CryptoIntegrityTest", OPT_COMPLIANCE_INTEGRITY_TEST},
        {"FipsExt", OPT_COMPLIANCE_FIPS_EXTENSION},
        {"ZeroizeExtn", OPT_COMPLIANCE_ZEROIZE_EXTENSION},
    };
    return format("Apply %s failed %d", wordOfValue(ofCompliance, option.code, option.name), code);
}

// Takes the change as a template argument, so that each instance is a plain function that fits
// OptionRule::apply and needs no captured state.
template <int (*change)(const SetOption&)>
bool traced(const SetOption& option)
{
    const int code = change(option);
    if (code == 0)
        return true;
    if (const auto line = failureLine(option, code); !line.empty())
        trace(line);
    return false;
}

// ---- Verifying: a setting that cannot be read is not in force.

bool matches(const SetOption& option, const std::string& running)
{
    // The wanted value goes first, which makes it the "Received" part of the log line and the
    // running value the "Configured" part.
    const auto mismatch = firstMismatch(option.value, running);
    if (mismatch)
        MOX_LOG(Trace, "Mismatch:: Received- %s\tConfigured- %s", mismatch->first.c_str(), mismatch->second.c_str());
    return !mismatch;
}

bool hasSelfTests(const SetOption& option)
{
    // A negative state is an error. Tests not yet run count as "yes" like passed ones, and the
    // remaining states count as "no".
    const int state = secFipsGet("fips.selftests");
    if (state < 0) {
        MOX_LOG(Failure, "%s",
                option.code == OPT_FIPS_SELFTESTS ? "ERROR:Failed to get fips simulate configuration..."
                                                  : "ERROR:Failed to get fips selftests configuration...");
        return false;
    }
    return matches(option, state == FIPS_SELFTESTS_NOT_RUN || state == FIPS_SELFTESTS_PASSED ? "yes" : "no");
}

bool hasStored(const SetOption& option)
{
    // An option with no stored value fails verification, whatever the template wants.
    const auto running = storedOption(option.code);
    return running && matches(option, *running);
}

bool hasDataProcessorTests(const SetOption& option)
{
    // Passes where there is no data processor, as there is nothing to compare. Otherwise only a
    // result of 1 reads as "yes".
    return !hasDataProcessor() || matches(option, secIsFipsExtn() == 1 ? "yes" : "no");
}

bool unverifiable(const SetOption& option)
{
    // The log line is the only sign that nothing was compared, because the result does not make
    // the group fail.
    MOX_LOG(Debug, "\"%s\" is an unverifiable configuration.", option.name);
    return true;
}

// Searched by code, so the order of rows is free but a code may appear only once. Both groups
// share their changes, yet differ around them: BootProm takes "yes" or "no" and is verified in
// FIPS, but takes only "yes" and is not verified in Compliance. Zeroize asks for the HTTPS
// certificate cleanup only in FIPS.
constexpr OptionRule rules[] = {
    {OPT_FIPS_SELFTESTS, beginsWithYesOrNo, traced<turnSelfTests>, hasSelfTests},
    {OPT_FIPS_ZEROIZE, beginsWithYes, traced<zeroize<RESTART_HTTPS_CERT_CLEANUP | RESTART_TERMINATE_SESSIONS>>,
     unverifiable},
    {OPT_FIPS_BOOTPROM, beginsWithYesOrNo, traced<turnBootProm>, hasStored},
    {OPT_FIPS_INSIDE, isYesOrNo, traced<turnFipsInside>, hasStored},
    {OPT_COMPLIANCE_BOOTUP_SELFTESTS, isYesOrNo, traced<turnSelfTests>, hasSelfTests},
    {OPT_COMPLIANCE_BOOTPROM, isYes, traced<turnBootProm>, unverifiable},
    {OPT_COMPLIANCE_ZEROIZE, isYesOrNo, traced<zeroize<RESTART_TERMINATE_SESSIONS>>, unverifiable},
    {OPT_COMPLIANCE_FIPS_INSIDE, isYesOrNo, traced<turnFipsInside>, hasStored},
    {OPT_COMPLIANCE_SELFTESTS, namesSelfTests, traced<runSelfTests>, unverifiable},
    {OPT_COMPLIANCE_INTEGRITY_TEST, isYesOrNo, traced<testIntegrity>, unverifiable},
    {OPT_COMPLIANCE_FIPS_EXTENSION, suitsDataProcessor, traced<turnDataProcessorTests>, hasDataProcessorTests},
    {OPT_COMPLIANCE_ZEROIZE_EXTENSION, suitsDataProcessor, traced<zeroizeDataProcessor>, unverifiable},
};

} // namespace

// The extern declaration in options.h gives this constant external linkage, which groups.cpp needs
// to reach it. As a constexpr it is ready before dynamic initialization starts.
constexpr std::span<const OptionRule> fipsRules = rules;

} // namespace mox
