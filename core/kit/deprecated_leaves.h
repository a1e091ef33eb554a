// REST leaves that are being replaced by a newer leaf of another type. Both stand for the same property of the class: a
// request may have the old leaf, the new one, or both with the same value.
//
// A provider keeps a table of its pairs. Before it applies a Set, it validates the request, and this stores the
// resolved values in the table. No other request may use the table until the values have been read. Set requests of
// documents run one at a time; for other calls the provider must see to it.
#pragma once

#include <cstdint>
#include <span>

#include <mox/instance.h>

namespace mox {

struct MOX_DeprecatedLeaf;

// Resolves the value of a pair. Properties that the request does not have are NULL. Returns 0, or why the request is
// refused: -1 the two leaves differ, -2 the deprecated leaf has an invalid value, -3 another one has.
typedef int32_t MOX_LeafRule(MOX_DeprecatedLeaf&, const MOX_Property* deprecated, const MOX_Property* newLeaf,
                             const MOX_Property* base);

// Means "no value" among the numbers of an enumeration.
constexpr int32_t noEnumValue = static_cast<int32_t>(0xDEADBEEF);

// Converts between the numbers and the texts of an enumeration. With a text, stores its number in out, or leaves out
// unchanged if the text is unknown. Without one, returns the text of the value, or NULL if it has none.
typedef const char* MOX_EnumConverter(int32_t value, const char* text, int32_t* out);

struct MOX_DeprecatedLeaf {
    const MOX_PropertyDesc* base; // the property of the class
    const MOX_PropertyDesc* deprecatedLeaf;
    const MOX_PropertyDesc* newLeaf;
    MOX_LeafRule* compare;
    MOX_EnumConverter* convert = nullptr; // for mox_cmp_int_2_enum

    // Results for the last request that had at least one of the three properties.
    bool match = false; // both leaves are there and have the same value
    bool bothPresent = false;
    int32_t valueInt = -1;
    int32_t newValue = 0;
    const char* valueString = nullptr; // belongs to the request or to the converter
};

// For a number, 0 or 1, that is replaced by a boolean.
MOX_LeafRule mox_cmp_uint_booleanv2;
// For a number that is replaced by the text of an enumeration.
MOX_LeafRule mox_cmp_int_2_enum;

// Resolves all pairs of the table. If a value is refused, the failure's text says why.
MOX_Result mox_property_validate_v2(const MOX_Session&, const MOX_Instance&, std::span<MOX_DeprecatedLeaf> table);

// Finds the entry for a property of the class, or returns NULL.
MOX_DeprecatedLeaf* mox_get_deprecated_elem(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base);

// These return the resolved value of a property, which must be in the table.
int32_t mox_get_deprecated_valueint(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base);
const char* mox_get_deprecated_valuestring(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base);

// Whether to skip a leaf because the request also has the pair's deprecated leaf, which already acts for both.
bool mox_get_deprecated_skip_once(std::span<MOX_DeprecatedLeaf> table, const MOX_PropertyDesc& base,
                                  int32_t propertyIndex);

} // namespace mox
