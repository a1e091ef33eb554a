// The CUP's tables of ports, as properties hold them and as its configurations do.
#pragma once

#include "providers/ficon/ficon.h"

namespace mox {

// The entries of each table.
int32_t cupPortCount();

// Two hexadecimal digits for every eight ports.
std::string mox_cupEncodePdcm(const FicuPdcm&, int32_t ports);

// NULL: not in the request.
struct PortTables {
    const MOX_Property* blocks = nullptr;
    const MOX_Property* rows = nullptr;
    const MOX_Property* names = nullptr;
};

// Fills the first ports of a configuration: 0, or FICU_BAD_PARAMETER when the tables do not give them all.
int32_t mox_cupParsePortList(int64_t count, FicuConfiguration&, const PortTables&);

// Into a cleared field; false when the text is longer than the field or than the limit.
template <size_t size>
bool fillField(char (&field)[size], std::string_view text, size_t longest = size)
{
    if (text.size() <= longest)
        text.copy(field, size);
    return text.size() <= longest;
}

// The library's list of address files: its code, and the names.
int32_t cupFileNames(std::vector<std::string>& names);

} // namespace mox
