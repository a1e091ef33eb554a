// Requests to the monitoring classes, as REST clients make them.
#pragma once

#include "tarix/standin/model.h"
#include "tarix/standin/monitoring/observations.h"
#include "tarix/standin/monitoring/store.h"
#include "tests/objects.h"

namespace mox::test {

class MonitoringTest : public ObjectTest {
protected:
    explicit MonitoringTest(tarix::Preset preset = tarix::Preset::FixedPort) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }

    template <typename State>
    static State& state()
    {
        return tarix::findSwitch(0)->part<State>();
    }

    // Errors of the monitoring library go by their codes.
    std::string errorText(const MOX_ErrorHalf& error) const override
    {
        if (error.area != MOX_AREA_PELK || error.rc <= 0 || !*error.desc)
            return textOfHalf(error);
        return std::to_string(error.rc) + (error.severity == MOX_WARNING ? " (warning)" : "");
    }
};

} // namespace mox::test
