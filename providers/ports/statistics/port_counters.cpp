// Zorvant_SwitchFCPortStats and Zorvant_EthernetPortErrorStats: the counters of a port's shared record.
#include <cstdlib>
#include <ctime>

#include "core/kit/enumeration.h"
#include "core/kit/rule_table.h"
#include "platform/allocated.h"
#include "platform/log.h"
#include "providers/ports/port_keys.h"
#include "providers/ports/port_objects.h"
#include "providers/ports/statistics/classes.h"
#include "tarix/counter_reset.h"
#include "tarix/port_features.h"
#include "tarix/port_health.h"

using namespace mox;

namespace {

// Holds what a rule needs to answer one property of one port. An object is made for each port that
// is read, after the port was found usable, and getProperties then runs the rules on it. The
// record is its own copy, but the sample points into a buffer of the caller, which must outlive
// this object.
class CountersGet : public PropertyGet {
public:
    // The port number is used directly as an index into the samples, so a caller that passes
    // samples must have checked it first. Sessions other than REST get no sample even if the
    // caller has some, and the properties that depend on it then stay unanswered.
    CountersGet(MOX_Session* session, MOX_Instance& instance, int32_t port, const PortRecord& record,
                const PortSamples* samples)
        : PropertyGet(session, instance), port(port), record(record),
          sample(samples && isRest() ? &samples->ports[port] : nullptr)
    {
    }

    const int32_t port;
    const PortRecord record;        // a copy, so that all counters are from the same moment
    const PortSample* const sample; // for REST clients; NULL when the monitoring service has none
};

// ---- Properties

constexpr uint64_t bytesInWord = 4;

// Turns a member of the counters into a function of the type that the rule table expects, so a new
// counter needs only a line in a table. The factor converts units in 64 bits: 10 words with
// bytesInWord give 40 bytes.
template <uint64_t PortCounters::*member, uint64_t factor = 1>
void counter(CountersGet& get)
{
    get.value(get.record.counters.*member * factor);
}

// The same for 32-bit fields that lie in the record itself and not among its counters.
template <uint32_t PortRecord::*member>
void recordWord(CountersGet& get)
{
    get.value(get.record.*member);
}

// A counter of the port's chip, which VE-ports do not have.
template <uint32_t PortRecord::*member>
void chipCounter(CountersGet& get)
{
    if (get.record.attributes & PortRecord::VE_PORT)
        return get.unsupported();
    get.value(get.record.*member);
}

// Whether REST clients can be shown the counters of the link's other end, which may not have reported any.
bool answersPeerData(CountersGet& get)
{
    // There are three outcomes: a REST session with valid data gets true; one without valid data
    // gets false, with the property already marked as unsupported; any other session gets false
    // with nothing answered. Callers must therefore add no answer of their own after false.
    const bool isKnown = get.record.peer.flags & PeerRecord::DATA_VALID;
    if (get.isRest() && !isKnown)
        get.unsupported();
    return get.isRest() && isKnown;
}

// The peer's counters are signed in the record but are shown as unsigned, so that a value with the
// top bit set does not appear negative: -2147483648 is answered as 2147483648.
template <int32_t PeerRecord::*member>
void peerCounter(CountersGet& get)
{
    if (answersPeerData(get))
        get.value(static_cast<uint32_t>(get.record.peer.*member));
}

void answerCredits(CountersGet& get, uint32_t own, uint32_t ofPeer)
{
    const MapEntry credits[] = {{"bb-credit", std::to_string(own), mox_ptype_uint64},
                                {"peer-bb-credit", std::to_string(ofPeer), mox_ptype_uint64}};
    get.maps(credits);
}

void getCredits(CountersGet& get)
{
    answerCredits(get, get.record.bbCredit, get.record.peerBbCredit);
}

// Here the two credits are seen from the other end of the link: "bb-credit" is the peer's own, and
// "peer-bb-credit" is what the peer's record holds for its opposite end.
void getPeerCredits(CountersGet& get)
{
    if (answersPeerData(get))
        answerCredits(get, get.record.peer.bbCredit, get.record.peer.peerBbCredit);
}

void getSamplePeriod(CountersGet& get)
{
    constexpr int seconds = 2;
    get.value(seconds);
}

// This is the moment of the answer, not that of the counters. For the FC class, the time in the
// record is answered separately, from countersTime.
void getPresentTime(CountersGet& get)
{
    get.value(time(nullptr));
}

// Asks the switch for the present FEC state instead of relying on the copied record. While that
// state is 0 the answer is 0, whatever count the record still holds. The Ethernet class answers
// the count without this test.
void getFecUncorrected(CountersGet& get)
{
    get.value(fportGetFecState(switchHandle(), get.port) != 0 ? get.record.counters.fecUncorrected : 0);
}

// Leaves the property out if there is no sample or if its total time is 0, which would otherwise
// be a divisor. The time becomes a float before it is multiplied, because 50,000,000 * 100 would
// not fit in 32 bits. With 500 out of a total of 2000 the answer is 25.
void answerPercentage(CountersGet& get, uint32_t (*timeOf)(const PortSample&))
{
    if (get.sample && get.sample->totalTime != 0)
        get.value(static_cast<float>(timeOf(*get.sample)) * 100 / static_cast<float>(get.sample->totalTime));
}

// The sample keeps the up time and the offline time in two parts, which must be added up: 300 and
// 200 out of 1000 give 50 percent. The down time is a single number.
void getUpTime(CountersGet& get)
{
    answerPercentage(get, [](const PortSample& sample) { return sample.times[0].up + sample.times[1].up; });
}

void getDownTime(CountersGet& get)
{
    answerPercentage(get, [](const PortSample& sample) { return sample.downTime; });
}

void getOfflineTime(CountersGet& get)
{
    answerPercentage(get, [](const PortSample& sample) { return sample.times[0].offline + sample.times[1].offline; });
}

// A count needs no total time, so it is answered even where the percentages are left out because
// that total is 0.
void getDownCount(CountersGet& get)
{
    if (get.sample)
        get.value(get.sample->downCount);
}

using Rule = PropertyRule<CountersGet>;

// Both classes begin with the same properties.
static_assert(int32_t{SWITCHFCPORTSTATS_LOSSOFSYNCCOUNTER} == ETHERNETPORTERRORSTATS_LOSSOFSYNCCOUNTER);
// These rules use the indexes of the FC class but also serve the Ethernet class, so both must
// number these properties alike. The assertion above compares the last of them: a property
// inserted before it in just one class stops the build. Properties that only one class has belong
// in the tables below. The two port keys keep the value that the object already has, so they must
// be set before the rules run.
constexpr Rule commonRules[] = {
    {SWITCHFCPORTSTATS_SYSTEMCREATIONCLASSNAME, [](CountersGet& get) { get.value(switchClassName); }},
    {SWITCHFCPORTSTATS_SYSTEMNAME, [](CountersGet& get) { get.value(systemName()); }},
    {SWITCHFCPORTSTATS_CREATIONCLASSNAME, [](CountersGet& get) { get.value("Zorvant_SwitchFCPort"); }},
    {SWITCHFCPORTSTATS_DEVICEID, keepAsGiven},
    {SWITCHFCPORTSTATS_SLOTPORT, keepAsGiven},
    {SWITCHFCPORTSTATS_LINKRESETSRECEIVED, counter<&PortCounters::rxLinkResets>},
    {SWITCHFCPORTSTATS_LINKRESETSTRANSMITTED, counter<&PortCounters::txLinkResets>},
    {SWITCHFCPORTSTATS_TXOFFLINESEQUENCES, counter<&PortCounters::txOfflineSequences>},
    {SWITCHFCPORTSTATS_RXOFFLINESEQUENCES, counter<&PortCounters::rxOfflineSequences>},
    {SWITCHFCPORTSTATS_INVALIDORDEREDSETS, counter<&PortCounters::invalidOrderedSets>},
    {SWITCHFCPORTSTATS_FRAMESTOOLONG, counter<&PortCounters::framesTooLong>},
    {SWITCHFCPORTSTATS_RXTRUNCFRAMES, counter<&PortCounters::truncatedFrames>},
    {SWITCHFCPORTSTATS_ADDRESSERRORS, counter<&PortCounters::addressErrors>},
    {SWITCHFCPORTSTATS_DELIMITERERRORS, counter<&PortCounters::delimiterErrors>},
    {SWITCHFCPORTSTATS_ENCODINGDISPARITYERRORS, counter<&PortCounters::encodingDisparityErrors>},
    {SWITCHFCPORTSTATS_TOOMANYRDYS, counter<&PortCounters::tooManyReadies>},
    {SWITCHFCPORTSTATS_RXCRCS, counter<&PortCounters::rxCrcErrors>},
    {SWITCHFCPORTSTATS_RXBADEOFS, counter<&PortCounters::badEndsOfFrame>},
    {SWITCHFCPORTSTATS_RXENCOUTFRAMES, counter<&PortCounters::encodingErrorsOutsideFrames>},
    {SWITCHFCPORTSTATS_MCASTTIMEOUTS, counter<&PortCounters::multicastTimeouts>},
    {SWITCHFCPORTSTATS_RXLCS, counter<&PortCounters::rxLinkControls>},
    {SWITCHFCPORTSTATS_RATETXFRAME, counter<&PortCounters::txFrameRate>},
    {SWITCHFCPORTSTATS_RATERXFRAME, counter<&PortCounters::rxFrameRate>},
    {SWITCHFCPORTSTATS_RATETXPEAKFRAME, counter<&PortCounters::txPeakFrameRate>},
    {SWITCHFCPORTSTATS_RATERXPEAKFRAME, counter<&PortCounters::rxPeakFrameRate>},
    {SWITCHFCPORTSTATS_RATETXBYTE, counter<&PortCounters::txByteRate>},
    {SWITCHFCPORTSTATS_RATERXBYTE, counter<&PortCounters::rxByteRate>},
    {SWITCHFCPORTSTATS_RATETXPEAKBYTE, counter<&PortCounters::txPeakByteRate>},
    {SWITCHFCPORTSTATS_RATERXPEAKBYTE, counter<&PortCounters::rxPeakByteRate>},
    {SWITCHFCPORTSTATS_FRAMESTRANSMITTED, counter<&PortCounters::txFrames>},
    {SWITCHFCPORTSTATS_FRAMESRECEIVED, counter<&PortCounters::rxFrames>},
    {SWITCHFCPORTSTATS_BYTESTRANSMITTED, counter<&PortCounters::txWords, bytesInWord>},
    {SWITCHFCPORTSTATS_BYTESRECEIVED, counter<&PortCounters::rxWords, bytesInWord>},
    {SWITCHFCPORTSTATS_BBCREDITZERO, counter<&PortCounters::bbCreditZero>},
    {SWITCHFCPORTSTATS_INPUTBUFFERSFULL, counter<&PortCounters::inputBuffersFull>},
    {SWITCHFCPORTSTATS_FBSYFRAMES, counter<&PortCounters::fabricBusyFrames>},
    {SWITCHFCPORTSTATS_PBSYFRAMES, counter<&PortCounters::portBusyFrames>},
    {SWITCHFCPORTSTATS_FRJTFRAMES, counter<&PortCounters::fabricRejectFrames>},
    {SWITCHFCPORTSTATS_PRJTFRAMES, counter<&PortCounters::portRejectFrames>},
    {SWITCHFCPORTSTATS_RXCLASS1FRAMES, counter<&PortCounters::rxClass1Frames>},
    {SWITCHFCPORTSTATS_RXCLASS2FRAMES, counter<&PortCounters::rxClass2Frames>},
    {SWITCHFCPORTSTATS_RXCLASS3FRAMES, counter<&PortCounters::rxClass3Frames>},
    {SWITCHFCPORTSTATS_CLASS3DISCARDS, counter<&PortCounters::class3Discards>},
    {SWITCHFCPORTSTATS_MULTICASTFRAMESRECEIVED, counter<&PortCounters::rxMulticastFrames>},
    {SWITCHFCPORTSTATS_MULTICASTFRAMESTRANSMITTED, counter<&PortCounters::txMulticastFrames>},
    {SWITCHFCPORTSTATS_LINKFAILURES, counter<&PortCounters::linkFailures>},
    {SWITCHFCPORTSTATS_CRCERRORS, counter<&PortCounters::crcErrors>},
    {SWITCHFCPORTSTATS_INVALIDTRANSMISSIONWORDS, counter<&PortCounters::invalidTransmissionWords>},
    {SWITCHFCPORTSTATS_PRIMITIVESEQPROTOCOLERRCOUNT, counter<&PortCounters::protocolErrors>},
    {SWITCHFCPORTSTATS_LOSSOFSIGNALCOUNTER, counter<&PortCounters::lossOfSignal>},
    {SWITCHFCPORTSTATS_LOSSOFSYNCCOUNTER, counter<&PortCounters::lossOfSync>},
};

// Some counters are answered under two properties: encodingDisparityErrors, txPeakFrameRate and
// rxPeakFrameRate also appear in the common rules, so a change to the source of one should be made
// in both places. The reset property keeps its given value because it is a command, which
// resetCounters reads, and not a reading.
constexpr Rule fcRules[] = {
    {SWITCHFCPORTSTATS_LLICOUNTER, counter<&PortCounters::linkLevelInterrupts>},
    {SWITCHFCPORTSTATS_PROCRQRD, counter<&PortCounters::framesToProcess>},
    {SWITCHFCPORTSTATS_TIMEDOUT, counter<&PortCounters::timedOutFrames>},
    {SWITCHFCPORTSTATS_TXUNAVAIL, counter<&PortCounters::transmitterUnavailable>},
    {SWITCHFCPORTSTATS_RATESAMPLEPERIOD, getSamplePeriod},
    {SWITCHFCPORTSTATS_TIMEGENERATED, getPresentTime},
    {SWITCHFCPORTSTATS_LASTUPDATEDTIMESTAMP, recordWord<&PortRecord::countersTime>},
    {SWITCHFCPORTSTATS_RESET, keepAsGiven},
    {SWITCHFCPORTSTATS_TXDISCARDEDFRAMES, counter<&PortCounters::txDiscards>},
    {SWITCHFCPORTSTATS_RXDISCARDEDFRAMES, counter<&PortCounters::rxDiscards>},
    {SWITCHFCPORTSTATS_FECUNCORRECTED, getFecUncorrected},
    {SWITCHFCPORTSTATS_PCSBLOCKERRORS, counter<&PortCounters::pcsBlockErrors>},
    {SWITCHFCPORTSTATS_REMOTELINKFAILURES, peerCounter<&PeerRecord::linkFailures>},
    {SWITCHFCPORTSTATS_REMOTELOSSOFSYNCCOUNTER, peerCounter<&PeerRecord::lossOfSync>},
    {SWITCHFCPORTSTATS_REMOTELOSSOFSIGNALCOUNTER, peerCounter<&PeerRecord::lossOfSignal>},
    {SWITCHFCPORTSTATS_REMOTECRCERRORS, peerCounter<&PeerRecord::crcErrors>},
    {SWITCHFCPORTSTATS_REMOTEINVALIDTRANSMISSIONWORDS, peerCounter<&PeerRecord::invalidTransmissionWords>},
    {SWITCHFCPORTSTATS_REMOTEPRIMITIVESEQPROTOCOLERRCOUNT, peerCounter<&PeerRecord::protocolErrors>},
    {SWITCHFCPORTSTATS_REMOTEFECUNCORRECTED, peerCounter<&PeerRecord::fecUncorrected>},
    {SWITCHFCPORTSTATS_REMOTEBUFFERCREDIT, getPeerCredits},
    {SWITCHFCPORTSTATS_PORTBUFFERCREDIT, getCredits},
    {SWITCHFCPORTSTATS_NOSIN, counter<&PortCounters::rxNonOperational>},
    {SWITCHFCPORTSTATS_NOSOUT, counter<&PortCounters::txNonOperational>},
    {SWITCHFCPORTSTATS_TOTALUPTIME, getUpTime},
    {SWITCHFCPORTSTATS_TOTALDOWNTIME, getDownTime},
    {SWITCHFCPORTSTATS_DOWNOCCURRENCE, getDownCount},
    {SWITCHFCPORTSTATS_TOTALOFFLINETIME, getOfflineTime},
    {SWITCHFCPORTSTATS_ENCODINGERRIN, counter<&PortCounters::encodingDisparityErrors>},
    {SWITCHFCPORTSTATS_TXPEAKFRAME, counter<&PortCounters::txPeakFrameRate>},
    {SWITCHFCPORTSTATS_RXPEAKFRAME, counter<&PortCounters::rxPeakFrameRate>},
    {SWITCHFCPORTSTATS_STARVESTOP, counter<&PortCounters::starvationStops>},
    {SWITCHFCPORTSTATS_INVALIDARB, counter<&PortCounters::invalidArbitrateLoops>},
    {SWITCHFCPORTSTATS_FTBTYPE1MISS, counter<&PortCounters::type1Misses>},
    {SWITCHFCPORTSTATS_FTBTYPE2MISS, counter<&PortCounters::type2Misses>},
    {SWITCHFCPORTSTATS_FTBTYPE6MISS, counter<&PortCounters::type6Misses>},
    {SWITCHFCPORTSTATS_HARDZONEMISS, counter<&PortCounters::hardZoneMisses>},
    {SWITCHFCPORTSTATS_LUNZONEMISS, counter<&PortCounters::lunZoneMisses>},
    {SWITCHFCPORTSTATS_STATETRANSITIONCOUNT, recordWord<&PortRecord::transitions>},
    {SWITCHFCPORTSTATS_INTERRUPTS, chipCounter<&PortRecord::interrupts>},
    {SWITCHFCPORTSTATS_UNKNOWN, chipCounter<&PortRecord::unknownInterrupts>},
    {SWITCHFCPORTSTATS_CONGESTIONPRIMITIVEIN, chipCounter<&PortRecord::congestionPrimitives>},
};

// No rule here uses the samples of the monitoring service, and the getter of this class passes
// none. A rule that needs them would leave its property unanswered until that is changed.
constexpr Rule ethernetRules[] = {
    {ETHERNETPORTERRORSTATS_RATESAMPLEPERIOD, getSamplePeriod},
    {ETHERNETPORTERRORSTATS_TIMEGENERATED, getPresentTime},
    {ETHERNETPORTERRORSTATS_RESET, keepAsGiven},
    {ETHERNETPORTERRORSTATS_TXDISCARDEDFRAMES, counter<&PortCounters::txDiscards>},
    {ETHERNETPORTERRORSTATS_RXDISCARDEDFRAMES, counter<&PortCounters::rxDiscards>},
    {ETHERNETPORTERRORSTATS_FECUNCORRECTED, counter<&PortCounters::fecUncorrected>},
    {ETHERNETPORTERRORSTATS_PCSBLOCKERRORS, counter<&PortCounters::pcsBlockErrors>},
};

// ---- Keys

const PortKeys fcKeys{ZORVANT_SWITCHFCPORTSTATS_DEVICEID_ID, ZORVANT_SWITCHFCPORTSTATS_SLOTPORT_ID};
// Both classes name a port in the same way but with property descriptors of their own. The
// functions below take the keys as a parameter and so serve either class.
const PortKeys ethernetKeys{ZORVANT_ETHERNETPORTERRORSTATS_DEVICEID_ID, ZORVANT_ETHERNETPORTERRORSTATS_SLOTPORT_ID};

// Nothing from namedPort means that there is no key or that its text is no "slot/port"; both are
// refused as a missing key. The code counts on refuseObject not returning, since the optional is
// read right after it. A WWN that belongs to no local port passes through as -1, so callers must
// still check the number.
int32_t requiredPort(const ObjectRequest& request, const PortKeys& keys)
{
    const auto port = namedPort(request.instance, keys);
    if (!port)
        refuseObject(request, MOX_MISSING_KEY, "Missing key attribute in the request");
    return *port;
}

void setPortKeys(MOX_Session* session, MOX_Instance& object, const PortKeys& keys, int32_t port)
{
    set(session, object, keys.deviceId, wwnText(portWwn(port).data()));
    set(session, object, keys.slotPort, slotPortOf(port));
}

// Writes only keys and reads no counters, so a port with an invalid record is listed too. If there
// are no ports, a REST session gets an empty list, while others get the result for no entries.
MOX_Result listKeys(MOX_Session* session, ListBuilder& list, const PortKeys& keys, const std::vector<int32_t>& ports)
{
    const auto system = systemName();
    for (const int32_t port : ports) {
        auto& object = list.addBare();
        setSystemKeys(session, object, system);
        setPortKeys(session, object, keys, port);
    }
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

// ---- Reading and resetting

const mox_obj_err_t noCounters = portFailure(-2, "Failed to retrieve the stats");

// Passes the buffer from getSamData to an owner, which must be kept for as long as a CountersGet
// may point into it. A failure is only logged: the result is then null, and the counters can still
// be answered without the properties based on samples.
Allocated<PortSamples> fetchSamples()
{
    PortSamples* samples = nullptr;
    if (getSamData(&samples) == 0)
        return Allocated<PortSamples>(samples);
    MOX_LOG(Failure, "Missing historical ports stats.");
    return nullptr;
}

// Fills the object. A fault of the port becomes an error on the object.
void mox_GetFcPortStats(MOX_Session* session, MOX_Instance& object, int32_t port, const PortSamples* samples)
{
    // Being static, the table is put together from both lists once, on the first call, and then
    // serves every port.
    static const RuleTable<CountersGet, PropertySet, SWITCHFCPORTSTATS_INDEX_COUNT> rules{commonRules, fcRules};
    // The number is checked before anything is looked up with it, as it may be the -1 of an
    // unknown WWN. This and the next faults are recorded on the object and not returned, so an
    // enumeration goes on with its next port.
    if (!isUserPort(port))
        return addObjectError(session, object, libraryError(MOX_INVALID_PORT, "Invalid Port Number"));
    if (isRestObject(*session, object) && isReservedForEncryption(port))
        return addObjectError(session, object, reservedForEncryption);

    // The switch may change the record at any time, so its validity is checked before copying it and again in the copy.
    const auto* record = usablePort(port);
    if (!record)
        return addOperationError(session, object, MOX_OP_GET,
                                 portFailure(-1, "Failed to retrieve the port information"));
    CountersGet get(session, object, port, *record, samples);
    // A hidden port gets the same answer as one whose record is no longer valid. Both tests must
    // read the copy in get, because the shared record may already differ from it.
    if (!(get.record.flags & PortRecord::VALID) || get.record.attributes & PortRecord::HIDDEN)
        return get.reportOperation(noCounters);
    // This function returns no result, so a failure of getProperties would be lost if it did not
    // go through check.
    check(getProperties(get, rules));
}

// Serves the set operation of both classes. The port, the caller's rights and the requested action
// are all checked before the first counter is cleared, so a refused request changes nothing.
MOX_Result resetCounters(MOX_Session* session, MOX_Instance& object, const PortKeys& keys,
                         const MOX_PropertyDesc& reset)
{
    const ObjectRequest request(session, object, MOX_OP_SET);
    const int32_t port = requiredPort(request, keys);
    if (!isUserPort(port))
        refuseObject(request, MOX_INVALID_PORT, "invalid port number.");
    // The rights are tested before the action is read, so a caller without them is refused even if
    // the request asks for no reset.
    if (!mayChangePort(port))
        refuseObject(request, MOX_NOT_AUTHORIZED, "input parameters failed ad check.");
    // An absent action does nothing and succeeds. If it is given, REST clients may only send 1,
    // and even 0 is refused. For other clients 0 does nothing, and any other number, such as 2,
    // resets the counters.
    const auto action = findInteger(object, reset);
    if (action && request.isRest() && action != 1)
        refuseProperty(request, reset, libraryError(MOX_INVALID_PARAMETER, "Invalid input action"));
    if (action.value_or(0) == 0)
        return success();
    // The reset has two steps, and the second is tried even if the first fails. Failures are
    // attached to the reset property, while the operation itself still returns success.
    if (const int status = portClrStatsAudit(port, 0); status != 0)
        addPropertyError(session, object, reset, portFailure(status, "Failed to reset port statistics"));
    // Unlike in the step before, only a negative status is a failure here; a positive one is
    // accepted.
    if (const int status = fport64ClearErrs(switchHandle(), port); status < 0)
        addPropertyError(session, object, reset, portFailure(status, "Failed to reset port error counters"));
    return success();
}

std::vector<int32_t> mox_EthernetPortList()
{
    return portsWhere([](int32_t port) { return hasKind(port, PortRecord::ETHERNET); });
}

} // namespace

MOX_Result mox::mox_GetSwitchFCPortStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const int32_t port = requiredPort({session, *instance, MOX_OP_GET}, fcKeys);
    // The temporary owner of the samples lives until the end of this statement, so the pointer is
    // valid for the whole call. It must not be stored for later use.
    mox_GetFcPortStats(session, *instance, port, fetchSamples().get());
    return success();
}

MOX_Result mox::mox_SetSwitchFCPortStatsInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return resetCounters(session, *instance, fcKeys, ZORVANT_SWITCHFCPORTSTATS_RESET_ID);
}

MOX_Result mox::mox_EnumerateSwitchFCPortStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                           MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    // Uses the same port list as the enumeration of whole instances, so that both name the same
    // ports.
    return listKeys(session, list, fcKeys, listedPorts(session, PORTS_ALL));
}

MOX_Result mox::mox_EnumerateSwitchFCPortStatsInstances(MOX_Session* session, const MOX_ClassId* id,
                                                        const uint8_t* targetWwn, MOX_InstanceList* out)
{
    // The samples, the port list and the system name are fetched once for all rows. The samples
    // must stay in scope until the last row is filled, because each row reads its port's part of
    // them.
    const auto samples = fetchSamples();
    const auto ports = listedPorts(session, PORTS_ALL);
    const auto system = systemName();
    RowWriter rows(session, targetWwn, *id, out);
    for (const int32_t port : ports) {
        auto& row = rows.next();
        // The keys are set before the counters are read: the rules leave the WWN and the slot/port
        // as they find them, and a port with a fault still gives a row that says which port it is.
        setSystemKeys(session, row, system);
        setPortKeys(session, row, fcKeys, port);
        mox_GetFcPortStats(session, row, port, samples.get());
        rows.write();
    }
    rows.finish();
    return success();
}

MOX_Result mox::mox_GetEthernetPortErrorStatsInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    // The common rules are combined here with those of the Ethernet class, and the size is that
    // class's own count of properties.
    static const RuleTable<CountersGet, PropertySet, ETHERNETPORTERRORSTATS_INDEX_COUNT> rules{commonRules,
                                                                                               ethernetRules};
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const int32_t port = requiredPort(request, ethernetKeys);
    const auto* record = usablePort(port);
    // Here an unusable port refuses the whole request, where the FC class would add an error to
    // the object. The record is dereferenced next, so refuse must not return.
    if (!record)
        request.refuse(noCounters);
    CountersGet get(session, *instance, port, *record, nullptr);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetEthernetPortErrorStatsInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return resetCounters(session, *instance, ethernetKeys, ZORVANT_ETHERNETPORTERRORSTATS_RESET_ID);
}

MOX_Result mox::mox_EnumerateEthernetPortErrorStatsInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                                const uint8_t*, MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto ports = mox_EthernetPortList();
    // REST clients get an error if the switch has no Ethernet ports, where listKeys would give
    // them an empty list. Other sessions go on to listKeys, which then finishes without entries.
    if (ports.empty() && isRestSession(session))
        return list.error(libraryError(MOX_OBJECT_NOT_FOUND, "No ports found in the switch"),
                          MOX_OP_ENUMERATE_INSTANCES);
    return listKeys(session, list, ethernetKeys, ports);
}
