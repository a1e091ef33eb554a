// Enumerations that are too large for memory. Their rows go one by one into a response file, which the front end
// collects with get_file_response. Providers write them through RowWriter (core/kit/provider.h); the functions behind
// it are declared in mox/request.h.
#pragma once

#include <functional>
#include <string>

#include <mox/class.h>
#include <mox/request.h>

namespace mox {

// While an object of this class exists, enumerations of this thread return a list of all their rows. A response file
// has room for only one enumeration: the next would replace it.
class NotStreamed {
public:
    explicit NotStreamed(bool applies = true);
    ~NotStreamed();
    NotStreamed(const NotStreamed&) = delete;
    NotStreamed& operator=(const NotStreamed&) = delete;

private:
    const bool applies;
};

// While an object of this class exists, a session in collect mode keeps the rows of all enumerations of this thread.
// Otherwise each enumeration starts with an empty list.
class CollectedTogether {
public:
    explicit CollectedTogether(MOX_Session&);
    ~CollectedTogether();
    CollectedTogether(const CollectedTogether&) = delete;
    CollectedTogether& operator=(const CollectedTogether&) = delete;
};

// Runs a class's enumeration and makes sure that its answer is either a list or a response file. Rows that the class
// writes without a stream are put into the list. After a failure, or with an error in the list, no response file
// remains.
MOX_Result runEnumeration(MOX_Session&, MOX_InstanceList* out, const std::function<MOX_Result()>& slot);

// Joins the files that the statistics daemon writes when a request asks several fabrics. Each of them has one JSON list
// and takes the place of the file before.
class JoinedDumps {
public:
    void take(); // after each fabric
    // Leaves one file with all objects, unless the lists from other fabrics have an error: that is the reply then.
    void handOver(const List& results) const;

private:
    std::string text; // without what follows the objects
    std::string end;
};

// Removes what a failed enumeration has left in the thread's response file, so that the next request does not take it
// for an answer.
void dropResponse(const MOX_Session&) noexcept;

} // namespace mox
