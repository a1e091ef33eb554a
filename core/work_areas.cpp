#include "core/work_areas.h"

#include <cstring>
#include <memory>

#include "tarix/switch.h"

namespace mox {
namespace {

std::array<std::unique_ptr<WorkAreas>, 128> areas;

std::unique_ptr<WorkAreas>& current()
{
    return areas.at(getMySwitch());
}

} // namespace

WorkAreas* workAreas()
{
    return current().get();
}

void openWorkAreas()
{
    closeWorkAreas();
    current() = std::make_unique<WorkAreas>();
}

void closeWorkAreas()
{
    if (auto* open = current().get()) {
        explicit_bzero(open, sizeof *open);
        current().reset();
    }
}

} // namespace mox
