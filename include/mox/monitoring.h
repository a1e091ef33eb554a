// Functions that build objects of the monitoring classes from records of the switch OS, for class modules and other
// programs on the switch.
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

// Add properties to a Zorvant_FPIPolicy. A failure is returned and also becomes an error of the object. The state is 4
// for oversubscription, 5 for a performance impact; any other number stands for frame loss.
MOX_Result mox_fill_fpi_stthresh_prop(MOX_Session*, MOX_Instance**, const FpiProfile*, int32_t state);
MOX_Result mox_fill_fpi_policy_prop(MOX_Session*, MOX_Instance**, const FpiProfile*, int32_t unused, const char* name);
MOX_Result mox_fill_fpi_action_prop(MOX_Session*, MOX_Instance**, const FpiProfile*, int32_t unused,
                                    const char* parameter);
// Add the names of the active profiles to a Zorvant_PELKConfig.
MOX_Result mox_fill_fpi_pol_fport(MOX_Session*, MOX_Instance**, const char* name);
MOX_Result mox_fill_fpi_pol_eport(MOX_Session*, MOX_Instance**, const char* name);
MOX_Result mox_fill_fpi_not_supported(void);

// The first does nothing. The second adds the SCSI counters of one entry to a Zorvant_Trevane_Stats_Ios.
MOX_Result mox_fillBriefStats(void);
MOX_Result mox_fillR4BriefStats(MOX_Session*, MOX_Instance*, int32_t entry, const StatisticsSection*);
// Stores the values for one range of I/O sizes in a value-map array. Bucket 0 to 3 is a range, any other number stands
// for all sizes. Group 0 has five values that count I/Os, group 1 has six times.
MOX_Result mox_print_IO_stats(MOX_Property*, const uint64_t values[6], uint32_t bucket, uint32_t group);
// Adds RDStatusTime, RD1RespTime, RDIOCount and RDPendingIOs. Each takes two values, one for the last six seconds and
// one since the start: the longest time to completion, the longest time to the first response, the average number of
// I/Os a second, and the highest number of pending I/Os.
MOX_Result mox_printBriefStats(MOX_Session*, MOX_Instance*, const uint64_t values[8]);

// Makes a Zorvant_TopTalkingFlows. On failure *out may still hold an object, for the caller to free.
MOX_Result mox_CreateTopTalkingFlows(MOX_Session*, const uint8_t* targetWwn, const TopTalkingFlow*, MOX_Instance** out);
int32_t handlePorterr(void); // 0

// Frees the objects of a NULL-terminated array, but not the array.
void mox_free_associate_obj(MOX_Session*, MOX_InstanceList*);

// Texts about the predefined profiles of the traffic optimizer, indexed by the profile's id.
struct MOX_ProfileDescription {
    int32_t id;
    char description[1536];
    char useCase[1536];
};
extern const MOX_ProfileDescription predef_profile_desc_table[4];

// The shared memory of the flow monitor. NULL until it is first used.
extern FlowMonitorBlock* gFlowDataPtr;

// Fills a Zorvant_partialperformancegroup: the domains on which the performance group of that name is only partly
// active.
MOX_Result mox_GetPGStateInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);

// Read objects of Zorvant_Threshold. Requests can only change them.
MOX_Result mox_GetThresholdInstance(MOX_Session*, const uint8_t* targetWwn, MOX_Instance*);
MOX_Result mox_EnumerateThresholdInstances(MOX_Session*, const MOX_ClassId*, const uint8_t* targetWwn,
                                           MOX_InstanceList* out);

} // extern "C"
#pragma GCC visibility pop
