#include "core/cache/partition.h"

#include <cerrno>
#include <new>
#include <utility>

#include "platform/log.h"
#include "platform/system/files.h"
#include "tarix/records.h"
#include "tarix/switch.h"

namespace mox {

MOX_PartitionSlot* const libraryPartitionVariables = new MOX_PartitionSlot[logicalSwitchLimit];

MOX_PartitionSlot& currentPartition()
{
    return libraryPartitionVariables[getMySwitch()];
}

uint64_t MOX_PartitionSlot::cachedBytes() const
{
    uint64_t total = 0;
    for (const auto& file : cacheFiles)
        total += file.size;
    return total;
}

void mox_cacheListAdd(MOX_PartitionSlot& slot, const std::string& path, uint32_t size)
{
    slot.cacheFiles.push_back({path, size});
}

void mox_cacheListDelete(MOX_PartitionSlot& slot, const std::string& path)
{
    const bool wasListed = std::erase_if(slot.cacheFiles, [&](const CacheFile& known) { return known.path == path; });
    if (!removeFile(path) && wasListed)
        MOX_LOG(Trace, "sw%d: mox_cacheListDelete: Failed to remove %s (rc %d, errno %d)", getMySwitch(), path.c_str(),
                -1, errno);
}

int32_t mox_cleanupCache()
{
    auto& slot = currentPartition();
    const std::lock_guard lock(slot.cacheMutex);
    for (const auto& file : std::exchange(slot.cacheFiles, {})) {
        if (!removeFile(file.path))
            MOX_LOG(Trace, "sw%d: mox_cleanupCache: Failed to remove %s (rc %d, errno %d)", getMySwitch(),
                    file.path.c_str(), -1, errno);
    }
    return 0;
}

} // namespace mox

int32_t mox_initCache(void)
try {
    auto& slot = mox::currentPartition();
    const std::lock_guard lock(slot.cacheMutex);
    slot.cacheFiles.clear();
    slot.cacheReady = mox::makeFolder(mox::cacheFolder, 0770);
    if (slot.cacheReady)
        return 0;
    MOX_LOG(Trace, "sw%d: mox_initCache: Directory failed with rc %d, errno %d", getMySwitch(), -1, errno);
    return -1;
} catch (const std::bad_alloc&) {
    return -1;
}
