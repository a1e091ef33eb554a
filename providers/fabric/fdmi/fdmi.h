// Shared code of the two classes that show what host bus adapters have registered (FDMI). The platform writes it to a
// file, with a block of attributes for each adapter or port. Each class says how its blocks begin, and has a table that
// maps attributes to properties.
#pragma once

#include <variant>

#include "core/kit/provider.h"
#include "platform/big_endian.h"
#include "tarix/fdmi.h"

namespace mox {

// Calls `use` with the type and value of each attribute. Returns false at the first one that does not lie within the
// record.
template <typename Use>
bool forEachAttribute(RecordReader& record, uint32_t count, Use&& use)
{
    constexpr size_t headerSize = 4;
    for (; count > 0; --count) {
        const uint16_t type = record.u16();
        const size_t length = record.u16();
        if (length < headerSize || length - headerSize > record.left())
            return false;
        use(type, record.bytes(length - headerSize));
    }
    return record.ok();
}

// The contents of a block, indexed by property. std::monostate stands for a property without a value.
using FdmiValue = std::variant<std::monostate, std::string, uint32_t, std::vector<MapEntry>>;
using FdmiValues = std::vector<FdmiValue>;

struct FdmiAttribute {
    uint16_t type;
    std::string_view bytes;
    const FdmiValues& earlier; // values from the attributes before this one

    std::optional<uint32_t> word() const; // no value when the attribute is too short
};

// How to decode an attribute for one property. An attribute can have several rules.
struct AttributeRule {
    uint16_t type;
    int32_t index;
    FdmiValue (*decode)(const FdmiAttribute&);
};

FdmiValue asText(const FdmiAttribute&);
FdmiValue asNumber(const FdmiAttribute&);
FdmiValue asWwn(const FdmiAttribute&);
FdmiValue numberOrNone(uint32_t); // all bits set mean that there is no value

// Describes the number in an attribute as a text.
template <auto describe>
FdmiValue asWords(const FdmiAttribute& attribute)
{
    const auto word = attribute.word();
    return word ? FdmiValue(std::string(describe(*word))) : FdmiValue();
}

struct FdmiClass {
    const char* name; // for the log
    FdmiKind kind;
    FdmiEntryType entryType;
    int (*getBlock)(const uint8_t* name, int mode, void* block, int* length, int* status);
    const MOX_PropertyDesc& key;
    const char* keyMissing;
    size_t propertyCount;
    uint32_t (*readHead)(RecordReader&, FdmiValues&); // reads what precedes the attributes, and returns their number
    std::span<const AttributeRule> rules;
    bool (*isConsistent)(const FdmiValues&) = nullptr;
};

MOX_Result getFdmiObject(const FdmiClass&, MOX_Session*, MOX_Instance*);
// Lists the objects of a class. The result holds the token of the dump from which they were read.
MOX_Result enumerateFdmiObjects(const FdmiClass&, MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                MOX_InstanceList* out);
MOX_Result validateFdmiToken(const MOX_Token*);

} // namespace mox
