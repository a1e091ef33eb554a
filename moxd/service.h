// What the daemon answers to other processes, message by message.
#pragma once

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

    // No reply for messages that it does not know, and for senders who are neither the daemon's user
    // nor of its group.
    std::optional<std::string> answer(const tarix::IpcRequest&);

    // Removes replies that their readers have left lying.
    void cleanUp(time_t now = time(nullptr));

private:
    class Place;

    std::optional<std::string> runDocument(const tarix::IpcRequest&);
    std::optional<std::string> answerRecord(const std::string& data);
    void handOver(const std::string& document, uid_t reader, mox::DocumentReply&);

    struct Reply {
        int32_t segment;
        time_t since;
    };

    Requests& requests;
    std::mutex mutex;
    std::vector<const MOX_AsyncRecord*> running; // the senders of the documents under way
    std::vector<Reply> replies;
};

// What the library asks the daemon when it runs in its process.
void setHooks(Requests*);

} // namespace moxd
