// Reads Zorvant_Blade. If a blade has no value for a property, REST clients do not get the property, and others get it
// empty. Extension blades have some rules of their own.
#include "core/kit/required.h"
#include "platform/log.h"
#include "platform/switch/peer_board.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/system_module.h"
#include "platform/system/caller.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "providers/chassis/blades/blade.h"
#include "providers/chassis/product_names.h"
#include "providers/common/applications.h"
#include "providers/common/flag_answer.h"
#include "providers/common/management_address_properties.h"
#include "tarix/chassis_services.h"
#include "tarix/ham.h"

using namespace mox;

namespace {

enum BladeId : int32_t {
    APPLICATION_HOST_BLADE = 33,
    FIRST_EXTENSION_BLADE = 75, // an older one, which the extension service does not cover
    PROCESSOR_BLADE = 175,
    EXTENSION_BLADE = 186,
};

struct BladeGet : PropertyGet {
    using PropertyGet::PropertyGet;

    int32_t id() const { return getBladeId(blade.bladeType); }
    bool isOn() const { return blade.state == EM_ON; }
    bool isAbsent() const { return blade.removable && blade.state == EM_VACANT; }
    bool hasHeader() const { return blade.removable && blade.state != EM_VACANT; }
    bool lacks(EmFruHeader::Invalid fields) const { return fru.header.invalid & fields; }

    int32_t slot = 0;
    int32_t handle = 0;
    EmInventory blade{};
    EmFru fru{};
    EmFruUsage usage{};
    FupRecord firmware{};
    AddressTable addresses; // empty if it cannot be read

    bool isExtension = false;
    std::string processorVersion; // version of the first data processor
    EsmBladeConfig modes{};
    bool modesKnown = false;
};

// ---- Data that is read before the first property

void readRecords(BladeGet& get)
{
    const auto slot = requiredKeyInteger(get, ZORVANT_BLADE_SLOTNUMBER_ID, "Slot Number is absent");
    get.slot = static_cast<int32_t>(slot);
    get.handle = isValidSlot(get.slot) ? em_obj_oid_from_type_unit(EM_CLASS_BLADE, get.slot) : -1;
    if (get.handle == -1)
        refuseProperty(get, ZORVANT_BLADE_SLOTNUMBER_ID, libraryError(MOX_INVALID_PARAMETER, invalidSlot));

    const bool rest = get.isRest();
    if (const int status = em_obj_inventory(get.handle, &get.blade))
        get.refuse(monitorError(status, rest ? "failed to retrieve inventory data" : "em_obj_inventory failed"));
    if (const int status = rest || get.blade.removable == 1 ? em_obj_fru(get.handle, &get.fru) : 0)
        get.refuse(monitorError(status, rest ? "failed to get fru data" : "em_obj_fru failed"));
    if (const int status = rest ? emGetfru_record(get.handle, &get.usage) : 0)
        get.refuse(monitorError(status, "failed to get fru record data"));
    get.isExtension = esm_is_extn_blade(get.id());
}

bool isInSlot(int (*ask)(CpStatus*), int32_t slot)
{
    CpStatus processor{};
    return ask(&processor) == 0 && processor.slot == slot;
}

void readProcessorVersion(BladeGet& get)
{
    EsmHaStatus* list = nullptr;
    const int status = esm_tunnel_ha_status(mox_get_extension_app_name(get.session), -1, 0, &list);
    const Allocated<EsmHaStatus> owner(list);
    if (status != 0)
        return get.reportOperation(
            platformError(status, "failed to get the version", MOX_ERROR, MOX_AREA_EXTENSION_SERVICE));
    for (int32_t i = 0; list && i < list->count; ++i)
        if (const auto& entry = list->entries[i]; entry.slot == get.slot && entry.processor == 0)
            get.processorVersion = textOfField(entry.version);
}

void readFirmware(BladeGet& get)
{
    if (get.isRest() && get.isExtension) {
        if (isUsable(get.blade) && get.id() == EXTENSION_BLADE)
            readProcessorVersion(get);
    } else if (get.isRest() && check_CpState(get.blade)) {
        if (!isInSlot(getActiveStatus, get.slot) && !isInSlot(getStandbyStatus, get.slot))
            return;
        if (const int status = fup_retrieve(get.slot, &get.firmware, 0))
            get.reportOperation(
                platformError(status, "failed to retrieve version details", MOX_ERROR, MOX_AREA_CRESTMON));
    } else if (get.id() == APPLICATION_HOST_BLADE && get.isOn()) {
        if (const int status = fup_retrieve(get.slot, &get.firmware, 0))
            get.refuse(platformError(status, "fup_retrieve api failed.", MOX_ERROR, MOX_AREA_CRESTMON));
    }
}

void readModes(BladeGet& get)
{
    const int status = esm_bladecfg_get_mode(mox_get_extension_app_name(get.session), get.slot, &get.modes);
    get.modesKnown = status == 0;
    if (get.modesKnown)
        return;
    if (get.blade.state == EM_INSERTED || get.blade.state == EM_FAULTY)
        MOX_LOG(Info, "slot[%d] is poweroff/faulty:[%s].", get.slot, mox_esm_lasterr(status).c_str());
    else
        MOX_LOG(Important, "esm_bladecfg_get_mode api failed:slot[%d]esm_rc[%d][\"%s\"] frustate[%d]", get.slot, status,
                mox_esm_lasterr(status).c_str(), get.blade.state);
}

// ---- Numbers and dates in the blade's header

template <auto field>
void getNumber(BladeGet& get)
{
    if (get.lacks(EmFruHeader::NO_NUMBERS) || (!get.isRest() && !get.blade.removable))
        get.value("");
    else
        valueOrUnsupported(get, !get.isRest() || (get.blade.removable == 1 && !get.isAbsent()),
                           textOfField(get.fru.header.*field));
}

template <auto field>
void getVendorText(BladeGet& get)
{
    const auto text = textOfField(get.fru.header.*field);
    if (get.lacks(EmFruHeader::NO_VENDOR) || (!get.isRest() && !get.blade.removable))
        get.value("");
    else
        valueOrUnsupported(get, !get.isRest() || (!get.isAbsent() && !isBlank(text)), text);
}

void getVendorId(BladeGet& get)
{
    const auto text = textOfField(get.fru.header.vendorId);
    if (!get.lacks(EmFruHeader::NO_VENDOR))
        valueOrUnsupported(get, !get.isAbsent(), get.blade.removable && !isBlank(text) ? text : "");
}

template <EmDate EmFruHeader::*date, EmFruHeader::Invalid invalid>
void getDate(BladeGet& get)
{
    get.valueAs(mox_ptype_string, get.blade.removable && !get.lacks(invalid) ? paddedDate(get.fru.header.*date) : "");
}

template <EmDate EmFruHeader::*date, EmFruHeader::Invalid invalid>
void getDateInWords(BladeGet& get)
{
    valueOrUnsupported(get, get.hasHeader() && !get.lacks(invalid), dayMonthYear(get.fru.header.*date));
}

void getHeaderVersion(BladeGet& get)
{
    valueOrUnsupported(get, get.hasHeader() && !get.lacks(EmFruHeader::NO_UPDATE), get.usage.headerVersion);
}

void getTimeAlive(BladeGet& get)
{
    valueOrUnsupported(get, get.hasHeader() && !(get.usage.invalid & EmFruUsage::NO_TIME_ALIVE),
                       get.usage.hoursAlive / hoursInDay);
}

void getTimeAwake(BladeGet& get)
{
    valueOrUnsupported(get, get.hasHeader(), get.usage.hoursAwake / hoursInDay);
}

void getPowerFactor(BladeGet& get)
{
    valueOrUnsupported(get, get.hasHeader() && !(get.usage.invalid & EmFruUsage::NO_POWER_FACTOR),
                       get.usage.powerFactor);
}

void getPowerUsage(BladeGet& get)
{
    const int32_t watts = get.hasHeader() ? getbladePwrRT(get.blade.unit) : 0;
    valueOrUnsupported(get, watts > 0, -watts);
}

// ---- Type, maker and state

void getManufacturer(BladeGet& get)
{
    if (get.isRest())
        valueOrUnsupported(get, !get.isAbsent(), companyName);
    else
        get.value(brandName);
}

void getType(BladeGet& get)
{
    if (get.isRest() && get.isAbsent())
        return get.unsupported();
    const char* name = emConvertObjType(get.blade.type);
    if (!name)
        return;
    if (!get.isRest())
        return get.value(name);
    const bool hostsApplications = std::string_view(name).starts_with("AP BLADE") ||
                                   (get.isExtension && textOfField(get.blade.model).starts_with(extensionBladeModel));
    get.value(hostsApplications ? "application blade" : strToLowerCase(name));
}

bool isNewestProcessor(const BladeGet& get)
{
    if (get.id() != PROCESSOR_BLADE || !check_CpState(get.blade))
        return false;
    constexpr int32_t newestModels[] = {179, 180, 200, 201};
    const auto model = isInSlot(getActiveStatus, get.blade.unit) ? sysconModel() : peerBoardModel();
    return model && std::ranges::count(newestModels, *model);
}

void getModelName(BladeGet& get)
{
    if (get.slot == 0 || get.isAbsent())
        return get.unsupported();
    get.value(isNewestProcessor(get) ? newestProcessorModel : textOfField(get.blade.model));
}

void getId(BladeGet& get)
{
    valueOrUnsupported(get, !get.isRest() || !get.isAbsent() || get.isExtension, get.id());
}

void getState(BladeGet& get)
{
    char text[255] = "";
    em_get_slot_inventory_status(&get.blade, text, sizeof text, 0);
    get.value(strToLowerCase(textOfField(text)));
}

void getCapabilities(BladeGet& get)
{
    constexpr uint32_t routing = 0x1, fcoe = 0x2;
    get.value((isBladeFCRCapable(get.id()) ? routing : 0) | (isBladeFCOECapable(get.id()) ? fcoe : 0));
}

void getHardwareVersion(BladeGet& get)
{
    if (get.isAbsent())
        return get.unsupported();
    const OpenModule system;
    constexpr uint32_t unread = UINT32_MAX;
    uint32_t revision = unread;
    if (system.opened && get.isOn())
        sysCtrlGetHWRevision(system.module, get.blade.unit, &revision);
    if (revision != unread)
        get.value(format("0x%x", revision));
}

// ---- Ports

void getFcPorts(BladeGet& get)
{
    const auto& blade = get.blade;
    if (get.isRest() && !get.isExtension && blade.removable && (blade.state == EM_VACANT || isProcessorType(blade)))
        return get.unsupported();
    if (blade.removable && (blade.state == EM_VACANT || blade.state == EM_INSERTED || blade.state == EM_FAULTY))
        return get.value(0);
    if (const int ports = fswitchPortsOnBlade(switchHandle(), blade.unit); ports >= 0)
        get.value(ports);
    else
        get.report(monitorError(MOX_INVALID_PARAMETER,
                                get.isRest() ? "failed to get the number of ports" : "switchPortsOnBlade failed"));
}

void getGePorts(BladeGet& get)
{
    get.value(std::max(fbladeNumGePortsGet(get.blade.unit), 0));
}

void getGePortCount(BladeGet& get)
{
    if (get.isExtension || get.id() == FIRST_EXTENSION_BLADE)
        getGePorts(get);
    else
        get.unsupported();
}

// ---- Firmware

void answerVersion(BladeGet& get, std::string_view version)
{
    if (!version.empty())
        get.value((version.starts_with('v') ? "" : "v") + std::string(version));
}

void answerRelease(BladeGet& get)
{
    if (const auto number = releaseNumber().value_or(""); !number.empty())
        answerVersion(get, number);
    else
        showUnread(get, applicationError(-1, "failed to get version details"));
}

void getFirmwareVersion(BladeGet& get)
{
    if (get.isExtension && get.slot > 0)
        answerVersion(get, get.processorVersion);
    else if (!get.isExtension && !isUsable(get.blade))
        get.unsupported();
    else if (!get.isExtension && get.id() == FIRST_EXTENSION_BLADE)
        answerVersion(get, textOfField(get.firmware.applications[0].primaryVersion));
    else
        answerRelease(get);
}

template <auto partition>
void getPartitionVersion(BladeGet& get)
{
    if (isProcessorType(get.blade) && !get.isExtension)
        answerVersion(get, textOfField(get.firmware.applications[0].*partition));
    else
        get.unsupported();
}

void getApplications(BladeGet& get)
{
    if (get.slot != 0 && get.blade.removable && get.isOn() && get.id() == APPLICATION_HOST_BLADE)
        mox_fillAppVersions(get, get.firmware);
}

// ---- Addresses

// For properties that only control processors have, and only REST clients get.
template <void (*rule)(BladeGet&, int32_t processor)>
void ofProcessor(BladeGet& get)
{
    if (!get.isRest())
        return;
    if (check_CpState(get.blade) && !get.isExtension)
        rule(get, getcp_number(get.slot));
    else
        get.unsupported();
}

void getAddressOrMask(BladeGet& get, int32_t processor)
{
    const int32_t status = mox_get_CpIpAddress(get, processor);
    if (status == 0)
        return;
    const int32_t index = get.descriptor().index;
    addObjectError(get.session, get.instance,
                   libraryError(MOX_NOT_FOUND,
                                index == BLADE_SUBNETMASK ? "cant get the Subnet Mask." : "cant get the Ip address."));
    get.stop(failure(status, {}, index));
}

template <uint32_t origins>
void getAddresses(BladeGet& get, int32_t processor)
{
    mox_get_ip_address_ex(get, get.addresses, {IPADM_CP, processor}, origins);
}

void getLinkLocalAddress(BladeGet& get, int32_t processor)
{
    mox_get_linklocal_address(get, processor);
}

void getGateways(BladeGet& get, int32_t processor)
{
    mox_get_gateway_list(get, get.addresses, processor);
}

template <int32_t interface, AddressFormatter text>
void getInterface(BladeGet& get)
{
    const int32_t place = get_local_ifidx(get.addresses, {IPADM_BLADE, get.slot}, interface);
    if (const auto value = place >= 0 ? text(get.addresses.local[static_cast<size_t>(place)]) : std::nullopt)
        get.value(*value);
}

void getOwnGateway(BladeGet& get)
{
    if (const auto gateway = getGWIPStr(get.addresses, get.slot))
        get.value(*gateway);
}

// ---- Extension

template <const auto& names, int32_t EsmBladeConfig::*mode>
void getMode(BladeGet& get)
{
    if (get.isExtension)
        get.value(get.modesKnown ? wordOfValue(names, get.modes.*mode, "invalid") : "unavailable");
    else if (get.isRest())
        get.unsupported();
}

void getExtensionEnabled(BladeGet& get)
{
    if (get.isExtension && esm_is_extn_slot(get.slot))
        get.value(true);
    else if (!get.isExtension && get.isRest())
        valueOrUnsupported(get, !get.isAbsent(), false);
}

void getVePorts(BladeGet& get)
{
    constexpr int32_t none = 255;
    const auto* row = std::ranges::find(vePorts, get.modes.veMode, &VePorts::mode);
    if (get.isExtension)
        get.value(row == std::end(vePorts) ? none : row->ports);
}

using Header = EmFruHeader;
constexpr int32_t tunnelsPerGePort = 80;

constexpr PropertyRule<BladeGet> rules[] = {
    {BLADE_CREATIONCLASSNAME, [](BladeGet& get) { get.value("Zorvant_Blade"); }},
    {BLADE_TAG, [](BladeGet& get) { get.value(std::to_string(static_cast<uint32_t>(get.handle))); }},
    {BLADE_PARTNUMBER, getNumber<&Header::partNumber>},
    {BLADE_SERIALNUMBER, getNumber<&Header::serialNumber>},
    {BLADE_VENDORPARTNUMBER, getVendorText<&Header::vendorPartNumber>},
    {BLADE_VENDORSERIALNUMBER, getVendorText<&Header::vendorSerialNumber>},
    {BLADE_ISREMOVABLE, [](BladeGet& get) { get.value(get.blade.removable != 0); }},
    {BLADE_SLOTNUMBER, [](BladeGet& get) { get.value(get.isAbsent() ? UINT16_MAX : get.blade.unit); }},
    {BLADE_MANUFACTUREDATE, getDate<&Header::manufactured, Header::NO_MANUFACTURE>},
    {BLADE_UPDATEDATE, getDate<&Header::updated, Header::NO_UPDATE>},
    {BLADE_VERSION, getVendorText<&Header::vendorRevision>},
    {BLADE_VERSIONID, restOnly<getVendorId>},
    {BLADE_MANUFACTURER, getManufacturer},
    {BLADE_VENDOREQUIPMENTTYPE, getType},
    {BLADE_POWEREDON, [](BladeGet& get) { get.value(get.isOn()); }},
    {BLADE_FIRMWAREVERSION, restOnly<getFirmwareVersion>},
    {BLADE_PRIMARYFIRMWAREVERSION, restOnly<getPartitionVersion<&FupApplication::primaryVersion>>},
    {BLADE_SECONDARYFIRMWAREVERSION, restOnly<getPartitionVersion<&FupApplication::secondaryVersion>>},
    {BLADE_IPADDRESS, ofProcessor<getAddressOrMask>},
    {BLADE_STATICIPADDRESS, ofProcessor<getAddresses<STATIC_ADDRESSES>>},
    {BLADE_STATEFULIPADDRESS, ofProcessor<getAddresses<STATEFUL_ADDRESSES>>},
    {BLADE_STATELESSIPADDRESS, ofProcessor<getAddresses<STATELESS_IPV6>>},
    {BLADE_LINKLOCALADDRESS, ofProcessor<getLinkLocalAddress>},
    {BLADE_SUBNETMASK, ofProcessor<getAddressOrMask>},
    {BLADE_GATEWAY, ofProcessor<getGateways>},
    {BLADE_MODELNAME, restOnly<getModelName>},
    {BLADE_NUMPORTS, getFcPorts},
    {BLADE_APPMODE, restOnly<getMode<appModes, &EsmBladeConfig::appMode>>},
    {BLADE_VEMODE, restOnly<getMode<veModes, &EsmBladeConfig::veMode>>},
    {BLADE_GEMODE, getMode<geModes, &EsmBladeConfig::geMode>},
    {BLADE_EXTENSIONENABLED, getExtensionEnabled},
    {BLADE_ID, getId},
    {BLADE_NUMGIGEPORTS, getGePorts},
    {BLADE_GIGEPORTCOUNT, restOnly<getGePortCount>},
    {BLADE_MAXTUNNELSPERGIGEPORT, [](BladeGet& get) { get.value(tunnelsPerGePort); }},
    {BLADE_ETHIP0, getInterface<0, getLocalIPAddrStr>},
    {BLADE_MASK0, getInterface<0, getLocalIPMaskStr>},
    {BLADE_ETHIP1, getInterface<1, getLocalIPAddrStr>},
    {BLADE_MASK1, getInterface<1, getLocalIPMaskStr>},
    {BLADE_GWIP, getOwnGateway},
    {BLADE_ENABLE, [](BladeGet& get) { get.value(isEnabled(get.blade)); }},
    {BLADE_SLOTSTATE, restOnly<getState>},
    {BLADE_ISBLADEFCRCAPABLE, [](BladeGet& get) { get.value(isBladeFCRCapable(get.id())); }},
    {BLADE_BLADECAPABILITY, getCapabilities},
    {BLADE_GIGEMODE, getVePorts},
    {BLADE_ISIPSECSUPPORTED, [](BladeGet& get) { get.value(true); }},
    {BLADE_SLOTON, [](BladeGet& get) { get.value(get.isOn()); }},
    {BLADE_APPLNAMES, getApplications},
    {BLADE_APPLVERSIONS, getApplications},
    {BLADE_POWERUSAGE, restOnly<getPowerUsage>},
    {BLADE_TIMEALIVE, restOnly<getTimeAlive>},
    {BLADE_TIMEAWAKE, restOnly<getTimeAwake>},
    {BLADE_POWERCONSUMERFACTOR, restOnly<getPowerFactor>},
    {BLADE_ISMANUFACTUREDATE, restOnly<getDateInWords<&Header::manufactured, Header::NO_MANUFACTURE>>},
    {BLADE_HEADERUPDATEDATE, restOnly<getDateInWords<&Header::updated, Header::NO_UPDATE>>},
    {BLADE_HEADERVERSION, restOnly<getHeaderVersion>},
    {BLADE_HARDWAREVERSION, restOnly<getHardwareVersion>},
};

} // namespace

MOX_Result mox::mox_GetBladeInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    BladeGet get(session, *instance);
    readRecords(get);
    readFirmware(get);
    readAddresses(get, get.addresses);
    if (get.isExtension)
        readModes(get);
    return getProperties(get, rules);
}
