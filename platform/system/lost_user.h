// A thread whose user ids could not be restored has rights that are not its own, and serves no further request.
#pragma once

namespace mox {

constexpr char userNotRestored[] = "Failed to restore the user id";

// Whether an EffectiveUserGuard of the calling thread has ever failed so.
bool threadHasLostItsUser();

} // namespace mox
