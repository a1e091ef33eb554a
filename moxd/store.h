// Keeps the daemon's requests in files, so that the next daemon knows what this one has promised. When memory is short
// its changes fail as on a full disk, and throw nothing.
#pragma once

#include <ctime>
#include <functional>
#include <string>
#include <vector>

#include "moxd/task.h"

namespace moxd {

class Store {
public:
    // Waits until an earlier daemon has ended. Call this once in a process. Returns why there can be no files, or an
    // empty text. A full disk is no reason, since only a running daemon can free its space.
    static std::string open();
    // Call this every few minutes. It touches the files that say that a daemon runs, so that jobs that remove old files
    // leave them and their folder alone, and makes the folder and the lock again if they are gone.
    static void stayOpen() noexcept;

    // These return what an earlier daemon has left, in its order.
    std::vector<MOX_AsyncRecord> records() const;
    std::vector<Task> tasks();

    bool keep(const MOX_AsyncRecord&) const;
    bool keep(Task&);                                   // also numbers the task
    bool keepSender(const MOX_AsyncRecord& step) const; // for whoever asks for the step's reply
    void forgetSender(int32_t id, int32_t sequence) const;
    void forget(const Task&) const;
    // Removes the document from the task's file, so that no daemon runs it again. This works on a full disk too.
    bool spend(const Task&) const;
    // Removes the document from the file in which the client has handed it over. The empty file keeps the id in use.
    void emptyDocument(int32_t id) const;
    // Removes the record and the documents of its request.
    void forget(const MOX_AsyncRecord&) const;
    // Removes older files that killed processes have left: incomplete ones, and documents that were never handed over.
    void forgetStrays(time_t before, const std::function<bool(int32_t id)>& hasReply) const;

    size_t sizeOfReply(int32_t id, int32_t sequence) const; // sequence 0: of an async request; else of a step

private:
    int64_t lastTask = 0;
};

} // namespace moxd
