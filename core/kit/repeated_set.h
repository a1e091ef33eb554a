// A client that gets no answer sends the same request again. By then the object shows what the first one did, so a
// value that gave way to another (as_read.h) may look like an order that undoes it. So it gives way again. This is
// remembered for the last Set of each object, until two minutes after that has ended. Everything else is judged by what
// the object shows, so that no change of somebody else is hidden.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include <mox/instance.h>

#include "platform/session.h"

namespace mox {

// Of the values about which an order of the same request decides, whether they gave way to it. By the property's index,
// and the place in its list if only this element is meant, or -1.
using GaveWay = std::map<std::pair<int32_t, int32_t>, bool>;

struct TakenSet;

// The Set that this thread runs, until the end of the scope.
class RunningSet {
public:
    RunningSet(MOX_Session*, MOX_Instance&);
    ~RunningSet();
    RunningSet(const RunningSet&) = delete;
    RunningSet& operator=(const RunningSet&) = delete;

    // Call this with the result of the class. An earlier order is undone only if all were carried out, and the object
    // does not show it now.
    void end(const MOX_Result&);

private:
    friend std::optional<bool> gaveWayBefore(const MOX_Instance&, const MOX_PropertyDesc&, int32_t);
    friend void noteWhetherGivesWay(const MOX_Instance&, const MOX_PropertyDesc&, bool, int32_t);
    friend void giveWayNextTime(const MOX_Instance&, const MOX_PropertyDesc&);

    // The Set of this object, or NULL: the Set of a plug-in's class may change others by direct calls.
    static RunningSet* of(const MOX_Instance&);

    MOX_Session* const session;
    MOX_Instance& instance;
    std::shared_ptr<TakenSet> taken;             // NULL when memory is short
    GaveWay before;                              // when the same request came last
    std::vector<const MOX_PropertyDesc*> undone; // the earlier of two orders that contradict each other
    RunningSet* const outer;
};

// For classes that compare values on their own. Whether a value gives way to another one of the request: if it does
// now, or did when the same request came before.
bool givesWay(const MOX_Instance&, const MOX_PropertyDesc&, bool doesNow, int32_t element = -1);

// Stands in the place of an element, and remembers that the whole property was refused.
constexpr int32_t refusal = -2;

// For as_read.cpp, and for classes that must also remember which values did not give way. gaveWayBefore returns nothing
// if this is no repeat, or if no order decided about the value. giveWayNextTime is for an order that another one of the
// same request undoes.
std::optional<bool> gaveWayBefore(const MOX_Instance&, const MOX_PropertyDesc&, int32_t element = -1);
void noteWhetherGivesWay(const MOX_Instance&, const MOX_PropertyDesc&, bool, int32_t element = -1);
void giveWayNextTime(const MOX_Instance&, const MOX_PropertyDesc&);

void forgetAllSets();

} // namespace mox
