// What the daemon has promised to run.
#pragma once

#include <string>

#include <mox/async.h>

namespace moxd {

struct Task {
    MOX_AsyncRecord request{}; // as it was sent; a transaction's step has its sequence
    std::string document;      // none for opening, saving, committing and stopping a transaction
    int64_t number = 0;        // in the order in which tasks came
};

} // namespace moxd
