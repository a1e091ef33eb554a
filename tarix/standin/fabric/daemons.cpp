// The answers of daemons about the fabric.
#include "tarix/standin/control.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/fabric/fabric.h"

namespace tarix {
namespace {

// The fabric service. Message 30 {command, value} reads or changes the selection of the principal switch.
std::optional<std::string> answerAsFabricService(const IpcRequest& request)
{
    auto& selection = currentSwitch()->part<Fabric>().principalSelection;
    const auto value = static_cast<int32_t>(wordOf(request.data, 1));
    switch (wordOf(request.data, 0)) {
    case 0:
        selection = {};
        break;
    case 1:
        selection = {true, value};
        break;
    case 3:
        return words({selection.enabled, selection.priority, 0});
    case 4:
        note(Event::Run, "build fabric");
        break;
    default:
        return words({-1, 0, 0});
    }
    return words({0, 0, 0});
}

// The web front end. Message 19 {change} tells it that the zoning has changed.
std::optional<std::string> answerAsWebFrontEnd(const IpcRequest& request)
{
    note(Event::Run, "notice zoning change " + std::to_string(wordOf(request.data, 0)));
    return "";
}

const DaemonAnswer principal("FABRIC_IPC", 30, answerAsFabricService);
const DaemonAnswer zoningChange("tessilor", 19, answerAsWebFrontEnd);

} // namespace
} // namespace tarix
