#include "providers/monitoring/telemetry/telemetry.h"

#include "core/kit/query.h"

namespace mox::telemetry {

mox_obj_err_t telemetryError(int32_t code)
{
    char text[128] = {};
    tel_err2str(static_cast<int16_t>(code), text);
    return platformError(code, textOfField(text), MOX_ERROR, MOX_AREA_TELEMETRY);
}

MOX_Result answerWith(const ObjectRequest& request, int32_t code)
{
    if (code != TEL_OK)
        request.reportOperation(telemetryError(code));
    return success();
}

Allocated<Record> readConfiguration()
{
    auto record = newRecord<Record>();
    return getTelemetryConfig(record.get()) == 0 ? std::move(record) : nullptr;
}

std::optional<std::string_view> queriedApplication(const MOX_Session& session, ListBuilder& list)
{
    const auto query = singleQuery(session, "application-name");
    if (query.kind == SingleQuery::OtherName)
        fail(MOX_UNKNOWN_QUERY);
    if (query.kind == SingleQuery::Several)
        throw Failure{list.error(libraryError(MOX_INVALID_PARAMETER, "Multi-parameter queries are not supported"),
                                 MOX_OP_ENUMERATE_INSTANCES)};
    return query.kind == SingleQuery::Given ? std::optional(query.value) : std::nullopt;
}

} // namespace mox::telemetry
