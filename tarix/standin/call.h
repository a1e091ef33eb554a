// Every function of the stand-in's switch OS begins with these lines:
//
//     const Call call(__func__);
//     if (call.fails)
//         return call.code;
#pragma once

#include <mutex>

#include "tarix/standin/control.h"

namespace tarix {

// Locks the model until the function returns, and tells whether a test wants the function to fail.
class Call {
public:
    explicit Call(const char* function);

    bool fails = false;
    int code = 0;

private:
    std::lock_guard<std::recursive_mutex> lock;
};

} // namespace tarix
