// Helpers for requests to the monitoring classes, with properties given by name.
#pragma once

#include <map>

#include <mox/classes/monitoring_dashboards.h>
#include <mox/classes/monitoring_flows.h>
#include <mox/classes/monitoring_policies.h>
#include <mox/classes/monitoring_settings.h>

#include "core/kit/list_values.h"
#include "tarix/standin/model.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/monitoring/store.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

using Texts = std::vector<std::string>;
using Entries = std::vector<MapEntry>;
using Fields = std::vector<std::pair<std::string, std::variant<std::string, int64_t, Texts, Entries>>>;

// The values of an object as texts: lists as "a,b", maps as "id=value,id=value". An error of the object is under
// "error".
using Shown = std::map<std::string, std::string>;

inline const MOX_ClassEntry& entryOf(const MOX_ClassId& id)
{
    return *std::find_if(classes, classes + num_classes,
                         [&](const auto& entry) { return strcmp(entry.classId->name, id.name) == 0; });
}

// The code of an error of the monitoring library, the text of any other error, or an empty text.
inline std::string errorOf(const MOX_Instance& object)
{
    for (const auto* error : {&*object.objectError, &*object.operationError,
                              object.propertyErrors.empty() ? nullptr : &object.propertyErrors[0].error}) {
        if (error && holdsError(*error)) {
            const auto& half = errorIn(*error);
            return (half.area == MOX_AREA_PELK && half.rc > 0 ? std::to_string(half.rc) : half.desc) +
                   (half.severity == MOX_WARNING ? " (warning)" : "");
        }
    }
    return "";
}

inline Shown shown(const MOX_Instance& object)
{
    Shown values{{"error", errorOf(object)}};
    for (const auto& property : object.properties) {
        if (property->unsupported)
            continue;
        auto& text = values[property->id->name];
        const auto append = [&](const std::string& item) { text += (text.empty() ? "" : ",") + item; };
        switch (property->id->type) {
        case mox_ptype_string:
            text = textOf(*property);
            break;
        case mox_ptype_string_array:
            std::ranges::for_each(textsOf(*property), append);
            break;
        case mox_ptype_valuemap:
        case mox_ptype_valuemap_array:
            for (const auto& entry : mapsOf(*property)) {
                if (!idOfEntry(entry).empty())
                    append(std::string(idOfEntry(entry)) + '=' + std::string(textOfEntry(entry)));
            }
            break;
        case mox_ptype_nested_list:
        case mox_ptype_real32:
            break;
        default:
            text = std::to_string(integerOf(*property));
        }
    }
    return values;
}

class MonitoringTest : public SwitchTest {
protected:
    explicit MonitoringTest(tarix::Preset preset = tarix::Preset::FixedPort) : SwitchTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }

    template <typename State>
    static State& state()
    {
        return tarix::findSwitch(0)->part<State>();
    }

    InstancePtr request(const MOX_ClassId& id, const Fields& fields)
    {
        auto made = object(id);
        fill(*made, fields);
        return made;
    }

    void fill(MOX_Instance& object, const Fields& fields)
    {
        const auto& entry = entryOf(object.classId);
        for (const auto& [name, value] : fields) {
            const auto* row = std::find_if(entry.properties, entry.properties + *entry.numProperties,
                                           [&](const auto& candidate) { return name == candidate.id->name; });
            auto& added = property(&session, object, *row->id);
            if (const auto* text = std::get_if<std::string>(&value))
                setText(added, *text);
            else if (const auto* number = std::get_if<int64_t>(&value))
                setInteger(added, *number);
            else if (const auto* texts = std::get_if<Texts>(&value))
                setTexts(added, *texts);
            else if (added.id->type == mox_ptype_valuemap)
                setMap(added, std::get<Entries>(value)[0]);
            else
                setMaps(added, std::get<Entries>(value));
        }
    }

    // The error of the object, or the text of a failed call with "!". Empty after a success.
    static std::string outcome(const MOX_Result& result, const MOX_Instance& object)
    {
        return errorOf(object).empty() && failed(result) ? result.text + std::string("!") : errorOf(object);
    }

    std::string create(const MOX_ClassId& id, const Fields& fields)
    {
        const auto made = request(id, fields);
        return outcome(MOX_CreateInstance(&session, wwn, made.get()), *made);
    }

    std::string change(const MOX_ClassId& id, const Fields& fields)
    {
        const auto made = request(id, fields);
        return outcome(MOX_SetInstance(&session, made.get(), wwn), *made);
    }

    // Reads an object in a plain session, edits some of its values and sends the whole back.
    std::string changeWhole(const MOX_ClassId& id, const Fields& keys, const Fields& edited)
    {
        const auto flags = std::exchange(session.flags, 0);
        const auto whole = request(id, keys);
        check(addClassProperties(&session, *whole, true));
        EXPECT_EQ(MOX_GetInstance(&session, wwn, whole.get()).code, MOX_SUCCESS);
        fill(*whole, edited);
        const auto result = MOX_SetInstance(&session, whole.get(), wwn);
        session.flags = flags;
        return outcome(result, *whole);
    }

    std::string remove(const MOX_ClassId& id, const Fields& fields)
    {
        const auto made = request(id, fields);
        return outcome(MOX_DeleteInstance(&session, made.get(), wwn), *made);
    }

    Shown get(const MOX_ClassId& id, const Fields& keys = {})
    {
        const auto made = request(id, keys);
        const auto flags = std::exchange(session.flags, 0); // includes the properties that REST does not have
        check(addClassProperties(&session, *made, true));
        session.flags = flags;
        EXPECT_EQ(MOX_GetInstance(&session, wwn, made.get()).code, MOX_SUCCESS);
        return shown(*made);
    }

    static std::vector<Shown> take(MOX_InstanceList list)
    {
        std::vector<Shown> rows;
        for (auto* row = list; row && *row; ++row)
            rows.push_back(shown(**row));
        freeList(list);
        return rows;
    }

    std::vector<Shown> list(const MOX_ClassId& id)
    {
        MOX_InstanceList out = nullptr;
        EXPECT_EQ(MOX_EnumerateInstances(&session, &id, wwn, &out).code, MOX_SUCCESS);
        return take(out);
    }

    std::string json(const MOX_ClassId& id, const char* opcode, const std::string& content = "")
    {
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
        const auto [result, reply] = answerTo(session, wwn, requestFor(entryOf(id), Form::Json, opcode, content));
        session.flags = MOX_SESSION_REST;
        return failed(result) ? result.text : reply;
    }
};

#define EXPECT_SHOWS(object, ...)                                                                                      \
    do {                                                                                                               \
        Shown actual = (object);                                                                                       \
        for (const auto& [name, value] : Shown{__VA_ARGS__})                                                           \
            EXPECT_EQ(actual.contains(name) ? actual[name] : "(left out)", value) << name;                             \
    } while (false)

} // namespace mox::test
