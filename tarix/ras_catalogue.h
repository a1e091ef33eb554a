// The catalogue of all messages that the switch OS can raise, and the settings that administrators can change for each.
#pragma once

#include <array>
#include <cstdint>

extern "C" {

enum RasSeverity : uint32_t { RAS_NO_SEVERITY, RAS_CRITICAL, RAS_ERROR, RAS_WARNING, RAS_INFO };

struct RasMessage {
    enum Flag : uint32_t {
        AUDIT = 0x2,
        CLASS = 0xc,
        ORDINARY = 0x4, // the class of all but audit and FFDC messages
        TO_SYSLOG = 0x10,
        OVERRIDE = 0xf00, // an administrator's severity: rasOverride
    };
    uint32_t id;
    uint32_t flags;
    uint8_t reserved8[4];
    uint32_t severity; // the default one
    char name[32];
};

constexpr uint32_t rasModuleOf(uint32_t id)
{
    return id >> 16 & 0x3ff;
}

constexpr bool rasIsInternal(uint32_t id)
{
    return id & 0x10000000;
}

constexpr uint32_t rasOverride(uint32_t severity)
{
    return severity == RAS_NO_SEVERITY ? 0 : 0x80u << severity;
}

enum RasFilterState : int32_t { RAS_UNFILTERED = 0, RAS_FLOODED = 1, RAS_DISABLED = 4, RAS_ENABLED = 5 };

struct RasFilter {
    int32_t state;
    uint8_t reserved4[8];
    uint32_t id;
};

struct RasLibrary;
struct RasCatalogue {
    int32_t count; // of its messages
};

struct RasMessageKey {
    uint32_t id;
    char catalogue[4];
    uint8_t reserved8[4];
};

struct RasModuleKey {
    uint32_t module;
    char catalogue[8];
};

// These return NULL on failure. The results stay valid until the process ends.
RasLibrary* rlmc_init(void);
const RasCatalogue* rlmc_get_catalog(RasLibrary*, const char* name);
const RasFilter* rlmc_get_msgblock_fil(const RasCatalogue*); // one for each message
const RasMessage* rlmc_get_idx_msg(const RasCatalogue*, int index);
const RasMessage* rlmc_get_msg(const RasMessageKey*);

[[nodiscard]] int rasevt_set_msg_block(uint32_t id, int state);       // negative on failure
[[nodiscard]] int rlmc_set_mod_block(const RasModuleKey*, int state); // negative on failure
[[nodiscard]] int raslog_conf_severity(uint32_t id, const char* catalogue, uint32_t overrideFlag);
[[nodiscard]] int raslogm_set_int_syslog(uint32_t id, const char* catalogue, int on);

// `text` is an id in decimal on entry and the name of the message on return. Not 0 when there is none.
[[nodiscard]] int raslogm_find_msg_id_string(uint32_t id, char text[80]);

// By module number. An unused number has NULL.
struct RasModule {
    const char* id;
    const char* description;
};
extern const std::array<RasModule, 336> modlog_list;

// The trace of the logging services.
extern int raslog_trace_hndl; // -1: not open
void trace_module_store_lvl(int handle, int module, int event, int switchAndLevel, const char* text);

} // extern "C"
