// The time service: clock servers and the time zone. Texts that it gives come from malloc.
#pragma once

#include <ctime>

extern "C" {

time_t tsGetTime(void);  // of the switch's clock, which its date commands set
int tsIsUpdatable(void); // not 0: the clock follows a server and cannot be set

// Lists are joined with ";". "LOCL" is the switch's own clock.
constexpr int tsServerListLimit = 255; // characters
int tsGetClockServer(char** active);   // may give NULL
int tsGetClockServerList(char** list);
int tsSetClockServer(const char* list);

// Unless said otherwise, these are negative on failure.
enum TsRefusal : int { TS_BAD_KEY_INDEX = -34, TS_KEY_INCOMPLETE = -45 };
void tsPrintErrMessage(int code, char text[256]);

int tsGetClockServerLegacyMode(int* on);
int tsConfigureLegacyMode(int on);
int tsGetNonLegacyActiveServer(char** active); // not 0: there is none
int tsGetClockServerAuthSpec(int* mode);       // 0 none, 1 symmetric keys
int tsConfigureAuthSpec(int mode);

// A server's key is its index in decimal, or "NONE".
int tsGetClockServerKeyIndexList(char** list);
int tsGetClockServerKeyIndex(const char* server, int* index);
int tsConfigureClockServerAndKey(const char* servers, const char* keysOrNull, int);
int tsConfigureClockKey(const char* server, const char* key);

struct TsKeyEntry {
    char type[16];
    char secret[256];
    int index;
};
constexpr int tsKeyLimit = 256;
int tsGetNtpKeyEntry(int index, char type[16], char secret[256]);
int tsGetAllNtpKeyEntries(TsKeyEntry*, int room, int* count);
int ts_check_ntp_key(int index, const char* type, const char* secret); // not 0: refused
int tsAddKey(const char* index, const char* type, const char* secret);
int tsDeleteKey(const char* index);

// A zone is set by its offset from GMT, both parts with the same sign, or by its name.
enum TsZoneRefusal : int { TS_BAD_HOURS = -1, TS_BAD_COMBINATION = -2, TS_BAD_MINUTES = -3 };
int tsValidateTimeZone(int hours, int minutes);
void getTsTimeZone(int* hours, int* minutes);
int setTsTimeZoneExt(int hours, int minutes);
int tsUsingNewTimeZoneFormat(void);            // not 0: by its name
char* getTsTimeZoneName(char** name);          // gives it both ways
char* tsGetTZFileName(int hours, int minutes); // NULL: no zone has that offset
int tsSetSystemTZNameExt(const char* name);    // an empty name changes nothing

} // extern "C"
