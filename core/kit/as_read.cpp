#include "core/kit/as_read.h"

#include "core/kit/list_values.h"
#include "core/kit/repeated_set.h"
#include "core/objects/secrets.h"
#include "core/objects/types.h"
#include "core/objects/unreadable.h"

namespace mox {
namespace {

// What a document shows of the value, one text an item. An empty list and a list with an empty text are the same, and
// so are texts and numbers: a Get may give a property another type than the one that requests have.
std::vector<std::string> shownTexts(const MOX_Property& property)
{
    const auto& type = propertyType(property.id->type);
    std::vector<std::string> texts;
    if (type.kind == ValueKind::ValueMap || type.kind == ValueKind::NestedList) {
        for (const auto& entry : listedEntries(property))
            texts.insert(texts.end(), {std::string(idOfEntry(entry)), std::string(textOfEntry(entry))});
    } else if (type.kind == ValueKind::Integer && type.isArray) {
        const auto& numbers = property.value.numbers;
        for (int32_t i = 0; numbers.items && i < numbers.count; ++i)
            texts.push_back(std::to_string(readInteger(type, static_cast<char*>(numbers.items) + i * type.size).bits));
    } else if (type.type == mox_ptype_string) {
        texts.emplace_back(textOf(property));
    } else if (type.kind == ValueKind::Text) {
        texts = listedTexts(property);
    } else if (type.kind == ValueKind::Real) {
        texts.push_back(std::to_string(property.value.real32));
    } else {
        texts.push_back(std::to_string(integerOf(property)));
    }
    if (texts.size() == 1 && texts[0].empty())
        texts.clear();
    return texts;
}

bool hasOthers(const MOX_Instance& instance, const MOX_PropertyDesc& descriptor)
{
    return std::ranges::any_of(instance.properties, [&](const auto& property) {
        return !property->id->isKey && property->id->index != descriptor.index;
    });
}

// Asks the class's Get for these properties of the request's object. Returns nothing if it has none or fails.
InstancePtr getObject(const ObjectRequest& request, std::span<const MOX_PropertyDesc* const> wanted)
{
    const auto& given = request.instance;
    if (!given.localClass || !given.localClass->entry.operations->get)
        return {};
    auto object = newObject(request.session, given.targetWwn, given.classId);
    object->restOperation = given.restOperation;
    for (const auto& property : given.properties) {
        if (property->id->isKey)
            addProperty(request.session, *object, *property->id, copyValue(property->id->type, property->value));
    }
    for (const auto* descriptor : wanted)
        addProperty(request.session, *object, *descriptor, {});
    const auto result = given.localClass->entry.operations->get(request.session, given.targetWwn, object.get());
    if (failed(result) || holdsError(object->objectError) || holdsError(object->operationError))
        return {};
    return object;
}

// Whether a Get shows the given value. It shows secrets without one.
bool shows(const MOX_Instance* object, const MOX_Property& given, bool isRest)
{
    if (given.unsupported == unreadableValue)
        return false;
    if (isSecret(*given.id))
        return shownTexts(given).empty();
    const auto* shown = object ? find(*object, *given.id) : nullptr;
    return shown && !object->errorOf(shown) && !(isRest && shown->unsupported) &&
           shownTexts(*shown) == shownTexts(given);
}

// Those of the properties that the request has as they read.
std::vector<const MOX_PropertyDesc*> propertiesAsRead(const ObjectRequest& request,
                                                      std::span<const MOX_PropertyDesc* const> candidates)
{
    std::vector<const MOX_PropertyDesc*> given;
    std::ranges::copy_if(candidates, std::back_inserter(given),
                         [&](const auto* descriptor) { return find(request.instance, *descriptor); });
    if (given.empty())
        return given;
    std::vector<int32_t> all, shown;
    std::ranges::transform(given, std::back_inserter(all), &MOX_PropertyDesc::index);
    bool isUnread = false;
    if (hasOthers(request.instance, *given[0])) {
        const bool needsGet = !std::ranges::all_of(given, [](const auto* descriptor) { return isSecret(*descriptor); });
        const auto object = needsGet ? getObject(request, given) : InstancePtr();
        isUnread = needsGet && !object;
        for (const auto* descriptor : given)
            if (shows(object.get(), *find(request.instance, *descriptor), request.isRest()))
                shown.push_back(descriptor->index);
    }
    const auto asRead = asBefore(all, shown, shown.size() == all.size());
    if (isUnread && asRead.empty()) // the next time it may be read
        forgetSetsOf(request.instance);
    std::erase_if(given, [&](const auto* descriptor) { return std::ranges::count(asRead, descriptor->index) == 0; });
    return given;
}

void renumber(MOX_Instance& instance)
{
    for (size_t i = 0; i < instance.properties.size(); ++i) {
        auto& property = *instance.properties[i];
        property.place = instance.placeOf[property.id->index] = static_cast<int32_t>(i);
    }
}

} // namespace

bool isAsRead(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const MOX_PropertyDesc* const candidate[] = {&descriptor};
    return !propertiesAsRead(request, candidate).empty();
}

WithoutValuesAsRead::WithoutValuesAsRead(const ObjectRequest& request,
                                         std::span<const MOX_PropertyDesc* const> candidates)
    : instance(request.instance)
{
    const auto asRead = propertiesAsRead(request, candidates);
    if (asRead.empty())
        return;
    takenOut.reserve(asRead.size());
    for (auto& property : instance.properties) {
        if (std::ranges::find(asRead, property->id->index, &MOX_PropertyDesc::index) == asRead.end())
            continue;
        instance.placeOf[property->id->index] = -1;
        takenOut.push_back(std::move(property));
    }
    std::erase(instance.properties, nullptr);
    renumber(instance);
}

WithoutValuesAsRead::~WithoutValuesAsRead()
{
    if (takenOut.empty())
        return;
    for (auto& property : takenOut) {
        const auto place = std::min<size_t>(property->place, instance.properties.size());
        instance.properties.insert(instance.properties.begin() + place, std::move(property));
    }
    renumber(instance);
}

} // namespace mox
