// Buffers that the long-running operations of a logical switch work with. They are there from
// MOX_Initialize to MOX_Cleanup of that switch, zeroed.
#pragma once

#include <array>

namespace mox {

struct WorkAreas {
    std::array<char, 3690> supportSave;
    std::array<char, 4096> transfer;     // configuration upload and download
    std::array<char, 256> transferPassword;
};

// Of the current logical switch; NULL outside that time.
WorkAreas* workAreas();

void openWorkAreas();
void closeWorkAreas();

} // namespace mox
