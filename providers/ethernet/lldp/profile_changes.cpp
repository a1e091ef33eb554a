// Zorvant_LLDPProfile: Create, Set and Delete.
#include "core/kit/list_values.h"
#include "platform/text/values.h"
#include "providers/ethernet/lldp/classes.h"
#include "providers/ethernet/lldp/lldp.h"

namespace mox {

namespace {

constexpr int profileLimit = 512;

struct ProfileSet : LldpSet {
    using LldpSet::LldpSet;

    void takeName()
    {
        name = profileKey(*this);
        refuseIf(name.empty() || name.size() > longestLldpName, LldpFault::ProfileNameLength);
        index = mox_is_lldp_profile_exists(name.c_str());
        change = LldpChange(name);
    }
    bool isGlobal() const { return name.empty(); }
    bool exists() const { return index != -1; }
    [[noreturn]] void refuseProfile(const char* reason) const { refuse(lldpError("LLDP profile " + name + reason)); }

    std::string name;
    int index = -1;

    // Only for plain requests.
    LldpParameters parameters{};
    std::optional<uint32_t> tlvMask;
};
using ProfileRule = PropertyRule<PropertyGet, ProfileSet>;

// ---- REST requests

// Whether the value is -1, which restores the default.
bool wantsDefault(const ProfileSet& set)
{
    set.refuseIf(!set.takesValues, LldpFault::InvalidElements);
    return set.integer() == -1;
}

void setTlvNames(ProfileSet& set)
{
    const auto alreadyIsSo = [&](const char* tlv) {
        return verify_lldp_profile_tlv(set.name.c_str(), set.change.changes(), tlv) == 1;
    };
    const uint32_t tlvs = set.takeTlvs(alreadyIsSo, LldpFault::MandatoryTlv);
    set.refuseIf(set.lacksDcbx(tlvs) && (set.opcode == MOX_OP_SET || !set.exists() || !is_dcbx_tlv_exist(set.index, 1)),
                 LldpFault::NeedsDcbx);
}

constexpr ProfileRule restRules[] = {
    {LLDPPROFILE_MULTIPLIER, nullptr,
     [](ProfileSet& set) { set.change.multiplier(wantsDefault(set) ? 0 : set.multiplier()); }},
    {LLDPPROFILE_TXINTERVAL, nullptr,
     [](ProfileSet& set) { set.change.txInterval(wantsDefault(set) ? 0 : set.txInterval()); }},
    {LLDPPROFILE_LLDPENABLEDTLVS, nullptr, setTlvNames},
};

void configureLLDPProfileForRest(ProfileSet& set)
{
    requireProfiles(set);
    set.takeName();
    if (set.opcode != MOX_OP_CREATE && !set.exists())
        set.refuseProfile(" doesn't exist");
    set.refuseIf(verify_lldp_input_string(set.name.c_str()) != 0, LldpFault::Characters);
    set.takesValues = set.opcode == MOX_OP_SET || !set.exists();
    check(setProperties(set, restRules));

    if (!set.exists()) {
        if (get_number_of_configured_lldp_profiles() >= profileLimit)
            set.refuse(-1, "Error: Maximum number of profiles (512) are already created.");
        set.send(set.change.blank().create());
    } else if (set.opcode == MOX_OP_CREATE && !set.listedTlvs) {
        set.refuseProfile(" already exists");
    } else if (set.opcode == MOX_OP_DELETE && !set.listedTlvs) {
        set.change.remove();
    }
    if (!set.change.changes())
        return;
    try {
        set.sendChange();
    } catch (...) {
        if (!set.exists()) // a repeated Create would find a profile that it may not give values
            bestEffort(set.change.blank().remove().send());
        throw;
    }
}

// ---- Plain requests

template <void (*rule)(ProfileSet&)>
void globalOnly(ProfileSet& set)
{
    if (set.isGlobal())
        rule(set);
}

// Refuses settings for a profile that does not exist, because a profile is created without settings.
void requireExisting(const ProfileSet& set)
{
    if (!set.isGlobal() && !set.exists())
        set.refuseProfile(" doesn't exists");
}

void setState(ProfileSet& set)
{
    if (set.text() != "Enabled" && set.text() != "Disabled")
        set.refuse(lldpError("Invalid LLDP State"));
    set.change.enable(set.text() == "Enabled");
}

void setSystemName(ProfileSet& set)
{
    set.refuseIf(!copyText(set.parameters.systemName, set.text()), LldpFault::SystemNameLength);
    set.change.systemName(set.text());
}

void setSystemDescription(ProfileSet& set)
{
    set.refuseIf(!copyText(set.parameters.systemDescription, set.text()), LldpFault::DescriptionLength);
    copyText(set.parameters.shortSystemDescription, set.text().substr(0, longestShortDescription));
    set.change.systemDescription(set.text());
}

void setDescription(ProfileSet& set)
{
    if (!copyText(set.parameters.description, set.text()))
        set.refuse(lldpError("Description length should be between 1-50 characters"));
    // An empty text removes the description, if there is one.
    const auto global = set.text().empty() ? queryGlobal(EthernetMessages::lldpQuery) : std::nullopt;
    if (!global || !global->description.empty())
        set.change.description(set.text());
}

void setMode(ProfileSet& set)
{
    set.change.mode(static_cast<uint32_t>(set.integer()));
}

void setMultiplier(ProfileSet& set)
{
    requireExisting(set);
    set.change.multiplier(set.parameters.multiplier = static_cast<uint32_t>(set.integer()));
}

void setTxInterval(ProfileSet& set)
{
    requireExisting(set);
    set.change.txInterval(set.parameters.txInterval = static_cast<uint32_t>(set.integer()));
}

void setTlvMask(ProfileSet& set)
{
    requireExisting(set);
    set.tlvMask = static_cast<uint32_t>(set.integer());
}

constexpr ProfileRule plainRules[] = {
    {LLDPPROFILE_LLDPSTATE, nullptr, globalOnly<setState>},
    {LLDPPROFILE_SYSTEMNAME, nullptr, globalOnly<setSystemName>},
    {LLDPPROFILE_SYSTEMDESCRIPTION, nullptr, globalOnly<setSystemDescription>},
    {LLDPPROFILE_DESCRIPTION, nullptr, globalOnly<setDescription>},
    {LLDPPROFILE_MODE, nullptr, globalOnly<setMode>},
    {LLDPPROFILE_MULTIPLIER, nullptr, setMultiplier},
    {LLDPPROFILE_TXINTERVAL, nullptr, setTxInterval},
    {LLDPPROFILE_LLDPENABLETLV, nullptr, setTlvMask},
};

void sendPlain(const ProfileSet& set, const LldpChange& change)
{
    if (!change.send())
        set.refuse(-1,
                   set.isGlobal() ? "Failed to set the lldp Global values" : "Failed to set the lldp profile values");
}

void takePlainKeys(ProfileSet& set)
{
    const int64_t type = profileType(set);
    if (set.opcode == MOX_OP_SET && type != GLOBAL_PROFILE && type != NAMED_PROFILE)
        set.refuse(MOX_INVALID_PARAMETER, "Invalid LLDPPROFILE Type");
    if (type != GLOBAL_PROFILE)
        set.takeName();
    else if (set.opcode != MOX_OP_SET)
        set.refuse(lldpError(set.opcode == MOX_OP_CREATE ? "Global config can't be created"
                                                         : "Global config can't be removed"));
}

// Whether the request lists some of the profile's TLVs but not all, or something that is no TLV.
bool listsSomeTlvs(const ProfileSet& set)
{
    const auto* list = find(set.instance, ZORVANT_LLDPPROFILE_LLDPENABLEDTLVS_ID);
    if (!list)
        return false;
    const auto listed = listedTexts(*list);
    if (!std::ranges::all_of(listed, [](const auto& name) { return tlvNamed(name).has_value(); }))
        return true;
    const uint32_t enabling = set.change.blank().enableTlvs(0).changes();
    bool someListed = false, someNot = false;
    for (uint32_t tlv = 1; tlv <= optionalTlvs; tlv <<= 1) {
        const auto name = tlv & optionalTlvs ? entryOf(static_cast<Tlv>(tlv)).value : "";
        if (!name.empty() && verify_lldp_profile_tlv(set.name.c_str(), enabling, name.c_str()) == 1)
            (std::ranges::count(listed, name) ? someListed : someNot) = true;
    }
    return someListed && someNot;
}

void configureLLDPProfile(ProfileSet& set)
{
    takePlainKeys(set);
    if (set.opcode == MOX_OP_DELETE) {
        requireExisting(set);
        set.refuseIf(listsSomeTlvs(set), LldpFault::NotPermitted); // only REST requests remove TLVs
        return sendPlain(set, set.change.remove());
    }
    if (set.opcode == MOX_OP_CREATE) {
        if (set.exists())
            set.refuseProfile(" already exists");
        if (get_number_of_configured_lldp_profiles() >= profileLimit)
            set.refuse(-1, "Error: Maximum profiles (512) is already created.");
        set.change.create();
        copyText(set.parameters.profileName, set.name);
    }
    check(setProperties(set, plainRules));

    char text[2048] = "LLDP Config failed - ";
    if (const int code = mox_validate_lldp_parameters(set.change.changes(), &set.parameters, text))
        set.refuse(code, textOfField(text));
    if (set.tlvMask) {
        const uint32_t on = *set.tlvMask & optionalTlvs, off = ~on & optionalTlvs;
        auto enabling = set.change.blank(), disabling = enabling;
        sendPlain(set, on ? enabling.enableTlvs(on) : enabling);
        sendPlain(set, off ? disabling.disableTlvs(off) : disabling);
    }
    if (set.change.changes())
        sendPlain(set, set.change);
}

MOX_Result configure(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
{
    ProfileSet set(session, *instance, opcode);
    set.isRest() ? configureLLDPProfileForRest(set) : configureLLDPProfile(set);
    return success();
}

} // namespace

MOX_Result mox_SetLLDPProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return configure(session, instance, MOX_OP_SET);
}

MOX_Result mox_CreateLLDPProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return configure(session, instance, MOX_OP_CREATE);
}

MOX_Result mox_DeleteLLDPProfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    return configure(session, instance, MOX_OP_DELETE);
}

} // namespace mox
