// Enumerations that are too large for memory: their rows go one by one into a response file, which
// the front end collects with get_file_response. Providers write them through RowWriter
// (core/kit/provider.h); the functions behind it are declared in mox/request.h.
#pragma once

#include <ctime>
#include <string>

#include <mox/session.h>

namespace mox {

// While one exists, enumerations of this thread answer with a list of all their rows. A response file holds
// one enumeration: the next one would take its place.
class NotStreamed {
public:
    explicit NotStreamed(bool applies = true);
    ~NotStreamed();
    NotStreamed(const NotStreamed&) = delete;
    NotStreamed& operator=(const NotStreamed&) = delete;

private:
    const bool applies;
};

// Removes what an enumeration that failed has left in the thread's response file: the next request's reader
// would take it for an answer.
void dropResponse(const MOX_Session&);

// The local time, "2024-05-01T13:00:00+02:00"; empty when it cannot be written.
std::string mox_TimeToRFC3339(time_t);

} // namespace mox
