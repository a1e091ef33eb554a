// The manager of logical switches, which assigns the ports of the chassis to them.
#pragma once

#include <cstdint>

#include "tarix/ls.h"
#include "tarix/records.h"

extern "C" {

enum : int32_t {
    LS_DEFAULT_SWITCH = 0,
    LS_MANAGED_LIMIT = 16, // logical switches of a chassis
    LS_NO_SUCH_SWITCH = -2,
    LS_FICON_ALREADY = -62,
};

// Why a change was refused.
struct MOX_LsStatus {
    uint8_t reserved0[8];
    int32_t slot;       // 0 or less: none
    int32_t port;       // index; negative: none
    const char* reason; // not to be freed
    int32_t detailFlag;
    char detail[2048];
};

[[nodiscard]] int ls_mgr_vf_id_created(int fabricId);
void ls_mgr_get_bs_info(MOX_LsInfo* base); // its lsId is LS_NO_SUCH_SWITCH when there is none

// Explains a code. Afterwards the buffer, which has to be zeroed before, begins with the text or with its address.
void ls_mgr_qev_error_msg(int code, char text[256]);

// Changes return 0 or a code. Disable a switch before you change its fabric id or its role as base switch.
[[nodiscard]] int ls_mgr_validate_create_switch(int fabricId, int base, int ficon, MOX_LsStatus*);
[[nodiscard]] int ls_mgr_create_switch(int fabricId, int base, int ficon, MOX_LsStatus*, int logicalIsls);
[[nodiscard]] int ls_mgr_delete_switch(int fabricId, MOX_LsStatus*);

// Moves all its ports to the default switch.
[[nodiscard]] int ls_mgr_restore_to_default(int logicalSwitch, MOX_LsStatus*, int, int);

[[nodiscard]] int ls_mgr_new_fid_validate(int logicalSwitch, int fabricId, MOX_LsStatus*);
[[nodiscard]] int ls_mgr_new_fid(int logicalSwitch, int fabricId, MOX_LsStatus*);
[[nodiscard]] int ls_mgr_new_base_switch_validate(int logicalSwitch, MOX_LsStatus*);

// The present base switch loses this role.
[[nodiscard]] int ls_mgr_new_base_switch(int logicalSwitch, MOX_LsStatus*);

[[nodiscard]] int ls_mgr_new_ficon_switch_validate(int logicalSwitch, MOX_LsStatus*);
[[nodiscard]] int ls_mgr_new_ficon_switch(int logicalSwitch, MOX_LsStatus*);

// ---- Member ports

enum LsPortKind : uint32_t { LS_FC_PORTS = 0, LS_GE_PORTS = 1 };

struct MOX_LsPortSet {
    enum Bit : uint8_t { MEMBER = 0x80, NOT_PHYSICAL = 0x07 };

    uint32_t kind;
    uint8_t port[fcPortLimit]; // by index
};

struct MOX_LsMembership {
    uint32_t recordCount;
    MOX_LsPortSet records[2]; // by kind
};

[[nodiscard]] int ls_get_swport(int logicalSwitch, MOX_LsMembership*); // negative on failure
[[nodiscard]] int get_max_phy_port_range(void);                        // one above the highest index of a physical port

// Conversions between port indexes and slots with ports. Negative when there is no such port.
[[nodiscard]] int ls_mgr_num_ports(int slot);
[[nodiscard]] int ls_mgr_get_generic_fc_port(int slot, int portInSlot);
[[nodiscard]] int ls_mgr_get_generic_ge_port(int slot, int portInSlot);
[[nodiscard]] int get_slot_from_fc_port(int port, const MOX_LsMembership all[LS_MANAGED_LIMIT]);
[[nodiscard]] int get_slot_port_from_fc_port_slot(int slot, int port);
[[nodiscard]] int ls_mgr_get_lsid_for_prot_port(int ownerKey, int port, int isGe);

// Adds ports to the set; 0 ok.
[[nodiscard]] int ls_mgr_fill_bit_map(MOX_LsPortSet*, int slot, int firstPort, int lastPort, int, int isGe);

// Moves the ports of a set into a logical switch.
[[nodiscard]] int ls_mgr_validate_config_change(const MOX_LsPortSet*, int logicalSwitch, MOX_LsStatus*);
[[nodiscard]] int ls_mgr_validate_ge_config_change(const MOX_LsPortSet*, int logicalSwitch, MOX_LsStatus*);
[[nodiscard]] int ls_mgr_fc_config_change(const MOX_LsPortSet*, int logicalSwitch, MOX_LsStatus*, int);
[[nodiscard]] int ls_mgr_ge_config_change(const MOX_LsPortSet*, int logicalSwitch, MOX_LsStatus*);

} // extern "C"
