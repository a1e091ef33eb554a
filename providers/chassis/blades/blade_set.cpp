// Changes Zorvant_Blade. Power is switched at once. Addresses are collected in one table, which is written after the
// last property. The modes of an extension blade are changed last, since this restarts the blade.
#include <unistd.h>

#include "core/kit/as_read.h"
#include "core/kit/required.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/system/settle.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "providers/chassis/blades/blade.h"
#include "providers/common/delayed_reboot.h"
#include "providers/common/management_address_properties.h"
#include "tarix/chassis.h"
#include "tarix/ge_port.h"

using namespace mox;
using namespace std::chrono_literals;

namespace {

struct BladeSet : PropertySet {
    using PropertySet::PropertySet;

    // These record whether the last change on the platform succeeded.
    void done() { lastFailed = false; }
    void failed(const mox_obj_err_t& error)
    {
        lastFailed = true;
        report(error);
    }

    int32_t slot = 0;
    int32_t handle = 0;
    bool isExtension = false;
    bool lastFailed = false; // if so, the modes are not changed
    // Whether the request has PoweredOn 0, also if only as it was read.
    const bool isSentWithoutPower = findInteger(instance, ZORVANT_BLADE_POWEREDON_ID) == 0;

    AddressTable addresses;
    int32_t addressStatus = 0;
    bool interfacesChanged = false;
    bool processorChanged = false;

    EsmBladeConfig modes{}; // the requested modes
};

void findBlade(BladeSet& set)
{
    const bool extends = IsESMCapableFCIPSwitch(set.session->flags);
    if (const auto slot = findInteger(set.instance, ZORVANT_BLADE_SLOTNUMBER_ID)) {
        set.slot = static_cast<int32_t>(*slot);
        if (!isValidSlot(set.slot))
            refuseProperty(set, ZORVANT_BLADE_SLOTNUMBER_ID, libraryError(MOX_INVALID_PARAMETER, invalidSlot));
    } else if (extends && set.isRest()) {
        set.refuse(MOX_MISSING_KEY, "Slot Number is missing");
    } else if (isSlotBased()) {
        refuseObject(set, MOX_INVALID_PARAMETER, invalidSlot);
    }
    set.handle = em_obj_oid_from_type_unit(EM_CLASS_BLADE, set.slot);
    if (set.handle == -1)
        refuseProperty(set, ZORVANT_BLADE_SLOTNUMBER_ID, libraryError(MOX_INVALID_PARAMETER, "Invalid Slot"));
    set.isExtension = extends && esm_is_extn_slot(set.slot);
}

EmInventory inventoryOf(const BladeSet& set)
{
    EmInventory blade{};
    if (const int status = em_obj_inventory(set.handle, &blade))
        set.refuse(monitorError(status, "em_obj_inventory failed"));
    return blade;
}

// ---- Power

void setPower(BladeSet& set)
{
    const auto blade = inventoryOf(set);
    const bool staysOn = blade.type == EM_CP_BLADE || blade.type == EM_CORE_BLADE;
    if (const int status = staysOn ? -1 : em_obj_power_control(set.handle, set.integer() != 0))
        return set.failed(monitorError(status, "Powered On was not supported"));
    set.done();
}

void setSlotOn(BladeSet& set)
{
    const bool on = set.integer() != 0;
    if (!on && set.isSentWithoutPower && !isUsable(inventoryOf(set)))
        return; // it has none, and so is off
    if (const int status = (on ? em_SlotOn : em_SlotOff)(getMySwitch(), set.slot))
        return set.failed(monitorError(status, on ? "emSlotOn failure" : "emSlotOff failure"));
    set.done();
}

// This property changes no blade. Extension blades refuse it, and others when they are enabled and would stay so.
void setEnable(BladeSet& set)
{
    const bool wouldStayOn =
        !find(set.instance, ZORVANT_BLADE_POWEREDON_ID) && findInteger(set.instance, ZORVANT_BLADE_SLOTON_ID) != 0;
    if (set.isExtension || (set.integer() == 0 && wouldStayOn && isEnabled(inventoryOf(set))))
        set.report(monitorError(-1, "Functionality not supported"));
}

void setBeacon(BladeSet& set)
{
    set.report(applicationError(-1, "bladeBeaconSet deprecated", MOX_WARNING));
}

// ---- Addresses

mox_obj_err_t addressError(int32_t status, std::string_view text)
{
    return platformError(status, text, MOX_ERROR, MOX_AREA_IP_ADMIN);
}

// Only control processors have management addresses. For other blades, the list is ignored.
void setStaticAddresses(BladeSet& set)
{
    if (!check_CpState(inventoryOf(set)))
        return;
    if (set.addressStatus != 0)
        return set.reportOperation(addressError(set.addressStatus, "Could not get IP addresses"));
    set.processorChanged |= mox_set_ip_address_ex(set, set.addresses, {IPADM_CP, getcp_number(set.slot)});
}

struct AddressSetting {
    int (*validate)(const char*, int);
    AddressWriter write; // writes the address of an interface; NULL for the gateway
    int32_t interface;
    const char* invalid;
    const char* unreadable;
    const char* refused;
};
constexpr AddressSetting eth0{ipAdmAddrValid,
                              setLocalIpAddr,
                              0,
                              "ipAdmAddrValid verification failed for eth0",
                              "Could not get IP Address ",
                              "Could not set IP Address for eth0"};
constexpr AddressSetting mask0{ipAdmMaskValid,
                               setLocalIpMask,
                               0,
                               "ipAdmMaskValid verification failed for mask0",
                               "Could not get Mask IP Address",
                               "Could not set IP mask for eth0"};
constexpr AddressSetting eth1{ipAdmAddrValid,
                              setLocalIpAddr,
                              1,
                              "ipAdmAddrValid verification failed for eth1",
                              "Could not get IP Address",
                              "Could not set IP Address for eth1"};
constexpr AddressSetting mask1{ipAdmMaskValid,
                               setLocalIpMask,
                               1,
                               "ipAdmMaskValid verification failed for mask1",
                               "Could not get Mask IP Address",
                               "Could not set IP mask for eth1"};
constexpr AddressSetting gateway{ipAdmAddrValid,
                                 nullptr,
                                 0,
                                 "ipAdmAddrValid verification failed for Gateway IP",
                                 "Could not get GW IP Address",
                                 "Could not set IP Address for Gateway IP"};

void changeAddress(BladeSet& set, const AddressSetting& setting)
{
    const auto invalid = [&](std::string_view text) { set.failed(libraryError(MOX_INVALID_PARAMETER, text)); };
    const std::string text(set.text());
    if (setting.validate(text.c_str(), 0) == -1)
        return invalid(setting.invalid);
    if (set.addressStatus != 0)
        return set.failed(addressError(set.addressStatus, setting.unreadable));
    const int32_t place = get_local_ifidx(set.addresses, {IPADM_BLADE, set.slot}, setting.interface);
    if (setting.write && place < 0)
        return invalid(format("Could not locate ethernet interface eth%d", setting.interface));
    const auto change = setting.write ? setting.write(set.addresses.local[static_cast<size_t>(place)], text)
                                      : setGwIP(set.addresses, text, set.slot);
    if (change.refused())
        return invalid(setting.refused);
    set.interfacesChanged |= change.changed;
    set.done();
}

void writeAddresses(const BladeSet& set)
{
    const int32_t status = set.interfacesChanged || set.processorChanged ? setIPAddresses(set.addresses) : 0;
    if (status != 0)
        set.reportOperation(addressError(
            status, set.processorChanged ? format("Setting of IP Addresses failed : %s", ipadm_error_to_string(status))
                                         : "setting of ip addresses failed"));
}

// ---- The modes of extension blades

struct ModeKind {
    const char* name;
    std::span<const Word<>> words;
    int32_t EsmBladeConfig::*mode;
    EsmBladeConfig::Change bit;
    int (*isSupported)(int slot, int mode);
};
constexpr ModeKind appMode{"App", appModes, &EsmBladeConfig::appMode, EsmBladeConfig::APP_MODE, esm_supported_appmode};
constexpr ModeKind veMode{"VE", veModes, &EsmBladeConfig::veMode, EsmBladeConfig::VE_MODE, esm_supported_vemode};
constexpr ModeKind geMode{"GE", geModes, &EsmBladeConfig::geMode, EsmBladeConfig::GE_MODE, esm_supported_gemode};

void request(BladeSet& set, const ModeKind& kind, int32_t mode)
{
    MOX_LOG(Info, "Request: set %s mode to[%d]", kind.name, mode);
    set.modes.*kind.mode = mode;
    set.modes.changes |= kind.bit;
}

template <const ModeKind& kind>
void setMode(BladeSet& set)
{
    if (!set.isExtension) {
        if (!set.isRest())
            return;
        MOX_LOG(Important, "Error : Extension mode not supported");
        return set.report(platformError(MOX_INVALID_PARAMETER, "Extension modes are not supported for this platform",
                                        MOX_ERROR, MOX_AREA_MOX));
    }
    if (EmInventory blade{}; em_obj_inventory(set.handle, &blade) != 0)
        set.refuse(
            monitorError(MOX_INVALID_PARAMETER, "Missing or invalid slot number argument : em_obj_inventory failed."));
    set.done();
    const auto text = findText(set.instance, set.descriptor());
    if (!text)
        return;
    auto mode = valueOfWord(kind.words, *text);
    if (!mode && set.modes.changes & kind.bit)
        mode = set.modes.*kind.mode;
    if (!mode || !kind.isSupported(set.slot, *mode))
        set.refuse(platformError(MOX_INVALID_PARAMETER,
                                 format("Incorrect %s Mode \"%s\" Provided.", kind.name, std::string(*text).c_str()),
                                 MOX_ERROR, MOX_AREA_REST));
    request(set, kind, *mode);
}

void setVePorts(BladeSet& set)
{
    if (!set.isExtension || set.integer() == 0)
        return;
    const auto* row = std::ranges::find(vePorts, set.integer(), &VePorts::ports);
    if (row == std::end(vePorts))
        return set.failed(
            platformError(MOX_INVALID_PARAMETER, "Invalid value for VE mode", MOX_ERROR, MOX_AREA_EXTENSION_SERVICE));
    request(set, veMode, row->mode);
}

// Restarts the blade or the fixed-port switch. Returns an empty text, or what the administrator has to do by hand.
std::string restartBlade(const BladeSet& set)
{
    if (!isSlotBased()) {
        sync();
        if (startRebootCommand({"-f", "-s"}, 3s))
            return "";
        return "Config changes are completed but reboot of the switch failed. Please try it manually to completethe "
               "operation.";
    }
    const bool wentOff = em_obj_power_control(set.handle, 0) == 0;
    letSettle(5s);
    const bool cameOn = em_obj_power_control(set.handle, 1) == 0;
    if (wentOff && cameOn)
        return "";
    return format("Config changes are completed but slot power %s for slot %d failed. Please try it manually to "
                  "complete the operation.",
                  cameOn ? "off/on" : "on", set.slot);
}

void changeModes(const BladeSet& set)
{
    const auto expectDone = [&](int status) {
        if (status == 0 || status == esmRestartNeeded)
            return;
        MOX_LOG(Important, "bladecfg set: esm_rc[%d]-> Slot[%d]", status, set.slot);
        set.refuse(platformError(status, mox_esm_lasterr(status), MOX_ERROR, MOX_AREA_EXTENSION_SERVICE));
    };
    const int32_t application = mox_get_extension_app_name(set.session);
    EsmBladeConfig current{};
    expectDone(esm_bladecfg_get_mode(application, set.slot, &current));

    EsmBladeConfig change{};
    change.slot = set.slot;
    for (const auto& kind : {appMode, veMode, geMode}) {
        if (set.modes.changes & kind.bit && set.modes.*kind.mode != current.*kind.mode) {
            change.*kind.mode = set.modes.*kind.mode;
            change.changes |= kind.bit;
        }
    }
    const bool restarts = change.changes & (EsmBladeConfig::APP_MODE | EsmBladeConfig::VE_MODE);
    MOX_LOG(Info, "bladecfg set: Slot[%d] VE[%d] APP[%d] GE[%d] Mask[%u] bootflag[%d]", change.slot, change.veMode,
            change.appMode, change.geMode, change.changes, restarts);
    if (change.changes != 0)
        expectDone(esm_bladecfg_modify(application, set.slot, &change));
    if (const auto left = restarts ? restartBlade(set) : ""; !left.empty())
        set.refuse(platformError(MOX_FAILED, left, MOX_ERROR, MOX_AREA_MOX));
}

constexpr PropertyRule<PropertyGet, BladeSet> rules[] = {
    {BLADE_POWEREDON, nullptr, setPower},
    {BLADE_STATICIPADDRESS, nullptr, restOnly<setStaticAddresses>},
    {BLADE_APPMODE, nullptr, restOnly<setMode<appMode>>},
    {BLADE_VEMODE, nullptr, restOnly<setMode<veMode>>},
    {BLADE_GEMODE, nullptr, setMode<geMode>},
    {BLADE_ETHIP0, nullptr, [](BladeSet& set) { changeAddress(set, eth0); }},
    {BLADE_MASK0, nullptr, [](BladeSet& set) { changeAddress(set, mask0); }},
    {BLADE_ETHIP1, nullptr, [](BladeSet& set) { changeAddress(set, eth1); }},
    {BLADE_MASK1, nullptr, [](BladeSet& set) { changeAddress(set, mask1); }},
    {BLADE_GWIP, nullptr, [](BladeSet& set) { changeAddress(set, gateway); }},
    {BLADE_ENABLE, nullptr, setEnable},
    {BLADE_GIGEMODE, nullptr, setVePorts},
    {BLADE_BEACON, nullptr, setBeacon},
};

// A blade that gets power is enabled, so this comes after it, whatever the order of the request.
constexpr PropertyRule<PropertyGet, BladeSet> rulesAfterPower[] = {{BLADE_SLOTON, nullptr, setSlotOn}};

// What is no order as it was read. PoweredOn is taken out first: it also reads 0 while a blade is disabled or faulty,
// and left alone it would cut the power. If only SlotOn is left then, it counts. It always does beside PoweredOn 1,
// since power enables a blade. So the two never contradict each other.
constexpr Setting power({&ZORVANT_BLADE_POWEREDON_ID}, {&ZORVANT_BLADE_SLOTON_ID}, Setting::ThisSetting);
constexpr Setting slotOn({&ZORVANT_BLADE_SLOTON_ID}, {&ZORVANT_BLADE_POWEREDON_ID}, Setting::ThisSetting);

} // namespace

MOX_Result mox::mox_SetBladeInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    BladeSet set(session, *instance);
    findBlade(set);
    set.addressStatus = getIPAddresses(set.addresses);

    // Accepted addresses are written even if a later property ends the Set.
    bool walked = false;
    const auto result = guarded([&] {
        const bool getsPower = findInteger(*instance, ZORVANT_BLADE_POWEREDON_ID) == 1;
        const WithoutValuesAsRead editedPower(set, {power});
        const WithoutValuesAsRead edited(set, std::span(&slotOn, getsPower ? 0 : 1));
        setProperties(set, rules);
        const auto outcome = setProperties(set, rulesAfterPower);
        walked = true;
        return outcome;
    });
    writeAddresses(set);
    if (walked && set.modes.changes != 0 && !set.lastFailed)
        changeModes(set);
    return result;
}
