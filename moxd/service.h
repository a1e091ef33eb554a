// Answers the messages that other processes send to the daemon.
#pragma once

#include <chrono>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "core/requests/daemon_forward.h"
#include "moxd/requests.h"
#include "tarix/ipc.h"

namespace moxd {

class Service {
public:
    explicit Service(Requests& requests) : requests(requests) {}
    ~Service(); // removes the replies that nobody reads
    Service(const Service&) = delete;
    Service& operator=(const Service&) = delete;

    // Returns no reply to unknown messages, or to senders who are neither the daemon's user nor in its group.
    std::optional<std::string> answer(const tarix::IpcRequest&);

    // Removes replies that nobody has read in time.
    using Clock = std::chrono::steady_clock;
    void cleanUp(Clock::time_point now = Clock::now());

private:
    class Place;

    std::optional<std::string> runDocument(const tarix::IpcRequest&);
    std::optional<std::string> answerRecord(const std::string& data);
    void handOver(const std::string& document, uid_t reader, mox::DocumentReply&);

    struct Reply {
        int32_t segment;
        Clock::time_point since;
    };

    Requests& requests;
    std::mutex mutex;
    std::vector<const MOX_AsyncRecord*> running; // the senders of the documents that are running
    std::vector<Reply> replies;
};

// Lets the library call the daemon's functions directly when it runs in the daemon's process.
void setHooks(Requests*);

} // namespace moxd
