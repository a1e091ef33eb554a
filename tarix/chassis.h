// The platform: model, form and slots.
#pragma once

#include <cstdint>

extern "C" {

int sysconModel(void);
int sysconHwBoardModel(void);
int get_swbd(void); // the type of its board
int sysconIsEmbeddedPlatform(void);
int sysconIs16GFCSwitch(void);

int isPizzaBoxType(int model); // a fixed-port switch
int isSlotBased(void);
int getNumberOfSlots(void);

// The system-configuration module; a handle can be left by a failed open too.
struct SystemModule;
int sysModInit_v1(SystemModule** out);
void sysModClose(SystemModule**); // clears the handle
int sysCfgIsSlotBased(SystemModule*);
int sysCfgGetNumOfSlots(SystemModule*, int* slots);

} // extern "C"
