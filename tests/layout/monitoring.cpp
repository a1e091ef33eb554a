#include "tests/layout/statements.h"

#include "tarix/flow_data.h"
#include "tarix/flow_resources.h"
#include "tarix/ftc_gateway.h"
#include "tarix/md_collections.h"
#include "tarix/md_devices.h"
#include "tarix/md_policies.h"
#include "tarix/md_systems.h"
#include "tarix/telemetry_config.h"
#include "tarix/traffic_optimizer.h"

// ---- md.h
SIZE(SwitchHealth, 10'636);
AT(SwitchHealth, state, 4);
AT(SwitchHealth, contributors, 1033);
SIZE(PortLatencies, 14'404);
AT(PortLatencies, ports, 4);
FUNCTION(mapCliErrToStr, void(int, char*, int));

// ---- md_collections.h
SIZE(CollectionConfigRecord, 512'084);
AT(CollectionConfigRecord, name, 8);
AT(CollectionConfigRecord, isDeletion, 48);
AT(CollectionConfigRecord, services, 68);
AT(CollectionConfigRecord, members, 80);

// ---- md_dashboard.h
SIZE(MemberKey, 16);
SIZE(DashboardTime, 8);
SIZE(FiredRule, 2168);
AT(FiredRule, lastFired, 76);
AT(FiredRule, objectCount, 600);
AT(FiredRule, objects, 608);
SIZE(FiredRule::Object, 312);
AT(FiredRule::Object, value, 16);
AT(FiredRule::Object, name, 52);
AT(dbRuleData, triggered, 40);
AT(dbRuleData, categories, 152);
SIZE(dbRuleData::Category, 336'048);
AT(dbRuleData::Category, rules, 8);
AT(dbRuleData, started, 4'704'824);

SIZE(CongestionSample, 12);
SIZE(congData, 14'802'944);
SIZE(PortCongestion, 14'456);
AT(PortCongestion, portInSlot, 4);
AT(PortCongestion, newest, 44);
AT(PortCongestion, creditStallNext, 52);
AT(PortCongestion, creditStall, 56);
AT(PortCongestion, oversubscription, 7256);

SIZE(HistoryEntry, 48);
AT(HistoryEntry, value, 16);
SIZE(FrontEndHistory, 30'728);
AT(FrontEndHistory, entries, 8);
SIZE(BackEndHistory, 69'128);
SIZE(PortHistory::Day, 1'345'288);
AT(PortHistory::Day, backEnd, 860'384);
SIZE(PortHistory, 9'417'016);

SIZE(EnvironmentDetails, 1008);
AT(EnvironmentDetails, flash, 156);
AT(EnvironmentDetails, blades, 188);
AT(EnvironmentDetails, airflow, 196);
AT(EnvironmentDetails, expiredCertificates, 236);
AT(EnvironmentDetails, temperatureSensors, 276);
AT(EnvironmentDetails, errorPorts, 304);
AT(EnvironmentDetails, coreBlades, 352);
AT(EnvironmentDetails, r5TemperatureSensors, 932);
AT(EnvironmentDetails, marginalSfps, 940);

AT(MemberKeys, count, 4);
AT(MemberKeys, keys[1], 8 + 48);
SIZE(FencedCircuits, 20'488);
AT(FencedCircuits, keys, 8);
SIZE(QuarantinedPorts, 18'004);
AT(QuarantinedPorts, names, 4);
FUNCTION(mdGetSddqData, void(QuarantinedPorts*));
FUNCTION(sddqShow, void(char*, int));
SIZE(AVQDeviceRecord, 28);
AT(AVQDeviceRecord, userPort, 20);

// ---- md_devices.h
SIZE(AgAVQDeviceRecord, 20);
AT(AgAVQDeviceRecord, userPort, 12);

// ---- md_policies.h
SIZE(QMTRuleRecord, 1504);
AT(QMTRuleRecord, marker, 8);
AT(QMTRuleRecord, name, 17);
AT(QMTRuleRecord, logicalOperator, 460);
AT(QMTRuleRecord, libraryText, 990);
AT(QMTRuleRecord, isPredefined, 1080);
AT(QMTRuleRecord, leavesPolicy, 1088);
AT(QMTRuleRecord, severity, 1118);
AT(QMTRuleRecord, unquarantineTimeout, 1332);
AT(QMTRuleRecord, defaultActions, 1361);
SIZE(QMTPolicyRecord, 40'324);
AT(QMTPolicyRecord, name, 4);
AT(QMTPolicyRecord, operation, 40'188);
AT(QMTPolicyRecord, source, 40'192);
SIZE(QMTActiveRuleLists, 120'492);
AT(QMTActiveRuleLists, unmonitored, 40'188);
AT(QMTActiveRuleLists, system, 80'339);
SIZE(MdRestoreRequest, 40'156);
AT(MdRestoreRequest, name, 4);
SIZE(g_typeKeyMap, 26 * 76);
AT(MdGroupTypeName, type, 64);
SIZE(QMTGroupRecord, 62'572);
AT(QMTGroupRecord, type, 4);
AT(QMTGroupRecord, feature, 20);
AT(QMTGroupRecord, members, 90);
AT(QMTGroupRecord, removed, 36'957);
AT(QMTGroupRecord, isModifiable, 62'564);
SIZE(QMTPauseRecord, 13'332);
AT(QMTPauseRecord, action, 4);
AT(QMTPauseRecord, members, 12);

// ---- md_settings.h
SIZE(MdAction, 72);
AT(MdAction, restWord, 33);
AT(MdAction, bit, 68);
SIZE(MdMailRecord, 1852);
AT(MdMailRecord, operation, 4);
AT(MdMailRecord, sender, 1722);
FUNCTION(mdGetGlobalQtConfig, void(uint32_t*));
SIZE(FpiState, 120);
AT(FpiState, thresholds, 36);
SIZE(FpiProfile, 956);
AT(FpiProfile, portKinds, 36);
AT(FpiProfile, flags, 44);
AT(FpiProfile, actionParam, 81);
AT(FpiProfile, oversubscription, 596);
AT(FpiProfile, frameLoss, 836);
AT(FpiProfileList, count, 4);
AT(FpiProfileList, profiles, 8);
FUNCTION(md_get_fpi_state_thresh, void(const char*, FpiProfile*));
SIZE(QMTProfile, 132);
AT(QMTProfile, name, 4);
AT(QMTProfile, threshold, 40);
AT(QMTProfile, description, 44);
SIZE(QMTProfileList, 19'020);
AT(QMTProfileList, count, 4);
AT(QMTProfileList, profiles, 8);

// ---- md_systems.h
SIZE(MdTimeBase, 24);
AT(MdTimeBase, code, 4);
SIZE(MdUnit, 12);
SIZE(MonitoringSystem, 48);
AT(MonitoringSystem, timeBases, 16);
AT(MonitoringSystem, platformMask, 24);
AT(MonitoringSystem, unit, 36);

// ---- flow_data.h
AT(FlowDefinition, fields, 4);
SIZE(FlowFeatureStates, 44);
AT(FlowFeatureStates, statistics, 8);
SIZE(FlowData, 384);
AT(FlowData, generatorSize, 364);
AT(FlowData, statisticsSize, 372);
SIZE(GeneratorSection, 80);
AT(GeneratorSection, count, 24);
AT(GeneratorSection, option, 56);
AT(GeneratorSection, percentCompleteRuns, 64);
SIZE(GeneratorEntry, 192);
AT(GeneratorEntry, ends.sourceDevice, 8);
AT(GeneratorEntry, ends.destinationPort, 28);
AT(GeneratorEntry, received, 96);
AT(GeneratorEntry, csCtl, 112);
AT(GeneratorEntry, oxId, 184);
AT(MirrorSection, frames, 36);
AT(MirrorSection, transmitted, 44);
AT(MirrorSection, received, 52);
SIZE(StatisticsSection, 464);
AT(StatisticsSection, count, 36);
AT(StatisticsSection, ioKind, 432);
AT(StatisticsSection, stamp, 440);
SIZE(StatisticsEntry, 1512);
AT(StatisticsEntry, ends.sourceDevice, 8);
AT(StatisticsEntry, ends.lun, 32);
AT(StatisticsEntry, kind, 48);
AT(StatisticsEntry, fieldMask, 60);
AT(StatisticsEntry, sourceDomain, 84);
AT(StatisticsEntry, transmit, 120);
AT(StatisticsEntry, scsi, 184);
SIZE(FrameCounters, 32);
SIZE(ScsiCounters, 48);
SIZE(FlowDataRequest, 320);
AT(FlowDataRequest, now, 68);
AT(FlowDataRequest, sourceDevice, 132);
AT(FlowDataRequest, destinationDevice, 200);
AT(FlowDataRequest, lun, 300);

SIZE(WatchedFlow, 10);
AT(WatchedFlow, did, 6);
SIZE(TopFlows, 450);
AT(TopFlow, value, 10);
FUNCTION(tqGetTopFlows, void(TopFlows*));
AT(PortFlowMetadata, npiv_dev_count, 7);
AT(PortFlowMetadata, flow_count, 15);
AT(PortFlowMetadata, flows, 23);
SIZE(TopTalkingFlow, 16);
SIZE(TopTalkingFlow::Port, 8);

// ---- flow_resources.h
SIZE(FlowMonitorBlock, 16 * 610);
AT(FlowMonitorBlock, switches[0].state, 54);
ROOM(FlowResourceCounts, 20);
AT(FlowResourceCounts, itlMaximum, 16);
FUNCTION(tqGetMonDefaultItItlCount, void(FlowResourceCounts*));
FUNCTION(tq_shmGetResourceCount, void(uint32_t*, uint32_t*, uint32_t*, uint32_t*));

// ---- ftc_gateway.h
SIZE(FtcAgFportEntry, 152);
AT(FtcAgFportEntry, nPortSignals, 20);
AT(FtcAgFportEntry, nPortFaults, 44);
AT(FtcAgFportEntry, congestion, 56);
AT(FtcAgFportEntry, appliedSignals, 68);
AT(FtcAgFportEntry, fPortFaults, 92);
AT(FtcAgFportEntry, fPortSignals, 124);
SIZE(FtcAgNportEntry, 16);
AT(FtcAgNportEntry, flags, 12);

// ---- telemetry_config.h
SIZE(TelemetrySchemaEntry, 185);
SIZE(TelemetryStreamEntry, 200);
AT(TelemetryStreamEntry, state, 152);
AT(TelemetryStreamEntry, application, 164);
SIZE(TelemetryProfileEntry, 260);
AT(TelemetryProfileEntry, interval, 156);
AT(TelemetryProfileEntry, configuredState, 212);
AT(TelemetryProfileEntry, application, 224);
SIZE(TelemetryConfigRecord, 47'428);
AT(TelemetryConfigRecord, streamServers, 928);
AT(TelemetryConfigRecord, profiles, 1928);
AT(TelemetryConfigRecord, schemaServerCount, 47'412);

// ---- traffic_optimizer.h
SIZE(TOProfileRecord, 112);
AT(TOProfileRecord, name, 48);
SIZE(TOScheduleRecord, 12);
SIZE(TOProfileConfig, 4428);
AT(TOProfileConfig, id, 4);
AT(TOProfileConfig, settings, 12);
AT(TOProfileConfig, name, 48);
AT(TOProfileConfig, flags, 4424);
SIZE(TOCriterion, 12);
ROOM(PGClassNames, 64 * 32);
FUNCTION(cfsGetActiveProfile, void(int32_t*));
FUNCTION(cfsGetScheduleProfile, void(TOScheduleRecord*));
FUNCTION(cfsGetActiveProfileConfig, void(TOProfileConfig*));
FUNCTION(cfsGetProfileConfig, void(TOProfileConfig*, const char*));

SIZE(PGMonitorRecord, 1360);
AT(PGMonitorRecord, statistics, 16);
SIZE(PGStatistics, 224);
AT(PGStatistics, errors, 80);
AT(PGStatistics, iops, 96);
AT(PGStatistics, throughput, 120);
AT(PGStatistics, violations, 144);
AT(PGStatistics, flows, 168);
AT(PGFabricData, switches, 968);
SIZE(PGFabricData::switches[0], 1544);
AT(PGFabricData, switches[0].groups, 968 + 8);
SIZE(PGFabricData::Slot, 24);
AT(PGFabricData::Slot, flags, 16);
SIZE(PGFabricState, 135'112);
AT(PGFabricState, groups, 968);
SIZE(PGFabricState::Group, 2096);
AT(PGFabricState::Group, inForce, 12);
SIZE(PGInfoEntry, 24);
AT(PGInfoEntry, virtualChannels, 8);
SIZE(CFSFlowRecord, 32);
AT(CFSFlowRecord, slot, 12);
AT(CFSFlowRecord, group, 24);
SIZE(CFSFlowDb, 8);
SIZE(CFSFlowFilter, 20);
FUNCTION(cfsConsumeFabricWidePGstateData, void(const PGFabricData*, PGFabricState*));
FUNCTION(fswitchGetPgInfo, void(PGInfoEntry*));
FUNCTION(fchassisGetCfsFlowDb, void(CFSFlowDb*, int, const CFSFlowFilter*));
