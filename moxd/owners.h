// Who may use a request. Its id proves nothing, since ids can be guessed.
#pragma once

#include <mox/async.h>

namespace moxd {

// Each record describes a caller by user name, role and logical switch.

bool isAdministrator(const MOX_AsyncRecord&);

// Compares the roles too, since a front end may send the requests of all its users under one name.
bool isSameSender(const MOX_AsyncRecord&, const MOX_AsyncRecord&);

// Whether somebody may ask for the status and reply of a request or add steps to it. That is for its sender on the
// logical switch that they sent it from, and for the administrators of that switch.
bool belongsTo(const MOX_AsyncRecord& request, const MOX_AsyncRecord& asker);

// To abort the request of somebody else, they also need the rights that its reply needs.
bool mayAbort(const MOX_AsyncRecord& request, const MOX_AsyncRecord& asker);

} // namespace moxd
