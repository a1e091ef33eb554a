// The firmware version of every slot, asked once and kept.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include <mox/records.h>

#include "platform/allocated.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/switch/features.h"
#include "platform/system/caller.h"
#include "tarix/chassis.h"
#include "tarix/em.h"
#include "tarix/fup.h"
#include "tarix/ham.h"
#include "tarix/scn.h"

using namespace mox;

FupRecord* switchVersionListInfo = nullptr;
int32_t* ReturnValue = nullptr;
pthread_mutex_t switchVersionLock = PTHREAD_MUTEX_INITIALIZER;

namespace {

class VersionLock {
public:
    VersionLock() { pthread_mutex_lock(&switchVersionLock); }
    ~VersionLock() { pthread_mutex_unlock(&switchVersionLock); }
    VersionLock(const VersionLock&) = delete;
    VersionLock& operator=(const VersionLock&) = delete;
};

template <typename T>
Allocated<T[]> allocate(size_t count)
{
    return Allocated<T[]>(static_cast<T*>(calloc(count, sizeof(T))));
}

bool known()
{
    return switchVersionListInfo && ReturnValue;
}

int32_t numberOfSlots()
{
    return ReturnValue[0];
}

// Asks for the records of the slots from first to last, with the thread's effective user.
bool retrieve(FupRecord* records, int32_t* status, int32_t first, int32_t last)
{
    EffectiveUserGuard user;
    const bool isFixedPort = status[0] == 1;
    for (int32_t slot = first; slot <= last && user.holds(); ++slot)
        status[slot] = fup_retrieve(isFixedPort ? 0 : slot, &records[slot - 1], 0);
    if (user.holds() && user.restore())
        return true;
    MOX_LOG(Important, "the user id of the thread could not be changed or restored");
    return false;
}

// Asks again for all slots. On failure the old versions are dropped, since they may be wrong.
int32_t askForAll()
{
    const int32_t slots = getNumberOfSlots();
    if (slots < 1)
        return -1;
    free(std::exchange(switchVersionListInfo, nullptr));
    free(std::exchange(ReturnValue, nullptr));
    auto records = allocate<FupRecord>(slots);
    auto status = allocate<int32_t>(size_t(slots) + 1);
    if (!records || !status)
        return -1;
    status[0] = slots;
    if (!retrieve(records.get(), status.get(), 1, slots))
        return -1;
    switchVersionListInfo = records.release();
    ReturnValue = status.release();
    return 0;
}

// Whether an application blade was added or removed, or has changed its firmware.
bool concernsBlade(const StateChange& change)
{
    if (!((change.type == 1 || change.type == 2) && change.reason == 0) && !(change.type == 16 && change.reason == 39))
        return false;
    constexpr int32_t applicationBlade = 186;
    EmInventory inventory{};
    return em_GetOneInventory(EM_CLASS_BLADE, change.slot, &inventory) == 0 &&
           (inventory.type == EM_AP_BLADE || getBladeId(inventory.bladeType) == applicationBlade);
}

} // namespace

int32_t mox_switchVersionInitialize(void)
{
    const VersionLock lock;
    return askForAll();
}

int32_t mox_switchVersionSet(void)
{
    const VersionLock lock;
    return known() ? 0 : askForAll();
}

int32_t mox_switchVersionGet(int32_t slot, FupRecord* record, uint8_t cleared[36])
{
    if (cleared)
        memset(cleared, 0, 36);
    if (record)
        *record = {};
    const VersionLock lock;
    if (!known() && askForAll() != 0)
        return -1;
    if (slot < 0 || slot > numberOfSlots())
        return -1;
    if (slot == 0 && numberOfSlots() != 1)
        return -2;
    if (!record)
        return -1;
    const int32_t place = std::max(slot, 1);
    *record = switchVersionListInfo[place - 1];
    return ReturnValue[place];
}

int32_t mox_switchVercionSCNSet(const StateChange* change)
{
    const VersionLock lock;
    if (!known() || change->slot < 1 || change->slot > numberOfSlots())
        return -1;
    if (!concernsBlade(*change))
        return 0;
    return retrieve(switchVersionListInfo, ReturnValue, change->slot, change->slot) ? 0 : -1;
}

int32_t mox_HAscnHandleForVersion(const StateChange* change)
{
    MOX_LOG(Info, "scn type = %ld, reason= %d", static_cast<long>(change->type), change->reason);
    constexpr uint32_t highAvailability = 4096;
    if (change->type != highAvailability || (change->reason != 0 && change->reason != 10))
        return 0;
    const VersionLock lock;
    return known() ? askForAll() : -1;
}

int32_t checkHAtoRestart(int32_t transaction)
{
    constexpr int32_t checkOnly = 1001; // an id that only checks: the lock is released at once
    constexpr int32_t redundant = HAM_ENABLED | HAM_REDUNDANT;
    const int32_t state = getHAMStat();
    if ((state & redundant) == redundant && state & HAM_HEARTBEAT && !(state & HAM_SYNCHRONIZED)) {
        MOX_LOG(Info, "haState = %d, transID = %d.", state, transaction);
        return 0;
    }
    const int status =
        transaction == checkOnly ? ha_lock(transaction, 0, __func__) : ha_restart_lock(transaction, 0, __func__);
    if (transaction == checkOnly && status == 0)
        bestEffort(ha_unlock(transaction)); // a later restart reports that the lock is still held
    MOX_LOG(Info, "haState = %d,rc %d transID = %d.", state, status, transaction);
    return status == 0;
}
