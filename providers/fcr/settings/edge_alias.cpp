// Zorvant_EdgeFabAlias: the names of edge fabrics. The backbone's name belongs to Zorvant_FCRConfigure.
#include "providers/fcr/settings/settings.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr const MOX_PropertyDesc& fabricKey = ZORVANT_EDGEFABALIAS_FABRICID_ID;
constexpr const MOX_PropertyDesc& aliasName = ZORVANT_EDGEFABALIAS_ALIASNAME_ID;

constexpr FillRule<IswAlias> rules[] = {
    {EDGEFABALIAS_FABRICID, [](auto& get) { get.value(get.from.fabricId); }},
    {EDGEFABALIAS_ALIASNAME, [](auto& get) { get.value(textOfField(get.from.name).substr(0, longestAlias)); }},
};

// Returns the error text for an invalid name, else NULL.
const char* mox_validateAliasName(std::string_view name)
{
    const auto isLetter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
    if (name.empty() || !isLetter(name[0]))
        return "First letter of the alias name should be Alphabet. Please enter valid alias name\n";
    if (!std::ranges::all_of(name, [&](char c) { return isLetter(c) || (c >= '0' && c <= '9') || c == '_'; }))
        return "Alias name can contain [A-Z], [a-z], [0-9], '_'. Please enter valid alias name.\n";
    return nullptr;
}

std::string mox_fcrAliasErrText(int status, int32_t fabricId)
{
    constexpr int noAlias = -77;
    if (status == noAlias)
        return format("No alias name created for fabric id %d", fabricId);
    if (status == ISW_BAD_ARGUMENT)
        return "Alias name already exists. Please use a different alias name.";
    return format("Operation failed due to unknown reason rc = %d", status);
}

// The edge fabric that a request wants to change. Refuses the request when the router cannot accept the change.
int32_t fabricToChange(const ObjectRequest& request, const char* ifBackbone)
{
    if (!find(request.instance, fabricKey))
        refuseObject(request, libraryError(MOX_MISSING_KEY, "Missing key property: edge-fabric-id"));
    const uint16_t fabricId = mox_ValidateAndGetFabricId(request, fabricKey);
    uint16_t backbone = 0;
    if (isw_get_fabric_tag(&backbone) != 0 || fabricId == backbone)
        request.refuse(routerError(MOX_FAILED, ifBackbone));
    uint16_t state = 0;
    if (isw_get_fcr_state(&state) != 0)
        request.refuse(routerError(MOX_FAILED, noAnswer));
    if (state != ISW_ENABLED)
        request.refuse(routerError(MOX_FAILED, "Please enable FC Router to view/configure FID alias"));
    return fabricId;
}

Aliases aliasesFor(const ObjectRequest& request)
{
    Aliases aliases;
    if (aliases.status != 0)
        request.refuse(routerError(aliases.status, aliasesNotRead));
    return aliases;
}

// Makes the alias the current property of the Set. Refuses the request when the alias has no text.
void turnToName(PropertySet& set)
{
    if (!findText(set.instance, aliasName))
        refuseProperty(set, aliasName, libraryError(MOX_INVALID_PARAMETER, invalidListData));
    set.property = find(set.instance, aliasName);
}

} // namespace

std::optional<std::string_view> Aliases::of(int32_t fabricId) const
{
    const auto* alias = find([&](const IswAlias& known) { return known.fabricId == fabricId; });
    return alias ? std::optional(textOfField(alias->name).substr(0, longestAlias)) : std::nullopt;
}

std::optional<mox_obj_err_t> fcr::storeAlias(int32_t fabricId, std::string_view name)
{
    IswAliasRequest request{.alias = {.fabricId = fabricId}};
    copyText(request.alias.name, name);
    if (const int status = isw_set_alias_name(&request))
        return routerError(status, mox_fcrAliasErrText(status, fabricId));
    return std::nullopt;
}

void fcr::nameFabric(const PropertySet& set, int32_t fabricId)
{
    if (const char* fault = mox_validateAliasName(set.text().substr(0, longestAlias)))
        refuseValue(set, routerError(-1, fault));
    if (set.text().size() > longestAlias)
        refuseValue(set, routerError(MOX_FAILED, aliasTooLong));
    if (const auto error = storeAlias(fabricId, set.text()))
        refuseValue(set, *error);
}

MOX_Result mox::mox_GetEdgeFabricAlias(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const uint16_t fabricId = mox_ValidateAndGetFabricId(request, fabricKey);
    uint16_t backbone = 0;
    if (const int status = isw_get_fabric_tag(&backbone); status != 0 || fabricId == backbone)
        request.refuse(routerError(status, "Fabric Id is not avaliable"));
    const auto aliases = aliasesFor(request);
    if (aliases.missing())
        request.refuse(routerError(MOX_FAILED, "No fabric id alias configured"));
    const auto* alias = aliases.find([&](const IswAlias& known) { return known.fabricId == fabricId; });
    if (!alias)
        request.refuse(routerError(MOX_FAILED, "Required FID alias not present"));
    return fillFrom(session, *instance, *alias, rules);
}

MOX_Result mox::mox_EnumerateEdgeFabricAlias(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const Aliases aliases;
    if (aliases.status == 0 && aliases.missing())
        return list.finish(IfNone::AddEmptyList);
    uint16_t backbone = 0;
    if (const int status = aliases.status != 0 ? aliases.status : isw_get_fabric_tag(&backbone))
        return list.error(libraryError(status, aliasesNotRead), MOX_OP_ENUMERATE_INSTANCES);
    for (const IswAlias& alias : aliases)
        if (alias.fabricId != backbone)
            list.add(alias, rules);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_SetEdgeFabricAlias(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance);
    const int32_t fabricId = fabricToChange(set, "Unable to configure Backbone FID Alias");
    const auto aliases = aliasesFor(set);
    const auto current = aliases.of(fabricId);
    if (!current)
        set.refuse(routerError(MOX_FAILED, "FID alias is not configured for this fabric id"));
    if (!find(*instance, aliasName))
        return success();
    turnToName(set);
    if (set.text() != *current)
        nameFabric(set, fabricId);
    return success();
}

MOX_Result mox::mox_CreateEdgeFabricAlias(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    PropertySet set(session, *instance, MOX_OP_CREATE);
    const int32_t fabricId = fabricToChange(set, "Unable to create Backbone FID Alias");
    if (aliasesFor(set).of(fabricId))
        set.refuse(routerError(MOX_FAILED, "FID alias is already configured for this fabric id"));
    turnToName(set);
    nameFabric(set, fabricId);
    return success();
}

MOX_Result mox::mox_DeleteEdgeFabricAlias(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const int32_t fabricId = fabricToChange(request, "Unable to delete Backbone FID Alias");
    if (find(*instance, aliasName))
        refuseProperty(request, aliasName, routerError(MOX_METHOD_NOT_SUPPORTED, "Invalid Input(s)"));
    if (const auto error = storeAlias(fabricId, ""))
        refuseProperty(request, fabricKey, *error);
    return success();
}
