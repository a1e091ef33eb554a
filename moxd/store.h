// The daemon's memory in files, so that the next daemon knows what this one has promised.
#pragma once

#include <vector>

#include "moxd/task.h"

namespace moxd {

class Store {
public:
    // Once a process: waits until an earlier daemon has put everything down. False when there can be
    // no files.
    static bool open();

    // What an earlier daemon has left, in its order.
    std::vector<MOX_AsyncRecord> records() const;
    std::vector<Task> tasks();

    bool keep(const MOX_AsyncRecord&) const;
    bool keep(Task&); // gives the task its number
    void forget(const Task&) const;
    // The record, and the documents of its request.
    void forget(const MOX_AsyncRecord&) const;

private:
    int64_t lastTask = 0;
};

} // namespace moxd
