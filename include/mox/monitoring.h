// Building blocks of the monitoring classes, for class modules and other programs on the switch. The records are
// those of the switch OS.
#pragma once

#include <mox/instance.h>

struct FlowMonitorBlock;
struct FpiProfile;
struct StatisticsSection;
struct TopTalkingFlow;

#pragma GCC visibility push(default)
extern "C" {

// Adds the key of Zorvant_PELKConfig.
MOX_Result mox_pelkcfg_set_keyprop(const uint8_t switchWwn[8], MOX_Session*, MOX_Instance*);

// Each adds properties to a Zorvant_FPIPolicy; a failure is an error of the object too. States: 4 oversubscription,
// 5 performance impact, any other frame loss.
MOX_Result mox_fill_fpi_stthresh_prop(MOX_Session*, MOX_Instance**, const FpiProfile*, int32_t state);
MOX_Result mox_fill_fpi_policy_prop(MOX_Session*, MOX_Instance**, const char* name);
MOX_Result mox_fill_fpi_action_prop(MOX_Session*, MOX_Instance**, const FpiProfile*, const char* parameter);
// The same for the active profiles of a Zorvant_PELKConfig.
MOX_Result mox_fill_fpi_pol_fport(MOX_Session*, MOX_Instance**, const char* name);
MOX_Result mox_fill_fpi_pol_eport(MOX_Session*, MOX_Instance**, const char* name);
MOX_Result mox_fill_fpi_not_supported(void);

// For a Zorvant_Trevane_Stats_Ios. The first does nothing; the second adds the SCSI counters of one entry.
MOX_Result mox_fillBriefStats(void);
MOX_Result mox_fillR4BriefStats(MOX_Session*, MOX_Instance*, int32_t entry, const StatisticsSection*);
// Puts the values of one size bucket (0 to 3; more: all sizes) at their place in a value-map array. Group 0 has five
// values on IO counts, group 1 six on times.
MOX_Result mox_print_IO_stats(MOX_Property*, const uint64_t values[6], uint32_t bucket, uint32_t group);
// Adds RDStatusTime, RD1RespTime, RDIOCount and RDPendingIOs. The values are pairs, for the last six seconds and for
// all the time: longest completion, longest first response, average IOs a second, most pending IOs.
MOX_Result mox_printBriefStats(MOX_Session*, MOX_Instance*, const uint64_t values[8]);

// A Zorvant_TopTalkingFlows. After a failure the caller frees what there is of the object.
MOX_Result mox_CreateTopTalkingFlows(MOX_Session*, const uint8_t* targetWwn, const TopTalkingFlow*, MOX_Instance** out);
int32_t handlePorterr(void); // 0

// Frees the objects of a NULL-terminated array, but not the array.
void mox_free_associate_obj(MOX_Session*, MOX_InstanceList*);

// Of the traffic optimizer's profiles, by their id.
struct MOX_ProfileDescription {
    int32_t id;
    char description[1536];
    char useCase[1536];
};
extern const MOX_ProfileDescription predef_profile_desc_table[4];

// The flow monitor's shared memory; NULL until it has been needed.
extern FlowMonitorBlock* gFlowDataPtr;

// Fills a Zorvant_partialperformancegroup with the domains that report the group of its name as partial.
MOX_Result mox_GetPGStateInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);

// Read objects of Zorvant_Threshold, whose own operations only change them.
MOX_Result mox_GetThresholdInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);
MOX_Result mox_EnumerateThresholdInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                           MOX_InstanceList* out);

} // extern "C"
#pragma GCC visibility pop
