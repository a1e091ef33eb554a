// Upload and download of the configuration as a file, and the reset to factory settings.
#pragma once

#include <cstdint>

extern "C" {

// The scope of a transfer. A positive number is the fabric id of one logical switch.
enum ConfigScope : int32_t { SCOPE_SWITCH = -4, SCOPE_VIRTUAL_FABRICS = -3, SCOPE_CHASSIS = -2, SCOPE_ALL = -1 };
// Transfers the map of ports to addresses instead of the configuration.
enum PortToArea : int32_t { NO_PORT_MAP = 0, PORT_MAP_OF_FABRIC = -5, PORT_MAP_OF_ALL = -6 };
constexpr int32_t noSourceFabric = -1;

[[nodiscard]] int ls_mgr_vf_id_max(void); // the highest fabric id
[[nodiscard]] int getSwitchNo(void);      // the current logical switch

// Error texts of the transfer that the calling thread runs.
constexpr int errorInfoSize = 128;
[[nodiscard]] int allocErrInfo(void); // above 0: there is room for them
[[nodiscard]] int clrErrInfo(void);   // 0: none is left
[[nodiscard]] int getErrCnt(void);
void getErrInfo(char text[errorInfoSize], int index);
void freeErrInfo(void);

// ---- Download

// Negative when the file does not fit the mode of the switch. The two codes mean that the file comes from an Access
// Gateway.
enum GatewayFile : int32_t { GATEWAY_FILE_ON_SWITCH = -2, GATEWAY_FILE_ON_CHASSIS = -3 };
[[nodiscard]] int cfg_validate_ag_status(const char* file);

// 0 on success. These two codes explain themselves; for other failures see getErrInfo.
enum DownloadRefusal : int32_t { DOWNLOAD_NEEDS_DISABLED_SWITCH = -1000, DOWNLOAD_FAILED_WITH_TEXT = -2000 };
[[nodiscard]] int configdownload(const char* file, char error[4096], int portToArea, int validateOnly, int scope,
                                 int sourceFabric);

// ---- Upload: negative on failure

[[nodiscard]] int config_updown_log_init(void); // 0 on success
[[nodiscard]] int configupload_switch(const char* file, char text[256], int logicalSwitch, int withZoning);
[[nodiscard]] int configupload_all(const char* file, char text[256], int chassisOnly, int withZoning);
[[nodiscard]] int configupload_port_to_area_map(const char* file, int ofOneSwitch, int logicalSwitch);
[[nodiscard]] int ham_cfg_upload(const char* file); // the logical switches and their ports, without the header
[[nodiscard]] int cfg_prepend_header(const char* file);

enum UploadOutcome : int32_t { UPLOAD_SUCCEEDED = 1, UPLOAD_FAILED = 3 };
enum UploadKind : int32_t {
    UPLOAD_SWITCH = 1,
    UPLOAD_ALL = 2,
    UPLOAD_CHASSIS = 4,
    UPLOAD_VIRTUAL_FABRICS = 8,
    UPLOAD_PORT_MAP = 16,
};
void raslog_post(int switchNumber, int outcome, int kind, int logicalSwitch);

// ---- Factory reset

enum FactoryResetFlag : int32_t { RESET_KEEP_IP = 1, RESET_CLEAR_ALL = 2, RESET_SECURITY_DEFAULTS = 8 };
enum FactoryResetAnswer : int32_t {
    RESET_NO_SECURE_CIPHERS = -10,
    RESET_ALREADY_RUNNING = -6,
    RESET_LOCK_NOT_WRITTEN = -5,
    RESET_LOCK_NOT_OPENED = -4,
    RESET_NOT_IN_SYNC = -3,
    RESET_NOT_INITIALISED = -2,
    RESET_SWITCH_ENABLED = -1,
    RESET_NEEDS_REBOOT = 0,
    RESET_NEEDS_HTTPS_RESTART = 1,
};
[[nodiscard]] int factory_reset(int flags);
[[nodiscard]] int slotBasedSwitch(void); // 0: it has no slots; -2: not known

} // extern "C"
