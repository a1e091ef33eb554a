// General settings of the monitoring suite.
#include "providers/monitoring/settings/classes.h"

#include <mox/monitoring.h>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/guards.h"
#include "platform/log.h"
#include "platform/switch/wwn.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/common/flag_answer.h"
#include "providers/monitoring/actions.h"
#include "providers/monitoring/monitoring_errors.h"
#include "providers/monitoring/monitoring_values.h"
#include "tarix/md_settings.h"

namespace mox {
namespace {

// Reads and changes the general settings through one table that gives each property its getter and
// setter. For a read, ConfigGet loads the mail settings when it is created, and the getters ask
// the library for the rest. For a set, some setters act at once while others only store their
// value in ConfigSet. mox_SetPELKConfigInstance then applies the stored values in a fixed order:
// actions with decommission mode, FPI profiles, quiet time, mail, and last the relay host. The
// mail steps share one record, so each sends what earlier steps put there.
constexpr int mostRecipients = 5;
constexpr size_t longestRestDomain = 255;
constexpr int relaySwitch = 0; // logical switch 0 stores the relay host of the chassis
// Sent in place of an empty mail field. isNone recognizes it again when the relay host is applied.
constexpr char none[] = "NONE";

// Used in both directions, to show a mode and to read one, so a new mode needs just one entry
// here.
constexpr Word<> decommissionModes[] = {{"with-disable", MD_DECOMMISSION_WITH_DISABLE},
                                        {"impair", MD_DECOMMISSION_IMPAIR}};

// Only the presence of the name is checked, not its value. REST sessions may leave it out.
void mox_validatePELKConfigKeyProperty(const ObjectRequest& request)
{
    if (!request.isRest() && !find(request.instance, ZORVANT_PELKCONFIG_NAME_ID))
        refuseObject(request, MOX_MISSING_KEY, "Missing key property: Name");
}

// ---- Get

// A setting that the library returns as a text. `isKnown` is false if it could not be read.
struct StoredText {
    StoredText() = default;
    // Unknown means no text and a negative status. A null text with status 0 is a known setting
    // that is not set, and a text counts as known whatever the status. The member text must stay
    // declared before isKnown, since its initializer reads it.
    StoredText(char* given, int status) : text(takeText(given)), isKnown(text || status >= 0) {}

    std::optional<std::string> text;
    bool isKnown = true;
};

struct ConfigGet : PropertyGet {
    ConfigGet(MOX_Session* session, MOX_Instance& instance) : PropertyGet(session, instance)
    {
        {
            // The inner block ends the guard before recipients and sender are read, so switch 0
            // applies to the relay host and domain alone.
            const LogicalSwitchGuard guard(relaySwitch);
            char* relayText = nullptr;
            char* domainText = nullptr;
            int status = 0;
            const int code = md_config_get_relay_ip_dname(&relayText, &domainText, &status);
            // One call returns both texts, so they share its return code: if it is negative,
            // whichever text is null counts as unreadable.
            relayHost = {relayText, code};
            domain = {domainText, code};
        }
        recipients = read(md_config_get_email_address);
        sender = read(md_config_get_from_address);
    }

    static StoredText read(char* (*ask)(int*))
    {
        int status = 0;
        char* text = ask(&status);
        return {text, status};
    }

    // Reads the actions once. Refuses the request on failure.
    const std::string& actions()
    {
        if (!actionText) {
            char text[MD_ACTION_TEXT_SIZE] = {};
            if (const int code = md_get_actions(text))
                refuse(monitoringError(code));
            actionText = textOfField(text);
        }
        return *actionText;
    }

    StoredText relayHost, domain, recipients, sender;
    std::optional<std::string> actionText;
};

// Keeps three cases apart: a setting that could not be read is unsupported, one that is not set
// gets no value, and the rest show their text.
template <StoredText ConfigGet::*setting>
void getIfSet(ConfigGet& get)
{
    const auto& [text, isKnown] = get.*setting;
    if (!isKnown)
        get.unsupported();
    else if (text)
        get.value(*text);
}

void getRecipientList(ConfigGet& get)
{
    if (!get.recipients.isKnown)
        return get.unsupported();
    // Recipients that are known but not set give an empty list, so the property is still present.
    // Addresses after the fifth are not shown.
    auto addresses = splitList(get.recipients.text.value_or(""));
    if (addresses.size() > mostRecipients)
        addresses.resize(mostRecipients);
    get.maps(entriesNamed("recipient-address", addresses));
}

void getDecommissionMode(ConfigGet& get)
{
    int mode = 0;
    int status = 0;
    // Only a negative code is a failure here. A mode without a word in the table shows as
    // "with-disable".
    if (const int code = md_config_get_effective_decom_mode(&mode, &status); code < 0)
        return showUnread(get, monitoringError(code));
    get.value(wordOfValue(decommissionModes, mode, "with-disable"));
}

void getQuietTime(ConfigGet& get)
{
    uint32_t seconds = 0;
    mdGetGlobalQtConfig(&seconds);
    get.value(seconds);
}

// The library function is a template argument, so F_Ports and E_Ports share this code. Only the
// first profile of the list is shown, and an empty list shows "Not Found". On failure, REST
// sessions get an unsupported property and others get the error.
template <auto read>
void mox_fillActiveFpiProfile(ConfigGet& get)
{
    const auto list = newRecord<FpiProfileList>();
    if (const int code = read(list.get(), list.get()))
        return get.isRest() ? get.unsupported() : reportFirst(get, monitoringError(code));
    get.value(list->count ? textOfField(list->profiles[0].name) : "Not Found");
}

void getNotification(ConfigGet& get)
{
    int mode = 0;
    if (const int code = mdGetPelkNotifyMode(&mode)) {
        MOX_LOG(Failure, "mdGetPelkNotifyMode failed. Notification Behavior: Unknown %d", code);
        return showUnread(get, monitoringError(code));
    }
    // The library may have no name for the mode; null must become an empty text before it is
    // turned to lower case.
    const char* name = getPelkNotifModeStr(mode);
    get.value(strToLowerCase(name ? name : ""));
}

// ---- Set

// Collects the settings that must be sent together or in a certain order. They are applied after the last property.
struct ConfigSet : PropertySet {
    using PropertySet::PropertySet;

    // Fails the call if the library's code is not 0, and reports the code as an error of the operation.
    void require(int32_t code, const void* context = nullptr) const
    {
        // Setters go on after this call as if their value were good, so a code other than 0 has to
        // end the whole set here. Compare giveUp, which also ends it but lets the call itself
        // succeed.
        if (code == 0)
            return;
        const auto error = wordyError(code, context);
        reportFirst(*this, error);
        fail(MOX_MONITORING_FAILED, error.platform.desc);
    }

    // The size comes from the array type, so it cannot differ from the field. A text that does not
    // fit ends the set with the given code and is not sent in part.
    template <size_t size>
    void put(char (&field)[size], std::string_view value, int32_t ifTooLong = MD_TEXT_TOO_LONG) const
    {
        require(copyText(field, value) ? 0 : ifTooLong);
    }

    // Thrown, not returned, so that the steps after the caller are skipped as well. The call's own
    // result is success, and the error is found in what was reported for the object.
    [[noreturn]] void giveUp(const mox_obj_err_t& error) const
    {
        reportFirst(*this, error);
        throw Failure{success()};
    }

    void updateMail()
    {
        // Set on each use because applyRelayHost may store another operation in the same record.
        // The whole record is sent, including fields that earlier setters filled.
        mail.operation = MdMailRecord::SET;
        require(md_cfg_email_update(&mail));
    }

    MdMailRecord mail{};
    // Looked up when the set is created, so it reflects the request before
    // mox_SetPELKConfigInstance makes its edited view. It can be true although no setter stored
    // any recipients.
    const bool namesRecipients = find(instance, ZORVANT_PELKCONFIG_EMAIL_ID);
    std::optional<std::string> recipients, sender; // only in plain sessions
    bool hasRelayHost = false;
    bool hasDomain = false;
    // Points into the request's object, which therefore has to outlive this set.
    const MOX_Property* actions = nullptr;
    std::optional<int32_t> decommissionMode;
    std::optional<int32_t> quietTime;
    // Its count is both the number of profiles and the index of the next free slot.
    const Allocated<FpiProfileList> profiles = newRecord<FpiProfileList>();
};

bool isNone(std::string_view text)
{
    // Lower case is needed first, because the stored mark is "NONE" while the word compared with
    // is "none".
    return matchesWord(strToLowerCase(text), "none", Match::Abbreviated);
}

void setRecipientList(ConfigSet& set)
{
    const auto addresses = listedTexts(*set.property);
    // An empty list clears the recipients by sending "NONE". That is not an address, which is why
    // only a list with entries is validated.
    set.put(set.mail.recipients, addresses.empty() ? none : joinList(addresses), MD_RECIPIENTS_TOO_LONG);
    if (!addresses.empty())
        set.require(validateEmailAddress(set.mail.recipients, mostRecipients));
    set.updateMail();
}

// Only stores the host. Host and domain go to the library in one record, so the sending waits
// until both setters have run.
void setRelayHost(ConfigSet& set)
{
    set.put(set.mail.relayHost, set.text().empty() ? none : set.text());
    set.hasRelayHost = true;
}

void setDomain(ConfigSet& set)
{
    // REST sessions have a limit of their own: 255 characters pass and 256 are refused, whatever
    // the size of the field.
    set.require(set.isRest() && set.text().size() > longestRestDomain ? MD_TEXT_TOO_LONG : 0);
    set.put(set.mail.domain, set.text().empty() ? none : set.text());
    set.hasDomain = true;
}

// An empty address clears the sender and skips the validation. Only REST sessions get here with
// one, because setSender does not store an empty text in the others.
void storeSender(ConfigSet& set, std::string_view address)
{
    set.put(set.mail.sender, address.empty() ? none : address);
    if (!address.empty())
        set.require(validateEmailAddress(set.mail.sender, 1));
    set.updateMail();
}

// In plain sessions an empty sender is none given: it also reads empty when it could not be read.
void setSender(ConfigSet& set)
{
    if (set.isRest())
        storeSender(set, set.text());
    else if (!set.text().empty())
        set.sender = set.text();
}

int32_t readTestMail(const ConfigSet& set, MdMailRecord& mail)
{
    for (const auto& entry : set.maps()) {
        const auto id = strToLowerCase(idOfEntry(entry));
        if (matchesWord(id, "subject", Match::Abbreviated)) {
            if (!copyText(mail.subject, textOfEntry(entry)))
                return MD_SUBJECT_TOO_LONG;
        } else if (matchesWord(id, "body", Match::Abbreviated)) {
            if (!copyText(mail.body, textOfEntry(entry)))
                return MD_BODY_TOO_LONG;
        } else if (set.isRest()) {
            // An unknown field is an error in REST sessions; in others it is skipped and the
            // remaining fields are still read.
            return MD_BAD_MAIL_FIELD;
        }
    }
    return 0;
}

void mox_send_testEmail(ConfigSet& set)
{
    // A record of its own keeps the subject and body of the test out of set.mail, which is sent as
    // the stored settings.
    MdMailRecord mail{};
    if (const int32_t code = readTestMail(set, mail))
        return reportFirst(set, platformError(-1, wordyError(code).platform.desc, MOX_ERROR, MOX_AREA_MOX));
    // A failure is reported without ending the set, so the other properties of the request are
    // still applied.
    if (const int code = mdWelcomeMail(&mail))
        reportFirst(set, monitoringError(code));
}

void setDecommissionMode(ConfigSet& set)
{
    // Only stores the mode, since applyActions has to place it before or after the actions. An
    // unknown word leaves it empty, which the next line turns into an error.
    set.decommissionMode = valueOfWord(decommissionModes, set.text(), Match::AnyCase);
    set.require(set.decommissionMode ? 0 : MD_BAD_DECOMMISSION_MODE);
}

template <FpiProfile::PortKind kind>
void setActiveFpiProfile(ConfigSet& set)
{
    // Takes the next free slot. A request with both an F_Port and an E_Port profile fills slots 0
    // and 1, and applyFpiProfiles enables them in one call.
    auto& profile = set.profiles->profiles[set.profiles->count++];
    profile.portKinds = kind;
    // The port kind must be set before this check, because the library receives the whole profile.
    // A name that does not fit is not looked up and gives the same error as an unknown profile.
    const bool exists = copyText(profile.name, set.text()) && md_fpi_policy_present(&profile) == 0;
    set.require(exists ? 0 : MD_NO_SUCH_FPI_PROFILE, &profile);
}

void runFlowProfileOperation(ConfigSet& set)
{
    constexpr Word<int (*)()> operations[] = {{"reset", md_profile_ipc_reset},
                                              {"activate", md_profile_ipc_activate},
                                              {"deactivate", md_profile_ipc_deactivate}};
    // Runs the operation at once, during the rules. An empty text does nothing. An unknown word is
    // only reported, while a failed operation ends the set.
    if (const auto operation = valueOfWord(operations, set.text(), Match::Leading))
        set.require((*operation)());
    else if (!set.text().empty())
        reportFirst(set, monitoringError(MD_BAD_OPTIONS));
}

void processPelkNotifMode(ConfigSet& set)
{
    const int code = mdProcessPelkNotifyMode(std::string(set.text()).c_str());
    // Success is a code between the first and last notification constants, not just 0, so it is
    // turned into 0 before require sees it.
    set.require(code >= MD_FIRST_NOTIFICATION_SET && code <= MD_LAST_NOTIFICATION_SET ? 0 : code);
}

void mox_setAction(const ConfigSet& set)
{
    const auto text = mox_formActionString(set, *set.actions);
    // If no action text can be formed, the library is not called and the entry error takes the
    // place of its code.
    if (const int code = text ? md_set_actions(text->c_str()) : MD_BAD_ACTION_ENTRY)
        reportFirst(set, code == MD_BAD_OPTIONS ? monitoringRefusal("Invalid request options", code)
                                                : monitoringError(code));
}

// The decommission mode limits which actions can be combined, so the less strict mode is set while the actions change.
void applyActions(const ConfigSet& set)
{
    // A change to impair comes before the actions and a change to with-disable after them. At most
    // one of the two runs, as a request holds one mode.
    if (set.decommissionMode == MD_DECOMMISSION_IMPAIR)
        set.require(md_set_decom_behavior(MD_DECOMMISSION_IMPAIR));
    if (set.actions)
        mox_setAction(set);
    if (set.decommissionMode == MD_DECOMMISSION_WITH_DISABLE)
        set.require(md_set_decom_behavior(MD_DECOMMISSION_WITH_DISABLE));
}

void applyFpiProfiles(const ConfigSet& set)
{
    if (const int code = set.profiles->count ? md_enable_fpi_policy(set.profiles.get()) : 0)
        set.giveUp(monitoringRefusal(monitoringError(code).platform.desc));
}

void applyRelayHost(ConfigSet& set)
{
    const bool clears = isNone(set.mail.relayHost);
    // Both must be "NONE" or neither: a host of "NONE" with a real domain is refused as half
    // cleared.
    set.require(clears == isNone(set.mail.domain) ? 0 : MD_RELAY_HALF_CLEARED);
    set.mail.operation = clears ? MdMailRecord::CLEAR_RELAY : MdMailRecord::SET;
    // Matches the read in ConfigGet, which takes the relay host from the same logical switch.
    const LogicalSwitchGuard guard(relaySwitch);
    set.require(relayHostConfig(&set.mail));
}

// In plain sessions, a request has to set recipients, relay host and domain together.
void applyMailGroup(ConfigSet& set)
{
    // Without the older recipients property, REST sessions have nothing left to do, as their
    // setters have already sent recipients and sender. In others, a request without relay host and
    // domain may still change the sender alone.
    if (!set.namesRecipients && (set.isRest() || (!set.hasRelayHost && !set.hasDomain))) {
        if (set.sender)
            storeSender(set, *set.sender);
        return;
    }
    // Stops incomplete groups, such as recipients alone or a relay host and domain without
    // recipients. REST sessions that name the older recipients property are stopped here too.
    if (set.isRest() || !set.namesRecipients || !set.hasRelayHost || !set.hasDomain)
        set.giveUp(platformError(-1, "Missing either email or relay ip or domain name", MOX_ERROR, MOX_AREA_MOX));
    if (set.recipients) {
        set.put(set.mail.recipients, *set.recipients, MD_RECIPIENTS_TOO_LONG);
        set.require(validateEmailAddress(set.mail.recipients, mostRecipients));
    }
    // storeSender ends with updateMail, so the record with the recipients is sent once in either
    // case.
    if (set.sender)
        storeSender(set, *set.sender);
    else
        set.updateMail();
}

// A rule may lack one direction: the flow profile operation has no getter, the NETMON property has
// no setter, and the test mail is left out of reads.
constexpr PropertyRule<ConfigGet, ConfigSet> rules[] = {
    {PELKCONFIG_EMAIL, getIfSet<&ConfigGet::recipients>, [](ConfigSet& set) { set.recipients = set.text(); }},
    {PELKCONFIG_EMAILV2, getRecipientList, setRecipientList},
    {PELKCONFIG_RELAYIP, getIfSet<&ConfigGet::relayHost>, setRelayHost},
    {PELKCONFIG_DOMAINNAME, getIfSet<&ConfigGet::domain>, setDomain},
    {PELKCONFIG_ACTION, [](ConfigGet& get) { mox_printActionValue(get, get.actions()); },
     [](ConfigSet& set) { set.actions = set.property; }},
    {PELKCONFIG_TESTEMAIL, leaveOut, mox_send_testEmail},
    {PELKCONFIG_NETMON, [](ConfigGet& get) { get.value(1); }},
    {PELKCONFIG_FROM, getIfSet<&ConfigGet::sender>, setSender},
    {PELKCONFIG_DECOMBEHAVIOR, getDecommissionMode, setDecommissionMode},
    {PELKCONFIG_QUIETTIME, getQuietTime, [](ConfigSet& set) { set.quietTime = static_cast<int32_t>(set.integer()); }},
    {PELKCONFIG_FPORTFPIPOLICY, mox_fillActiveFpiProfile<md_config_get_fpi_act_f_port_pl>,
     setActiveFpiProfile<FpiProfile::F_PORTS>},
    {PELKCONFIG_EPORTFPIPOLICY, mox_fillActiveFpiProfile<md_config_get_fpi_act_e_port_pl>,
     setActiveFpiProfile<FpiProfile::E_PORTS>},
    {PELKCONFIG_FLOWPROFILEOPS, nullptr, runFlowProfileOperation},
    {PELKCONFIG_NOTIFICATION, getNotification, processPelkNotifMode},
};

} // namespace

MOX_Result mox_GetPELKConfigInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    mox_validatePELKConfigKeyProperty({session, *instance, MOX_OP_GET});
    ConfigGet get(session, *instance);
    // Reads the actions before any property is filled, so a failure refuses the whole request. The
    // action getter then uses the stored text.
    get.actions();
    return getProperties(get, rules);
}

MOX_Result mox_GetAllPELKConfig(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                MOX_InstanceList* out)
{
    // Unlike the single read, this needs no name and reads the actions only when their getter
    // runs.
    return enumerateOne(session, id, targetWwn, out, [&](MOX_Instance& object) {
        ConfigGet get(session, object);
        return getProperties(get, rules);
    });
}

MOX_Result mox_SetPELKConfigInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ConfigSet set(session, *instance);
    mox_validatePELKConfigKeyProperty(set);
    // The older property of the recipients is applied last.
    const WithoutValuesAsRead edited(
        set, {{{&ZORVANT_PELKCONFIG_EMAIL_ID}, {&ZORVANT_PELKCONFIG_EMAILV2_ID}, Setting::ThisSetting},
              {{&ZORVANT_PELKCONFIG_EMAILV2_ID}, {&ZORVANT_PELKCONFIG_EMAIL_ID}, Setting::WhatDecides},
              &ZORVANT_PELKCONFIG_TESTEMAIL_ID,
              &ZORVANT_PELKCONFIG_FPORTFPIPOLICY_ID,
              &ZORVANT_PELKCONFIG_EPORTFPIPOLICY_ID});
    // Must come first: it fills the fields of the set that the steps below test and send.
    check(setProperties(set, rules));
    applyActions(set);
    applyFpiProfiles(set);
    // The library takes the number as text; the temporary string lives until the call returns.
    if (set.quietTime)
        set.require(mdSetGlobalQtConfig(0, std::to_string(*set.quietTime).c_str()));
    applyMailGroup(set);
    // Reached with just one of the two only in REST sessions, since applyMailGroup has already
    // stopped such a request in the others.
    if (set.hasRelayHost != set.hasDomain)
        set.giveUp(platformError(-1, "Please configure both Relay IP and Domain Name", MOX_ERROR, MOX_AREA_MOX));
    if (set.hasRelayHost)
        applyRelayHost(set);
    return success();
}

} // namespace mox

// Gives the object its key property, the WWN of the switch as text. A null WWN is refused before
// it is converted.
MOX_Result mox_pelkcfg_set_keyprop(const uint8_t switchWwn[8], MOX_Session* session, MOX_Instance* instance)
{
    using namespace mox;
    return guarded([&] {
        if (!switchWwn)
            return failure(MOX_INVALID_PARAMETER);
        set(session, requiredObject(session, instance, noInput), ZORVANT_PELKCONFIG_NAME_ID, wwnText(switchWwn));
        return success();
    });
}
