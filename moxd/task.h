// A request that the daemon has promised to run.
#pragma once

#include <string>

#include <mox/async.h>

namespace moxd {

struct Task {
    MOX_AsyncRecord request{}; // as it was sent; for a step of a transaction with its sequence number
    std::string document;      // empty for opening, saving, committing and stopping a transaction
    int64_t number = 0;        // rises in order of arrival
};

} // namespace moxd
