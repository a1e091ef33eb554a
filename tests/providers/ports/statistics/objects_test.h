// Reads and changes objects by the names of their properties.
#pragma once

#include <variant>

#include "platform/switch/wwn.h"
#include "tarix/switch.h"
#include "tests/documents.h"
#include "tests/providers/ports/values.h"

namespace mox::test {

using Values = std::vector<std::pair<const char*, std::variant<int, std::string>>>;
using Expected = std::vector<std::pair<const char*, std::string>>;

// Joins the operation error and the object error. A property error is returned just when both are
// empty, and then the first one stands for the rest.
inline std::string errorOf(const MOX_Instance& object)
{
    const auto text = textOfError(object.operationError) + textOfError(object.objectError);
    return text.empty() && !object.propertyErrors.empty() ? textOfError(object.propertyErrors.front().error) : text;
}

// Compares values as text. A mismatch also prints the property name and the object's error, which
// often explains a missing value.
inline void expectValues(const InstancePtr& object, const Expected& expected)
{
    for (const auto& [name, value] : expected)
        EXPECT_EQ(valueIn(*object, name), value) << name << ' ' << errorOf(*object);
}

template <tarix::Preset preset>
class ObjectsTest : public SwitchTest {
protected:
    ObjectsTest() : SwitchTest(preset) {}

    // The prefix is added here, so callers pass the short name. The result is dereferenced, so the
    // class must exist.
    static const MOX_ClassEntry& classNamed(const std::string& name)
    {
        return *MOX_getClassByName(("Zorvant_" + name).c_str());
    }

    // Builds an instance of the class and sets the given values on it, without running any
    // operation. Property names must exist in the class.
    InstancePtr with(const std::string& className, const Values& values)
    {
        auto made = object(*classNamed(className).classId);
        for (const auto& [name, value] : values) {
            const auto& descriptor = *MOX_getPropertyIdByName(&made->classId, name);
            // The visitor passes on the int or the string that the variant holds, so the matching
            // overload of set is chosen.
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
            // Keys were already set by with; the remaining properties are added here to ask for
            // them.
            if (!row.id->isKey)
                property(&session, *made, *row.id);
        }
        // The call itself must succeed even when the object is refused; a refusal is found on the
        // object with errorOf.
        EXPECT_RESULT(entry.operations->get(&session, wwn, made.get()), MOX_SUCCESS, "");
        return made;
    }

    // Runs an operation and returns the error that it leaves on the object.
    std::string run(decltype(MOX_SetInstance)* operation, const InstancePtr& made)
    {
        // The operation reports success here as well, so an empty string returned by this method
        // is what tells that nothing was refused.
        EXPECT_RESULT(operation(&session, made.get(), wwn), MOX_SUCCESS, "");
        return errorOf(*made);
    }

    // Lists one property of each object.
    std::string listed(const std::string& className, const char* name)
    {
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstances(&session, classNamed(className).classId, wwn, &list), MOX_SUCCESS, "");
        std::string values;
        // The list is an array of pointers ended by a null one, and may itself be null when there
        // are no objects. The result is then an empty string.
        for (auto* item = list; item && *item; ++item)
            values += valueIn(**item, name) + errorOf(**item) + ' ';
        // The values were copied into the string, so the list can be freed before returning.
        freeList(list);
        return values;
    }

    std::string json(const std::string& className, const std::string& opcode = "EnumerateInstances", uint32_t flags = 0)
    {
        // Replaces the session flags and leaves them set, so later calls in the same test also run
        // in REST and JSON mode.
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | flags;
        return answerTo(session, wwn, requestFor(classNamed(className), Form::Json, opcode)).reply;
    }

    void useRest() { session.flags = MOX_SESSION_REST; }
    static PortRecord& record(int port) { return tarix::model().records.ports[port]; }
    static std::string wwnOf(int port) { return wwnText(tarix::model().ports.at(port).wwn.data()); }
};

} // namespace mox::test
