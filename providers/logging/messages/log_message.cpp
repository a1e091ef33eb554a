// Zorvant_LogMsg: the messages of the catalogue.
#include <mutex>

#include "core/kit/as_read.h"
#include "platform/events.h"
#include "platform/log.h"
#include "providers/logging/messages/catalogue.h"
#include "providers/logging/messages/classes.h"
#include "tarix/config.h"

namespace mox {

using namespace logging;

namespace {

constexpr int32_t mostInRequest = 50;
constexpr char unknownMessage[] = "Invalid Message Id";
constexpr char noConfiguration[] = "Error in Config Init";

enum MessageEvent : uint32_t { DISABLED = 0x50006, ENABLED = 0x50007, FORWARDED = 0x5000a, NOT_FORWARDED = 0x5000b };

struct Message {
    const RasMessage& definition;
    int32_t state; // the state of its filter

    bool isInternal() const { return rasIsInternal(definition.id); }
    bool isVisible() const { return !isInternal() || definition.flags & RasMessage::TO_SYSLOG; }
    const char* severity() const { return get_current_severity(definition.flags, definition.severity); }
};

std::optional<Message> messageAt(int32_t index)
{
    const auto* definition = rlmc_get_idx_msg(log_cat_ptr, index);
    return definition ? std::optional(Message{*definition, log_msgid_fil[index].state}) : std::nullopt;
}

Message messageNamed(const ObjectRequest& request, std::string_view name)
{
    constexpr size_t compared = 10;
    for (int32_t i = 0; i < log_msg_count; ++i) {
        const auto message = messageAt(i);
        if (message && std::string_view(message->definition.name).substr(0, compared) == name.substr(0, compared))
            return *message;
    }
    request.refuse(MOX_INVALID_PARAMETER, unknownMessage);
}

std::string_view requestedName(const ObjectRequest& request)
{
    return requiredKey(request, ZORVANT_LOGMSG_MESSAGEID_ID, "Missing key property: Message Id", "Message Id is empty");
}

// ---- Changes

bool isLogged(int32_t filterState)
{
    return filterState == RAS_UNFILTERED || filterState == RAS_ENABLED;
}

Refusal set_status(const char* name, int32_t stateBefore, bool enable)
{
    constexpr Refusal notSet = "Configuration set failed";
    if (configInit() < 0)
        return noConfiguration;
    const uint32_t id = log_find_cat_msg_id(name).value_or(0);
    if (!id)
        return "MSG Identifier is null";
    if (rasIsInternal(id))
        return "Internal Message cannnot be blocked";
    const auto* message = definitionOf(id);
    if (!message)
        return "Cannot retrieve msg definition";
    if ((message->flags & RasMessage::CLASS) != RasMessage::ORDINARY)
        return "Cannot modify AUDIT or FFDC";
    const auto moduleIsEnabled = is_mod_enabled(rasModuleOf(id));
    if (!moduleIsEnabled || rasevt_set_msg_block(id, enable ? RAS_UNFILTERED : RAS_DISABLED) < 0)
        return notSet;
    // The lists hold the exceptions: messages whose state differs from that of their module.
    const auto change = *moduleIsEnabled ? rasadmin_update_config(name, !enable, disabledMessagesKey)
                                         : rasadmin_update_config(name, enable, enabledMessagesKey);
    if (change == ListChange::Failed) {
        if (isLogged(stateBefore) != enable)
            bestEffort(rasevt_set_msg_block(id, enable ? RAS_DISABLED : RAS_UNFILTERED));
        return notSet;
    }
    raiseEvent(enable ? ENABLED : DISABLED, name);
    return nullptr;
}

Refusal set_sysstatus(const char* name, bool enable)
{
    if (configInit() < 0)
        return noConfiguration;
    const auto id = log_find_cat_msg_id(name);
    if (!id)
        return "Failed to get Msg Identifier";
    if (!rasIsInternal(*id)) // a Get shows it as not enabled
        return enable ? "Not an Internal Raslog Message" : nullptr;
    const auto* message = definitionOf(*id);
    if (!message)
        return "Failed to retrieve Msg Definition";
    if (enable == ((message->flags & RasMessage::TO_SYSLOG) != 0)) {
        MOX_LOG(Trace,
                enable ? "Raslog %s already enabled for syslog logging" : "Raslog %s is not enabled for syslog logging",
                name);
        return nullptr;
    }
    const Refusal notChanged = enable ? "Enabling of syslog logging failed" : "Disabling of Syslog logging failed";
    if (raslogm_set_int_syslog(*id, catalogueName, enable) != 0)
        return notChanged;
    if (rasadmin_update_config(name, enable, syslogMessagesKey) != ListChange::Done) {
        bestEffort(raslogm_set_int_syslog(*id, catalogueName, !enable));
        return notChanged;
    }
    raiseEvent(enable ? FORWARDED : NOT_FORWARDED, name);
    return nullptr;
}

Refusal set_severity(const char* name, uint32_t id, uint32_t overrideBefore, std::string_view text)
{
    if (configInit() < 0)
        return noConfiguration;
    const auto severity = get_user_conf_severity(text);
    if (!severity)
        return "Invalid Severity";
    if (const auto refusal = log_set_user_conf_severity(name, *severity))
        return refusal;
    // NoSuchEntry is no failure: a reset to the default severity finds nothing to remove if no other one was stored.
    if (rasadmin_update_user_severity(name, *severity) != ListChange::Failed)
        return nullptr;
    bestEffort(raslog_conf_severity(id, catalogueName, overrideBefore));
    return "Message severity change failed";
}

// ---- The rules

using MessageGet = GetFrom<Message>;

struct MessageSet : PropertySet {
    using PropertySet::PropertySet;
    const char* name = nullptr; // the name as the catalogue has it
    uint32_t id = 0;

    // The state before the request.
    int32_t state = 0;
    uint32_t severityOverride = 0;
    const char* severity = nullptr;
};

void setSeverity(MessageSet& set)
{
    if (!set.text().starts_with(set.severity))
        reportRefusal(set, set_severity(set.name, set.id, set.severityOverride, set.text()));
}

constexpr PropertyRule<MessageGet, MessageSet> rules[] = {
    {LOGMSG_MESSAGEID, [](auto& get) { get.value(get.from.definition.name); }},
    {LOGMSG_STATUS, [](auto& get) { get.value(isLogged(get.from.state)); },
     [](MessageSet& set) { reportRefusal(set, set_status(set.name, set.state, set.integer() == 1)); }},
    {LOGMSG_FLOODEDSTATUS, [](auto& get) { get.value(get.from.state == RAS_FLOODED); }},
    {LOGMSG_SYSLOGSTATUS, [](auto& get) { get.value(get.from.isInternal()); },
     [](MessageSet& set) { reportRefusal(set, set_sysstatus(set.name, set.integer() == 1)); }},
    {LOGMSG_CURRENTSEVERITY, [](auto& get) { get.value(get.from.severity()); }, setSeverity},
    {LOGMSG_DEFAULTSEVERITY, [](auto& get) { get.value(get_default_severity(get.from.definition.severity)); }},
};

// Fills an object of the list that plain sessions get.
void fillListed(MOX_Session* session, MOX_Instance& object, const Message& message)
{
    for (const auto* descriptor :
         {&ZORVANT_LOGMSG_MESSAGEID_ID, &ZORVANT_LOGMSG_CURRENTSEVERITY_ID, &ZORVANT_LOGMSG_DEFAULTSEVERITY_ID,
          &ZORVANT_LOGMSG_STATUS_ID, &ZORVANT_LOGMSG_SYSLOGSTATUS_ID, &ZORVANT_LOGMSG_FLOODEDSTATUS_ID})
        property(session, object, *descriptor);
    check(fillFrom(session, object, message, rules));
    property(session, object, ZORVANT_LOGMSG_CURRENTSEVERITY_ID).unsupported = message.isInternal();
}

} // namespace

} // namespace mox

MOX_Result mox::mox_GetLogmsgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto name = requestedName(request);
    requireCatalogue(request);
    const auto message = messageNamed(request, name);
    if (!message.isVisible())
        request.refuse(MOX_INVALID_PARAMETER, unknownMessage);
    return fillFrom(session, *instance, message, rules);
}

MOX_Result mox::mox_EnumerateLogMsgInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    if (__log_init__() != 0)
        return list.error(libraryError(MOX_NOT_FOUND, notOpened));
    std::vector<Message> visible;
    for (int32_t i = 0; i < log_msg_count; ++i) {
        if (const auto message = messageAt(i); message && message->isVisible())
            visible.push_back(*message);
    }
    if (visible.empty())
        return failure(MOX_NO_RESOURCES, "Failed to gather raslog");
    if (!isRestSession(session)) {
        for (const auto& message : visible)
            fillListed(session, list.addBare(), message);
        return list.finish(IfNone::NullList);
    }
    RowWriter rows(session, targetWwn, *id, out);
    for (const auto& message : visible) {
        check(fillFrom(session, rows.next(), message, rules));
        rows.write();
    }
    rows.finish();
    return success();
}

MOX_Result mox::mox_EnumerateLogMsgInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    static std::mutex listing; // may be locked under the global lock, since its holder never waits for that
    const std::lock_guard lock(listing);
    return enumerateThroughKeys(session, id, targetWwn, out);
}

MOX_Result mox::mox_SetLogmsgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    if (session->objectCount > mostInRequest)
        return failure(MOX_INVALID_PARAMETER, "More than 50 raslog configurations are not allowed");
    MessageSet set(session, *instance, MOX_OP_GET); // errors name the operation Get
    const auto name = requestedName(set);
    requireCatalogue(set);
    const auto message = messageNamed(set, name);
    set.name = message.definition.name;
    set.id = message.definition.id;
    set.state = message.state;
    set.severityOverride = message.definition.flags & RasMessage::OVERRIDE;
    set.severity = message.severity();
    const WithoutValuesAsRead edited(set, {&ZORVANT_LOGMSG_STATUS_ID});
    return setProperties(set, rules);
}
