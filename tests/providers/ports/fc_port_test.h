// Reads and changes FC ports, which are named as in "0/5".
#pragma once

#include <mox/classes/ports_fc_port.h>

#include "tests/objects.h"

namespace mox::test {

class FcPortTest : public ObjectTest {
protected:
    explicit FcPortTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset) {}

    std::string change(const std::string& port, const Values& values)
    {
        return ObjectTest::change("SwitchFCPort", named(port, values));
    }
    // Reads the whole port, edits some of its values, and sends all back.
    std::string edit(const std::string& port, const Values& edited)
    {
        return ObjectTest::edit("SwitchFCPort", named(port, {}), edited);
    }
    // Returns one value, "-" if the port has none, or the errors.
    std::string value(const std::string& port, const std::string& property)
    {
        return columns({read("SwitchFCPort", named(port, {{property, ""}}))}, property)[0];
    }

    static tarix::Port& model(int port) { return tarix::model().ports.at(port); }
    static PortRecord& record(int port) { return tarix::model().records.ports[port]; }

private:
    static Values named(const std::string& port, const Values& values) { return Values{{"SlotPort", port}} + values; }
};

} // namespace mox::test
