// Changes Zorvant_Chassis. Two steps wait for all other properties: the idle time-outs, and the reboot after a change
// of the virtual-fabric mode.
#include <mox/chassis.h>

#include "core/kit/as_read.h"
#include "providers/chassis/chassis_commands.h"
#include "providers/chassis/classes.h"
#include "providers/chassis/hardware.h"
#include "providers/common/delayed_reboot.h"
#include "providers/common/fc_router_state.h"
#include "tarix/chassis_services.h"
#include "tarix/frame_log.h"
#include "tarix/fup.h"
#include "tarix/ls.h"
#include "tarix/md.h"
#include "tarix/banner.h"
#include "tarix/switch.h"
#include "tarix/usbstorage.h"

using namespace mox;

namespace {

struct ChassisSet : PropertySet {
    using PropertySet::PropertySet;

    // Ends the Set: neither the remaining properties nor the time-outs are applied.
    void abandon()
    {
        shellTimeout = sessionTimeout = std::nullopt;
        stop();
    }
    void abandon(const mox_obj_err_t& error)
    {
        report(error);
        abandon();
    }

    const int32_t model = sysconModel();
    bool rebootPending = false;
    std::optional<uint32_t> shellTimeout;
    std::optional<uint32_t> sessionTimeout;
};

void setName(ChassisSet& set)
{
    const std::string name(set.text());
    if (set.isRest()) {
        if (const auto error = MOX_SetChassisName(name.c_str()); holdsError(error))
            set.report(error);
        return;
    }
    const int status = name.size() < chassisNameSize ? ipAdmChassisNameSet(name.c_str()) : CHASSIS_NAME_INVALID;
    if (status == 0)
        return;
    set.report(applicationError(status, status == CHASSIS_NAME_INVALID ? "New name is invalid."
                                                                       : "ipAdmChassisNameSet failed"));
    set.stop();
}

void setBeacon(ChassisSet& set)
{
    if (const int status = fchassisBeaconSet(set.integer() != 0))
        set.report(applicationError(status, "chassisBeaconSet failed"));
}

// ---- Virtual fabrics

void changeVirtualFabrics(ChassisSet& set, bool enable, bool acceptsNoChange)
{
    constexpr int32_t modelsThatCheckTheirPeer[] = {169, 170};
    if (enable && VF_ENABLED() <= 0 && std::ranges::count(modelsThatCheckTheirPeer, set.model) &&
        checkFwVersionOnCP() == -1)
        return set.abandon(applicationError(
            VF_NOT_SUPPORTED, "Secondary CP contains a lower version that does not support VF mode on this platform."));

    char message[128] = "";
    const int status = (enable ? do_vf_enable : do_vf_disable)(message, sizeof message);
    if (status == (enable ? VF_ALREADY_ENABLED : VF_ALREADY_DISABLED)) {
        if (!acceptsNoChange && !isAsRead(set, set.descriptor()))
            set.report(applicationError(status, textOfField(message)));
        return;
    }
    if (status != 0)
        return set.abandon(applicationError(status, textOfField(message)));
    set.rebootPending = true;
    set.report(applicationError(1, "VF state has changed. Switch will reboot", MOX_WARNING));
}

void setIsVfEnabled(ChassisSet& set)
{
    changeVirtualFabrics(set, set.integer() != 0, false);
}

void setVfEnabled(ChassisSet& set)
{
    if (VF_SUPPORTED())
        changeVirtualFabrics(set, set.integer() == 1, true);
    else if (set.integer() != 0)
        set.abandon(applicationError(VF_NOT_SUPPORTED, "VF is not supported on this platform."));
}

struct Release {
    uint8_t major;
    uint8_t minor;
};

// Reads a release such as "9.2.0". Only the first five characters are read.
std::optional<Release> releaseOf(std::string_view version)
{
    char text[6];
    copyText(text, version);
    const char* dot = firmware_strnchr(text, sizeof text, '.');
    if (!dot || !firmware_strnchr(dot + 1, sizeof text, '.'))
        return std::nullopt;
    return Release{static_cast<uint8_t>(atoi(text)), static_cast<uint8_t>(atoi(dot + 1))};
}

// ---- Other settings

void setEnabled(ChassisSet& set)
{
    const bool enable = set.integer() != 0;
    if (!enable)
        bestEffort(pf_mgr_set_chassis_state(0));
    int status = enable ? fchassisenable() : fchassisdisable();
    if (enable && status >= 0)
        status = pf_mgr_set_chassis_state(1);
    if (status >= 0)
        return;
    if (!enable) // tells port fencing that the chassis is still enabled
        bestEffort(pf_mgr_set_chassis_state(1));
    set.report(applicationError(status, enable ? "Chassis enable failed" : "Chassis disable failed"));
}

void setFrameLog(ChassisSet& set)
{
    enum { DISABLE, ENABLE, CLEAR };
    DiscardStatus status;
    int result = 0;
    if (set.integer() == DISABLE)
        result = traf_disable_discards(0, &status);
    else if (set.integer() == ENABLE)
        result = traf_enable_discards(0, &status);
    else if (set.integer() == CLEAR)
        result = traf_clear_discards(&status);
    if (result < 0 && status.error != 0)
        set.report(applicationError(1, "Framelog set failed\n", MOX_WARNING));
}

void reportMonitoring(ChassisSet& set, int status)
{
    if (status == 0)
        return;
    char text[128] = "";
    mapCliErrToStr(status, text, sizeof text);
    set.report(platformError(status, textOfField(text), MOX_ERROR, MOX_AREA_PELK));
}

void setPolicy(ChassisSet& set)
{
    if (!set.text().empty()) // a Get shows no policy
        reportMonitoring(set, pelk_migrate(std::string(set.text()).c_str()));
}

// Only turns monitoring off. It is turned on by the property that names a policy.
void setMonitoring(ChassisSet& set)
{
    if (set.integer() == 0)
        reportMonitoring(set, pelk_disable());
}

void clearStatistics(ChassisSet& set)
{
    const int status = set.integer() == noStatistics ? 0 : groupStatsClear(static_cast<int>(set.integer()));
    if (status < 0)
        set.report(applicationError(status, "groupStatsClear failed"));
}

void setMessageOfTheDay(ChassisSet& set)
{
    // A Get shows only the first line. Sent back, it must not remove the others.
    char stored[1024] = "";
    const bool isRead = secBannerGet(stored, sizeof stored, getMySwitch(), BANNER_OF_THE_DAY) == 0;
    if (isRead && !set.text().empty() && set.text() == firstLineOf(textOfField(stored)))
        return;
    if (const int status = secBannerSet(std::string(set.text()).c_str(), getMySwitch(), BANNER_OF_THE_DAY))
        set.report(platformError(status,
                                 status == BANNER_BAD_CHARACTER ? "Motd banner message contains invalid characters"
                                                                : "Error in setting Motd banner message",
                                 MOX_ERROR, MOX_AREA_SECURITY));
}

void setUsbDevice(ChassisSet& set)
{
    if (set.integer() != 0 && set.integer() != 1)
        return set.abandon(libraryError(MOX_INVALID_PARAMETER, "Invalid value for device property"));
    const bool enable = set.integer() == 1;
    const int status = enable ? usbstorage_enable() : usbstorage_disable();
    if (status == 0 || (!enable && status == usbAlreadyDisabled))
        return;
    const char* reason = usbstorage_err_string(status);
    set.reportOperation(
        libraryError(MOX_FAILED, format(enable ? "Unable to enable usb device:%s" : "Unable to disable usb device:%s",
                                        reason ? reason : "")));
    set.abandon();
}

template <auto field>
void takeTimeout(ChassisSet& set)
{
    if (set.integer() != unknownTimeout)
        set.*field = static_cast<uint32_t>(set.integer());
}

void setTcpTimeoutLevel(ChassisSet& set)
{
    if (!mox_SetTcpTimeoutLevel(set, static_cast<int32_t>(set.integer())))
        set.stop();
}

constexpr PropertyRule<PropertyGet, ChassisSet> rules[] = {
    {CHASSIS_ELEMENTNAME, nullptr, setName},
    {CHASSIS_BEACON, nullptr, setBeacon},
    {CHASSIS_ISVFENABLED, nullptr, setIsVfEnabled},
    {CHASSIS_VFENABLED, nullptr, restOnly<setVfEnabled>},
    {CHASSIS_FCRENABLED, nullptr, [](ChassisSet& set) { setFcRouterState(set, SameRouterState::Accepted); }},
    {CHASSIS_CHASSISENABLED, nullptr, setEnabled},
    {CHASSIS_FRAMELOGOPCODE, nullptr, setFrameLog},
    {CHASSIS_ENABLEPOLICY, nullptr, setPolicy},
    {CHASSIS_PELKENABLED, nullptr, setMonitoring},
    {CHASSIS_ISCHASSISENABLED, nullptr, restOnly<setEnabled>},
    {CHASSIS_STATSCLEAR, nullptr, clearStatistics},
    {CHASSIS_SHELLTIMEOUT, nullptr, takeTimeout<&ChassisSet::shellTimeout>},
    {CHASSIS_SSHSESSIONTIMEOUT, nullptr, takeTimeout<&ChassisSet::sessionTimeout>},
    {CHASSIS_MESSAGEOFTHEDAY, nullptr, setMessageOfTheDay},
    {CHASSIS_USBDEVICEENABLED, nullptr, setUsbDevice},
    {CHASSIS_TCPTIMEOUTLEVEL, nullptr, restOnly<setTcpTimeoutLevel>},
};

MOX_Result applyProperties(ChassisSet& set)
{
    const auto result = setProperties(set, rules);
    if ((!set.shellTimeout || setShellTimeout(set, *set.shellTimeout)) && set.sessionTimeout)
        setSessionTimeout(set, *set.sessionTimeout);
    return result;
}

} // namespace

MOX_Result mox::mox_SetChassisInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ChassisSet set(session, *instance);
    const auto result = guarded([&] { return applyProperties(set); });
    if (set.rebootPending && !startSystemReboot())
        set.reportOperation(libraryError(MOX_FAILED, "The reboot could not be started"));
    return result;
}

mox_obj_err_t MOX_SetChassisName(const char* name)
{
    constexpr char notSet[] = "failed to set chassis name";
    constexpr char invalid[] = "invalid name-names can be up to 24 or 31 characters long,start with alpha and have "
                               "only alpha, num, '-' and '_'";
    char current[chassisNameSize];
    if (const int status = ipAdmChassisNameGet(current))
        return monitorError(status, notSet);
    if (!name || strlen(name) >= chassisNameSize || !isValidSwitchNameLength(name))
        return monitorError(-2, "invalid input - new name is too long or too short");
    if (!ipadmChassisNameValid(name))
        return monitorError(-3, invalid);
    switch (const int status = ipAdmChassisNameSet(name)) {
    case 0:
        return {};
    case CHASSIS_NAME_NOT_ON_ACTIVE_CP:
        return monitorError(status, "chassisname can be set only on active cp");
    case CHASSIS_NAME_INVALID:
        return monitorError(status, invalid);
    default:
        return monitorError(status, notSet);
    }
}

int32_t checkFwVersionOnCP()
{
    FupRecord firmware{};
    if (fup_retrieve(0, &firmware, 0) != 0)
        return -1;
    const auto own = releaseOf(textOfField(firmware.applications[1].primaryVersion));
    const auto peer = releaseOf(textOfField(firmware.applications[1].secondaryVersion));
    if (!own || !peer)
        return -1;
    return own->major > 8 && own->minor != 0 && peer->major <= 9 && peer->minor == 0 ? -1 : 0;
}

const char* firmware_strnchr(const char* text, int32_t length, char wanted)
{
    if (!text || length <= 0)
        return nullptr;
    return static_cast<const char*>(memchr(text, wanted, strnlen(text, static_cast<size_t>(length))));
}
