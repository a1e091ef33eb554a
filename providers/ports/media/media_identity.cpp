// Zorvant_Media: type, maker and version of a module. Plain sessions get the platform's texts and the bytes
// unchanged.
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/ports/media/media.h"

namespace mox {
namespace {

using enum IdByte;

// Used for REST clients only. Plain requests get the text of gbicIdConnector instead.
constexpr Word<uint8_t> connectors[] = {
    {"SC", 0x01},       {"style-1 copper", 0x02},  {"style-2 copper", 0x03},
    {"BNC/TNC", 0x04},  {"coaxial", 0x05},         {"fiberjack", 0x06},
    {"LC", 0x07},       {"MT-RJ", 0x08},           {"MU", 0x09},
    {"SG", 0x0a},       {"optical pigtail", 0x0b}, {"MPO parallel optic", 0x0c},
    {"HSSDC II", 0x20}, {"copper pigtail", 0x21},  {"SN", 0x26},
};

// The beginnings of the platform's texts, with the words for REST clients.
constexpr Word<const char*> transmissions[] = {
    {"sw", "shortwave"}, {"lw", "longwave"}, {"ld", "led"}, {"cu", "copper"}};
// Only the beginning of a platform text has to match, so whatever follows "SONET Scrambled" is
// dropped for REST clients.
constexpr Word<const char*> encodings[] = {{"256B257B transcoded FEC-enabled", "256B257B-transcoded-fec-enabled"},
                                           {"Manchester", "manchester"},
                                           {"SONET Scrambled", "SONET-scrambled"}};

constexpr uint8_t tenGigabitShortReach = 0x10; // of EthernetCodes
// Covers two bits, 0x10 and 0x20. Either one is enough for getSfpType, while getSpeed tests 0x10
// alone.
constexpr uint8_t tenGigabitEthernet = 0x30;
constexpr uint8_t tenGigabitFc = 0x80; // of Speeds

// Wraps a decoder of the platform library as a rule. If the decoder returns NULL, the property
// stays without a value.
template <const char* (*decode)(const MediaRecord*)>
void getDecoded(MediaGet& get)
{
    get.platformText(decode(&get.module.record));
}

// Answers the byte as stored, without any conversion of units.
template <IdByte at>
void getByte(MediaGet& get)
{
    get.value(get.module.byte(at));
}

// The text ends at the first NUL or after width bytes. REST clients get it trimmed, while plain
// requests keep the padding.
template <IdByte at, size_t width>
void getPadded(MediaGet& get)
{
    const auto text = get.module.text(at, width);
    get.isRest() ? get.value(trimbuffer(text)) : get.value(text);
}

// Plain requests get the platform's text untouched, and NULL sets nothing for either kind. For
// REST the text is trimmed and then looked up by its beginning: with the transmissions, a text
// that starts with "sw" becomes "shortwave". A text without a match goes out trimmed, and an empty
// one becomes ifEmpty.
void answerTranslated(MediaGet& get, const char* text, std::span<const Word<const char*>> words, const char* ifEmpty)
{
    if (!text || !get.isRest())
        return get.platformText(text);
    // Must stay a named variable, because the fallback below points into its characters.
    const auto trimmed = trimbuffer(text);
    get.value(trimmed.empty() ? ifEmpty : valueOfWord(words, trimmed, Match::Leading).value_or(trimmed.c_str()));
}

void getTransmission(MediaGet& get)
{
    answerTranslated(get, gbicIdName(&get.module.record), transmissions, "");
}

void getEncoding(MediaGet& get)
{
    answerTranslated(get, gbicIdEncoding(&get.module.record), encodings, "none");
}

void getConnector(MediaGet& get)
{
    get.platformText(get.isRest() ? wordOfValue(connectors, get.module.byte(Connector), "")
                                  : gbicIdConnector(&get.module.record));
}

// The platform's decoder needs a port, which a module found by interface name does not have. So Te
// modules are judged by their own bytes, and one without the short-reach bit gets no value.
void getSpeed(MediaGet& get)
{
    if (get.interface != Interface::Te)
        get.platformText(gbicIdSpeed(get.port, &get.module.record));
    else if (get.module.byte(EthernetCodes) & tenGigabitShortReach)
        get.value("10_GB/s");
}

// QSFP modules store lengths in units of 2 m, so a byte of 50 gives 100. Their OM4 length is
// preferred, and the OM3 byte serves when the module is copper or its OM4 byte is 0. Other modules
// answer their OM2 byte unchanged.
void getMultimodeLength(MediaGet& get)
{
    const auto& module = get.module;
    if (module.isQsfp())
        get.value(2 * module.byte(module.hasQsfpOm4Length() ? CopperLength : SingleModeLength));
    else
        get.value(module.byte(Om2Length));
}

// Each byte keeps two digits, so 0x00, 0x0a, 0xff gives "00:0a:ff".
void getVendorOui(MediaGet& get)
{
    const auto& module = get.module;
    get.value(format("%02x:%02x:%02x", module.byte(VendorOui), module.byte(VendorOui, 1), module.byte(VendorOui, 2)));
}

// A QSFP revision has two bytes and may start with a NUL, which text() would take for the end.
// That is why it goes through shortRevision: a NUL and then "A" gives "A".
void getRevision(MediaGet& get)
{
    const auto& module = get.module;
    get.value(module.isQsfp() ? trimbuffer(shortRevision(module.bytes(Revision, 2)))
                              : trimbuffer(module.text(Revision, 4)));
}

void getLocation(MediaGet& get)
{
    if (get.interface == Interface::Te)
        return;
    // Slot and port show as -1 if the platform call does not fill them in.
    SlotPort place{-1, -1};
    int subslot = 0;
    if (get.isGe())
        bestEffort(fgePortGetSlot(switchHandle(), get.port, &place.slot, &subslot, &place.port));
    else
        fportGetSlot(switchHandle(), get.port, &place.slot, &subslot, &place.port);
    // The subslot becomes a letter counted from A: slot 3, subslot 1, port 7 gives "3/B/7".
    get.value(format("%d/%c/%d", place.slot, 'A' + subslot, place.port));
}

// The test for NULL comes first, since a string_view must not be built from a null pointer.
bool begins(const char* text, std::string_view lead)
{
    return text && std::string_view(text).starts_with(lead);
}

// Shortwave and longwave modules have 2 pins and others 0. Without a name from the platform there
// is no value.
void getPins(MediaGet& get)
{
    if (const char* name = gbicIdName(&get.module.record))
        get.value(begins(name, "sw") || begins(name, "lw") ? 2 : 0);
}

// The wavelength in nm. XFP, SFP-DD and QSFP modules store it in units of 1/20 nm.
void getWavelength(MediaGet& get)
{
    // The high byte comes first. A QSFP module with 0x42, 0x68 holds 17000, which gives 850; an
    // SFP stores 850 directly as 0x03, 0x52. The division drops any fraction.
    const auto& module = get.module;
    const bool isFine = module.isQsfp() || module.identifier() == Xfp || module.identifier() == SfpDd ||
                        module.identifier() == QsfpCmis;
    get.value((module.byte(Wavelength) << 8 | module.byte(Wavelength, 1)) / (isFine ? 20 : 1));
}

void getSfpType(MediaGet& get)
{
    enum { NoSfp = -1, TenGigabit = 0, WithDiagnostics = 1 };
    // A reference on purpose: the read below refreshes get.module itself, so rules that run later
    // see the new data. A module found by interface name has no port to read from and keeps the
    // data of the lookup.
    auto& module = get.module;
    if ((get.port >= 0 && !get.readModule(module)) || !begins(gbicIdType(&module.record), "SFP"))
        get.value(int{NoSfp});
    else if (module.byte(EthernetCodes) & tenGigabitEthernet || module.byte(Speeds) & tenGigabitFc)
        get.value(int{TenGigabit});
    else if (module.hasDiagnostics())
        get.value(int{WithDiagnostics});
}

void getGender(MediaGet& get)
{
    get.value("Male");
}

// Rules without a wrapper answer both kinds of request. The vendor name is trimmed for both,
// unlike the part number, serial number and date code, which are trimmed for REST only.
constexpr MediaRule rules[] = {
    {MEDIA_IDENTIFIER, getDecoded<gbicIdType>},
    {MEDIA_CONNECTOR, getConnector},
    {MEDIA_SPEED, getSpeed},
    {MEDIA_MEDIA, getDecoded<gbicIdMedia>},
    {MEDIA_NAME, getTransmission},
    {MEDIA_DISTANCE, forCim<getDecoded<gbicIdDistance>>},
    {MEDIA_ENCODING, getEncoding},
    {MEDIA_BAUDRATE, forCim<getByte<BaudRate>>},
    {MEDIA_BAUDRATEMAX, forCim<getByte<MaxBaudRate>>},
    {MEDIA_BAUDRATEMIN, forCim<getByte<MinBaudRate>>},
    {MEDIA_OPTIONS, forCim<getDecoded<gbicIdOptions>>},
    {MEDIA_LENGTH9U, forCim<getByte<SingleModeLength>>},
    {MEDIA_LENGTH9U_KM, forCim<getByte<SingleModeKm>>},
    {MEDIA_LENGTH50U, forCim<getMultimodeLength>},
    {MEDIA_LENGTH625U, forCim<getByte<Om1Length>>},
    {MEDIA_LENGTHCU, forCim<getByte<CopperLength>>},
    {MEDIA_VENDORNAME, [](MediaGet& get) { get.value(trim(get.module.text(VendorName, 16))); }},
    {MEDIA_VENDOROUI, getVendorOui},
    {MEDIA_VENDORPN, getPadded<PartNumber, 16>},
    {MEDIA_VENDORREV, getRevision},
    {MEDIA_SERIALNO, getPadded<SerialNumber, 16>},
    {MEDIA_DATECODE, getPadded<DateCode, 8>},
    {MEDIA_LOCATION, forCim<getLocation>},
    {MEDIA_CONNECTORGENDER, forCim<getGender>},
    {MEDIA_NUMPHYSICALPINS, forCim<getPins>},
    {MEDIA_WAVELENGTH, getWavelength},
    {MEDIA_SFPTYPE, forCim<getSfpType>},
};

} // namespace

// The span points at a table with static storage, so it stays valid for the whole run. constinit
// has it ready before any dynamic initialization in other files.
constinit const MediaRules mediaIdentityRules = rules;

} // namespace mox
