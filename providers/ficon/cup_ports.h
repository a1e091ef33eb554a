// Converts the CUP's tables of ports between properties and configurations.
#pragma once

#include "providers/ficon/ficon.h"

namespace mox {

// The number of entries in each table.
int32_t cupPortCount();

// Writes the prohibited ports as a bit mask, two hexadecimal digits for every eight ports.
std::string mox_cupEncodePdcm(const FicuPdcm&, int32_t ports);

// The tables in a request; NULL where it has none.
struct PortTables {
    const MOX_Property* blocks = nullptr;
    const MOX_Property* rows = nullptr;
    const MOX_Property* names = nullptr;
};

// Copies the first `count` entries of the tables to a configuration. Returns 0, or FICU_BAD_PARAMETER when a table is
// missing or too short, or has an invalid entry.
int32_t mox_cupParsePortList(int64_t count, FicuConfiguration&, const PortTables&);

// Copies a text to a field that is all zeros. Returns false when it is longer than the field or `longest`.
template <size_t size>
bool fillField(char (&field)[size], std::string_view text, size_t longest = size)
{
    if (text.size() <= longest)
        text.copy(field, size);
    return text.size() <= longest;
}

// Lists the names of the address files. Returns the library's code.
int32_t cupFileNames(std::vector<std::string>& names);

} // namespace mox
