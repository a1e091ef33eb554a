// The property types: how documents name them, how wide their values are.
#pragma once

#include <string_view>

#include <mox/property.h>

namespace mox {

enum class ValueKind : uint8_t { None, Integer, Boolean, Real, Text, Time, ValueMap, Objects, NestedList };

struct PropertyType {
    mox_ptype type;
    std::string_view wireName;       // the "type" attribute of XML documents
    std::string_view enumeratorName; // as debugging output has it; empty: not known there
    ValueKind kind;                  // of the value, or of an array's elements
    uint8_t size;                    // bytes of an integer, or of an array's elements
    bool isSigned;
    bool isArray; // a list of values: no object arrays, no nested lists
};

// Returns the type's row, or that of mox_ptype_invalid for an unknown code.
const PropertyType& propertyType(int32_t type);

// Finds the first type whose wire name begins with the text, in any case, or returns mox_ptype_none.
mox_ptype typeFromWireName(std::string_view text);

std::string_view encodingName(MOX_Encoding);

// The value of an integer property or of an array's element.
struct Integer {
    uint64_t bits; // sign-extended when the type is signed
    bool isSigned;
};

Integer readInteger(const PropertyType&, const void* value);
void writeInteger(const PropertyType&, void* value, uint64_t bits);

// The texts of an entry of a value map; empty for NULL.
inline std::string_view idOfEntry(const MOX_ValueMapEntry& entry)
{
    return entry.mapId ? entry.mapId : "";
}

inline std::string_view textOfEntry(const MOX_ValueMapEntry& entry)
{
    return entry.value ? entry.value : "";
}

} // namespace mox
