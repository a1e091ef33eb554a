// The switch that the fuzzer's documents go to, all the way down to the providers.
#pragma once

#include <sched.h>

#include <cstring>

#include <mox/records.h>

#include "moxd/inventory.h"
#include "platform/system/settle.h"
#include "tarix/standin/control.h"
#include "tests/documents.h"

namespace mox::test {

class FuzzedSwitch {
public:
    FuzzedSwitch()
    {
        // Some classes connect to the host that a request names: here there is none to reach.
        if (unshare(CLONE_NEWNET) != 0) {
            perror("the fuzzer runs only in a network namespace of its own");
            exit(2);
        }
        settleAtOnce();
        local_moxdGetAllEmObj = moxd::copyObjects;
        local_moxdGetEmChassisObject = moxd::copyChassis;
    }

    // The document's length picks the session's flags, so that a finding can be repeated.
    void answer(const std::string& document, bool isJson)
    {
        constexpr uint32_t flags[] = {0, MOX_SESSION_REST, MOX_SESSION_REST | MOX_SESSION_STREAM,
                                      MOX_SESSION_REST | MOX_SESSION_SKIP_UNKNOWN};
        if (documents++ % documentsPerSwitch == 0)
            renew();
        session.flags = flags[document.size() % std::size(flags)];
        answerTo(session, wwn, document, isJson);
    }

    MOX_Session session{};

private:
    static constexpr size_t documentsPerSwitch = 500; // their changes add up

    void renew()
    {
        if (switches > 0)
            MOX_Cleanup();
        const auto presets = tarix::allPresets();
        tarix::reset(presets[switches++ % presets.size()]);
        session = {};
        MOX_Initialize("moxd", &session, nullptr, wwn); // under this name nothing is handed on to the daemon
    }

    uint8_t wwn[8]{};
    size_t documents = 0;
    size_t switches = 0;
};

inline FuzzedSwitch& fuzzedSwitch()
{
    static FuzzedSwitch instance;
    return instance;
}

} // namespace mox::test
