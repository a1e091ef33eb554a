// Logical fabrics: those of the logical switches that use the base switch.
#include <algorithm>

#include "tarix/lf.h"
#include "tarix/ls.h"
#include "tarix/standin/ag_vf/logical_links.h"
#include "tarix/standin/call.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

namespace {

// The position in this list is the index by which LFM_FABRIC asks for a fabric. The pointers refer
// to the switches in the model, not to copies.
std::vector<const LogicalSwitch*> logicalFabrics()
{
    std::vector<const LogicalSwitch*> found;
    for (const auto& [number, one] : model().switches)
        if (one.usesBaseSwitch)
            found.push_back(&one);
    return found;
}

int describeLinks(const LogicalLinks& state, MOX_LfmRecord* records, size_t room)
{
    // Too little room fails before anything is written: 4 links with room for 3 records give -1
    // and leave the records untouched.
    if (state.links.size() > room)
        return -1;
    for (const LogicalLink& link : state.links) {
        records->port = link.port;
        records->state = link.state;
        // The increment takes effect after this record's address is formed, so the copy still goes
        // into the current record.
        std::ranges::copy(link.neighbour, records++->neighbourWwn);
    }
    return 0;
}

} // namespace

int lf_compatible()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.virtualFabrics;
}

int lf_mgr_get_all_llink_info(MOX_LfmRecord* record, int size)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto fabrics = logicalFabrics();
    if (record->command == LFM_COUNT_FABRICS) {
        record->fabrics = fabrics.size();
        return 0;
    }
    // The fabrics field is an index on input here: with 2 fabrics, 0 and 1 are valid and 2 gives
    // -1. The links count that it returns tells a caller how many records LFM_LINKS needs.
    if (record->command == LFM_FABRIC) {
        if (size_t(record->fabrics) >= fabrics.size())
            return -1;
        record->fabricId = fabrics[record->fabrics]->fabricId;
        record->links = fabrics[record->fabrics]->part<LogicalLinks>().links.size();
        return 0;
    }

    const LogicalSwitch* asked = findSwitch(ls_mgr_get_ls_id(record->fabricId));
    if (!asked)
        return -1;
    switch (record->command) {
    case LFM_LINKS:
        // The size is in bytes, so it is divided into whole records. The answer overwrites the
        // request from its first record on.
        return describeLinks(asked->part<LogicalLinks>(), record, size / sizeof *record);
    case LFM_ENABLE_LISLS:
        asked->part<SwitchSettings>().logicalIsls = true;
        return 0;
    case LFM_LISL_USE:
        record->state = asked->part<SwitchSettings>().logicalIsls;
        return 0;
    default:
        return -1;
    }
}

int fswitchLifGetChildAll(int logicalPort, int32_t children[LFM_CHILD_LIMIT], int* master)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Only carriers that the current logical switch owns are reported. Carriers beyond
    // LFM_CHILD_LIMIT are dropped without an error, and the first one found becomes the master, or
    // -1 if there is none.
    int count = 0;
    for (const LogicalSwitch* one : logicalFabrics())
        for (const LogicalLink& link : one->part<LogicalLinks>().links)
            for (const int port : link.carriers)
                if (link.port == logicalPort && ownerOf(port) == environment().logicalSwitch && count < LFM_CHILD_LIMIT)
                    children[count++] = port;
    *master = count ? children[0] : -1;
    return count;
}
