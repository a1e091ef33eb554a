#include "platform/switch/features.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <optional>
#include <span>
#include <string>

#include <mox/property.h>

#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/system_module.h"
#include "platform/system/paths.h"
#include "tarix/chassis.h"
#include "tarix/em.h"
#include "tarix/flow.h"
#include "tarix/ham.h"
#include "tarix/isw.h"
#include "tarix/ls.h"

namespace mox {
namespace {

constexpr int32_t notAsked = -1;

// What the platform has answered for a logical switch. After a failure it is asked again. Threads that ask at the same
// time store the same answer.
struct KeptAnswers {
    std::atomic<int32_t> telco = notAsked;
    std::atomic<int32_t> hasFabricTag = notAsked;
};
std::array<KeptAnswers, logicalSwitchLimit> keptAnswers;

KeptAnswers& answers()
{
    return keptAnswers[getMySwitch()];
}

template <typename Question>
int32_t askOnce(std::atomic<int32_t>& kept, Question question)
{
    const int32_t known = kept;
    return known == notAsked ? kept = question() : known;
}

bool isOneOf(std::span<const int32_t> values, int32_t value)
{
    return std::find(values.begin(), values.end(), value) != values.end();
}

// Model ids of the chassis of class 2, then the blades that route between fabrics, and those that carry FCoE.
constexpr int32_t newerChassis[] = {62, 77, 141, 142, 165, 166, 179, 180, 200, 201};
constexpr int32_t olderChassis = 42;
constexpr int32_t routingBladesOlder[] = {24, 75};
constexpr int32_t routingBladesNewer[] = {24, 37, 51, 55, 75, 77, 96, 97, 125, 126, 153, 186, 204, 229, 232};
constexpr int32_t fcoeBlades[] = {74, 204, 229};

// Returns 1 or 2 for the class of a chassis, or 0 for any other switch.
int32_t isCorvidORHalden(int32_t model)
{
    return isOneOf(newerChassis, model) ? 2 : model == olderChassis;
}

// How many SteadyMode objects the thread has, and the mode that it has read since the first of them.
thread_local int steadyModes = 0;
thread_local std::optional<bool> seenMode;

} // namespace

void partInit_vyx_utils()
{
    answers().telco = notAsked;
    answers().hasFabricTag = notAsked;
}

void partUnInit_vyx_utils()
{
}

bool inAccessGatewayMode()
{
    if (seenMode)
        return *seenMode;
    const bool mode = access(path("/etc/tarix/ag_platform." + std::to_string(getMySwitch())).c_str(), F_OK) == 0;
    if (steadyModes > 0)
        seenMode = mode;
    return mode;
}

SteadyMode::SteadyMode()
{
    ++steadyModes;
}

SteadyMode::~SteadyMode()
{
    if (--steadyModes == 0)
        seenMode.reset();
}

bool mox_rest_is_platform_supported(uint32_t platformMask)
{
    switch (platformMask & (MOX_HIDDEN_IN_AG | MOX_ONLY_IN_AG)) {
    case 0:
        return true;
    case MOX_HIDDEN_IN_AG:
        return !inAccessGatewayMode();
    case MOX_ONLY_IN_AG:
        return inAccessGatewayMode();
    default:
        return false;
    }
}

bool isBladeFCRCapable(int32_t bladeId)
{
    switch (isCorvidORHalden(sysconModel())) {
    case 1:
        return isOneOf(routingBladesOlder, bladeId);
    case 2:
        return isOneOf(routingBladesNewer, bladeId);
    default:
        return false;
    }
}

bool isBladeFCOECapable(int32_t bladeId)
{
    return isCorvidORHalden(sysconModel()) == 2 && isOneOf(fcoeBlades, bladeId);
}

int32_t mox_switch_check_valid_slot(int32_t slot)
{
    const OpenModule system;
    if (!system.opened)
        return 0;
    if (slot == 0 && sysCfgIsSlotBased(system.module) == 0) {
        MOX_LOG(Trace, "PIZZA BOX %d", slot);
        return 0;
    }
    int slots = 0;
    if (sysCfgGetNumOfSlots(system.module, &slots) != 0)
        return -1;
    if (slot > slots)
        return -2;
    EmInventory inventory{};
    return em_GetOneInventory(EM_CLASS_BLADE, slot, &inventory) == 0 && inventory.state != EM_VACANT ? 0 : -3;
}

bool hasFabricTag()
{
    const auto askForTag = [] {
        uint16_t tag = 0;
        const int status = isw_get_fabric_tag(&tag);
        return status == ISW_NOT_RUNNING ? 0 : status == 0 ? 1 : notAsked;
    };
    return askOnce(answers().hasFabricTag, askForTag) != 0;
}

int32_t getSwitchOperationMode()
{
    constexpr int board157 = 157;
    const auto askForTelco = [] {
        int flag = 0;
        return em_IsTelcoModel(&flag) == 0 ? flag : -1;
    };
    int32_t mode = askOnce(answers().telco, askForTelco);
    if (inAccessGatewayMode())
        mode |= ACCESS_GATEWAY;
    if (sysconHwBoardModel() == board157)
        mode |= BOARD_157;
    return mode;
}

bool mox_getFwdlType()
{
    constexpr int32_t firmwareDownload = 0x82;
    CpStatus active{};
    const int answer = getActiveStatus(&active);
    if (answer != 0)
        return answer == 1;
    return active.slot == getThisCPSlot() && (active.flags & firmwareDownload) == firmwareDownload;
}

int32_t mox_tqGetDaemonState()
{
    if (const int state = tqIsSupportedPlatform(); state != 0) {
        MOX_LOG(Info, "Tidewatch is not supported on this platform. tq_state: %d", state);
        return state;
    }
    if (const int status = tqGetStatus(); status != 0) {
        MOX_LOG(Info, "TQ Daemon not ready=%d", status);
        return -4;
    }
    return 0;
}

} // namespace mox
