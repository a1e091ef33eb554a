// The tracker of the management port: its settings, and the connections that it has seen.
#include <arpa/inet.h>
#include <malloc.h>

#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "core/kit/as_read.h"
#include "core/kit/enumeration.h"
#include "core/kit/query.h"
#include "platform/big_endian.h"
#include "platform/log.h"
#include "platform/services.h"
#include "platform/switch/configuration.h"
#include "platform/switch/peer_board.h"
#include "platform/text/addresses.h"
#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/common/flag_answer.h"
#include "providers/mgmt/interfaces/classes.h"
#include "providers/mgmt/stored_settings.h"
#include "tarix/config.h"
#include "tarix/ham.h"
#include "tarix/ipadm.h"
#include "tarix/isc.h"
#include "tarix/port_tracker.h"

namespace mox {
namespace {

// ---- Settings

// The stored settings of the tracker. A setting that cannot be read has no value.
struct Tracking {
    // Reads both settings once. A stored state other than 0 counts as on, and a state that cannot
    // be read leaves enabled empty rather than false.
    Tracking()
    {
        bestEffort(configInit());
        if (const auto state = storedInteger("mgmtport.config"))
            enabled = *state != 0;
        interval = storedInteger("mgmtport.poll.interval");
    }

    // Empty is a third case besides on and off, and the callers treat it differently: getInterval
    // takes it as on, while the enumeration of connections takes it as off.
    std::optional<bool> enabled;
    std::optional<int64_t> interval; // seconds
};

// Marked as never returning, so the callers need no return after it and no code after the call
// runs.
[[noreturn]] void failUpdate()
{
    fail(MOX_NOT_FOUND, "Configuration could not be updated", -1);
}

enum TrackerOperation : int32_t { SET_INTERVAL = -1, DISABLE = 0, ENABLE = 1 };

// Sends one operation to the tracker on this processor or on the standby, and waits for its
// answer. The message is four integers, with the operation first and the interval last. ENABLE,
// for example, goes out as 1, 0, 8, 0, and a new interval of 60 as -1, 0, 8, 60.
void tellTracker(bool ofStandby, TrackerOperation operation, int32_t interval = 0)
{
    auto address = serviceAddress("SPSM_IPC");
    // The service is the same on both processors, so only the node in the address changes.
    if (ofStandby)
        address.node = peerNode();
    const auto request = RecordWriter().i32(operation).i32(0).i32(8).i32(interval).str();
    // The standby gets twice the time to answer, 20 instead of 10.
    const int32_t timeLimit[2] = {ofStandby ? 20 : 10, 0};
    int32_t reply = 0, length = sizeof reply;
    if (ipcSendRcv(&address, ofStandby ? 7 : 6, request.data(), static_cast<int32_t>(request.size()), &reply, &length,
                   timeLimit) < 0)
        failUpdate();
}

struct Get : PropertyGet {
    using PropertyGet::PropertyGet;
    // Read when the object is made, so all properties of one request are answered from the same
    // state of the settings.
    const Tracking now;
};

struct Set : PropertySet {
    using PropertySet::PropertySet;
    const Tracking now;
};

// Takes either setting, since both are optional values. An empty one is reported as unread, so
// that it cannot be mistaken for off or 0.
void showSetting(Get& get, const auto& setting)
{
    if (setting)
        get.value(*setting);
    else
        showUnread(get, applicationError(-1, "The settings of the port tracker could not be read"));
}

void getEnabled(Get& get)
{
    showSetting(get, get.now.enabled);
}

void getInterval(Get& get)
{
    // The interval is hidden only if the tracker is known to be off. If the state is unread, the
    // interval is still shown, or reported as unread itself.
    get.now.enabled.value_or(true) ? showSetting(get, get.now.interval) : get.unsupported();
}

void setEnabled(Set& set)
{
    // Only 1 switches the tracker on; other values switch it off.
    const bool enable = set.integer() == 1;
    // An empty optional equals neither true nor false, so with an unread state the request goes
    // through to the trackers.
    if (enable == set.now.enabled)
        return;
    // On a slot-based switch an unknown state could hide a standby, so the request ends here,
    // before either tracker has been told. On other switches the work goes on with this processor
    // alone. The later test for ha >= 0 is needed because a negative number such as -1 has the
    // standby bit set too.
    const int ha = getHAMStat();
    if (ha < 0 && ipAdmIsSlotBased())
        failUpdate();
    // The tracker of this processor stores the new state, so it is told last. If the other one fails, a repeated
    // request tells both again.
    if (ha >= 0 && ha & HAM_STANDBY_PRESENT)
        tellTracker(true, enable ? ENABLE : DISABLE);
    tellTracker(false, enable ? ENABLE : DISABLE);
}

void setInterval(Set& set)
{
    // Both limits are allowed. The check comes before the narrowing to 32 bits below, so that
    // conversion cannot change the number.
    if (set.integer() < 30 || set.integer() > 300)
        fail(MOX_INVALID_PARAMETER, "Interval value should be between 30 to 300");
    // An interval equal to the stored one is not sent. One that could not be read differs from
    // every number, so the new value is sent then. Unlike the on/off state, the interval goes only
    // to the tracker of this processor.
    if (set.integer() != set.now.interval)
        tellTracker(false, SET_INTERVAL, static_cast<int32_t>(set.integer()));
}

constexpr PropertyRule<Get, Set> rules[] = {
    {MANAGEMENTPORTTRACKCFG_SCANENABLED, getEnabled, setEnabled},
    {MANAGEMENTPORTTRACKCFG_INTERVAL, getInterval, setInterval},
};

// ---- Connections

struct MgmtPortConnection {
    // Members are initialized in the order of their declaration, and each initializer takes the
    // next bytes of the record. The declarations below must therefore keep the record's order: the
    // local address starts at byte 12, the remote one at 28, the ports at 44 and 46, the state at
    // 48 and the process at 51.
    explicit MgmtPortConnection(RecordReader record)
        : lastSeen(record.u32()), started(record.u32()), stateChanged(record.u32()), local(record.bytes(16)),
          remote(record.bytes(16)), localPort(record.u16()), remotePort(record.u16()), state(record.u8()),
          family(record.u8()), protocol(record.u8()), process(record.text(24))
    {
    }

    // Returns an address as text, empty for an unknown address family.
    std::string textOf(const std::string& address) const
    {
        // The IPv6 length has room for IPv4 texts as well.
        char text[INET6_ADDRSTRLEN];
        // For IPv4, inet_ntop reads only the first four of the 16 bytes. It returns null for a
        // family that it does not know.
        return inet_ntop(family, address.data(), text, sizeof text) ? text : "";
    }

    // The record holds these as unsigned 32-bit numbers. The wider signed type lets an age be
    // computed from them without wrapping around.
    int64_t lastSeen, started, stateChanged; // 0: not known
    std::string local, remote;
    uint16_t localPort, remotePort;
    uint8_t state, family, protocol;
    std::string process; // "pid/name", or "----"
};

using Connections = std::vector<MgmtPortConnection>;

// Walks the linked list in the tracker's shared memory. The links are indexes into a block of
// equal entries, not pointers, so they can be followed in the copy.
Connections ownConnections()
{
    void* copy = nullptr;
    int32_t index = 0, end = 0;
    // If attaching fails, copy stays null, and the check below reports that case together with a
    // list that could not be copied.
    if (abll_shm_read_attach(0x770524, 0x770525) >= 0)
        abll_get_list(&copy, &index, &end);
    const Allocated<char> owner(static_cast<char*>(copy));
    if (!copy)
        fail(MOX_NOT_FOUND, "Unable to get statistics", -1);

    // Nothing tells the number of entries, but an index beyond the block is wrong.
    auto entries = RecordReader(copy, malloc_usable_size(copy)).records(abllEntrySize);
    Connections connections;
    // Each pass that goes on adds one connection, so the size check ends the walk even if the
    // links form a circle. With 50 entries there are at most 50 passes. A negative index ends it
    // too.
    while (index >= 0 && index < std::ssize(entries) && connections.size() < entries.size()) {
        auto& entry = entries[index];
        // The link is read before the data because it decides whether the entry counts: the one
        // that links to end is not added. If 4 links to 7, 7 links to 2 and end is 2, only entry 4
        // is added.
        index = entry.at(abllNextOffset).i32();
        if (index == end)
            break;
        connections.emplace_back(entry.at(abllDataOffset).record(trackedConnectionSize));
    }
    return connections;
}

// Fetches the standby's connections in one exchange. The reply holds records of the same layout as
// those in shared memory, with room for 1000 of them.
Connections mox_mgmt_port_isc_send()
{
    // Requests may run in parallel, but each exchange registers under the same names. The lock
    // lets one exchange finish and unregister before the next one starts.
    static std::mutex channel;
    constexpr IscRegistration registration{"chassis", "0", "iscsend", 2};
    constexpr char payload[920] = {};
    const IscRequest request{.type = 1, .length = sizeof payload, .data = payload};
    std::string reply(1000 * trackedConnectionSize, '\0');
    IscResponse response{.length = static_cast<uint32_t>(reply.size()), .data = reply.data()};
    const IscWait wait{.seconds = 10, .response = &response};

    const std::lock_guard lock(channel);
    const int handle = isc_register(trackerIscService, &registration, 0);
    // A failed registration passes its negative handle on as the status, so one check below covers
    // both steps.
    const int status = handle < 0 ? handle : isc_send_request(handle, &request, &wait);
    // Done before the status is checked, because fail leaves the function and the registration
    // would otherwise remain.
    if (handle >= 0)
        isc_unregister(handle);
    // The response status has two meanings: negative is an error, and otherwise it is the number
    // of records in the reply.
    if (status < 0 || response.status < 0)
        fail(MOX_INVALID_PARAMETER, "Error in getting data from Standby CP", -1);
    const auto records = RecordReader(reply).records(trackedConnectionSize, response.status);
    return {records.begin(), records.end()};
}

// Returns the control processors' addresses on the link between them. Connections over this link are not shown.
std::set<std::string> get_bkplane_ip()
{
    std::set<std::string> addresses;
    // An empty text must stay out of the set. Connections of an unknown address family have an
    // empty text as well and would be hidden by it.
    if (const auto peer = peerAddress(); !peer.empty())
        addresses.insert(peer);
    if (const uint32_t own = get_nodeip(get_nodeid(ACTIVE_NODE), get_nodeid(STANDBY_NODE)))
        addresses.insert(getIPAddrFromInt(own));
    return addresses;
}

// A connection, and what its row in the reply shows beside it.
struct Sighting {
    // A connection may miss one poll without becoming inactive. With an interval of 60, an age of
    // 119 is active and 120 is not.
    bool isActive() const { return age < 2 * interval; }

    // Only a reference, so the list that holds the connection must outlive the sighting and the
    // row made from it.
    const MgmtPortConnection& connection;
    int cp;
    int64_t age;      // seconds since the tracker last saw it
    int64_t interval; // 0 if it could not be read: whether the connection is active is not known then
};

// Joins the property interface of a row with the sighting behind it, so that each rule below needs
// just one argument.
struct RowGet : PropertyGet, Sighting {
    RowGet(MOX_Session* session, MOX_Instance& row, const Sighting& seen) : PropertyGet(session, row), Sighting(seen) {}

    // Time 0 gives an empty text. A time that cannot be converted is logged and then shown as
    // empty too, so one bad time does not cost the whole row.
    void time(int64_t time)
    {
        const auto text = time ? mox_TimeToRFC3339(time) : "";
        if (time && text.empty())
            MOX_LOG(Failure, "Error in converting %s to IETF format.", descriptor().restName);
        value(text);
    }

    // Unlike an unknown time, an address without a text sets no value at all.
    void address(const std::string& bytes)
    {
        if (const auto text = connection.textOf(bytes); !text.empty())
            value(text);
    }

    // Split once per row, for both the name and the process ID. "812/sshd" gives "812" and "sshd",
    // while "----" gives a single item, which is shown as the name "unknown" and the ID 0.
    const std::vector<std::string> process = splitList(connection.process, "/", EmptyItems::Keep);
};

void getStateUpdateTime(RowGet& get)
{
    // Without a recorded change, a connection missing for longer than one interval is taken to
    // have changed when it was last seen. With an interval of 60, an age of 61 shows that time and
    // an age of 60 shows an empty text.
    const int64_t vanished = get.interval && get.age > get.interval ? get.connection.lastSeen : 0;
    get.time(get.connection.stateChanged ? get.connection.stateChanged : vanished);
}

void getStatus(RowGet& get)
{
    // With interval 0, isActive would call every connection that is not newer than the current
    // time inactive, so no status is given.
    get.interval ? get.value(get.isActive() ? "active" : "inactive") : get.unsupported();
}

void getState(RowGet& get)
{
    constexpr const char* names[] = {"established", "syn_sent",   "syn_recv", "fin_wait1", "fin_wait2", "time_wait",
                                     "closed",      "close_wait", "last_ack", "listen",    "closing"};
    // The codes start at 1, the array at 0: code 1 is "established" and code 10 is "listen". For 0
    // or for codes above 11 the property gets no value.
    if (get.connection.state >= 1 && get.connection.state <= std::size(names))
        get.value(names[get.connection.state - 1]);
}

constexpr PropertyRule<RowGet> rowRules[] = {
    {MGMTPORTTRACKDATA_CPNAME, [](RowGet& get) { get.value(format("cp%d", get.cp)); }},
    {MGMTPORTTRACKDATA_FAMILY, [](RowGet& get) { get.value(get.connection.family == AF_INET6 ? "ipv6" : "ipv4"); }},
    {MGMTPORTTRACKDATA_STATUS, getStatus},
    {MGMTPORTTRACKDATA_LADDR, [](RowGet& get) { get.address(get.connection.local); }},
    {MGMTPORTTRACKDATA_LPORT, [](RowGet& get) { get.value(get.connection.localPort); }},
    {MGMTPORTTRACKDATA_RADDR, [](RowGet& get) { get.address(get.connection.remote); }},
    {MGMTPORTTRACKDATA_RPORT, [](RowGet& get) { get.value(get.connection.remotePort); }},
    {MGMTPORTTRACKDATA_STIME, [](RowGet& get) { get.time(get.connection.started); }},
    {MGMTPORTTRACKDATA_LUTIME, getStateUpdateTime},
    {MGMTPORTTRACKDATA_PROTO, [](RowGet& get) { get.value(get.connection.protocol == IPPROTO_TCP ? "tcp" : "udp"); }},
    {MGMTPORTTRACKDATA_STATE, getState},
    {MGMTPORTTRACKDATA_PNAME,
     [](RowGet& get) { get.value(get.process.size() > 1 && !get.process[1].empty() ? get.process[1] : "unknown"); }},
    {MGMTPORTTRACKDATA_PID,
     [](RowGet& get) { get.value(get.process.empty() ? 0 : parseNumber(get.process[0]).value_or(0)); }},
};

// ---- The query

struct QueryField {
    const char* word;
    // Gives the value as a number, so that ports, words and flags are all compared with
    // Filter::value in the same way.
    int (*of)(const Sighting&);
    Word<> values[2]; // empty if the value is a port number
};

// Filter finds two of these fields by position, cp-name at 0 and operational-status at 3. Adding
// or moving entries means adapting namesCp and namesStatus.
constexpr QueryField queryFields[] = {
    {"cp-name", [](const Sighting& seen) { return seen.cp; }, {{"cp0", 0}, {"cp1", 1}}},
    {"local-port", [](const Sighting& seen) -> int { return seen.connection.localPort; }, {}},
    {"remote-port", [](const Sighting& seen) -> int { return seen.connection.remotePort; }, {}},
    {"operational-status",
     [](const Sighting& seen) -> int { return seen.isActive(); },
     {{"active", 1}, {"inactive", 0}}},
    {"protocol",
     [](const Sighting& seen) -> int { return seen.connection.protocol; },
     {{"tcp", IPPROTO_TCP}, {"udp", IPPROTO_UDP}}},
    {"ip-family",
     [](const Sighting& seen) -> int { return seen.connection.family; },
     {{"ipv4", AF_INET}, {"ipv6", AF_INET6}}},
};

struct Filter {
    bool passes(const Sighting& seen) const { return !field || field->of(seen) == value; }
    bool namesCp() const { return field == &queryFields[0]; }
    bool namesStatus() const { return field == &queryFields[3]; }

    const QueryField* field = nullptr;
    int value = 0;
};

// Returns an error, or nothing if the filter can be used. Without a query the filter keeps its
// null field and lets every connection pass.
std::optional<mox_obj_err_t> readFilter(const MOX_Session& session, Filter& filter)
{
    const auto parameters = queryParameters(session);
    if (parameters.empty())
        return std::nullopt;
    if (parameters.size() > 1)
        return libraryError(MOX_QUERY_NOT_SUPPORTED, "Query combination not supported");
    const auto& [name, text] = parameters[0];
    filter.field = findWord(queryFields, name, Match::Leading);
    if (!filter.field)
        return libraryError(MOX_QUERY_NOT_SUPPORTED, "Query parameter is not supported");
    // Port fields have no words, which is how they are recognized here.
    const bool isPort = !filter.field->values[0].word;
    // An empty port is read as 0, and a number above 65535, such as 70000, is refused. Other
    // fields accept only their own words.
    const auto value =
        isPort ? parseNumber(text.empty() ? "0" : text, 0, 65535) : valueOfWord(filter.field->values, text);
    if (!value)
        return libraryError(MOX_INVALID_PARAMETER, isPort ? "Invalid query value" : "Invalid value specified");
    filter.value = *value;
    return std::nullopt;
}

} // namespace
} // namespace mox

MOX_Result mox::mox_GetMgmtPortTrackCfgInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    Get get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateMgmtPortTrackCfgInstances(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetMgmtPortTrackCfgInstance);
}

MOX_Result mox::mox_SetMgmtPortTrackCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    Set set(session, *instance);
    // While the tracker is off, the interval reads as 0.
    const auto& enabled = ZORVANT_MANAGEMENTPORTTRACKCFG_SCANENABLED_ID;
    // setInterval takes nothing below 30, so a client that sends back the 0 it has read would have
    // its whole request refused. This has to be set up before setProperties applies the rules.
    const WithoutValuesAsRead edited(set, {{{&ZORVANT_MANAGEMENTPORTTRACKCFG_INTERVAL_ID},
                                            {findInteger(*instance, enabled) == 1 ? &enabled : nullptr},
                                            Setting::ThisSetting}});
    return setProperties(set, rules);
}

MOX_Result mox::mox_EnumerateMgmtPortTrackDataInstances(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder refusal(session, id, targetWwn, out);
    const Tracking tracking;
    // An unread state counts as off here, so the request ends before any list is fetched.
    if (!tracking.enabled.value_or(false))
        return failure(MOX_NOT_FOUND, "Cannot get statistics - Management Port Tracker is currently disabled.\n", -1);
    int ha = getHAMStat();
    if (ha < 0 && ipAdmIsSlotBased())
        return failure(MOX_NOT_FOUND, "The state of the standby CP could not be read", -1);
    // A negative state would have all kinds of bits set and look like a present standby. As 0 it
    // means that there is none.
    ha = std::max(ha, 0);
    const bool hasStandby = ha & HAM_STANDBY_PRESENT;
    const int thisCp = hasStandby ? getThisCPNum() : 0;
    const auto hidden = hasStandby ? get_bkplane_ip() : std::set<std::string>();

    Filter filter;
    if (const auto error = readFilter(*session, filter))
        return refusal.error(*error);
    // Without the interval every connection would look inactive, and a query for the status would
    // get a wrong answer instead of an error.
    if (filter.namesStatus() && !tracking.interval)
        return failure(MOX_NOT_FOUND, "Unable to get statistics", -1);
    // A query for one processor also decides which list is fetched. On cp1, a query for cp0 skips
    // this processor's own list and needs only the standby's.
    const bool onlyOwn = filter.namesCp() && filter.value == thisCp;
    const bool onlyStandby = filter.namesCp() && !onlyOwn;

    const auto own = onlyStandby ? Connections() : ownConnections();
    const time_t now = time(nullptr);
    // Missing synchronization is an error only if the query asks for the other processor alone.
    // Otherwise its connections are simply left out below. Without a standby, a query for cp1 ends
    // here too, as ha is 0.
    if (onlyStandby && !(ha & HAM_SYNCHRONIZED))
        return failure(MOX_INVALID_PARAMETER, "Standby CP data could not be fetched. HA not in synchronized state", -1);
    const auto ofStandby = hasStandby && !onlyOwn && ha & HAM_SYNCHRONIZED ? mox_mgmt_port_isc_send() : Connections();
    if (own.empty() && ofStandby.empty()) {
        MOX_LOG(Debug, "No connections");
        return success();
    }

    RowWriter rows(session, targetWwn, ZORVANT_MGMTPORTTRACKDATA_ID, out);
    // A row is begun only for a connection that passes both tests, so those left out leave no
    // empty rows behind. Only the local address is compared with the hidden ones.
    const auto write = [&](const Connections& connections, int cp) {
        for (const auto& connection : connections) {
            const Sighting seen{connection, cp, now - connection.lastSeen, tracking.interval.value_or(0)};
            if (hidden.contains(connection.textOf(connection.local)) || !filter.passes(seen))
                continue;
            RowGet get(session, rows.next(), seen);
            check(getProperties(get, rowRules));
            rows.write();
        }
    };
    write(own, thisCp);
    // The two processors are numbered 0 and 1, so the standby has the number that this one does
    // not have.
    write(ofStandby, thisCp == 0 ? 1 : 0);
    rows.finish();
    return success();
}
