// The records that several dashboards read, and the texts of what they hold.
#pragma once

#include "providers/monitoring/monitoring_library.h"
#include "tarix/md_dashboard.h"

namespace mox {

// A record of the library, or why there is none.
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

// It has samples, and is a usable port of this logical switch.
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
