// The flow library: definitions and counters of named flows, and the flows that Tidewatch has found on the ports.
#pragma once

#include <sys/time.h>

#include <cstdint>

extern "C" {

void tqLibStatus2ErrStrConversion(int code, int size, char* text);

// ---- Definitions

// The fields that a flow definition sets, to a value or to a wildcard.
enum FlowField : uint32_t {
    FLOW_SOURCE_DOMAIN = 0x2,
    FLOW_DESTINATION_DOMAIN = 0x4,
    FLOW_SOURCE_FABRIC = 0x8,
    FLOW_DESTINATION_FABRIC = 0x10,
    FLOW_LUN = 0x1000,
    FLOW_BOTH_DIRECTIONS = 0x8000,
    FLOW_SOURCE_DEVICE = 0x100000,
    FLOW_DESTINATION_DEVICE = 0x200000,
    FLOW_SOURCE_PORT = 0x400000,
    FLOW_DESTINATION_PORT = 0x800000,
    FLOW_DEVICES_AND_PORTS = 0xf00000,
};
constexpr int FLOW_NAME_SIZE = 21;
constexpr int32_t FLOW_WILDCARD = -1;

// Only the beginning of the definition, so never copy it.
struct FlowDefinition {
    uint8_t reserved0[4];
    uint32_t fields;
};

constexpr int32_t FLOW_FEATURE_ACTIVE = 2;
struct FlowFeatureStates {
    int32_t generator, mirror, statistics;
    uint8_t reserved12[32];
};
// Negative: failure. The definition is from malloc.
[[nodiscard]] int tqGetFlowDef(const char* name, FlowDefinition** out, int32_t* reference, FlowFeatureStates*);

// ---- Counters

struct FlowEnds {
    int32_t sourceDevice, destinationDevice; // FC addresses
    int32_t sourceFabric, destinationFabric;
    int32_t sourcePort, destinationPort;
    int32_t lun;
};

// The header of a section; the entries follow it.
struct GeneratorSection {
    uint8_t reserved0[24];
    uint32_t count;
    uint8_t reserved28[28];
    uint32_t option;
    uint32_t completeRuns;
    uint32_t percentCompleteRuns;
    uint8_t reserved68[12];
};
struct GeneratorEntry {
    uint8_t reserved0[8];
    FlowEnds ends;
    uint8_t reserved36[60];
    uint64_t received, transmitted;
    uint32_t csCtl;
    uint8_t reserved116[68];
    uint32_t oxId;
    uint8_t reserved188[4];
};

struct MirrorSection {
    uint8_t reserved0[36];
    uint32_t frames;
    uint8_t reserved40[4];
    uint32_t transmitted;
    uint8_t reserved48[4];
    uint32_t received;
};

// The header of a section; the entries follow it.
struct StatisticsSection {
    enum IoKind : uint32_t { SCSI_IO = 0x40000, NVME_IO = 0x10000000 };
    enum Flag : uint32_t {
        FRAMES = 0x800001, // with several bits, any of them counts
        SCSI_WITH_FRAMES = 0x8,
        SCSI = 0x10,
        RECEIVED_FRAMES = 0x1000004,
        TRANSMITTED_FRAMES = 0x2000002,
    };

    uint8_t reserved0[36];
    uint32_t count;
    uint8_t reserved40[392];
    uint32_t ioKind;
    uint32_t flags;
    timeval stamp;
    uint8_t reserved448[16];
};
struct FrameCounters {
    uint64_t words, frames;
    uint32_t frameRate, averageFrameSize;
    uint64_t throughput; // bytes
};
struct ScsiCounters {
    uint64_t writeData, readData, writes, reads;
    uint32_t writeRate, readRate, writeDataRate, readDataRate;
};
struct StatisticsEntry {
    enum Kind : uint32_t { SCSI = 0x200, NVME = 0x400 };

    uint8_t reserved0[8];
    FlowEnds ends;
    uint8_t reserved36[12];
    uint32_t kind;
    uint8_t reserved52[8];
    uint32_t fieldMask, auxMask, wildcardMask; // the masks of the last entry apply to the whole section
    uint8_t reserved72[12];
    int32_t sourceDomain, destinationDomain;
    uint8_t reserved92[28];
    FrameCounters transmit, receive;
    ScsiCounters scsi[2];
    uint8_t reserved280[1232];
};

// The sections follow it: generator, statistics, mirror. A size of 0 means no data.
struct FlowData {
    uint8_t reserved0[364];
    uint32_t generatorSize, mirrorSize, statisticsSize;
    uint8_t reserved376[8];
};

enum FlowFeature : int32_t { FLOW_GENERATOR = 1, FLOW_MIRROR = 2, FLOW_STATISTICS = 4 };
struct FlowDataRequest {
    static constexpr int32_t NO_LUN = -2;

    uint8_t reserved0[68];
    timeval now;
    uint8_t reserved76[56];
    int32_t sourceDevice; // this and the next two select a subflow
    uint8_t reserved136[64];
    int32_t destinationDevice;
    uint8_t reserved204[96];
    int32_t lun;
    uint8_t reserved304[16];
};
[[nodiscard]] int tqGetFlowDataByApp(const char* name, int feature, const FlowDataRequest*,
                                     FlowData** out, // from malloc
                                     int32_t* reference);

enum SubFlowKind : int32_t { GENERATOR_SUBFLOW = 0, STATISTICS_SUBFLOW = 2 };
void tqGetSubFlowString(int kind, const FlowDefinition*, const void* section, int index, char* text, int size);

// ---- Tidewatch

struct [[gnu::packed]] WatchedFlow {
    uint16_t vmid;
    uint32_t sid, did;
};

struct [[gnu::packed]] TopFlow {
    WatchedFlow flow;
    uint64_t value;
};
// The five highest flows of each metric: completion time, first response time, pending I/Os, I/Os per second, bits per
// second.
struct TopFlows {
    TopFlow byMetric[5][5];
};
void tqGetTopFlows(TopFlows*);

// Writes user port numbers. Their count is in *capacity, if that has changed, else the result. Negative: failure.
[[nodiscard]] int tqGetValidTidewatchPorts(int* ports, int* capacity);

struct [[gnu::packed]] PortFlowMetadata {
    uint32_t port_id;
    uint8_t is_npiv, dev_type, protocol;
    uint32_t npiv_dev_count, port_speed;
    uint32_t flow_count; // all flows of the port, possibly more than were requested
    uint8_t reserved19[4];
    WatchedFlow flows[8192];
};

// -1: not watched.
[[nodiscard]] int tqGetPortFlowMetadata(int port, int vmid, int sid, int did, int most, PortFlowMetadata*);

// ---- Top talkers

// The ports of the flow follow this record.
struct TopTalkingFlow {
    struct Port {
        uint32_t slot, port;
    };

    uint32_t sid, did;
    uint32_t rate; // words a second
    uint32_t portCount;
};

} // extern "C"
