#include "providers/ports/trunks/area_change.h"

#include <mox/ports.h>

#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"

namespace mox {
namespace {

template <int size>
std::string textOfNotice(const TrunkAreaNotice& notice)
{
    char text[size + 1]{};
    trunkAreaErrStr(text, size, &notice);
    return text;
}

const char* failureLead(int32_t opcode)
{
    if (opcode == MOX_OP_CREATE)
        return "Failed to enable TrunkArea. ";
    return opcode == MOX_OP_SET ? "Failed to complete set operation. " : "";
}

} // namespace

void changeTrunkArea(const ObjectRequest& request, const AreaChange& change)
{
    int32_t ports[trunkEntryLimit]{};
    int count = -1;
    if (change.ports) {
        assert(change.ports->size() <= std::size(ports));
        count = static_cast<int>(std::ranges::copy(*change.ports, ports).out - ports);
    }
    TrunkAreaNotice error{};
    TrunkAreaNotice warning{};
    const int status = fswitchTrunkArea(switchHandle(), change.index, ports, count, change.action, &error, &warning, 0);
    if (status != 0)
        request.reportOperation(portFailure(status, failureLead(request.opcode) + textOfNotice<128>(error)));
    else if (warning.code == TRUNK_AREA_WARNING)
        request.reportOperation(platformError(warning.code, "Warning Message: " + textOfNotice<384>(warning),
                                              MOX_WARNING, MOX_AREA_PLATFORM_PORT));
}

std::optional<TrunkAreaAction> areaAction(std::string_view text)
{
    static constexpr Word<TrunkAreaAction> actions[] = {
        {"DISABLE_ALL", TRUNK_AREA_DISABLE_ALL}, {"DISABLE", TRUNK_AREA_DISABLE}, {"ENABLE", TRUNK_AREA_ENABLE}};
    return valueOfWord(actions, text, Match::LeadingAnyCase);
}

std::optional<std::vector<int32_t>> getPortList(std::string_view text)
{
    std::vector<int32_t> ports;
    for (const auto& piece : splitList(text)) {
        const auto digits = trimbuffer(piece);
        const auto port = parseNumber(std::string_view(digits).substr(digits.starts_with('+')));
        if (!port || ports.size() == trunkEntryLimit)
            return std::nullopt;
        ports.push_back(*port);
    }
    return ports;
}

} // namespace mox

int32_t getPortListTA(const char* text, int32_t ports[8], int32_t* count)
try {
    if (!text || !ports || !count)
        return -1;
    *count = 0;
    const auto list = mox::getPortList(text);
    if (!list)
        return -1;
    *count = static_cast<int32_t>(std::ranges::copy(*list, ports).out - ports);
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}
