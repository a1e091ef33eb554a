// Statistics, trunks and modules of the ports.
#pragma once

#include "platform/switch/wwn.h"
#include "tests/documents.h"
#include "tests/objects.h"

namespace mox::test {

template <tarix::Preset preset = tarix::Preset::FixedPort>
class StatisticsTest : public ObjectTest {
protected:
    StatisticsTest() : ObjectTest(preset) {}

    // Lists a class in JSON, in a session with another flag such as MOX_SESSION_STREAM.
    std::string listedWith(uint32_t flag, const std::string& name)
    {
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON | flag;
        const auto& entry = *MOX_getClassByName(("Zorvant_" + name).c_str());
        return answerTo(session, wwn, requestFor(entry, Form::Json, "EnumerateInstances")).reply;
    }

    void useRest() { session.flags = MOX_SESSION_REST; }
    static PortRecord& record(int port) { return tarix::model().records.ports[port]; }
    static std::string wwnOf(int port) { return wwnText(tarix::model().ports.at(port).wwn.data()); }
};

} // namespace mox::test
