// The management server's records: Zorvant_FICONRNID, Zorvant_FICONSWITCHRNID, Zorvant_FICONLIRR and
// Zorvant_FICONRLIR of the whole fabric, and Zorvant_LIRR of this switch for older clients.
#include <ctime>
#include <mutex>

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "platform/big_endian.h"
#include "platform/switch/switch_records.h"
#include "providers/common/flag_answer.h"
#include "providers/ficon/classes.h"
#include "providers/ficon/ficon.h"
#include "tarix/fabric.h"
#include "tarix/ms_ficon.h"

using namespace mox;

namespace {

// The byte offsets of the fields in the server's entries.
namespace rnid {
// `node` is the start of the 32 bytes of node-identification data that addNodeRules splits into
// fields.
constexpr size_t portWwn = 4, nodeWwn = 12, address = 36, flags = 40, node = 44;
}
namespace switch_rnid {
constexpr size_t wwn = 4, node = 12;
}
namespace lirr {
constexpr size_t switchPortWwn = 4, listenerWwn = 12, address = 20, flags = 24;
}
namespace rlir {
// The link address is the two bytes directly after the port type's byte. The two blocks of node
// data adjoin: the switch's starts at 80 and takes 32 bytes, so the port's starts at 112.
constexpr size_t format = 4, switchPortWwn = 8, switchNodeWwn = 16, portType = 24, linkAddress = 25, portWwn = 28,
                 nodeWwn = 36, portIndex = 52, count = 56, time = 64, incident = 72, switchNode = 80, portNode = 112;
}

using Entry = std::string;
using Entries = std::vector<Entry>;

// An entry is a string of raw bytes and may contain zeros. The reader looks into the entry, so the
// entry must outlive it.
RecordReader at(const Entry& entry, size_t place)
{
    return RecordReader(entry).at(place);
}

using EntryGet = GetFrom<Entry>;
using Rule = FillRule<Entry>;

// ---- Fields

template <size_t place>
void getWwn(EntryGet& get)
{
    get.value(wwnText(at(get.from, place).wwn().data()));
}

// The place and the size are template arguments so that each instance is a plain function that a
// rule can hold. Each byte gives two digits, leading zeros included: 0x0a and 0x1f become
// "0x0a1f".
template <size_t place, size_t size>
void getHex(EntryGet& get)
{
    const auto bytes = at(get.from, place).bytes(size);
    std::string text = "0x";
    for (const uint8_t byte : bytes)
        text += format("%02x", byte);
    get.value(text);
}

template <size_t place, size_t size>
void getText(EntryGet& get)
{
    get.value(at(get.from, place).text(size));
}

// The field has 32 bits in the entry but 16 in the property, so just the low half is shown:
// 0x00010002 gives 2.
template <size_t place>
void getLowHalf(EntryGet& get)
{
    get.valueAs(mox_ptype_uint16, static_cast<uint16_t>(at(get.from, place).u32()));
}

// Serves both the rules and Lookup::keyOf. A client can therefore find a record under the same
// link address that the enumeration showed: 0x5A2900 counts as 0x5A29 in both.
template <size_t place>
uint32_t linkAddress(const Entry& entry)
{
    return linkAddressOf(at(entry, place).u32());
}

template <size_t place>
void getLinkAddress(EntryGet& get)
{
    get.value(format("0x%04x", linkAddress<place>(get.from)));
}

// All the bits of the mask have to be set; a part of them does not count as the format.
bool hasFiconFormat(uint32_t flags)
{
    return (flags & MS_FICON_FORMAT) == MS_FICON_FORMAT;
}

// Any other format gives an empty text, so the property is present either way.
template <size_t place>
void getFormat(EntryGet& get)
{
    get.value(hasFiconFormat(at(get.from, place).u32()) ? "0x18" : "");
}

// If several bits are set, E wins over NL, and NL over N. With none of them the property gets no
// value here.
template <size_t place>
void getPortType(EntryGet& get)
{
    const uint32_t flags = at(get.from, place).u32();
    if (flags & (MS_E_PORT | MS_NL_PORT | MS_N_PORT))
        get.value(flags & MS_E_PORT ? "e-port" : flags & MS_NL_PORT ? "nl-port" : "n-port");
}

// Joins the words of all flags that are set, in the order of the table: unconditional and current
// together give "UnConditional-C". No flag gives an empty text. The word for unconditional is a
// parameter because the two listener classes spell it differently.
void getListenerType(EntryGet& get, const char* unconditional)
{
    const std::pair<uint32_t, const char*> words[] = {{MS_CONDITIONAL, "Conditional"},
                                                      {MS_UNCONDITIONAL, unconditional},
                                                      {MS_CONFIGURED_LISTENER, "-C*"},
                                                      {MS_CURRENT_LISTENER, "-C"},
                                                      {MS_SECONDARY_LISTENER, "-S"}};
    std::string text;
    for (const auto& [flag, word] : words)
        text += at(get.from, lirr::flags).u32() & flag ? word : "";
    get.value(text);
}

// Adds rules for node-identification data, which are eight consecutive properties from the flags to the tag.
template <size_t place>
void addNodeRules(std::vector<Rule>& rules, int32_t index)
{
    // The order of this list is the order of the property indexes, so a function can't be moved
    // without moving its property. The sizes 1, 3, 6, 3, 3, 2, 12 and 2 add up to the 32 bytes of
    // a node, and each offset is the sum of the sizes before it.
    for (const auto get :
         {getHex<place, 1>, getHex<place + 1, 3>, getText<place + 4, 6>, getText<place + 10, 3>, getText<place + 13, 3>,
          getText<place + 16, 2>, getText<place + 18, 12>, getHex<place + 30, 2>})
        rules.push_back({index++, get});
}

// addNodeRules puts its rules at the end, wherever their properties belong. The sort then brings
// the whole table into the order of the indexes, so callers may list their own rules in any order.
template <size_t place>
std::vector<Rule> withNode(std::vector<Rule> rules, int32_t firstIndex)
{
    addNodeRules<place>(rules, firstIndex);
    std::ranges::sort(rules, {}, &Rule::index);
    return rules;
}

mox_obj_err_t noData()
{
    return ficonError(FICU_NO_DATA, mox_ficon_get_error_str(FICU_NO_DATA));
}

// The domain of the switch; 0 or negative when the fabric does not know it.
uint32_t switchAddress(const Entry& entry)
{
    // Each call asks the fabric. A search by switch address therefore asks once for each entry
    // that it looks at.
    return ffabGetSwitchID(switchHandle(), at(entry, switch_rnid::wwn).wwn().data());
}

void getSwitchAddress(EntryGet& get)
{
    // The cast back to a signed number matters: 0xffffffff would pass as a huge domain, but as -1
    // it leads to showUnread. A domain of 5 is shown as "0x05".
    if (const auto domain = static_cast<int32_t>(switchAddress(get.from)); domain > 0)
        get.value(format("0x%02x", domain));
    else
        showUnread(get, noData());
}

// Takes the low seven bits of the upper half: 0x00830000 shifted gives 0x83, and the mask makes it
// 3. The eighth bit is not part of the code.
uint32_t incidentCode(const Entry& entry)
{
    return at(entry, rlir::incident).u32() >> 16 & 0x7f;
}

// Port types other than these two leave the property without a value.
void getIncidentPortType(EntryGet& get)
{
    constexpr uint8_t fPort = 0x81, ePort = 0x84;
    if (const uint8_t type = at(get.from, rlir::portType).u8(); type == fPort || type == ePort)
        get.value(type == fPort ? "f-port" : "e-port");
}

void getTimeStamp(EntryGet& get)
{
    const time_t seconds = at(get.from, rlir::time).u32();
    // ctime_r writes 26 bytes, the final zero included, so the buffer is large enough. The text is
    // in the local time zone.
    const auto text = textFrom<35>([&](char* buffer, int) { ctime_r(&seconds, buffer); });
    // ctime_r ends its text with a line break, which is cut off here. If there is none, find
    // returns npos and the text stays whole.
    get.value(text.substr(0, text.find('\n')));
}

void getFailureType(EntryGet& get)
{
    // The index is the incident code, so 3 gives "Loss of signal or synchronization". The empty
    // texts keep the places of codes 0 and 1; codes from 7 on are beyond the table and give an
    // empty text too.
    constexpr const char* texts[] = {"",
                                     "",
                                     "Exceeded bit error rate threshold",
                                     "Loss of signal or synchronization",
                                     "Not operational seq. recognized",
                                     "Primitive sequence timeout",
                                     "Invalid sequence for port state"};
    const uint32_t code = incidentCode(get.from);
    get.value(code < std::size(texts) ? texts[code] : "");
}

// ---- The four kinds of the fabric's records

struct Kind {
    // Handed back to ms_ficon_free together with the buffer.
    const char* fetchName;
    // A result other than 0 means failure. On success the buffer belongs to the caller, and
    // fetch() gives it back.
    int (*fetch)(const MsFabricRequest*, void** buffer, int* length);
    // The number of bytes that entriesOf takes for one entry. The offsets in the rules must lie
    // within it.
    size_t entrySize;
    std::vector<Rule> rules;
    // Sees one group of the server's answer at a time, so it can filter and reorder within a group
    // but not across groups. The default keeps the group as it is.
    Entries (*select)(Entries group) = [](Entries group) { return group; };
    // Each kind has its own, so requests for different kinds do not wait for each other.
    std::mutex turn; // held while the server is asked
};

// Drops nodes without valid data, and puts those with current data before those whose data may be out of date.
Entries validNodes(Entries group)
{
    constexpr uint8_t validityBits = 0xe0, notCurrent = 0x20;
    const auto flags = [](const Entry& entry) { return at(entry, rnid::node).u8(); };
    // Just the top three bits of the flags count here. With 0x00 a node is kept as current, with
    // 0x20 it is kept as possibly out of date, and with 0x40 it is dropped. 0x60 is kept, since
    // the bit 0x20 decides.
    std::erase_if(group,
                  [&](const Entry& entry) { return flags(entry) & validityBits && !(flags(entry) & notCurrent); });
    // Stable, so the server's order remains within both parts. getOne takes the first match, and
    // therefore prefers current data when a group has two nodes with the same link address.
    std::stable_partition(group.begin(), group.end(),
                          [&](const Entry& entry) { return !(flags(entry) & validityBits); });
    return group;
}

// Implicit incidents, those with code 1, never reach a client, because fetch() applies this to
// each group.
Entries explicitIncidents(Entries group)
{
    constexpr uint32_t implicitIncident = 1;
    std::erase_if(group, [](const Entry& entry) { return incidentCode(entry) == implicitIncident; });
    return group;
}

// These are never destroyed, since threads may outlive static objects.
Kind& nodes = *new Kind{"get_rnid_record_list",
                        [](const MsFabricRequest* request, void** buffer, int* length) {
                            // This call has one output more than the other three. The lambda gives
                            // it a place and drops it, so that the call fits the type of
                            // Kind::fetch.
                            int spare = 0;
                            return ms_getFabricAllRNID(request, buffer, length, &spare);
                        },
                        MS_RNID_SIZE,
                        withNode<rnid::node>({{FICONRNID_LINKADDRESS, getLinkAddress<rnid::address>},
                                              {FICONRNID_FORMAT, getFormat<rnid::flags>},
                                              {FICONRNID_PORTTYPE, getPortType<rnid::flags>},
                                              {FICONRNID_REGPORTWWN, getWwn<rnid::portWwn>},
                                              {FICONRNID_REGNODEWWN, getWwn<rnid::nodeWwn>}},
                                             FICONRNID_FLAGS),
                        validNodes};

// The switch address is not in the record: getSwitchAddress asks the fabric for it by the WWN. No
// `select` is given, so all records are kept.
Kind& switches = *new Kind{"get_switchrnid_record_list", ms_getFabricAllSwitchRNID, MS_SWITCH_RNID_SIZE,
                           withNode<switch_rnid::node>({{FICONSWITCHRNID_SWITCHADDR, getSwitchAddress},
                                                        {FICONSWITCHRNID_SWITCHWWN, getWwn<switch_rnid::wwn>}},
                                                       FICONSWITCHRNID_FLAGS)};

Kind& listeners = *new Kind{"get_lirr_record_list",
                            ms_getFabricAllLIRR,
                            MS_LIRR_SIZE,
                            {{FICONLIRR_LINKADDRESS, getLinkAddress<lirr::address>},
                             {FICONLIRR_FORMAT, getFormat<lirr::flags>},
                             {FICONLIRR_PORTTYPE, getPortType<lirr::flags>},
                             {FICONLIRR_LISTENERPORTWWN, getWwn<lirr::listenerWwn>},
                             {FICONLIRR_SWITCHPORTWWN, getWwn<lirr::switchPortWwn>},
                             {FICONLIRR_LISTENERTYPE, [](EntryGet& get) { getListenerType(get, "UnConditional"); }}}};

// A function, because an incident has two blocks of node data and withNode adds just one. The
// port's rules go in first, and withNode then adds the switch's and sorts all of them.
std::vector<Rule> incidentRules()
{
    std::vector<Rule> rules = {
        {FICONRLIR_LINKADDRESS, getHex<rlir::linkAddress, 2>},
        {FICONRLIR_FORMAT, getHex<rlir::format, 1>},
        {FICONRLIR_PORTTYPE, getIncidentPortType},
        {FICONRLIR_PORT, getLowHalf<rlir::portIndex>},
        {FICONRLIR_INCIDENTCOUNT, getLowHalf<rlir::count>},
        {FICONRLIR_TIMESTAMPFORMAT, [](EntryGet& get) { get.value(1); }},
        {FICONRLIR_TIMESTAMP, getTimeStamp},
        {FICONRLIR_PORTSTATUS, [](EntryGet& get) { get.value("Link not operational"); }},
        {FICONRLIR_LINKFAILURETYPE, getFailureType},
        {FICONRLIR_REGPORTWWN, getWwn<rlir::portWwn>},
        {FICONRLIR_REGNODEWWN, getWwn<rlir::nodeWwn>},
        {FICONRLIR_SWITCHPORTWWN, getWwn<rlir::switchPortWwn>},
        {FICONRLIR_SWITCHNODEWWN, getWwn<rlir::switchNodeWwn>},
    };
    addNodeRules<rlir::portNode>(rules, FICONRLIR_PORTFLAGS);
    return withNode<rlir::switchNode>(std::move(rules), FICONRLIR_SWITCHFLAGS);
}

Kind& incidents =
    *new Kind{"get_rlir_record_list", ms_getFabricAllRLIR, MS_RLIR_SIZE, incidentRules(), explicitIncidents};

// Reads a count and then that many entries, and leaves the caller's reader behind them, which is
// how fetch() gets to the next group. A negative count is taken as 0. The entries are copies, so
// they stay valid after the server's buffer is released.
Entries entriesOf(RecordReader& reader, size_t size)
{
    Entries entries;
    const int32_t count = std::max(reader.i32(), 0);
    for (auto entry : reader.records(size, count))
        entries.emplace_back(entry.bytes(size));
    return entries;
}

// Gets the records from the management server. Gives no value when it does not answer.
std::optional<Entries> fetch(Kind& kind)
{
    MsFabricRequest request{};
    ffabFabricName(switchHandle(), request.fabricWwn);
    // With a fabric name of zeros the server is not asked, and the caller gets the same answer as
    // after a failed call.
    if (mox_isWWNZero(request.fabricWwn))
        return std::nullopt;
    void* buffer = nullptr;
    int length = 0;
    // The lock belongs to the `if` statement and ends with it, so it covers the call to the server
    // but not the reading of the answer.
    if (const std::lock_guard turn(kind.turn); kind.fetch(&request, &buffer, &length) != 0)
        return std::nullopt;
    // ms_ficon_free needs the length as well, which a plain deleter would not know. `length` is
    // captured by reference, so it has to be declared before the owner and must not change
    // afterwards.
    const auto release = [&](void* block) { ms_ficon_free(block, length, kind.fetchName, __LINE__); };
    const std::unique_ptr<void, decltype(release)> owner(buffer, release);

    Entries entries;
    RecordReader reader(buffer, std::max(length, 0));
    // The answer is a number of groups, and each group has four bytes that are skipped, a count
    // and the entries. Testing ok() as well ends the loop when the data runs out, however large
    // the announced number is.
    for (int32_t groups = reader.i32(); groups > 0 && reader.ok(); --groups)
        std::ranges::move(kind.select(entriesOf(reader.skip(4), kind.entrySize)), std::back_inserter(entries));
    return entries;
}

// No value from fetch() is an error, while an answer without entries is a normal, empty list. The
// two must not be merged.
MOX_Result enumerate(Kind& kind, ListBuilder list, MOX_Session* session)
{
    const auto entries = fetch(kind);
    if (!entries)
        return list.error(noData(), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& entry : *entries)
        check(fillFrom(session, list.add(), entry, kind.rules));
    return list.finish(IfNone::AddEmptyList);
}

// Tells getOne which property holds the key, what form it has and how the same key is computed
// from an entry.
struct Lookup {
    const MOX_PropertyDesc& descriptor;
    HexKey key;
    // Has to give the number that the key's rule shows as text, or clients could not find a record
    // under the key they were shown.
    uint32_t (*keyOf)(const Entry&);
    const char* notFound;
};

// The key is checked before the server is asked, so a malformed request costs no call to the
// fabric.
MOX_Result getOne(Kind& kind, MOX_Session* session, MOX_Instance* instance, const Lookup& lookup)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const uint32_t key = requiredHex(request, lookup.descriptor, lookup.key);
    const auto entries = fetch(kind);
    if (!entries)
        request.refuse(noData());
    // keyOf is applied to one entry after another until its result equals the key; later entries
    // with the same key are not looked at.
    const auto entry = std::ranges::find(*entries, key, lookup.keyOf);
    if (entry == entries->end())
        request.refuse(MOX_OBJECT_NOT_FOUND, lookup.notFound);
    return fillFrom(session, *instance, *entry, kind.rules);
}

// ---- Zorvant_LIRR

constexpr Rule localListenerRules[] = {
    {LIRR_FORMAT,
     [](EntryGet& get) {
         // Here the format is a number, the top byte of the mask, and there is no value for other
         // formats. getFormat gives an empty text instead.
         if (hasFiconFormat(at(get.from, lirr::flags).u32()))
             get.value(MS_FICON_FORMAT >> 24);
     }},
    {LIRR_TYPE,
     [](EntryGet& get) {
         // NL wins if both bits are set. Unlike getPortType, this does not name E ports.
         if (const uint32_t flags = at(get.from, lirr::flags).u32(); flags & (MS_NL_PORT | MS_N_PORT))
             get.value(flags & MS_NL_PORT ? "NL" : "N");
     }},
    {LIRR_PID, [](EntryGet& get) { get.value(at(get.from, lirr::address + 1).u24()); }},
    {LIRR_LISTENERPORTWWN, getWwn<lirr::listenerWwn>},
    {LIRR_SWITCHPORTWWN, getWwn<lirr::switchPortWwn>},
    {LIRR_LISTENERTYPE, [](EntryGet& get) { getListenerType(get, "Unconditional"); }},
};

} // namespace

MOX_Result mox::mox_GetRNIDInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getOne(nodes, session, instance,
                  {ZORVANT_FICONRNID_LINKADDRESS_ID, linkAddressKey, linkAddress<rnid::address>,
                   "No Logical Path data found for the link address provided"});
}

// The key is the domain in two hexadecimal digits, so a switch whose domain the fabric does not
// know can't be found through it.
MOX_Result mox::mox_GetSwitchRNIDInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    constexpr HexKey key = {"Switch Address", 2, "must contain two hex characters and leading 0x (i.e. 0x5A)"};
    return getOne(switches, session, instance,
                  {ZORVANT_FICONSWITCHRNID_SWITCHADDR_ID, key, switchAddress,
                   "No Switch RNID data found for the switch address provided"});
}

MOX_Result mox::mox_GetLIRRInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    return getOne(listeners, session, instance,
                  {ZORVANT_FICONLIRR_LINKADDRESS_ID, linkAddressKey, linkAddress<lirr::address>,
                   "No LIRR data found for the link address provided"});
}

MOX_Result mox::mox_EnumerateRNIDInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    return enumerate(nodes, {session, id, targetWwn, out}, session);
}

MOX_Result mox::mox_EnumerateSwitchRNIDInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    return enumerate(switches, {session, id, targetWwn, out}, session);
}

MOX_Result mox::mox_EnumerateLIRRInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    return enumerate(listeners, {session, id, targetWwn, out}, session);
}

MOX_Result mox::mox_EnumerateRLIRInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                           MOX_InstanceList* out)
{
    return enumerate(incidents, {session, id, targetWwn, out}, session);
}

// Asks for the listeners of this switch's own domain with a call of its own, not through fetch().
// It also differs from the other enumerations here in that the FMS mode has to be on.
MOX_Result mox::mox_EnumerateLinkIncidentReportingInstances(MOX_Session* session, const MOX_ClassId* id,
                                                            const uint8_t* targetWwn, MOX_InstanceList* out)
{
    constexpr size_t countPlace = 8;
    ListBuilder list(session, id, targetWwn, out);
    if (ficu_fmsmode_get() <= 0)
        return list.error(fmsModeIsOff(), MOX_OP_ENUMERATE_INSTANCES);
    int domain = fgetMyDomain(switchHandle());
    void* table = nullptr;
    int length = 0;
    const int status = msGetAllLIRR(&domain, &table, &length);
    const Allocated<void> owner(table);
    if (status != 0)
        return list.error(ficonError(status, "could not get the LIRR information"), MOX_OP_ENUMERATE_INSTANCES);
    // The call can succeed and still give no table; that is reported as an error, with the code
    // -1.
    if (!table || length <= 0)
        return list.error(ficonError(-1, "No entries for LIRR database"), MOX_OP_ENUMERATE_INSTANCES);
    // This table has a single group, whose count is at byte 8. The reader is a temporary, which is
    // fine because entriesOf returns copies of the bytes.
    for (const auto& entry : entriesOf(RecordReader(table, length).at(countPlace), MS_LIRR_SIZE))
        check(fillFrom(session, list.add(), entry, localListenerRules));
    return list.finish(IfNone::NoEntries);
}
