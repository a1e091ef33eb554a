#include "platform/system/settle.h"

#include <atomic>
#include <thread>

namespace mox {

static std::atomic<bool> pauses = true;

void letSettle(std::chrono::milliseconds time)
{
    if (pauses)
        std::this_thread::sleep_for(time);
}

void settleAtOnce()
{
    pauses = false;
}

} // namespace mox
