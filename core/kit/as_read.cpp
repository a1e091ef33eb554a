#include "core/kit/as_read.h"

#include "core/kit/list_values.h"
#include "core/kit/repeated_set.h"
#include "core/objects/secrets.h"
#include "core/objects/types.h"
#include "core/objects/unreadable.h"

namespace mox {
namespace {

// Marks a value that a Get has not set. Setting it removes the mark.
constexpr int32_t notSet = -2;

// Asks the class's Get for these properties of the request's object. Returns nothing if it has none. If the Get fails,
// only what it has set before is known.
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
    for (const auto* descriptor : wanted) {
        addProperty(request.session, *object, *descriptor, {});
        find(*object, *descriptor)->unsupported = notSet;
    }
    const auto result = given.localClass->entry.operations->get(request.session, given.targetWwn, object.get());
    if (!failed(result) && !holdsError(object->objectError) && !holdsError(object->operationError))
        for (const auto& property : object->properties)
            if (property->unsupported == notSet)
                property->unsupported = 0;
    return object;
}

// Whether a failure has kept the Get from showing the value.
bool isHidden(const MOX_Instance& object, const MOX_PropertyDesc& descriptor)
{
    const auto* shown = find(object, descriptor);
    return shown->unsupported == notSet || object.errorOf(shown);
}

// The object with these properties, as far as they can be read. Returns nothing if no Get is needed, or if there is
// none.
InstancePtr knownObject(const ObjectRequest& request, std::span<const MOX_PropertyDesc* const> given)
{
    const bool needsGet = !std::ranges::all_of(given, [](const auto* descriptor) { return isSecret(*descriptor); });
    auto object = needsGet ? getObject(request, given) : InstancePtr();
    // Try once more: an unknown value counts as an order, and may undo others.
    if (object && std::ranges::any_of(given, [&](const auto* descriptor) { return isHidden(*object, *descriptor); }))
        object = getObject(request, given);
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
    return shown && !object->errorOf(shown) && shown->unsupported != notSet && !(isRest && shown->unsupported) &&
           shownTexts(*shown) == shownTexts(given);
}

// Whether the older property was edited, and the newer one is as read. Asks again, since a failure can make a value
// look like an edited one.
bool isOnlyOlderEdited(const ObjectRequest& request, const MOX_PropertyDesc& older, const MOX_PropertyDesc& newer)
{
    const MOX_PropertyDesc* const both[] = {&older, &newer};
    const auto object = knownObject(request, both);
    const auto isShown = [&](const auto& one) { return shows(object.get(), *find(request.instance, one), true); };
    return object && !isHidden(*object, older) && !isShown(older) && isShown(newer);
}

// Finds out which values of a request are no orders.
class Judgement {
public:
    Judgement(const ObjectRequest& request, std::span<const Setting> settings, bool isBesideReset)
        : instance(request.instance), settings(settings), weights(instance.placeOf.size(), Unknown)
    {
        std::vector<const MOX_PropertyDesc*> given;
        const auto add = [&](const MOX_PropertyDesc* one) {
            if (isGiven(one) && std::exchange(weights[one->index], Order) == Unknown)
                given.push_back(one);
        };
        for (const auto& setting : settings) {
            if (std::ranges::none_of(setting.forms, [&](const auto* form) { return isGiven(form); }))
                continue;
            std::ranges::for_each(setting.forms, add);
            std::ranges::for_each(setting.decidedBy, add);
        }
        for (const auto* one : propertiesAsRead(request, given))
            weights[one->index] = None;
        for (const auto& setting : settings)
            for (const auto* form : setting.forms)
                if (setting.isOrderAsRead && isGiven(form))
                    weights[form->index] = std::max(weights[form->index], OrderAsRead);
        for (const auto* one : given)
            if (gaveWayBefore(instance, *one) == true)
                weights[one->index] = None;
        if (request.isRest() && !isBesideReset)
            for (const auto& setting : settings)
                refuseOlderForms(request, setting);
    }

    std::vector<int32_t> valuesToTakeOut() const
    {
        std::vector<int32_t> out;
        for (const auto& setting : settings)
            for (const auto* form : setting.forms)
                if (isGiven(form) && isNoOrder(setting, *form))
                    out.push_back(form->index);
        return out;
    }

private:
    enum Weight { Unknown, Refused, None, OrderAsRead, Order };

    bool isGiven(const MOX_PropertyDesc* one) const
    {
        return one && instance.localClass && instance.placeOf[one->index] >= 0;
    }

    // An edited form beside a newer one as read, which then changes nothing either: the setting stays as it is. When
    // the request is repeated, the form is refused again, though another order may have changed what the object shows.
    // Only forms with REST names are meant: REST clients read no others.
    void refuseOlderForms(const ObjectRequest& request, const Setting& setting)
    {
        for (const auto* newer : setting.forms) {
            if (!isGiven(newer) || !*newer->restName)
                continue;
            for (const auto* older : std::span(setting.forms, std::ranges::find(setting.forms, newer))) {
                if (!isGiven(older) || !*older->restName || weights[older->index] == Refused ||
                    !(gaveWayBefore(instance, *older, refusal) || contradicts(request, *older, *newer)))
                    continue;
                weights[older->index] = Refused;
                if (setting.isOrderAsRead)
                    weights[newer->index] = None;
                noteWhetherGivesWay(instance, *older, true, refusal);
                addPropertyError(
                    request.session, request.instance, *older,
                    libraryError(
                        MOX_INVALID_PARAMETER,
                        format("Conflicting with %s, which is unchanged. Leave out one of the two.", newer->restName)));
            }
        }
    }

    bool contradicts(const ObjectRequest& request, const MOX_PropertyDesc& older, const MOX_PropertyDesc& newer) const
    {
        return weights[older.index] == Order && weights[newer.index] != Order &&
               gaveWayBefore(instance, newer) != true && isOnlyOlderEdited(request, older, newer);
    }

    bool isNoOrder(const Setting& setting, const MOX_PropertyDesc& form) const
    {
        const Weight own = weights[form.index];
        if (own == Refused)
            return true;
        Weight others = None;
        bool isUndone = false;
        const auto weigh = [&](const MOX_PropertyDesc* other, Setting::Winner winner) {
            if (!isGiven(other) || other->index == form.index)
                return;
            const bool isLater = instance.placeOf[other->index] > instance.placeOf[form.index];
            others = std::max(others, weights[other->index]);
            isUndone |= weights[other->index] == Order &&
                        (winner == Setting::LaterInRequest ? isLater : winner == Setting::WhatDecides);
        };
        for (const auto* other : setting.forms)
            weigh(other, Setting::LaterInRequest);
        for (const auto* other : setting.decidedBy)
            weigh(other, setting.winner);

        // A repeated request is taken as the first one was, though its orders may be as read by now.
        const bool givesWay = gaveWayBefore(instance, form).value_or(others > own);
        if (others != None)
            noteWhetherGivesWay(instance, form, givesWay);
        if (own == Order && isUndone)
            giveWayNextTime(instance, form);
        return givesWay || (own == None && others == None);
    }

    const MOX_Instance& instance;
    const std::span<const Setting> settings;
    std::vector<Weight> weights; // by the index of the property
};

void renumber(MOX_Instance& instance)
{
    for (size_t i = 0; i < instance.properties.size(); ++i) {
        auto& property = *instance.properties[i];
        property.place = instance.placeOf[property.id->index] = static_cast<int32_t>(i);
    }
}

} // namespace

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
        std::erase(texts, "");
    } else if (type.kind == ValueKind::Real) {
        texts.push_back(std::to_string(property.value.real32));
    } else {
        texts.push_back(std::to_string(integerOf(property)));
    }
    if (texts.size() == 1 && texts[0].empty())
        texts.clear();
    return texts;
}

std::vector<const MOX_PropertyDesc*> propertiesAsRead(const ObjectRequest& request,
                                                      std::span<const MOX_PropertyDesc* const> given)
{
    std::vector<const MOX_PropertyDesc*> asRead;
    if (given.empty() || mox_getNumberOfNonKeyProperties(&request.instance) <= 1)
        return asRead;
    const auto object = knownObject(request, given);
    std::ranges::copy_if(given, std::back_inserter(asRead), [&](const auto* descriptor) {
        return shows(object.get(), *find(request.instance, *descriptor), request.isRest());
    });
    return asRead;
}

bool isAsRead(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const MOX_PropertyDesc* const given[] = {&descriptor};
    return find(request.instance, descriptor) && !propertiesAsRead(request, given).empty();
}

WithoutValuesAsRead::WithoutValuesAsRead(const ObjectRequest& request, std::span<const Setting> settings,
                                         bool isBesideReset)
    : instance(request.instance)
{
    const auto out = Judgement(request, settings, isBesideReset).valuesToTakeOut();
    if (out.empty())
        return;
    takenOut.reserve(out.size());
    for (auto& property : instance.properties) {
        if (std::ranges::count(out, property->id->index) == 0)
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
