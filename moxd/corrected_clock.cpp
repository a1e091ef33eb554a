// The age of requests after a correction of the clock.
#include <cstdlib>

#include "moxd/requests.h"

namespace moxd {

void Requests::followClock(time_t now, SteadyClock::time_point steadyNow) noexcept
{
    constexpr time_t smallestCorrection = 60; // no request is forgotten so soon
    const std::lock_guard lock(mutex);
    const time_t passed = std::chrono::ceil<std::chrono::seconds>(steadyNow - lastSteadyTime).count();
    const time_t correction = now - lastTime - passed;
    lastTime = now;
    lastSteadyTime = steadyNow;
    if (std::abs(correction) < smallestCorrection)
        return;
    const auto correct = [&](uint32_t& moment) {
        const time_t age = now - static_cast<time_t>(moment);
        if (age < 0 || age > passed) // else it was noted after the correction
            moment += static_cast<uint32_t>(correction);
    };
    for (auto& [id, record] : records) {
        correct(record.changedAt);
        correct(record.startedAt);
        store.keep(record);
    }
}

} // namespace moxd
