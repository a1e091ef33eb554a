// The name server of the current logical switch's fabric: the devices that are logged in. Lookups of one
// address or WWN are in fabric.h.
#pragma once

#include <cstdint>

#include "tarix/records.h"

extern "C" {

struct NsSymbolicName {
    uint8_t length;
    char text[255]; // without a NUL
};

enum NsDeviceType : uint8_t {
    NS_INITIATOR = 0x1,
    NS_TARGET = 0x2,
    NS_NATURE = 0x38, // one of the next three; 0: not known
    NS_PHYSICAL = 0x08,
    NS_VIRTUAL = 0x10,
    NS_NPIV = 0x18,
};

struct NsDevice {
    uint32_t portType : 8;
    uint32_t portId : 24;
    uint8_t portWwn[8];
    NsSymbolicName portName;
    uint8_t nodeWwn[8];
    NsSymbolicName nodeName;
    uint8_t reserved532[24];
    uint32_t classesOfService; // bit n: class n
    uint32_t fc4Types[8];      // bit n % 32 of word n / 32: type n
    uint8_t ipAddress[16];
    uint8_t fabricPortWwn[8]; // the switch port at which it has logged in
    uint8_t deviceType;       // NsDeviceType
    uint8_t reserved617[3];
};

struct NsEntry : NsDevice {
    uint8_t reserved620[8];
};

// A device with the data that only switches exchange.
struct nsEntryInternal : NsDevice {
    enum Flag : uint32_t {
        THROUGH_FC_LAG = 1u << 21,
        LSAN_KNOWN = 1u << 23,
        LSAN = 1u << 24,
        PARTIAL = 1u << 25,
        REDIRECTED = 1u << 26,
        FCOE = 1u << 27,
        QUARANTINED = 1u << 28,
        CASCADED_GATEWAY = 1u << 29,
        BEHIND_GATEWAY = 1u << 30,
        THROUGH_GATEWAY = 1u << 31,
    };
    int32_t portIndex;
    uint8_t reserved624[4];
    uint32_t flags;
    uint32_t portProperties;
    uint32_t linkSpeed;
    uint32_t fc4Features[32]; // four bits a type
    uint32_t registration;    // for state changes
    uint8_t reserved772[29];
    uint8_t permanentPortWwn[8];
    uint8_t reserved809[3];
};

// The number of entries, or a negative failure. The arrays come from malloc.
[[nodiscard]] int nsGetAllEntries(NsEntry** out);
[[nodiscard]] int nsGetLocEntries(NsEntry** out); // logged in at this switch
[[nodiscard]] int nsGetAllEntriesInternal(nsEntryInternal** out);
[[nodiscard]] int nsGetEntryInternalByNWWN(const uint8_t nodeWwn[8], nsEntryInternal** out, int);

enum NsLookup : int32_t {
    NS_NEXT = 0,
    NS_EXACT = 1
}; // NS_NEXT: the entry after the address; NS_EXACT: the entry of the address
[[nodiscard]] int nsGetEntryByPid(uint32_t portId, int lookup, NsEntry*);                 // 0: found
[[nodiscard]] int nsGetEntryInternalByPid(uint32_t portId, int lookup, nsEntryInternal*); // below 1: not found
[[nodiscard]] int nsGetEntryInternalByPWWN(const uint8_t portWwn[8], nsEntryInternal*);   // below 1: not found

[[nodiscard]] int nsGetSlotForPID(uint32_t portId);
[[nodiscard]] int fabGetDomain(const SwitchRecord*, uint32_t portId);
[[nodiscard]] int fportAddressFind(SwitchHandle, uint32_t portId, int); // the user port that has the address; -1: none
[[nodiscard]] int fportGetArea(SwitchHandle, int port);                 // -1: there is no such port

// Fields as texts.
void nsSymbToStrEx(const NsSymbolicName*, char* text, int size);   // "NULL" for none
void nsFC4sToStrEx(const uint32_t types[8], char* text, int size); // "none" for none
void nsFC4FeaturesToStrREST(const uint32_t types[8], const uint32_t features[32], char* text, int size);
void nsCosToStrEx(uint32_t classes, char* text, int size);
void nsPortTypeToStrEx(uint8_t portType, char* text, int size);
void nsIpAddrToStr(const uint8_t address[16], char* text, int size);
void nsDevTypeToStr(uint8_t deviceType, char* text, int size);
void nsDevTypeHostOrTarget(uint8_t deviceType, char* text, int size);
void nsDevTypePhyOrVirtual(uint8_t deviceType, char* text, int size);
void nsSCRToStrEx(uint32_t registration, char* text, int size, int isKnownToBeNone);
void nsYesNoStr(int flag, char* text, int size);
void nsLinkSpeedStrEx(uint32_t linkSpeed, char* text, int size);
void nsPortPropertyToStrEx(uint32_t properties, char* text, int size);
enum NsProtocol : int32_t { NS_FIBRE_CHANNEL = 1, NS_ETHERNET = 2 };
[[nodiscard]] int nsBwAndProtocolStr(uint32_t linkSpeed, int protocol, char* text, int size); // negative: no text

} // extern "C"
