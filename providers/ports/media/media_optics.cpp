// Zorvant_Media: the capabilities of a module, and its power-on time.
#include <cstdlib>

#include "core/kit/list_values.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ports/media/media.h"
#include "tarix/chassis.h"

namespace mox {
namespace {

using enum IdByte;

// Bits of the byte IdByte::Speeds.
constexpr uint8_t runsAt32 = 0x08;
constexpr uint8_t runsAt16 = 0x20;

// ---- Lists in the platform's words

constexpr size_t longestWord = 31;

// NULL counts as an empty text. The result is a view of the platform's text, not a copy, and the
// limit applies to the whole text before it is split.
std::string_view leadOf(const char* text)
{
    return std::string_view(text ? text : "").substr(0, longestWord);
}

// Here the limit of 31 characters applies to each word, and words after the 65th are dropped. NULL
// gives no words.
std::vector<std::string> wordsOf(const char* text)
{
    constexpr size_t mostWords = 65;
    auto words = splitList(text ? text : "");
    words.resize(std::min(words.size(), mostWords));
    for (auto& word : words)
        word.resize(std::min(word.size(), longestWord));
    return words;
}

// Replaces in place each word that begins with a name from the table. Words without a match stay
// as they are.
void translate(std::vector<std::string>& words, std::span<const Word<const char*>> names)
{
    for (auto& word : words) {
        if (const auto name = valueOfWord(names, word, Match::Leading))
            word = *name;
    }
}

// An empty list leaves the property without a value instead of answering an empty one.
void answerIfAny(MediaGet& get, const char* id, const std::vector<std::string>& words,
                 mox_ptype type = mox_ptype_string)
{
    if (!words.empty())
        get.maps(entriesNamed(id, words, type));
}

// The platform's text looks like "Short,Inter_dist".
void getDistances(MediaGet& get)
{
    static constexpr Word<const char*> names[] = {{"inter", "intermediate"},
                                                  {"extended inter", "extended intermediate"}};
    // "Short,Inter_dist" is cut at the underscore, put in lower case and split into "short" and
    // "inter", and the second becomes "intermediate". The names in the table are in lower case for
    // that reason.
    const char* text = gbicIdDistance(&get.module.record);
    const auto parts = splitList(leadOf(text), "_");
    auto words = parts.empty() ? parts : splitList(strToLowerCase(parts[0]));
    // Applies when the platform returned a text without any parts. NULL still gives no value.
    if (text && parts.empty() && get.module.identifier() == QsfpCmis)
        words = {"long"};
    translate(words, names);
    answerIfAny(get, "distance", words);
}

void getCableTypes(MediaGet& get)
{
    answerIfAny(get, "cable-type", wordsOf(gbicIdMedia(&get.module.record)));
}

// The platform's text looks like "8,16,32_Gbps".
void getSpeeds(MediaGet& get)
{
    auto speeds = splitList(leadOf(gbicIdSpeed(get.port, &get.module.record)));
    // strtol stops at the first character that is no digit, so "32_Gbps" gives 32. A part without
    // leading digits gives 0.
    for (auto& speed : speeds)
        speed = std::to_string(static_cast<uint16_t>(strtol(speed.c_str(), nullptr, 10)));
    answerIfAny(get, "speed", speeds, mox_ptype_uint16);
}

void getSignals(MediaGet& get)
{
    // Words match by their beginning, so "Loss_of_Sig" also fits the inverted signal. Keep the
    // longer name ahead of it.
    static constexpr Word<const char*> names[] = {{"Loss_of_Sig_Inverted", "loss-of-signal-inverted"},
                                                  {"Loss_of_Sig", "loss-of-signal"},
                                                  {"Tx_Fault", "tx-fault"},
                                                  {"Tx_Disable", "tx-disable"}};
    auto signals = wordsOf(gbicIdOptions(&get.module.record));
    translate(signals, names);
    // Keeps the list from being empty, so answerIfAny has a value to set for every module.
    if (signals.empty())
        signals = {"none"};
    answerIfAny(get, "signal", signals);
}

// ---- Bytes of the serial-ID data

void getSignalBits(MediaGet& get)
{
    // An SFP shows two option bytes and a QSFP four, each with two digits: 0x00, 0x1a gives
    // "001a". Other modules answer "none".
    const int count = get.module.isSfp() ? 2 : get.module.isQsfp() ? 4 : 0;
    std::string text;
    for (int i = 0; i < count; ++i)
        text += format("%02x", get.module.byte(Options, i));
    get.value(text.empty() ? "none" : text);
}

// Writes no leading zero, so a byte of 0x08 gives "0x8".
template <IdByte at>
void getHexByte(MediaGet& get)
{
    get.value(format("0x%x", get.module.byte(at)));
}

void getStatusControl(MediaGet& get)
{
    if (get.module.hasDiagnostics())
        getHexByte<StatusControl>(get);
}

// Excludes only GE ports, so a QSFP module in a Te port counts too.
bool isFcQsfp(const MediaGet& get)
{
    return get.module.isQsfp() && !get.isGe();
}

// The baud rate in units of 100 MBd. Fast modules store it in units of 250 MBd.
void getNominalBaudRate(MediaGet& get)
{
    // The plain byte is used unless the 32 Gbit/s bit is set on an SFP, or on a QSFP outside a GE
    // port.
    const auto& module = get.module;
    if (!(module.byte(Speeds) & runsAt32) || !(module.isSfp() || isFcQsfp(get)))
        return get.value(module.byte(BaudRate));
    // Multiplies by 2.5 and rounds halves up: 112 gives 280, and 113 gives 283 for 282.5. A fast
    // SFP keeps this rate in the byte MaxBaudRate, a QSFP in BaudRate.
    get.value((module.byte(module.isSfp() ? MaxBaudRate : BaudRate) * 5 + 1) / 2);
}

// QSFP modules outside GE ports answer 0, whatever the byte holds.
template <IdByte at>
void getBaudRateMargin(MediaGet& get)
{
    get.value(isFcQsfp(get) ? 0 : get.module.byte(at));
}

// ---- Lengths of links

bool hasQualifiedSerial(const Module& module)
{
    // Accepts "M", any character, "A", as well as "VC" at the start. bytes() does not stop at a
    // NUL, so all three positions can be read.
    const auto serial = module.bytes(SerialNumber, 3);
    return (serial[0] == 'M' && serial[2] == 'A') || serial.starts_with("VC");
}

// Whether the module stores its OM4 length, in the byte that others use for copper.
bool sfpHasOm4Length(const Module& module)
{
    return hasQualifiedSerial(module) || module.byte(Speeds) & runsAt32;
}

// Answers the byte only for the listed identifiers and 0 for the others. The list matters because
// the same byte can mean something else elsewhere: SingleModeLength holds the OM3 length in a
// QSFP.
template <IdByte at, ModuleIdentifier... identifiers>
void getLengthOf(MediaGet& get)
{
    get.value(((get.module.identifier() == identifiers) || ...) ? get.module.byte(at) : 0);
}

// A QSFP byte of 35 gives 70, in units of 2 m. A QSFP that has an OM4 length gets no OM3 value,
// except a Qsfp28 outside a GE port.
void getOm3Length(MediaGet& get)
{
    const auto& module = get.module;
    if (!module.isQsfp())
        get.value(module.isSfp() ? module.byte(Om3Length) : 0);
    else if (!module.hasQsfpOm4Length() || (module.identifier() == Qsfp28 && !get.isGe()))
        get.value(2 * module.byte(SingleModeLength));
}

// The byte is shared with the copper length. A QSFP that is copper or stores 0 gets no value,
// while other modules without an OM4 length answer 0.
void getOm4Length(MediaGet& get)
{
    const auto& module = get.module;
    if (!module.isQsfp())
        get.value(module.isSfp() && sfpHasOm4Length(module) ? module.byte(CopperLength) : 0);
    else if (module.hasQsfpOm4Length())
        get.value(2 * module.byte(CopperLength));
}

// The counterpart of getOm4Length: an SFP whose byte holds the OM4 length answers 0 here, unless
// it sits in a GE port. Optical QSFP modules get no value, and copper ones answer the byte without
// doubling.
void getCopperLength(MediaGet& get)
{
    const auto& module = get.module;
    const uint8_t length = module.byte(CopperLength);
    if (module.isSfp())
        get.value(sfpHasOm4Length(module) && !get.isGe() ? 0 : length);
    else if (!module.isQsfp())
        get.value(module.identifier() == Xfp ? length : 0);
    else if (module.isCopperQsfp())
        get.value(length);
}

// ---- Loopback ("wrap") and power-on time. For qualified optics, some switches keep both in the port's record

enum Variant { VariantA, VariantB }; // indexes of an OpticRecord

// "VC" counts for every identifier, the "M?A" pattern and "JBA" only for an SFP, and a leading "W"
// only for an SFP-DD. The result selects the entry in both the wraps and the power-on times of an
// OpticRecord.
std::optional<Variant> qualifiedVariant(const Module& module)
{
    const auto serial = module.bytes(SerialNumber, 3);
    if (serial.starts_with("VC") || (module.isSfp() && (hasQualifiedSerial(module) || serial == "JBA")))
        return VariantA;
    return serial[0] == 'W' && module.identifier() == SfpDd ? std::optional(VariantB) : std::nullopt;
}

// Returns NULL when this switch keeps no such record, or when the module was replaced meanwhile.
const OpticRecord* opticRecord(const MediaGet& get)
{
    constexpr int models[] = {174, 179, 180, 181, 188, 189, 190, 191, 200, 201};
    // Read into a separate copy, so that get.module keeps the data the other rules answer from.
    Module again;
    if (!get.hasUserPort() || std::ranges::count(models, sysconModel()) == 0 || !get.readModule(again) ||
        !qualifiedVariant(again))
        return nullptr;
    const auto* record = usablePort(get.port);
    // Guards the second index below.
    if (!record || record->portOfChip < 0 || record->portOfChip >= portsOfChip)
        return nullptr;
    // Chips count from 1 here, so chip 2 uses row 1. The max keeps chip 0 from giving a negative
    // index and puts it in row 0.
    return &chassisRecords()->optics[std::max<int>(record->chip, 1) - 1][record->portOfChip];
}

bool isSfpFor16(const Module& module)
{
    return module.isSfp() && module.byte(Speeds) & runsAt16;
}

// Two ways to qualify: a module that is not a DWDM Smartopt and has the advanced options, or one
// that the platform lists as a DWDM Smartopt with wrap support.
bool tellsItsWraps(const MediaRecord& record)
{
    return (!gbic_is_DWDM_Smartopt(&record) && gbic_support_adv_opt(&record)) ||
           gbic_is_DWDM_Smartopt_support_wrap(&record);
}

// Answers a boolean in every case. Qualified optics are judged by the port's record alone, and a
// missing record means false. Others use the Wraps byte, so 0x04 gives true under the mask 0x0c
// and false under 0x03.
template <uint8_t OpticRecord::Wraps::*ofPort, uint8_t bitsOfModule>
void getWrap(MediaGet& get)
{
    const auto& module = get.module;
    if (!module.hasDiagnostics())
        return get.value(false);
    if (const auto variant = qualifiedVariant(module)) {
        const auto* optic = opticRecord(get);
        return get.value(optic && optic->wraps[*variant].*ofPort != 0);
    }
    get.value(isSfpFor16(module) && tellsItsWraps(module.record) && module.byte(Wraps) & bitsOfModule);
}

// The record is used only once the module has been polled. Before that, or without a record, the
// property is unsupported.
void answerKeptPowerOnTime(MediaGet& get, Variant variant)
{
    const auto* optic = opticRecord(get);
    if (!optic || get.pollTime == 0)
        return get.unsupported();
    get.value(optic->powerOn[variant].hours);
}

void answerOwnPowerOnTime(MediaGet& get, bool isKnown)
{
    const auto& module = get.module;
    if (!isKnown)
        return get.unsupported();
    // Joins three bytes that lie apart in the serial-ID data, high byte first: 0x01, 0x00, 0x02
    // gives 65538.
    get.value(module.byte(PowerOnHigh) << 16 | module.byte(PowerOnMiddle) << 8 | module.byte(PowerOnLow));
}

void getPowerOnTime(MediaGet& get)
{
    const auto& module = get.module;
    const bool isDwdm = gbic_is_DWDM_Smartopt(&module.record);
    // Plain requests always get a number. It is -1 without a user port, for a DWDM Smartopt, and
    // for any result of the platform below -1.
    if (!get.isRest())
        return get.value(get.hasUserPort() && !isDwdm ? std::max(gbicPwrOnTime(get.port), -1) : -1);
    const auto variant = qualifiedVariant(module);
    // The order decides. A 16 Gbit/s SFP answers from its own bytes even if its serial number is a
    // qualified one, so the port's record serves only the remaining variants. A Qsfp28 with "M" as
    // second character of its serial number is unsupported, and modules that fit no branch get no
    // value.
    if (get.isGe() || isDwdm || module.identifier() == QsfpPlus)
        get.unsupported();
    else if (isSfpFor16(module))
        answerOwnPowerOnTime(get, get.pollTime != 0);
    else if (variant)
        answerKeptPowerOnTime(get, *variant);
    else if (module.identifier() == Qsfp28)
        answerOwnPowerOnTime(get, module.byte(SerialNumber, 1) != 'M');
}

// Only the power-on time has no restOnly, because getPowerOnTime tells the two kinds of request
// apart itself. The two wrap rules differ just in the field of the record and the mask for the
// byte.
constexpr MediaRule rules[] = {
    {MEDIA_POWERONTIME, getPowerOnTime},
    {MEDIA_MEDIADISTANCE, restOnly<getDistances>},
    {MEDIA_CABLETYPE, restOnly<getCableTypes>},
    {MEDIA_OPTIONALSIGNALVALUE, restOnly<getSignalBits>},
    {MEDIA_MEDIASPEEDCAPABILITY, restOnly<getSpeeds>},
    {MEDIA_NOMINALBAUDRATE, restOnly<getNominalBaudRate>},
    {MEDIA_MAXIMUMBAUDRATE, restOnly<getBaudRateMargin<MaxBaudRate>>},
    {MEDIA_MINIMUMBAUDRATE, restOnly<getBaudRateMargin<MinBaudRate>>},
    {MEDIA_LINKLENGTH9UMFIBER, restOnly<getLengthOf<SingleModeLength, Sfp>>},
    {MEDIA_LINKLENGTH9MFIBER, restOnly<getLengthOf<SingleModeKm, Sfp, Qsfp, QsfpPlus, Qsfp28>>},
    {MEDIA_MULTIMODEOM2_50UMFIBER, restOnly<getLengthOf<Om2Length, Sfp>>},
    {MEDIA_MULTIMODEOM3_50UMFIBER, restOnly<getOm3Length>},
    {MEDIA_MULTIMODEOM4_50UMFIBER, restOnly<getOm4Length>},
    {MEDIA_MULTIMODE625UMFIBER, restOnly<getLengthOf<Om1Length, Sfp, Xfp, Qsfp, QsfpPlus, Qsfp28>>},
    {MEDIA_LINKLENGTHCOPPER, restOnly<getCopperLength>},
    {MEDIA_ENHANCEDOPTIONS, restOnly<getHexByte<EnhancedOptions>>},
    {MEDIA_DDTYPE, restOnly<getHexByte<DiagnosticsType>>},
    {MEDIA_OPTIONALSIGNALS, restOnly<getSignals>},
    {MEDIA_STATUSCONTROL, restOnly<getStatusControl>},
    {MEDIA_EWRAPENABLED, restOnly<getWrap<&OpticRecord::Wraps::electrical, 0x0c>>},
    {MEDIA_OWRAPENABLED, restOnly<getWrap<&OpticRecord::Wraps::optical, 0x03>>},
};

} // namespace

constinit const MediaRules mediaOpticsRules = rules;

} // namespace mox
