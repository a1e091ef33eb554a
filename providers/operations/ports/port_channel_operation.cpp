// PortchannelOperations: resets the statistics of a port channel.
#include "providers/operations/diagnostics.h"
#include "providers/operations/ports/classes.h"
#include "tarix/lacp.h"

using namespace mox;
using namespace mox::diagnostics;

namespace {

constexpr size_t longestName = 31;

constexpr Word<> nameFaults[] = {
    {"portchannel name provided of Invalid length", LACP_NAME_TOO_LONG},
    {"portchannel name provided is Invalid", LACP_NAME_START},
    {"portchannel name provided with invalid characters", LACP_NAME_CHARACTERS},
    {"portchannel name provided is a name of VLAN", LACP_NAME_OF_VLAN},
};

void resetStatistics(const ObjectRequest& request)
{
    const std::string name(
        request.requiredText(ZORVANT_PORTCHANNELOPERATIONS_PONAME_ID, "Portchannel name is missing from the input"));
    const int32_t verdict = name.size() > longestName ? int32_t{LACP_NAME_TOO_LONG} : is_valid_agg_name(name.c_str());
    if (const char* fault = wordOfValue(nameFaults, verdict))
        request.refuse(verdict, fault);
    if (verify_lacp_agg_exists(name.c_str()) == LACP_ABSENT)
        request.refuse(LACP_ABSENT, "portchannel does not exists");

    const auto* action = find(request.instance, ZORVANT_PORTCHANNELOPERATIONS_ACTION_ID);
    if (!action)
        request.refuse(MOX_MISSING_KEY, "Action is missing from the input");
    if (textOf(*action) != "reset-statistics")
        request.refuse(MOX_INVALID_PARAMETER, "Invalid action. Please use 'reset-statistics'");
    char channel[channelNameSize]{};
    copyText(channel, name);
    if (const int32_t code = get_fcip_lag_stats_clear(channel, 1))
        request.refuse(code, "Request to reset portchannel stats failed");
}

} // namespace

MOX_Result mox::mox_PortchannelOperations(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    return withSoleInput(session, operation, {ZORVANT_PORTCHANNELOPERATIONS_ID.name}, resetStatistics);
}
