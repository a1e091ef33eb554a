// The switch as a whole: what it can do, its hardware, its addresses, and settings that need more than a key.
#pragma once

#include <cstdint>

struct EmObject; // of the switch OS

#pragma GCC visibility push(default)
extern "C" {

// ---- Features

int32_t isFCRSupported(void); // FC routing can run on the current logical switch
int32_t isFCREnabled(void);
int32_t isFCoEEnabled(void);
int32_t isFiconDisabledBlade(int32_t slot);

// 4 when the switch in that domain has a feature of the mask, else 0.
int32_t MOX_essGetIsFeatureSupported(uint8_t domain, uint32_t mask, int32_t option);

// The logical switch with a fabric id; -1: none.
int32_t mox_Fid2Swno(int32_t fabricId);

// ---- Hardware

int32_t getSwitchEnclosureModel(char* text, uint32_t size); // 0, or the platform's code
int64_t getTraceDumpTime(void);                             // of this control processor's last one; -1: not known

// The objects of the environmental monitor, for free(). Their number; -1 when they cannot be had.
int32_t mox_getAllEmObjects(EmObject** out);

// For how many of those objects the test returns 0. The last one is asked first.
int32_t for_each_object(EmObject* objects, int32_t count, int32_t (*test)(EmObject*, int32_t zero));

// The id of the n-th sensor of those objects, counted from 1; -1: none.
int32_t getSensorByIndex(const EmObject* objects, int32_t count, int32_t n);

// ---- Management interfaces

// Of this control processor's interface 0, 1 or 3. The value is -1 after a failure.
int32_t mox_getEthernetPortLinkState(int32_t* state, int32_t interface); // not 0: the link is up
int32_t mox_getEthernetPortLinkSpeed(int32_t* speed, int32_t interface); // Mbit/s

// The switch's IPv6 addresses with their prefix lengths, and this control processor's IPv6 gateways, each
// list joined by ";" and ended before the first item that does not fit; NULL for a list that is not
// wanted. Autoconfigured addresses count with useAuto. The result is 0, or the platform's code.
int32_t getSwitchIpAddressV6(char* addresses, uint32_t addressesSize, char* gateways, uint32_t gatewaysSize,
                             int32_t useAuto);
int32_t getSwitchIpAddressV6Only(char* addresses, uint32_t size); // useAuto as the switch is set

// Whether a client may be told to use that address of the switch: not when it is about to go.
int32_t preferredServerAddress(const char* address);

// The IPv6 addresses that are not about to go, as many as there is room for; the result is their number.
int32_t getNonDeprecatedIPV6Addrs(char (*addresses)[128], int32_t room);

// ---- Settings

// How the switch reads the class-specific control field of frames.
enum MOX_CsctlMode : int32_t { MOX_CSCTL_DEFAULT = 0, MOX_CSCTL_AUTO = 1 };
int32_t mox_vyx_validation_csctl(int32_t mode, char* refusal, uint32_t size); // 1: stored; 0: not, and why
int32_t mox_get_csctl(void);                                                  // -1: cannot be read

// Fetches the configuration files that the platform wants for a logical switch from a folder of another
// host, and installs them in /etc/tarix, readable for their owner alone; none unless all have come.
// 1: done; 0: not, and why.
struct MOX_RemoteFolder {
    const char* protocol; // "ftp", "scp" or "sftp"
    const char* host;
    const char* user;
    const char* path;
    const char* password; // NULL: none
    const char* port;     // NULL: the protocol's own
};
int32_t mox_downloadFiles(const MOX_RemoteFolder*, int32_t fabricId, char* error, uint32_t size);

// Restarts the control processors after a change of the interoperability mode, the standby one first.
// The wait status of the last command.
int32_t configSystemReboot(void);

} // extern "C"
#pragma GCC visibility pop
