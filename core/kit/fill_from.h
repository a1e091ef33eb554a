// Objects that show one source: a record or an answer of the switch OS, read before their properties are.
//
//   constexpr FillRule<Route> rules[] = {
//       {ROUTE_COST, showField<&Route::cost>},
//       {ROUTE_PORT, [](auto& get) { get.value(portText(get.from.port)); }},
//   };
//
//   return fillFrom(session, *instance, route, rules);
#pragma once

#include "core/kit/provider.h"

namespace mox {

template <typename Source>
struct GetFrom : PropertyGet {
    GetFrom(MOX_Session* session, MOX_Instance& instance, const Source& from)
        : PropertyGet(session, instance), from(from)
    {
    }

    // NULL leaves the property empty.
    void word(const char* text)
    {
        if (text)
            value(text);
    }

    void textUnlessEmpty(std::string_view text) { text.empty() ? unsupported() : value(text); }

    const Source& from;
};

template <typename Source>
using FillRule = PropertyRule<GetFrom<Source>>;

template <auto field>
constexpr auto showField = [](auto& get) { get.value(get.from.*field); };

// Fills the properties that the object has.
template <typename Source, typename Rules>
MOX_Result fillFrom(MOX_Session* session, MOX_Instance& instance, const Source& from, const Rules& rules)
{
    GetFrom<Source> get(session, instance, from);
    return getProperties(get, rules);
}

} // namespace mox
