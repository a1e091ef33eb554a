#include "providers/operations/firmware/silent_tool.h"

#include <cstdio>
#include <cstring>

#include "platform/result.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/operations/firmware/steps.h"
#include "tarix/fup_status.h"

namespace mox {
namespace {

constexpr char toolFile[] = "/tmp/rest_fwdl_tool"; // contains "PROCESS START MARK"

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

std::string describe(pid_t process, const std::string& start, const std::string& mark)
{
    return std::to_string(process) + ' ' + start + ' ' + mark;
}

} // namespace

std::string markOfStatus()
{
    const auto steps = firmwareSteps().all;
    const auto last = steps.empty() ? FirmwareStep{} : steps.back();
    return format("%d %zu %d %d", fup_status_final(), steps.size(), last.message, last.time);
}

void rememberTool(std::string_view processId, const std::string& markBefore)
{
    const auto process = parseNumber<pid_t>(processId).value_or(0);
    const auto start = process > 0 ? startOf(process) : "";
    if (start.empty() || !writeFixedFile(toolFile, describe(process, start, markBefore), FileReaders::Everyone))
        removeFile(toolFile);
}

bool isToolSilent()
{
    const auto told = readFile(toolFile);
    const auto process = told ? parseNumber<pid_t>(std::string_view(*told).substr(0, told->find(' '))) : std::nullopt;
    const auto start = process && *process > 0 ? startOf(*process) : "";
    return !start.empty() && *told == describe(*process, start, markOfStatus());
}

} // namespace mox
