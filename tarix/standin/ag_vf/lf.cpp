// Logical fabrics, and how logical switches use them.
#include <string_view>

#include "tarix/lf.h"
#include "tarix/ls.h"
#include "tarix/standin/call.h"

using namespace tarix;

int lf_compatible()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.virtualFabrics;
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
