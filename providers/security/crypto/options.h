// The options of a template: which values each accepts, how it is applied, and how it is verified.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include <mox/crypto.h>

namespace mox {

// What remains to be done at the end of the request, as its options have asked.
struct CryptoTemplateState {
    std::mutex lock;                    // held while a template is applied
    std::atomic<uint32_t> requestFlags; // TemplateRequestFlag
    std::atomic<uint32_t> restartFlags; // CryptoRestartFlag
};
extern CryptoTemplateState cryptoTemplateState;

// An option that a template sets.
struct SetOption {
    const char* name;
    int32_t code;
    std::string value;
};

struct OptionRule {
    int32_t code;
    bool (*accepts)(const SetOption&);
    bool (*apply)(const SetOption&);
    bool (*isInForce)(const SetOption&); // true for options that cannot be verified
};

extern const std::span<const OptionRule> serviceRules; // SSH, AAA, HTTPS, LOG, X509v3
extern const std::span<const OptionRule> fipsRules;    // FIPS, Compliance

// Whether the value is one of the words, in any letter case.
bool isOneOf(const SetOption&, std::initializer_list<std::string_view> words);

// Compares two comma-separated lists, in which the order counts and the letter case does not. Returns nothing when they
// are the same, else an entry of each for the log: the first two found that differ, not always from the same place.
std::optional<std::pair<std::string, std::string>> firstMismatch(const std::string& wanted, const std::string& running);

// Whether the cipher utility succeeds with these arguments.
bool runCipherTool(std::vector<std::string> arguments);

// Whether a shell command succeeds on the standby control processor. True if none answers.
bool passesOnStandby(const std::string& line);

// These check the groups that are present, and add a message for each that fails. True when none does.
bool cryptoCfgValidateData(TemplateGroup* groups, std::vector<std::string>& messages);
bool verifyGroups(TemplateGroup* groups, std::vector<std::string>& messages);

// Announces the change to the web server, if a group has asked for that. Returns the exit code.
int notifyHttpsOfChange();

} // namespace mox
