// The USB storage device. Calls give 0, or a code for usbstorage_err_string.
#pragma once

extern "C" {

constexpr int usbAlreadyDisabled = -1;
constexpr int usbFolderUnreadable = -2;
constexpr int usbEntryNotFound = -7;
constexpr int usbEntryNotRemoved = -8;
constexpr int usbEntryProtected = -9;
constexpr int usbPathSize = 128;

[[nodiscard]] int usbstorage_status(void); // 1 enabled, 0 not
[[nodiscard]] int usbstorage_enable(void);
[[nodiscard]] int usbstorage_disable(void);
const char* usbstorage_err_string(int code);

// Begins to use the device and stores the folder for a type of files; "root" is the whole device.
[[nodiscard]] int usbstorage_init(const char* type, char folder[usbPathSize]);
void usbstorage_exit(void);

} // extern "C"
