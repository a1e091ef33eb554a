// The tracker of connections through the management port, which keeps them in a list in shared memory.
#pragma once

#include <cstdint>

extern "C" {

constexpr int trackerIscService = 340;
constexpr int trackedConnectionSize = 92;

// An entry is a big-endian record that holds the index of the next one, and a connection.
constexpr int abllEntrySize = 212;
constexpr int abllNextOffset = 4;
constexpr int abllDataOffset = 9;

[[nodiscard]] int abll_shm_read_attach(int32_t listKey, int32_t lockKey); // negative on failure, as the next
// Copies the list, for the caller to free. The entry that points to `end` holds no connection.
void abll_get_list(void** entries, int32_t* first, int32_t* end);

} // extern "C"
