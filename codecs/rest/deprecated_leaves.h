// REST leaves that a newer leaf of another type replaces. Both are accepted for a while, and stand for
// one property of the class: a request may carry the old leaf, the new one, or both with one value.
//
// A provider keeps a table of its pairs. Before it applies a Set it validates the request against the
// table, which then holds the resolved values. The table's owner sees to it that no other request
// validates against it before the values are used: Set requests of documents run one at a time.
#pragma once

#include <cstdint>
#include <span>

#include <mox/instance.h>

namespace mox {

struct MOX_DeprecatedLeaf;

// Resolves a pair's value; properties that the request lacks are NULL. 0, or why the value is refused:
// -1 the leaves disagree, -2 the deprecated leaf's value is none of its own, -3 nor is the other one's.
typedef int32_t MOX_LeafRule(MOX_DeprecatedLeaf&, const MOX_Property* deprecated, const MOX_Property* newLeaf,
                             const MOX_Property* base);

// Stands for "no value" in an enumeration's numbers.
constexpr int32_t noEnumValue = static_cast<int32_t>(0xDEADBEEF);

// The text of a number, NULL when it has none; or, with a text, its number in out, which stays as it is
// for an unknown text.
typedef const char* MOX_EnumConverter(int32_t value, const char* text, int32_t* out);

struct MOX_DeprecatedLeaf {
    const MOX_PropertyDesc* base; // the property of the class
    const MOX_PropertyDesc* deprecatedLeaf;
    const MOX_PropertyDesc* newLeaf;
    MOX_LeafRule* compare;
    MOX_EnumConverter* convert = nullptr; // for mox_cmp_int_2_enum

    // Of the last request that had one of the three.
    bool match = false; // both leaves, with one value
    bool bothPresent = false;
    int32_t valueInt = -1;
    int32_t newValue = 0;
    const char* valueString = nullptr; // the request's or the converter's
};

// A number of 0 or 1 that a boolean replaces.
MOX_LeafRule mox_cmp_uint_booleanv2;
// A number that the text of an enumeration replaces.
MOX_LeafRule mox_cmp_int_2_enum;

// A refusal says why, with code 0xff1002.
MOX_Result mox_property_validate_v2(const MOX_Session&, const MOX_Instance&, std::span<MOX_DeprecatedLeaf> table);

// The entry of a property of the class; NULL when the table has none.
MOX_DeprecatedLeaf* mox_get_deprecated_elem(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base);

// The resolved value. The property must be in the table.
int32_t mox_get_deprecated_valueint(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base);
const char* mox_get_deprecated_valuestring(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base);

// Whether to pass a leaf over, because the request has the pair's deprecated leaf as well and that one
// acts for both.
bool mox_get_deprecated_skip_once(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base,
                                  int32_t propertyIndex);

} // namespace mox
