#include "codecs/rest/rest_objects.h"

#include "core/kit/provider.h"
#include "platform/log.h"
#include "platform/switch/features.h"

namespace mox {
namespace {

bool isReadOnlyIn(const MOX_PropertyDesc& leaf, int32_t opcode)
{
    const bool changes = opcode == MOX_OP_SET || opcode == MOX_OP_CREATE || opcode == MOX_OP_DELETE;
    return changes && leaf.access == MOX_READ && !leaf.isKey;
}

bool existsInRequests(const MOX_PropertyDesc& leaf)
{
    const auto kind = propertyType(leaf.type).kind;
    return kind != ValueKind::None && kind != ValueKind::Objects && kind != ValueKind::NestedList;
}

void skipOrRefuse(const KebabName& resource, bool skipsUnknown)
{
    MOX_LOG(Failure, "Not supported in REST: class:%s", resource.text);
    if (!skipsUnknown)
        fail(MOX_UNKNOWN_RESOURCE, "Requested resource is not supported");
}

} // namespace

ResourceNames::ResourceNames(std::string_view list)
{
    while (!list.empty()) {
        const auto name = list.substr(0, list.find(','));
        if (!name.empty())
            names.emplace_back(KebabName(std::string(name).c_str()).text);
        list.remove_prefix(std::min(name.size() + 1, list.size()));
    }
}

bool ResourceNames::cover(std::string_view restName) const
{
    for (const auto& name : names) {
        if (sameText(restName.substr(0, name.size()), name))
            return true;
    }
    return false;
}

bool checkAnnounced(const ResourceNames& announced, const char* documentName, bool skipsUnknown)
{
    const KebabName name(documentName);
    if (announced.cover(name.text))
        return true;
    skipOrRefuse(name, skipsUnknown);
    return false;
}

void requireObjects(bool holdsAny)
{
    if (holdsAny)
        return;
    MOX_LOG(Failure, "No valid rest object found");
    fail(MOX_NO_REST_OBJECTS, "Invalid input data");
}

const ClassIndex* findResource(const ResourceNames& announced, const char* documentName, bool skipsUnknown)
{
    const KebabName name(documentName);
    const auto* found = announced.cover(name.text) ? classByRestName(name.text) : nullptr;
    if (found && found->entry.restExposed == 1)
        return found;
    skipOrRefuse(name, skipsUnknown);
    return nullptr;
}

InstancePtr newRestObject(MOX_Session* session, const uint8_t* targetWwn, const ClassIndex& resource,
                          int32_t restOperation)
{
    auto instance = newObject(session, targetWwn, *resource.entry.classId);
    instance->restOperation = restOperation;
    return instance;
}

const MOX_PropertyDesc* findLeaf(const ClassIndex& resource, const char* documentName, int32_t opcode,
                                 bool skipsUnknown)
{
    const KebabName name(documentName);
    if (!name.isValid)
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    const auto* property = resource.restProperty(name.text);
    if (!property && skipsUnknown)
        return nullptr;
    if (!property || property->id->isRest != 1) {
        MOX_LOG(Failure, "Not supported in REST: leaf:%s", name.text);
        fail(MOX_UNKNOWN_LEAF, "Invalid resource attribute in the request");
    }
    const auto& leaf = *property->id;
    if (isReadOnlyIn(leaf, opcode))
        fail(MOX_READ_ONLY_LEAF, "Invalid read-only attribute specified in request");
    if (!mox_rest_is_platform_supported(leaf.platformMask))
        fail(MOX_LEAF_OF_OTHER_PLATFORM, "Resource not supported on this platform");
    return existsInRequests(leaf) ? &leaf : nullptr;
}

bool holdsItems(const MOX_PropertyDesc& leaf)
{
    const auto& type = propertyType(leaf.type);
    return type.isArray || type.kind == ValueKind::ValueMap;
}

bool countsWhenEmpty(int32_t opcode)
{
    if (opcode == MOX_OP_DELETE)
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    return opcode == MOX_OP_GET;
}

} // namespace mox
