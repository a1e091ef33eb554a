// Helpers for requests to the services beside the monitoring suite.
#pragma once

#include <mox/classes/monitoring_collections.h>
#include <mox/classes/monitoring_devices.h>
#include <mox/classes/monitoring_optimizer.h>
#include <mox/classes/monitoring_telemetry.h>
#include <mox/monitoring.h>

#include "core/requests/extrinsic.h"
#include "tests/providers/monitoring/monitoring_test.h"

namespace mox::test {

class ServicesTest : public MonitoringTest {
protected:
    using MonitoringTest::MonitoringTest;
    using Query = std::vector<std::pair<std::string, std::string>>;

    // Calls the method that has the name of its parameters' class.
    std::string call(const MOX_ClassId& id, const Fields& fields)
    {
        const auto parameters = request(id, fields);
        MOX_Instance* objects[] = {parameters.get(), nullptr};
        MOX_Operation operation{};
        operation.objects.instances = objects;
        operation.objects.count = 1;
        copyText(operation.opname, id.name + strlen("Zorvant_"));
        return outcome(mox_ExecuteExtrinsicOp(&session, wwn, operation), *parameters);
    }

    // The values of one property in all listed objects, as "a b", or the error.
    std::string column(const MOX_ClassId& id, const std::string& name, Query query = {})
    {
        std::vector<MOX_QueryParameter> parameters;
        for (auto& [key, value] : query)
            parameters.push_back({key.data(), value.data()});
        session.queries = parameters.data();
        session.queryCount = static_cast<int32_t>(parameters.size());
        MOX_InstanceList out = nullptr;
        const auto result = MOX_EnumerateInstances(&session, &id, wwn, &out);
        session.queries = nullptr;
        session.queryCount = 0;
        std::string text = failed(result) ? format("%x %s", result.code, result.text) : "";
        for (auto& row : take(out))
            text += (text.empty() ? "" : " ") + row["error"] + row[name];
        return text;
    }
};

} // namespace mox::test
