#include "tarix/gbic.h"

#include <algorithm>
#include <cctype>
#include <string>

#include "tarix/standin/call.h"
#include "tarix/standin/ports/media.h"

using namespace tarix;

namespace {

// Bytes of the serial-ID data of an SFP.
constexpr int vendorName = 20;
constexpr int partNumber = 40;
constexpr int serialNumber = 68;

// How the data tells the kinds of lasers apart.
struct Transmission {
    const char* name;
    int byte;
    uint8_t bit;
};
constexpr Transmission transmissions[] = {
    {"sw", 8, 0x40},
    {"lw", 7, 0x02},
    {"cu", 8, 0x04},
};

const Media* mediaOf(int port)
{
    const auto found = model().ports.find(port);
    return found != model().ports.end() && found->second.part<MediaSlot>() ? &*found->second.part<MediaSlot>()
                                                                           : nullptr;
}

void write(uint8_t* field, const std::string& text)
{
    constexpr size_t width = 16;
    std::fill_n(field, width, ' ');
    std::copy_n(text.begin(), std::min(width, text.size()), field);
}

} // namespace

const char* gbicName(int port)
{
    const Call call(__func__);
    const Media* media = mediaOf(port);
    return call.fails || !media ? "--" : media->type.c_str();
}

int gbicSerialId(int port, MediaRecord* record)
{
    const Call call(__func__);
    const Media* media = mediaOf(port);
    if (call.fails || !media)
        return 0;
    *record = {};
    uint8_t* data = record->identification;
    data[0] = 3; // SFP
    data[2] = 7; // LC
    for (const auto& transmission : transmissions)
        if (media->type.ends_with(transmission.name))
            data[transmission.byte] = transmission.bit;
    write(data + vendorName, media->vendor);
    write(data + partNumber, media->partNumber);
    write(data + serialNumber, media->serialNumber);
    return 1;
}

const char* gbicIdName(const MediaRecord* record)
{
    const Call call(__func__);
    for (const auto& transmission : transmissions)
        if (!call.fails && record->identification[transmission.byte] & transmission.bit)
            return transmission.name;
    return nullptr;
}
