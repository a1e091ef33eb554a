// Converts the values of request documents to those of properties.
#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "core/objects/instance.h"
#include "core/objects/types.h"
#include "platform/result.h"

namespace mox {

// Builds the value of a property. An array takes up to this many items, any other type one.
class ValueBuilder {
public:
    explicit ValueBuilder(mox_ptype, size_t items = 1);

    void addInteger(uint64_t bits); // also for booleans and times
    void addReal(float);
    void addText(std::string_view);
    // Adds an entry of a value map. The type is that of the value which the text stands for, or 0 if the document does
    // not say.
    void addEntry(const char* mapId, std::string_view text, int32_t type);

    const MOX_Value& value() const { return owner.value; }
    MOX_Value release() { return owner.release(); }

private:
    const PropertyType& type;
    ValueOwner owner;
};

// Adds the value of a text in the property's type. NULL means 0 or an empty text. The map id is for value maps. A
// number ends with its digits, and its low bits are kept if it is too large; the result is false when the text held
// more than was kept.
bool addText(ValueBuilder&, const MOX_PropertyDesc&, const char* text, const char* mapId = nullptr);

// A text decoded from Base64. It may be a password, so it is wiped after use.
struct DecodedText {
    DecodedText() = default;
    DecodedText(const DecodedText&) = delete;
    DecodedText& operator=(const DecodedText&) = delete;
    ~DecodedText() { explicit_bzero(text.data(), text.size()); }

    std::string text;
};

// How strictly the values of a document are checked.
enum class Strictness : uint8_t {
    None,   // reads, and replies of other switches: not at all
    Values, // reads that depend on the values: each must suit its type
    Whole,  // changes: also, nothing in the document may be lost
};

// How strictly a leaf of a REST request is checked. A Get checks only keys, and enumerations check nothing.
Strictness strictnessFor(const MOX_PropertyDesc& leaf, int32_t opcode);

// Refuses the request if its document is not sound.
inline void requireInput(bool isSound)
{
    if (!isSound)
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
}

// The operation by whose rules the values of a class are read. A class without a Set has no list that a Delete could
// take items from: its Delete may have an empty one, as a Get shows it, and is read like a Create.
int32_t readAs(const ClassIndex*, int32_t opcode);

// Refuses a Delete whose list has no items left: it would remove the whole object instead of some items.
void requireItems(const MOX_PropertyDesc& list, const MOX_Value&, int32_t opcode);

// Returns the text that a document's text stands for, since properties may be encoded in Base64. Text that is not valid
// Base64 reads as an empty text, but a change with such a text is refused.
const char* decoded(const MOX_PropertyDesc&, const char* text, Strictness, DecodedText& buffer);

bool mox_rest_prop_validation(const PropertyType&, const char* text); // for an array: checks one of its items
// Whether a number fits the type. Signed types also accept the unsigned form of their negative numbers.
bool fits(const PropertyType&, int64_t number);

} // namespace mox
