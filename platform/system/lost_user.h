// A thread whose user ids could not be restored has rights that are not its own. It must not serve any further request.
#pragma once

namespace mox {

constexpr char userNotRestored[] = "Failed to restore the user id";

// Whether this has ever happened to an EffectiveUserGuard of the calling thread.
bool threadHasLostItsUser();

} // namespace mox
