// What the values of request documents become in a property.
#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "core/objects/instance.h"
#include "core/objects/types.h"

namespace mox {

// Collects the value of a property. An array takes up to that many items, any other type one.
class ValueBuilder {
public:
    explicit ValueBuilder(mox_ptype, size_t items = 1);

    void addInteger(uint64_t bits); // also truth values and times
    void addReal(float);
    void addText(std::string_view);
    // An entry of a value map. The type is what the text stands for, 0 when the document does not say.
    void addEntry(const char* mapId, std::string_view text, int32_t type);

    MOX_Value release() { return owner.release(); }

private:
    const PropertyType& type;
    ValueOwner owner;
};

// Adds what a text says in the property's type; NULL is a 0 or an empty text. Numbers end where their
// digits end, and keep as many low bits as the type has. The map id is for value maps.
void addText(ValueBuilder&, const MOX_PropertyDesc&, const char* text, const char* mapId = nullptr);

// What a Base64 text stands for: perhaps a password, so it is wiped after use.
struct DecodedText {
    DecodedText() = default;
    DecodedText(const DecodedText&) = delete;
    DecodedText& operator=(const DecodedText&) = delete;
    ~DecodedText() { explicit_bzero(text.data(), text.size()); }

    std::string text;
};

// The text that a document's text stands for: properties may be encoded in Base64. What is no Base64
// reads as an empty text, but a change that would store such a text is refused.
const char* decoded(const MOX_PropertyDesc&, const char* text, int32_t opcode, DecodedText& buffer);

// REST clients get an error for a value that cannot be stored as it is. Reads are checked in their
// keys only, enumerations not at all.
bool isChecked(const MOX_PropertyDesc&, int32_t opcode);
bool mox_rest_prop_validation(const PropertyType&, const char* text); // of an array: one of its items
// Signed types also take the unsigned form of their negative numbers.
bool fits(const PropertyType&, int64_t number);

} // namespace mox
