// Names of the SNMP agent's codes, and changes of its tables that requests cannot make.
#pragma once

#include <mox/class.h>

#pragma GCC visibility push(default)
extern "C" {

struct MOX_SnmpName {
    int32_t value;
    const char* word;
};

extern const char* const secLevelstring[4];        // a higher level is more restrictive
extern const char* const snmp_userPasswdStrDef[7]; // passwords of the predefined SNMPv3 users, set at installation
extern const MOX_SnmpName snmpSeverity[6];
extern const MOX_SnmpName authProtocol[4];
extern const MOX_SnmpName privProtocol[4];

// The code of a name; -1 for an unknown one. Upper and lower case count as equal.
int32_t seclevelfromstring(const char* name);
int32_t getSeverityValue(const char* beginsWithName);
int32_t getAuthProtocolValue(const char* name);
int32_t getPrivProtocolValue(const char* name);

const char* getSeverityName(int32_t code); // NULL for an unknown code
const char* getAuthProtocol(int32_t code); // "none" for an unknown code
const char* getPrivProtocol(int32_t code); // "none" for an unknown code

// Sets the SNMP engine id of the manager to which informs for a user go. 0, or -1 with a message.
int32_t moxSetSnmpEngineId(const char* text, int32_t userEntry, char message[256]);

// Create puts a new host into the first free entry. Delete finds an entry by its property Index, which counts from 0.
// Only for SNMPv3 targets in REST sessions it counts from 1.
MOX_ChangeSlot mox_CreateSNMPACLInstance;
MOX_ChangeSlot mox_DeleteSNMPACLInstance;
MOX_ChangeSlot mox_CreateSNMPV1TrapInstance;
MOX_ChangeSlot mox_DeleteSNMPV1TrapInstance;
MOX_ChangeSlot mox_CreateSNMPV3TrapInstance;
MOX_ChangeSlot mox_DeleteSNMPV3TrapInstance;

} // extern "C"
#pragma GCC visibility pop
