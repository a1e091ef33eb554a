// Properties: their description in the class, and their values in an object.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

struct MOX_Instance;

// The type of a property's value. An array type is its element's type + 1.
enum mox_ptype : int32_t {
    mox_ptype_invalid = 0,
    mox_ptype_none = 1, // what an unknown type name is read as
    mox_ptype_boolean = 2,
    mox_ptype_uint8 = 3,
    mox_ptype_uint8_array = 4,
    mox_ptype_uint16 = 5,
    mox_ptype_uint16_array = 6,
    mox_ptype_uint32 = 7,
    mox_ptype_uint32_array = 8,
    mox_ptype_uint64 = 9,
    mox_ptype_uint64_array = 10,
    mox_ptype_sint8 = 11,
    mox_ptype_sint8_array = 12,
    mox_ptype_sint16 = 13,
    mox_ptype_sint16_array = 14,
    mox_ptype_sint32 = 15,
    mox_ptype_sint32_array = 16,
    mox_ptype_sint64 = 17,
    mox_ptype_sint64_array = 18,
    mox_ptype_real32 = 19,
    mox_ptype_string = 20,
    mox_ptype_string_array = 21,
    mox_ptype_datetime = 22,
    mox_ptype_valuemap = 23,
    mox_ptype_valuemap_array = 24,
    mox_ptype_boolean_v2 = 25, // a boolean that plain XML shows as "true" or "false", not as 1 or 0
    mox_ptype_object_array = 26,
    mox_ptype_nested_list = 27,
};

enum MOX_Encoding : int32_t {
    MOX_NO_ENCODING = 0,
    MOX_UNKNOWN_ENCODING = 1,
    MOX_BASE64_ENCODING = 2,
};

enum MOX_Access : int32_t {
    MOX_READ = 0,
    MOX_WRITE = 1, // input only: passwords, actions, force flags
    MOX_READ_WRITE = 2,
};

// Bits of a property's platform mask.
enum MOX_PlatformMask : int32_t {
    MOX_HIDDEN_IN_AG = 1, // does not exist in Access Gateway mode
    MOX_ONLY_IN_AG = 2,   // exists only in Access Gateway mode
};

// The description of a property. Names end with a NUL: they have at most 106 characters.
struct MOX_PropertyDesc {
    int32_t index; // position in the class, also in its constants (CONFIGURELOGIN_MAXLOGINS)
    mox_ptype type;
    char name[108]; // compared without regard to case
    int32_t isKey;
    MOX_Encoding encoding; // of the value in documents; objects hold it decoded
    int32_t isRest;        // 1: REST clients can see it, under restName
    char restName[108];    // in kebab case
    MOX_Access access;
    int32_t platformMask;   // MOX_PlatformMask bits
    char restItemName[107]; // of one item, for a list; else equal to restName
    uint8_t secret;         // 1 for passwords and keys: no reply and no debugging output shows the value
    int32_t querySupported; // 1 for a leaf by which a REST query can filter
};

// A pair of two texts. The type is the mox_ptype of what the value text means; 0 when that is not known.
struct MOX_ValueMapEntry {
    char* mapId;
    char* value;
    int32_t type;
};

// Numbers of 1, 2, 4 or 8 bytes each, depending on the type of the property.
struct MOX_NumberArray {
    void* items;
    int32_t count;
};

struct MOX_StringArray {
    char** items;
    int32_t count;
};

// An array of pairs. In a nested list, each row of rowWidth pairs is one item.
struct MOX_ValueMapArray {
    MOX_ValueMapEntry* items;
    int32_t count;
    int32_t rowWidth;
};

// A NULL-terminated array of instances.
struct MOX_InstanceArray {
    MOX_Instance** items;
    int32_t count;
};

// The value of a property. Only the member that belongs to its type may be read or written.
// Texts, arrays and their elements come from malloc.
union MOX_Value {
    MOX_ValueMapEntry valueMap; // the largest comes first, so that MOX_Value{} clears them all
    int32_t boolean;            // also boolean_v2
    uint8_t uint8;
    uint16_t uint16;
    uint32_t uint32;
    uint64_t uint64;
    int8_t sint8;
    int16_t sint16;
    int32_t sint32;
    int64_t sint64;
    float real32;
    uint32_t datetime; // seconds since 1970
    char* string;
    MOX_NumberArray numbers;
    MOX_StringArray strings;
    MOX_ValueMapArray valueMaps; // also nested_list
    MOX_InstanceArray objects;
};
static_assert(sizeof(MOX_ValueMapEntry) >= sizeof(MOX_ValueMapArray) && sizeof(MOX_ValueMapEntry) >= sizeof(uint64_t));

// A property of an object. MOX_Property{&descriptor} makes one with an empty value.
struct MOX_Property {
    const MOX_PropertyDesc* id; // objects of module classes have their own, in which the module may set another type
    MOX_Value value;
    int32_t unsupported; // 1 when the platform cannot supply the value; REST replies leave it out
    int32_t place;       // position within its object; the library sets it
};

} // extern "C"
#pragma GCC visibility pop
