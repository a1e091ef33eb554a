// The time service: clock servers and the time zone. Texts that it gives come from malloc.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int tsIsUpdatable(void); // not 0: the clock follows a server and cannot be set

// Lists are joined with ";". "LOCL" is the switch's own clock.
constexpr int tsServerListLimit = 255;             // characters
[[nodiscard]] int tsGetClockServer(char** active); // may give NULL
[[nodiscard]] int tsGetClockServerList(char** list);
[[nodiscard]] int tsSetClockServer(const char* list);

// Unless said otherwise, these are negative on failure.
enum TsRefusal : int { TS_BAD_KEY_INDEX = -34, TS_KEY_INCOMPLETE = -45 };
void tsPrintErrMessage(int code, char text[256]);

[[nodiscard]] int tsGetClockServerLegacyMode(int* on);
[[nodiscard]] int tsConfigureLegacyMode(int on);
[[nodiscard]] int tsGetNonLegacyActiveServer(char** active); // not 0: there is none
[[nodiscard]] int tsGetClockServerAuthSpec(int* mode);       // 0 none, 1 symmetric keys
[[nodiscard]] int tsConfigureAuthSpec(int mode);

// A server's key is its index in decimal, or "NONE".
[[nodiscard]] int tsGetClockServerKeyIndexList(char** list);
[[nodiscard]] int tsGetClockServerKeyIndex(const char* server, int* index);
[[nodiscard]] int tsConfigureClockServerAndKey(const char* servers, const char* keysOrNull, int);
[[nodiscard]] int tsConfigureClockKey(const char* server, const char* key);

constexpr int tsKeyLimit = 256;
constexpr int tsHighestKeyIndex = 65535;
constexpr int tsKeyTypeSize = 16;
constexpr int tsSecretSize = 256;
[[nodiscard]] int tsGetNtpKeyEntry(int index, char type[tsKeyTypeSize], char secret[tsSecretSize]);

// A key with its secret. Only a switch can tell whether the fields are in this order, so ask tsGetNtpKeyEntry for all
// but the index.
struct TsKeyEntry {
    char type[tsKeyTypeSize];
    char secret[tsSecretSize];
    int32_t index;
    uint8_t reserved276[260];
};
[[nodiscard]] int tsGetAllNtpKeyEntries(TsKeyEntry*, int room, int* count);
[[nodiscard]] int ts_check_ntp_key(int index, const char* type, const char* secret); // not 0: refused
[[nodiscard]] int tsAddKey(const char* index, const char* type, const char* secret);
[[nodiscard]] int tsDeleteKey(const char* index);

// The time zone is set by its offset from GMT, with the same sign in both parts, or by its name.
enum TsZoneRefusal : int { TS_BAD_HOURS = -1, TS_BAD_COMBINATION = -2, TS_BAD_MINUTES = -3 };
[[nodiscard]] int tsValidateTimeZone(int hours, int minutes);
void getTsTimeZone(int* hours, int* minutes);
[[nodiscard]] int setTsTimeZoneExt(int hours, int minutes);
[[nodiscard]] int tsUsingNewTimeZoneFormat(void);         // not 0: it was set by its name
char* getTsTimeZoneName(char** name);                     // returns the name and stores it, too
char* tsGetTZFileName(int hours, int minutes);            // NULL: no zone has that offset
[[nodiscard]] int tsSetSystemTZNameExt(const char* name); // an empty name changes nothing

} // extern "C"
