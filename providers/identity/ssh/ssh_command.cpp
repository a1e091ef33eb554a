#include "providers/identity/ssh/ssh_command.h"

#include <mutex>

#include "core/requests/execute.h"
#include "platform/system/caller.h"
#include "platform/text/values.h"
#include "providers/identity/local_account.h"

const char algorithms[3][8] = {"rsa", "dsa", "ecdsa"};

namespace mox {

ChildResult runForCaller(const MOX_Session& session, const std::vector<std::string>& command, ChildOptions& options)
{
    options.keepErrors = false;
    options.timeLimit = std::chrono::minutes(5);
    const CallerEnvironment caller(session);
    static std::mutex turns;
    const OthersMayRun whileWaiting;   // a remote server may be slow
    const std::lock_guard turn(turns); // of two changes to the same file at once, one would be lost
    return runChild(command, options);
}

ChildResult askSshUtil(const MOX_Session& session, const std::vector<std::string>& words, std::string input)
{
    std::vector<std::string> command{sshUtil};
    command.insert(command.end(), words.begin(), words.end());
    ChildOptions options;
    options.input = std::move(input);
    return runForCaller(session, command, options);
}

std::string lastWords(const ChildResult& answer)
{
    auto lines = answer.lines();
    std::erase(lines, "");
    return lines.empty() ? internalFailure : lines.back();
}

void reportAnswer(const ObjectRequest& request, const ChildResult& answer,
                  std::initializer_list<std::string_view> confirmations, int32_t code, LetterCase letterCase)
{
    bool isReported = false;
    bool isAlreadySo = false; // some commands then fail
    for (const auto& line : answer.lines()) {
        const auto text = letterCase == LetterCase::Any ? strToLowerCase(line) : line;
        const auto isSaid = [&](std::string_view words) { return says(text, words); };
        if (std::ranges::any_of(confirmations, isSaid)) {
            isAlreadySo |= says(text, "already") || says(text, "same as");
            continue;
        }
        if (line.empty() && isReported)
            continue;
        request.reportOperation(libraryError(code, line));
        isReported = true;
    }
    if (!isReported && !isAlreadySo && !answer.succeeded())
        request.refuse(-1, internalFailure);
}

bool isAccountName(std::string_view name)
{
    constexpr size_t longest = 63;
    return isPlainArgument(name, longest) && findAccount(std::string(name));
}

} // namespace mox
