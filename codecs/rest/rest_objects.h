// What the XML and the JSON documents of REST clients have in common: how names are spelled, which
// resources a document holds, and which leaves a request may carry.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/objects/instance.h"

namespace mox {

// A name of a document as the metadata spells it.
struct KebabName {
    explicit KebabName(const char* name) : isValid(mox_getKebabCase(name, text) == 0) {}

    char text[106];
    bool isValid; // not when a client that writes camel case put a dash
};

// The comma-separated list of the resources that a document holds.
class ResourceNames {
public:
    ResourceNames() = default;
    explicit ResourceNames(std::string_view list);

    size_t size() const { return names.size(); }
    // Whether the resource's name begins with one of them.
    bool cover(std::string_view restName) const;

private:
    std::vector<std::string> names;
};

// Whether the document said that it holds that resource. Refuses another, unless those are to be skipped.
bool checkAnnounced(const ResourceNames&, const char* name, bool skipsUnknown);

// Refuses a document that holds none.
void requireObjects(bool holdsAny);

// The class behind a resource that REST requests may name, and that the document said it holds. Refuses
// any other, or gives NULL for it when unknown resources are to be skipped.
const ClassIndex* findResource(const ResourceNames&, const char* name, bool skipsUnknown);

InstancePtr newRestObject(MOX_Session*, const uint8_t* targetWwn, const ClassIndex&, int32_t restOperation);

// The leaf of that name in the document. Refuses one that the request may not carry. NULL for a leaf to
// pass over: an unknown one when those are to be skipped, and one whose type exists in replies only.
const MOX_PropertyDesc* findLeaf(const ClassIndex&, const char* name, int32_t opcode, bool skipsUnknown);

// Whether a leaf holds items, as arrays and value maps do, instead of one value.
bool holdsItems(const MOX_PropertyDesc& leaf);

// Whether such a leaf becomes a property when it has no items. Else it counts as left out. A Delete is
// refused: without its list it would remove the whole object in place of some items.
bool countsWhenEmpty(int32_t opcode);

} // namespace mox
