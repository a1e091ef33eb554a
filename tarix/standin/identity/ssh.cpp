// The file that tells the SSH command whether the switch is in FIPS mode.
#include "tarix/standin/files.h"
#include "tarix/standin/switch/settings.h"

namespace tarix {
namespace {

const ModelFile fips("fips", [] { return std::to_string(model().part<ChassisSettings>().fipsMode) + '\n'; });

} // namespace
} // namespace tarix
