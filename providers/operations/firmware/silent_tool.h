// A firmware tool that has been started and has not said anything: the status is still that of the download before.
#pragma once

#include <string>
#include <string_view>

namespace mox {

// What the status tells now. Asked before the start of a tool, and handed over after it.
std::string markOfStatus();
void rememberTool(std::string_view processId, const std::string& markBefore);

// It lives, and the status has not moved since its start.
bool isToolSilent();

} // namespace mox
