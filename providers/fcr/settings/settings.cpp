#include "providers/fcr/settings/settings.h"

#include "tarix/md.h"

namespace mox::fcr {

void requireSwitchStatus(const ObjectRequest& request, std::optional<int32_t> code)
{
    SwitchHealth health{};
    if (const int status = md_get_SSP_data(&health))
        request.refuse(routerError(code.value_or(status), "Unable to get switch status"));
}

void requireDisabledSwitch(const PropertySet& set)
{
    if (!switchIsDisabled())
        refuseValue(set, routerError(MOX_FAILED, "Switch needs to be disabled for this operation"));
}

void requireBaseSwitch(const ObjectRequest& request)
{
    if (!is_base_switch_on())
        request.refuse(routerError(MOX_FAILED, onlyOnBaseSwitch));
}

static int64_t requiredNumber(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    return request.requiredInteger(
        descriptor,
        format(descriptor.isKey ? "Missing key property: %s" : "Missing parameter: %s", descriptor.restName));
}

uint16_t mox_ValidateAndGetFabricId(const ObjectRequest& request, const MOX_PropertyDesc& key)
{
    const int64_t fabricId = requiredNumber(request, key);
    if (!isFabricId(fabricId))
        request.refuse(routerError(MOX_FAILED, invalidFabricId));
    return static_cast<uint16_t>(fabricId);
}

uint8_t mox_ValidateAndGetDomainId(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const int64_t domain = requiredNumber(request, descriptor);
    if (!isDomain(domain))
        request.refuse(routerError(MOX_INVALID_PARAMETER, invalidDomain));
    return static_cast<uint8_t>(domain);
}

MOX_Result showNoValues(MOX_Instance& instance)
{
    for (const auto& property : instance.properties)
        property->unsupported = 1;
    return success();
}

} // namespace mox::fcr
