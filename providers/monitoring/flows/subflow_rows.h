// Fills the rows that show the subflows of a flow's statistics.
#pragma once

#include "core/kit/provider.h"
#include "tarix/flow_data.h"

namespace mox {

// Which counters a section has.
enum StatsFlag : uint32_t {
    NO_STATISTICS = 0,
    FRAME_STATISTICS = 1, // received and sent
    SCSI_STATISTICS = 2,
    RECEIVE_STATISTICS = 4,
    TRANSMIT_STATISTICS = 8,
    SCSI_IO_STATISTICS = 16 | SCSI_STATISTICS,
    NVME_STATISTICS = 32,
};

// The entries that follow the header of a section. The count must have been checked.
template <typename Entry, typename Section>
std::span<const Entry> entriesOf(const Section& section)
{
    return {reinterpret_cast<const Entry*>(&section + 1), section.count};
}

// Both return the StatsFlag bits of a section, the first for Stats rows and the second for IO rows. The section must
// have an entry.
uint32_t statsFlagOf(const StatisticsSection&);
uint32_t mox_get_stats_flag(const StatisticsSection&);

struct Subflow {
    const StatisticsSection& section;
    size_t index;
    uint32_t statsFlag;
};

void mox_printFlowStatsInfo(MOX_Session*, MOX_Instance& row, const Subflow&);
void mox_fillIOStats(MOX_Session*, MOX_Instance& row, const Subflow&);
void mox_fillNVMeStats(MOX_Session*, MOX_Instance& row, const Subflow&);

std::string subFlowText(SubFlowKind, const FlowDefinition*, const void* section, size_t index);

} // namespace mox
