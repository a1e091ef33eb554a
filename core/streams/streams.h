// Enumerations that are too large for memory: their rows go one by one into a response file, which
// the front end collects with get_file_response. Providers write them through RowWriter
// (core/kit/provider.h); the functions behind it are declared in mox/request.h.
#pragma once

#include <ctime>
#include <functional>
#include <string>

#include <mox/class.h>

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

// While one exists, a session in collect mode keeps the rows of all enumerations of this thread. Without one,
// each begins the session's list anew.
class CollectedTogether {
public:
    explicit CollectedTogether(MOX_Session&);
    ~CollectedTogether();
    CollectedTogether(const CollectedTogether&) = delete;
    CollectedTogether& operator=(const CollectedTogether&) = delete;
};

// Calls a class's enumeration, whose answer is then in one place only. Rows that it writes although there is no
// stream become the list. After a failure, or with an error in the list, no response file is left.
MOX_Result runEnumeration(MOX_Session&, MOX_InstanceList* out, const std::function<MOX_Result()>& slot);

// Removes what an enumeration that failed has left in the thread's response file: the next request's reader
// would take it for an answer.
void dropResponse(const MOX_Session&) noexcept;

// The local time, "2024-05-01T13:00:00+02:00"; empty when it cannot be written.
std::string mox_TimeToRFC3339(time_t);

} // namespace mox
