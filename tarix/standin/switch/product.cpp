// Names and versions of the product, and the reboot.
#include <cstdio>

#include "tarix/ficu.h"
#include "tarix/product.h"
#include "tarix/reboot.h"
#include "tarix/standin/call.h"
#include "tarix/standin/operations/files.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/standin/text.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

const char* msVendorName()
{
    const Call call(__func__);
    return call.fails ? nullptr : "Zorvant";
}

const char* msModelNum()
{
    const Call call(__func__);
    thread_local char number[16];
    snprintf(number, sizeof number, "%d.0", model().chassis.model);
    return call.fails ? nullptr : number;
}

int em_get_swmodel_name(char name[256])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    snprintf(name, 256, "%s", model().chassis.slotBased ? "Zorvant DX-8" : "Zorvant FX-64");
    return 0;
}

int em_get_platform_option(int, int* option)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *option = 0;
    return 0;
}

int get_release_info(int, ReleaseInfo* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    *out = usedMemory<ReleaseInfo>();
    snprintf(out->version, sizeof out->version, "Tarix Version %s", runningFirmware().erase(0, 1).c_str());
    return 0;
}

int fchassisGetNumSlots()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slots;
}

int isFiconSupported(int)
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}

int secIsCertInstalled()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<ChassisSettings>().certificateInstalled;
}

int secFipsModeGet()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<ChassisSettings>().fipsMode;
}

void console_printf(const char* format, ...)
{
    const Call call(__func__);
    va_list arguments;
    va_start(arguments, format);
    note(Event::Logged, "console " + formatted(format, arguments));
    va_end(arguments);
}

void* reboot_system(void*)
{
    const Call call(__func__);
    note(Event::Run, "reboot_system");
    return nullptr;
}
