// The async requests and transactions that the daemon holds: who waits, who runs, what came of it.
//
// One worker runs the async requests and one the steps of transactions, each in the order in which they
// came. Commands of the command-line interface may take any time: a third worker runs several of them side
// by side, and a fourth the requests to abort. All that a client was promised is in files before it hears
// of it. A request's own document may hold passwords: it is in a file only as long as the request waits.
//
// Without memory a request fails, and the daemon goes on: what happens to one that is known allocates nothing
// that it cannot do without, hence the noexcept.
#pragma once

#include <array>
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
    size_t waiting = 64;            // of one sender, for each worker
    size_t waitingInAll = 512;      // for each worker; does not keep administrators out
    size_t commands = 8;            // of the command-line interface, at once; one sender gets half of them at most
    time_t delivered = 600;         // seconds that a fetched reply can be fetched again
    time_t finished = 24 * 60 * 60; // and that a reply waits for somebody to fetch it
    // In the store, for requests that wait and replies that are not fetched: beyond these nothing new is started.
    size_t senderBytes = 64 << 20;
    size_t totalBytes = 256 << 20; // does not keep administrators out
};

class Requests {
public:
    // Knows what an earlier daemon has left, and goes on with it once it is started.
    explicit Requests(const Limits& = {});
    void start();
    // Lets the workers finish what they are running. The rest waits for the next daemon, but open
    // transactions are aborted: the platform ends them with their process.
    ~Requests();
    Requests(const Requests&) = delete;
    Requests& operator=(const Requests&) = delete;

    // Does what the record's command says and gives the record as it stands then. Only the daemon's
    // own process may tell which command a request is running. Requests are unknown to all but their owners
    // (moxd/owners.h).
    MOX_AsyncRecord answer(const MOX_AsyncRecord&, bool isOwnProcess);

    // The open transaction that the platform knows by that type and id on that logical switch; 0: none of ours.
    int32_t transactionOf(const MOX_AsyncRecord&);

    void forgetOld(time_t now = time(nullptr)) noexcept;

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

    const Limits limits;
    std::mutex mutex;
    Store store;
    std::map<int32_t, MOX_AsyncRecord> records; // by id
    std::map<int32_t, size_t> replyBytes;       // in the store, by id
    Worker asyncWorker;
    Worker transactionWorker;
    Worker commandWorker;
    Worker abortWorker;
    const std::array<Worker*, 4> workers{&asyncWorker, &transactionWorker, &commandWorker, &abortWorker};
    bool stopping = false;
};

} // namespace moxd
