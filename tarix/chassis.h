// The platform: model, form and slots.
#pragma once

extern "C" {

[[nodiscard]] int sysconModel(void);
[[nodiscard]] int sysconHwBoardModel(void);
[[nodiscard]] int get_swbd(void); // the type of its board
[[nodiscard]] int sysconIsEmbeddedPlatform(void);
[[nodiscard]] int sysconIs16GFCSwitch(void);

[[nodiscard]] int isPizzaBoxType(int model); // a fixed-port switch
[[nodiscard]] int isSlotBased(void);
[[nodiscard]] int getNumberOfSlots(void);

// The system-configuration module. Close the handle even when opening it has failed.
struct SystemModule;
[[nodiscard]] int sysModInit_v1(SystemModule** out);
void sysModClose(SystemModule**); // clears the handle
[[nodiscard]] int sysCfgIsSlotBased(SystemModule*);
[[nodiscard]] int sysCfgGetNumOfSlots(SystemModule*, int* slots);

} // extern "C"
