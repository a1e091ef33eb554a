#include "providers/chassis/chassis_commands.h"

#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/text/arguments.h"
#include "platform/text/numbers.h"
#include "platform/text/text_stream.h"
#include "platform/text/words.h"
#include "providers/chassis/hardware.h"
#include "tarix/chassis_services.h"
#include "tarix/switch.h"

namespace mox {

namespace {

constexpr char timeoutCommand[] = "/tarix/cliexec/timeout";
constexpr char commandFailure[] = "internal command failure";
constexpr char ethifFailure[] = "Internal ethif command failure";
constexpr int32_t wholeChassis = 255; // stands for the chassis in place of a fabric id

ChildResult query(const std::vector<std::string>& command)
{
    return runChild(command, {.keepErrors = false, .timeLimit = queryTimeLimit});
}

bool containsAny(std::string_view line, std::initializer_list<std::string_view> texts)
{
    return std::ranges::any_of(texts, [&](auto text) { return contains(line, text); });
}

// Reads the number of minutes from a line like "... 10 minutes", or 0 from one that says "disabled".
std::optional<uint32_t> minutesIn(const std::string& line)
{
    if (contains(line, "disabled"))
        return 0;
    const auto words = break_args(line, line.size());
    if (words.size() < 2 || !contains(words.back(), "minutes"))
        return std::nullopt;
    return parseNumber<uint32_t>(words[words.size() - 2]);
}

bool changeTimeout(const ObjectRequest& request, const std::vector<std::string>& command, const char* input)
{
    const auto answer = runChild(command, {.input = input});
    const auto failure = [&](std::string_view text) {
        request.reportOperation(libraryError(-1, text));
        return false;
    };
    if (!answer.ranToItsEnd())
        return failure(commandFailure);
    if (containsAny(answer.output, {"Idle Timeout changed", "Session Timeout is already disabled",
                                    "Session Idle Timeout is already configured"}))
        return true;
    for (const auto& line : answer.lines())
        if (!containsAny(line, {"SSH daemon will be restarted", "Do you want to proceed"}))
            return failure(line);
    return answer.succeeded() || failure(commandFailure);
}

// Runs the command ethif and returns its output. If it does not run, reports an error of the operation and returns
// nothing.
std::optional<std::string> runEthif(const ObjectRequest& request, int32_t fabricId, std::vector<std::string> command)
{
    command.insert(command.begin(), "/tarix/link_sbin/ethif");
    const int32_t chassisRole = callerGroups(*request.session)[wholeChassis];
    auto answer =
        runChild(command, {.environment = {format("CURRENT_VF=%d", fabricId), format("CHASSIS_ROLEID=%d", chassisRole)},
                           .keepErrors = false,
                           .timeLimit = queryTimeLimit});
    if (answer.ranToItsEnd())
        return std::move(answer.output);
    request.reportOperation(libraryError(MOX_NOT_FOUND, ethifFailure));
    return std::nullopt;
}

} // namespace

IdleTimeouts readIdleTimeouts(const ObjectRequest& request)
{
    const auto answer = query({timeoutCommand, "--show"});
    if (!answer.ranToItsEnd())
        request.refuse(-1, commandFailure);
    IdleTimeouts timeouts;
    for (const auto& line : answer.lines()) {
        if (contains(line, "Shell Idle Timeout"))
            timeouts.shell = minutesIn(line);
        else if (contains(line, "Session Idle Timeout"))
            timeouts.session = minutesIn(line);
    }
    return timeouts;
}

// Reads a line like " 12:00:05 up 5 days,  1:20,  3 users,  load average: 0.50, 0.40, 0.30".
SystemLoad readSystemLoad(const ObjectRequest& request)
{
    const auto answer = query({"/tarix/cliexec/uptime"});
    if (!answer.ranToItsEnd())
        request.refuse(applicationError(-1, "Failed to get uptime data."));
    if (answer.output.empty())
        request.refuse(applicationError(-1, "Failed to read uptime data."));

    SystemLoad load;
    TextStream line(answer.output.substr(0, answer.output.find('\n')));
    // The number of commas in the up-time varies, so the fields are found by their words.
    const size_t averages = line.view().find("load average");
    TextStream fields(line.str().substr(0, averages));
    for (std::string field; std::getline(fields, field, ',');)
        if (contains(field, "user") && sscanf(field.c_str(), "%d", &load.users) != 1)
            request.refuse(applicationError(-1, "Failed to fetch user count."));
    if (averages == std::string::npos)
        return load;

    constexpr const char* unreadable[] = {"Failed to get 1 minute load average.",
                                          "Failed to get 5 minutes load average.",
                                          "Failed to get 15 minutes load average."};
    line.seekg(static_cast<std::streamoff>(line.view().find(':', averages)));
    for (size_t i = 0; i < std::size(unreadable); ++i)
        if (char separator = 0; !(line >> separator >> load.averages[i]))
            request.refuse(applicationError(-1, unreadable[i]));
    return load;
}

MemoryFigures readMemoryFigures(const ObjectRequest& request)
{
    const auto answer = query({"/tarix/cliexec/memshow", "-k"});
    if (!answer.ranToItsEnd())
        request.refuse(applicationError(-1, "Failed to fetch memory usage data."));
    constexpr std::string_view mark = "Mem:";
    for (const auto& line : answer.lines()) {
        if (!contains(line, mark))
            continue;
        MemoryFigures figures{};
        const auto words = break_args(line.substr(line.find(mark) + mark.size()), figures.size() + 1);
        for (size_t i = 0; i < figures.size(); ++i) {
            const auto figure = i < words.size() ? parseNumber<uint64_t>(words[i]) : std::nullopt;
            if (!figure)
                request.refuse(applicationError(i > 0 ? static_cast<int32_t>(i) : -1, "Failed to fetch memory usage."));
            figures[i] = *figure;
        }
        return figures;
    }
    request.refuse(applicationError(-1, "Failed to read memory usage data."));
}

bool setShellTimeout(const ObjectRequest& request, uint32_t minutes)
{
    return changeTimeout(request, {timeoutCommand, std::to_string(minutes)}, "");
}

bool setSessionTimeout(const ObjectRequest& request, uint32_t minutes)
{
    return changeTimeout(request, {timeoutCommand, "--session", std::to_string(minutes)}, "y\n");
}

std::optional<uint32_t> mox_GetTcpTimeoutLevel(const ObjectRequest& request)
{
    const auto output = runEthif(request, wholeChassis, {"--show", "-tcptimeoutlevel"});
    if (!output)
        return std::nullopt;
    if (uint32_t level = 0; sscanf(output->c_str(), "TCP timeout level : %u (~%*d seconds)", &level) == 1)
        return level;
    request.reportOperation(libraryError(MOX_NO_RESOURCES, ethifFailure));
    return std::nullopt;
}

bool mox_SetTcpTimeoutLevel(const ObjectRequest& request, int32_t level)
{
    if (level < 1 || level > 5) {
        addObjectError(request.session, request.instance,
                       libraryError(MOX_INVALID_PARAMETER, "Allowed values for tcp-timeout-level are 1 to 5."));
        return false;
    }
    const auto output =
        runEthif(request, scf_get_fid(getMySwitch()), {"--set", "-tcptimeoutlevel", std::to_string(level)});
    if (!output)
        return false;
    if (containsAny(*output, {format("Timeout level changed to %d", level),
                              format("No change in configuration. Timeout level already set to %d", level)}))
        return true;
    request.reportOperation(libraryError(MOX_NO_RESOURCES, ethifFailure));
    return false;
}

} // namespace mox
