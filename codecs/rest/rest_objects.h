// What the XML and the JSON documents of REST clients have in common: how names are spelled, which
// resources a document holds, and which leaves a request may carry.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/objects/instance.h"

namespace mox {

// Converts a name in a document to the spelling of the metadata.
struct KebabName {
    explicit KebabName(const char* name) : isValid(mox_getKebabCase(name, text) == 0) {}

    char text[106];
    bool isValid; // false when a client that writes camel case has used a dash
};

// The names that a document announces: a comma-separated list of the resources in it.
class ResourceNames {
public:
    ResourceNames() = default;
    explicit ResourceNames(std::string_view list);

    size_t size() const { return names.size(); }
    // Whether the resource's name begins with one of these names.
    bool cover(std::string_view restName) const;

private:
    std::vector<std::string> names;
};

// Whether the document has announced this resource. If not, the request is refused, unless unknown resources are
// skipped.
bool checkAnnounced(const ResourceNames&, const char* name, bool skipsUnknown);

// Refuses a document without objects.
void requireObjects(bool holdsAny);

// Finds the class of a resource that the document has announced and that REST requests may name. Others are refused, or
// give NULL if unknown resources are skipped.
const ClassIndex* findResource(const ResourceNames&, const char* name, bool skipsUnknown);

InstancePtr newRestObject(MOX_Session*, const uint8_t* targetWwn, const ClassIndex&, int32_t restOperation);

// Finds a leaf by its name in the document, and refuses one that the request may not have. Returns NULL for a leaf to
// be skipped: an unknown one, if those are skipped, or one whose type exists only in replies.
const MOX_PropertyDesc* findLeaf(const ClassIndex&, const char* name, int32_t opcode, bool skipsUnknown);

// Whether a leaf holds items, as arrays and value maps do, and not a single value.
bool holdsItems(const MOX_PropertyDesc& leaf);

// Whether such a leaf becomes a property even without items. If not, it counts as missing. A Delete is refused, since
// without its list it would remove the whole object instead of some items.
bool countsWhenEmpty(int32_t opcode);

} // namespace mox
