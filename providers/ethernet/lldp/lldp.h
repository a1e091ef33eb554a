// LLDP settings: the TLVs, and the records that read and change the global settings and the profiles.
#pragma once

#include <functional>

#include "providers/ethernet/cee/requests.h"
#include "tarix/lldp.h"

namespace mox {

bool hasCeePorts();

// ---- TLVs; a set of them is a mask of these bits

enum Tlv : uint32_t {
    TLV_CHASSIS_ID = 0x1,
    TLV_PORT_ID = 0x2,
    TLV_TIME_TO_LIVE = 0x4,
    TLV_PORT_DESCRIPTION = 0x8,
    TLV_SYSTEM_NAME = 0x10,
    TLV_SYSTEM_DESCRIPTION = 0x20,
    TLV_CAPABILITIES = 0x40,
    TLV_MANAGEMENT_ADDRESS = 0x80,
    TLV_DOT1 = 0x100,
    TLV_DOT3 = 0x200,
    TLV_DCBX = 0x400,
    TLV_FCOE_APPLICATION = 0x800,
    TLV_FCOE_LINK_STATUS = 0x1000,
    TLV_ISCSI_APPLICATION = 0x8000,
};
constexpr uint32_t mandatoryTlvs = 0x7;
constexpr uint32_t optionalTlvs = 0x9ff8;
constexpr uint32_t fcoeTlvs = TLV_FCOE_APPLICATION | TLV_FCOE_LINK_STATUS; // these need DCBX

MapEntry entryOf(Tlv);
std::optional<Tlv> tlvNamed(std::string_view);

// ---- Reading

struct LldpGlobalRecord {
    enum Flag : uint8_t { DISABLED = 0x1, MODE_2 = 0x2, MODE_8 = 0x8, NO_PROTOCOL = 0x20 };

    uint8_t flags;
    uint32_t tlvs;
    uint32_t multiplier;
    uint32_t txInterval;
    std::string systemName;
    std::string description;
    std::string systemDescription;
};
std::optional<LldpGlobalRecord> queryGlobal(const EthernetMessage&);

// ---- Changing

constexpr size_t longestShortDescription = 50;
constexpr size_t longestSystemDescription = 255;

enum class LldpFault : int32_t {
    ProfileNameLength = -106,
    SystemNameLength = -107,
    DescriptionLength = -108,
    Multiplier = -109,
    TxInterval = -110,
    UnknownTlv = -111,
    NoTlv = -112,
    Backend = -113,
    NeedsDcbx = -115,
    NotPermitted = -117,
    Characters = -118,
    MandatoryTlv = -120,
    InvalidElements = -121,
    AlreadyEnabled = -122,
    NotEnabled = -123,
};

// A request that changes the global settings or a profile. Each function adds one change.
class LldpChange {
public:
    LldpChange() = default;                   // changes the global settings
    explicit LldpChange(std::string profile); // changes this profile

    // Only for profiles.
    LldpChange& create();
    LldpChange& remove();

    // For both. In a profile, an interval or a multiplier of 0 restores the default.
    LldpChange& txInterval(uint32_t);
    LldpChange& multiplier(uint32_t);
    LldpChange& enableTlvs(uint32_t tlvs);
    LldpChange& disableTlvs(uint32_t tlvs);

    // Only for the global settings.
    LldpChange& enable(bool);
    LldpChange& mode(uint32_t);
    LldpChange& description(std::string_view);
    LldpChange& systemName(std::string_view);
    LldpChange& systemDescription(std::string_view);

    LldpChange blank() const { return profile ? LldpChange(*profile) : LldpChange(); }
    uint32_t changes() const { return mask; }
    bool send() const;

private:
    LldpChange& listTlvs(uint32_t tlvs);

    std::optional<std::string> profile;
    uint32_t mask = 0;
    RecordWriter record = EthernetMessages::lldpGlobal.record();
};

// A Create, Set or Delete. Over REST, Create enables the listed TLVs, Delete disables them, and Set enables only them.
struct LldpSet : PropertySet {
    using PropertySet::PropertySet;

    void refuseIf(bool condition, LldpFault) const;

    uint32_t multiplier() const; // the property's value; refuses one that is out of range
    uint32_t txInterval() const;

    // Adds the property's TLVs to the change, and returns them. `alreadyIsSo` tells whether a TLV already has the
    // requested state.
    uint32_t takeTlvs(const std::function<bool(const char* tlv)>& alreadyIsSo, LldpFault ifMandatory);

    // Whether the listed TLVs need DCBX but do not include it.
    bool lacksDcbx(uint32_t tlvs) const { return opcode != MOX_OP_DELETE && tlvs & fcoeTlvs && !(tlvs & TLV_DCBX); }

    void send(const LldpChange& one) const { refuseIf(!one.send(), LldpFault::Backend); }
    void sendChange() const;

    LldpChange change;
    bool takesValues = opcode == MOX_OP_SET;
    uint32_t listedTlvs = 0; // set when the request has a list of TLVs
    uint32_t hiddenTlvs = 0; // those that stay hidden from a Get. A Set that does not list them leaves them as they are
};

// ---- Profiles

void requireProfiles(const ObjectRequest&);
std::string profileKey(const ObjectRequest&); // the profile's name from the key that this kind of request uses
mox_obj_err_t lldpError(const std::string& text);

enum ProfileType : int32_t { GLOBAL_PROFILE = 1, NAMED_PROFILE = 2 };
int64_t profileType(const ObjectRequest&);

// ---- The management interfaces of the control processors

struct CpInterface {
    bool isOnThisCp() const;
    void requireItsCp(const ObjectRequest&) const; // refuses the request while the control processor is down

    std::string cp;
    std::string name;
};

constexpr const char* cpMissing = "CP name is missing from the input";
constexpr const char* interfaceMissing = "Physical management interface is missing from the input";

// These refuse names that the chassis does not have.
void validate_cpname(const ObjectRequest&, std::string_view);
void validate_phyintfname(const ObjectRequest&, std::string_view);

bool is_standbycp_up();
std::string thisCpName();

} // namespace mox
