// The groups of options in a template, and how their options are validated, applied and verified.
#include <utility>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/text/comma_lists.h"
#include "platform/text/words.h"
#include "providers/security/crypto/options.h"
#include "providers/security/crypto/store.h"

namespace mox {

// Walks the groups of a template and runs one step, validating, applying or verifying, over the
// options that each present group sets. The public functions call the callbacks listed in
// TDefGrps; these gather the set options, find each one's rule by its code and call the member of
// the rule that belongs to the step. Failures do not stop the walk: option names are joined per
// group, and groups are counted or described in messages. Requests for restarts and for notifying
// the web server collect in this shared state, to be carried out later.
CryptoTemplateState cryptoTemplateState;

namespace {

using Options = std::vector<SetOption>;
using Step = bool (*OptionRule::*)(const SetOption&);
using Check = int32_t (*TemplateGroup::*)(TemplateGroup*, char**);

// Limits the names only; "Error " comes on top, so a trace text has at most 105 characters.
constexpr size_t longestErrorList = 99;

const OptionRule& ruleOf(int32_t code)
{
    // Copies only two spans. The returned reference points into the table behind a span and so
    // outlives this loop.
    for (const auto& rules : {serviceRules, fipsRules}) {
        if (const auto rule = std::ranges::find(rules, code, &OptionRule::code); rule != rules.end())
            return *rule;
    }
    // Must not return, as there is no rule to hand back.
    fail(MOX_INVALID_PARAMETER, "Invalid Option Type");
}

Options setOptionsOf(const TemplateGroup& group)
{
    Options set;
    // Ends at OPT_END or at the end of the array, so a completely filled array needs no end mark.
    for (const auto* option = group.options; option != std::end(group.options) && option->code != OPT_END; ++option) {
        // A null value means that the template leaves the option alone. The value is copied into
        // the result, but the name still points to the group's data, so the group must outlive the
        // list.
        if (option->value)
            set.push_back({option->name, option->code, option->value});
    }
    return set;
}

struct Outcome {
    // Keeps the template's order. grpSSHApply needs these to know which lists to store.
    Options passed;
    std::string failures; // "Kex,Enc"
};

// Takes the step for every option, also after one that fails.
Outcome takeStep(const Options& options, Step step)
{
    Outcome outcome;
    for (const auto& option : options) {
        // The member pointer selects accepts, apply or isInForce. A code without a rule leaves the
        // loop through fail, so later options are not reached.
        if ((ruleOf(option.code).*step)(option))
            outcome.passed.push_back(option);
        else
            outcome.failures += (outcome.failures.empty() ? "" : ",") + std::string(option.name);
    }
    return outcome;
}

// Returns 0 when all options pass and 1 when one fails; checkGroups takes a negative result as a
// check that was not completed. The message comes from strdup and belongs to the caller. If that
// allocation fails, the message is null but the result is still 1.
int32_t checkGroup(const TemplateGroup& group, Step step, const char* messageEnd, char** message) noexcept
{
    return orMinusOne([&] {
        const auto failures = takeStep(setOptionsOf(group), step).failures;
        *message = failures.empty() ? nullptr : strdup((failures + messageEnd).c_str());
        return failures.empty() ? 0 : 1;
    });
}

Outcome applyAndListFailures(const Options& options)
{
    auto outcome = takeStep(options, &OptionRule::apply);
    if (!outcome.failures.empty())
        trace("Error " + outcome.failures.substr(0, longestErrorList));
    return outcome;
}

// ---- The callbacks

int32_t validate(TemplateGroup* group, char** message)
{
    return checkGroup(*group, &OptionRule::accepts, " ", message);
}

int32_t validateForHttps(TemplateGroup* group, char** message)
{
    const int32_t result = validate(group, message);
    // Only a group without failures asks for the notification; neither 1 nor a negative result
    // sets the flag.
    if (result == 0)
        cryptoTemplateState.requestFlags |= TMPL_FLAG_HTTPS_NOTIFY;
    return result;
}

int32_t verify(TemplateGroup* group, char** message)
{
    return checkGroup(*group, &OptionRule::isInForce, "", message);
}

// Adapts a function on options to the callback type of TemplateGroup, turning true into 0 and
// false into 1. The second parameter exists only for that type.
template <bool (*applies)(const Options&)>
int32_t apply(TemplateGroup* group, char**)
{
    return orMinusOne([&] { return applies(setOptionsOf(*group)) ? 0 : 1; });
}

bool applyEach(const Options& options)
{
    return takeStep(options, &OptionRule::apply).failures.empty();
}

bool grpComplianceApply(const Options& options)
{
    return applyAndListFailures(options).failures.empty();
}

bool grpFIPSApply(const Options& options)
{
    const bool applied = applyAndListFailures(options).failures.empty();
    // Traces the inverted result, so 0 stands for success. The prefix from __func__ matches the
    // one that failureLine spells out for single options.
    trace(format("%s:%d:retval=%d", __func__, __LINE__, !applied));
    return applied;
}

bool grpX509v3Apply(const Options& options)
{
    const bool applied = applyEach(options);
    // One failed option is enough to leave all three services without a restart.
    if (applied)
        cryptoTemplateState.restartFlags |= RESTART_SSH | RESTART_HTTPS | RESTART_SYSLOG;
    trace(format("%s:%d:ret=%d", __func__, __LINE__, !applied));
    return applied;
}

void restoreSshLists(const Options& options)
{
    Options stored;
    for (const auto& option : options) {
        // The store still holds the earlier lists, because grpSSHApply writes to it only after a
        // successful start. Options with nothing stored are left out.
        if (const auto list = storedOption(option.code))
            stored.push_back({option.name, option.code, *list});
    }
    // With no list put back, there is nothing new for the service to start with.
    if (applyAndListFailures(stored).passed.empty())
        return;
    runCipherTool({"testrestartssh"});
    cryptoTemplateState.restartFlags |= RESTART_SSH;
}

// Stores the lists of the SSH service only after the service has started with them.
bool grpSSHApply(const Options& options)
{
    MOX_LOG(Trace, "SSH Apply");
    const auto [inPlace, failures] = applyAndListFailures(options);
    bool applied = failures.empty();
    // Nothing has changed, so the service is not restarted. The result is true if the group set no
    // options and false if all of them failed.
    if (inPlace.empty())
        return applied;
    if (!runCipherTool({"testrestartssh"})) {
        // Passes all options, not just those in place, so that the earlier list of a failed option
        // is put back too.
        restoreSshLists(options);
        return false;
    }
    // Uses &= without short-circuiting, so a failed store does not keep the next list from being
    // stored. If Kex was applied and Enc failed, Kex is stored here and the group still reports
    // failure.
    for (const auto& option : inPlace)
        applied &= storeOption(option.code, option.value);
    cryptoTemplateState.restartFlags |= RESTART_SSH;
    return applied;
}

bool checkGroups(TemplateGroup* groups, Check check, std::vector<std::string>& messages)
{
    bool passed = true;
    for (auto& group : std::span(groups, TEMPLATE_GROUP_COUNT)) {
        char* message = nullptr;
        // The member pointer picks validate or verify. An absent group counts as passed and leaves
        // the message null.
        const int32_t result = group.present ? (group.*check)(&group, &message) : 0;
        if (result < 0)
            fail(MOX_NO_RESOURCES, "not enough system resources"); // what was not checked is not invalid
        passed &= result == 0;
        // The owner frees the message once its text is copied. Failed validation of Kex and Enc
        // gives "\tSSH:Kex,Enc \n"; verification gives the same without the space.
        if (const Allocated<char> owner{message})
            messages.push_back(format("\t%s:%s\n", group.name, message));
    }
    return passed;
}

// Closes each option list in TDefGrps, where setOptionsOf stops.
constexpr TemplateOption last{"OPT_END", OPT_END};

} // namespace

bool isOneOf(const SetOption& option, std::initializer_list<std::string_view> words)
{
    return std::ranges::any_of(words, [&](auto word) { return matchesWord(option.value, word, Match::AnyCase); });
}

std::optional<std::pair<std::string, std::string>> firstMismatch(const std::string& wanted, const std::string& running)
{
    // This is how equal lists of several entries pass: "a,b" and "A,B" end here. The loops below
    // would compare a with b and report a difference.
    if (matchesWord(wanted, running, Match::AnyCase))
        return std::nullopt;
    const auto wantedEntries = splitList(wanted);
    const auto runningEntries = splitList(running);
    // Without entries the loops would not run and the lists would pass as equal, so the full texts
    // are returned instead.
    if (wantedEntries.empty() || runningEntries.empty())
        return std::pair(wanted, running);
    // Compares each wanted entry with every running one until two differ. For "a,b" and "a,c", a
    // agrees with a, then a and c are returned.
    for (const auto& entry : wantedEntries) {
        for (const auto& other : runningEntries) {
            if (!matchesWord(entry, other, Match::AnyCase))
                return std::pair(entry, other);
        }
    }
    return std::nullopt;
}

bool cryptoCfgValidateData(TemplateGroup* groups, std::vector<std::string>& messages)
{
    return checkGroups(groups, &TemplateGroup::validate, messages);
}

bool verifyGroups(TemplateGroup* groups, std::vector<std::string>& messages)
{
    return checkGroups(groups, &TemplateGroup::verify, messages);
}

} // namespace mox

using namespace mox;

// clang-format off
const TemplateGroup TDefGrps[TEMPLATE_GROUP_COUNT] = {
    {"FIPS", 0, validate, mox::apply<grpFIPSApply>, verify,
     {{"SelfTests", OPT_FIPS_SELFTESTS}, {"Zeroize", OPT_FIPS_ZEROIZE}, {"BootProm", OPT_FIPS_BOOTPROM},
      {"Inside", OPT_FIPS_INSIDE}, last}},
    {"SSH", 0, validate, mox::apply<grpSSHApply>, verify,
     {{"Kex", OPT_SSH_KEX}, {"Mac", OPT_SSH_MAC}, {"Enc", OPT_SSH_ENC}, last}},
    {"AAA", 0, validate, mox::apply<applyEach>, verify,
     {{"RAD_Ciphers", OPT_RADIUS_CIPHERS}, {"LDAP_Ciphers", OPT_LDAP_CIPHERS}, {"RAD_Protocol", OPT_RADIUS_PROTOCOL},
      {"LDAP_Protocol", OPT_LDAP_PROTOCOL}, last}},
    {"HTTPS", 0, validateForHttps, mox::apply<applyEach>, verify,
     {{"Ciphers", OPT_HTTPS_CIPHERS}, {"Protocol", OPT_HTTPS_PROTOCOL}, {"Ciphers_tlsv1.3", OPT_HTTPS_TLS13_CIPHERS},
      last}},
    {"LOG", 0, validate, mox::apply<applyEach>, verify,
     {{"Syslog_Ciphers", OPT_SYSLOG_CIPHERS}, {"Syslog_Protocol", OPT_SYSLOG_PROTOCOL}, last}},
    {"X509v3", 0, validateForHttps, mox::apply<grpX509v3Apply>, verify,
     {{"Validation", OPT_X509_VALIDATION}, last}},
    {"Compliance", 0, validate, mox::apply<grpComplianceApply>, verify,
     {{"BootUpSelfTests", OPT_COMPLIANCE_BOOTUP_SELFTESTS}, {"BootProm", OPT_COMPLIANCE_BOOTPROM},
      {"Zeroize", OPT_COMPLIANCE_ZEROIZE}, {"FIPSInside", OPT_COMPLIANCE_FIPS_INSIDE},
      {"SelfTests", OPT_COMPLIANCE_SELFTESTS}, {"CryptoIntegrityTest", OPT_COMPLIANCE_INTEGRITY_TEST},
      {"FIPSExtn", OPT_COMPLIANCE_FIPS_EXTENSION}, {"ZeroizeExtn", OPT_COMPLIANCE_ZEROIZE_EXTENSION}, last}},
};
// clang-format on

int32_t cryptoCfgApplyData(TemplateGroup* groups)
{
    return orMinusOne([&] {
        int32_t failedGroups = 0;
        for (auto& group : std::span(groups, TEMPLATE_GROUP_COUNT)) {
            if (!group.present)
                continue;
            // Adds 1 for any nonzero result, so the return value is the number of failed groups
            // and 0 means success.
            failedGroups += group.apply(&group, nullptr) != 0;
            trace(format("Grp Name - %s[%s]", group.name, failedGroups ? "Apply failed !!!" : "Apply Successful"));
        }
        return failedGroups;
    });
}

int32_t cryptoCfgVerifyData(TemplateGroup* groups, char*** messages, int32_t* count)
{
    return orMinusOne([&] {
        std::vector<std::string> texts;
        const int32_t result = verifyGroups(groups, texts) ? 0 : 1;
        // Leaves both outputs untouched, so the caller must set them beforehand. The result can
        // still be 1 here, if a group failed but its message could not be allocated.
        if (texts.empty())
            return result;
        // Counts a closing null entry as well: two messages give a count of 3, and calloc has
        // already cleared the last entry.
        const auto listCount = static_cast<int32_t>(texts.size()) + 1;
        auto** list = static_cast<char**>(calloc(listCount, sizeof(char*)));
        for (size_t i = 0; list && i < texts.size(); ++i) {
            // Frees the partly filled list, whose remaining entries are still null and harmless to
            // free. Setting list to null ends the loop and leads to the -1 below.
            if (!(list[i] = strdup(texts[i].c_str())))
                cryptoErrMsgFree(std::exchange(list, nullptr), listCount);
        }
        if (!list)
            return -1;
        *messages = list;
        *count = listCount;
        return result;
    });
}

void cryptoErrMsgDisplay(char** messages, int32_t count)
{
    // Stops before the closing null entry, which fputs must not receive. A null list or a count of
    // 0 prints nothing.
    for (int32_t i = 0; messages && i + 1 < count; ++i)
        fputs(messages[i], stdout);
}

void cryptoErrMsgFree(char** messages, int32_t count)
{
    // Expects the count that cryptoCfgVerifyData returned, with the closing entry included; a
    // smaller one would leak strings. A null list is allowed.
    for (int32_t i = 0; messages && i + 1 < count; ++i)
        free(messages[i]);
    free(messages);
}
