// A switch between mainframes.
#pragma once

namespace tarix {

// Part of a logical switch.
struct Ficon {
    bool managed = false; // by a mainframe
};

} // namespace tarix
