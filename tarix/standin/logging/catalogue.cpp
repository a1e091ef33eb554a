// The message catalogue. Callers keep pointers into it, so it is never freed, and a new preset writes it again in the
// same place.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "tarix/standin/call.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/presets.h"

using namespace tarix;

struct RasLibrary {
    RasCatalogue catalogue{static_cast<int32_t>(knownMessages().size())};
    std::vector<RasMessage> messages{knownMessages().size()};
    std::vector<RasFilter> filters{knownMessages().size()};
};

namespace {

constexpr struct {
    uint32_t number;
    RasModule module;
    AuditClass auditClass = AUDIT_CONFIGURATION;
} modules[] = {
    {0x05, {"RAS", "Logging"}, AUDIT_RAS},      {0x18, {"CONF", "Configuration"}},
    {0x23, {"FICU", "FICON management"}},       {0x3f, {"PORT", "Ports"}},
    {0x41, {"MGMT", "Management access"}},      {0x46, {"FWUP", "Firmware upgrade"}, AUDIT_FIRMWARE},
    {0x47, {"FAB", "Fabric"}, AUDIT_FABRIC},    {0x56, {"SEC", "Security"}, AUDIT_SECURITY},
    {0x66, {"MOX", "Management library"}},      {0x86, {"IPAD", "Management addresses"}},
    {0xf1, {"APP", "Management applications"}}, {0x124, {"VQ", "Support upload"}},
};

RasLibrary& library()
{
    static RasLibrary& library = *new RasLibrary;
    return library;
}

RasMessage definitionOf(const KnownMessage& known)
{
    using enum KnownMessage::Kind;
    constexpr uint32_t auditFlags = RasMessage::AUDIT | 0x8;
    const uint32_t flags = known.kind == AuditOnly ? auditFlags
                           : known.kind == Ffdc    ? uint32_t{RasMessage::CLASS}
                                                   : uint32_t{RasMessage::ORDINARY};
    RasMessage message{known.id, flags, {}, known.severity, {}};
    const uint32_t module = rasModuleOf(known.id);
    const char* prefix = module < modlog_list.size() ? modlog_list[module].id : nullptr;
    snprintf(message.name, sizeof message.name, "%s-%u", prefix ? prefix : "MISC",
             (rasIsInternal(known.id) ? 5000 : 1000) + (known.id & 0xffff));
    return message;
}

const PresetShare share(Stage::Hardware, [](Preset) {
    for (size_t i = 0; i < knownMessages().size(); ++i) {
        library().messages[i] = definitionOf(knownMessages()[i]);
        library().filters[i] = {RAS_UNFILTERED, {}, knownMessages()[i].id};
    }
});

int change(const char* function, uint32_t id, auto step)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    auto* message = findMessage(id);
    if (!message)
        return -1;
    step(*message);
    return 0;
}

} // namespace

constinit const std::array<RasModule, 336> modlog_list = [] {
    std::array<RasModule, 336> table{{{"UNKNOWN", "No module"}}};
    for (const auto& row : modules)
        table[row.number] = row.module;
    return table;
}();
int raslog_trace_hndl = 0;

RasMessage* tarix::findMessage(uint32_t id)
{
    const auto found = std::ranges::find(library().messages, id, &RasMessage::id);
    return found == library().messages.end() ? nullptr : &*found;
}

RasMessage* tarix::findMessage(std::string_view name)
{
    const auto found = std::ranges::find_if(library().messages, [&](const auto& known) { return known.name == name; });
    return found == library().messages.end() ? nullptr : &*found;
}

RasFilter& tarix::filterOf(const RasMessage& message)
{
    return library().filters[&message - library().messages.data()];
}

AuditClass tarix::auditClassOf(uint32_t id)
{
    for (const auto& row : modules)
        if (row.number == rasModuleOf(id))
            return row.auditClass;
    return AUDIT_CONFIGURATION;
}

RasLibrary* rlmc_init()
{
    const Call call(__func__);
    return call.fails ? nullptr : &library();
}

const RasCatalogue* rlmc_get_catalog(RasLibrary* open, const char* name)
{
    const Call call(__func__);
    return call.fails || !open || strcmp(name, "VYX") != 0 ? nullptr : &open->catalogue;
}

const RasFilter* rlmc_get_msgblock_fil(const RasCatalogue*)
{
    const Call call(__func__);
    return call.fails ? nullptr : library().filters.data();
}

const RasMessage* rlmc_get_idx_msg(const RasCatalogue* catalogue, int index)
{
    const Call call(__func__);
    return call.fails || index < 0 || index >= catalogue->count ? nullptr : &library().messages[index];
}

const RasMessage* rlmc_get_msg(const RasMessageKey* key)
{
    const Call call(__func__);
    return call.fails ? nullptr : findMessage(key->id);
}

int rasevt_set_msg_block(uint32_t id, int state)
{
    return change(__func__, id, [&](RasMessage& message) { filterOf(message).state = state; });
}

int rlmc_set_mod_block(const RasModuleKey* key, int state)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& message : library().messages) {
        const bool isOrdinary = (message.flags & RasMessage::CLASS) == RasMessage::ORDINARY;
        if (rasModuleOf(message.id) == key->module && isOrdinary && !rasIsInternal(message.id))
            filterOf(message).state = state;
    }
    return 0;
}

int raslog_conf_severity(uint32_t id, const char*, uint32_t overrideFlag)
{
    return change(__func__, id,
                  [&](RasMessage& message) { message.flags = (message.flags & ~RasMessage::OVERRIDE) | overrideFlag; });
}

int raslogm_set_int_syslog(uint32_t id, const char*, int on)
{
    return change(__func__, id, [&](RasMessage& message) {
        message.flags = on ? message.flags | RasMessage::TO_SYSLOG : message.flags & ~RasMessage::TO_SYSLOG;
    });
}

int raslogm_find_msg_id_string(uint32_t id, char text[80])
{
    return change(__func__, id, [&](const RasMessage& message) { snprintf(text, 80, "%s", message.name); });
}

void trace_module_store_lvl(int, int, int, int, const char* text)
{
    note(Event::Logged, text);
}
