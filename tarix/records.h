// Records of the switch services, in memory that all management processes share. Providers read them directly.
#pragma once

#include <cstdint>

// Parameters that the switches exchange when a fabric forms.
struct FabricParameters {
    enum Flag : uint32_t {
        DOMAIN_ZERO_ALLOWED = 0x10,
        PORT_ID_FORMAT_1 = 0x400,
        PORT_ID_FORMAT_2 = 0x800,
    };

    uint8_t reserved0[8];
    int32_t hbaTimeout; // ms, for requests to the management agents of HBAs
    uint8_t reserved12[4];
    uint32_t flags;
    uint8_t reserved20[60];
};

struct InteropParameters {
    int32_t mode;
    uint8_t reserved4[20];
    int32_t domainOffset;
    int32_t fabricMode;
    int32_t defaultZone;
    int32_t safeZone;
};

// One logical switch.
struct SwitchRecord {
    FabricParameters fabric;
    InteropParameters interop;
    int32_t domain;
    int32_t principalDomain;
    int32_t portRecords; // one above the highest port number with a port record
    int32_t gePorts;     // one above the highest GE port number
    uint8_t reserved136[28];
    int32_t domainLimit; // one past the highest domain id
    uint8_t reserved168[20];
    int32_t userPorts; // one above the highest user port number
    uint8_t reserved192[4];
    int32_t reconfigurationPort; // the port that caused the last reconfiguration of the fabric
    int32_t fabricState;         // 5 to 8: principal switch; 10 to 12: domain confirmed
    uint8_t reserved204[2380];
};

// Alarm and warning limits of a reading of a media module, with the flags of those crossed. Those of the temperature
// are signed.
struct MediaLimits {
    uint16_t highAlarm;
    uint16_t lowAlarm;
    uint16_t highWarning;
    uint16_t lowWarning;
    uint32_t flags;
};

// What the neighbouring port tells about itself when asked by Read Diagnostic Parameters (RDP).
struct PeerRecord {
    enum Flag : uint32_t { DATA_VALID = 0x9 }; // either bit will do

    uint32_t flags;
    uint8_t reserved4[4];
    uint32_t speeds;     // G: 0x8000 1, 0x4000 2, 0x2000 4, 0x1000 10, 0x800 8, 0x400 16, 0x200 32, 0x100 64, 0x20 50
    uint32_t mediaFlags; // bits 0-3 laser, 4 optical, 6-7 and 15 connector
    int32_t linkFailures;
    int32_t lossOfSync;
    int32_t lossOfSignal;
    int32_t protocolErrors;
    int32_t invalidTransmissionWords;
    int32_t crcErrors;
    uint32_t phyType;
    uint8_t nodeWwn[8]; // of the neighbour
    uint8_t portWwn[8];
    uint8_t reserved60[16];
    int32_t fecCorrected;
    int32_t fecUncorrected;
    int16_t temperature; // degrees Celsius
    uint16_t voltage;    // 0.1 mV
    int16_t current;     // 2 uA
    uint8_t reserved90[6];
    int16_t txPower; // 0.1 uW
    uint8_t reserved98[6];
    int16_t rxPower; // 0.1 uW
    uint8_t reserved106[14];
    uint32_t bbCredit;
    uint32_t peerBbCredit;
    uint32_t roundTripTime;
    char vendor[16]; // a text that fills its field has no NUL
    char partNumber[16];
    char serialNumber[16];
    char revision[2]; // the first byte may be 0
    char dateCode[8];
    uint8_t reserved190[2];
    MediaLimits voltageLimits;
    MediaLimits temperatureLimits;
    MediaLimits currentLimits;
    MediaLimits txPowerLimits;
    MediaLimits rxPowerLimits;
};

struct PortCounters {
    uint64_t txFrameRate;
    uint64_t rxFrameRate;
    uint64_t txPeakFrameRate;
    uint64_t rxPeakFrameRate;
    uint64_t rxByteRate;
    uint64_t txByteRate;
    uint64_t txPeakByteRate;
    uint64_t rxPeakByteRate;
    uint64_t reserved64;
    uint64_t txFrames;
    uint64_t rxFrames;
    uint64_t txWords; // of 4 bytes
    uint64_t rxWords;
    uint64_t bbCreditZero;
    uint64_t inputBuffersFull;
    uint64_t fabricBusyFrames;
    uint64_t portBusyFrames;
    uint64_t fabricRejectFrames;
    uint64_t portRejectFrames;
    uint64_t rxClass1Frames;
    uint64_t rxClass2Frames;
    uint64_t rxClass3Frames;
    uint64_t class3Discards;
    uint64_t rxMulticastFrames;
    uint64_t txMulticastFrames;
    uint64_t reserved200;
    uint64_t rxLinkResets;
    uint64_t txLinkResets;
    uint64_t rxOfflineSequences;
    uint64_t txOfflineSequences;
    uint64_t linkFailures;
    uint64_t crcErrors;
    uint64_t invalidTransmissionWords;
    uint64_t protocolErrors;
    uint64_t lossOfSignal;
    uint64_t lossOfSync;
    uint64_t invalidOrderedSets;
    uint64_t framesTooLong;
    uint64_t truncatedFrames;
    uint64_t addressErrors;
    uint64_t delimiterErrors;
    uint64_t encodingDisparityErrors;
    uint64_t tooManyReadies;
    uint64_t rxCrcErrors;
    uint64_t badEndsOfFrame;
    uint64_t encodingErrorsOutsideFrames;
    uint64_t multicastTimeouts;
    uint64_t rxLinkControls;
    uint64_t starvationStops;
    uint64_t invalidArbitrateLoops;
    uint64_t type1Misses;
    uint64_t type2Misses;
    uint64_t type6Misses;
    uint64_t hardZoneMisses;
    uint64_t lunZoneMisses;
    uint64_t reserved440;
    uint64_t linkLevelInterrupts;
    uint64_t txDiscards;
    uint64_t rxDiscards;
    uint64_t reserved472[2];
    uint64_t pcsBlockErrors;
    uint64_t reserved496[2];
    uint64_t fecUncorrected;
    uint64_t reserved520[3];
    uint64_t timedOutFrames;
    uint64_t framesToProcess;
    uint64_t transmitterUnavailable;
    uint64_t txNonOperational;
    uint64_t rxNonOperational;
};

// What a chip knows of the qualified optics in one of its ports, for each of their two variants.
struct OpticRecord {
    struct Wraps { // loopback capabilities
        uint8_t electrical;
        uint8_t reserved1[2];
        uint8_t optical;
    };
    struct PowerOn {
        uint16_t hours;
        uint16_t reserved2;
    };

    uint8_t reserved0[2];
    Wraps wraps[2];
    uint8_t reserved10[18];
    PowerOn powerOn[2];
    uint8_t reserved36[480];
};

// One FC port. It counts as usable when it is VALID and not HIDDEN.
struct PortRecord {
    enum Flag : uint32_t {
        VALID = 0x1,
        ACTIVE = 0x2, // also: can take part in trunks
        DISABLED = 0x20,
        NOT_F_PORT = 0x800000,
        DEGRADED = 0x2000000,
        BEACON = 0x80000000,
    };
    enum Kind : uint32_t {
        E_PORT = 0x1,
        F_PORT = 0x2,
        G_PORT = 0x4,
        L_PORT = 0x8,
        U_PORT = 0x10,
        SEGMENTED = 0x20,
        TRUNKED = 0x40,
        ISL_TRUNK_MASTER = 0x80,
        EX_PORT = 0x200,
        F_TRUNK_MEMBER = 0x800,
        F_TRUNK_MASTER = 0x1000,
        LOGICAL = 0x2000,
        AE_PORT = 0x100000,
        ETHERNET = 0x200000,
        ENCRYPTION_RESERVED = 0x400000,
    };
    enum State : uint8_t { ONLINE = 1, OFFLINE = 2, TESTING = 4, FAULTY = 8 };
    enum Attribute : uint32_t {
        HIDDEN = 0x8000, // withdrawn: not to be used
        ICL = 0x4000,    // link between chassis
        VE_PORT = 0x2000,
        EXTENSION = 0x3000, // either bit: a port of the extension service
    };
    static constexpr uint32_t DPORT = 0xf0000000; // any of these bits in `dportState`: the port runs as a D_Port

    uint8_t reserved0[48];
    uint32_t flags;
    uint32_t kind;
    uint32_t address; // 24-bit FC address
    uint8_t state;
    uint8_t reserved61[179];
    uint32_t disableReason;
    uint32_t area;
    uint8_t reserved248[40];
    uint32_t transitions;
    uint8_t reserved292[212];
    uint32_t generation;
    uint32_t attributes;
    uint8_t addressByte; // last byte of the FC address; 19: the next higher one with these bits set
    uint8_t sharedAddressByte;
    uint8_t chip; // counted from 1; 0 means the first one, too
    uint8_t reserved515;
    int16_t portOfChip;
    uint8_t reserved518[2];
    uint16_t chipInstance;
    uint8_t reserved522[38];
    uint32_t mediaPollTime;
    uint8_t reserved564[4];
    uint32_t dportState; // see DPORT
    int32_t interfaceId; // of an Ethernet port, as `mac`
    uint8_t reserved576[12];
    uint8_t mac[6];
    uint8_t reserved594[46];
    PeerRecord peer;
    uint8_t reserved892[4];
    PortCounters counters;
    uint32_t bbCredit;
    uint32_t peerBbCredit;
    uint8_t reserved1488[4];
    int32_t leDomain;
    uint8_t reserved1496[12];
    uint32_t countersTime; // when the counters were read
    uint8_t reserved1512[12];
    uint32_t internal; // INTERNAL_PORT bits: a port inside the switch, without buffers
    uint32_t congestionPrimitives;
    uint32_t stateChange; // code of the last change
    uint32_t unknownInterrupts;
    uint32_t interrupts;
    uint8_t reserved1544[16];
};

struct GePortRecord {
    enum Flag : uint32_t { VALID = 0x1, DISABLED = 0x20 };

    uint8_t reserved0[48];
    uint32_t flags;
    uint8_t reserved52[4];
    uint8_t status; // 1: online
    uint8_t reserved57[207];
    uint8_t led;
    uint8_t speedLed;
    uint8_t reserved266[2];
    uint32_t mediaPollTime;
    uint8_t reserved272[180];
};

constexpr int logicalSwitchLimit = 128; // of their numbers
constexpr int switchRecordLimit = 16;   // only the logical switches below this number have records
constexpr int fcPortLimit = 1800;
constexpr int gePortLimit = 256;
constexpr int portsOfChip = 256;

struct ChassisRecords {
    SwitchRecord switches[switchRecordLimit]; // by logical switch
    PortRecord ports[fcPortLimit];            // by user port
    uint8_t reserved2849344[7200];
    GePortRecord gePorts[gePortLimit];
    OpticRecord optics[1][portsOfChip]; // by chip and by its port; there are as many chips as the switch has
};

// Which ports belong to a logical switch, and their type in the low seven bits.
struct PortMap {
    enum Bit : uint8_t {
        MEMBER = 0x80,
        TYPE = 0x7f,
        F_TRUNK = 6, // the logical port of a trunk of F-ports, but none of its links
        FCOE = 11,
    };

    uint8_t reserved0[8];
    uint8_t fc[fcPortLimit];
    uint8_t reserved1808[4];
    uint8_t ge[gePortLimit];
};

// Identifies a logical switch in calls of the switch and port services.
enum class SwitchHandle : int32_t {};

struct SwitchInstance {
    SwitchHandle handle;
    int32_t peerHandle;      // for fportGetPeerInfoDirect
    ChassisRecords* records; // may be NULL, as `ports`
    uint8_t reserved12[8];
    PortMap* ports;
};

extern "C" {

// By logical switch; NULL where there is none.
extern SwitchInstance* tarix_fcsw_instances[switchRecordLimit];
// The shared records. NULL in a process that has not mapped them; it uses SwitchInstance::records of its logical
// switch, or else of the first one.
extern ChassisRecords* chassis_mmap_info;

} // extern "C"
