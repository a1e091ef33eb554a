// Answers what REST front ends ask about a resource before they build a request for it.
#include <algorithm>
#include <cstring>
#include <iterator>
#include <span>
#include <string>
#include <vector>

#include <mox/request.h>

#include "core/objects/class_table.h"
#include "core/objects/types.h"
#include "platform/result.h"
#include "platform/text/beginnings.h"

namespace mox {
namespace {

enum Method : int32_t { GET = 0, PATCH = 1, POST = 2, DELETE = 3, HEAD = 5, PUT = 16 };

constexpr int32_t refused = -1;

template <typename Names>
bool isOneOf(std::string_view text, const Names& names)
{
    return std::any_of(std::begin(names), std::end(names), [&](auto name) { return sameText(text, name); });
}

// Resources whose objects belong to the switch and cannot be created or deleted.
constexpr std::string_view fixedResources[] = {"v3-trap", "v1-trap",        "access-control",
                                               "system",  "mib-capability", "trap-capability"};

bool serves(const MOX_ClassEntry& entry, int32_t method)
{
    const auto& operations = *entry.operations;
    const std::string_view name = entry.classId->restName;
    switch (method) {
    case GET:
    case HEAD:
        return operations.get || operations.enumerateInstances;
    case PATCH:
        return operations.set && !sameText(name, "f-port-list");
    case POST:
        return operations.create && !isOneOf(name, fixedResources);
    case DELETE:
        return operations.deleteInstance && !isOneOf(name, fixedResources);
    default:
        return true;
    }
}

// The part of a URI after the resource's name. It alternates between the names of leaves and their values; the last
// name may have no value.
class LeafPath {
public:
    LeafPath(const ClassIndex& resource, std::span<char* const> segments) : resource(resource), segments(segments) {}

    size_t size() const { return segments.size(); }
    size_t nameCount() const { return (segments.size() + 1) / 2; }

    const MOX_PropertyDesc* leaf(size_t place) const
    {
        const char* name = segments[2 * place];
        const auto* property = name ? resource.restProperty(name) : nullptr;
        return property ? property->id : nullptr;
    }
    // The leaf that the URI addresses, or NULL if the resource has no such leaf.
    const MOX_PropertyDesc* addressed() const { return segments.empty() ? nullptr : leaf(nameCount() - 1); }

private:
    const ClassIndex& resource;
    std::span<char* const> segments;
};

MOX_RestLeafInfo describe(const LeafPath& path)
{
    MOX_RestLeafInfo info{.type = -1, .isKey = -1, .access = -1, .keyTypes = {-1}, .nameCount = 0};
    if (const auto* leaf = path.addressed()) {
        info.type = leaf->type;
        info.isKey = leaf->isKey;
        info.access = leaf->access;
    }
    for (size_t i = 0; i < path.nameCount() && i < std::size(info.keyTypes); ++i, ++info.nameCount) {
        const auto* leaf = path.leaf(i);
        info.keyTypes[i] = leaf ? leaf->type : -1;
    }
    return info;
}

// Whether single members can be added to a leaf and removed from it, as with the lists of zoning objects.
bool isMemberList(std::string_view restName, const MOX_PropertyDesc& leaf, const LeafPath& path)
{
    const bool isZoning = beginsWith(restName, "zone") || beginsWith(restName, "cfg") || beginsWith(restName, "alias");
    return isZoning && propertyType(leaf.type).isArray && path.size() <= 3;
}

bool allows(const LeafPath& path, std::string_view restName, int32_t method)
{
    const auto* leaf = path.addressed();
    if (leaf && leaf->isKey)
        return true;
    if (!leaf || leaf->access == MOX_READ)
        return method == GET || method == HEAD;
    return (method != POST && method != DELETE) || isMemberList(restName, *leaf, path);
}

struct AllowList {
    std::string_view resource; // the resource's name, or its beginning
    std::string_view methods;
};

// Resources that do not have a class of their own.
constexpr AllowList otherResources[] = {
    {"zoning", "DELETE, GET, HEAD, POST, PATCH"},
    {"zorvant-zone", "DELETE, GET, HEAD, POST, PATCH"},
    {"fabric-lock", "GET, HEAD"},
    {"login", "HEAD, POST"},
    {"logout", "HEAD, POST"},
    {"modules-state", "GET, HEAD"},
    {"auth-token", "DELETE, GET, HEAD, POST"},
    {"zorvant-module-version", "GET, HEAD"},
    {"pelk-violation", "GET"},
};

int32_t listMethodsOfOther(std::string_view name, char* text, int32_t size)
{
    for (const auto& [resource, methods] : otherResources) {
        if (beginsWith(name, resource)) {
            copyText(text, size, methods);
            return 0;
        }
    }
    return -1;
}

// In the order of an Allow header. A method is left out for leaves with the unsuited access: reads for write-only
// leaves, changes for read-only ones.
struct ListedMethod {
    Method method;
    std::string_view text;
    MOX_Access unsuited;
};
constexpr ListedMethod listedMethods[] = {
    {DELETE, "DELETE", MOX_READ},
    {GET, "GET, HEAD", MOX_WRITE},
    {POST, "POST", MOX_READ},
    {PATCH, "PATCH", MOX_READ},
};

std::string methodsOf(std::span<const ClassIndex* const> resources, int32_t access)
{
    std::string list;
    for (const auto& listed : listedMethods) {
        const bool isServed = std::any_of(resources.begin(), resources.end(),
                                          [&](const auto* resource) { return serves(resource->entry, listed.method); });
        if (isServed && access != listed.unsuited)
            list.append(list.empty() ? "" : ", ").append(listed.text);
    }
    return list;
}

// Cuts the name after its first part, and returns that part. NULL when no "/" follows it.
char* firstPart(char* name)
{
    name += strspn(name, "/");
    char* end = strchr(name, '/');
    if (!end)
        return nullptr;
    *end = '\0';
    return name;
}

int32_t checkQuery(const ClassIndex& resource, char* name)
{
    if (const auto* property = resource.restProperty(name))
        return property->id->querySupported == 1 ? 0 : -1;
    const char* part = firstPart(name);
    if (!part)
        return -4;
    const auto* property = resource.restProperty(part);
    if (!property)
        return -3;
    return property->id->querySupported == 1 ? 0 : -2;
}

} // namespace
} // namespace mox

using namespace mox;

int32_t mox_validate_rest_method(MOX_Session*, const char* restName, char** segments, int32_t method,
                                 MOX_RestLeafInfo** leaf, int32_t classIndex, int32_t segmentCount)
{
    if (method == PUT)
        return refused;
    const auto* resource = restName ? classByRestName(restName) : nullptr;
    if (!resource || resource->entry.restExposed != 1)
        return 0;
    if (!resource->entry.operations || !serves(resource->entry, method))
        return refused;
    if (!segments || !leaf || !*leaf)
        return 0;
    std::span<char* const> behind;
    if (classIndex >= 0 && classIndex < segmentCount)
        behind = {segments + classIndex + 1, segments + segmentCount};
    const LeafPath path(*resource, behind);
    **leaf = describe(path);
    return allows(path, restName, method) ? 0 : refused;
}

int32_t MOX_GetSupportedMethods(MOX_Session*, const char resources[][51], int32_t count, char* text, int32_t size,
                                const char* leaf, int32_t arrayLeaf)
try {
    if (!resources || count < 1 || !text || size < 1)
        return -1;
    const auto nameAt = [&](int32_t i) { return std::string_view(resources[i], strnlen(resources[i], 51)); };
    std::vector<const ClassIndex*> found;
    for (int32_t i = 0; i < count; ++i) {
        const auto* resource = classByRestName(nameAt(i));
        if (resource && resource->entry.operations)
            found.push_back(resource);
        else if (i == 0)
            return listMethodsOfOther(nameAt(0), text, size);
    }
    int32_t access = -1;
    if (leaf && *leaf) {
        const auto* property = found[0]->restProperty(leaf);
        if (!property)
            return -1;
        if (arrayLeaf && !propertyType(property->id->type).isArray)
            return -2;
        access = property->id->access;
    }
    copyText(text, size, methodsOf(found, access));
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t mox_rest_validate_queryparam(MOX_Session*, const char* restName, const void*, MOX_RestQueryList* list)
{
    const auto* resource = restName && list ? classByRestName(restName) : nullptr;
    if (!resource)
        return -1;
    for (int32_t i = 0; i < list->count; ++i) {
        const int32_t result = list->items[i].name ? checkQuery(*resource, list->items[i].name) : -1;
        if (result != 0)
            return result;
    }
    return 0;
}
