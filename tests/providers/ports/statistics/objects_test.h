// Reads and changes objects by the names of their properties.
#pragma once

#include <variant>

#include "platform/switch/wwn.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/fixture.h"

namespace mox::test {

using Values = std::vector<std::pair<const char*, std::variant<int, std::string>>>;
using Expected = std::vector<std::pair<const char*, std::string>>;

// A property's value as text, or "-" when it has none.
inline std::string valueIn(const MOX_Instance& object, const char* name)
{
    const auto* property = object.find(name);
    if (!property || property->unsupported)
        return "-";
    std::string list;
    switch (property->id->type) {
    case mox_ptype_string:
        return std::string(textOf(*property));
    case mox_ptype_real32:
        return format("%g", property->value.real32);
    case mox_ptype_string_array:
        for (const auto& text : textsOf(*property))
            list += text + ';';
        return list;
    case mox_ptype_valuemap_array:
        for (const auto& entry : mapsOf(*property))
            list += format("%s=%s;", entry.mapId, entry.value);
        return list;
    default:
        return std::to_string(integerOf(*property));
    }
}

inline std::string errorOf(const MOX_Instance& object)
{
    const auto text = textOfError(object.operationError) + textOfError(object.objectError);
    return text.empty() && !object.propertyErrors.empty() ? textOfError(object.propertyErrors.front().error) : text;
}

inline void expectValues(const InstancePtr& object, const Expected& expected)
{
    for (const auto& [name, value] : expected)
        EXPECT_EQ(valueIn(*object, name), value) << name << ' ' << errorOf(*object);
}

template <tarix::Preset preset>
class ObjectsTest : public SwitchTest {
protected:
    ObjectsTest() : SwitchTest(preset) {}

    static const MOX_ClassEntry& classNamed(const std::string& name)
    {
        return *MOX_getClassByName(("Zorvant_" + name).c_str());
    }

    InstancePtr with(const std::string& className, const Values& values)
    {
        auto made = object(*classNamed(className).classId);
        for (const auto& [name, value] : values) {
            const auto& descriptor = *MOX_getPropertyIdByName(&made->classId, name);
            std::visit([&](const auto& given) { set(&session, *made, descriptor, given); }, value);
        }
        return made;
    }

    // Reads an object with all of its properties.
    InstancePtr get(const std::string& className, const Values& keys)
    {
        auto made = with(className, keys);
        const auto& entry = classNamed(className);
        for (const auto& row : std::span(entry.properties, *entry.numProperties)) {
            if (!row.id->isKey)
                property(&session, *made, *row.id);
        }
        EXPECT_RESULT(entry.operations->get(&session, wwn, made.get()), MOX_SUCCESS, "");
        return made;
    }

    // Runs an operation and returns the error that it leaves on the object.
    std::string run(decltype(MOX_SetInstance)* operation, const InstancePtr& made)
    {
        EXPECT_RESULT(operation(&session, made.get(), wwn), MOX_SUCCESS, "");
        return errorOf(*made);
    }

    // Lists one property of each object.
    std::string listed(const std::string& className, const char* name)
    {
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, classNamed(className).classId, wwn, &list), MOX_SUCCESS, "");
        std::string values;
        for (auto* item = list; item && *item; ++item)
            values += valueIn(**item, name) + errorOf(**item) + ' ';
        freeList(list);
        return values;
    }

    std::string json(const std::string& className, const std::string& opcode = "EnumerateInstances", uint32_t flags = 0)
    {
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | flags;
        return answerTo(session, wwn, requestFor(classNamed(className), Form::Json, opcode), true).reply;
    }

    void useRest() { session.flags = MOX_SESSION_REST; }
    static PortRecord& record(int port) { return tarix::model().records.ports[port]; }
    static std::string wwnOf(int port) { return wwnText(tarix::model().ports.at(port).wwn.data()); }
};

} // namespace mox::test
