// The SNMP agent.
#pragma once

#include <array>
#include <vector>

#include "tarix/snmp.h"

namespace tarix {

// Part of the model.
struct SnmpAgent {
    AgtCfgRecord record{};
    bool twelveUsers = false;
    int informs = 0;
    int getLevel = 0;
    int setLevel = 0;
    int encryptsPasswords = 0;
    std::array<SnmpEngineIdEntry, agtcfg::mostUsers> engineIds{};

    std::vector<MibCapRow> mibs;    // the definitions, with the committed masks
    std::vector<MibCapRow> choices; // the configuration, which callers change in place
};

} // namespace tarix
