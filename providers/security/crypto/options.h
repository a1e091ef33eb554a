// What each option of a template means: the values that it takes, how it is applied, and how it is compared.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include <mox/crypto.h>

namespace mox {

// What the options leave for the end of the request.
struct CryptoTemplateState {
    std::mutex lock;                    // held by an apply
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
    bool (*isInForce)(const SetOption&); // also what cannot be verified
};

extern const std::span<const OptionRule> serviceRules; // SSH, AAA, HTTPS, LOG, X509v3
extern const std::span<const OptionRule> fipsRules;    // FIPS, Compliance

// Whether the value is one of the words, in any case.
bool isOneOf(const SetOption&, std::initializer_list<std::string_view> words);

// Whether two comma-separated lists say the same, of which the order is a part. Else the first pair of entries that
// differ: the template's, and the running one.
std::optional<std::pair<std::string, std::string>> firstMismatch(const std::string& wanted, const std::string& running);

// Whether the cipher utility succeeds with these arguments.
bool runCipherTool(std::vector<std::string> arguments);

// Whether a line of the shell succeeds on the standby control processor, or there is none that answers.
bool passesOnStandby(const std::string& line);

// Adds a message for each present group that fails; true when none does.
bool cryptoCfgValidateData(TemplateGroup* groups, std::vector<std::string>& messages);
bool verifyGroups(TemplateGroup* groups, std::vector<std::string>& messages);

// Tells the web server of the change to come, if a group has asked for that. The exit code.
int notifyHttpsOfChange();

} // namespace mox
