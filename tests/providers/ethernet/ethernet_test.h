// Requests to the classes of Ethernet ports, of extension ports and of what runs on them.
#pragma once

#include "tarix/standin/ethernet/ethernet_service.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ethernet/interfaces.h"
#include "tests/objects.h"

namespace mox::test {

class EthernetTest : public ObjectTest {
protected:
    explicit EthernetTest(tarix::Preset preset = tarix::Preset::Chassis) : ObjectTest(preset) {}

    void asRest() { session.flags = MOX_SESSION_REST; }
    void asPlain() { session.flags = 0; }

    static auto& extension() { return tarix::model().part<tarix::Extension>(); }
    static auto& service() { return tarix::model().part<tarix::EthernetInterfaces>(); }
    static void cutRepliesAt(size_t size) { tarix::model().part<tarix::EthernetSwitch>().longestReply = size; }

    // Clients go by the codes, so they are shown, too.
    std::string errorText(const MOX_ErrorHalf& error) const override { return textWithCode(error); }

    // Lists the objects of a class when that fails. Returns the error, and the opcode that it names.
    std::string failedList(const std::string& name)
    {
        MOX_InstanceList found = nullptr;
        MOX_EnumerateInstances(&session, &make(name)->classId, wwn, &found);
        const auto objects = owned(found);
        return objects.empty() ? "no error"
                               : shown(*objects[0])["error"] + format(" (opcode %d)", objects[0]->operationErrorOpcode);
    }
};

} // namespace mox::test
