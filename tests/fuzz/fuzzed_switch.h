// The simulated switch that the fuzzer's documents are sent to. TARIX_PRESET names its preset.
#pragma once

#include <sched.h>

#include <mox/records.h>

#include "moxd/inventory.h"
#include "platform/system/settle.h"
#include "tarix/standin/control.h"
#include "tarix/switch.h"
#include "tests/documents.h"

namespace mox::test {

class FuzzedSwitch {
public:
    FuzzedSwitch()
    {
        // Some classes connect to a host that the request names. Without a network none can be reached.
        if (unshare(CLONE_NEWNET) != 0) {
            perror("the fuzzer runs only in a network namespace of its own");
            exit(2);
        }
        settleAtOnce();
        local_moxdGetAllEmObj = moxd::copyObjects;
        local_moxdGetEmChassisObject = moxd::copyChassis;
        start();
    }

    void renew()
    {
        for (const auto& [number, logicalSwitch] : tarix::model().switches) {
            setMySwitch(number);
            MOX_Cleanup();
        }
        start();
    }

    // The number of blanks at the document's end decides on the logical switch.
    Answer answer(const std::string& document, uint32_t flags)
    {
        const int number = static_cast<int>(document.size() - 1 - document.find_last_not_of(' '));
        setMySwitch(tarix::model().switches.contains(number) ? number : 0);
        uint8_t wwn[8];
        session = {};
        MOX_Initialize("moxd", &session, nullptr, wwn); // this name keeps the library from using the daemon
        session.flags = flags;
        for (const auto& [place, logicalSwitch] : tarix::model().switches)
            session.fabricIds[place] = logicalSwitch.fabricId;
        return answerTo(session, wwn, document);
    }

    MOX_Session session{};

private:
    void start()
    {
        const char* name = getenv("TARIX_PRESET");
        tarix::reset(tarix::findPreset(name ? name : "").value_or(tarix::Preset::FixedPort));
        setMySwitch(0);
        uint8_t wwn[8];
        MOX_Initialize("moxd", &session, nullptr, wwn);
    }
};

} // namespace mox::test
