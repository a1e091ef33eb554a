#include "codecs/rest/rest_leaf.h"

#include <algorithm>
#include <unordered_map>

#include "platform/log.h"
#include "platform/switch/features.h"
#include "core/objects/secrets.h"

namespace mox {
namespace {

using Entries = std::span<const MOX_ValueMapEntry>;

bool isLeafHere(const MOX_Property& property)
{
    const auto& descriptor = *property.id;
    if (descriptor.isRest != 1) {
        MOX_LOG(Trace, "%s is not REST property.", descriptor.name);
        return false;
    }
    if (descriptor.platformMask && !mox_rest_is_platform_supported(descriptor.platformMask)) {
        MOX_LOG(Trace, "%s is not supported for this platform - %d.", descriptor.name, descriptor.platformMask);
        return false;
    }
    if (property.unsupported == 1) {
        MOX_LOG(Trace, "%s is unsupported for the input key", descriptor.name);
        return false;
    }
    return true;
}

Base64 base64Of(const MOX_PropertyDesc& descriptor, Base64 wanted)
{
    return descriptor.encoding == MOX_BASE64_ENCODING ? wanted : Base64::Never;
}

void writeScalar(Markup& out, const MOX_Property& property)
{
    auto scalar = scalarFrom(propertyType(property.id->type), &property.value);
    if (scalar.kind == ValueKind::Text && !scalar.text)
        scalar.text = "";
    scalar.base64 = base64Of(*property.id, Base64::InXml);
    out.value(RestName(*property.id), scalar);
}

void writeArray(Markup& out, const MOX_Property& property)
{
    out.openObject(RestName(*property.id));
    if (elementCount(property) > 0) {
        const RestName item(itemName(*property.id), "");
        out.openList(item);
        forEachElement(property, [&](Scalar element) {
            element.base64 = base64Of(*property.id, Base64::Everywhere);
            out.value(item, element);
        });
        out.closeList();
    }
    out.closeObject();
}

RestName nameOf(const MOX_PropertyDesc& descriptor, const MOX_ValueMapEntry& entry)
{
    return {entry.mapId ? entry.mapId : itemName(descriptor), ""};
}

void writeEntry(Markup& out, const MOX_PropertyDesc& descriptor, const MOX_ValueMapEntry& entry)
{
    auto scalar = scalarFrom(entry);
    if (scalar.kind == ValueKind::Boolean && descriptor.type != mox_ptype_valuemap)
        scalar.text = nullptr; // in a list, XML also writes booleans as words
    scalar.base64 = base64Of(descriptor, Base64::Everywhere);
    out.value(nameOf(descriptor, entry), scalar);
}

void writeMap(Markup& out, const MOX_Property& property)
{
    const auto& entry = property.value.valueMap;
    if (!entry.mapId || !entry.value)
        return out.value(RestName(*property.id), "");
    out.openObject(RestName(*property.id));
    writeEntry(out, *property.id, entry);
    out.closeObject();
}

// Writes entries as the members of one object. Where names cannot repeat but do so here, each has a list of its values.
void writeMembers(Markup& out, const MOX_PropertyDesc& descriptor, Entries entries)
{
    if (out.repeatsNames) {
        for (const auto& entry : entries)
            writeEntry(out, descriptor, entry);
        return;
    }
    std::unordered_map<std::string_view, std::vector<const MOX_ValueMapEntry*>> values;
    for (const auto& entry : entries)
        values[idOfEntry(entry)].push_back(&entry);
    const bool areLists = values.size() < entries.size();
    for (const auto& entry : entries) {
        const auto named = values.extract(idOfEntry(entry));
        if (!named)
            continue;
        if (areLists)
            out.openList(nameOf(descriptor, entry));
        for (const auto* value : named.mapped())
            writeEntry(out, descriptor, *value);
        if (areLists)
            out.closeList();
    }
}

void writeMaps(Markup& out, const MOX_Property& property)
{
    const auto& descriptor = *property.id;
    const auto entries = filledEntries(property);
    out.openObject(RestName(descriptor));
    const auto hasFirstName = [&](const auto& entry) { return idOfEntry(entry) == idOfEntry(entries[0]); };
    if (!entries.empty() && isListOfOneName(property) && std::ranges::all_of(entries, hasFirstName)) {
        out.openList(nameOf(descriptor, entries[0]));
        for (const auto& entry : entries)
            writeEntry(out, descriptor, entry);
        out.closeList();
    } else {
        writeMembers(out, descriptor, entries);
    }
    out.closeObject();
}

void writeObjects(Markup& out, const MOX_Property& property)
{
    const auto& objects = property.value.objects;
    if (!objects.items || objects.count <= 0)
        return;
    out.openList(RestName(*property.id));
    for (int32_t i = 0; i < objects.count && objects.items[i]; ++i)
        writeObject(out, *objects.items[i]);
    out.closeList();
}

} // namespace

void writeLeaf(Markup& out, const MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    if (type.kind == ValueKind::None || !isLeafHere(property))
        return;
    if (type.kind == ValueKind::Objects)
        writeObjects(out, property);
    else if (type.kind == ValueKind::NestedList)
        writeRows(out, property);
    else if (type.type == mox_ptype_valuemap)
        writeMap(out, property);
    else if (type.type == mox_ptype_valuemap_array)
        writeMaps(out, property);
    else if (type.isArray)
        writeArray(out, property);
    else
        writeScalar(out, property);
}

void writeObject(Markup& out, const MOX_Instance& object)
{
    out.openObject(RestName(object));
    for (const auto& property : object.properties)
        writeLeaf(out, withoutSecret(*property));
    out.closeObject();
}

void writeRows(Markup& out, const MOX_Property& property)
{
    auto entries = filledEntries(property);
    const size_t width = std::max(property.value.valueMaps.rowWidth, 1);
    const auto name = RestName(*property.id);
    out.openList(name);
    do {
        const auto row = entries.first(std::min(width, entries.size()));
        entries = entries.subspan(row.size());
        out.openObject(name);
        writeMembers(out, *property.id, row);
        out.closeObject();
    } while (!entries.empty());
    out.closeList();
}

std::span<const MOX_ValueMapEntry> filledEntries(const MOX_Property& property)
{
    const auto& entries = property.value.valueMaps;
    size_t filled = 0;
    while (entries.items && filled < static_cast<size_t>(std::max(entries.count, 0)) && entries.items[filled].value)
        ++filled;
    return {entries.items, filled};
}

std::string restKeyPath(const MOX_Instance& object)
{
    for (const auto& property : object.properties) {
        const auto& descriptor = *property->id;
        if (descriptor.isRest != 1 || !descriptor.isKey)
            continue;
        std::string path = descriptor.restName;
        const auto& type = propertyType(descriptor.type);
        const bool isUnsigned = type.kind == ValueKind::Integer && !type.isSigned && !type.isArray;
        if ((isUnsigned || type.type == mox_ptype_string) && !isSecret(descriptor)) {
            std::string buffer;
            path.append("/").append(xmlText(scalarFrom(type, &property->value), 0, buffer));
        }
        return path;
    }
    return {};
}

} // namespace mox

int32_t MOX_GetRestKeyPropvalues(MOX_Session*, const MOX_Instance* instance, char text[256])
try {
    if (!instance || !text)
        return 0;
    const auto path = mox::restKeyPath(*instance);
    if (!path.empty())
        mox::copyText(text, 256, path);
    return static_cast<int32_t>(path.size());
} catch (const std::bad_alloc&) {
    return 0;
}
