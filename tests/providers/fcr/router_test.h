// Sends requests to the classes of FC routing, and returns the replies as lines of text.
#pragma once

#include <variant>

#include <mox/classes/fcr_backbone.h>
#include <mox/classes/fcr_phantoms.h>
#include <mox/classes/fcr_settings.h>

#include "core/kit/list_values.h"
#include "platform/switch/switch_records.h"
#include "tarix/standin/fcr/router.h"
#include "tests/fixture.h"

namespace mox::test {

using Lines = std::vector<std::string>;
using Given = std::vector<std::pair<const char*, std::variant<int64_t, const char*, Lines>>>; // Lines: LSAN tags

constexpr char host[] = "10:01:02:0a:0b:01:80:32";       // in fabric 50
constexpr char drive[] = "10:02:02:0a:0b:01:80:3c";      // in fabric 60
constexpr char spareDrive[] = "10:03:02:0a:0b:01:80:3c"; // zoned in fabric 50, but not logged in
constexpr char frontIn50[] = "50:32:02:0a:0b:00:01:00";
constexpr char translateIn50[] = "51:32:02:0a:0b:00:01:3c";

class RouterTest : public SwitchTest {
protected:
    static constexpr int baseSwitch = 3;

    explicit RouterTest(tarix::Preset preset = tarix::Preset::Chassis) : SwitchTest(preset)
    {
        if (preset == tarix::Preset::Chassis)
            enter(baseSwitch);
    }
    ~RouterTest() override { setMySwitch(0); }

    void enter(int logicalSwitch)
    {
        setMySwitch(logicalSwitch);
        std::ranges::copy(switchWwn(), wwn);
    }

    static tarix::Router& router() { return *tarix::model().part<tarix::RouterService>(); }
    static void disableSwitch() { tarix::setSwitchEnabled(*tarix::currentSwitch(), false); }

    InstancePtr make(const MOX_ClassId& id, const Given& given = {})
    {
        auto made = object(id);
        const auto* entry = MOX_getClassByName(id.name);
        for (const auto& [name, value] : given) {
            const auto& descriptor =
                *std::ranges::find(std::span(entry->properties, *entry->numProperties), std::string_view(name),
                                   [](const auto& known) { return known.id ? known.id->name : ""; })
                     ->id;
            if (const auto* tags = std::get_if<Lines>(&value))
                setMaps(property(&session, *made, descriptor), entriesNamed("tag", *tags));
            else if (const auto* number = std::get_if<int64_t>(&value))
                set(&session, *made, descriptor, *number);
            else
                set(&session, *made, descriptor, std::get<const char*>(value));
        }
        return made;
    }

    // The error that a client would see first, or an empty text.
    static std::string errorOf(const MOX_Instance& instance)
    {
        for (const auto* error : {&*instance.objectError, &*instance.operationError})
            if (holdsError(*error))
                return textOfError(*error);
        for (const auto& [property, error] : instance.propertyErrors)
            if (holdsError(error))
                return textOfError(error);
        return "";
    }

    static std::string valueOf(const MOX_Property& property)
    {
        if (property.unsupported)
            return "-";
        if (property.id->type == mox_ptype_string)
            return std::string(textOf(property));
        if (property.id->type != mox_ptype_string_array && property.id->type != mox_ptype_valuemap_array)
            return std::to_string(integerOf(property));
        std::string list;
        for (const auto& text : listedTexts(property))
            list += (list.empty() ? "" : ",") + text;
        return list;
    }

    static std::string valueOf(const MOX_Instance& instance, const char* name) { return valueOf(*instance.find(name)); }

    // The object's values in the order of the class's properties, or the object's error.
    static std::string line(const MOX_Instance& instance)
    {
        if (holdsError(instance.objectError) || holdsError(instance.operationError))
            return errorOf(instance);
        std::map<int32_t, std::string> values;
        for (const auto& property : instance.properties)
            values[property->id->index] = valueOf(*property);
        std::string text;
        for (const auto& [index, value] : values)
            text += '|' + value;
        return text.empty() ? text : text.substr(1);
    }

    static std::vector<InstancePtr> take(MOX_InstanceList list)
    {
        std::vector<InstancePtr> objects;
        for (auto* next = list; next && *next; ++next)
            objects.emplace_back(*next);
        free(list);
        return objects;
    }

    static Lines lines(const std::vector<InstancePtr>& objects)
    {
        Lines all;
        for (const auto& each : objects)
            all.push_back(line(*each));
        return all;
    }

    Lines list(const MOX_ClassId& id, decltype(MOX_EnumerateInstances)* enumerate = MOX_EnumerateInstances)
    {
        MOX_InstanceList out = nullptr;
        EXPECT_RESULT(enumerate(&session, &id, wwn, &out), MOX_SUCCESS, "");
        return lines(take(out));
    }

    // Runs a Get. Returns the object's line or its first error.
    std::string get(const MOX_ClassId& id, const Given& keys = {})
    {
        auto asked = make(id, keys);
        MOX_AddAllProperties(&session, asked.get());
        EXPECT_RESULT(MOX_GetInstance(&session, wwn, asked.get()), MOX_SUCCESS, "");
        return errorOf(*asked).empty() ? line(*asked) : errorOf(*asked);
    }

    // Runs a Set, Create or Delete. Returns the first error.
    std::string change(int32_t opcode, const MOX_ClassId& id, const Given& given)
    {
        auto asked = make(id, given);
        EXPECT_RESULT(opcode == MOX_OP_SET      ? MOX_SetInstance(&session, asked.get(), wwn)
                      : opcode == MOX_OP_CREATE ? MOX_CreateInstance(&session, wwn, asked.get())
                                                : MOX_DeleteInstance(&session, asked.get(), wwn),
                      MOX_SUCCESS, "");
        return errorOf(*asked);
    }

    static MOX_ClassId association(const char* name)
    {
        MOX_ClassId id{};
        copyText(id.name, name);
        return id;
    }

    // Lists associated objects, without the copy of the source that comes first in the reply.
    std::vector<InstancePtr> follow(MOX_Instance& source, const char* name,
                                    decltype(MOX_EnumerateAssociatedInstances)* how = MOX_EnumerateAssociatedInstances)
    {
        const auto id = association(name);
        MOX_InstanceList out = nullptr;
        EXPECT_RESULT(how(&session, wwn, &id, &source, &out), MOX_SUCCESS, "");
        auto objects = take(out);
        if (!objects.empty())
            objects.erase(objects.begin());
        return objects;
    }

    std::vector<InstancePtr> followKeys(MOX_Instance& source, const char* name)
    {
        return follow(source, name, MOX_EnumerateAssociatedInstanceKeys);
    }

    struct Change {
        int32_t opcode;
        Given given;
        const char* error;
    };

    // Runs the changes one after the other, and checks the error of each.
    void expectChanges(const MOX_ClassId& id, std::initializer_list<Change> changes)
    {
        int step = 0;
        for (const auto& [opcode, given, error] : changes) {
            EXPECT_EQ(change(opcode, id, given), error) << "step " << step;
            ++step;
        }
    }
};

} // namespace mox::test
