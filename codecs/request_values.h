// What the values of request documents become in a property.
#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "core/objects/instance.h"
#include "core/objects/types.h"
#include "platform/result.h"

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

    const MOX_Value& value() const { return owner.value; }
    MOX_Value release() { return owner.release(); }

private:
    const PropertyType& type;
    ValueOwner owner;
};

// Adds what a text says in the property's type; NULL is a 0 or an empty text. The map id is for value maps.
// Numbers end where their digits end, and keep as many low bits as the type has; false when that was not all
// that the text says.
bool addText(ValueBuilder&, const MOX_PropertyDesc&, const char* text, const char* mapId = nullptr);

// What a Base64 text stands for: perhaps a password, so it is wiped after use.
struct DecodedText {
    DecodedText() = default;
    DecodedText(const DecodedText&) = delete;
    DecodedText& operator=(const DecodedText&) = delete;
    ~DecodedText() { explicit_bzero(text.data(), text.size()); }

    std::string text;
};

// How closely the values of a document are looked at.
enum class Strictness : uint8_t {
    None,   // reads, and replies of other switches: they are taken as they come
    Values, // reads that depend on them: each has to suit its type
    Whole,  // changes: nothing that the document holds may be lost
};

// For a leaf of a REST request. Reads look at their keys only, enumerations at none.
Strictness strictnessFor(const MOX_PropertyDesc& leaf, int32_t opcode);

// Refuses the request unless its document is sound.
inline void requireInput(bool isSound)
{
    if (!isSound)
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
}

// A Delete whose list has lost its items would remove the whole object in place of them.
void requireItems(const MOX_PropertyDesc& list, const MOX_Value&, int32_t opcode);

// The text that a document's text stands for: properties may be encoded in Base64. What is no Base64
// reads as an empty text, but a change that would store such a text is refused.
const char* decoded(const MOX_PropertyDesc&, const char* text, Strictness, DecodedText& buffer);

bool mox_rest_prop_validation(const PropertyType&, const char* text); // of an array: one of its items
// Signed types also take the unsigned form of their negative numbers.
bool fits(const PropertyType&, int64_t number);

} // namespace mox
