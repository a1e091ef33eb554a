// Zorvant_Switch: virtual fabrics, the name of the fabric, and interoperability.
#include "platform/application_error.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "platform/allocated.h"
#include "providers/common/flag_answer.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "providers/switch/switch_changes.h"
#include "tarix/lf.h"
#include "tarix/ls.h"
#include "tarix/ms.h"

namespace mox {

namespace {

// ---- Virtual fabrics

void getBaseSwitch(SwitchGet& get)
{
    const int32_t base = switchAttribute("BSW");
    if (base < 0)
        return get.report(applicationError(base, "Could not get base switch information"));
    get.value(base != 0);
}

void getFabricId(SwitchGet& get)
{
    const int32_t fabricId = switchAttribute("FID");
    if (fabricId < 0)
        return showUnread(get, applicationError(fabricId, "Could not get VFID of the switch"));
    const int shown = get.isRest() ? VF_ENABLED() : 1;
    if (shown == 0 || shown == 1)
        get.value(shown ? fabricId : -1);
}

void getLogicalFabric(SwitchGet& get)
{
    const int32_t enabled = switchAttribute("LF");
    if (enabled < 0)
        get.report(libraryError(MOX_NOT_FOUND, "Cant get IsLFEnabled property."));
    else if (enabled <= 1)
        get.value(enabled);
}

void setLogicalFabric(SwitchSet& set)
{
    const bool on = set.integer() != 0;
    if (!lf_compatible())
        return set.report(libraryError(-1, "Logical Fabric cannot be enabled due to Compatibility Issue"));
    const bool refused = switchAttribute("LF") != on && xislRefusal(on);
    const auto status = refused ? XislStatus{.attribute = SETTING_INVALID} : storeXislUse(on);
    if (status.attribute != 0)
        return set.report(libraryError(status.attribute, "IsLFEnabled set failed"));
    if (status.key != 0)
        return set.report(libraryError(status.key, "IsLFEnabled configuration set failed"));
    set.commitAfterwards();
}

void setLogicalIsls(SwitchSet& set)
{
    constexpr int32_t highestFabricId = 128;
    const int32_t fabricId = switchAttribute("FID");
    if (switchAttribute("LF") <= 0)
        return set.report(libraryError(-1, "LISL enable failed, Logical Fabric is not enabled"));
    if (fabricId < 1 || fabricId > highestFabricId)
        return set.report(libraryError(-1, "Invalid context"));
    if (set.integer() == 0)
        return;
    MOX_LfmRecord request{};
    request.command = LFM_ENABLE_LISLS;
    request.fabricId = fabricId;
    request.port = lfmAllPorts;
    if (lf_mgr_get_all_llink_info(&request, sizeof request) != 0)
        set.report(libraryError(-1, "LISL enable failed in backend"));
}

// ---- The name of the fabric

void getFabricName(SwitchGet& get)
{
    FabricName record{};
    if (configFabNameGet(&record) == 0)
        return showUnread(get, applicationError(-1, "Could not get the fabric name"));
    get.value(record.length ? textOfField(record.name) : "");
}

void setFabricName(SwitchSet& set)
{
    constexpr size_t longest = 128;
    const auto name = set.text();
    if (name.size() > longest)
        return set.report(
            libraryError(-1, format("Error: Fabric Name length %d invalid", static_cast<int>(name.size()))));
    FabricNameRequest request{};
    request.logicalSwitch = getMySwitch();
    request.action = name.empty() ? FabricNameRequest::CLEAR : FabricNameRequest::SET;
    request.length = static_cast<uint8_t>(name.size());
    copyText(request.name, name);
    const int status = msConfigFabricName(0, &request);
    if (status == FABRIC_NAME_UNSTABLE)
        set.report(libraryError(-1, "ERROR: fabric is unstable try again later"));
    else if (status != FABRIC_NAME_DONE) // an error with code 0 would not be shown
        set.report(libraryError(status ? status : -1, "Fabric name config failed"));
}

// ---- Addressing

void getAddressingMode(SwitchGet& get)
{
    const int32_t mode = switchAttribute("ADDRM");
    if (mode < 0)
        return showUnread(get, applicationError(mode, "Could not get the addressing mode"));
    get.value(mode);
}

void setAddressingMode(SwitchSet& set)
{
    if (!switchIsDisabled())
        return set.report(libraryError(-1, switchMustBeDisabled));
    if (const auto status = changeAddressMode(static_cast<int32_t>(set.integer())); status.failed())
        set.report(applicationError(status.code, status.text));
}

void getAddressModeWord(SwitchGet& get)
{
    constexpr Word<> modes[] = {{"10-bit-address-mode", 0}, {"dynamic-address-mode", 1}, {"fixed-address-mode", 2}};
    const int32_t mode = switchAttribute("ADDRM");
    if (mode < 0)
        return get.unsupported();
    get.value(wordOfValue(modes, mode, ""));
    get.property->unsupported = VF_ENABLED() == 0;
}

void getDomainOffset(SwitchGet& get)
{
    const auto* record = switchRecord();
    get.value(record ? record->interop.domainOffset : 0);
}

constexpr SwitchRule rules[] = {
    {SWITCH_INTEROPMODE, [](SwitchGet& get) { get.value(0); },
     [](SwitchSet& set) { set.interopMode = static_cast<int32_t>(set.integer()); }},
    {SWITCH_GIGEMODE, keepAsGiven, keepAsGiven},
    {SWITCH_DIDOFFSET, getDomainOffset, [](SwitchSet& set) { set.domainOffset = static_cast<int32_t>(set.integer()); }},
    {SWITCH_ISLFENABLED, getLogicalFabric, setLogicalFabric},
    {SWITCH_ISBASESWITCH, getBaseSwitch},
    {SWITCH_LISLSTATUS, keepAsGiven, setLogicalIsls},
    {SWITCH_VFID, getFabricId},
    {SWITCH_FABRICNAME, getFabricName, setFabricName},
    {SWITCH_ADDRESSINGMODE, getAddressingMode, setAddressingMode},
    {SWITCH_ADDRESSMODE, getAddressModeWord},
};

} // namespace

const SwitchRules switchLogicalRules = rules;

void applyInteropMode(SwitchSet& set)
{
    std::string message;
    if (set.interopMode && mox_setInteropMode(*set.interopMode, message, set.domainOffset) != 0)
        addPropertyError(set.session, set.instance, ZORVANT_SWITCH_INTEROPMODE_ID, applicationError(-1, message));
}

} // namespace mox
