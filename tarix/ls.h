// Logical switches and virtual fabrics.
#pragma once

#include <cstdint>

struct SystemModule;

extern "C" {

[[nodiscard]] int VF_SUPPORTED(void);
[[nodiscard]] int VF_ENABLED(void);

// Reads an attribute of a logical switch. "FID", "LF", "BSW", "FICON_SW" and "ADDRM" are numbers and come as the
// result. "SWNAME" and "SWNAME2" are texts of up to 32 bytes with their NUL. Negative on failure.
[[nodiscard]] int ls_get_attribute(int logicalSwitch, const char* name, char* text);
void scf_get_swname(int logicalSwitch, char* name); // the configured name, of up to 32 characters with its NUL
void fixpercent(const char* stored, char* name);    // undoes the percent escapes of a stored name
[[nodiscard]] int ls_get_sys_attribute(const char* name, char* text); // "ETHSW_ENABLED", "DFSW_NO_LF"

[[nodiscard]] int ls_mgr_set_sysmod_handle(SystemModule*); // 0 or -4: accepted
[[nodiscard]] int ls_mgr_get_bs(void);                     // the base switch; negative: none
[[nodiscard]] int ls_mgr_get_ls_id(int fabricId);          // -2: no such fabric id

[[nodiscard]] int ls_set_attribute(int logicalSwitch, const char* name, const char* text); // "LF": "1" or "0"

struct MOX_LsInfo {
    int32_t lsId;
    int32_t fabricId;
};
[[nodiscard]] int ls_mgr_get_all_ls_info(MOX_LsInfo* out, int room); // the number of records stored

} // extern "C"
