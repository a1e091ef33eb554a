#include "codecs/xml_values.h"

#include <cstring>

#include "codecs/request_values.h"
#include "codecs/xml_reader.h"

namespace mox {
namespace {

const char* mapIdOf(const xmlNode* element, XmlForm form)
{
    const char* mapId = attribute(element, "mapId");
    return mapId || form == XmlForm::Plain ? mapId : nameOf(element);
}

xmlNode* nextItem(xmlNode* item, XmlForm form)
{
    auto* next = xmlNextElementSibling(item);
    return form == XmlForm::Plain ? findValue(next) : next;
}

int32_t countItems(xmlNode* item, int32_t limit, XmlForm form)
{
    int32_t count = 0;
    for (; item && count < limit; item = nextItem(item, form))
        ++count;
    return count;
}

} // namespace

xmlNode* findValue(xmlNode* element)
{
    while (element && strcmp(nameOf(element), "Value") != 0)
        element = xmlNextElementSibling(element);
    return element;
}

MOX_Value xmlValue(const MOX_PropertyDesc& descriptor, const xmlNode* element, XmlForm form, int32_t opcode)
{
    std::string parted, bytes;
    const char* text = decoded(descriptor, textOf(element, parted), opcode, bytes);
    const auto& type = propertyType(descriptor.type);
    if (form == XmlForm::Rest && isChecked(descriptor, opcode) && !isAcceptable(type, text))
        fail(MOX_INVALID_PARAMETER, "Invalid input data");
    ValueBuilder value(descriptor.type);
    addText(value, descriptor, text, type.kind == ValueKind::ValueMap ? mapIdOf(element, form) : nullptr);
    return value.release();
}

MOX_Value xmlArray(const MOX_PropertyDesc& descriptor, xmlNode* item, int32_t limit, XmlForm form, int32_t opcode)
{
    const auto kind = propertyType(descriptor.type).kind;
    const bool isMap = kind == ValueKind::ValueMap;
    ValueBuilder value(descriptor.type, countItems(item, limit, form));
    std::string parted, bytes;
    for (; item && limit > 0; item = nextItem(item, form)) {
        const char* text = textOf(item, parted);
        if (!text && !(isMap && form == XmlForm::Rest)) {
            limit -= kind != ValueKind::Integer; // an empty number leaves its place to the next one
            continue;
        }
        const char* mapId = isMap ? mapIdOf(item, form) : nullptr;
        if (isMap && !mapId)
            fail(MOX_NO_RESOURCES, "cannot create property");
        addText(value, descriptor, decoded(descriptor, text, opcode, bytes), mapId);
        --limit;
    }
    return value.release();
}

} // namespace mox
