// The NTP servers: the whole list, each server with its key, and the method that sets a server and its key.
#include <algorithm>
#include <optional>
#include <vector>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "core/kit/method_objects.h"
#include "platform/log.h"
#include "platform/switch/clock.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/words.h"
#include "providers/mgmt/time/time_service.h"

namespace mox {
namespace {

// The refusal text in mox_TimeServerOperation spells out the number 8 itself, so a change here has
// to be made there as well.
constexpr int mostServers = 8;
constexpr size_t longestServer = 255;
// getServers names its entries with this, and setServers accepts ids that start with it, so a list
// that was read can be written back.
constexpr char serverId[] = "server-address";
constexpr char invalidInput[] = "Invalid input parameters";
constexpr char serverTooLong[] = "NTP address maximum length exceeded";
constexpr char noServerList[] = "Failed to get clock sever list details";
// Read in both directions: setAuthMode turns the word into the number for the service, and the
// rule for CLOCKSERVER_TSAUTHSPEC turns the number back into the word.
constexpr Word<> authModes[] = {{"noauth", 0}, {"symmetric", 1}};

// Returns what is wrong with a server's name, or NULL. The time service gets all names in one text, so none may contain
// a separator.
const char* faultOfServer(std::string_view name)
{
    if (name.size() > longestServer)
        return serverTooLong;
    // The parameter is unsigned because, where char is signed, bytes from 0x80 up would be
    // negative and so fall under the test for control characters and blanks.
    const auto isForbidden = [](unsigned char c) { return c <= ' ' || c == ';' || c == 0x7f; };
    // A hyphen is forbidden at the start but not further on: "ntp-1" passes, "-ntp" does not. An
    // empty name gets the general text, not the one about length.
    return name.empty() || name.starts_with('-') || std::ranges::any_of(name, isForbidden) ? invalidInput : nullptr;
}

// ---- The whole list

struct Clock {
    int legacyMode = 0;
    // -1 stands for no entry of authModes, so the mode is shown as "unknown" until the service has
    // given one.
    int authMode = -1;
    std::string active;
    // Owns the text that the service allocates. It may be null even after a successful read, which
    // mox_fillClockServerInstance refuses.
    Allocated<char> servers;
};

// Returns nothing if the clock was read, otherwise the error record, which the caller reports in
// its own way. After an error the clock may be partly filled. The callers differ in the text
// noDetails, which covers the mode and the active server; the server list has a text of its own.
std::optional<mox_obj_err_t> readClock(Clock& clock, const char* noDetails)
{
    const auto unreadable = [](int status, const char* text) {
        MOX_LOG(Failure, "Get operation failed %d", status);
        return timeError(status, text);
    };
    if (const int status = tsGetClockServerLegacyMode(&clock.legacyMode))
        return unreadable(status, noDetails);
    // The mode has to be known first, because it decides how a missing active server counts. In
    // legacy mode, which is 1, it fails the whole read; in the other mode the read goes on and
    // shows "NONE".
    if (clock.legacyMode != 1) {
        if (askClockText(tsGetNonLegacyActiveServer, clock.active) != 0)
            clock.active = "NONE";
    } else if (const int status = askClockText(tsGetClockServer, clock.active)) {
        return unreadable(status, noDetails);
    }
    char* servers = nullptr;
    const int status = tsGetClockServerList(&servers);
    // Takes over the text before the status is tested, so that it is freed on the failing path
    // too.
    clock.servers.reset(servers);
    if (status != 0)
        return unreadable(status, noServerList);
    if (tsGetClockServerAuthSpec(&clock.authMode) < 0)
        clock.authMode = -1; // shown as "unknown"
    return std::nullopt;
}

using Get = GetFrom<Clock>;

// Shows the servers. Callers recognise the end of the list by two entries without id and value.
void getServers(Get& get)
{
    auto entries = entriesNamed(serverId, splitList(get.from.servers.get(), ";"));
    // The number of real servers is kept before the list grows, because it marks where the entries
    // to be emptied begin.
    const size_t count = entries.size();
    // Makes room for the two end entries, and for one more empty entry if there are no servers.
    // Three servers give 5 entries, of which the last 2 are emptied; no servers give 3, all
    // emptied.
    entries.resize(std::max<size_t>(count, 1) + 2);
    get.maps(entries);
    // The entries past the servers already have allocated texts by now. These are freed, and the
    // entry is then cleared, so that its pointers are null and are not freed a second time with
    // the property.
    for (auto& end : std::span(get.property->value.valueMaps.items, entries.size()).subspan(count)) {
        free(end.mapId);
        free(end.value);
        end = {};
    }
}

void getActive(Get& get)
{
    // Without an active server the property gets no value here, rather than an empty text.
    if (!get.from.active.empty())
        get.value(get.from.active);
}

// Replaces the server list as a whole. Every entry is checked before the service is called, so one
// bad name leaves the configured list as it was.
void setServers(PropertySet& set)
{
    const auto entries = listedEntries(*set.property);
    if (entries.size() > mostServers)
        set.refuse(MOX_INVALID_PARAMETER, format("Maximum NTP Servers that can be configured is %d", mostServers));
    // The test for an empty list is needed because all_of is true for no entries. It also means
    // that the list cannot be cleared by setting an empty one.
    if (entries.empty() ||
        !std::ranges::all_of(entries, [](const auto& entry) { return idOfEntry(entry).starts_with(serverId); }))
        set.refuse(MOX_INVALID_PARAMETER, invalidInput);
    const auto servers = listedTexts(*set.property);
    for (const auto& server : servers) {
        if (const char* fault = faultOfServer(server))
            set.refuse(MOX_INVALID_PARAMETER, fault);
    }
    // The service takes the names as one text: "a" and "b" become "a;b". No keys are given on this
    // path, hence the null pointer; createServers is the one that sends key indexes along.
    if (const int status = tsConfigureClockServerAndKey(joinList(servers, ";").c_str(), nullptr, 0); status < 0)
        addObjectError(set.session, set.instance, timeServiceError(status, MOX_AREA_TIME_SERVER));
}

// Stands in the table as the setter of the active server, so that an attempt to set it is answered
// with an error.
void refuseReadOnly(PropertySet& set)
{
    addObjectError(set.session, set.instance, timeError(MOX_INVALID_PARAMETER, extraParameters));
    set.stop();
}

void setAuthMode(PropertySet& set)
{
    const auto mode = valueOfWord(authModes, set.text());
    // The line after this reads *mode without another test, so it depends on refuse not returning.
    if (!mode)
        set.refuse(MOX_INVALID_PARAMETER, "Invalid authspec mode (valid values: symmetric/noauth)");
    if (const int status = tsConfigureAuthSpec(*mode); status < 0)
        set.report(timeError(status, "tsConfigureAuthSpec failed"));
}

void setLegacyMode(PropertySet& set)
{
    // Any number other than 0 turns legacy mode on.
    if (const int status = tsConfigureLegacyMode(set.integer() != 0); status < 0)
        set.report(timeError(status, "tsConfigureLegacyMode failed"));
}

// Each row ties a property to its reader and its setter. mox_fillClockServerInstance and
// mox_SetClockServerInstance both work from this table, so a new property needs a row here and, to
// be settable, a place in the lists of the latter.
constexpr FillRule<Clock> rules[] = {
    {CLOCKSERVER_CONFIGUREDNTPSERVER, getServers, setServers},
    {CLOCKSERVER_ACTIVESERVER, getActive, refuseReadOnly},
    {CLOCKSERVER_TSAUTHSPEC, [](auto& get) { get.value(wordOfValue(authModes, get.from.authMode, "unknown")); },
     setAuthMode},
    {CLOCKSERVER_TSLEGACYMODE, [](auto& get) { get.value(get.from.legacyMode != 0); }, setLegacyMode},
};

MOX_Result mox_fillClockServerInstance(MOX_Session* session, MOX_Instance& instance, const Clock& clock)
{
    // Tested before the rules run, because getServers hands this pointer to splitList.
    if (!clock.servers)
        return failure(MOX_INVALID_PARAMETER, "retAddrList : Invalid pointer");
    return fillFrom(session, instance, clock, rules);
}

// Key indexes count from 1. Anything lower means that the server has no key and is shown as -1: 5
// stays 5, while 0 becomes -1.
int shownKey(int index)
{
    return index >= 1 ? index : -1;
}

// ---- The method

[[noreturn]] void refuseInput(MOX_Session* session, MOX_Instance& object, const char* text)
{
    MOX_LOG(Trace, "%s", text);
    addObjectError(session, object, libraryError(MOX_FAILED, text));
    // The Failure carries success(), since the refusal itself is told by the error record added to
    // the object. The throw ends the whole method, so helpers that call this need no error result.
    throw Failure{success()};
}

// Reads the action of a request: true for "create", false for "modify".
bool creates(const ObjectRequest& request)
{
    const auto* action = find(request.instance, ZORVANT_TIMESERVEROPERATION_ACTION_ID);
    if (!action)
        refuseInput(request.session, request.instance, "Error: The 'action' input value is missing");
    const std::string word(textOf(*action));
    if (word.empty())
        refuseInput(request.session, request.instance, "Error: An empty 'action' input value was specified.");
    // The comparison is exact, so "Create" is refused. The message repeats the caller's word,
    // whose length is not limited here, and is therefore cut to 255 characters.
    if (word != "create" && word != "modify")
        ObjectRequest(request.session, request.instance, MOX_OP_SET)
            .refuse(MOX_INVALID_PARAMETER,
                    format("The timeserver-operation action '%s' is not supported.", word.c_str()).substr(0, 255));
    return word == "create";
}

// Returns a copy of the server's name, or ends the method through refuseInput. A missing value and
// an empty one are tested before faultOfServer so that each gets its own message.
std::string serverOf(MOX_Session* session, MOX_Instance& object)
{
    const auto* server = find(object, ZORVANT_TIMESERVEROPERATION_SERVER_ID);
    if (!server)
        refuseInput(session, object, "Error: The 'server' input value is missing");
    if (textOf(*server).empty())
        refuseInput(session, object, "Error: An empty 'server' input value was specified.");
    if (const char* fault = faultOfServer(textOf(*server)))
        refuseInput(session, object, fault);
    return std::string(textOf(*server));
}

void modifyKey(MOX_Session* session, MOX_Instance& object)
{
    const auto index = findInteger(object, ZORVANT_TIMESERVEROPERATION_INDEX_ID);
    // An object without an index sends the word "NONE" to the service in place of a number.
    const auto key = index ? std::to_string(*index) : "NONE";
    // serverOf is evaluated as an argument, so a bad name ends the method before the service is
    // called.
    if (const int status = tsConfigureClockKey(serverOf(session, object).c_str(), key.c_str()); status < 0) {
        MOX_LOG(Trace, "Failed to change clock server key index, rc :%d", status);
        addOperationError(session, object, MOX_OP_SET, timeServiceError(status));
    }
}

// Configures all servers with a single call, for which objects must not be empty. serverOf checks
// each name while the lists are built, so one bad object means that none of the servers is
// configured.
void createServers(MOX_Session* session, const std::vector<MOX_Instance*>& objects)
{
    std::vector<std::string> servers, keys;
    for (auto* object : objects) {
        const int64_t index = findInteger(*object, ZORVANT_TIMESERVEROPERATION_INDEX_ID).value_or(-1);
        servers.push_back(serverOf(session, *object));
        // Every server adds exactly one key, because the service gets two lists that belong
        // together by position. Server "a" with index 5 and "b" without one give "a;b" and
        // "5;NONE".
        keys.push_back(index >= 1 ? std::to_string(index) : "NONE");
    }
    if (const int status = tsConfigureClockServerAndKey(joinList(servers, ";").c_str(), joinList(keys, ";").c_str(), 0);
        status < 0) {
        MOX_LOG(Trace, "Failed to configure clock server(s) and key index(es), rc :%d", status);
        // The call covers all objects, so its error cannot be tied to one of them and is recorded
        // on the first.
        addOperationError(session, *objects[0], MOX_OP_CREATE, timeServiceError(status));
    }
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetClockServerInstances(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Clock clock;
    if (const auto error = readClock(clock, "Failed to get clock server details"))
        PropertyGet(session, *instance).refuse(*error);
    return mox_fillClockServerInstance(session, *instance, clock);
}

MOX_Result mox::mox_EnumerateClockServerInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    Clock clock;
    // The clock is read before an object is added, so that a failed read leaves no half-filled
    // entry in the list.
    if (const auto error = readClock(clock, "Failed to get clock sever details"))
        return list.error(*error, MOX_OP_ENUMERATE_INSTANCES);
    check(mox_fillClockServerInstance(session, list.add(), clock));
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_SetClockServerInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    // The object has a name so that it lives until setProperties has returned. The first group
    // holds the property that cannot be set, the second the three that can.
    const WithoutValuesAsRead edited(set,
                                     {{{&ZORVANT_CLOCKSERVER_ACTIVESERVER_ID},
                                       {&ZORVANT_CLOCKSERVER_CONFIGUREDNTPSERVER_ID, &ZORVANT_CLOCKSERVER_TSAUTHSPEC_ID,
                                        &ZORVANT_CLOCKSERVER_TSLEGACYMODE_ID}}});
    return setProperties(set, rules);
}

MOX_Result mox::mox_GetNtpClockServerInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    requireRest(request);
    const std::string server(findText(*instance, ZORVANT_NTPCLOCKSERVER_SERVER_ID).value_or(""));
    if (server.empty())
        request.refuse(MOX_MISSING_KEY, "Missing key property: Server");
    // 255 characters are still accepted, 256 are not.
    if (server.size() > longestServer)
        request.refuse(MOX_INVALID_PARAMETER, serverTooLong);
    int index = 0;
    if (const int status = tsGetClockServerKeyIndex(server.c_str(), &index)) {
        MOX_LOG(Failure, "Get operation failed %d", status);
        request.refuse(timeServiceError(status));
    }
    setIfAsked(*instance, ZORVANT_NTPCLOCKSERVER_INDEX_ID, shownKey(index));
    return success();
}

MOX_Result mox::mox_EnumerateNtpClockServerInstances(MOX_Session* session, const MOX_ClassId* id,
                                                     const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    std::string servers, keyList;
    if (const int status = askClockText(tsGetClockServerList, servers))
        return list.error(timeError(status, noServerList), MOX_OP_ENUMERATE_INSTANCES);
    if (const int status = askClockText(tsGetClockServerKeyIndexList, keyList))
        return list.error(timeError(status, "Failed to get authkey list details"), MOX_OP_ENUMERATE_INSTANCES);

    // Empty items are kept because a key belongs to the server at the same position. With "5;;7"
    // the second server has no key; if the empty item were dropped, it would be given 7.
    const auto keys = splitList(keyList, ";", EmptyItems::Keep);
    for (const auto& server : splitList(servers, ";")) {
        // The list's size is the number of servers added so far and so the position of the present
        // one. It must be read before list.add raises it. A missing key, or one that is no number,
        // counts as 0 and is shown as -1.
        const int index = list.size() < keys.size() ? parseNumber(keys[list.size()]).value_or(0) : 0;
        auto& object = list.add();
        set(session, object, ZORVANT_NTPCLOCKSERVER_SERVER_ID, server);
        set(session, object, ZORVANT_NTPCLOCKSERVER_INDEX_ID, shownKey(index));
    }
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_TimeServerOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    constexpr MethodObjects inputs{.className = "Zorvant_TimeServerOperation",
                                   .foreignText = "Not an instance of Zorvant_TimeServerOperation class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC,
                                   .ifNull = IfNull::Stop};
    std::vector<MOX_Instance*> objects;
    size_t created = 0;
    // Reads the action of every object before anything is configured. A bad action throws out of
    // creates, so the service is not called at all.
    const auto count = [&](const ObjectRequest& request) {
        created += creates(request);
        objects.push_back(&request.instance);
    };
    if (!forEachInput(session, operation, inputs, count) || objects.empty())
        return success();

    auto& first = *objects[0];
    const size_t modified = objects.size() - created;
    if (created && modified)
        refuseInput(session, first, "Error: Cannot have different 'action' input values");
    if (modified > 1)
        refuseInput(session, first, "Error: Cannot have more than one MODIFY 'action' input values");
    if (created > mostServers)
        refuseInput(session, first, "Error: Cannot have more than 8 CREATE 'action' input values");
    // The checks above leave two cases: one object to modify, or 1 to 8 to create. Both helpers
    // therefore find a first object.
    modified ? modifyKey(session, first) : createServers(session, objects);
    return success();
}
