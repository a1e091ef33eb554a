// Releases one port or all ports from the quarantine for slow-draining devices.
#include "core/requests/extrinsic.h"
#include "platform/log.h"
#include "platform/ports/ports.h"
#include "platform/text/words.h"
#include "providers/monitoring/devices/classes.h"
#include "providers/monitoring/entries.h"
#include "providers/monitoring/quarantine.h"

namespace mox {
namespace {

using namespace monitoring;

// Both functions return 0, or the code of the monitoring library to report.
int32_t releasePort(int64_t index, bool force)
{
    const QuarantineSets sets;
    const auto port = static_cast<int32_t>(index);
    if (index < 0 || index >= (sets.bits > 0 ? sets.bits : fcPortLimit) || !usablePort(port)) {
        MOX_LOG(Info, "Port not present in local switch");
        return MD_FOREIGN_PORT;
    }
    if (sets.bits == 0 || (!force && !sets.isQuarantined(port))) {
        MOX_LOG(Info, "Port %d is not quarantined. No action needed", port);
        return 0;
    }
    const int answer = sets.release(port, force);
    if (answer == MD_QUARANTINE_RELEASED)
        return 0;
    return answer == MD_NOT_QUARANTINED || answer == MD_BAD_PORT ? answer : MD_RELEASE_FAILED;
}

int32_t releaseAll(bool force)
{
    const QuarantineSets sets;
    if (!sets.areKnown)
        return MD_RELEASE_FAILED;
    const int answer = sddqClear(sets.quarantined.get(), sets.releasable.get(), sets.bits, force);
    for (int port = 0; port < sets.bits; ++port) {
        if (sets.isQuarantined(port) && !sets.has(sets.releasable, port))
            return MD_STILL_QUARANTINED;
    }
    if (answer == MD_QUARANTINE_RELEASED)
        return 0;
    return answer != 0 ? answer : MD_RELEASE_FAILED;
}

int32_t release(const ObjectRequest& request, std::string_view action)
{
    const auto port = findInteger(request.instance, ZORVANT_SDDQUARANTINE_PORTINDEX_ID);
    const bool force = findInteger(request.instance, ZORVANT_SDDQUARANTINE_FORCE_ID) == 1;
    if (matchesWord(action, "clear", Match::AnyCase)) {
        if (!port)
            refuseObject(request, MOX_MISSING_KEY, "Port index is missing from the input");
        return releasePort(*port, force);
    }
    if (matchesWord(action, "clear-all", Match::AnyCase)) {
        if (port)
            refuseObject(request, MOX_INVALID_PARAMETER, "Invalid parameter port-index for action clear-all");
        return releaseAll(force);
    }
    return MD_BAD_QUARANTINE_ACTION;
}

} // namespace

MOX_Result mox_SddQuarantine(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    const auto input = firstInput(session, operation, ZORVANT_SDDQUARANTINE_ID.name, MOX_OP_EXTRINSIC);
    if (!input.object)
        return input.result;
    const ObjectRequest request(session, *input.object, MOX_OP_EXTRINSIC);
    const auto* action = find(request.instance, ZORVANT_SDDQUARANTINE_ACTION_ID);
    if (!action)
        request.refuse(MOX_MISSING_KEY, "Action is missing from the input");
    if (textOf(*action).empty())
        request.refuse(MOX_INVALID_PARAMETER, "Value for action is missing");
    if (const int32_t code = release(request, textOf(*action)))
        addOperationError(session, request.instance, MOX_OP_GET, monitoringError(code));
    return success();
}

} // namespace mox
