// Recognises a firmware tool that has started but not yet reported anything, so that the status is still that of the
// last download.
#pragma once

#include <string>
#include <string_view>

namespace mox {

// markOfStatus describes the current status. Call it before a tool is started, and pass the result to rememberTool
// afterwards.
std::string markOfStatus();
void rememberTool(std::string_view processId, const std::string& markBefore);

// Whether the tool is still running and the status has not changed since its start.
bool isToolSilent();

} // namespace mox
