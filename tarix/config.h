// The configuration of the current logical switch: keys with typed values.
#pragma once

#include <cstdint>

extern "C" {

enum ConfigType : int32_t {
    CONFIG_INT32 = 2,
    CONFIG_BITMAP = 3, // uint32
    CONFIG_STRING = 5, // ConfigString
};

struct ConfigString {
    int32_t length; // without the NUL
    char* text;     // from malloc; the reader frees it
};

[[nodiscard]] int configInit(void); // call it after a change of the current logical switch
[[nodiscard]] int configGet(const char* key, int type, void* value); // negative: no such value
[[nodiscard]] int configGetDefault(const char* key, int type, void* value, int32_t otherwise);
[[nodiscard]] int configSet(const char* key, int type, const void* value);
[[nodiscard]] int configUpdate(void); // makes the changes of configSet permanent; negative on failure

void configSetMyDomain(int domain);
void configFabOpModeSet(int mode);

void configProcessChassisInit(void);

} // extern "C"
