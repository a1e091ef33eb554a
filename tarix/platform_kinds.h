// Questions about the kind of platform; not 0 is yes.
#pragma once

extern "C" {

int isItPizzaBox(void); // a fixed-port switch
int is_r4_platform(void);
int is_r4_plus_platform(void);
int isItR5Platform(void);
int is_be_port_plt(void);       // it has back-end ports
int isSystemXFCIPCapable(void); // it can have extension circuits

int getMyPic(void); // the processor's number within its slot

} // extern "C"
