// Logical fabrics, and what logical switches have to do with them.
#include <string_view>

#include "tarix/lf.h"
#include "tarix/ls.h"
#include "tarix/standin/call.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

int lf_compatible()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.virtualFabrics;
}

int lf_mgr_get_all_llink_info(MOX_LfmRecord* record, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(ls_mgr_get_ls_id(record->fabricId));
    if (!asked || (record->command != LFM_ENABLE_LISLS && record->command != LFM_LISL_USE))
        return -1;
    bool& used = asked->part<SwitchSettings>().logicalIsls;
    used |= record->command == LFM_ENABLE_LISLS;
    record->state = used;
    return 0;
}

int ls_set_attribute(int logicalSwitch, const char* name, const char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* asked = findSwitch(logicalSwitch);
    if (!asked || std::string_view(name) != "LF")
        return -1;
    asked->usesBaseSwitch = std::string_view(text) == "1";
    return 0;
}

int ls_mgr_get_all_ls_info(MOX_LsInfo* out, int room)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    int count = 0;
    for (const auto& [number, one] : model().switches)
        if (count < room)
            out[count++] = {number, one.fabricId};
    return count;
}
