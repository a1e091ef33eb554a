/*
 * Simulates the switch's USB storage with two flags in the model, plugged and enabled. A preset
 * share sets the enabled flag when a model is built, enable and disable change it, and init hands
 * out a folder only while it is set. The calls that touch the flag first make a Call, which locks
 * the model and may impose a failure code.
 */
#include "tarix/usbstorage.h"

#include <cstdio>
#include <cctype>

#include "platform/text/words.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/settings.h"
#include "tarix/standin/presets.h"

using namespace tarix;

namespace {

constexpr int notPlugged = -3;
constexpr int notEnabled = -4;

const PresetShare inUse(Stage::Settings,
                        [](Preset preset) { model().part<UsbDevice>().enabled = preset == Preset::FixedPort; });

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
    // Enabling twice succeeds. Without a plugged device the flag ends up false and notPlugged is
    // returned.
    device.enabled = device.plugged;
    return device.enabled ? 0 : notPlugged;
}

int usbstorage_disable()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // exchange clears the flag and yields its old value, so a second disable in a row returns
    // usbAlreadyDisabled.
    return std::exchange(model().part<UsbDevice>().enabled, false) ? 0 : usbAlreadyDisabled;
}

const char* usbstorage_err_string(int code)
{
    constexpr mox::Word<> texts[] = {
        {"No USB device is plugged in", notPlugged},
        {"The USB device is not enabled", notEnabled},
        {"The directory cannot be opened", usbFolderUnreadable},
        {"There is no such file or directory", usbEntryNotFound},
        {"The file or directory cannot be removed", usbEntryNotRemoved},
        {"The switch needs this directory", usbEntryProtected},
    };
    return mox::wordOfValue(texts, code, "The USB device has failed");
}

int usbstorage_init(const char* type, char folder[usbPathSize])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().part<UsbDevice>().enabled)
        return notEnabled;
    std::string name = type;
    // tolower is undefined for most negative values, hence the unsigned char. "Root" leads to
    // "/usb/usbstorage", "Logs" to "/usb/usbstorage/zorvant/logs".
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return tolower(c); });
    if (name == "root" || name.starts_with('/'))
        snprintf(folder, usbPathSize, "/usb/usbstorage");
    else
        snprintf(folder, usbPathSize, "/usb/usbstorage/zorvant/%s", name.c_str());
    return 0;
}

void usbstorage_exit()
{
}
