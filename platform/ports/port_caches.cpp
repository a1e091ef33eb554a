// Caches port settings that two services of the platform only return for all ports at once. The first reader fetches
// them, and they are kept until they are released.
#include <cstdlib>
#include <mutex>
#include <span>

#include <mox/fcr.h>
#include <mox/records.h>

#include "tarix/esm.h"
#include "tarix/isw.h"

constexpr int32_t notLoaded = -1;

ExPort* mox_ex_cfg_groups = nullptr;
int32_t mox_ex_entries = notLoaded;
int32_t mox_fcr_err = 0;

namespace {

EsmPortConfig* mox_esm_list = nullptr;
int32_t mox_esm_portcfg_count = notLoaded;
int32_t esmStatus = 0;

template <typename Record>
struct Cache {
    int (*const fetch)(Record** out, int* count);
    Record*& records;
    int32_t& count;
    int32_t& status; // of the last fetch
    std::mutex mutex{};

    void load()
    {
        release();
        status = fetch(&records, &count);
    }

    void loadOnce()
    {
        if (count == notLoaded)
            load();
    }

    void release()
    {
        free(records);
        records = nullptr;
        count = notLoaded;
    }

    std::span<const Record> all() const { return {records, records && count > 0 ? size_t(count) : 0}; }
};

int fetchGePorts(EsmPortConfig** out, int* count)
{
    constexpr int application = 6;
    constexpr int allPorts = -1;
    constexpr int geKind = 2;
    return esm_portcfg_get(application, allPorts, geKind, out, count);
}

Cache<ExPort> exPorts{isw_get_ex_ports, mox_ex_cfg_groups, mox_ex_entries, mox_fcr_err};
Cache<EsmPortConfig> gePorts{fetchGePorts, mox_esm_list, mox_esm_portcfg_count, esmStatus};

template <typename Record>
int32_t reload(Cache<Record>& cache)
{
    const std::lock_guard lock(cache.mutex);
    cache.load();
    return cache.status;
}

template <typename Record>
void release(Cache<Record>& cache)
{
    const std::lock_guard lock(cache.mutex);
    cache.release();
}

} // namespace

int32_t mox_init_cache_isw_port_details(void)
{
    return reload(exPorts);
}

int32_t mox_get_isw_port_details(int32_t port, ExPortConfig* out)
{
    if (!out)
        return -1;
    const std::lock_guard lock(exPorts.mutex);
    exPorts.loadOnce();
    if (exPorts.status != 0)
        return exPorts.status;
    *out = {};
    for (const auto& record : exPorts.all())
        if (record.port == port)
            *out = record.config; // if a port is listed twice, its last record counts
    return 0;
}

void mox_uninit_isw_port_details(void)
{
    release(exPorts);
}

int32_t mox_init_esm_portcfg(void)
{
    return reload(gePorts);
}

int32_t mox_get_esm_portcfg(int32_t port, EsmPortConfig* out)
{
    const std::lock_guard lock(gePorts.mutex);
    gePorts.loadOnce();
    if (!out || !gePorts.records)
        return -1;
    *out = {};
    for (const auto& record : gePorts.all()) {
        if (record.port == port) {
            *out = record;
            break;
        }
    }
    return 0;
}

void mox_uninit_esm_portcfg(void)
{
    release(gePorts);
}
