// A client that gets no answer sends the same request again. How a Set takes its values may depend on what the object
// shows (as_read.h), and the first request has changed that. So for ten minutes the same request for the same object is
// taken as before, and has the same effect.
//
// What is sent again is judged by what the object shows now if the object was changed in between, if there were errors,
// or if all that was asked about was as read: then the request did not change it, but somebody else may have.
#pragma once

#include <cstdint>
#include <functional>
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

    void succeed() { hasSucceeded = true; }

private:
    friend std::vector<int32_t> asBefore(const std::vector<int32_t>&, const std::function<std::vector<int32_t>()>&);
    const std::shared_ptr<TakenRequest> request;
    std::vector<std::vector<int32_t>> asked; // so far
    RunningSet* const outer;
    bool hasSucceeded = false;
};

// Decides something about these properties, named by their index, that depends on what the object shows: as the same
// request was taken before, or else by asking. The answer is a list of numbers, too. It must tell nothing of a value,
// since it is kept.
std::vector<int32_t> asBefore(const std::vector<int32_t>& properties, const std::function<std::vector<int32_t>()>& ask);

// The same for a yes or no.
bool asBefore(const MOX_PropertyDesc&, const std::function<bool()>& ask);

// Another change of the object begins.
void forgetSetsOf(const MOX_Instance&);
void forgetAllSets();

} // namespace mox
