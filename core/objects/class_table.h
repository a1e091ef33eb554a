// The live class table, with an index of the names of each class's properties.
#pragma once

#include <cstdint>
#include <string_view>
#include <unordered_map>

#include <mox/class.h>

namespace mox {

// Property and class names compare without regard to case; only their first characters count.
constexpr size_t propertyNameLength = 106;
constexpr size_t classNameLength = 41;

bool sameText(std::string_view, std::string_view);

struct NameHash {
    size_t operator()(std::string_view) const;
};
struct SameName {
    bool operator()(std::string_view a, std::string_view b) const { return sameText(a, b); }
};
// Maps names to positions. The map does not own the names.
using NameMap = std::unordered_map<std::string_view, int32_t, NameHash, SameName>;

inline std::string_view propertyKey(const char* name)
{
    return std::string_view(name ? name : "").substr(0, propertyNameLength);
}

// What is looked up in a class again and again.
struct ClassIndex {
    explicit ClassIndex(const MOX_ClassEntry&);

    const MOX_ClassEntry& entry;
    const int32_t size; // number of properties; 0 for a module class without a table
    NameMap byName;     // property name -> position in the property table
    NameMap byRestName; // REST name -> position in the property table

    bool isOfModule() const { return entry.classId->index >= 0; }
    const MOX_Property* property(std::string_view name) const;
    const MOX_Property* restProperty(std::string_view restName) const;
};

// These return NULL when the live table has no such class.
const ClassIndex* classByName(std::string_view name);
const ClassIndex* classByRestName(std::string_view restName);

// Builds the live table from the built-in classes and those of the plug-in modules. Call this once in a process.
void buildClassTable();

} // namespace mox
