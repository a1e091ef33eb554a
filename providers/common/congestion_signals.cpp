/*
 * Translates the bits and numbers of the fabric traffic controller into entries of an id, a text
 * and, for numbers, a type. Sets of bits go through bitEntries, which can give several entries
 * with the same id, while single values are looked up in a table of words and become "none" if
 * they are not in it. The functions keep no state and leave it to the caller to show the entries.
 */
#include "providers/common/congestion_signals.h"

#include "tarix/ftc_gateway.h"

namespace mox::ftc {
namespace {

constexpr Word<uint32_t> congestionStates[] = {
    {"credit-stall", FtcDeviceEntry::CREDIT_STALL},
    {"lost-credit", FtcDeviceEntry::LOST_CREDIT},
    {"oversubscribed", FtcDeviceEntry::OVERSUBSCRIBED},
};
constexpr Word<uint32_t> capabilities[] = {{"warning", FTC_WARNING}, {"warning-and-alarm", FTC_WARNING_AND_ALARM}};
constexpr Word<uint16_t> scales[] = {
    {"seconds", FTC_SECONDS},
    {"milliseconds", FTC_MILLISECONDS},
    {"microseconds", FTC_MICROSECONDS},
    {"nanoseconds", FTC_NANOSECONDS},
};

// The other bits are masked out first, because the lookup compares whole values. A stray bit would
// otherwise turn a known capability into "none".
const char* capabilityOf(const FtcSignal& signal)
{
    return wordOfValue(capabilities, signal.capability & FTC_CAPABILITY_BITS, "none");
}

} // namespace

// The number is sent as text, and the type marks it as a number for the reply.
MapEntry numberEntry(std::string id, uint32_t value)
{
    return {std::move(id), std::to_string(value), mox_ptype_uint32};
}

std::vector<MapEntry> bitEntries(const char* id, std::span<const Word<uint32_t>> names, uint32_t bits)
{
    std::vector<MapEntry> entries;
    // Entries follow the order of the table, not that of the bits. CREDIT_STALL with
    // OVERSUBSCRIBED gives "credit-stall" and then "oversubscribed", both with the same id.
    for (const auto& [word, bit] : names) {
        if (bits & bit)
            entries.push_back({id, word});
    }
    // This also covers bits that have no word in the table, so the list has at least one entry.
    if (entries.empty())
        entries.push_back({id, "none"});
    return entries;
}

std::vector<MapEntry> congestionEntries(uint32_t states)
{
    return bitEntries("congestion-state", congestionStates, states);
}

std::vector<MapEntry> capabilityEntries(const FtcSignals& signals, const FtcLinkFaults* faults)
{
    std::vector<MapEntry> entries = {
        {"tx-signal-capability", capabilityOf(signals.tx)},
        numberEntry("tx-signal-cycle", signals.tx.cycle),
        {"tx-signal-scale", wordOfValue(scales, signals.tx.scale, "none")},
        {"rx-signal-capability", capabilityOf(signals.rx)},
        numberEntry("rx-signal-cycle", signals.rx.cycle),
        {"rx-signal-scale", wordOfValue(scales, signals.rx.scale, "none")},
    };
    // The faults are optional: without them the list has the six signal entries, with them nine.
    if (faults) {
        entries.push_back(numberEntry("degrade-activate-threshold", faults->degradeActivate));
        entries.push_back(numberEntry("degrade-deactivate-threshold", faults->degradeDeactivate));
        entries.push_back(numberEntry("fec-degrade-interval", faults->fecDegradeInterval));
    }
    return entries;
}

} // namespace mox::ftc
