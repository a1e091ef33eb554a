// The distribution of security databases among the switches of a fabric. acl.h has the codes.
#pragma once

#include <cstdint>

extern "C" {

enum DistDatabase : int32_t {
    DIST_SCC = 1,
    DIST_DCC = 2,
    DIST_PASSWORDS = 3,
    DIST_FCS = 5,
    DIST_AUTHENTICATION = 6,
    DIST_IP_FILTERS = 7,
};
constexpr int lastDistributedDatabase = 7;
extern const char* const aclDBTypeToString[lastDistributedDatabase + 1];
extern const char* const aclDBTypeToAccCfgName[lastDistributedDatabase + 1]; // the key of acceptDist, or "none"
[[nodiscard]] int fddGetDBType(const char* name);                            // or ACL_NO_SUCH_DATABASE

[[nodiscard]] int acceptDist(int database); // 1: the switch accepts it, 0: it does not
[[nodiscard]] int fddConfigureDist(const char* const* databases, int count, int accept);
void fddstripoffspaces(const char* text, char* stripped); // `stripped` must be as large as the text

// The fabric-wide consistency policy. "SCC:S;DCC" enforces SCC strictly and DCC tolerantly.
constexpr char fabricWidePolicyKey[] = "fdd.fabwidecfg";
[[nodiscard]] int fddSetFabwide(const char* policy);
[[nodiscard]] int fddFabwideCfgCheck(int database, int32_t* isHeld, int32_t* isStrict);
const char* fddMapFabwide(int code); // NULL for a code without a text

struct DistGateway {
    int32_t kind;
    char name[256];
    uint8_t wwn[8];
    int32_t route[4];
};

enum { DIST_MOST_DOMAINS = 256, DIST_MOST_DATABASES = 10 };
struct DistRequest {
    int32_t domainCount;
    int32_t domains[DIST_MOST_DOMAINS];
    int32_t databaseCount;
    int32_t databases[DIST_MOST_DATABASES];
    int32_t gatewayCount;
    DistGateway* gateways; // from malloc; the owner of the request frees them
};

// These fill a request from lists with ";" between their items. A destination is a domain, a WWN, a name, or "*".
[[nodiscard]] int fddprocessdistpolicies(const char* databases, DistRequest*, uint8_t flags);
[[nodiscard]] int fddprocessdistdomains(const char* destinations, DistRequest*, uint8_t flags);

// All other domains of its fabric.
[[nodiscard]] int fddprocessfiddomains(int logicalSwitch, DistRequest*, uint8_t flags);

[[nodiscard]] int fddIsdomCapable(int domain); // 1, 0, or negative when it cannot be determined
[[nodiscard]] int fdddomACLVersion(int domain);
[[nodiscard]] int fddPolicyACLVersion(const DistRequest*); // the version that the databases of the request need
[[nodiscard]] int aclDistribute(const DistRequest*);

// Distribution to whole chassis, through the fabric of a logical switch. Logical switch -1 and fabric id 0 mean the
// current one.
struct DistChassis {
    enum Capability : uint32_t { DISTRIBUTION = 1, FORWARD_RULES = 2 };

    char name[32];
    uint8_t wwn[8];
    int32_t fabricId;
    int32_t domain;
    uint8_t reserved48[4];
    uint32_t capabilities;
};
[[nodiscard]] int fddprocesschassisAcceptDist(DistRequest*, int logicalSwitch, uint8_t flags);

// From malloc, one for each domain.
[[nodiscard]] int fddGetFabInfo(DistChassis** out, int fabricId, const DistRequest*);

[[nodiscard]] int chassisDistribute(const DistRequest*, int logicalSwitch);

// The message to the daemon "secdlr" holds the fields of a request in order, then the gateways. In place of the pointer
// it has their offset. The reply begins with a status and contains a text.
enum {
    DIST_MESSAGE = 15,
    DIST_REQUEST_SIZE = 1080,
    DIST_GATEWAY_SIZE = 284,
    DIST_REPLY_SIZE = 2572,
    DIST_REPLY_TEXT = 12,
};

} // extern "C"
