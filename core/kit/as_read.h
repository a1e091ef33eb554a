// Values as they were read. Clients read an object, edit one value and send the whole object back. What a Get shows is
// then no order: it changes nothing, is no reason to refuse, and never wins over the value that was edited. A request
// that is sent again is taken as before (repeated_set.h).
#pragma once

#include <initializer_list>

#include "core/kit/provider.h"

namespace mox {

// Whether the request gives this property the value that a Get shows, beside others that are no keys. Sent alone, a
// value is always an order. Each question costs a Get of this property, so ask where a refusal or an effect depends on
// the answer.
bool isAsRead(const ObjectRequest&, const MOX_PropertyDesc&);

// Takes those of the properties that are as read out of the request, until the end of the scope. List all that stand
// for one setting: then the edited one counts, whatever their order. What is taken out must still be what the object
// shows when the request ends. So apply a reset before, and store again what another value of the request makes the
// switch forget.
//
//   PropertySet set(session, *instance);
//   const WithoutValuesAsRead edited(set, {&ZORVANT_BLADE_POWEREDON_ID, &ZORVANT_BLADE_SLOTON_ID});
//   return setProperties(set, rules);
class WithoutValuesAsRead {
public:
    WithoutValuesAsRead(const ObjectRequest&, std::span<const MOX_PropertyDesc* const>);
    WithoutValuesAsRead(const ObjectRequest& request, std::initializer_list<const MOX_PropertyDesc*> properties)
        : WithoutValuesAsRead(request, std::span(properties.begin(), properties.size()))
    {
    }
    ~WithoutValuesAsRead();
    WithoutValuesAsRead(const WithoutValuesAsRead&) = delete;
    WithoutValuesAsRead& operator=(const WithoutValuesAsRead&) = delete;

private:
    MOX_Instance& instance;
    std::vector<std::unique_ptr<HeldProperty>> takenOut; // in their order; each still knows its place
};

} // namespace mox
