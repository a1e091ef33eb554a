// Objects that each thread has one of.
#pragma once

#include <utility>

namespace tarix {

// The thread's own object of this type, made on first use and destroyed with the thread. What is asked for after that
// gets a new one: functions that run at the end of the process may still call the switch OS.
template <class Data>
Data& ofThread()
{
    thread_local Data* own = nullptr;
    struct End {
        ~End() { delete std::exchange(own, nullptr); }
    };
    thread_local const End end;
    if (!own)
        own = new Data;
    return *own;
}

} // namespace tarix
