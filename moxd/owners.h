// Whose a request is. Ids can be guessed, so they prove nothing.
#pragma once

#include <mox/async.h>

namespace moxd {

// Each of these records describes somebody: by user name, role and logical switch.

bool isAdministrator(const MOX_AsyncRecord&);

// The role counts too: a front end may send the requests of all its users under one name.
bool isSameSender(const MOX_AsyncRecord&, const MOX_AsyncRecord&);

// The status, reply, steps and abort of a request belong to its sender on his logical switch, and to the
// administrators of that switch.
bool belongsTo(const MOX_AsyncRecord& request, const MOX_AsyncRecord& asker);

} // namespace moxd
