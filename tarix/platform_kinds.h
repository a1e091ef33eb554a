// Questions about the kind of platform; not 0 is yes.
#pragma once

extern "C" {

[[nodiscard]] int isItPizzaBox(int model); // a fixed-port switch
[[nodiscard]] int is_r4_platform(void);
[[nodiscard]] int is_r4_plus_platform(void);
[[nodiscard]] int isItR5Platform(void);
[[nodiscard]] int is_be_port_plt(void);       // it has back-end ports
[[nodiscard]] int isSystemXFCIPCapable(void); // it can have extension circuits

[[nodiscard]] int getMyPic(void); // the processor's number within its slot

} // extern "C"
