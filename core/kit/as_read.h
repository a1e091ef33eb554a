// Values as they were read. Clients read an object, edit one value and send the whole object back. What a Get shows is
// then no order: it changes nothing, is no reason to refuse, and never wins over the value that was edited.
//
// An order may decide about other values of the same request: to disable a port for good also decides whether it is
// enabled. What is as read then gives way, and does so again when the request is sent a second time (repeated_set.h),
// though the object has changed by then.
#pragma once

#include <initializer_list>

#include "core/kit/provider.h"

namespace mox {

// Whether the request gives this property the value that a Get shows, beside others that are no keys. Sent alone, a
// value is always an order. Each question costs a Get of this property, so ask where a refusal or an effect depends on
// the answer.
bool isAsRead(const ObjectRequest&, const MOX_PropertyDesc&);

// A setting: the property that stands for it, or several, such as a number and its newer text. An order in one of them
// decides about the others.
struct Setting {
    using Properties = std::initializer_list<const MOX_PropertyDesc*>; // NULL stands for none
    // Which of two orders that contradict each other is carried out last, and so wins.
    enum Winner { LaterInRequest, ThisSetting, WhatDecides };

    constexpr Setting(std::convertible_to<const MOX_PropertyDesc*> auto... forms) : forms{forms...} {}
    constexpr Setting(Properties forms, Properties decidedBy, Winner winner = LaterInRequest,
                      bool isOrderAsRead = false)
        : winner(winner), isOrderAsRead(isOrderAsRead)
    {
        assert(forms.size() <= std::size(this->forms) && decidedBy.size() <= std::size(this->decidedBy));
        std::ranges::copy(forms, this->forms);
        std::ranges::copy(decidedBy, this->decidedBy);
    }

    const MOX_PropertyDesc* forms[12]{};    // from the oldest to the newest
    const MOX_PropertyDesc* decidedBy[6]{}; // these decide about the setting, but not the setting about them
    Winner winner = LaterInRequest;         // of an order for the setting and one that decides about it
    bool isOrderAsRead = false; // the value that a Get shows acts, too, unless an edited one decides about it
};

// Takes the values that are as read out of the request, until the end of the scope. Name all settings whose values,
// sent back, would be refused, act by themselves or undo others: each alone, or in braces if it has several properties.
//
//   PropertySet set(session, *instance);
//   const WithoutValuesAsRead edited(set, {&ZORVANT_FCOEMAP_FKA_ID,
//                                          {&ZORVANT_FCOEMAP_TIMEOUT_ID, &ZORVANT_FCOEMAP_FKATIMEOUT_ID}});
//   return setProperties(set, rules);
//
// What is taken out must still be what the object shows when the request ends, unless it gives way. So name what
// decides about it, apply a reset before, and store again what another value of the request makes the switch forget.
//
// In REST requests, an older property that was edited beside a newer one as read is taken out with an error: whoever
// sends such a document regularly would turn the setting to and fro. Not beside a reset, where every value counts.
class WithoutValuesAsRead {
public:
    WithoutValuesAsRead(const ObjectRequest&, std::span<const Setting>, bool isBesideReset = false);
    WithoutValuesAsRead(const ObjectRequest& request, std::initializer_list<Setting> settings)
        : WithoutValuesAsRead(request, std::span(settings.begin(), settings.size()))
    {
    }
    ~WithoutValuesAsRead();
    WithoutValuesAsRead(const WithoutValuesAsRead&) = delete;
    WithoutValuesAsRead& operator=(const WithoutValuesAsRead&) = delete;

private:
    MOX_Instance& instance;
    std::vector<std::unique_ptr<HeldProperty>> takenOut; // in their order; each still knows its place
};

// Those of the properties, which the request has, that are as read.
std::vector<const MOX_PropertyDesc*> propertiesAsRead(const ObjectRequest&, std::span<const MOX_PropertyDesc* const>);

// What a document shows of the value, one text an item. Empty texts of a list do not count, since requests in XML lose
// them. Texts and numbers are the same: a Get may give a property another type than the one that requests have.
std::vector<std::string> shownTexts(const MOX_Property&);

} // namespace mox
