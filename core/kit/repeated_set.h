// A client that gets no answer sends the same request again. How a Set takes its values may depend on what the object
// shows (as_read.h), and the first request has changed that. So for ten minutes the same request for the same object is
// taken as before, and has the same effect.
//
// What is sent again is judged by what the object shows now if another request has changed the object in between, if it
// could not be read, or if all that was asked about was as read: then the request did not change it, but somebody else
// may have. A request with errors may have done a part, so it is taken as before, too.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include <mox/instance.h>

#include "platform/session.h"

namespace mox {

struct TakenRequest;

// Notes how the Set that this thread runs takes its values, until the end of the scope.
class RunningSet {
public:
    RunningSet(const MOX_Session&, const MOX_Instance&);
    ~RunningSet();
    RunningSet(const RunningSet&) = delete;
    RunningSet& operator=(const RunningSet&) = delete;

private:
    friend std::vector<int32_t> asBefore(const std::vector<int32_t>&, const std::vector<int32_t>&, bool);
    const std::shared_ptr<TakenRequest> request;
    std::vector<std::vector<int32_t>> asked; // so far
    RunningSet* const outer;
};

// What the Set has found out about these properties, named by their index, from what the object shows: the given
// answer, or the one that the same request got before. It must tell nothing of a value, since it is kept. Say so if it
// means that all of them are as read.
std::vector<int32_t> asBefore(const std::vector<int32_t>& properties, const std::vector<int32_t>& answer,
                              bool areAllAsRead = false);

// The same for a yes or no.
bool asBefore(const MOX_PropertyDesc&, bool answer);

// Another change of the object begins.
void forgetSetsOf(const MOX_Instance&);
void forgetAllSets();

} // namespace mox
