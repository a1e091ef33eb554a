// What the switch's own agents ask the library: SNMP, the service that watches flows, remote support.
#pragma once

#include <cstdint>

struct PortLatencies; // the monitoring suite's own

#pragma GCC visibility push(default)
extern "C" {

// SNMP numbers interfaces one way and walks its tables another: by a running number within each
// type of interface. The map between the two has to be built first, and anew when ports change.
int32_t getPortDynamicmapping(void); // 0, or -1 without memory

// Each also gives the number of ports of the types 4 and 1; -1 when there is no such entry.
int32_t getSnmpPort(int32_t relative, int32_t type, int32_t* count4, int32_t* count1); // the interface index
int32_t getRelativePort(int32_t ifIndex, int32_t* count4, int32_t* count1);            // the running number

// Moves on to the next entry: 0, or -1 at the end. Start with type 0; go on with the type that came
// back plus 1.
int32_t getNextRelativePort(int32_t* relative, int32_t* type, int32_t* ifIndex);

// Percentage of the running firmware download; -2: none runs.
int32_t snmp_getFwdlStatus(void);

// Flow monitoring: 0 once it is available. Until then ports show no capabilities for it.
void mox_set_TQ_status(int32_t status);
int32_t mox_get_TQ_status(void);

// How long frames wait at each port, in a record that the caller frees: the status of the monitoring
// suite. -1 when there is a record already.
int32_t getFPIState(PortLatencies** out);

// The remote-support service reports on the switch to its maker.
struct MOX_SupportServer {
    int32_t port;
    char address[64];
    char model[64]; // of this switch, as the server knows it
    char serial[64];
};

// 0, or -1 when a value could not be stored; values before it are then stored but not committed.
int32_t setDeviceKey(const char* key);
int32_t setReportInterval(int32_t);
int32_t setscgconfig(const MOX_SupportServer*);
int32_t getReportInterval(void); // 15 when it was never set

// What a thread of the daemon is to be changed to; only the daemon and the sender know the inside.
struct MOX_ThreadRecord {
    uint8_t bytes[340];
};
static_assert(sizeof(MOX_ThreadRecord) == 340);

// Prints the daemon's answer. 0, -1 when the daemon says that it failed, or why it did not answer.
int32_t updateMoxThread(const MOX_ThreadRecord*);

int32_t sendKafkaHandler(void);          // nothing needs to be done; 0
int32_t isSwitchEncryptionCapable(void); // 0: no switch is

} // extern "C"
#pragma GCC visibility pop
