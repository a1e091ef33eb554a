// The switch as a whole: its features, hardware, management addresses and some of its settings.
#pragma once

#include <cstdint>

struct EmObject; // of the switch OS

#pragma GCC visibility push(default)
extern "C" {

// ---- Features

int32_t isFCRSupported(void); // 1 when the current logical switch is able to route between fabrics
int32_t isFCREnabled(void);
int32_t isFCoEEnabled(void);
int32_t isFiconDisabledBlade(int32_t slot);

// 4 when the switch in that domain has a feature of the mask, else 0.
int32_t MOX_essGetIsFeatureSupported(uint8_t domain, uint32_t mask, int32_t option);

// The logical switch with a fabric id; -1: none.
int32_t mox_Fid2Swno(int32_t fabricId);

// ---- Hardware

int32_t getSwitchEnclosureModel(char* text, uint32_t size); // 0, or the platform's code
int32_t getTraceDumpTime(void);                             // of this control processor's last one; -1: not known

// Stores the objects of the environmental monitor, for the caller to free. Returns their number, or -1.
int32_t mox_getAllEmObjects(EmObject** out);

// Counts the objects for which the test returns 0. It begins with the last one.
int32_t for_each_object(EmObject* objects, int32_t count, int32_t (*test)(EmObject*, int32_t zero));

// The id of the n-th sensor among the objects; the first is 1. -1 when there are fewer.
int32_t getSensorByIndex(const EmObject* objects, int32_t count, int32_t n);

// ---- Management interfaces

// The state and speed of management interface 0, 1 or 3 of this control processor. The stored value is -1 after a
// failure.
int32_t mox_getEthernetPortLinkState(int32_t* state, int32_t interface); // not 0: the link is up
int32_t mox_getEthernetPortLinkSpeed(int32_t* speed, int32_t interface); // Mbit/s

// Write the switch's IPv6 addresses with prefix lengths, and the IPv6 gateways of this control processor, as lists
// separated by ";". A list ends before the first item that does not fit. Pass NULL for a list that you do not need.
// useAuto includes autoconfigured addresses. The number of the switch is not read. Returns 0, or an error code of the
// platform.
int32_t getSwitchIpAddressV6(int32_t switchNumber, char* addresses, uint32_t addressesSize, char* gateways,
                             uint32_t gatewaysSize, int32_t useAuto);
// With autoconfigured addresses if the switch uses them.
int32_t getSwitchIpAddressV6Only(int32_t switchNumber, char* addresses, uint32_t size);

// Tells whether clients should use this address of the switch. They should not when it is deprecated.
int32_t preferredServerAddress(const char* address);

// Stores the IPv6 addresses that are not deprecated, at most 79. Returns their number.
int32_t getNonDeprecatedIPV6Addrs(char (*addresses)[128]);

// ---- Settings

// How the switch reads the class-specific control field of frames.
enum MOX_CsctlMode : int32_t { MOX_CSCTL_DEFAULT = 0, MOX_CSCTL_AUTO = 1 };
int32_t mox_vyx_validation_csctl(int32_t mode, char* refusal, uint32_t size); // 1: stored; 0: not, and why
int32_t mox_get_csctl(void);                                                  // -1: cannot be read

// Fetches the configuration files of a logical switch from a folder of another host and installs them in /etc/tarix,
// readable for their owner only. If a file is missing, none is installed. Returns 1, or 0 with the reason.
struct MOX_RemoteFolder {
    const char* protocol; // "ftp", "scp" or "sftp"
    const char* host;
    const char* user;
    const char* path;
    const char* password; // NULL: none
    const char* port;     // NULL: the protocol's own
};
int32_t mox_downloadFiles(const MOX_RemoteFolder*, int32_t fabricId, char* error, uint32_t size);

// Restarts the control processors, the standby one first, so that a new interoperability mode takes effect. Returns the
// wait status of the last command.
int32_t configSystemReboot(void);

} // extern "C"
#pragma GCC visibility pop
