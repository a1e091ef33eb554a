// A cache for data that take long to collect. A background thread, the engine, keeps them fresh.
//
// The host calls initCacheEngine, registers a provider for each kind of data (in the logical switch that they belong
// to), calls startCacheEngine, and passes every state-change notification to cacheProcessScn. Any thread can then read
// the newest data with getCache. Data that nobody has read for some time are dropped.
#pragma once

#include <cstdint>

struct StateChange; // a notification of the switch OS

#pragma GCC visibility push(default)
extern "C" {

struct MOX_CacheProvider {
    char componentName[16]; // the two names identify the data; upper and lower case count as equal
    char objectName[41];
    int32_t scnClass;        // a notification of this class, and of a type in this mask,
    uint32_t scnTypeMask;    // tells that the data have changed
    int32_t providerWord;    // for the provider's own use
    int32_t nMaxCacheIdle;   // cycles without a reader after which the data are dropped; -1: never
    int32_t generationCount; // how many versions of the data are kept
    int32_t updateFreq;      // the smallest number of cycles between two refreshes
    int32_t partitionId;     // the logical switch; set when the provider is registered
};

// The engine calls these on its own thread, in the provider's logical switch. From here, only setCache and getCache may
// be called.
struct MOX_CacheCallbacks {
    void* reserved;
    int32_t (*update)(MOX_CacheProvider*);                        // stores new data with setCache; negative: failed
    int32_t (*checkChange)(MOX_CacheProvider*, int32_t* changed); // sets the flag when the data have changed
};

struct MOX_CacheSettings {
    int32_t base_freq;  // seconds from one cycle to the next
    int32_t startDelay; // seconds before the first one; 0 or -1: none
    const char* directory;
    const char* filePrefix;                 // of the names of the data files
    int32_t (*globalCheck)(int32_t* flush); // asked in every cycle; returns 0 and sets the flag to drop all data
};

// These return 0, or -1 on failure.
int32_t initCacheEngine(const MOX_CacheSettings*);
int32_t registerCacheProvider(const MOX_CacheProvider*, const MOX_CacheCallbacks*); // there is room for 256
int32_t startCacheEngine(void);

// These always return 0. stopCacheEngine waits for a running callback and removes all providers and settings; after it
// the host may begin again with initCacheEngine.
int32_t UnregisterCacheProvider(const MOX_CacheProvider*); // finds it by its names, in the current logical switch
int32_t stopCacheEngine(void);
int32_t cacheProcessScn(const StateChange*);

// The data of a provider in the current logical switch. 0 with a copy for the caller to free and the time at which they
// were stored, or -1 when there are none.
int32_t getCache(const char* component, const char* object, void** data, uint32_t* size, uint32_t* modified);
int32_t setCache(const char* component, const char* object, const void* data, uint32_t length); // always 0

// Creates the data directory, as registerCacheProvider also does. Always returns -1.
int32_t initCache(void);

// Prints the state of the engine on standard output.
void dumpCacheTable(void);

// The state of the engine, for use in a debugger.
struct cache_ctrl_dt;
extern cache_ctrl_dt* const cache_g;

// A hook that the engine calls at the end of every cycle. The daemon sets it, to refresh its hardware inventory.
extern void (*local_moxdInitiateMOXDEMCacheUpdate)(int32_t logicalSwitch);

// Compares two records by the int32_t at their start, for qsort.
int mox_intCompare(const void*, const void*);

} // extern "C"
#pragma GCC visibility pop
