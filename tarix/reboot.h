// Rebooting the whole chassis.
#pragma once

extern "C" {

void* reboot_system(void*); // the body of a thread; its argument is NULL

} // extern "C"
