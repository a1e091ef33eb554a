#include "providers/ethernet/lldp/lldp.h"

#include "tarix/chassis.h"

namespace mox {

namespace {

constexpr Word<Tlv> tlvNames[] = {
    {"chassis-id", TLV_CHASSIS_ID},
    {"port-id", TLV_PORT_ID},
    {"time-to-live", TLV_TIME_TO_LIVE},
    {"port-desc", TLV_PORT_DESCRIPTION},
    {"sys-name", TLV_SYSTEM_NAME},
    {"sys-desc", TLV_SYSTEM_DESCRIPTION},
    {"sys-cap", TLV_CAPABILITIES},
    {"mgmt-addr", TLV_MANAGEMENT_ADDRESS},
    {"dot1", TLV_DOT1},
    {"dot3", TLV_DOT3},
    {"dcbx", TLV_DCBX},
    {"fcoe-app", TLV_FCOE_APPLICATION},
    {"fcoe-lls", TLV_FCOE_LINK_STATUS},
    {"iscsi-app", TLV_ISCSI_APPLICATION},
};

// The order of the TLVs' flags in a request.
constexpr Tlv flagOrder[] = {
    TLV_ISCSI_APPLICATION,
    TLV_FCOE_APPLICATION,
    TLV_FCOE_LINK_STATUS,
    TLV_DCBX,
    TLV_DOT1,
    TLV_DOT3,
    TLV_MANAGEMENT_ADDRESS,
    TLV_PORT_DESCRIPTION,
    TLV_CAPABILITIES,
    TLV_SYSTEM_DESCRIPTION,
    TLV_SYSTEM_NAME,
};

// Bits of the change mask. They have different meanings in messages about the global settings and about profiles.
namespace Global {
constexpr uint32_t description = 0x1, txInterval = 0x2, mode = 0x4, multiplier = 0x8;
constexpr uint32_t systemName = 0x4000, systemDescription = 0x8000;
constexpr uint32_t disable = 0x10000, enable = 0x200000, enableTlvs = 0x400000, disableTlvs = 0x800000;
} // namespace Global

namespace Profile {
constexpr uint32_t txInterval = 0x4, multiplier = 0x10;
constexpr uint32_t create = 0x40000, remove = 0x80000, enableTlvs = 0x100000, disableTlvs = 0x200000;
} // namespace Profile

constexpr Word<LldpFault> faultTexts[] = {
    {"Profile name length should be between 1-32 characters", LldpFault::ProfileNameLength},
    {"System name length should be between 1-32 characters", LldpFault::SystemNameLength},
    {"System description length should be between 1-255 characters", LldpFault::DescriptionLength},
    {"Multiplier should be in range 2-10", LldpFault::Multiplier},
    {"Tx-interval value should be in range 4-180", LldpFault::TxInterval},
    {"Invalid TLV specified in the input", LldpFault::UnknownTlv},
    {"Invalid Mapped ID received in the request", LldpFault::NoTlv},
    {"Failed while processing the IPC request to backend", LldpFault::Backend},
    {"The 'dcbx' tlv is required to configure 'fcoe-app' or 'fcoe-lls'", LldpFault::NeedsDcbx},
    {"The Requested operation is not Permitted", LldpFault::NotPermitted},
    {"Only alphanumeric characters and underscore(_) is allowed", LldpFault::Characters},
    {"The chassis-id, port-id and time-to-live tlvs are mandatory TLVs and cannot be modified",
     LldpFault::MandatoryTlv},
    {"Invalid elements in the request body", LldpFault::InvalidElements},
    {"One or more TLVs in the request body is already enabled.", LldpFault::AlreadyEnabled},
    {"One or more TLVs in the request body is not enabled", LldpFault::NotEnabled},
};

} // namespace

bool hasCeePorts()
{
    return std::ranges::count(ceeBoardModels, sysconHwBoardModel()) > 0;
}

MapEntry entryOf(Tlv tlv)
{
    return {"tlv", wordOfValue(tlvNames, tlv, "")};
}

std::optional<Tlv> tlvNamed(std::string_view name)
{
    return valueOfWord(tlvNames, name);
}

std::optional<LldpGlobalRecord> queryGlobal(const EthernetMessage& message)
{
    const auto reply = askEthernetService(message, lldpRequest(static_cast<int32_t>(LldpQuery::Global)));
    auto record = reply.reader();
    const LldpGlobalRecord global{
        .flags = record.at(4).u8(),
        .tlvs = record.at(8).u32(),
        .multiplier = record.at(16).u32(),
        .txInterval = record.u32(),
        .systemName = record.at(80).text(52),
        .description = record.text(56),
        .systemDescription = record.text(std::min(record.left(), longestSystemDescription)),
    };
    return reply.status == 0 && record.ok() ? std::optional(global) : std::nullopt;
}

LldpChange::LldpChange(std::string name) : profile(std::move(name))
{
    record.at(24).padded(*profile, longestLldpName);
}

LldpChange& LldpChange::create()
{
    mask |= Profile::create;
    return *this;
}

LldpChange& LldpChange::remove()
{
    mask |= Profile::remove;
    return *this;
}

LldpChange& LldpChange::txInterval(uint32_t seconds)
{
    mask |= profile ? Profile::txInterval : Global::txInterval;
    record.at(profile ? 152 : 88).u32(seconds);
    return *this;
}

LldpChange& LldpChange::multiplier(uint32_t factor)
{
    mask |= profile ? Profile::multiplier : Global::multiplier;
    record.at(profile ? 160 : 96).u32(factor);
    return *this;
}

LldpChange& LldpChange::enableTlvs(uint32_t tlvs)
{
    mask |= profile ? Profile::enableTlvs : Global::enableTlvs;
    return listTlvs(tlvs);
}

LldpChange& LldpChange::disableTlvs(uint32_t tlvs)
{
    mask |= profile ? Profile::disableTlvs : Global::disableTlvs;
    return listTlvs(tlvs);
}

LldpChange& LldpChange::listTlvs(uint32_t tlvs)
{
    record.at(profile ? 164 : 104);
    for (const Tlv tlv : flagOrder)
        record.u16((tlvs & tlv) != 0);
    return *this;
}

LldpChange& LldpChange::enable(bool on)
{
    mask |= on ? Global::enable : Global::disable;
    record.at(256).u32(!on);
    return *this;
}

LldpChange& LldpChange::mode(uint32_t value)
{
    mask |= Global::mode;
    record.at(92).u32(value);
    return *this;
}

LldpChange& LldpChange::description(std::string_view text)
{
    mask |= Global::description;
    record.at(24).padded(text, longestShortDescription);
    return *this;
}

LldpChange& LldpChange::systemName(std::string_view text)
{
    mask |= Global::systemName;
    record.at(126).padded(text, longestLldpName);
    return *this;
}

LldpChange& LldpChange::systemDescription(std::string_view text)
{
    mask |= Global::systemDescription;
    record.at(190).padded(text.substr(0, longestShortDescription), longestShortDescription);
    record.at(260).padded(text, longestSystemDescription);
    return *this;
}

bool LldpChange::send() const
{
    const auto& message = profile ? EthernetMessages::lldpProfile : EthernetMessages::lldpGlobal;
    return askEthernetService(message, RecordWriter(record).at(4).u32(mask).at(16).u32(mask)).status == 0;
}

void LldpSet::refuseIf(bool condition, LldpFault fault) const
{
    if (condition)
        mox_err_vyx_print(*this, MOX_AREA_LLDP, wordOfValue(faultTexts, fault, ""), static_cast<int32_t>(fault));
}

uint32_t LldpSet::multiplier() const
{
    refuseIf(integer() < 2 || integer() > 10, LldpFault::Multiplier);
    return static_cast<uint32_t>(integer());
}

uint32_t LldpSet::txInterval() const
{
    refuseIf(integer() < 4 || integer() > 180, LldpFault::TxInterval);
    return static_cast<uint32_t>(integer());
}

uint32_t LldpSet::takeTlvs(const std::function<bool(const char* tlv)>& alreadyIsSo, LldpFault ifMandatory)
{
    const bool disables = opcode == MOX_OP_DELETE;
    const auto list = [&](uint32_t tlvs) { disables ? change.disableTlvs(tlvs) : change.enableTlvs(tlvs); };
    const auto entries = listedEntries(*property);
    refuseIf(entries.empty(), LldpFault::NoTlv);
    list(0); // the checks below need to know that the request changes TLVs
    uint32_t tlvs = 0;
    for (const auto& entry : entries) {
        const std::string name(textOfEntry(entry));
        refuseIf(!idOfEntry(entry).starts_with("tlv"), LldpFault::NoTlv);
        refuseIf(!takesValues && alreadyIsSo(name.c_str()),
                 disables ? LldpFault::NotEnabled : LldpFault::AlreadyEnabled);
        const auto tlv = tlvNamed(name);
        refuseIf(!tlv, LldpFault::UnknownTlv);
        refuseIf(*tlv & mandatoryTlvs, ifMandatory);
        tlvs |= *tlv;
    }
    list(tlvs);
    return listedTlvs = tlvs;
}

void LldpSet::sendChange() const
{
    send(change);
    if (const uint32_t others = optionalTlvs & ~listedTlvs & ~hiddenTlvs; opcode == MOX_OP_SET && listedTlvs && others)
        send(change.blank().disableTlvs(others));
}

} // namespace mox
