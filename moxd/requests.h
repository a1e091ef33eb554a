// The async requests and transactions that the daemon holds, from their arrival to their reply.
//
// One worker runs the async requests and another the steps of transactions, each in order of arrival. Commands of the
// command-line interface can take any time, so a third worker runs several of them at once. A fourth runs the requests
// that abort others. Everything that a client has been promised is in files before the client hears of it. A request's
// document may hold passwords, so its file exists only while the request waits.
//
// When memory is short a request fails, but the daemon goes on. The functions marked noexcept can always finish with
// requests that are already known.
#pragma once

#include <array>
#include <chrono>
#include <condition_variable>
#include <ctime>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "moxd/store.h"

namespace moxd {

struct Limits {
    size_t waiting = 64;            // requests of one sender, for each worker
    size_t waitingInAll = 512;      // all requests of a worker; administrators may exceed it
    size_t commands = 8;            // commands that run at once; one sender gets at most half of them
    time_t delivered = 600;         // seconds for which a reply can be fetched again
    time_t finished = 24 * 60 * 60; // seconds for which a reply is kept that nobody has fetched
    // Bytes in the store, for waiting requests and for replies that are not fetched. Beyond these limits no new request
    // is accepted.
    size_t senderBytes = 64 << 20;
    size_t totalBytes = 256 << 20; // administrators may exceed it
    // How long an aborted command may take to tidy up and end before it is killed.
    std::chrono::milliseconds patience = std::chrono::minutes(1);
};

class Requests {
public:
    // Reads what an earlier daemon has left. start() goes on with it.
    explicit Requests(const Limits& = {});
    void start();
    // Lets the workers finish what they are running. Waiting requests are left to the next daemon, but open
    // transactions are aborted, since the platform ends them with their process.
    ~Requests();
    Requests(const Requests&) = delete;
    Requests& operator=(const Requests&) = delete;

    // Carries out the record's command and returns the request's record as it is then. Only the daemon's own process
    // may set which command a request is running. To everybody but its owners (moxd/owners.h) a request is unknown.
    MOX_AsyncRecord answer(const MOX_AsyncRecord&, bool isOwnProcess);

    // Returns the id of the open transaction that has this type, platform id and logical switch, or 0 if the daemon has
    // opened none.
    int32_t transactionOf(const MOX_AsyncRecord&);

    void forgetOld(time_t now = time(nullptr)) noexcept;

    // Call this before forgetOld(). It notices when the clock has been corrected, and corrects the times of the
    // requests too, so that their age stays the same.
    using SteadyClock = std::chrono::steady_clock;
    void followClock(time_t now = time(nullptr), SteadyClock::time_point steadyNow = SteadyClock::now()) noexcept;

private:
    struct Worker {
        std::deque<Task> waiting;
        std::vector<const Task*> running;
        std::condition_variable changed;
        std::vector<std::thread> threads;
    };
    Worker& workerFor(const MOX_AsyncRecord&);
    size_t threadsOf(const Worker& worker) const { return &worker == &commandWorker ? limits.commands : 1; }

    int32_t obey(const MOX_AsyncRecord&, bool isOwnProcess);
    int32_t schedule(const MOX_AsyncRecord&);
    int32_t scheduleTransaction(const MOX_AsyncRecord&);
    int32_t open(MOX_AsyncRecord);
    int32_t startTransaction(MOX_AsyncRecord&) const;
    int32_t append(MOX_AsyncRecord& record, const MOX_AsyncRecord& request);
    int32_t promise(Worker&, const MOX_AsyncRecord& record, Task);
    int32_t setStatus(const MOX_AsyncRecord&, bool isOwnProcess);
    int32_t abort(const MOX_AsyncRecord&);
    int32_t stopCommand(const MOX_AsyncRecord&);
    int32_t finishDomainCommit(const MOX_AsyncRecord&);

    enum class Counted { Everything, Replies };
    bool makeRoomFor(const MOX_AsyncRecord& sender, Counted = Counted::Everything);
    void work(Worker&);
    std::deque<Task>::iterator nextTask(Worker&) const;
    const char* begin(const Task&, MOX_AsyncRecord&) noexcept;
    void finish(const Task&, const MOX_AsyncRecord& outcome) noexcept;
    void recover();
    void close(MOX_AsyncRecord&);
    void change(MOX_AsyncRecord&, int32_t state, std::string_view message = {}) noexcept;
    void forgetFiles(const MOX_AsyncRecord&);
    MOX_AsyncRecord* find(int32_t id);
    MOX_AsyncRecord* openedAs(const MOX_AsyncRecord&);

    const Limits limits;
    std::mutex mutex;
    Store store;
    std::map<int32_t, MOX_AsyncRecord> records; // by request id
    std::map<int32_t, size_t> replyBytes;       // size of the replies in the store, by request id
    std::map<int32_t, std::jthread> killers;    // they wait for aborted commands to end, by request id
    Worker asyncWorker;
    Worker transactionWorker;
    Worker commandWorker;
    Worker abortWorker;
    const std::array<Worker*, 4> workers{&asyncWorker, &transactionWorker, &commandWorker, &abortWorker};
    bool stopping = false;
    time_t lastTime = time(nullptr); // what both clocks have shown to followClock()
    SteadyClock::time_point lastSteadyTime = SteadyClock::now();
};

} // namespace moxd
