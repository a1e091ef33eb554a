// Settings of the FC router service. Every call returns 0 or a negative code. The caller frees what it
// allocates.
#pragma once

#include "tarix/isw.h"

extern "C" {

// The limit of LSAN zones. -11: already set; -53: not one of the possible limits; -54: there are more zones.
[[nodiscard]] int isw_get_lsan_count(uint32_t* count);
[[nodiscard]] int isw_set_lsan_count(uint32_t count);

[[nodiscard]] int isw_set_fabric_tag(uint16_t backboneFabricId);            // ISW_BUSY while the router is enabled
[[nodiscard]] int isw_set_fabric_tag_with_check(uint16_t backboneFabricId); // also checks the state of the switch

[[nodiscard]] int isw_get_shortestifl_mode(uint32_t* on);
[[nodiscard]] int isw_set_shortestifl_mode(uint32_t on);
[[nodiscard]] int isw_get_migration_mode(uint32_t* on);
[[nodiscard]] int isw_set_migration_mode(uint32_t on); // -1: on, but not for traffic from the backbone to the edge
[[nodiscard]] int isw_get_persistxd_state(uint16_t* on);
[[nodiscard]] int isw_set_persistxd_state(uint16_t on);

enum LsanTagAction : int32_t { LSAN_TAG_REMOVE = 0, LSAN_TAG_ADD = 1 };
[[nodiscard]] int isw_set_lsan_tag(const char* tag, int action, int kind);

// ---- Names of fabrics

struct IswAlias {
    int32_t fabricId;
    char name[32]; // at most 30 characters
};

// Stores NULL when there are none.
[[nodiscard]] int iswu_cli_get_alias_name_for_all_fabrics(IswList<IswAlias>** out);

struct IswAliasRequest {
    uint8_t reserved0[4];
    IswAlias alias; // an empty name removes it
};
// -77: there is no alias; ISW_BAD_ARGUMENT: another fabric has that name.
[[nodiscard]] int isw_set_alias_name(const IswAliasRequest*);

// ---- Proxy slots: the last 16 bits of the address that an imported device gets

struct IswProxySlot {
    uint16_t fabricId;
    uint8_t wwn[8];
    int32_t slot;
};
[[nodiscard]] int isw_get_proxy_pid(IswList<IswProxySlot>** out);

// Also changes the slot of a device.
[[nodiscard]] int isw_create_proxy_pid(uint16_t fabricId, const uint8_t wwn[8], uint32_t slot);

[[nodiscard]] int isw_remove_proxy_pid(uint16_t fabricId, const uint8_t wwn[8]);

// ---- Translate domains. Such a domain appears in one fabric and represents another fabric.

struct IswTranslateDomain {
    enum Flag : uint8_t { REMOTE_OWNER = 0x1, REMOTE_FABRIC = 0x4 };

    uint16_t fabricId;       // the fabric in which it appears: the "imported" fabric
    uint16_t otherFabricId;  // the fabric that it represents: the "exported" fabric
    uint8_t preferredDomain; // 0: none
    uint8_t domain;
    int32_t ownerDomain; // the front domain through which it is reached; no valid domain id while unused
    uint8_t wwn[8];
    uint8_t flags;
};
// Fabric 0 stands for all fabrics.
[[nodiscard]] int isw_get_xlate_attributes(uint16_t fabricId, uint16_t otherFabricId,
                                           IswList<IswTranslateDomain>** out);
// ISW_BUSY: it exists, and `change` is 0.
[[nodiscard]] int isw_create_xlate_attributes(uint16_t fabricId, uint16_t otherFabricId, uint8_t domain, int change);
[[nodiscard]] int isw_remove_xlate_attributes(uint16_t fabricId, uint16_t otherFabricId);

// A translate domain that is no longer needed but still present in its fabric.
struct IswStaleDomain {
    enum Flag : int32_t { REMOTE_OWNER = 0x1, DUAL_BACKBONE = 0x2 };

    int32_t domain;
    int32_t ownerDomain;
    int32_t flags;
};
// Those of one fabric. The next fabric's follow behind the last domain, and behind one if there is none.
struct IswStaleDomains {
    int32_t count;
    int32_t fabricId;
    IswStaleDomain domains[1]; // as many as there are
};
enum IswStaleCode : int32_t {
    ISW_NO_EDGE_FABRICS = -2,
    ISW_NO_STALE_DOMAINS = -6,
    ISW_OTHER_OWNER = -8,
    ISW_NOT_CONNECTED = -17,
    ISW_NOT_IN_FABRIC = -19,
    ISW_DOMAIN_IN_USE = -26,
};

// Fabric 0 stands for all fabrics.
[[nodiscard]] int isw_get_stalexds(uint16_t fabricId, IswList<IswStaleDomains>** out);

struct IswStaleOwner {
    uint8_t reserved0[8];
    int32_t domain; // valid when the result is ISW_OTHER_OWNER
};
[[nodiscard]] int isw_del_stalexd(uint16_t fabricId, uint16_t domain, IswStaleOwner** out);

} // extern "C"
