#include "providers/operations/firmware/silent_tool.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/allocated.h"
#include "platform/result.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/operations/download_files.h"
#include "providers/operations/firmware/status.h"
#include "tarix/fup_status.h"

namespace mox {
namespace {

constexpr char unread[] = "?"; // stands in a mark for a step that could not be read, or alone if none could

enum ToolField { PROCESS, LAUNCHED, MARK, START }; // a tool that ended at once has no start

// Returns the kernel's start time of a process, or an empty text if the process has ended. It tells the process from a
// later one with the same number.
std::string startOf(pid_t process)
{
    FILE* file = fopen(format("/proc/%d/stat", process).c_str(), "re");
    if (!file)
        return "";
    char line[1024] = "";
    const bool isRead = fgets(line, sizeof line, file);
    fclose(file);
    const char* name = isRead ? strrchr(line, ')') : nullptr; // the name may contain anything, so the last ")" ends it
    if (!name)
        return "";
    const auto fields = splitList(name + 1, " \n");
    constexpr size_t state = 0, start = 19;
    return fields.size() <= start || fields[state] == "Z" || fields[state] == "X" ? "" : fields[start];
}

int64_t secondsSinceBoot()
{
    return std::chrono::duration_cast<std::chrono::seconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

// Whether two marks are of the same status, as far as it could be read.
bool areSame(const std::string& mark, const std::string& other)
{
    return std::ranges::equal(splitList(mark, ","), splitList(other, ","), [](const auto& step, const auto& same) {
        return step == same || step == unread || same == unread;
    });
}

enum class Tool { Reports, Runs, MayReport, Vanished };

Tool lastTool()
{
    const auto tool = splitList(readFile(firmwareTool).value_or(""), " ");
    if (tool.size() <= MARK)
        return Tool::Reports;
    const auto process = parseNumber<pid_t>(tool[PROCESS]).value_or(0);
    const auto age = secondsSinceBoot() - parseNumber<int64_t>(tool[LAUNCHED]).value_or(0);
    const auto mark = markOfStatus();
    const bool tellsNothing = mark == unread && tool[MARK] != unread;
    const bool isChanged = !tellsNothing && !areSame(mark, tool[MARK]);
    if (isChanged || age < 0) {   // the age is negative if the switch has restarted since
        removeFile(firmwareTool); // in the end, the status may look like that of the last download again
        return Tool::Reports;
    }
    if (tool.size() > START && startOf(process) == tool[START])
        return Tool::Runs;
    const bool isChecking = isThere(firmwareCheckRunning) || check_fwdl_status() == 0;
    return age < timeToReport.count() || tellsNothing || isChecking ? Tool::MayReport : Tool::Vanished;
}

} // namespace

std::chrono::seconds timeToReport{10};

std::string markOfStatus()
{
    std::string mark = std::to_string(fup_status_final());
    const auto steps = firmwareSteps();
    for (const auto& step : steps.all) {
        const auto text = format("%d,%d,", step.message, step.time) + step.details;
        mark += ',' + (isUnread(step) ? unread : std::to_string(std::hash<std::string>()(text)));
    }
    const bool isKnown = steps.isCounted && (steps.all.empty() || !std::ranges::all_of(steps.all, isUnread));
    return isKnown ? mark : unread;
}

void rememberTool(std::string_view processId, const std::string& markBefore)
{
    const auto process = parseNumber<pid_t>(processId).value_or(0);
    const auto tool = std::to_string(process) + ' ' + std::to_string(secondsSinceBoot()) + ' ' + markBefore + ' ';
    if (!writeFixedFile(firmwareTool, tool + startOf(process), FileReaders::Everyone))
        removeFile(firmwareTool);
}

bool isToolRunning()
{
    return lastTool() == Tool::Runs;
}

bool isToolSilent()
{
    const auto tool = lastTool();
    return tool == Tool::Runs || tool == Tool::MayReport;
}

std::string firmwareFault()
{
    const auto text = textFrom<4096>([](char* out, int size) {
        bestEffort(qev_fup_sanity_status_get(out, size)); // only the text counts, not the status
    });
    return text.size() <= longestEmptyFault && lastTool() == Tool::Vanished ? "Firmwaredownload operation failed"
                                                                            : text;
}

} // namespace mox
