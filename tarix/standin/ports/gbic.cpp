// The modules in the ports, and their serial-ID data.
#include "tarix/gbic.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <string>

#include "tarix/dce.h"
#include "tarix/port.h"
#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/of_thread.h"
#include "tarix/standin/ports/media.h"

using namespace tarix;

namespace {

// Bytes of the serial-ID data.
enum Byte {
    Identifier = 0,
    Connector = 2,
    LinkLengths = 7,
    Technology = 8,
    Cables = 9,
    Speeds = 10,
    Encoding = 11,
    BaudRate = 12,
    SingleModeKm = 14,
    Om2Length = 16,
    CopperLength = 18,
    VendorName = 20,
    VendorOui = 37,
    PartNumber = 40,
    Revision = 56,
    Wavelength = 60,
    Options = 65,
    HighBaudRate = 66,
    SerialNumber = 68,
    DateCode = 84,
    DiagnosticsType = 92,
    EnhancedOptions = 93,
    HasDiagnostics = 99,
};

// A word for the modules in which this byte has these bits set. In tables of codes the whole byte has to be equal.
struct Meaning {
    // Also the ending of Media::type in the table of transmissions.
    const char* word;
    int byte;
    uint8_t bits;
};
using Meanings = std::span<const Meaning>;

// Used in both directions: describeKind sets these bits for a type that ends in the word, and
// gbicIdName turns the bits back into the word.
constexpr Meaning transmissions[] = {{"sw", Technology, 0x40}, {"lw", LinkLengths, 0x02}, {"cu", Technology, 0x04}};
// These are codes, not bits: 3 and 17 share their lowest bit, so a test by mask would mix up SFP
// and QSFP28.
constexpr Meaning types[] = {{"SFP", Identifier, 3}, {"QSFP+", Identifier, 13}, {"QSFP28", Identifier, 17}};
constexpr Meaning connectors[] = {
    {"LC", Connector, 0x07}, {"MPO Parallel Optic", Connector, 0x0c}, {"Copper Pigtail", Connector, 0x21}};
constexpr Meaning encodings[] = {{"8B10B", Encoding, 1}, {"Manchester", Encoding, 4}, {"64B66B", Encoding, 6}};
constexpr Meaning cables[] = {{"TW", Cables, 0x80}, {"M5", Cables, 0x04}, {"M6", Cables, 0x08}, {"SM", Cables, 0x01}};
constexpr Meaning distances[] = {
    {"Short", LinkLengths, 0x40}, {"Inter", LinkLengths, 0x20}, {"Long", LinkLengths, 0x10}};
constexpr Meaning speeds[] = {{"4", Speeds, 0x10}, {"8", Speeds, 0x40}, {"16", Speeds, 0x20}, {"32", Speeds, 0x08}};
constexpr Meaning options[] = {{"Loss_of_Sig", Options, 0x02},
                               {"Loss_of_Sig_Inverted", Options, 0x04},
                               {"Tx_Fault", Options, 0x08},
                               {"Tx_Disable", Options, 0x10},
                               {"Rate_Select", Options, 0x20}};

// Returns the first word whose code equals the whole byte, or null if there is none or the call
// fails.
const char* wordOfCode(const char* function, const MediaRecord* record, Meanings meanings)
{
    const Call call(function);
    for (const auto& [word, byte, code] : meanings)
        if (!call.fails && record->identification[byte] == code)
            return word;
    return nullptr;
}

// Joins the words of all bits that are set, in the order of the table. The text is reused, so the
// result of one gbicId function lasts only until the next one that comes through here on the same
// thread.
const char* wordsOfBits(const char* function, const MediaRecord* record, Meanings meanings, const char* end = "")
{
    struct Words {
        std::string text;
    };
    const Call call(function);
    std::string& text = ofThread<Words>().text;
    text.clear();
    // A speed byte of 0x68 holds 0x40, 0x20 and 0x08, which gives "8,16,32", and the ending then
    // makes it "8,16,32_Gbps".
    for (const auto& [word, byte, bits] : meanings)
        if (record->identification[byte] & bits)
            text.append(text.empty() ? "" : ",").append(word);
    // The ending comes once after the last word, and an empty list stays empty.
    if (!text.empty())
        text += end;
    return call.fails ? nullptr : text.c_str();
}

// Works on the FC and the GE ports alike. An unknown port and a port without a module both give
// null.
template <typename Ports>
const Media* mediaIn(const Ports& ports, int port)
{
    const auto found = ports.find(port);
    if (found == ports.end())
        return nullptr;
    const MediaSlot& slot = found->second.template part<MediaSlot>();
    return slot ? &*slot : nullptr;
}

const Media* mediaOf(int port)
{
    return mediaIn(model().ports, port);
}

bool isCopper(const Media* media)
{
    return media && media->type.ends_with("cu");
}

// Fills the field with blanks first, so a short text is padded and a long one cut. No terminating
// zero is written.
void write(uint8_t* field, const std::string& text, size_t width = 16)
{
    std::fill_n(field, width, ' ');
    std::copy_n(text.begin(), std::min(width, text.size()), field);
}

// Sets only the bytes that follow from the type and the form of the module; read adds the names
// and numbers.
void describeKind(const Media& media, uint8_t* data)
{
    const bool isLongWave = media.type.ends_with("lw");
    data[Identifier] = media.isQuad ? 17 : 3;
    data[Speeds] = 0x68;
    data[Encoding] = 6;
    // The two forms keep this value at different offsets, so the byte is chosen and not the value.
    data[media.isQuad ? BaudRate : HighBaudRate] = 112;
    data[Options] = 0x1a;
    if (isCopper(&media)) {
        data[Connector] = 0x21;
        data[Cables] = 0x80;
        data[CopperLength] = 3;
    } else {
        // A type that ends in neither "cu" nor "lw" is treated as short wave. A quad module counts
        // in twentieths of a nanometre: 850 becomes 17000, or 0x4268, stored as 0x42 and 0x68. An
        // SFP stores 850 itself as 0x03 and 0x52.
        const int wavelength = (isLongWave ? 1310 : 850) * (media.isQuad ? 20 : 1);
        data[Connector] = media.isQuad ? 0x0c : 0x07;
        data[LinkLengths] = isLongWave ? 0x10 : 0x40;
        data[Cables] = isLongWave ? 0x01 : 0x04;
        data[isLongWave ? SingleModeKm : Om2Length] = isLongWave ? 25 : 2;
        data[Wavelength] = wavelength >> 8;
        data[Wavelength + 1] = wavelength & 0xff;
        data[DiagnosticsType] = 0x68;
        data[EnhancedOptions] = 0xfa;
        data[HasDiagnostics] = 1;
    }
    // The bits are added with |= because long wave shares its byte with the distance set above:
    // 0x10 and 0x02 make 0x12. An assignment would lose the distance.
    for (const auto& transmission : transmissions)
        if (media.type.ends_with(transmission.word))
            data[transmission.byte] |= transmission.bits;
}

// Returns 1 if there is a module. Without one it returns 0 and leaves the record untouched.
int read(const Media* media, bool hasLight, MediaRecord* record)
{
    if (!media)
        return 0;
    *record = {.transitions = 1,
               .temperature = media->temperature,
               .voltage = media->voltage,
               .current = media->current,
               .txPower = media->txPower,
               .rxPower = hasLight ? media->rxPower : 0};
    uint8_t* data = record->identification;
    // The assignment above has replaced the whole record, so nothing of a module read earlier is
    // left in it.
    describeKind(*media, data);
    write(data + VendorName, media->vendor);
    // checkAnd_GetOui gives the same three bytes as text, so the two have to be changed together.
    write(data + VendorOui, "\x02\x0a\x0b", 3);
    write(data + PartNumber, media->partNumber);
    // For an SFP the four bytes reach from 56 to 59, right up to the wavelength.
    write(data + Revision, "A", media->isQuad ? 2 : 4);
    write(data + SerialNumber, media->serialNumber);
    write(data + DateCode, "210315", 8);
    // Has to come last, so that the module's own bytes win over the usual ones. The keys are
    // offsets into the data and must lie within it.
    for (const auto& [byte, value] : media->bytes)
        data[byte] = value;
    return 1;
}

int readPort(int port, MediaRecord* record)
{
    const Media* media = mediaOf(port);
    // Received power is reported only while the port is online. Its record is looked at only if
    // there is a module, and so only for a port that exists.
    return read(media, media && model().records.ports[port].state == PortRecord::ONLINE, record);
}

// Opens the call before the test runs, so a call that is to fail returns its code and the test is
// skipped. A test that gives a bool yields 0 or 1.
int answer(const char* function, auto test)
{
    const Call call(function);
    return call.fails ? call.code : test();
}

enum EthernetError { NoSuchInterface = -2, NoModule = -3 };

} // namespace

const char* gbicName(int port)
{
    const Call call(__func__);
    const Media* media = mediaOf(port);
    // The name points into the model, so it is good only while the module stays there unchanged.
    return call.fails || !media ? "--" : media->type.c_str();
}

int gbicPresent(int port)
{
    return answer(__func__, [&] { return mediaOf(port) != nullptr; });
}

int gbicCopper(int port)
{
    return answer(__func__, [&] { return isCopper(mediaOf(port)); });
}

int gbicDisplayable(int port)
{
    return answer(__func__, [&] {
        return model().ports.contains(port) && !(model().records.ports[port].attributes & PortRecord::EXTENSION);
    });
}

int gbicSerialId(int port, MediaRecord* record)
{
    const Call call(__func__);
    // The result tells whether the record was filled, so a failing call gives 0 and not its code.
    return call.fails ? 0 : readPort(port, record);
}

int gbicPwrOnTime(int port)
{
    // The hours of 365 days.
    constexpr int year = 8760;
    return answer(__func__, [&] { return mediaOf(port) ? year : -1; });
}

int checkAnd_GetOui(int port, char text[256])
{
    // Written in any case, even for a port without a module. Only the returned 1 says that the
    // text applies, and copper modules get 0.
    snprintf(text, 256, "02:0a:0b");
    return answer(__func__, [&] { return mediaOf(port) && !isCopper(mediaOf(port)); });
}

int geGbicPresent(int gePort)
{
    return answer(__func__, [&] { return mediaIn(model().gePorts, gePort) != nullptr; });
}

int geGbicCopper(int gePort)
{
    return answer(__func__, [&] { return isCopper(mediaIn(model().gePorts, gePort)); });
}

int geGbicSerialId(int gePort, MediaRecord* record)
{
    const Call call(__func__);
    const Media* media = mediaIn(model().gePorts, gePort);
    return call.fails ? 0 : read(media, media && isGePortOnline(gePort), record);
}

const char* gbicIdName(const MediaRecord* record)
{
    const char* name = wordsOfBits(__func__, record, transmissions);
    // Turns an empty text into null, unlike the other functions built on wordsOfBits, which return
    // it as it is.
    return name && *name ? name : nullptr;
}

const char* gbicIdType(const MediaRecord* record)
{
    return wordOfCode(__func__, record, types);
}

const char* gbicIdConnector(const MediaRecord* record)
{
    return wordOfCode(__func__, record, connectors);
}

const char* gbicIdEncoding(const MediaRecord* record)
{
    return wordOfCode(__func__, record, encodings);
}

const char* gbicIdMedia(const MediaRecord* record)
{
    return wordsOfBits(__func__, record, cables);
}

const char* gbicIdDistance(const MediaRecord* record)
{
    return wordsOfBits(__func__, record, distances, "_dist");
}

const char* gbicIdOptions(const MediaRecord* record)
{
    return wordsOfBits(__func__, record, options);
}

const char* gbicIdSpeed(int, const MediaRecord* record)
{
    return wordsOfBits(__func__, record, speeds, "_Gbps");
}

// There are no DWDM modules here.
int gbic_is_DWDM_Smartopt(const MediaRecord*)
{
    return answer(__func__, [] { return 0; });
}

int gbic_is_DWDM_Smartopt_support_wrap(const MediaRecord*)
{
    return answer(__func__, [] { return 0; });
}

int gbic_support_adv_opt(const MediaRecord* record)
{
    return answer(__func__, [&] { return record->identification[EnhancedOptions] != 0; });
}

int mdGetSfpHealth(MediaHealthTable* table)
{
    constexpr int32_t healthy = 0;
    return answer(__func__, [&] {
        *table = {.count = fcPortLimit};
        // The table is indexed by port number, not by position in the map. A port without a module
        // is unknown rather than unhealthy.
        for (const auto& [number, port] : model().ports)
            table->state[number] = port.part<MediaSlot>() ? healthy : int32_t{MediaHealthTable::UNKNOWN};
        return 0;
    });
}

// The index of an interface is its user port.
int dce_api_get_ifndex_byname(const char* name, int* interface)
{
    return answer(__func__, [&] {
        int slot = 0;
        int portInSlot = 0;
        // Both "Te 3/10" and "te3/10" give slot 3 and port 10. The starred letters are not
        // counted, so a full match is 2, and nine digits at most keep each number within an int.
        const bool isNamed = sscanf(name, "%*[Tt]%*[Ee]%9d/%9d", &slot, &portInSlot) == 2;
        *interface = isNamed ? fchassisUserPortNumber(slot, 0, portInSlot) : -1;
        // The test for a negative number guards the lookups behind it. The port must belong to the
        // current switch and be an Ethernet port; if not, the interface number has been stored all
        // the same.
        const bool exists = *interface >= 0 && currentSwitch()->ports.fc[*interface] & PortMap::MEMBER &&
                            model().records.ports[*interface].kind & PortRecord::ETHERNET;
        return exists ? 0 : int{NoSuchInterface};
    });
}

int dce_api_get_sfp_info(int interface, MediaRecord* record)
{
    // Here 0 means success, while readPort returns 1 for it.
    return answer(__func__, [&] { return readPort(interface, record) ? 0 : int{NoModule}; });
}

int esm_get_slotPort(int port, int* slot, int* subslot, int* portInSlot, int)
{
    return answer(__func__, [&] {
        // For an unknown port the outputs are left as they were.
        if (!model().ports.contains(port))
            return -1;
        fportGetSlot({}, port, slot, subslot, portInSlot);
        return 0;
    });
}
