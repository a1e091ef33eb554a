// Reads objects as REST clients write them: an element for each resource, with an element for each leaf.
#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/rest/rest_objects.h"
#include "codecs/xml/xml_objects.h"
#include "codecs/xml/xml_values.h"
#include "core/objects/rest_name.h"

namespace mox {
namespace {

constexpr size_t resourceLimit = 10;
constexpr int32_t defaultRestOperation = 16;

// Counts the items of a leaf. The entries of a map may have any name; the elements of an array must have the name that
// the leaf gives them.
int32_t countItems(const MOX_PropertyDesc& leaf, const XmlElement* item)
{
    const bool isMap = propertyType(leaf.type).kind == ValueKind::ValueMap;
    int32_t count = 0;
    for (; item; item = item->next, ++count) {
        if (!isMap && strcmp(KebabName(item->name).text, itemName(leaf)) != 0)
            fail(MOX_INVALID_PARAMETER, "Invalid input data");
    }
    return count;
}

// Reads the value of a leaf. Returns nothing for a leaf without items that counts as missing.
std::optional<MOX_Value> readValue(const MOX_PropertyDesc& leaf, const XmlElement& element, int32_t opcode)
{
    const auto strictness = strictnessFor(leaf, opcode);
    if (!holdsItems(leaf))
        return mox_makeprop(leaf, &element, XmlForm::Rest, strictness);
    if (strictness == Strictness::Whole) // a text that is not in an element of its own would be lost
        requireInput(!holdsOwnText(element));
    auto* first = element.firstChild;
    const int32_t count = countItems(leaf, first);
    if (count == 0)
        return countsWhenEmpty(opcode) ? std::optional(MOX_Value{}) : std::nullopt;
    const bool isArray = propertyType(leaf.type).isArray;
    requireInput(isArray || count == 1 || strictness == Strictness::None);
    ValueOwner owner(leaf.type);
    owner.value = isArray ? xmlArray(leaf, first, count, XmlForm::Rest, strictness)
                          : mox_makeprop(leaf, first, XmlForm::Rest, strictness);
    requireItems(leaf, owner.value, opcode);
    return owner.release();
}

void readLeaf(const ObjectContext& context, MOX_Instance& instance, const ClassIndex& resource,
              const XmlElement& element, int32_t opcode)
{
    const auto* leaf = findLeaf(resource, element.name, opcode, false);
    const auto value = leaf ? readValue(*leaf, element, readAs(&resource, opcode)) : std::nullopt;
    if (value) {
        const MOX_Property property{leaf, *value, 0, 0};
        check(MOX_AddProperty(context.session, &instance, &property));
    }
}

InstancePtr mox_ParseRestObj(const ObjectContext& context, const ClassIndex& resource, const XmlElement& element,
                             int32_t opcode, int32_t restOperation)
{
    if (isChange(context, opcode))
        requireInput(!holdsOwnText(element));
    auto instance = newRestObject(context.session, context.targetWwn, resource, restOperation);
    for (auto* leaf = element.firstChild; leaf; leaf = leaf->next)
        readLeaf(context, *instance, resource, *leaf, opcode);
    return instance;
}

} // namespace

MOX_ObjArray mox_ParseRestObjects(const ObjectContext& context, const XmlElement& root, int32_t opcode)
{
    if (root.number("objectCount") <= 0) {
        for (auto* group = findNamed(root.firstChild, "Class"); group; group = findNamed(group->next, "Class"))
            requireInput(!group->firstChild || !isChange(context, opcode));
        return {};
    }
    const int32_t restOperation = root.number("restOperation", defaultRestOperation);
    RequestObjects objects;
    ResourceNames announced;
    for (auto* group = findNamed(root.firstChild, "Class"); group; group = findNamed(group->next, "Class")) {
        if (const char* names = group->attribute("name"))
            announced = ResourceNames(names);
        if (announced.size() > resourceLimit)
            fail(MOX_INVALID_PARAMETER, "Invalid input data");
        // All resources are checked before any of their leaves is read.
        for (auto* object = group->firstChild; object; object = object->next)
            checkAnnounced(announced, object->name, false);
        requireObjects(group->firstChild || objects.size() > 0);
        for (auto* object = group->firstChild; object; object = object->next) {
            const auto& resource = *findResource(announced, object->name, false);
            objects.add(mox_ParseRestObj(context, resource, *object, opcode, restOperation));
        }
    }
    return objects.release();
}

} // namespace mox
