// The SNMP agent: its configuration record, and the MIBs and traps that it offers.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

// The offsets of the fields in the configuration record.
namespace agtcfg {

struct Text {
    size_t offset;
    size_t width; // with its NUL
};

struct Number { // 32 bits, big-endian, often not aligned
    size_t offset;
};

constexpr Text description{4, 256};
constexpr Text location{260, 256};
constexpr Text contact{516, 256};
constexpr Text objectId{772, 256};
constexpr Number trapsEnabled{1028};
constexpr Number v1Enabled{10354};
constexpr Text trapFilter{10410, 56};
constexpr Number passwordEncryption{10483};
constexpr Number auditInterval{10487}; // minutes
constexpr Number accountDeleted{10495};

constexpr int communityCount = 6;
constexpr int accessCount = 6;
constexpr int mostUsers = 12;
constexpr int readWriteEntries = 3; // the first entries of each table have write access by default

constexpr char noHost[] = "0.0.0.0";
constexpr int32_t usualTrapPort = 162;
enum Group : int32_t { READ_WRITE = 1, READ_ONLY = 2 };
enum Protocol : int32_t { AUTH_MD5 = 1, NO_AUTH = 3, NO_PRIV = 2 };

constexpr Group usualGroup(int entry)
{
    return entry < readWriteEntries ? READ_WRITE : READ_ONLY;
}

struct Recipient {
    Text host;
    Number port;
    Number severity;
};

struct Community {
    Recipient recipient;
    Text name; // empty: none
    Number group;
};
constexpr Community community(size_t entry)
{
    const size_t at = 432 * entry;
    return {{{1084 + at, 256}, {1340 + at}, {1460 + at}}, {1388 + at, 64}, {1464 + at}};
}

struct Access {
    Text host;
    Number mayWrite;
};
constexpr Access access(size_t entry)
{
    return {{3632 + 50 * entry, 46}, {3678 + 50 * entry}};
}

struct User {
    Number usmIndex; // from 1
    Number group;
    Text name; // empty: none
    Text authPassword;
    Text privPassword;
    Number authProtocol;
    Number privProtocol;
    Number passwordState;
};
constexpr User user(size_t entry)
{
    const size_t at = 187 * entry;
    return {{3932 + at},     {3936 + at}, {3940 + at, 33}, {3973 + at, 65},
            {4038 + at, 65}, {4103 + at}, {4107 + at},     {4111 + at}};
}

struct Target {
    Number usmIndex;
    Recipient recipient;
    Number informs;
};
constexpr Target target(size_t entry)
{
    const size_t at = 276 * entry;
    return {{8424 + at}, {{8428 + at, 256}, {8688 + at}, {8684 + at}}, {8692 + at}};
}

// The parts of the configuration that agtcfgDefault resets.
enum Section : uint32_t { V1 = 1, V3 = 2, ACCESS_CONTROL = 4, SYSTEM = 8, MIB_CAPABILITY = 16, AUDIT_INTERVAL = 32 };

} // namespace agtcfg

extern "C" {

// The configuration record. Read it, change its fields, then write it back.
struct AgtCfgRecord {
    std::string_view get(agtcfg::Text field) const
    {
        return {bytes + field.offset, strnlen(bytes + field.offset, field.width)};
    }
    int32_t get(agtcfg::Number field) const
    {
        uint32_t value = 0;
        for (size_t i = 0; i < 4; ++i)
            value = value << 8 | static_cast<uint8_t>(bytes[field.offset + i]);
        return static_cast<int32_t>(value);
    }
    // False when the text had to be cut.
    bool set(agtcfg::Text field, std::string_view text)
    {
        const size_t length = text.copy(bytes + field.offset, field.width - 1);
        std::fill_n(bytes + field.offset + length, field.width - length, '\0');
        return length == text.size();
    }
    void set(agtcfg::Number field, int64_t value)
    {
        for (size_t i = 4; i-- > 0; value >>= 8)
            bytes[field.offset + i] = static_cast<char>(value);
    }

    char bytes[10504];
};

// Unless said otherwise, 0 is success.
[[nodiscard]] int agtcfgXMGet(AgtCfgRecord*);
[[nodiscard]] int agtcfgXMSet(const AgtCfgRecord*);

// Above 0: written, with a warning.
[[nodiscard]] int agtcfgXMCheckSet(const AgtCfgRecord*, int checks, char warning[256]);

[[nodiscard]] int agtcfgDefault(uint32_t sections);

// Set both variables before you use the tables: to 12 and 6 when snmp_ehcm_supported is not 0, else to 7 and 7.
[[nodiscard]] int snmp_ehcm_supported(void);
extern int MAX_USM_ENTRIES;
extern int MAX_TRAPTARGET_ENTRIES;

[[nodiscard]] int findSpace(const char* text);               // not 0: it begins or ends with a blank
[[nodiscard]] int snmp_ipaddress_validate(const char* text); // -1: no address
// Check the name of an entry. 0: valid; -1: another entry has it; any other result: not a valid name.
[[nodiscard]] int checkDuplicateCommunity(const AgtCfgRecord*, int entry, int* other);
[[nodiscard]] int checkDuplicateUser(const AgtCfgRecord*, int entry, int* other);
void checkInforms_snmpv3(const AgtCfgRecord*, int* someTargetHasInforms);

[[nodiscard]] int snmpNotifyTypeGet(int* informs);
[[nodiscard]] int snmpNotifyTypeSet(int informs);
[[nodiscard]] int snmpSecLevelGet(int* getLevel, int* setLevel);
[[nodiscard]] int snmpSecLevelSet(int getLevel, int setLevel);
[[nodiscard]] int snmpV3UserPaswdtypeSet(int encrypted);

// The SNMP engine id of a manager to which the agent sends informs.
struct SnmpEngineIdEntry {
    uint8_t id[32] = {};
    int32_t length = 9;
};
[[nodiscard]] int snmpManagerEngineIdsGet(SnmpEngineIdEntry[agtcfg::mostUsers]);
[[nodiscard]] int snmpManagerEngineIdsSet(const SnmpEngineIdEntry[agtcfg::mostUsers]);
[[nodiscard]] int validateEngineID(const char* text);
[[nodiscard]] int convertStringtoEngineID(const char* text, SnmpEngineIdEntry*);
void convertEngineIDtoString(const SnmpEngineIdEntry*, char* text, int size);

// A MIB and its traps. The platform has two tables of such rows: the definitions (getMibCapStructure), which alone have
// the names, and the configuration (getKeyInfo), which alone has the severities. Change the configuration in place,
// then call setMibCapbyMask with its row.
struct MibCapRow {
    static constexpr uint32_t enabled = 1; // the other bits of the mask are those of the traps

    struct Trap {
        const char* name; // NULL: none
        uint32_t bit;     // as the name, only in the definitions
        uint8_t reserved8[4];
        int32_t severity; // negative: none
        uint8_t reserved16[4];
    };

    uint8_t reserved0[50];
    char name[106];
    uint32_t mask;
    uint8_t reserved160[12];
    int32_t inAccessGateway; // only in the definitions
    Trap traps[33];
};
void getMibCapInitCount(int* rows);
const MibCapRow* getMibCapStructure(void);
MibCapRow* getKeyInfo(void);
[[nodiscard]] int setMibCapbyMask(const MibCapRow*);
const char* getMibName(const char* name);                         // "NO-MIB" when it knows none
[[nodiscard]] int setSevLevel(const char* mibAndTrap, int level); // -1 on failure

} // extern "C"
