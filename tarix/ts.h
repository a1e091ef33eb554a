// The time service: clock servers and the time zone. Texts that it gives come from malloc.
#pragma once

extern "C" {

int tsIsUpdatable(void); // not 0: the clock follows a server and cannot be set

// Lists are joined with ";". "LOCL" is the switch's own clock.
constexpr int tsServerListLimit = 255; // characters
int tsGetClockServer(char** active);   // may give NULL
int tsGetClockServerList(char** list);
int tsSetClockServer(const char* list);

// A zone is set by its offset from GMT, both parts with the same sign, or by its name.
enum TsZoneRefusal : int { TS_BAD_HOURS = -1, TS_BAD_COMBINATION = -2, TS_BAD_MINUTES = -3 };
int tsValidateTimeZone(int hours, int minutes);
void getTsTimeZone(int* hours, int* minutes);
int setTsTimeZoneExt(int hours, int minutes);
int tsUsingNewTimeZoneFormat(void);            // not 0: by its name
char* tsGetTZFileName(int hours, int minutes); // NULL: no zone has that offset
int tsSetSystemTZNameExt(const char* name);    // an empty name changes nothing

} // extern "C"
