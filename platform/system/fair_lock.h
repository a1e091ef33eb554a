// A reader/writer lock that is granted in order of arrival, so that neither readers nor writers can starve the others.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace mox {

// Used like std::shared_mutex. A thread that holds the lock must not lock it again, not even shared.
class FairLock {
public:
    void lock();
    bool try_lock();
    void unlock();

    void lock_shared();
    bool try_lock_shared();
    void unlock_shared();

private:
    void enter(bool alone);
    bool tryEnter(bool alone);
    bool hasRoom(bool alone) const { return holders == 0 || (!alone && holders != writer); }
    bool isAwaited() const { return turn != nextTicket; }

    static constexpr int writer = -1;

    std::mutex mutex;
    std::condition_variable changed;
    uint64_t nextTicket = 0;
    uint64_t turn = 0; // the next ticket to enter
    int holders = 0;   // number of readers, or `writer`
};

} // namespace mox
