// What the library keeps for each logical switch: the system-module handle, and which files of the
// response cache this process has written.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include <mox/operation.h>

struct SystemModule;

namespace mox {

constexpr char cacheFolder[] = "/tmp/mox_cache/";

struct CacheFile {
    std::string path;
    uint32_t size;
};

struct MOX_PartitionSlot {
    SystemModule* sysmodHandle = nullptr; // open from MOX_Initialize to MOX_Cleanup
    std::vector<CacheFile> cacheFiles;
    bool cacheReady = false; // set by mox_initCache
    std::mutex cacheMutex;   // guards cacheFiles and cacheReady

    uint64_t cachedBytes() const;
};

// Indexed by the number of the logical switch. Never destroyed, since threads may outlive static objects.
extern MOX_PartitionSlot* const libraryPartitionVariables;

// The slot of the calling thread's logical switch.
MOX_PartitionSlot& currentPartition();

// Call these with the slot's mutex held. Deleting also removes the file, even if another process has written it.
void mox_cacheListAdd(MOX_PartitionSlot&, const std::string& path, uint32_t size);
void mox_cacheListDelete(MOX_PartitionSlot&, const std::string& path);

// Removes the cache files that this process has written for the current logical switch. Always 0.
int32_t mox_cleanupCache();

} // namespace mox
