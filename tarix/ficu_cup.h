// The FICON control unit port (CUP) of the current logical switch. Functions return 0 or a code that
// ficu_error_tostring_r explains.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>

extern "C" {

enum FicuCode : int {
    FICU_FMS_OFF = -1,
    FICU_BAD_PARAMETER = -2,
    FICU_NO_MEMORY = -7,
    FICU_BUSY = -8, // a mainframe holds the control device
    FICU_NO_ALLEGIANCE = -19,
    FICU_NO_DATA = -23,
    FICU_FMS_STAYS_ON = -61,
    FICU_BAD_REPORTING_STATE = -62,
    FICU_PORT_BUSY = -70,
};
void ficu_error_tostring_r(int code, char* text, uint32_t size);

// The client on whose behalf a function is called.
enum FicuClient : int { FICU_REST_CLIENT = 1, FICU_XML_CLIENT = 3 };

enum FicuApplication : int { FICU_SERVER_APPLICATION = 1, FICU_OTHER_APPLICATION = 2 };
// Stands for an application or an open file.
struct FicuHandle {
    int32_t number;
    uint8_t reserved4[60];
};
[[nodiscard]] int ficu_appinit(FicuHandle*, FicuApplication);

// Details of a failure. ficu_create_generic_api_response makes a record of the given size, whose text fills what is
// left after the header. The caller frees it.
struct FicuResponse {
    uint32_t header[5];
    uint32_t length;
    char text[132];
};
FicuResponse* ficu_create_generic_api_response(size_t size);

constexpr int FICU_SET_FMS_MODE = 11;
[[nodiscard]] int ficu_fmsmode_process(int request, int mode, FicuClient, FicuResponse*);

enum FicuModeBit : uint32_t {
    FICU_POSC = 0x80000000, // programmed offline state control
    FICU_UAM = 0x40000000,  // user alert mode
    FICU_ASM = 0x20000000,  // active=saved mode: changes are saved at once
    FICU_DCAM = 0x08000000, // director clock alert mode
};
[[nodiscard]] int ficu_modereg_get(uint32_t* modes);
[[nodiscard]] int ficu_modereg_set(int32_t handle, const uint32_t* modes, int, FicuClient, FicuResponse*);
[[nodiscard]] int ficu_MIHPTO_get(uint32_t* seconds);

[[nodiscard]] int ficu_codepage_get(uint32_t*);
[[nodiscard]] int ficu_codepage_set(uint32_t);
[[nodiscard]] int ficu_codepage_getlist(uint32_t** list, int* count); // from malloc

// Unsolicited alerts.
enum FicuAlertType : int32_t { FICU_ALERT_FRU = 2, FICU_ALERT_HSC = 3, FICU_ALERT_INVALID_ATTACH = 4 };
struct FicuAlerts {
    struct {
        int32_t type, enabled, reserved;
    } entries[4];
    int32_t reserved;
};
struct FicuAlertRequest {
    enum Mode : int32_t { DISABLE = 1, ENABLE = 2 };
    int32_t type;
    Mode mode;
    int32_t client = FICU_REST_CLIENT;
};
[[nodiscard]] int ficu_get_ualert_mode_ipc_call(FicuClient, FicuAlerts*);
[[nodiscard]] int ficu_set_ualert_mode_ipc_call(uint32_t* length, const FicuAlertRequest*);

// The holder of the control device, and the start of the allegiance in milliseconds of the processor's time base.
struct FicuAllegiance {
    uint32_t state;
    uint32_t startTime;
    uint8_t reserved8[56];
};
[[nodiscard]] int ficu_allegiance_get(FicuAllegiance*);
[[nodiscard]] int ficu_allegiance_reset(void);

// The ticks of the time base in a millisecond: a number of 32 bits, or one of 64 bits if the first word is 0.
extern const uint32_t tb_ticks_p_msec[2];

inline uint32_t timeBaseInMilliseconds()
{
#ifdef __powerpc__
    const uint64_t ticks = __builtin_ppc_get_timebase();
#else // the simulated switch counts nanoseconds
    const uint64_t ticks = std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
#endif
    return static_cast<uint32_t>(ticks / tb_ticks_p_msec[tb_ticks_p_msec[0] == 0]);
}

// ---- Ports

constexpr int FICU_MAX_PORT = 256;

// One row of the prohibit dynamic connectivity mask (PDCM): a bit for each port with which a port must not communicate.
// Port 0 is the highest bit of byte 0.
struct FicuPdcm {
    uint8_t bits[FICU_MAX_PORT / 8];
};
[[nodiscard]] int ficu_pdcm_get(int first, FicuPdcm* rows, int count);
[[nodiscard]] int ficu_pblocked_get(int first, uint8_t* blocked, int count);

struct FicuPortNames {
    uint32_t header[2];
    struct {
        uint32_t reserved;
        int32_t port;
        char name[28];
    } entries[FICU_MAX_PORT];
};
[[nodiscard]] int ficu_portGetAllNames(FicuPortNames*); // failure codes may be positive
[[nodiscard]] int ficu_portSetNameByArea(int area, const char* name);
[[nodiscard]] int ficu_GetSwitchName(int logicalSwitch, char name[32]);

// Names of 24 characters fill their fields, without a NUL.
struct FicuConfiguration {
    struct Port {
        uint8_t blocked;
        alignas(4) FicuPdcm pdcm;
        char name[24];
        uint32_t reserved;
    };
    uint8_t type;
    uint32_t codePage;
    uint32_t portCount;
    char fileName[9];
    char description[25];
    char switchName[24];
    Port ports[FICU_MAX_PORT];
};
[[nodiscard]] int ficu_active_config_update(const FicuConfiguration*, FicuResponse*); // sets all ports

// Files with saved port configurations. The caller frees lists and records.
[[nodiscard]] int ficu_faf_getlist(char*** names, int* count);
[[nodiscard]] int ficu_faf_open(const char* name, FicuHandle*);
[[nodiscard]] int ficu_faf_read(FicuHandle*, FicuConfiguration**);
[[nodiscard]] int ficu_faf_write(FicuHandle*, const FicuConfiguration*, FicuResponse*);
[[nodiscard]] int ficu_faf_activate(const char* name, FicuResponse*);
[[nodiscard]] int ficu_faf_create(const char* name);
[[nodiscard]] int ficu_faf_delete(const char* name);

// ---- Logical paths, in big-endian records

// Stores the table of paths, for the caller to free. The number of entries stands at byte 8; entries of 24 bytes begin
// at byte 60. Each holds the port address and the channel image, and at byte 16 the operational and the reporting
// state.
[[nodiscard]] int ficu_lp_info_get_ipc_call(FicuClient, uint32_t* length, void** table);
// A request consists of its length, the client, 0, the port address and the channel image.
constexpr uint32_t FICU_REPORTING_REQUEST_SIZE = 84;
[[nodiscard]] int ficu_lp_reporting_path_set_ipc_call(uint32_t* length, const void* request);
void ficu_get_oper_state_desc(uint8_t state, char* text, int size);
void ficu_get_rpt_path_state_desc(uint8_t state, char* text, int size);

} // extern "C"
