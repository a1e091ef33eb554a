// Calls the methods of a switch that settles at once, and polls those that go on in the background.
#pragma once

#include <filesystem>

#include "platform/system/files.h"
#include "platform/system/settle.h"
#include "tarix/standin/files.h"
#include "tests/objects.h"

namespace mox::test {

inline bool exists(const std::string& place)
{
    return std::filesystem::exists(tarix::path(place));
}

class MaintenanceTest : public ObjectTest {
protected:
    explicit MaintenanceTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset) { settleAtOnce(); }

    // Returns the status that a REST client gets when it polls a download.
    Object poll(const char* method)
    {
        MOX_AsyncRecord record{};
        record.id = mox_get_static_asyncId(method);
        copyText(record.methodName, method);
        MOX_Session rest = session;
        rest.flags = MOX_SESSION_REST;
        MOX_Instance* status = nullptr;
        result = mox_createAsyncResponseObject(&rest, &record, &status);
        return shown(*InstancePtr(status));
    }
};

} // namespace mox::test
