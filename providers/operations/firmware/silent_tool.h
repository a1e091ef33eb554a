// Recognises a firmware tool that has not reported anything yet, so that the status is still that of the last download.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace mox {

// A tool may continue in the background after it has ended itself. In this time it has to report something or begin its
// check.
extern std::chrono::seconds timeToReport;

// markOfStatus describes the current status. Call it before a tool is started, and pass the result to rememberTool
// afterwards.
std::string markOfStatus();
void rememberTool(std::string_view processId, const std::string& markBefore);

// Both are false as soon as the tool has reported something.
bool isToolRunning();
bool isToolSilent(); // also true for a tool that may still report something after its end

// Returns the result of the check before a download. If the tool has ended without a report, this counts as a fault,
// too.
std::string firmwareFault();

// A text of that check counts as empty up to these lengths. A Get of Zorvant_Status takes the first one for faults,
// too.
constexpr size_t longestEmptyWarning = 10;
constexpr size_t longestEmptyFault = 20;

} // namespace mox
