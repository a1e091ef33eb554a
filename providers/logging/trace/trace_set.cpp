// Zorvant_Trace: the Set. It checks all properties, stores the server, and then runs the actions. If an action fails,
// the server stays stored.
#include "core/kit/as_read.h"
#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "platform/events.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/logging/trace/classes.h"
#include "providers/logging/trace/trace.h"
#include "tarix/config.h"
#include "tarix/ham.h"
#include "tarix/product.h"

namespace mox {

using namespace logging;

namespace {

constexpr size_t longestText = traceTextSize - 1;
constexpr size_t longestFileName = 80;
constexpr size_t longestTrigger = 79;
constexpr int64_t longestInterval = 9;
constexpr const MOX_PropertyDesc* textLeaves[] = {&ZORVANT_TRACE_HOST_ID, &ZORVANT_TRACE_USER_ID,
                                                  &ZORVANT_TRACE_PASSWORDREST_ID, &ZORVANT_TRACE_REMOTEDIRECTORY_ID,
                                                  &ZORVANT_TRACE_TRANSFERPROTOCOL_ID};
constexpr char notStored[] = "Trace Ftp configuration failed.Please check the inputs";
constexpr char invalidPassword[] = "Password is invalid";

enum TraceEvent : uint32_t {
    SERVER_STORED = 0x410009,
    AUTOMATIC_UPLOAD_SWITCHED = 0x41000a,
    DUMP_TAKEN = 0x41000b,
    DUMP_UPLOADED = 0x41000c,
    DUMP_REMOVED = 0x41000d,
    TRIGGERS_REMOVED = 0x41000e,
    TRIGGER_REMOVED = 0x41000f,
    TRIGGER_ADDED = 0x410010,
};

struct TraceSet : PropertySet {
    using PropertySet::PropertySet;

    UploadServer server; // the new one
    UploadServer before; // the stored one
    int unread = 0;      // the platform's status if that could not be read
    int emptyLeaves = 0;
    bool emptiesLeaf = false; // one that had a value; the password, which no read shows, does not count
    const char* passwordFault = nullptr;
    int slot = 0;

    bool has(const MOX_PropertyDesc& descriptor) const { return find(instance, descriptor); }
    bool hasText(const MOX_PropertyDesc& descriptor) const
    {
        return !findText(instance, descriptor).value_or("").empty();
    }
    std::optional<int64_t> number(const MOX_PropertyDesc& descriptor) const
    {
        return findInteger(instance, descriptor);
    }
    bool asks(const MOX_PropertyDesc& action) const { return number(action).value_or(0) != 0; }

    [[noreturn]] void refuseValue(std::string_view text, int32_t code = MOX_INVALID_PARAMETER) const
    {
        refuseProperty(*this, descriptor(), libraryError(code, text));
    }
    // Refuses a property if the trace library has returned an error for it.
    void require(int status, const MOX_PropertyDesc& descriptor, const char* text) const
    {
        if (status != 0)
            refuseProperty(*this, descriptor, traceError(status, text));
    }
    void requireForRest(int status, const MOX_PropertyDesc& descriptor, const char* text) const
    {
        if (status != 0)
            refuseProperty(*this, descriptor, libraryError(status, text));
    }
};

// ---- The properties

enum class Backslash { Refused, Allowed };

bool validate_trace_string(std::string_view text, Backslash backslash)
{
    return std::ranges::all_of(
        text, [&](char c) { return c > ' ' && c <= '~' && (c != '\\' || backslash == Backslash::Allowed); });
}

bool is_named_ftp_user(std::string_view user)
{
    return user != "anonymous" && user != "ftp";
}

// Whether a property is an empty REST leaf, which keeps the stored value. Counts these leaves.
bool countsAsEmpty(TraceSet& set)
{
    if (!set.isRest() || !set.text().empty())
        return false;
    ++set.emptyLeaves;
    set.emptiesLeaf |= !isAsRead(set, set.descriptor());
    return true;
}

std::string checkedText(const TraceSet& set, size_t longest, std::string_view tooLong, std::string_view invalid)
{
    if (set.text().size() > longest)
        set.refuseValue(tooLong);
    if (hasControlCharacter(set.text()))
        set.refuseValue(invalid);
    return std::string(set.text());
}

template <size_t longest>
void checkName(TraceSet& set)
{
    const auto invalid = format("invalid parameter %s", set.descriptor().name);
    checkedText(set, longest, invalid, invalid);
}

// Whether the upload program would take a text for an option. Its arguments begin with the host or the user.
bool readsAsOption(std::string_view text)
{
    return text.starts_with('-');
}

void takeHost(TraceSet& set)
{
    constexpr char invalid[] = "Invalid host name";
    if (countsAsEmpty(set))
        return;
    set.server.host = checkedText(set, longestText, "Host name exceeds 48 characters", invalid);
    if (readsAsOption(set.server.host) || (set.isRest() && trace_verify_ip(set.server.host.c_str()) != 0))
        set.refuseValue(invalid);
}

void takeUser(TraceSet& set)
{
    constexpr char invalid[] = "Invalid user name";
    if (countsAsEmpty(set))
        return;
    set.server.user = checkedText(set, longestText, "User name exceeds 48 characters", invalid);
    if (readsAsOption(set.server.user) || (set.isRest() && !validate_trace_string(set.server.user, Backslash::Refused)))
        set.refuseValue(invalid);
}

void takePassword(TraceSet& set)
{
    set.server.password = checkedText(set, longestText, invalidPassword, invalidPassword);
}

// Reads the password. A fault is only noted here: it does not matter for anonymous users, and the user may follow later
// in the request.
void takeRestPassword(TraceSet& set)
{
    if (set.text().empty())
        ++set.emptyLeaves;
    else if (set.text().size() > longestText)
        set.passwordFault = "Decoded password exceeds 48 characters. Limit the encoded string to 64 characters";
    else if (!validate_trace_string(set.text(), Backslash::Allowed))
        set.passwordFault = invalidPassword;
    else
        set.server.password = set.text();
}

void takeDirectory(TraceSet& set)
{
    constexpr char invalid[] = "remote directory name is invalid";
    if (countsAsEmpty(set))
        return;
    auto& directory = set.server.directory;
    directory = checkedText(set, longestText, "remote directory exceeds 48 characters", invalid);
    if (!set.isRest())
        return;
    if (directory.size() > 1 && directory.ends_with('/'))
        directory.pop_back();
    if (!validate_trace_string(directory, Backslash::Refused))
        set.refuseValue(invalid);
}

void validate_auto_upload(const TraceSet& set)
{
    const auto is = [&](const char* protocol) { return matchesWord(set.text(), protocol, Match::AnyCase); };
    int32_t secureMode = 0;
    if (configInit() < 0 || configGet("cfgload.secure", CONFIG_INT32, &secureMode) < 0)
        set.refuseValue("Secure mode verification failed", MOX_NOT_FOUND);
    if (is("sftp") || is("scp"))
        return;
    if (!is("ftp"))
        set.refuseValue("Invalid protocol. Use ftp/scp/sftp");
    if (get_secure_ftp())
        set.refuseValue("FTP is not supported on this platform.", MOX_NOT_ON_PLATFORM);
    const bool fips = secFipsModeGet() != 0;
    if (secureMode == 1)
        set.refuseValue(fips ? "FIPS and Secure mode both are enabled. FTP is disabled"
                             : "Secure mode is enabled. FTP is disabled");
    if (fips)
        set.refuseValue("FIPS is enabled. FTP is disabled");
}

void takeProtocol(TraceSet& set)
{
    if (countsAsEmpty(set) || set.text().empty())
        return;
    validate_auto_upload(set);
    set.server.protocol = set.text();
}

void takePort(TraceSet& set)
{
    if ((set.integer() < 1 || set.integer() > UINT16_MAX) && !isAsRead(set, set.descriptor()))
        set.refuseValue("Invalid port.", MOX_INVALID_PORT);
    set.server.port = static_cast<uint32_t>(set.integer());
}

void checkInterval(TraceSet& set)
{
    if (set.integer() < 0 || set.integer() > longestInterval)
        set.refuseValue("Invalid input for connectivity check interval.");
}

constexpr PropertyRule<PropertyGet, TraceSet> rules[] = {
    {TRACE_HOST, nullptr, takeHost},
    {TRACE_USER, nullptr, takeUser},
    {TRACE_PASSWORD, nullptr, takePassword},
    {TRACE_PASSWORDREST, nullptr, takeRestPassword},
    {TRACE_REMOTEDIRECTORY, nullptr, takeDirectory},
    {TRACE_REMOTEFILENAME, nullptr, checkName<longestFileName>},
    {TRACE_TRANSFERPROTOCOL, nullptr, takeProtocol},
    {TRACE_CUSTOMPORT, nullptr, takePort},
    {TRACE_CONNECTIVITYINTERVAL, nullptr, checkInterval},
    {TRACE_TRIGGERID, nullptr, checkName<longestTrigger>},
};

int selectedSlot(const TraceSet& set)
{
    const int64_t processor = set.number(ZORVANT_TRACE_DUMPCPID_ID).value_or(0);
    if (processor == getThisCPNum())
        return getThisCPSlot();
    if (processor != getPeerCPNum())
        refuseProperty(set, ZORVANT_TRACE_DUMPCPID_ID,
                       libraryError(MOX_INVALID_PARAMETER, "invalid parameter dumpCpId"));
    return getPeerCPSlot();
}

// ---- The server

int storeServer(const UploadServer& server, const char* protocol)
{
    const int status = trace_set_protocol(server.host.c_str(), server.user.c_str(), server.password.c_str(),
                                          server.directory.c_str(), protocol, server.port);
    if (status == 0)
        raiseEvent(SERVER_STORED, server.host.c_str(), server.user.c_str(), server.directory.c_str());
    return status;
}

// Refuses settings that need a server, since there is none. "Off" and 0 are accepted.
void refuseWithoutServer(const TraceSet& set)
{
    const auto refuseIf = [&](bool isSet, const MOX_PropertyDesc& leaf) {
        if (isSet)
            refuseProperty(set, leaf, libraryError(MOX_INVALID_PARAMETER, "A supportftp server must be set first"));
    };
    for (const auto* leaf : textLeaves)
        refuseIf(set.hasText(*leaf), *leaf);
    for (const auto* leaf :
         {&ZORVANT_TRACE_ENABLEAUTOFTP_ID, &ZORVANT_TRACE_CONNECTIVITYINTERVAL_ID, &ZORVANT_TRACE_CUSTOMPORT_ID})
        refuseIf(set.asks(*leaf), *leaf);
}

void clearServer(const TraceSet& set)
{
    const int statuses[] = {trace_ftp_enable_set(0), trace_set_protocol("", "", "", "", "", 0), trace_ftp_check_set(0)};
    if (std::ranges::any_of(statuses, std::identity()))
        refuseObject(set, MOX_NOT_FOUND, "Unable to clear auto transfer parameters.");
}

bool clearsServer(const TraceSet& set)
{
    return set.emptyLeaves == std::ssize(textLeaves);
}

// Whether the request gives the whole server, so that the stored one need not be read.
bool givesWholeServer(const TraceSet& set)
{
    return std::ranges::all_of(textLeaves, [&](const auto* leaf) { return set.hasText(*leaf); });
}

// An empty password keeps the stored one. A new anonymous user must not send it: servers log what such users give.
void forgetNamedUsersPassword(TraceSet& set, const MOX_PropertyDesc& password)
{
    if (set.has(password) && !set.hasText(password) && set.server.user != set.before.user &&
        !is_named_ftp_user(set.server.user))
        set.server.password.clear();
}

void changeServerForRest(TraceSet& set)
{
    forgetNamedUsersPassword(set, ZORVANT_TRACE_PASSWORDREST_ID);
    if (set.passwordFault && is_named_ftp_user(set.server.user))
        refuseProperty(set, ZORVANT_TRACE_PASSWORDREST_ID, libraryError(MOX_INVALID_PARAMETER, set.passwordFault));
    if (set.server.port != set.before.port && matchesWord(set.server.protocol, "ftp", Match::LeadingAnyCase) &&
        !isAsRead(set, ZORVANT_TRACE_CUSTOMPORT_ID))
        refuseObject(set, MOX_INVALID_PARAMETER, "Port option is only supported for SCP/SFTP protocol.");
    set.requireForRest(storeServer(set.server, set.server.protocol.c_str()), ZORVANT_TRACE_HOST_ID, notStored);
}

void storeForRest(TraceSet& set)
{
    if (clearsServer(set))
        return clearServer(set);
    if (set.server.host.empty())
        return refuseWithoutServer(set);
    if (set.emptiesLeaf)
        refuseObject(set, MOX_NOT_FOUND,
                     "To clear supportftp configuration, please send host, user-name, password, "
                     "protocol and remote-directory as empty leaves. They cannot be individually "
                     "cleared");
    const auto isGiven = [&](const auto* leaf) { return set.has(*leaf); };
    if (std::ranges::any_of(textLeaves, isGiven) || set.has(ZORVANT_TRACE_CUSTOMPORT_ID))
        changeServerForRest(set);
    if (set.has(ZORVANT_TRACE_ENABLEAUTOFTP_ID)) {
        const int on = set.asks(ZORVANT_TRACE_ENABLEAUTOFTP_ID);
        set.requireForRest(trace_ftp_enable_set(on), ZORVANT_TRACE_ENABLEAUTOFTP_ID, "trace_ftp_enable_set failed");
        raiseEvent(AUTOMATIC_UPLOAD_SWITCHED, on);
    }
    if (const auto interval = set.number(ZORVANT_TRACE_CONNECTIVITYINTERVAL_ID))
        set.requireForRest(trace_ftp_check_set(static_cast<int>(*interval)), ZORVANT_TRACE_CONNECTIVITYINTERVAL_ID,
                           "trace_ftp_check_set failed");
}

// Fills what a plain session leaves out with the stored values. An empty value gives nothing.
void complete(UploadServer& server, const UploadServer& stored)
{
    for (const auto text : {&UploadServer::host, &UploadServer::user, &UploadServer::password, &UploadServer::directory,
                            &UploadServer::protocol})
        if ((server.*text).empty())
            server.*text = stored.*text;
    if (server.port == 0)
        server.port = stored.port;
}

// Stores the server of a plain session. The request may also ask for the upload of a dump.
void storeAndUpload(TraceSet& set)
{
    auto& server = set.server;
    const bool replaces = set.has(ZORVANT_TRACE_HOST_ID) && set.has(ZORVANT_TRACE_USER_ID) &&
                          set.has(ZORVANT_TRACE_PASSWORD_ID) && set.has(ZORVANT_TRACE_REMOTEDIRECTORY_ID);
    if (!replaces)
        complete(server, set.before);
    forgetNamedUsersPassword(set, ZORVANT_TRACE_PASSWORD_ID);
    const bool changes = replaces || server != set.before;
    const bool uploads = set.asks(ZORVANT_TRACE_FTPNOW_ID);
    if (!changes && !uploads)
        return;
    const bool isPasswordHidden = server.password.empty() && is_named_ftp_user(server.user);
    if (!replaces || isPasswordHidden)
        set.require(set.unread, ZORVANT_TRACE_FTPNOW_ID, "trace_ftp_get failed");
    if (isPasswordHidden && server.host == set.before.host && server.user == set.before.user)
        server.password = set.before.password;
    if (changes)
        set.require(storeServer(server, server.protocol.empty() ? nullptr : server.protocol.c_str()),
                    ZORVANT_TRACE_HOST_ID, notStored);
    if (!uploads)
        return;
    const auto* named = find(set.instance, ZORVANT_TRACE_REMOTEFILENAME_ID);
    const auto file = named ? std::string(textOf(*named)) : mox_getTraceDumpFileName(set.slot);
    set.require(trace_ftp_dump(server.host.c_str(), server.user.c_str(), server.password.c_str(), file.c_str(),
                               server.directory.c_str()),
                ZORVANT_TRACE_FTPNOW_ID, "trace_ftp_dump failed");
    raiseEvent(DUMP_UPLOADED, "Trace FTP dump-Success");
}

// ---- The actions

template <typename... Arguments>
struct Action {
    const MOX_PropertyDesc& asked;
    int (*run)(int slot, Arguments...);
    const char* failure;
    TraceEvent event;
    const char* news;
};

constexpr Action<> slotActions[] = {
    {ZORVANT_TRACE_DUMPALL_ID, [](int slot) { return trace_dump_all(slot, 1, "MANUAL", 0, 1); },
     "trace_dump_all failed", DUMP_TAKEN, "Trace dump all-Success"},
    {ZORVANT_TRACE_DUMPREMOVE_ID, trace_dump_remove, "trace_dump_remove failed", DUMP_REMOVED,
     "Trace dump remove-Success"},
    {ZORVANT_TRACE_TRIGGERREMOVEALL_ID, trace_trigger_remove_all, "trace_trigger_remove_all failed", TRIGGERS_REMOVED,
     "Trace trigger remove all-Success"},
};

constexpr Action<const char*> triggerRemoval = {ZORVANT_TRACE_TRIGGERREMOVE_ID, trace_trigger_remove,
                                                "trace_trigger_remove failed", TRIGGER_REMOVED,
                                                "Trace trigger remove-Success"};
constexpr Action<const char*> triggerAddition = {ZORVANT_TRACE_TRIGGERSET_ID, trace_trigger_set,
                                                 "trace_trigger_set failed", TRIGGER_ADDED,
                                                 "Trace trigger configuration-Success"};

bool perform(const TraceSet& set, const auto& action, auto... arguments)
{
    const int status = action.run(set.slot, arguments...);
    if (status != 0)
        addPropertyError(set.session, set.instance, action.asked, traceError(status, action.failure));
    else
        raiseEvent(action.event, action.news);
    return status == 0;
}

// Adds or removes triggers. All of them are tried; returns false if the last one failed.
bool changeTriggers(const TraceSet& set)
{
    const auto& action = set.asks(triggerRemoval.asked) ? triggerRemoval : triggerAddition;
    if (!set.asks(action.asked))
        return true;
    std::vector<std::string> triggers;
    if (const auto* one = find(set.instance, ZORVANT_TRACE_TRIGGERID_ID))
        triggers.emplace_back(textOf(*one));
    else if (const auto* list = find(set.instance, ZORVANT_TRACE_TRIGGERIDLIST_ID))
        triggers = listedTexts(*list);
    bool done = true;
    for (const auto& trigger : triggers) {
        done = trigger.size() <= longestTrigger && !hasControlCharacter(trigger);
        if (done)
            done = perform(set, action, trigger.c_str());
        else
            addPropertyError(set.session, set.instance, action.asked, traceError(-1, action.failure));
    }
    return done;
}

void runActions(const TraceSet& set)
{
    for (const auto& action : slotActions) {
        if (set.asks(action.asked) && !perform(set, action))
            return;
    }
    if (!changeTriggers(set))
        return;
    if (const auto given = set.number(ZORVANT_TRACE_AUTOFTPENABLED_ID)) {
        const auto on = static_cast<int>(*given);
        set.require(trace_ftp_enable_set(on), ZORVANT_TRACE_AUTOFTPENABLED_ID, "trace_ftp_enable_set failed");
        raiseEvent(AUTOMATIC_UPLOAD_SWITCHED, on);
    }
}

} // namespace

} // namespace mox

MOX_Result mox::mox_SetTraceInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t* targetWwn)
{
    TraceSet set(session, *instance);
    beginTraceRequest(set, targetWwn);
    set.unread = set.before.read();
    if (set.isRest())
        set.server = set.before;
    if (set.unread && set.isRest())
        addObjectError(session, *instance,
                       platformError(set.unread, "trace_ftp_get failed", MOX_WARNING, MOX_AREA_APPLICATION));
    check(setProperties(set, rules));
    if (set.unread && set.isRest() && !clearsServer(set) && !givesWholeServer(set))
        refuseObject(set, platformError(set.unread, "trace_ftp_get failed", MOX_ERROR, MOX_AREA_APPLICATION));
    set.slot = selectedSlot(set);
    if (set.isRest())
        storeForRest(set);
    else
        storeAndUpload(set);
    runActions(set);
    return success();
}
