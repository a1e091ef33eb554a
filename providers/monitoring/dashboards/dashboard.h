// The records that several dashboards read, and texts for their keys and values.
#pragma once

#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_dashboard.h"

namespace mox {

// A record of the monitoring library, or the error if it could not be read.
template <typename Record>
struct Fetched {
    Allocated<Record> record;
    mox_obj_err_t error{};
};

inline mox_obj_err_t dashboardError(int32_t code, std::string_view text = "dbRuleDataGet failed")
{
    return platformError(code, text, MOX_ERROR, MOX_AREA_FABRIC);
}

Fetched<dbRuleData> fetchFiredRules(DashboardView = DB_SUMMARY, time_t start = 0);
Fetched<congData> fetchCongestion();

// Whether the entry has samples and belongs to a usable port of the current logical switch.
bool isReportable(const PortCongestion&);

inline std::string keyText(const MemberKey& key)
{
    char text[512] = {};
    gmMemberKeyToString(&key, text, sizeof text);
    return std::string(textOfField(text));
}

inline std::string valueText(const MdValue& value)
{
    char text[512] = {};
    msFormatGenericDataIntoString(&value, text, sizeof text, MD_VALUE_WITH_UNIT);
    return std::string(textOfField(text));
}

} // namespace mox
