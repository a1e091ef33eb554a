#include "tarix/ras.h"

#include <algorithm>
#include <cstdarg>
#include <cstdlib>
#include <set>

#include "tarix/standin/call.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/text.h"

using namespace tarix;

namespace {

using enum KnownMessage::Kind;

// The texts of the messages. Their arguments are written as %s, %d, %u or %x. The names of their modules are in
// catalogue.cpp.
constexpr KnownMessage catalogue[] = {
    {0x50001, "The switch has started."},
    {0x50002, "First failure data capture: %s.", RAS_WARNING, Ffdc},
    {SWITCH_HALTED, "The switch is halted or restarted (reason %d).", RAS_INFO, AuditOnly},
    {0x50004, "The error log has been cleared."},
    {0x50006, "Message %s has been disabled."},
    {0x50007, "Message %s has been enabled."},
    {0x50008, "Logging of module %s has been disabled."},
    {0x50009, "Logging of module %s has been enabled."},
    {0x5000a, "Internal message %s is now sent to syslog."},
    {0x5000b, "Internal message %s is no longer sent to syslog."},
    {0x5000c, "The severity of message %s is now %s."},
    {0x5000d, "Quiet time is enabled for %s."},
    {0x5000e, "Quiet time is disabled for %s."},
    {0x18000e, "Fabric setting '%s' changed to %d."},
    {0x18000f, "Switch setting '%s' is now %s."},
    {0x180011, "Dynamic port names are %s."},
    {0x180012, "Switch setting '%s' changed to %d."},
    {0x180015, "The CS_CTL mode changed to %s."},
    {0x180016, "Secure transfer of configurations is %s."},
    {0x180017, "The suffix of configuration files is %s."},
    {0x180018, "Firmware synchronisation is %s."},
    {CONFIGURATION_UPLOADED, "The configuration has been uploaded (kind %d)."},
    {CONFIGURATION_NOT_UPLOADED, "The configuration could not be uploaded (kind %d).", RAS_WARNING},
    {0x3f0004, "The speed of port %d has been configured."},
    {0x3f0023, "The E-port setting of port %s has changed."},
    {0x3f0050, "The application header is %s on port %d."},
    {PORT_NPIV_CHANGED, "The NPIV setting of port %d has changed.", RAS_INFO, AuditOnly},
    {0x410009, "Trace dumps go to host %s, user %s, directory %s."},
    {0x41000a, "Automatic upload of trace dumps is set to %d."},
    {0x41000b, "A trace dump was taken: %s."},
    {0x41000c, "A trace dump was uploaded: %s."},
    {0x41000d, "A trace dump was removed: %s."},
    {0x41000e, "All trace triggers were removed: %s."},
    {0x41000f, "A trace trigger was removed: %s."},
    {0x410010, "A trace trigger was added: %s."},
    {0x410011, "Auditing has been enabled."},
    {0x410012, "Auditing has been disabled."},
    {0x410013, "The audited classes are now %s."},
    {0x410025, "The USB device has been enabled."},
    {0x410026, "The USB device has been disabled."},
    {0x410027, "The USB device was not found (%d).", RAS_WARNING},
    {0x460039, "Firmware activation has started."},
    {0x470026, "Principal switch selection has been enabled."},
    {0x470028, "Principal switch selection has been disabled."},
    {SWITCH_WAS_ENABLED, "The switch has been enabled.", RAS_INFO, AuditOnly},
    {SWITCH_WAS_DISABLED, "The switch has been disabled.", RAS_INFO, AuditOnly},
    {0x5600d4, "Security transaction %s: %s."},
    {0x5600f0, "Distribution %s of %s to %d domains: %s."},
    {0x5600f1, "Distribution setting %s is %s for database %s."},
    {0x56010a, "Security template action %s on %s."},
    {0x560114, "Flushing security associations is %s.", RAS_WARNING},
    {0x56011a, "LDAP role mapping %s, %s: %s %s"},
    {0x860008, "Dynamic DNS of the management interface is %s."},
    {0xf1003d, "The management application at %s is bound to the switch."},
    {0xf1003e, "The management application at %s is no longer bound to the switch."},
    {0x1240002, "The support upload settings were changed by %s."},
    {0x10050016, "The severity of internal message %s is now %s."},
    {0x10050019, "Log administration: %s.", RAS_ERROR},
    {0x1005001a, "Unknown message %s in configuration key %s.", RAS_ERROR},
    {0x10230026, "FICON management changed from %s to %s."},
    {0x10230027, "Mode register bit %s changed from %s to %s."},
    {0x10230028, "Alert %s changed from %s to %s."},
    {0x10230029, "The logical path is link address %d, channel image %d."},
    {0x10660004, "A response of %d kB is too large to keep; the limit is %d kB.", RAS_WARNING},
    {0x10660005, "Responses of %d kB are too many to keep; the limit is %d kB.", RAS_WARNING},
};

// Returns the arguments of a message's text without the words around them, as the journal shows them.
std::string argumentsOf(std::string_view text)
{
    std::string format;
    for (size_t start = 0; (start = text.find('%', start)) != text.npos; ++start) {
        const size_t end = text.find_first_of("sduxX", start);
        format.append(format.empty() ? "" : " ").append(text.substr(start, end - start + 1));
    }
    return format;
}

auto& openLogs = *new std::set<int>; // logical switches with an open log; part of the process, not of the model

} // namespace

std::span<const KnownMessage> tarix::knownMessages()
{
    return catalogue;
}

void tarix::logOwnMessage(uint32_t message, ...)
{
    va_list arguments;
    va_start(arguments, message);
    logMessage(message, formatted(std::ranges::find(catalogue, message, &KnownMessage::id)->text, arguments));
    va_end(arguments);
}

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

void rasevt_log2(const char* file, const char*, int line, const char*, const RasHandle*, int, int, uint32_t message,
                 ...)
{
    const Call call(__func__);
    if (call.fails)
        return;
    char number[16];
    snprintf(number, sizeof number, "0x%x", message);
    const auto known = std::ranges::find(catalogue, message, &KnownMessage::id);
    if (known == std::end(catalogue))
        return note(Event::Raised, number);
    va_list arguments;
    va_start(arguments, message);
    const std::string shown = formatted(argumentsOf(known->text).c_str(), arguments);
    va_end(arguments);
    note(Event::Raised, number + (shown.empty() ? "" : ' ' + shown));
    va_start(arguments, message);
    logMessage(message, formatted(known->text, arguments), file, line);
    va_end(arguments);
}

void audit_log(int event, int)
{
    const Call call(__func__);
    if (call.fails || !openLogs.count(environment().logicalSwitch))
        return;
    const char* caller = getenv("GEPS_EFF_NAME");
    note(Event::Raised, "audit " + std::to_string(event) + ' ' + (caller ? caller : ""));
    logOwnMessage(SWITCH_HALTED, event);
}
