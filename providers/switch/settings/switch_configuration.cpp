// Zorvant_ConfigureSwitch: addressing, edge hold time, trunking and the use of XISLs.
#include <fcntl.h>

#include <mox/keys.h>

#include "core/kit/as_read.h"
#include "platform/allocated.h"
#include "platform/events.h"
#include "platform/ports/ports.h"
#include "platform/switch/configuration.h"
#include "platform/system/descriptor.h"
#include "platform/system/paths.h"
#include "platform/text/words.h"
#include "providers/switch/settings.h"
#include "providers/switch/settings/classes.h"
#include "providers/switch/switch_changes.h"
#include "tarix/chassis.h"
#include "tarix/ls.h"
#include "tarix/port_address.h"
#include "tarix/product.h"
#include "tarix/switch_modes.h"
#include "tarix/trunk.h"

namespace mox {

namespace {

constexpr char edgeHoldTimeKey[] = "switch.edgeHoldTime";
constexpr Word<> areaModes[] = {
    {"10-bit-addressing-mode", 0}, {"zero-based-area-assignment", 1}, {"port-based-area-assignment", 2}};

SettingStatus unsupportedPlatform()
{
    return {SETTING_UNSUPPORTED, "Platform Not Supported"};
}

// ---- What the platform offers

constexpr int areaModeBoardModels[] = {36, 50, 117, 118, 140, 141, 168, 169, 179, 180};
constexpr int wwnPidBoardModels[] = {41,  45,  51,  57,  63,  80,  95,  109, 119, 132, 137, 147, 153,
                                     158, 159, 161, 162, 167, 170, 171, 172, 174, 175, 176, 177, 178};

bool isBoardAmong(std::span<const int> models)
{
    return std::ranges::count(models, sysconHwBoardModel()) != 0;
}

// Returns the highest addressing mode, or nothing if the logical switch has no such modes.
std::optional<int64_t> highestAreaMode()
{
    constexpr int modelWithAllModes = 83;
    if (sysconModel() == modelWithAllModes)
        return 2;
    if (!isBoardAmong(areaModeBoardModels))
        return std::nullopt;
    if (getMySwitch() == 0)
        return 1;
    return switchAttribute("FICON_SW") == 0 ? std::optional(2) : std::nullopt;
}

bool isWwnPidSupported()
{
    const bool byAreaMode = isBoardAmong(areaModeBoardModels) && (getMySwitch() != 0 || switchAttribute("ADDRM") != 0);
    const bool offered = DAA_ENABLED() == 1 || byAreaMode || isBoardAmong(wwnPidBoardModels);
    return offered && !inAccessGatewayMode() && ls_mgr_get_bs() != getMySwitch() && switchAttribute("FICON_SW") == 0;
}

// ---- Get

struct ConfigurationGet : PropertyGet {
    using PropertyGet::PropertyGet;
    const int32_t areaMode = switchAttribute("ADDRM"); // negative when it cannot be read
    bool hasAreaMode = areaMode >= 0 && !inAccessGatewayMode() && highestAreaMode();
};

void getAreaModeWord(ConfigurationGet& get)
{
    if (!get.hasAreaMode)
        get.unsupported();
    else if (const char* word = wordOfValue(areaModes, get.areaMode))
        get.value(word);
}

// ---- Set

struct ConfigurationSet : PropertySet {
    using PropertySet::PropertySet;

    // Reports a failure as an error of the property. That of the last property becomes an error of the object, too.
    void conclude(const SettingStatus& outcome)
    {
        status = outcome;
        if (status.failed())
            report(settingError(status));
    }

    SettingStatus status;
    bool keysWritten = false;
    bool trunkingChanged = false;

    // The requested addressing mode, as a number and as a word. It is changed after the last property.
    const int64_t currentAreaMode = switchAttribute("ADDRM");
    std::optional<int64_t> areaModeNumber;
    std::optional<int64_t> areaModeOfWord;
    bool areaModePending = false;
};

SettingStatus setAddrMode(int64_t mode)
{
    if (inAccessGatewayMode())
        return unsupportedPlatform();
    if (!switchIsDisabled())
        return {SETTING_SWITCH_ENABLED, switchMustBeDisabled};
    if (DAA_ENABLED() == 1)
        return {-33, "Operation not supported on UAM enabled platforms"};
    const auto highest = highestAreaMode();
    if (!highest)
        return {-10, "Switch is not supported for 256 Area Limit feature or Dynamic Area Mode"};
    if (mode > *highest)
        return {SETTING_INVALID, "Invalid Input"};
    if (mode == switchAttribute("ADDRM"))
        return {};
    if (get_fcoe_vf_ports() > 0)
        return {-32, "fcoe enode configured"};
    const auto status = changeAddressMode(static_cast<int32_t>(mode));
    if (!status.text.empty())
        console_printf("%s\n", status.text.c_str());
    if (status.failed())
        return {status.code, status.text.empty() ? "Error in setAddrMode" : status.text};
    raiseEvent(switchSettingChanged, "Addressing mode", static_cast<int32_t>(mode));
    return {};
}

void requestAreaMode(ConfigurationSet& set)
{
    set.areaModeNumber = set.integer();
    set.areaModePending |= set.integer() != set.currentAreaMode;
}

void requestAreaModeWord(ConfigurationSet& set)
{
    set.areaModeOfWord = valueOfWord(areaModes, set.text(), Match::Leading);
    if (!set.areaModeOfWord)
        set.report(settingError({SETTING_INVALID, "Invalid input for area mode string attribute"}));
    set.areaModePending |=
        !isAsRead(set, set.descriptor()) && (set.areaModeNumber != set.currentAreaMode ||
                                             set.areaModeOfWord.value_or(set.currentAreaMode) != set.currentAreaMode);
}

SettingStatus applyAreaMode(const ConfigurationSet& set)
{
    if (set.areaModeNumber && set.areaModeOfWord && set.areaModeNumber != set.areaModeOfWord)
        return {SETTING_INVALID, "The area-mode and area-mode-v2 elements must indicate the same addressing mode when "
                                 "both elements are present within the same request."};
    return setAddrMode(set.areaModeNumber.value_or(set.areaModeOfWord.value_or(UINT32_MAX)));
}

SettingStatus setPersistentPids(bool on)
{
    if (inAccessGatewayMode())
        return unsupportedPlatform();
    if (const int current = getPersistentPID(); current >= 0 && on == (current > 0))
        return {};
    const auto status = changePersistentPidMode(on);
    return status.code == SETTING_UNSUPPORTED ? unsupportedPlatform() : status;
}

void warnOfSlowPorts()
{
    console_printf("\nWarning!!! EHT configuration for this LS is updated.");
    console_printf("\nBut one or more 8Gbps-capable FC ports are present in this LS ");
    console_printf("and EHT cannot be modified.");
    console_printf("\nThese ports use EHT configured for default switch.\n");
}

SettingStatus setEdgeHoldTime(ConfigurationSet& set)
{
    constexpr int32_t shortest = 80, usual = 220, longest = 500; // ms
    const Descriptor device(open(path(format("/dev/switch%d", getMySwitch())).c_str(), O_RDWR | O_CLOEXEC));
    if (device < 0)
        return {-28, "Configure: fails to open switch /dev/switch-id file."};
    const int64_t wanted = set.integer();
    const auto stored = storedInteger(edgeHoldTimeKey); // 0 for the usual time
    if (stored && (wanted == *stored || (wanted == usual && *stored == 0)))
        return {};
    if (getMySwitch() != 0 && wanted != shortest && wanted != usual && wanted != longest)
        return {SETTING_UNSUPPORTED, "User Defined Edge Time not supported in Non-default Switch"};
    if (wanted < shortest || wanted > longest)
        return {SETTING_INVALID, "Invalid Input"};
    const auto time = static_cast<int32_t>(wanted);
    const int status = fswitchSetEdgeHoldTime(device, time, 1);
    if (status == 1)
        warnOfSlowPorts();
    else if (status != 0)
        return {status, "Error in setEdgeHoldTime"};
    const auto change = changeSetting({edgeHoldTimeKey}, time);
    if (change.stored)
        raiseEvent(fabricSettingChanged, "Edge hold time", time);
    set.keysWritten |= change.stored;
    return change;
}

SettingStatus setSwitchCfgXisl(ConfigurationSet& set)
{
    const bool on = set.integer() != 0;
    if (isAsRead(set, set.descriptor()))
        return {};
    if (!VF_ENABLED())
        return {SETTING_INVALID, "ERROR! VF is disabled on the switch."};
    if (switchAttribute("LF") == on)
        return {};
    if (const char* refusal = xislRefusal(on))
        return {SETTING_INVALID, refusal};
    if (const auto status = storeXislUse(on); status.attribute != 0 || status.key != 0)
        return {SETTING_INVALID, "ERROR! XISL configuration could not be stored."};
    set.keysWritten = true;
    return {};
}

SettingStatus setSwitchCfgTrunk(bool enable)
{
    constexpr int online = 1, disabled = 2;
    if (const int state = fswitchStateGet(switchHandle()); state != online && state != disabled)
        return {-2, "Switch in Testing state."};
    for (int port = 0; !enable && port < fcPortLimit; ++port)
        if (usablePort(port) && trunkAreaValid(port))
            return {-13, format("Detected port trunk area enabled on %d. Disable it and retry.", port)};
    char message[512] = "";
    if (switchCfgTrunkPortAudit(enable, message, sizeof message) != 0)
        return {-3, std::string(textOfField(message))};
    return {};
}

void setTrunking(ConfigurationSet& set)
{
    // No Get shows a value here, so an object that was read has a 0 that nobody has written. It is marked as
    // unsupported. A plain document has no such mark, so it counts as read if it has all properties. It may lack the
    // area mode's text, which is empty on some switches.
    const size_t count = set.instance.properties.size();
    const size_t leftOut = !find(set.instance, ZORVANT_CONFIGURESWITCH_AREAMODESTRING_ID);
    const bool isWhole = !set.isRest() && count + leftOut == CONFIGURESWITCH_INDEX_COUNT;
    if (set.integer() == 0 && (isWhole || (set.property->unsupported == 1 && count > 1)))
        return set.report(libraryError(MOX_INVALID_PARAMETER,
                                       "Trunking stays as it is, since a Get cannot tell whether it is on. To change "
                                       "it, send it alone.",
                                       MOX_WARNING));
    const auto status = setSwitchCfgTrunk(set.integer() != 0);
    set.trunkingChanged = !status.failed();
    if (status.failed())
        set.report(settingError(status, MOX_AREA_TRUNK));
}

using Get = ConfigurationGet;
using Set = ConfigurationSet;
constexpr PropertyRule<Get, Set> rules[] = {
    {CONFIGURESWITCH_AREAMODE, [](Get& get) { get.hasAreaMode ? get.value(get.areaMode) : get.unsupported(); },
     requestAreaMode},
    {CONFIGURESWITCH_WWNBASEDPID,
     [](Get& get) {
         isWwnPidSupported() ? showFlag(get, getPersistentPID(), "getPersistentPID failed") : get.unsupported();
     },
     [](Set& set) { set.conclude(setPersistentPids(set.integer() != 0)); }},
    {CONFIGURESWITCH_EDGEHOLDTIME, [](Get& get) { showSetting(get, edgeHoldTimeKey, 0, std::identity()); },
     [](Set& set) { set.conclude(setEdgeHoldTime(set)); }},
    {CONFIGURESWITCH_TRUNKENABLED, [](Get& get) { get.unsupported(); }, setTrunking},
    {CONFIGURESWITCH_XISLENABLED, [](Get& get) { showSetting(get, xislUseKey, 0, isOn); },
     [](Set& set) { set.conclude(setSwitchCfgXisl(set)); }},
    {CONFIGURESWITCH_AREAMODESTRING, getAreaModeWord, requestAreaModeWord},
};

} // namespace

MOX_Result mox_GetConfigureSwitchInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    openConfiguration(get);
    // REST replies leave out a mode that cannot be changed.
    get.hasAreaMode &= !get.isRest() || DAA_ENABLED() != 1;
    return getProperties(get, rules);
}

MOX_Result mox_EnumerateConfigureSwitchKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                            MOX_InstanceList* out)
{
    MOX_Instance* made = nullptr;
    *out = nullptr;
    check(mox_CreateConfigureSwitchObjectKeys(session, targetWwn, switchWwn().data(), &made));
    *out = listOf(InstancePtr(made));
    return success();
}

MOX_Result mox_SetConfigureSwitchInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    openConfiguration(set);
    setProperties(set, rules);
    // Trunking alone leaves nothing to commit, since the platform stores it. Only this reply has a text.
    if (findInteger(*instance, ZORVANT_CONFIGURESWITCH_TRUNKENABLED_ID) && instance->properties.size() == 1)
        return set.trunkingChanged ? MOX_Result{MOX_SUCCESS, 0, "Success"} : success();

    const CommitAfterwards commit(set);
    if (set.areaModePending)
        set.status = applyAreaMode(set);
    set.commitNeeded = set.keysWritten || !set.status.failed();
    if (set.status.failed())
        addObjectError(session, *instance, settingError(set.status));
    return success();
}

} // namespace mox

MOX_Result mox_CreateConfigureSwitchObjectKeys(MOX_Session* session, const uint8_t* targetWwn, const uint8_t[8],
                                               MOX_Instance** out)
{
    using namespace mox;
    if (!session || !out)
        return failure(MOX_INVALID_PARAMETER);
    return guarded([&] {
        auto object = newObject(session, targetWwn, ZORVANT_CONFIGURESWITCH_ID);
        for (const auto* descriptor :
             {&ZORVANT_CONFIGURESWITCH_AREAMODE_ID, &ZORVANT_CONFIGURESWITCH_AREAMODESTRING_ID,
              &ZORVANT_CONFIGURESWITCH_WWNBASEDPID_ID, &ZORVANT_CONFIGURESWITCH_EDGEHOLDTIME_ID,
              &ZORVANT_CONFIGURESWITCH_XISLENABLED_ID})
            property(session, *object, *descriptor);
        Get get(session, *object);
        check(getProperties(get, rules));
        *out = object.release();
        return success();
    });
}
