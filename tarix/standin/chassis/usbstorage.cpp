#include "tarix/usbstorage.h"

#include <cstdio>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/chassis/settings.h"

using namespace tarix;

namespace {

constexpr int notPlugged = -3;
constexpr int notEnabled = -4;

} // namespace

int usbstorage_status()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<UsbDevice>().enabled;
}

int usbstorage_enable()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& device = model().part<UsbDevice>();
    device.enabled = device.plugged;
    return device.enabled ? 0 : notPlugged;
}

int usbstorage_disable()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return std::exchange(model().part<UsbDevice>().enabled, false) ? 0 : usbAlreadyDisabled;
}

const char* usbstorage_err_string(int code)
{
    return code == notPlugged   ? "No USB device is plugged in"
           : code == notEnabled ? "The USB device is not enabled"
                                : "The USB device has failed";
}

int usbstorage_init(const char* type, char folder[usbPathSize])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<UsbDevice>().enabled)
        return notEnabled;
    if (strcmp(type, "root") == 0)
        snprintf(folder, usbPathSize, "/usb/usbstorage");
    else
        snprintf(folder, usbPathSize, "/usb/usbstorage/zorvant/%s", type);
    return 0;
}

void usbstorage_exit()
{
}
