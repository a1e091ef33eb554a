// The switch and each class of its settings have a single object. These tests leave out its class and its keys.
#pragma once

#include "tests/objects.h"
#include <mox/classes/switch.h>

namespace mox::test {

// A change of one property, its errors, and the value afterwards. NULL stands for the new value, or for the old one if
// there are errors.
struct Case {
    std::string property;
    std::string value;
    std::string errors = "";
    const char* reads = nullptr;
};

class SwitchObjectTest : public ObjectTest {
protected:
    explicit SwitchObjectTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset) {}

    std::string about = "Switch"; // the class

    std::string change(const Values& values) { return ObjectTest::change(about, withKeys(values)); }
    // Reads these properties, or all of them.
    Object read(const Values& properties = {}) { return ObjectTest::read(about, withKeys(properties)); }
    // Returns one value, "-" if it is left out, or the errors of the object.
    std::string value(const std::string& property) { return columns({read({{property, ""}})}, property)[0]; }

    void expectValues(const Values& expected)
    {
        Values properties = expected;
        for (auto& [name, value] : properties)
            value.clear();
        EXPECT_PRED_FORMAT2(hasValues, read(properties), expected);
    }

    void expectChanges(const std::vector<Case>& cases)
    {
        for (const auto& [property, wanted, errors, reads] : cases) {
            SCOPED_TRACE(property + " = " + wanted);
            const auto before = value(property);
            EXPECT_EQ(change({{property, wanted}}), errors);
            EXPECT_EQ(value(property), reads ? reads : errors.empty() ? wanted : before);
            EXPECT_TRUE(isCommitted());
        }
    }

    Values withKeys(const Values& values)
    {
        if (about != "Switch")
            return values;
        MOX_InstanceList list = nullptr;
        EXPECT_RESULT(MOX_EnumerateInstanceKeys(&session, &ZORVANT_SWITCH_ID, wwn, &list), MOX_SUCCESS, "");
        const auto switches = shown(owned(list));
        EXPECT_EQ(switches.size(), 1u);
        return Values(switches.at(0).begin(), switches.at(0).end()) + values;
    }

    static bool isCommitted()
    {
        tarix::journal(tarix::Event::Run); // reading the journal also applies the effects of commands
        return tarix::currentSwitch()->config == tarix::currentSwitch()->committedConfig;
    }
    static void disable() { tarix::setSwitchEnabled(*tarix::currentSwitch(), false); }
    static Texts events() { return tarix::journal(tarix::Event::Raised); }
};

class ChassisObjectTest : public SwitchObjectTest {
protected:
    ChassisObjectTest() : SwitchObjectTest(tarix::Preset::Chassis) {}
};

} // namespace mox::test
