// Zorvant_Switch: its model, firmware, limits and features.
#include "platform/application_error.h"
#include "platform/switch/hardware.h"
#include "platform/switch/switch_records.h"
#include "platform/allocated.h"
#include "providers/common/applications.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/em.h"
#include "tarix/ficu.h"
#include "tarix/ms.h"
#include "tarix/product.h"

namespace mox {

namespace {

template <int32_t constant>
void getConstant(SwitchGet& get)
{
    get.value(constant);
}

template <const char* (*read)()>
void getText(SwitchGet& get)
{
    if (const char* text = read())
        get.value(text);
}

void getFirmwareVersion(SwitchGet& get)
{
    const auto number = releaseNumber();
    get.value(number && !number->empty() ? "v" + *number : "");
    if (number && number->empty())
        get.report(applicationError(-1, "get_release_info failed"));
}

void getModelName(SwitchGet& get)
{
    constexpr std::string_view modelWithVariant = "Zorvant FX-48";
    char text[256] = "";
    if (const int status = em_get_swmodel_name(text))
        return get.report(
            platformError(status, "em_get_swmodel_name failed", MOX_ERROR, MOX_AREA_ENVIRONMENTAL_MONITOR));
    std::string name(textOfField(text));
    int option = 0;
    if (name.starts_with(modelWithVariant) && em_get_platform_option(0, &option) == 0 && option == 1)
        name += 'E';
    get.value(name);
}

// Returns the record of the current switch, or zeros if it cannot be read.
SwitchRecord ownRecord()
{
    const auto* record = switchRecord();
    return record ? *record : SwitchRecord{};
}

void getLowestDomain(SwitchGet& get)
{
    get.value(ownRecord().fabric.flags & FabricParameters::DOMAIN_ZERO_ALLOWED ? 0 : 1);
}

void getPortStateChange(SwitchGet& get)
{
    constexpr int32_t portStateEvent = 10;
    get.value(mox_getEventTs(get.session, portStateEvent));
}

void getIscsiChanges(SwitchGet& get)
{
    const MapEntry never[] = {{"PortChange", "0"}, {"AuthChange", "0"}, {"DevChange", "0"}, {"DDChange", "0"}};
    get.maps(never);
}

constexpr SwitchRule rules[] = {
    {SWITCH_VENDORNAME, getText<msVendorName>},
    {SWITCH_MODEL, getText<msModelNum>},
    {SWITCH_FIRMWAREVERSION, getFirmwareVersion},
    {SWITCH_MAXNUMOFBLADES, [](SwitchGet& get) { get.value(mox_getNumOfSlots()); }},
    {SWITCH_MAXNUMOFPORTS, [](SwitchGet& get) { get.value(ownRecord().userPorts); }},
    {SWITCH_ISCERTIFICATEINSTALLED, [](SwitchGet& get) { get.value(secIsCertInstalled() != 0); }},
    {SWITCH_MSCAPS, getConstant<1>},
    {SWITCH_ISEMBEDDEDSWITCH, [](SwitchGet& get) { get.value(isEmbeddedSwitch()); }},
    {SWITCH_MAXNAMELENGTH, getConstant<32>},
    {SWITCH_ISCSIMINVER, getConstant<-1>},
    {SWITCH_ISCSIMAXVER, getConstant<-1>},
    {SWITCH_MAXDOMAINID, [](SwitchGet& get) { get.value(ownRecord().domainLimit - 1); }},
    {SWITCH_MINDOMAINID, getLowestDomain},
    {SWITCH_SWITCHMODELNAME, getModelName},
    {SWITCH_SWITCHPORTSTATELASTCHANGE, getPortStateChange},
    {SWITCH_ISCSILASTCHANGE, getIscsiChanges},
    {SWITCH_RBACMATRIXVERSION, getConstant<1>},
    {SWITCH_ISFICONSUPPORTED, [](SwitchGet& get) { get.value(isFiconSupported(0)); }},
};

} // namespace

const SwitchRules switchCapabilityRules = rules;

} // namespace mox
