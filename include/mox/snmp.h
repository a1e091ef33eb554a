// The SNMP agent's names for its codes, and changes of its tables that no class offers.
#pragma once

#include <mox/class.h>

#pragma GCC visibility push(default)
extern "C" {

struct MOX_SnmpName {
    int32_t value;
    const char* word;
};

extern const char* const secLevelstring[4];        // a higher level is more restrictive
extern const char* const snmp_userPasswdStrDef[7]; // of the predefined SNMPv3 users; the installation gives them
extern const MOX_SnmpName snmpSeverity[6];
extern const MOX_SnmpName authProtocol[4];
extern const MOX_SnmpName privProtocol[4];

// Names compare without regard to case; -1 for an unknown one.
int32_t seclevelfromstring(const char* name);
int32_t getSeverityValue(const char* beginsWithName);
int32_t getAuthProtocolValue(const char* name);
int32_t getPrivProtocolValue(const char* name);

const char* getSeverityName(int32_t code); // NULL for an unknown code
const char* getAuthProtocol(int32_t code); // "none" for an unknown code, as the next
const char* getPrivProtocol(int32_t code);

// The engine id of the manager that gets a user's informs. 0, or -1 with a message.
int32_t moxSetSnmpEngineId(const char* text, int32_t userEntry, char message[256]);

// A new host takes the first free entry. The Index of a deletion counts from 0, but in REST sessions
// that of an SNMPv3 target from 1.
MOX_ChangeSlot mox_CreateSNMPACLInstance;
MOX_ChangeSlot mox_DeleteSNMPACLInstance;
MOX_ChangeSlot mox_CreateSNMPV1TrapInstance;
MOX_ChangeSlot mox_DeleteSNMPV1TrapInstance;
MOX_ChangeSlot mox_CreateSNMPV3TrapInstance;
MOX_ChangeSlot mox_DeleteSNMPV3TrapInstance;

} // extern "C"
#pragma GCC visibility pop
