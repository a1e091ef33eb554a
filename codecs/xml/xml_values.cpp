#include "codecs/xml/xml_values.h"

#include <cstring>

#include "codecs/request_values.h"

namespace mox {
namespace {

const char* mapIdOf(const XmlElement& element, XmlForm form)
{
    const char* mapId = element.attribute("mapId");
    return mapId || form == XmlForm::Plain ? mapId : element.name;
}

const XmlElement* nextItem(const XmlElement& item, XmlForm form)
{
    return form == XmlForm::Plain ? findValue(item.next) : item.next;
}

int32_t countItems(const XmlElement* item, int32_t limit, XmlForm form)
{
    int32_t count = 0;
    for (; item && count < limit; item = nextItem(*item, form))
        ++count;
    return count;
}

} // namespace

const XmlElement* findValue(const XmlElement* element)
{
    while (element && strcmp(element->name, "Value") != 0)
        element = element->next;
    return element;
}

MOX_Value mox_makeprop(const MOX_PropertyDesc& descriptor, const XmlElement* element, XmlForm form, int32_t opcode)
{
    DecodedText bytes;
    const char* text = element ? decoded(descriptor, element->text, opcode, bytes) : nullptr;
    const auto& type = propertyType(descriptor.type);
    if (form == XmlForm::Rest && isChecked(descriptor, opcode) && !mox_rest_prop_validation(type, text))
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    ValueBuilder value(descriptor.type);
    addText(value, descriptor, text, element && type.kind == ValueKind::ValueMap ? mapIdOf(*element, form) : nullptr);
    return value.release();
}

MOX_Value xmlArray(const MOX_PropertyDesc& descriptor, const XmlElement* item, int32_t limit, XmlForm form,
                   int32_t opcode)
{
    const auto kind = propertyType(descriptor.type).kind;
    const bool isMap = kind == ValueKind::ValueMap;
    ValueBuilder value(descriptor.type, countItems(item, limit, form));
    DecodedText bytes;
    for (; item && limit > 0; item = nextItem(*item, form)) {
        if (!item->text && !(isMap && form == XmlForm::Rest)) {
            limit -= kind != ValueKind::Integer; // an empty number leaves its place to the next one
            continue;
        }
        const char* mapId = isMap ? mapIdOf(*item, form) : nullptr;
        if (isMap && !mapId)
            fail(MOX_NO_RESOURCES, "cannot create property");
        const char* text = decoded(descriptor, item->text, opcode, bytes);
        if (form == XmlForm::Rest && isChecked(descriptor, opcode) &&
            !mox_rest_prop_validation(propertyType(descriptor.type), text))
            fail(MOX_INVALID_PARAMETER, "Invalid input data");
        addText(value, descriptor, text, mapId);
        --limit;
    }
    return value.release();
}

} // namespace mox
