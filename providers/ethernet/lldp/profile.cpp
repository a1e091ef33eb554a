// Zorvant_LLDPProfile: lists and reads profiles. Plain requests see the global settings as an additional profile.
#include "providers/ethernet/lldp/classes.h"
#include "providers/ethernet/lldp/lldp.h"

namespace mox {

namespace {

constexpr const char* notSupported = "Error: LLDP profile is not supported on this platform";
constexpr const char* notRetrieved = "Failed to Retrive the LLDP profile details";

struct Profile {
    std::string name;
    uint32_t txInterval; // 0: not set; the same holds for the multiplier
    uint32_t multiplier;
    std::vector<Tlv> tlvs{};
};

Profile readProfile(RecordReader record)
{
    constexpr Tlv flagOrder[] = {
        TLV_DOT1,
        TLV_DOT3,
        TLV_DCBX,
        TLV_FCOE_APPLICATION,
        TLV_FCOE_LINK_STATUS,
        TLV_ISCSI_APPLICATION,
        TLV_PORT_DESCRIPTION,
        TLV_SYSTEM_NAME,
        TLV_CAPABILITIES,
        TLV_SYSTEM_DESCRIPTION,
        TLV_MANAGEMENT_ADDRESS,
    };
    Profile profile{record.text(longestLldpName), record.at(36).u32(), record.u32()};
    for (const Tlv tlv : flagOrder) {
        if (record.u32() == 1)
            profile.tlvs.push_back(tlv);
    }
    return profile;
}

std::optional<std::vector<Profile>> queryProfiles(LldpQuery query, std::string_view name = {})
{
    const auto reply = queryLldp(query, name);
    return reply.status == 0 ? recordsIn(reply, 4, 16, 600, readProfile) : std::nullopt;
}

// Plain replies show some properties with another type than the class declares.
template <ProfileType type>
constexpr auto showType = [](auto& get) { get.valueAs(mox_ptype_uint8, int32_t{type}); };

template <auto field>
constexpr auto showUnsigned = [](auto& get) { get.valueAs(mox_ptype_uint32, get.from.*field); };

using Global = LldpGlobalRecord;

void getState(GetFrom<Global>& get)
{
    const uint8_t flags = get.from.flags;
    get.value(flags & Global::DISABLED ? "Disabled" : flags & Global::NO_PROTOCOL ? "No Protocol" : "Enabled");
}

void getMode(GetFrom<Global>& get)
{
    get.value(get.from.flags & Global::MODE_8 ? 8 : get.from.flags & Global::MODE_2 ? 2 : 4);
}

constexpr FillRule<Global> globalRules[] = {
    {LLDPPROFILE_LLDPPROFILETYPE, showType<GLOBAL_PROFILE>},
    {LLDPPROFILE_LLDPPROFILENAME, [](GetFrom<Global>& get) { get.value(""); }},
    {LLDPPROFILE_LLDPSTATE, getState},
    {LLDPPROFILE_SYSTEMNAME, showField<&Global::systemName>},
    {LLDPPROFILE_SYSTEMDESCRIPTION, showField<&Global::systemDescription>},
    {LLDPPROFILE_DESCRIPTION, showField<&Global::description>},
    {LLDPPROFILE_MODE, getMode},
    {LLDPPROFILE_MULTIPLIER, showUnsigned<&Global::multiplier>},
    {LLDPPROFILE_TXINTERVAL, showUnsigned<&Global::txInterval>},
    {LLDPPROFILE_LLDPENABLETLV, showField<&Global::tlvs>},
};

void getTlvMask(GetFrom<Profile>& get)
{
    uint32_t mask = 0;
    for (const Tlv tlv : get.from.tlvs)
        mask |= tlv;
    get.value(mask);
}

constexpr FillRule<Profile> plainRules[] = {
    {LLDPPROFILE_LLDPPROFILETYPE, showType<NAMED_PROFILE>},
    {LLDPPROFILE_LLDPPROFILENAME, showField<&Profile::name>},
    {LLDPPROFILE_DESCRIPTION, [](GetFrom<Profile>& get) { get.value("desc"); }},
    {LLDPPROFILE_MULTIPLIER, showUnsigned<&Profile::multiplier>},
    {LLDPPROFILE_TXINTERVAL, showUnsigned<&Profile::txInterval>},
    {LLDPPROFILE_LLDPENABLETLV, getTlvMask},
};

template <auto field>
void getOrDefault(GetFrom<Profile>& get)
{
    get.value(get.from.*field ? static_cast<int32_t>(get.from.*field) : -1);
}

void getTlvNames(GetFrom<Profile>& get)
{
    std::vector<MapEntry> entries;
    std::ranges::transform(get.from.tlvs, std::back_inserter(entries), entryOf);
    get.maps(entries);
}

constexpr FillRule<Profile> restRules[] = {
    {LLDPPROFILE_PROFILENAME, showField<&Profile::name>},
    {LLDPPROFILE_MULTIPLIER, getOrDefault<&Profile::multiplier>},
    {LLDPPROFILE_TXINTERVAL, getOrDefault<&Profile::txInterval>},
    {LLDPPROFILE_LLDPENABLEDTLVS, getTlvNames},
};

std::vector<Profile> queryNamed(const ObjectRequest& request, const std::string& name)
{
    if (name.size() > longestLldpName || mox_is_lldp_profile_exists(name.c_str()) == -1)
        request.refuse(lldpError(format("LLDP profile %s doesn't exist", name.c_str())));
    auto profiles = queryProfiles(LldpQuery::Profile, name);
    if (!profiles)
        request.refuse(-1, notRetrieved);
    return std::move(*profiles);
}

MOX_Result mox_GetLLDPProfileInstanceForRest(const ObjectRequest& request)
{
    requireProfiles(request);
    const auto name = profileKey(request);
    const auto profiles = queryNamed(request, name);
    const auto profile = std::ranges::find(profiles, name, &Profile::name);
    if (profile == profiles.end())
        request.refuse(-1, "The given profile doesn't exist");
    return fillFrom(request.session, request.instance, *profile, restRules);
}

} // namespace

void requireProfiles(const ObjectRequest& request)
{
    if (!hasCeePorts())
        request.refuse(-1, notSupported);
}

std::string profileKey(const ObjectRequest& request)
{
    const auto& key = request.isRest() ? ZORVANT_LLDPPROFILE_PROFILENAME_ID : ZORVANT_LLDPPROFILE_LLDPPROFILENAME_ID;
    return std::string(request.requiredText(key, "Missing key property: ProfileName"));
}

int64_t profileType(const ObjectRequest& request)
{
    return request.requiredInteger(ZORVANT_LLDPPROFILE_LLDPPROFILETYPE_ID, "Missing key property: Type");
}

mox_obj_err_t lldpError(const std::string& text)
{
    return serviceError(-1, text, MOX_AREA_LLDP);
}

MOX_Result mox_GetLLDPProfileInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    if (request.isRest())
        return mox_GetLLDPProfileInstanceForRest(request);
    if (profileType(request) != NAMED_PROFILE) {
        const auto global = queryGlobal(EthernetMessages::lldpQuery);
        if (!global)
            request.refuse(-1, notRetrieved);
        return fillFrom(session, *instance, *global, globalRules);
    }
    const auto name = profileKey(request);
    for (const auto& profile : queryNamed(request, name)) {
        if (profile.name != name)
            request.refuse(-1, "The Profilename Given doesn't exist");
        check(fillFrom(session, *instance, profile, plainRules));
    }
    return success();
}

MOX_Result mox_EnumerateLLDPProfileInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto error = [&](const char* text) { return list.error(libraryError(-1, text), MOX_OP_ENUMERATE_INSTANCES); };
    const bool isRest = isRestSession(session);
    if (isRest && !hasCeePorts())
        return error(notSupported);
    if (!isRest) {
        const auto global = queryGlobal(EthernetMessages::lldpQuery);
        if (!global)
            return error("Failed to Retrive the Global LLDP profile details");
        list.add(*global, globalRules);
    }
    const auto profiles = queryProfiles(LldpQuery::Profiles);
    if (!profiles)
        return error(notRetrieved);
    for (const auto& profile : *profiles) {
        auto& object = list.add();
        check(isRest ? fillFrom(session, object, profile, restRules) : fillFrom(session, object, profile, plainRules));
    }
    return list.finish(IfNone::AddEmptyList);
}

} // namespace mox
