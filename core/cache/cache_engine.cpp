#include "core/cache/cache_engine.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <deque>
#include <exception>
#include <filesystem>
#include <memory>
#include <mutex>
#include <new>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <unistd.h>

#include "core/objects/class_table.h"
#include "platform/allocated.h"
#include "platform/guards.h"
#include "platform/result.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "tarix/scn.h"
#include "tarix/switch.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t maxEntries = 256;
constexpr int folderMode = 0770;

// One version of a provider's data.
struct Generation {
    std::string file;
    time_t created = 0;
    double updateSeconds = 0;
};

struct Entry {
    MOX_CacheProvider provider;
    MOX_CacheCallbacks callbacks;
    bool isDirty = true;
    int32_t lastCacheHit = 0;             // cycles since the data were last read
    std::deque<Generation> generations{}; // oldest first
    time_t lastAccessTime = 0;
    int32_t numAccess = 0;
    int32_t numCreation = 0;
};

struct Table {
    int32_t base_freq = 30;
    int32_t startDelay = 0;
    std::string directory; // empty until the engine is set up
    std::string filePrefix;
    int32_t (*globalCheck)(int32_t*) = nullptr;
    bool hasFolder = false;
    int32_t cycles = 0;
    std::vector<std::unique_ptr<Entry>> entries;
};

} // namespace

struct cache_ctrl_dt {
    // Guards the table. Recursive, because callbacks run with it held and store their data then.
    std::recursive_mutex mutex;
    Table table;
    uint64_t filesMade = 0;

    std::mutex life; // held while the thread is started or stopped
    std::thread thread;
    std::condition_variable_any wakeUp;
    bool stopping = false;
};

// Never destroyed: the thread may outlive static objects.
cache_ctrl_dt* const cache_g = new cache_ctrl_dt;
void (*local_moxdInitiateMOXDEMCacheUpdate)(int32_t) = nullptr;

namespace {

using Clock = std::chrono::steady_clock;
using Lock = std::unique_lock<std::recursive_mutex>;

// Finds an entry of the current logical switch, or returns the table's end.
auto find(Table& table, std::string_view component, std::string_view object)
{
    const int logicalSwitch = getMySwitch();
    return std::find_if(table.entries.begin(), table.entries.end(), [&](const auto& entry) {
        const auto& provider = entry->provider;
        return provider.partitionId == logicalSwitch &&
               mox::sameText(mox::textOfField(provider.componentName),
                             component.substr(0, sizeof provider.componentName)) &&
               mox::sameText(mox::textOfField(provider.objectName), object.substr(0, sizeof provider.objectName));
    });
}

void dropOldest(Entry& entry)
{
    mox::removeFile(entry.generations.front().file);
    entry.generations.pop_front();
}

void dropAll(Entry& entry)
{
    while (!entry.generations.empty())
        dropOldest(entry);
}

void dropAll(Table& table)
{
    for (const auto& entry : table.entries)
        dropAll(*entry);
}

// An existing folder may be a link or another account's, but not below /tmp, where anybody could have made it.
bool makeFolder(Table& table)
{
    const auto& folder = table.directory;
    const auto exists = [&] {
        std::error_code ignored;
        return !folder.starts_with("/tmp/") && std::filesystem::is_directory(mox::path(folder), ignored);
    };
    if (!table.hasFolder)
        table.hasFolder = !folder.empty() && (mox::makeFolder(folder, folderMode) || exists());
    return table.hasFolder;
}

// Stores a new generation of the data. If it cannot be written, the older ones stay, and so does the dirty mark.
void store(cache_ctrl_dt& engine, Entry& entry, std::string_view data)
{
    const bool wasDirty = std::exchange(entry.isDirty, true);
    Generation generation{mox::format("%s/%s%d.%llu", engine.table.directory.c_str(), engine.table.filePrefix.c_str(),
                                      getpid(), static_cast<unsigned long long>(++engine.filesMade))};
    if (!mox::writeFile(generation.file, data))
        return;
    generation.created = time(nullptr);
    entry.generations.push_back(std::move(generation));
    entry.isDirty = wasDirty;
    ++entry.numCreation;
    if (entry.generations.size() > static_cast<size_t>(std::max(entry.provider.generationCount, 1)))
        dropOldest(entry);
}

bool wantsFlush(int32_t (*globalCheck)(int32_t*))
{
    int32_t flush = 0;
    return globalCheck && globalCheck(&flush) == 0 && flush;
}

// Selects the entry's logical switch; false when that no longer exists.
bool enterSwitch(const Entry& entry)
{
    return mox::selectSwitch(entry.provider.partitionId);
}

void checkChange(Entry& entry)
{
    if (!entry.callbacks.checkChange || !enterSwitch(entry))
        return;
    int32_t changed = 0;
    entry.callbacks.checkChange(&entry.provider, &changed);
    if (changed)
        entry.isDirty = true;
}

void refresh(Entry& entry)
{
    const auto& provider = entry.provider;
    if (provider.nMaxCacheIdle != -1 && entry.lastCacheHit >= provider.nMaxCacheIdle) {
        dropAll(entry);
        return;
    }
    if (!entry.isDirty || !entry.callbacks.update || !enterSwitch(entry))
        return;
    const auto start = Clock::now();
    entry.isDirty = false;
    if (entry.callbacks.update(&entry.provider) < 0)
        entry.isDirty = true;
    else if (!entry.generations.empty())
        entry.generations.back().updateSeconds = std::chrono::duration<double>(Clock::now() - start).count();
}

void refreshAll(Table& table)
{
    for (const auto& entry : table.entries)
        checkChange(*entry);
    for (const auto& entry : table.entries)
        if (table.cycles % std::max(entry->provider.updateFreq, 1) == 0)
            refresh(*entry);
}

// Returns false when the engine is to stop.
bool sleepUntil(cache_ctrl_dt& engine, Lock& lock, Clock::time_point time)
{
    return !engine.wakeUp.wait_until(lock, time, [&] { return engine.stopping; });
}

void runThread(cache_ctrl_dt& engine)
{
    Lock lock(engine.mutex);
    const auto& table = engine.table;
    if (table.startDelay > 0 && !sleepUntil(engine, lock, Clock::now() + table.startDelay * 1s))
        return;
    while (sleepUntil(engine, lock,
                      std::chrono::floor<std::chrono::seconds>(Clock::now()) + std::max(table.base_freq, 1) * 1s)) {
        lock.unlock();
        mox::runCacheCycle(engine);
        lock.lock();
    }
}

} // namespace

void mox::runCacheCycle(cache_ctrl_dt& engine)
try {
    Lock lock(engine.mutex);
    auto& table = engine.table;
    ++table.cycles;
    for (const auto& entry : table.entries)
        ++entry->lastCacheHit;
    const auto globalCheck = table.globalCheck;

    lock.unlock();
    const bool flush = wantsFlush(globalCheck);
    lock.lock();
    flush ? dropAll(table) : refreshAll(table);
    lock.unlock();

    if (local_moxdInitiateMOXDEMCacheUpdate)
        local_moxdInitiateMOXDEMCacheUpdate(getMySwitch());
} catch (const std::bad_alloc&) {
    // The next cycle tries again.
}

int32_t initCacheEngine(const MOX_CacheSettings* settings)
try {
    if (!settings || !settings->directory || !*settings->directory || !settings->filePrefix)
        return -1;
    std::string directory = settings->directory;
    std::string filePrefix = settings->filePrefix;
    const Lock lock(cache_g->mutex);
    auto& table = cache_g->table;
    table.directory = std::move(directory);
    table.filePrefix = std::move(filePrefix);
    table.base_freq = settings->base_freq;
    table.startDelay = settings->startDelay;
    table.globalCheck = settings->globalCheck;
    table.hasFolder = false;
    return makeFolder(table) ? 0 : -1;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t initCache(void)
try {
    const Lock lock(cache_g->mutex);
    makeFolder(cache_g->table);
    return -1;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t registerCacheProvider(const MOX_CacheProvider* provider, const MOX_CacheCallbacks* callbacks)
try {
    const Lock lock(cache_g->mutex);
    auto& table = cache_g->table;
    if (!provider || !callbacks || !makeFolder(table) || table.entries.size() >= maxEntries)
        return -1;
    std::unique_ptr<Entry> entry(new Entry{*provider, *callbacks});
    entry->provider.partitionId = getMySwitch();
    table.entries.push_back(std::move(entry));
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t UnregisterCacheProvider(const MOX_CacheProvider* provider)
try {
    const Lock lock(cache_g->mutex);
    auto& table = cache_g->table;
    const auto found = find(table, mox::textOfField(provider->componentName), mox::textOfField(provider->objectName));
    if (found != table.entries.end()) {
        dropAll(**found);
        table.entries.erase(found);
    }
    return 0;
} catch (const std::bad_alloc&) {
    return 0;
}

int32_t startCacheEngine(void)
try {
    const std::lock_guard life(cache_g->life);
    if (!cache_g->thread.joinable())
        cache_g->thread = std::thread(runThread, std::ref(*cache_g));
    return 0;
} catch (const std::exception&) {
    return -1;
}

int32_t stopCacheEngine(void)
try {
    const std::lock_guard life(cache_g->life);
    Lock lock(cache_g->mutex);
    cache_g->stopping = true;
    cache_g->wakeUp.notify_all();
    lock.unlock();
    if (cache_g->thread.joinable())
        cache_g->thread.join();
    lock.lock();
    cache_g->stopping = false;
    dropAll(cache_g->table);
    cache_g->table = {};
    return 0;
} catch (const std::bad_alloc&) {
    return 0;
}

int32_t cacheProcessScn(const StateChange* change)
{
    const Lock lock(cache_g->mutex);
    const int logicalSwitch = getMySwitch();
    for (const auto& entry : cache_g->table.entries) {
        const auto& provider = entry->provider;
        if (provider.scnClass == change->changeClass && provider.partitionId == logicalSwitch &&
            provider.scnTypeMask & change->type)
            entry->isDirty = true;
    }
    return 0;
}

int32_t getCache(const char* component, const char* object, void** data, uint32_t* size, uint32_t* modified)
try {
    const Lock lock(cache_g->mutex);
    const auto found = find(cache_g->table, component, object);
    if (found == cache_g->table.entries.end())
        return -1;
    auto& entry = **found;
    entry.lastCacheHit = 0;
    if (entry.generations.empty())
        return -1;
    const auto& newest = entry.generations.back();
    const auto content = mox::readFile(newest.file);
    void* copy = content ? malloc(content->size() + 1) : nullptr;
    if (!copy)
        return -1;
    memcpy(copy, content->c_str(), content->size() + 1);
    *data = copy;
    *size = static_cast<uint32_t>(content->size());
    *modified = static_cast<uint32_t>(newest.created);
    entry.lastAccessTime = time(nullptr);
    ++entry.numAccess;
    return 0;
} catch (const std::bad_alloc&) {
    return -1;
}

int32_t setCache(const char* component, const char* object, const void* data, uint32_t length)
try {
    const Lock lock(cache_g->mutex);
    const auto found = find(cache_g->table, component, object);
    if (found != cache_g->table.entries.end() && (data || !length))
        store(*cache_g, **found, {static_cast<const char*>(data), length});
    return 0;
} catch (const std::bad_alloc&) {
    return 0;
}

static void print(const Entry& entry)
{
    const auto& provider = entry.provider;
    printf("Component Name :%.*s\n", static_cast<int>(sizeof provider.componentName), provider.componentName);
    printf("Object Name :%.*s\n", static_cast<int>(sizeof provider.objectName), provider.objectName);
    printf("nMaxCacheIdle :%d\n", provider.nMaxCacheIdle);
    printf("generationCount :%d\n", provider.generationCount);
    printf("isDirty :%d\n", entry.isDirty);
    printf("lastCacheHit before :%d cycles\n", entry.lastCacheHit);
    printf("# of Access :%d\n", entry.numAccess);
    printf("# of Creation :%d\n", entry.numCreation);
    printf("last cache accessed time :%ld\n", entry.lastAccessTime);
    printf("-----> Cache Data <-------\n");
    for (const auto& generation : entry.generations) {
        printf("temp file name :%s\n", generation.file.c_str());
        printf("cache creation time :%ld\n", generation.created);
        printf("time taken to generate :%f\n", generation.updateSeconds);
    }
    printf("-----> Cache Data End <-------\n");
}

void dumpCacheTable(void)
{
    const Lock lock(cache_g->mutex);
    const auto& table = cache_g->table;
    printf("******** CACHE TABLE *********\n");
    printf("Num entries :%zu\n", table.entries.size());
    printf("Update base_freq :%d\n", table.base_freq);
    printf("CacheDirectory :%s\n", table.directory.c_str());
    printf("CacheFilePrefix :%s\n", table.filePrefix.c_str());
    printf("Cache Update run for :%d times\n", table.cycles);
    printf("--------------------------------\n");
    for (size_t i = 0; i < table.entries.size(); ++i) {
        printf("Entry # :%zu\n", i);
        print(*table.entries[i]);
    }
    printf("******** CACHE TABLE END *********\n");
}

int mox_intCompare(const void* a, const void* b)
{
    int32_t first = 0;
    int32_t second = 0;
    memcpy(&first, a, sizeof first);
    memcpy(&second, b, sizeof second);
    return (first > second) - (first < second);
}
