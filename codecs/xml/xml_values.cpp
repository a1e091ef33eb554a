#include "codecs/xml/xml_values.h"

#include <cstring>

#include "platform/text/values.h"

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

void add(ValueBuilder& value, const MOX_PropertyDesc& descriptor, const XmlElement* element, XmlForm form,
         Strictness strictness)
{
    const auto& type = propertyType(descriptor.type);
    DecodedText bytes;
    const char* text = element ? decoded(descriptor, element->text, strictness, bytes) : nullptr;
    if (form == XmlForm::Rest && strictness != Strictness::None)
        requireInput(mox_rest_prop_validation(type, text));
    const char* mapId = element && type.kind == ValueKind::ValueMap ? mapIdOf(*element, form) : nullptr;
    const bool isWhole = addText(value, descriptor, text, mapId);
    if (form == XmlForm::Plain && strictness == Strictness::Whole)
        requireInput(isWhole);
}

// Refuses a change that has elements where a text should be: they would read as an empty text.
void requireText(const XmlElement& element, Strictness strictness)
{
    if (strictness == Strictness::Whole)
        requireInput(!element.firstChild);
}

} // namespace

const XmlElement* findValue(const XmlElement* element)
{
    while (element && strcmp(element->name, "Value") != 0)
        element = element->next;
    return element;
}

bool holdsOwnText(const XmlElement& element)
{
    return element.text && !trimbuffer(element.text).empty();
}

MOX_Value mox_makeprop(const MOX_PropertyDesc& descriptor, const XmlElement* element, XmlForm form,
                       Strictness strictness)
{
    if (element)
        requireText(*element, strictness);
    ValueBuilder value(descriptor.type);
    add(value, descriptor, element, form, strictness);
    return value.release();
}

MOX_Value xmlArray(const MOX_PropertyDesc& descriptor, const XmlElement* item, int32_t limit, XmlForm form,
                   Strictness strictness)
{
    const auto kind = propertyType(descriptor.type).kind;
    const bool isMap = kind == ValueKind::ValueMap;
    ValueBuilder value(descriptor.type, countItems(item, limit, form));
    for (; item && limit > 0; item = nextItem(*item, form)) {
        requireText(*item, strictness);
        const bool hasId = isMap && mapIdOf(*item, form);
        if (!item->text && !hasId) {
            limit -= kind != ValueKind::Integer; // an empty number does not count as an item
            continue;
        }
        if (isMap && !hasId)
            fail(MOX_NO_RESOURCES, "cannot create property");
        add(value, descriptor, item, form, strictness);
        --limit;
    }
    return value.release();
}

} // namespace mox
