// Recognises a firmware tool that has not reported anything yet, so that the status is still that of the last download.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace mox {

// A tool may continue in the background after it has ended itself. In this time it has to report something.
extern std::chrono::seconds timeToReport;

// markOfStatus describes the current status. Call it before a tool is started, and pass the result to rememberTool
// afterwards.
std::string markOfStatus();
void rememberTool(std::string_view processId, const std::string& markBefore);

bool isToolSilent();    // whether it may still report something
bool hasToolVanished(); // whether it has ended without a report

} // namespace mox
