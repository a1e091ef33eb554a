// The effects that the commands of a logical switch have on the model.
#include <cstdio>

#include "tarix/standin/commands.h"
#include "tarix/standin/model.h"

namespace tarix {
namespace {

const CommandEffect configCommit("configcommit", [](const std::string& arguments) {
    int logicalSwitch = 0;
    if (sscanf(arguments.c_str(), "-i %d", &logicalSwitch) == 1)
        commitConfiguration(logicalSwitch);
});

} // namespace
} // namespace tarix
