// The management server of the fabric.
#pragma once

#include <cstdint>

extern "C" {

[[nodiscard]] int msGetPLStatus(void); // not 0: its platform service is on

struct FabricName {
    uint8_t reserved0;
    uint8_t length; // 0: the fabric has none
    char name[151];
};
[[nodiscard]] int configFabNameGet(FabricName*); // 0: not read

struct FabricNameRequest {
    enum Action : uint8_t { SET = 1, CLEAR = 2 };
    int32_t logicalSwitch;
    uint8_t action;
    uint8_t length;
    char name[150];
    int32_t reserved156;
};
enum FabricNameStatus : int32_t { FABRIC_NAME_DONE = 1, FABRIC_NAME_UNSTABLE = 10 };
[[nodiscard]] int msConfigFabricName(int, const FabricNameRequest*);

// The port of the FICON device that receives link incident reports.
[[nodiscard]] int msGetCurrentLIRRPort(void);
[[nodiscard]] int msSetCurrentLIRRPort(int port);

} // extern "C"
