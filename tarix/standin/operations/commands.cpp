// What the commands of operations and diagnostics must not give away.
#include "tarix/standin/commands.h"

namespace tarix {
namespace {

const SecretArguments supportSave("supportsave", {"-p"});

} // namespace
} // namespace tarix
