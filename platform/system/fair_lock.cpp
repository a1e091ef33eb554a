#include "platform/system/fair_lock.h"

namespace mox {

void FairLock::enter(bool alone)
{
    std::unique_lock guard(mutex);
    const uint64_t ticket = nextTicket++;
    changed.wait(guard, [&] { return ticket == turn && hasRoom(alone); });
    holders = alone ? writer : holders + 1;
    ++turn;
    if (!alone && isAwaited())
        changed.notify_all(); // the next in turn may be a reader too
}

bool FairLock::tryEnter(bool alone)
{
    const std::lock_guard guard(mutex);
    if (isAwaited() || !hasRoom(alone))
        return false;
    holders = alone ? writer : holders + 1;
    return true;
}

void FairLock::lock()
{
    enter(true);
}

bool FairLock::try_lock()
{
    return tryEnter(true);
}

void FairLock::unlock()
{
    const std::lock_guard guard(mutex);
    holders = 0;
    changed.notify_all();
}

void FairLock::lock_shared()
{
    enter(false);
}

bool FairLock::try_lock_shared()
{
    return tryEnter(false);
}

void FairLock::unlock_shared()
{
    const std::lock_guard guard(mutex);
    if (--holders == 0)
        changed.notify_all();
}

} // namespace mox
