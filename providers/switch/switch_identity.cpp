// Zorvant_Switch: its domain id, its name and its role in the fabric.
#include "platform/events.h"
#include "platform/switch/configuration.h"
#include "platform/switch/switch_names.h"
#include "platform/switch/switch_records.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/switch/classes.h"
#include "providers/switch/settings.h"
#include "providers/switch/switch.h"

namespace mox {

namespace {

int32_t myDomain()
{
    return fgetMyDomain(switchHandle());
}

int32_t elementId()
{
    const auto* record = switchRecord();
    return fabGetElementID(record, record ? record->domain : 0);
}

int32_t fabricState()
{
    const auto* record = switchRecord();
    return record ? record->fabricState : 0;
}

bool isPrincipal()
{
    return fabricState() >= 5 && fabricState() <= 8;
}

bool isDomainConfirmed()
{
    return isPrincipal() || (fabricState() >= 10 && fabricState() <= 12);
}

void getDomain(SwitchGet& get)
{
    const int32_t domain = myDomain();
    const bool isUnknown = domain < 0 && get.isRest(); // plain replies would show domain 0
    isUnknown ? get.unsupported() : get.value(domain);
}

void showElementId(SwitchGet& get, auto inForm)
{
    const int32_t id = elementId();
    id < 0 ? get.unsupported() : get.value(inForm(id));
}

void getElementId(SwitchGet& get)
{
    if (get.isRest())
        showElementId(get, [](int32_t id) { return id; });
}

void changeDomain(SwitchSet& set, int64_t domain)
{
    const auto refuse = [&](int32_t code, const char* text) { set.report(libraryError(code, text)); };
    if (set.isRest() && domain == myDomain())
        return;
    if (!switchIsDisabled())
        return refuse(-1, switchMustBeDisabled);
    if (!isDomainId(domain))
        return set.isRest() ? refuse(MOX_INVALID_PARAMETER, "Invalid value for domain-id specified in request.")
                            : refuse(-1, "DomainID set failed, invalid value");
    if (const int status = storeConfig("fabric.domain", static_cast<int32_t>(domain)))
        return refuse(status, "DomainID set failed");
    raiseEvent(fabricSettingChanged, "DomainID updated", static_cast<int32_t>(domain));
    set.commitAfterwards();
}

// A text that is not a number is refused. It does not stand for domain 0.
void setDomainText(SwitchSet& set)
{
    changeDomain(set, parseNumber(trimbuffer(set.text())).value_or(-1));
}

void setName(SwitchSet& set)
{
    if (const auto error = MOX_SetSwitchName(set.text()); holdsError(error))
        set.report(error);
}

constexpr SwitchRule rules[] = {
    {SWITCH_DEDICATED, [](SwitchGet& get) { get.value("5"); }},
    {SWITCH_OTHERIDENTIFYINGINFO, [](SwitchGet& get) { get.value(std::to_string(myDomain())); }, setDomainText},
    {SWITCH_OTHERIDENTIFYINGINFOINT, getDomain,
     [](SwitchSet& set) { changeDomain(set, static_cast<int32_t>(set.integer())); }},
    {SWITCH_IDENTIFYINGDESCRIPTIONS, [](SwitchGet& get) { get.value("DomainID"); }},
    {SWITCH_SWITCHID, [](SwitchGet& get) { showElementId(get, [](int32_t id) { return std::to_string(id); }); }},
    {SWITCH_SWITCHIDINT, getElementId},
    {SWITCH_SWITCHIDHEX, [](SwitchGet& get) { showElementId(get, [](int32_t id) { return format("0x%x", id); }); }},
    {SWITCH_ELEMENTNAME, [](SwitchGet& get) { get.value(switchName(getMySwitch())); }, setName},
    {SWITCH_NAMEFORMAT, [](SwitchGet& get) { get.value("WWN"); }},
    {SWITCH_EPORTMODE, [](SwitchGet& get) { get.value(0); }},
    {SWITCH_SWITCHROLE, [](SwitchGet& get) { get.value(isPrincipal() ? 1 : 2); }},
    {SWITCH_DOMAINIDCONFIRMED, [](SwitchGet& get) { get.value(isDomainConfirmed()); }},
    {SWITCH_ISPRINCIPAL, [](SwitchGet& get) { get.value(isPrincipal()); }},
    {SWITCH_ISPRINCIPALSTR, [](SwitchGet& get) { get.value(isPrincipal()); }},
    {SWITCH_ADDRESSKNOWN, [](SwitchGet& get) { get.value(isDomainConfirmed()); }},
};

} // namespace

const SwitchRules switchIdentityRules = rules;

} // namespace mox
