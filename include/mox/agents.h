// Functions for the agents that run on the switch: SNMP, flow monitoring and remote support.
#pragma once

#include <cstdint>

struct PortLatencies; // the monitoring suite's own

#pragma GCC visibility push(default)
extern "C" {

// An SNMP table lists the ports of each interface type as 1, 2, 3 and so on: their relative numbers. These functions
// convert between relative numbers and interface indexes.
//
// Builds the conversion table. Call it first, and again whenever ports have changed. 0, or -1 when memory is short.
int32_t getPortDynamicmapping(void);

// The interface index of a relative number, and the other way round; -1 when there is no such port. Both also store how
// many ports there are of type 4 and of type 1.
int32_t getSnmpPort(int32_t relative, int32_t type, int32_t* count4, int32_t* count1);
int32_t getRelativePort(int32_t ifIndex, int32_t* count4, int32_t* count1);

// Steps through the table: 0, or -1 at its end. Begin with type 0. For each further step add 1 to the type that the
// last one stored.
int32_t getNextRelativePort(int32_t* relative, int32_t* type, int32_t* ifIndex);

// How far the running firmware download is, in percent; -2 when none runs.
int32_t snmp_getFwdlStatus(void);

// Whether flow monitoring is available: 0 when it is. Otherwise ports show no flow-monitoring capabilities.
void mox_set_TQ_status(int32_t status);
int32_t mox_get_TQ_status(void);

// How long frames wait at each port. Stores a record for the caller to free and returns the status of the monitoring
// suite. *out must be NULL before the call, else the result is -1.
int32_t getFPIState(PortLatencies** out);

// The server to which the remote-support service sends its reports.
struct MOX_SupportServer {
    int32_t port;
    char address[64];
    char model[64]; // of this switch, as the server knows it
    char serial[64];
};

// These settings return 0, or -1 when a value could not be stored. The values before it are then lost at a restart.
int32_t setDeviceKey(const char* key);
int32_t setReportInterval(int32_t);
int32_t setscgconfig(const MOX_SupportServer*);
int32_t getReportInterval(void); // 15 by default

// New settings for a thread of the daemon. The content is a matter of the sender and the daemon.
struct MOX_ThreadRecord {
    uint8_t bytes[340];
};
static_assert(sizeof(MOX_ThreadRecord) == 340);

// Sends them and prints the daemon's answer on standard output. Returns 0, -1 when the daemon reports a failure, or the
// code of the transport when there was no answer.
int32_t updateMoxThread(const MOX_ThreadRecord*);

int32_t sendKafkaHandler(void);          // does nothing; 0
int32_t isSwitchEncryptionCapable(void); // always 0: no supported switch encrypts

} // extern "C"
#pragma GCC visibility pop
