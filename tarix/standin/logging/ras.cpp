#include "tarix/ras.h"

#include <cstdarg>
#include <set>

#include "tarix/standin/call.h"
#include "tarix/standin/text.h"

using namespace tarix;

namespace {

// The message catalogue: which arguments an event has.
constexpr struct {
    uint32_t message;
    const char* format;
} catalogue[] = {
    {0x50004, ""},             // error log cleared
    {0x50006, "%s"},           // message disabled
    {0x50007, "%s"},           // message enabled
    {0x50008, "%s"},           // module disabled
    {0x50009, "%s"},           // module enabled
    {0x5000a, "%s"},           // logging to syslog enabled
    {0x5000b, "%s"},           // and disabled
    {0x5000c, "%s %s"},        // message, severity
    {0x5000d, "%s"},           // quiet time set
    {0x5000e, "%s"},           // and cleared
    {0x18000e, "%s %d"},       // fabric setting, value
    {0x18000f, "%s %s"},       // switch setting, "Enabled" or "Disabled"
    {0x180011, "%s"},          // dynamic port names
    {0x180012, "%s %d"},       // switch setting, value
    {0x180015, "%s"},          // CS_CTL mode
    {0x180016, "%s"},          // secure mode
    {0x180017, "%s"},          // file suffix
    {0x180018, "%s"},          // firmware synchronisation
    {0x3f0004, "%d"},          // speed changed: port
    {0x3f0023, "%s"},          // E-port setting changed: port
    {0x3f0050, "%s %d"},       // application header: state, port
    {0x410011, ""},            // audit filter on
    {0x410012, ""},            // and off
    {0x410013, "%s"},          // audit classes
    {0x410025, ""},            // USB device enabled
    {0x410026, ""},            // and disabled
    {0x410027, "%d"},          // USB element not found
    {0x460039, ""},            // firmware activation
    {0x470026, ""},            // principal selection on
    {0x470028, ""},            // and off
    {0x5600d4, "%s %s"},       // security transaction: action, outcome
    {0x5600f0, "%s %s %d %s"}, // distribution: action, policies, number of domains, domains
    {0x5600f1, "%s %s %s"},    // distribution setting: command, value, database
    {0x56010a, "%s %s"},       // security template: action, name
    {0x560114, "%s"},          // security associations
    {0x56011a, "%s %s %s %s"}, // LDAP role: action, outcome, role, text
    {0x860008, "%s"},          // management interface
    {0xf1003d, "%s"},          // management application bound: address
    {0xf1003e, "%s"},          // and unbound
    {0x1240002, "%s"},         // support upload: source of the change
    {0x10050016, "%s %s"},     // internal message, severity
    {0x10050019, "%s"},        // slots unreadable: file
    {0x1005001a, "%s %s"},     // unknown message: entry, key
    {0x10230026, "%s %s"},     // FICON management: before, now
    {0x10230027, "%s %s %s"},  // mode register: bit, before, now
    {0x10230028, "%s %s %s"},  // alert: name, before, now
    {0x10230029, "%d %d"},     // logical path: link address, channel image
    {0x10660004, "%d %d"},     // response too large to keep: kB, limit
    {0x10660005, "%d %d"},     // responses too many to keep: kB, limit
};

const char* formatOf(uint32_t message)
{
    for (const auto& entry : catalogue)
        if (entry.message == message)
            return entry.format;
    return "";
}

std::set<int> openLogs; // by logical switch; they belong to the process, whatever becomes of the switch

} // namespace

int rasevt_init_check()
{
    const Call call(__func__);
    return call.fails ? call.code : static_cast<int>(openLogs.count(environment().logicalSwitch));
}

int rasevt_init(const char*, int logicalSwitch, const char*)
{
    const Call call(__func__);
    if (!call.fails)
        openLogs.insert(logicalSwitch);
    return call.code;
}

RasHandle rasevt_gethndl_internal()
{
    RasHandle handle{};
    snprintf(handle.context, sizeof handle.context, "%s", environment().effectiveName.c_str());
    return handle;
}

void rasevt_log2(const char*, const char*, int, const char*, const RasHandle*, int, int, uint32_t message, ...)
{
    const Call call(__func__);
    if (call.fails)
        return;
    char number[16];
    snprintf(number, sizeof number, "0x%x", message);
    va_list arguments;
    va_start(arguments, message);
    const std::string text = formatted(formatOf(message), arguments);
    va_end(arguments);
    note(Event::Raised, number + (text.empty() ? "" : ' ' + text));
}

void audit_log(int event, int)
{
    const Call call(__func__);
    if (!call.fails && openLogs.count(environment().logicalSwitch))
        note(Event::Raised, "audit " + std::to_string(event) + ' ' + environment().effectiveName);
}
