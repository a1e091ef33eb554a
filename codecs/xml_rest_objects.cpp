// Objects as REST clients write them: an element a resource, with an element a leaf.
#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/rest_objects.h"
#include "codecs/xml_objects.h"
#include "codecs/xml_reader.h"
#include "codecs/xml_values.h"

namespace mox {
namespace {

constexpr size_t resourceLimit = 10;
constexpr int32_t defaultRestOperation = 16;

// How many items a leaf has: map entries under any name, elements of an array under the leaf's own.
int32_t countItems(const MOX_PropertyDesc& leaf, xmlNode* item)
{
    const bool isMap = propertyType(leaf.type).kind == ValueKind::ValueMap;
    int32_t count = 0;
    for (; item; item = xmlNextElementSibling(item), ++count) {
        if (!isMap && strcmp(KebabName(nameOf(item)).text, leaf.restItemName) != 0)
            fail(MOX_INVALID_PARAMETER, "Invalid input data");
    }
    return count;
}

// Nothing for a leaf without items, which only a GetInstance request may name.
std::optional<MOX_Value> readValue(const MOX_PropertyDesc& leaf, xmlNode* element, int32_t opcode)
{
    if (!holdsItems(leaf))
        return xmlValue(leaf, element, XmlForm::Rest, opcode);
    auto* first = xmlFirstElementChild(element);
    const int32_t count = countItems(leaf, first);
    if (count == 0)
        return opcode == MOX_OP_GET ? std::optional(MOX_Value{}) : std::nullopt;
    if (propertyType(leaf.type).isArray)
        return xmlArray(leaf, first, count, XmlForm::Rest, opcode);
    if (count > 1 && isChecked(leaf, opcode))
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    return xmlValue(leaf, first, XmlForm::Rest, opcode);
}

void readLeaf(const ObjectContext& context, MOX_Instance& instance, const ClassIndex& resource, xmlNode* element,
              int32_t opcode)
{
    const auto* leaf = findLeaf(resource, nameOf(element), opcode, false);
    const auto value = leaf ? readValue(*leaf, element, opcode) : std::nullopt;
    if (value) {
        const MOX_Property property{leaf, *value, 0, 0};
        check(MOX_AddProperty(context.session, &instance, &property));
    }
}

} // namespace

MOX_ObjArray readRestObjects(const ObjectContext& context, xmlNode* root, int32_t opcode)
{
    if (numberAttribute(root, "objectCount") <= 0)
        return {};
    const int32_t restOperation = numberAttribute(root, "restOperation", defaultRestOperation);
    RequestObjects objects;
    ResourceNames announced;
    for (auto* group = findNamed(xmlFirstElementChild(root), "Class"); group;
         group = findNamed(xmlNextElementSibling(group), "Class")) {
        if (const char* names = attribute(group, "name"))
            announced = ResourceNames(names);
        if (announced.size() > resourceLimit)
            fail(MOX_INVALID_PARAMETER, "Invalid input data");
        for (auto* object = xmlFirstElementChild(group); object; object = xmlNextElementSibling(object)) {
            const auto& resource = *findResource(announced, nameOf(object), false);
            auto instance = newRestObject(context.session, context.targetWwn, resource, restOperation);
            for (auto* leaf = xmlFirstElementChild(object); leaf; leaf = xmlNextElementSibling(leaf))
                readLeaf(context, *instance, resource, leaf, opcode);
            objects.add(std::move(instance));
        }
    }
    if (objects.size() == 0)
        fail(NO_OBJECTS, "Invalid input data");
    return objects.release();
}

} // namespace mox
