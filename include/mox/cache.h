// A small cache of providers' data, kept fresh in the background: for the process that hosts the
// library and wants answers at hand that take long to produce.
//
// The host sets the engine up (initCacheEngine), registers the providers, each in the logical switch
// that its data belong to, starts the engine, and passes every state-change notification on. Any
// thread reads the newest data with getCache. Data that nobody reads for a while are dropped.
#pragma once

#include <cstdint>

struct StateChange; // a notification of the switch OS

#pragma GCC visibility push(default)
extern "C" {

struct MOX_CacheProvider {
    char componentName[16]; // both names together identify the data, in any case
    char objectName[41];
    int32_t scnClass;        // notifications of this class
    uint32_t scnTypeMask;    // and of one of these types mean that the data have changed
    int32_t providerWord;    // the provider's own
    int32_t nMaxCacheIdle;   // cycles without a reader after which the data are dropped; -1: never
    int32_t generationCount; // how many versions of the data are kept
    int32_t updateFreq;      // refreshed in every so many-th cycle at most
    int32_t partitionId;     // the logical switch; set when the provider is registered
};

// Both run on the engine's thread, in the provider's logical switch. Of the engine's functions they
// may call setCache and getCache.
struct MOX_CacheCallbacks {
    void* reserved;
    int32_t (*update)(MOX_CacheProvider*);                    // stores new data with setCache; negative: failed
    int32_t (*checkChange)(MOX_CacheProvider*, int32_t* changed); // sets the flag when the data have changed
};

struct MOX_CacheSettings {
    int32_t base_freq;  // seconds from one cycle to the next
    int32_t startDelay; // seconds before the first one; 0 or -1: none
    const char* directory;
    const char* filePrefix; // of the names of the data files
    int32_t (*globalCheck)(int32_t* flush); // may be NULL; 0 with the flag set drops all data
};

// 0, or -1 on failure.
int32_t initCacheEngine(const MOX_CacheSettings*);
int32_t registerCacheProvider(const MOX_CacheProvider*, const MOX_CacheCallbacks*); // there is room for 256
int32_t startCacheEngine(void);

// These always return 0. Stopping waits for a callback that is running, and forgets all providers and
// settings; the engine can then be set up anew.
int32_t UnregisterCacheProvider(const MOX_CacheProvider*); // by its two names, in the current logical switch
int32_t stopCacheEngine(void);
int32_t cacheProcessScn(const StateChange*);

// Data by the provider's names, in the current logical switch. 0 with a new buffer from malloc and the
// time at which the data were stored, or -1 when there are none.
int32_t getCache(const char* component, const char* object, void** data, uint32_t* size, uint32_t* modified);
int32_t setCache(const char* component, const char* object, const void* data, uint32_t length); // always 0

// Makes the data directory ready, as registering does too. Always -1.
int32_t initCache(void);

// The engine's state on standard output.
void dumpCacheTable(void);

// The engine itself, for debuggers.
struct cache_ctrl_dt;
extern cache_ctrl_dt* const cache_g;

// Set by the daemon in its own process: the engine calls it at the end of every cycle, so that the
// daemon's environmental-monitor data are refreshed.
extern void (*local_moxdInitiateMOXDEMCacheUpdate)(int32_t logicalSwitch);

// For qsort: orders records by the int32_t that they begin with.
int mox_intCompare(const void*, const void*);

} // extern "C"
#pragma GCC visibility pop
