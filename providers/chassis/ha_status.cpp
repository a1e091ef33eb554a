// Zorvant_HAstatus: the state of the two control processors. Reading it fails at the first value that is not available.
#include "platform/log.h"
#include "providers/chassis/chassis_only.h"
#include "providers/chassis/classes.h"
#include "tarix/ham.h"

using namespace mox;

namespace {

// Reads the state that the rules share, in the constructor and so before the first rule runs. The
// rules take flags from has() and the active processor from active(), while the standby getters
// ask the platform themselves.
struct HaGet : PropertyGet {
    HaGet(MOX_Session* session, MOX_Instance& instance, int32_t opcode) : PropertyGet(session, instance, opcode)
    {
        if (status < 0)
            fail(MOX_NOT_FOUND, "Failed to get HA status", status);
        if (!has(HAM_ENABLED)) {
            MOX_LOG(Debug, "HA is not enabled");
            fail(MOX_NOT_FOUND, "HA is not enabled.", status);
        }
        // A failure here is stored and not reported yet, because it concerns just the two
        // properties that go through active(). Each of them then reports it with its own text.
        activeStatus = getActiveStatus(&activeProcessor);
    }

    bool has(HamStatus bit) const { return status & bit; }

    const CpStatus& active(const char* otherwise) const
    {
        // Here 0 means success and any other value is an error. That differs from the flags in
        // status and from the standby calls, where an error is negative.
        if (activeStatus != 0)
            fail(MOX_NOT_FOUND, otherwise, activeStatus);
        return activeProcessor;
    }

private:
    // The flags are read once and kept, so the properties of one reply agree with each other even
    // if the state changes meanwhile. As a member initializer this runs before the constructor's
    // body, which tests the value first.
    const int32_t status = getHAMStat();
    CpStatus activeProcessor{};
    int32_t activeStatus = 0;
};

// Passes on a platform answer unless it is negative. 0 is a valid number, so processor 0 is shown
// as "cp0" and slot 0 as 0.
int32_t ofStandby(int32_t answer, const char* otherwise)
{
    if (answer < 0)
        fail(MOX_NOT_FOUND, otherwise, answer);
    return answer;
}

void getStandbySlot(HaGet& get)
{
    const int slot = getPeerCPSlot();
    if (slot < 0)
        MOX_LOG(Debug, "getPeerCPSlot (failed) returns: %d", slot);
    get.value(ofStandby(slot, "Failed to get Standby Slot info"));
}

void getRecoveryType(HaGet& get)
{
    // The rule serves both the Get and the enumeration of keys, and the opcode decides which error
    // text the client receives.
    if (!get.has(HAM_ACTIVE))
        fail(MOX_NOT_FOUND,
             get.opcode == MOX_OP_GET ? "Failed to get recovery type, not Active"
                                      : "Failed to get recovery type information, not Active",
             -1);
    get.value(get.has(HAM_WARM_RECOVERY) ? "warm" : "cold");
}

void getStandbyHealth(HaGet& get)
{
    // The order of the tests matters, since each later flag counts only if the earlier ones are
    // set. A standby that is present without a heartbeat gives "non-redundant", whatever its
    // health flag says; with a heartbeat but no health flag it gives "faulted".
    if (!get.has(HAM_STANDBY_PRESENT))
        get.value("not-available");
    else if (!get.has(HAM_HEARTBEAT))
        get.value("non-redundant");
    else
        get.value(get.has(HAM_STANDBY_HEALTHY) ? "healthy" : "faulted");
}

// The flag is a template argument, so that each instance is a plain function that fits into the
// table of rules.
template <HamStatus bit>
void getFlag(HaGet& get)
{
    get.value(get.has(bit));
}

constexpr PropertyRule<HaGet> rules[] = {
    {HASTATUS_ACTIVECPID,
     [](HaGet& get) { get.value(format("cp%d", get.active("Failed to get Active CP id").number)); }},
    {HASTATUS_STANDBYCPID,
     [](HaGet& get) { get.value(format("cp%d", ofStandby(getPeerCPNum(), "Failed to get Standby CP id"))); }},
    {HASTATUS_ACTIVESLOTNO, [](HaGet& get) { get.value(get.active("Failed to get Active slot info").slot); }},
    {HASTATUS_STANDBYSLOTNO, getStandbySlot},
    {HASTATUS_RECOVERYTYPE, getRecoveryType},
    {HASTATUS_STANDBYHEALTH, getStandbyHealth},
    {HASTATUS_HAENABLED, getFlag<HAM_ENABLED>},
    {HASTATUS_HEARTBEATUP, getFlag<HAM_HEARTBEAT>},
    {HASTATUS_HASYNCHRONIZED, getFlag<HAM_SYNCHRONIZED>},
};

// The opcode is a template argument because the enumeration takes a function that receives just
// the session and the instance.
template <int32_t opcode>
MOX_Result fill(MOX_Session* session, MOX_Instance& instance)
{
    HaGet get(session, instance, opcode);
    return getProperties(get, rules);
}

} // namespace

MOX_Result mox::mox_GetHAstatusInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    // This test comes before fill(), whose HaGet would otherwise query the HA state on a switch
    // without slots.
    if (!isSlotBased())
        ObjectRequest(session, *instance, MOX_OP_GET).refuse(notOnThisPlatform());
    return fill<MOX_OP_GET>(session, *instance);
}

MOX_Result mox::mox_EnumerateHAstatusKeys(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                          MOX_InstanceList* out)
{
    return enumerateChassisContainer(session, ZORVANT_HASTATUS_ID, targetWwn, out,
                                     fill<MOX_OP_ENUMERATE_INSTANCE_KEYS>);
}
