#include "tarix/chassis_services.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/chassis/settings.h"
#include "tarix/md_codes.h"
#include "tarix/standin/monitoring/monitoring.h"
#include "tarix/standin/monitoring/store.h"

using namespace tarix;

namespace {

ChassisServices& settings()
{
    return model().part<ChassisServices>();
}

// Runs a function that only changes something and returns 0.
int perform(const char* function, auto action)
{
    const Call call(function);
    if (!call.fails)
        action();
    return call.code;
}

void turnMonitoring(bool on)
{
    for (const auto& [number, one] : model().switches)
        one.part<Monitoring>().enabled = on;
}

int changeVirtualFabrics(const char* function, bool on, char* message, int size)
{
    const Call call(function);
    const auto refuse = [&](int code, const char* text) {
        snprintf(message, size, "%s", text);
        return code;
    };
    if (call.fails)
        return refuse(call.code, "The virtual fabric mode could not be changed");
    if (model().chassis.virtualFabrics == on)
        return on ? refuse(VF_ALREADY_ENABLED, "Virtual fabrics are already enabled")
                  : refuse(VF_ALREADY_DISABLED, "Virtual fabrics are already disabled");
    if (!on && model().switches.size() > 1)
        return refuse(-1, "All logical switches but the default one must be deleted first");
    model().chassis.virtualFabrics = on;
    return 0;
}

} // namespace

int license_id(uint8_t wwn[8])
{
    return perform(__func__, [&] { std::ranges::copy(model().chassis.wwn, wwn); });
}

const char* product_name()
{
    const Call call(__func__);
    return call.fails ? nullptr : model().chassis.slotBased ? "ZD-12" : "ZS-64";
}

int hil_ronGet(SystemModule*, char name[32])
{
    return perform(__func__, [&] { snprintf(name, 32, "%s", settings().organization.c_str()); });
}

int hilGetPsOemData(SystemModule*, int, int, char* text, int* length)
{
    return perform(__func__, [&] { *length = snprintf(text, *length, "Airflow: Portside Exhaust :"); });
}

void sysCtrlGetHWRevision(SystemModule*, int, uint32_t* revision)
{
    perform(__func__, [&] { *revision = settings().hardwareRevision; });
}

int sysCtrlHWService(SystemModule*, HardwareService* request)
{
    return perform(__func__, [&] { request->result = model().chassis.slotBased ? 0x2c : -1; });
}

int isValidSwitchNameLength(const char* name)
{
    return *name && strlen(name) < chassisNameSize;
}

int ipadmChassisNameValid(const char* name)
{
    const auto isAllowed = [](unsigned char c) { return isalnum(c) || c == '-' || c == '_'; };
    return isalpha(static_cast<unsigned char>(*name)) && std::ranges::all_of(std::string_view(name), isAllowed);
}

int ipAdmChassisNameGet(char name[chassisNameSize])
{
    return perform(__func__, [&] { snprintf(name, chassisNameSize, "%s", settings().name.c_str()); });
}

int ipAdmChassisNameSet(const char* name)
{
    if (!isValidSwitchNameLength(name) || !ipadmChassisNameValid(name))
        return CHASSIS_NAME_INVALID;
    return perform(__func__, [&] { settings().name = name; });
}

int fchassisBeaconGet()
{
    const Call call(__func__);
    return call.fails ? call.code : settings().beacon;
}

int fchassisBeaconSet(int on)
{
    return perform(__func__, [&] { settings().beacon = on; });
}

int fchassisStatusGet()
{
    const Call call(__func__);
    return call.fails ? call.code : !settings().enabled;
}

int fchassisenable()
{
    return perform(__func__, [] {
        settings().enabled = true;
        for (const int number : std::exchange(settings().heldDown, {}))
            if (LogicalSwitch* one = findSwitch(number))
                setSwitchEnabled(*one, true);
    });
}

int fchassisdisable()
{
    return perform(__func__, [] {
        settings().enabled = false;
        for (auto& [number, one] : model().switches) {
            if (one.enabled)
                settings().heldDown.push_back(number);
            setSwitchEnabled(one, false);
        }
    });
}

int pf_mgr_set_chassis_state(int)
{
    return perform(__func__, [] {});
}

int groupStatsClear(int)
{
    return perform(__func__, [] {
        for (const auto& [number, port] : model().ports)
            model().records.ports[number].counters = {};
    });
}

int get_max_switches()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slotBased ? 16 : 4;
}

int do_vf_enable(char* message, int size)
{
    return changeVirtualFabrics(__func__, true, message, size);
}

int do_vf_disable(char* message, int size)
{
    return changeVirtualFabrics(__func__, false, message, size);
}

int scf_get_fid(int logicalSwitch)
{
    const Call call(__func__);
    return call.fails ? call.code : findSwitch(logicalSwitch) ? findSwitch(logicalSwitch)->fabricId : -1;
}

int isConfigChassisInitialized()
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}

int configChassisInit()
{
    return perform(__func__, [] {});
}

void configChassisClean()
{
    perform(__func__, [] {});
}

int configChassisSet(const char* key, int, const void* value)
{
    return perform(__func__, [&] { settings().config[key] = *static_cast<const int32_t*>(value); });
}

int configChassisUpdate()
{
    return perform(__func__, [] { settings().committedConfig = settings().config; });
}

int pelk_migrate(const char* policy)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!currentSwitch()->part<MonitoringStore>().policies.contains(policy))
        return MD_NO_SUCH_POLICY;
    for (auto& [number, one] : model().switches)
        if (auto& store = one.part<MonitoringStore>(); store.policies.contains(policy))
            store.activePolicy = policy;
    turnMonitoring(true);
    return 0;
}

int pelk_disable()
{
    return perform(__func__, [] { turnMonitoring(false); });
}

int fChassisGetBEPortCrdLossState(int32_t* state, int32_t* threshold, int32_t* faultOption)
{
    return perform(__func__, [&] {
        const auto& held = model().part<CreditRecovery>();
        *state = held.state;
        *threshold = held.threshold;
        *faultOption = held.faultOption;
    });
}

int fChassisSetBEPortCrdLossHandling(int32_t state, int32_t threshold, int32_t faultOption)
{
    return perform(__func__, [&] {
        auto& held = model().part<CreditRecovery>();
        held = {state == -1 ? held.state : state, threshold == -1 ? held.threshold : threshold,
                faultOption == -1 ? held.faultOption : faultOption};
    });
}
