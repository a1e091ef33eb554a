// Zorvant_Media: the module at the other end of an FC link, as its port reports it.
#include <cmath>
#include <cstring>

#include "platform/allocated.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ports/media/media.h"

namespace mox {
namespace {

// Wraps a rule that needs the peer's record. In a REST session the rule runs if there is a record,
// and the property is reported as unsupported if there is none; for other clients nothing is
// answered. The getters wrapped this way can therefore take the record by reference without
// testing for it.
template <void (*rule)(MediaGet&, const PeerRecord&)>
void ofPeer(MediaGet& get)
{
    if (get.isRest())
        get.peer ? rule(get, *get.peer) : get.unsupported();
}

// A missing peer is an answer here, false, and not an unsupported property. That is why the table
// registers this getter with restOnly and not with ofPeer.
void getAvailability(MediaGet& get)
{
    get.value(get.peer.has_value());
}

void getIdentifier(MediaGet& get, const PeerRecord& peer)
{
    // The mask also keeps bit 0x80, which neither word has, so that a value with it matches
    // nothing: flags 0x8050 give 0x8040, "QSFP", but 0x00c0 stays 0x00c0, "other".
    constexpr uint32_t connectorBits = 0x80c0;
    static constexpr Word<uint32_t> connectors[] = {{"SFP+", 0x0040}, {"QSFP", 0x8040}};
    get.value(wordOfValue(connectors, peer.mediaFlags & connectorBits, "other"));
}

void getLaser(MediaGet& get, const PeerRecord& peer)
{
    // The low four bits are a number, not separate flags: 0x12 gives 2, the 1310nm laser. Values
    // from 4 to 15 have no word and give the fallback text.
    constexpr uint32_t laserBits = 0x0f;
    static constexpr Word<uint32_t> lasers[] = {{"not optical or other type SFP", 0},
                                                {"short wave laser", 1},
                                                {"long wave laser LC 1310nm", 2},
                                                {"long wave laser LC 1550nm", 3}};
    get.value(wordOfValue(lasers, peer.mediaFlags & laserBits, "unknown SFP type"));
}

void getOpticalType(MediaGet& get, const PeerRecord& peer)
{
    constexpr uint32_t optical = 0x10;
    get.value(peer.mediaFlags & optical ? "optical-port-type" : "not-optical");
}

// The loss of signal in dB, as a negative number. It is infinite where no light arrives. JSON has no such number, and
// leaves it out.
void getSignalLoss(MediaGet& get, const PeerRecord& peer)
{
    const auto& own = get.module.record;
    if (own.txPower == 0)
        return;
    std::vector<MapEntry> losses;
    const auto add = [&](const char* direction, int32_t sent, int32_t received) {
        // Only the ratio counts: 5000 sent and 2500 received give 10 * (3.398 - 3.699), so
        // "-3.01". If as much or more arrives than was sent, the loss is "0" and no logarithm is
        // taken, which also covers a sender at 0.
        const bool isLoss = sent > received;
        const double loss = isLoss ? 10 * (std::log10(received) - std::log10(sent)) : 0;
        if (std::isfinite(loss) || !(get.session->flags & MOX_SESSION_JSON))
            losses.push_back({direction, isLoss ? format("%.2f", loss) : "0", mox_ptype_real32});
    };
    add("up-stream", own.txPower, peer.rxPower);
    add("down-stream", peer.txPower, own.rxPower);
    get.maps(losses);
}

void getSpeeds(MediaGet& get, const PeerRecord& peer)
{
    // The entries come out in the order of this table, which is not the order of the bits: 0x0e00
    // gives 8, 16 and 32.
    static constexpr Word<uint32_t> speeds[] = {{"1", 0x8000},  {"2", 0x4000},  {"4", 0x2000},
                                                {"8", 0x0800},  {"16", 0x0400}, {"10", 0x1000},
                                                {"32", 0x0200}, {"64", 0x0100}, {"50", 0x0020}};
    std::vector<MapEntry> entries;
    for (const auto& [gigabits, bit] : speeds) {
        if (peer.speeds & bit)
            entries.push_back({"speed", gigabits, mox_ptype_uint16});
    }
    // Without a known bit the property is left out, not answered with an empty list.
    if (!entries.empty())
        get.maps(entries);
}

// Takes the field as a reference to an array, so that its size is still known when the text is
// read; as a plain pointer it would be lost.
template <size_t size>
std::string fieldText(const char (&field)[size])
{
    return trimbuffer(textOfField(field));
}

void getProductData(MediaGet& get, const PeerRecord& peer)
{
    // The vendor name stands for the whole set: if all its characters are zero, the other fields
    // are not looked at.
    if (std::all_of(peer.vendor, std::end(peer.vendor), [](char c) { return c == '\0'; }))
        return get.unsupported();
    const MapEntry data[] = {
        {"part-number", fieldText(peer.partNumber)},
        {"serial-number", fieldText(peer.serialNumber)},
        {"vendor-name", fieldText(peer.vendor)},
        {"vendor-revision", trimbuffer(shortRevision({peer.revision, sizeof peer.revision}))},
        {"date-code", fieldText(peer.dateCode)},
    };
    get.maps(data);
}

void getTemperature(MediaGet& get, const PeerRecord& peer)
{
    get.value(peer.temperature);
}

// For readings stored in tenths: 33012 becomes 3301.2. The member pointer is a template argument,
// so each use is a plain function that fits the rule table.
template <auto reading>
void getTenths(MediaGet& get, const PeerRecord& peer)
{
    get.value(peer.*reading * 0.1);
}

void getCurrent(MediaGet& get, const PeerRecord& peer)
{
    // One step is 0.002, so 3500 gives 7. The limits of the current are multiplied by 2 instead,
    // so the same stored number comes out a thousand times larger there.
    get.value(peer.current * 0.002);
}

// Multiplies before it divides, in whole numbers, so a remainder is dropped: 36305 with 1 and 10
// gives "3630". The largest field, 65535, times the largest factor used here, 2, still fits in 32
// bits.
template <MediaLimits PeerRecord::*which, int32_t factor, int32_t divisor, mox_ptype type = mox_ptype_uint32>
void getLimits(MediaGet& get, const PeerRecord& peer)
{
    const auto entry = [](const char* id, uint16_t field) {
        // The field is unsigned, but for a signed type its bits are read as two's complement:
        // 0xfffb becomes -5, where it would otherwise be 65531.
        const int32_t limit = type == mox_ptype_sint32 ? int32_t{static_cast<int16_t>(field)} : field;
        return MapEntry{id, std::to_string(limit * factor / divisor), type};
    };
    const auto& limits = peer.*which;
    const MapEntry entries[] = {entry("high-alarm", limits.highAlarm), entry("low-alarm", limits.lowAlarm),
                                entry("high-warning", limits.highWarning), entry("low-warning", limits.lowWarning)};
    get.maps(entries);
}

constexpr MediaRule rules[] = {
    {MEDIA_PEERINFOAVAILABILITY, restOnly<getAvailability>},
    {MEDIA_REMOTEIDENTIFIER, ofPeer<getIdentifier>},
    {MEDIA_REMOTELASERTYPE, ofPeer<getLaser>},
    {MEDIA_REMOTESFPTYPE, ofPeer<getOpticalType>},
    {MEDIA_REMOTEMEDIASIGNALLOSS, ofPeer<getSignalLoss>},
    {MEDIA_REMOTEMEDIASPEEDCAPABILITY, ofPeer<getSpeeds>},
    {MEDIA_REMOTEOPTICALPRODUCTDATA, ofPeer<getProductData>},
    {MEDIA_REMOTETEMPERATURE, ofPeer<getTemperature>},
    {MEDIA_REMOTERXPOWER, ofPeer<getTenths<&PeerRecord::rxPower>>},
    {MEDIA_REMOTETXPOWER, ofPeer<getTenths<&PeerRecord::txPower>>},
    {MEDIA_REMOTECURRENT, ofPeer<getCurrent>},
    {MEDIA_REMOTEVOLTAGE, ofPeer<getTenths<&PeerRecord::voltage>>},
    {MEDIA_REMOTEMEDIAVOLTAGEALARM, ofPeer<getLimits<&PeerRecord::voltageLimits, 1, 10>>},
    {MEDIA_REMOTEMEDIATEMPERATUREALARM, ofPeer<getLimits<&PeerRecord::temperatureLimits, 1, 1, mox_ptype_sint32>>},
    {MEDIA_REMOTEMEDIATXBIASALARM, ofPeer<getLimits<&PeerRecord::currentLimits, 2, 1>>},
    {MEDIA_REMOTEMEDIATXPOWERALARM, ofPeer<getLimits<&PeerRecord::txPowerLimits, 1, 10>>},
    {MEDIA_REMOTEMEDIARXPOWERALARM, ofPeer<getLimits<&PeerRecord::rxPowerLimits, 1, 10>>},
};

} // namespace

// constinit makes the build fail if the table could not be set up at compile time, so no other
// static object can find it empty during start-up.
constinit const MediaRules mediaPeerRules = rules;

} // namespace mox
