#include "codecs/json/json_values.h"

#include <string>
#include <vector>
#include <cmath>
#include <limits>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/rest/rest_objects.h"
#include "core/objects/rest_name.h"

namespace mox {
namespace {

struct Item {
    const char* mapId;
    const json_t* value; // NULL: the document has an empty list here
};
using Items = std::vector<Item>;

// Adds a value, or each item of a list. An empty list adds one empty item, unless there are others already.
void addItems(Items& items, const char* mapId, const json_t* value)
{
    if (!json_is_array(value)) {
        items.push_back({mapId, value});
        return;
    }
    const size_t size = json_array_size(value);
    for (size_t i = 0; i < size; ++i)
        items.push_back({mapId, json_array_get(value, i)});
    if (items.empty())
        items.push_back({mapId, nullptr});
}

Items mapItems(json_t* entries)
{
    Items items;
    const char* name;
    json_t* value;
    json_object_foreach(entries, name, value)
    {
        addItems(items, name, value);
    }
    return items;
}

// Reads an array's items, which stand in an object under their own name: {"dns-servers": {"dns-server": [...]}}.
Items arrayItems(const MOX_PropertyDesc& leaf, json_t* wrapper, Strictness strictness)
{
    Items items;
    requireInput(json_object_size(wrapper) <= 1 || strictness != Strictness::Whole);
    if (void* first = json_object_iter(wrapper)) {
        requireInput(sameText(KebabName(json_object_iter_key(first)).text, itemName(leaf)));
        addItems(items, nullptr, json_object_iter_value(first));
    }
    return items;
}

// Whether a value, or an item of an array, suits the type.
bool mox_rest_prop_validation_json(const PropertyType& type, const json_t* value)
{
    const json_int_t number = json_integer_value(value);
    switch (type.type) {
    case mox_ptype_boolean:
        return json_is_integer(value) && (number == 0 || number == 1);
    case mox_ptype_boolean_v2:
        return json_is_boolean(value);
    case mox_ptype_string:
    case mox_ptype_string_array:
        return json_is_string(value);
    case mox_ptype_real32:
        return json_is_number(value) && std::abs(json_number_value(value)) <= std::numeric_limits<float>::max();
    case mox_ptype_datetime:
        return json_is_integer(value) && fits(type, number);
    default:
        return type.kind != ValueKind::Integer || (json_is_integer(value) && fits(type, number));
    }
}

// Whether the value is a text, a number or a boolean. The entries of a map may be any of these.
bool isSingleValue(const json_t* value)
{
    return json_is_string(value) || json_is_number(value) || json_is_boolean(value);
}

struct MapText {
    std::string text;
    mox_ptype type = mox_ptype_invalid;
};

MapText mapText(const json_t* value)
{
    switch (value ? json_typeof(value) : JSON_STRING) {
    case JSON_STRING:
        return {value ? json_string_value(value) : "", mox_ptype_string};
    case JSON_INTEGER:
        return {std::to_string(json_integer_value(value)), mox_ptype_uint32};
    case JSON_REAL:
        return {std::to_string(json_real_value(value)), mox_ptype_real32};
    case JSON_TRUE:
        return {"1", mox_ptype_boolean_v2};
    case JSON_FALSE:
        return {"0", mox_ptype_boolean_v2};
    default:
        return {};
    }
}

void add(ValueBuilder& out, const MOX_PropertyDesc& leaf, const Item& item, Strictness strictness)
{
    switch (propertyType(leaf.type).kind) {
    case ValueKind::Real:
        return out.addReal(static_cast<float>(json_number_value(item.value)));
    case ValueKind::Text: {
        DecodedText bytes;
        const char* text = decoded(leaf, json_string_value(item.value), strictness, bytes);
        return out.addText(text ? text : "");
    }
    case ValueKind::ValueMap: {
        const auto [text, type] = mapText(item.value);
        return out.addEntry(item.mapId, text, type);
    }
    default:
        return out.addInteger(leaf.type == mox_ptype_boolean_v2 ? json_is_true(item.value)
                                                                : json_integer_value(item.value));
    }
}

} // namespace

bool isBare(const json_t* value)
{
    return json_array_size(value) > 0 || json_string_length(value) > 0 || json_is_number(value) ||
           json_is_boolean(value);
}

std::optional<MOX_Value> mox_makeprop_json(const MOX_PropertyDesc& leaf, json_t* value, int32_t opcode)
{
    const auto& type = propertyType(leaf.type);
    const auto strictness = strictnessFor(leaf, opcode);
    if (!holdsItems(leaf)) {
        requireInput(strictness == Strictness::None || mox_rest_prop_validation_json(type, value));
        ValueBuilder single(leaf.type);
        add(single, leaf, {nullptr, value}, strictness);
        return single.release();
    }
    requireInput(strictness != Strictness::Whole || !isBare(value));
    const auto items = type.kind == ValueKind::ValueMap ? mapItems(value) : arrayItems(leaf, value, strictness);
    if (items.empty() && !countsWhenEmpty(opcode))
        return std::nullopt;
    requireInput(type.isArray || items.size() <= 1 || strictness == Strictness::None);
    ValueBuilder list(leaf.type, items.size());
    for (const auto& item : items) {
        if (!item.value && type.kind == ValueKind::Integer)
            break; // an empty list has no number
        if (item.value) {
            requireInput(strictness == Strictness::None || mox_rest_prop_validation_json(type, item.value));
            requireInput(strictness != Strictness::Whole || isSingleValue(item.value));
        }
        add(list, leaf, item, strictness);
        if (!type.isArray)
            break;
    }
    requireItems(leaf, list.value(), opcode);
    return list.release();
}

} // namespace mox
