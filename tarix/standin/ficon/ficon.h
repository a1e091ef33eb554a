// The FICON state of a switch: its control unit port (CUP), and what mainframes have registered.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/ficu_cup.h"

namespace tarix {

struct LogicalPath {
    enum State : uint8_t { OPERATIONAL = 1, RESET = 2 };
    enum Reporting : uint8_t { NONE = 0, CURRENT = 1, PRIMARY = 2 };

    uint32_t portAddress;
    uint32_t channelImage;
    State state = OPERATIONAL;
    Reporting reporting = NONE;
};

struct LinkIncident {
    uint32_t portAddress; // the address of a device
    uint8_t code;
    uint32_t count;
    uint32_t time;
};

// Part of a logical switch.
struct Ficon {
    bool managed = false; // managed by a mainframe
    uint32_t modes = FICU_POSC | FICU_ASM;
    uint32_t codePage = 37;
    std::map<int, bool> alerts = {{FICU_ALERT_FRU, true}, {FICU_ALERT_HSC, true}, {FICU_ALERT_INVALID_ATTACH, false}};
    FicuAllegiance allegiance{}; // the control device is busy while the state is not 0
    std::map<int, FicuPdcm> prohibited;
    std::map<std::string, FicuConfiguration> files;
    std::vector<std::string> openedFiles; // indexed by handle
    std::vector<LogicalPath> paths;
    std::map<uint32_t, uint8_t> nodeFlags;  // of devices that have identified themselves; indexed by port address
    std::map<uint32_t, uint32_t> listeners; // the flags of listeners, indexed by port address
    std::vector<LinkIncident> incidents;
};

// The device at an address of the current switch, also when the address is from before a change of the domain id. NULL
// when it is not logged in here.
const struct Device* deviceAt(uint32_t address);

} // namespace tarix
