// The daemon's memory in files, so that the next daemon knows what this one has promised. Without memory its
// changes fail as they do on a full disk, and throw nothing.
#pragma once

#include <ctime>
#include <functional>
#include <string>
#include <vector>

#include "moxd/task.h"

namespace moxd {

class Store {
public:
    // Once a process: waits until an earlier daemon has put everything down. Says why there can be no files, or
    // else nothing. A full disk is no reason: it takes a daemon to clear it.
    static std::string open();

    // What an earlier daemon has left, in its order.
    std::vector<MOX_AsyncRecord> records() const;
    std::vector<Task> tasks();

    bool keep(const MOX_AsyncRecord&) const;
    bool keep(Task&);                                   // gives the task its number
    bool keepSender(const MOX_AsyncRecord& step) const; // decides who may read its reply
    void forgetSender(int32_t id, int32_t sequence) const;
    void forget(const Task&) const;
    // Takes the document out of the task's file, so that it cannot be run from there. Needs no room on the disk.
    bool spend(const Task&) const;
    // The same for the file in which a client has handed it over. The empty file keeps the id taken.
    void emptyDocument(int32_t id) const;
    // The record, and the documents of its request.
    void forget(const MOX_AsyncRecord&) const;
    // What killed processes have left before that time: files half written, documents never handed over.
    void forgetStrays(time_t before, const std::function<bool(int32_t id)>& hasReply) const;

    size_t sizeOfReply(int32_t id, int32_t sequence) const; // sequence 0: of an async request; else with its record

private:
    int64_t lastTask = 0;
};

} // namespace moxd
