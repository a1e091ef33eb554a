// The processor, memory and flash usage of the control processor, and the traffic of its network interfaces.
#pragma once

#include <cstdint>

extern "C" {

// Kinds of hwMsGetHwHealthData (port_health.h) that answer with a ResourceHealth.
enum ResourceKind : int32_t { HEALTH_OF_FLASH = 39, HEALTH_OF_CPU = 40, HEALTH_OF_MEMORY = 41 };

struct ResourceHealth {
    char reserved[32];
    union {            // percent
        int32_t whole; // of the flash
        float exact;
    };
};

// 0 on success, negative on failure. Usages are percentages, sizes kB, intervals seconds.
[[nodiscard]] int get_mem_details(uint32_t* usage, uint32_t* total, uint32_t* retries, uint32_t* pollInterval,
                                  uint32_t* freeKernel);
[[nodiscard]] int get_cpu_details(float* usage, uint32_t* retries, uint32_t* pollInterval);
[[nodiscard]] int get_total_mem_n_free_kernel_memory(uint32_t* total, uint32_t* freeKernel);
[[nodiscard]] int update_aliveperiod(int hours); // stores "sysrm.keepalive.period"

struct ipAdmInterfaceStats {
    struct Traffic {
        uint32_t packets, errors, dropped, overruns;
    };
    char name[16];
    uint32_t flags; // IFF_UP and so on
    uint32_t mtu;
    uint32_t metric;
    Traffic received;
    Traffic sent;
};

struct ipAdmInterfaceMapEntry {
    uint32_t type;
    char name[16];
};
constexpr int ipAdmInterfaceLimit = 18;

// 0 on success.
[[nodiscard]] int ipAdmGetInterfaceStats(ipAdmInterfaceStats*); // for the interface whose name the record holds
[[nodiscard]] int ipAdmGetManagementStats(ipAdmInterfaceStats*);
[[nodiscard]] int ipAdmGetInterfaceMapTab(ipAdmInterfaceMapEntry table[ipAdmInterfaceLimit], int* count);

} // extern "C"
