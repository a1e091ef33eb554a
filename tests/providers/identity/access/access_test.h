// Requests of the classes of identity and access, written as lists of names and texts.
#pragma once

#include <algorithm>
#include <map>

#include "platform/text/comma_lists.h"
#include "tests/fixture.h"

namespace mox::test {

// Values are texts. A list is written "id:value id:value", a truth value "1" or "0".
using Values = std::vector<std::pair<std::string, std::string>>;
using Object = std::map<std::string, std::string>;
using Texts = std::vector<std::string>;

class AccessTest : public SwitchTest {
protected:
    explicit AccessTest(tarix::Preset preset = tarix::Preset::FixedPort) : SwitchTest(preset) {}
    ~AccessTest() override { tarix::environment() = {}; }

    // Each returns the text of the error, or an empty text on success.
    std::string create(const std::string& name, const Values& values)
    {
        last = request(name, values);
        return outcome(MOX_CreateInstance(&session, wwn, last.get()));
    }
    std::string change(const std::string& name, const Values& values)
    {
        last = request(name, values);
        return outcome(MOX_SetInstance(&session, last.get(), wwn));
    }
    std::string remove(const std::string& name, const Values& values)
    {
        last = request(name, values);
        return outcome(MOX_DeleteInstance(&session, last.get(), wwn));
    }

    // Reads all properties that have a value. An error appears as "error".
    Object read(const std::string& name, const Values& keys = {}, bool askForAll = true)
    {
        last = request(name, keys);
        if (askForAll)
            MOX_AddAllProperties(&session, last.get());
        const auto error = outcome(MOX_GetInstance(&session, wwn, last.get()));
        return error.empty() ? shown(*last) : Object{{"error", error}};
    }

    std::vector<Object> list(const std::string& name)
    {
        MOX_InstanceList found = nullptr;
        const auto* id = entryOf(name).classId;
        EXPECT_EQ(MOX_EnumerateInstances(&session, id, wwn, &found).code, MOX_SUCCESS);
        std::vector<Object> objects;
        for (auto** each = found; each && *each; ++each) {
            const auto error = errorText(**each);
            if (!error.empty() || !(*each)->properties.empty())
                objects.push_back(error.empty() ? shown(**each) : Object{{"error", error}});
        }
        freeList(found);
        return objects;
    }

    Texts column(const std::string& name, const std::string& property)
    {
        Texts texts;
        for (auto& each : list(name))
            texts.push_back(each[property]);
        return texts;
    }

    struct Refusal {
        Values values;
        std::string text;
    };

    InstancePtr last;
    uint32_t restFlags = MOX_SESSION_REST;

private:
    // Finds a class, and turns the session into one of the kind that the class is served to.
    const MOX_ClassEntry& entryOf(const std::string& name)
    {
        for (const auto& entry : std::span(classes, num_classes)) {
            if (entry.classId->name == "Zorvant_" + name) {
                session.flags = entry.restExposed ? restFlags : 0;
                return entry;
            }
        }
        throw std::invalid_argument(name);
    }

    InstancePtr request(const std::string& name, const Values& values)
    {
        const auto& entry = entryOf(name);
        const std::span described(entry.properties, *entry.numProperties);
        auto instance = object(*entry.classId);
        for (const auto& [key, text] : values) {
            const auto row = std::ranges::find_if(described, [&](const auto& each) { return each.id->name == key; });
            if (row == described.end())
                throw std::invalid_argument(key);
            fill(property(&session, *instance, *row->id), text);
        }
        return instance;
    }

    static void fill(MOX_Property& property, const std::string& text)
    {
        if (property.id->type == mox_ptype_string)
            return setText(property, text);
        if (property.id->type != mox_ptype_valuemap_array)
            return setInteger(property, std::stoll(text));
        std::vector<MapEntry> entries;
        for (const auto& item : splitList(text, " "))
            entries.push_back({item.substr(0, item.find(':')), item.substr(item.find(':') + 1)});
        setMaps(property, entries);
    }

    static Object shown(const MOX_Instance& instance)
    {
        Object values;
        for (const auto& property : instance.properties) {
            Texts items;
            for (const auto& entry : mapsOf(*property))
                items.push_back(std::string(entry.mapId) + ':' + entry.value);
            const auto type = property->id->type;
            const auto text = type == mox_ptype_string           ? std::string(textOf(*property))
                              : type == mox_ptype_valuemap_array ? joinList(items, " ")
                                                                 : std::to_string(integerOf(*property));
            if (!property->unsupported && !text.empty())
                values[property->id->name] = text;
        }
        return values;
    }

    static std::string errorText(const MOX_Instance& instance)
    {
        for (const auto* error : {&*instance.operationError, &*instance.objectError})
            if (holdsError(*error))
                return textOfError(*error).empty() ? "(no text)" : textOfError(*error);
        return instance.propertyErrors.empty() ? "" : textOfError(instance.propertyErrors[0].error);
    }

    std::string outcome(const MOX_Result& result) const
    {
        const auto error = errorText(*last);
        return error.empty() && failed(result) ? format("%#x %s", result.code, result.text) : error;
    }
};

class ChassisAccessTest : public AccessTest {
protected:
    ChassisAccessTest() : AccessTest(tarix::Preset::Chassis) {}
};

// Expects each request of the table to be refused with its text, and the class to list the same as before.
#define EXPECT_REFUSALS(operation, name, ...)                                                                          \
    do {                                                                                                               \
        const auto before = list(name);                                                                                \
        for (const auto& [values, text] : std::vector<Refusal>{__VA_ARGS__})                                           \
            EXPECT_EQ(operation(name, values), text) << ::testing::PrintToString(values);                              \
        EXPECT_EQ(list(name), before);                                                                                 \
    } while (false)

constexpr char extra[] = "Invalid or extra parameters in input request";

} // namespace mox::test
