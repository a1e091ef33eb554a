#include "providers/ficon/cup_ports.h"

#include <cctype>

#include <mox/ficon.h>

#include "platform/text/numbers.h"
#include "tarix/port.h"

namespace mox {
namespace {

constexpr int cupPort = 254; // the control device, which is never prohibited

void prohibit(FicuPdcm& row, int port, bool prohibited)
{
    const uint8_t bit = 0x80 >> port % 8;
    row.bits[port / 8] = prohibited ? row.bits[port / 8] | bit : row.bits[port / 8] & ~bit;
}

bool isHexDigit(unsigned char c)
{
    return isxdigit(c);
}

// Reads which ports a port may not reach. Addresses without a port are always prohibited.
FicuPdcm rowOf(std::string_view text, int32_t limit)
{
    FicuPdcm row;
    for (int port = 0; port < FICU_MAX_PORT; ++port)
        prohibit(row, port, port >= limit);
    prohibit(row, cupPort, false);
    prohibit(row, cupPort + 1, true);
    for (int port = 0; port < limit && static_cast<size_t>(port / 8 * 2) < text.size(); ++port) {
        unsigned byte = 0;
        for (const char& digit : text.substr(port / 8 * 2, 2))
            byte = byte << 4 | parseHex({&digit, 1}, HexPrefix::Optional).value_or(0);
        if (byte & 0x80 >> port % 8)
            prohibit(row, port, true);
    }
    return row;
}

} // namespace

int32_t cupPortCount()
{
    return std::clamp(get_max_phy_port(), 0, FICU_MAX_PORT);
}

std::string mox_cupEncodePdcm(const FicuPdcm& row, int32_t ports)
{
    std::string text;
    for (const uint8_t byte : std::span(row.bits).first((ports + 7) / 8))
        text += format("%02x", byte);
    return text;
}

int32_t mox_cupParsePortList(int64_t count, FicuConfiguration& configuration, const PortTables& tables)
{
    const int32_t limit = cupPortCount();
    if (!tables.blocks || !tables.rows || !tables.names || count > limit)
        return FICU_BAD_PARAMETER;
    const auto& blocks = tables.blocks->value.numbers;
    const auto rows = textsOf(*tables.rows), names = textsOf(*tables.names);
    if (blocks.count < count || std::ssize(rows) < count || std::ssize(names) < count)
        return FICU_BAD_PARAMETER;
    for (int32_t i = 0; i < count; ++i) {
        auto& port = configuration.ports[i];
        if (!tables.rows->value.strings.items[i] || !tables.names->value.strings.items[i])
            return FICU_BAD_PARAMETER;
        if (std::ssize(rows[i]) < count / 4 || !std::ranges::all_of(rows[i], isHexDigit) ||
            !fillField(port.name, names[i]))
            return FICU_BAD_PARAMETER;
        port.blocked = static_cast<const uint8_t*>(blocks.items)[i];
        port.pdcm = rowOf(rows[i], limit);
    }
    return 0;
}

int32_t cupFileNames(std::vector<std::string>& names)
{
    char** list = nullptr;
    int count = 0;
    const int status = ficu_faf_getlist(&list, &count);
    const Allocated<char*> owner(list);
    for (int i = 0; list && i < count; ++i) {
        if (const Allocated<char> name{list[i]})
            names.emplace_back(name.get());
    }
    return status;
}

} // namespace mox

int32_t setPortNameList(const MOX_Property* property, int32_t* failedPort)
{
    constexpr int32_t noProperty = 0xff1402;
    if (!property)
        return noProperty;
    const auto& names = property->value.strings;
    for (int32_t port = 0; port < names.count; ++port) {
        const char* name = names.items[port];
        const int code = name && *name ? ficu_portSetNameByArea(port, name) : 0;
        if (code >= 0)
            continue;
        if (failedPort)
            *failedPort = port;
        return code == FICU_PORT_BUSY ? FICU_BUSY : code;
    }
    return 0;
}
