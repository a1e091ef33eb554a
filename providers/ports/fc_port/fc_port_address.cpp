// Zorvant_SwitchFCPort: the port's index and FC address, and the areas that it is bound to.
#include "platform/ports/slot_port_text.h"
#include "providers/ports/fc_port/fc_port.h"
#include "providers/ports/port_keys.h"
#include "tarix/ag.h"
#include "tarix/chassis.h"
#include "tarix/ls.h"
#include "tarix/port_address.h"
#include "tarix/trunk.h"

namespace mox {

namespace {

// ---- Index and address

void getIndex(FcPortGet& get)
{
    get.value(getIndexFromBoundPort(get.port, 0));
}

void getIsSwapped(FcPortGet& get)
{
    if (const int index = getIndexFromBoundPort(get.port, 0); get.isKnown(index))
        get.value(index != get.port);
}

template <typename Info>
uint32_t addressIn(Info* info)
{
    const Allocated<Info> owner(info);
    return info ? info->address : 0;
}

uint32_t addressOf(FcPortGet& get)
{
    if (get.isRest() && get.reading.inAccessGateway) {
        const int type = agd_get_port_type(get.port);
        if (type == AG_F_PORT)
            return addressIn(agd_get_fport_info(get.port));
        return type == AG_N_PORT ? addressIn(agd_get_nport_info(get.port)) : 0;
    }
    return get.isIcl() && !get.isA(PortRecord::EX_PORT) ? 0 : get.record.address;
}

void getClassOfService(FcPortGet& get)
{
    constexpr int32_t classF = 0x1;
    constexpr int32_t classes2And3 = 0xc;
    if (actsAsFPort(get.record))
        return get.value(classes2And3);
    get.value(get.isA(PortRecord::E_PORT | PortRecord::U_PORT) ? classF | classes2And3 : 0);
}

void getLogicalPortWwn(FcPortGet& get)
{
    const auto wwn = getPortBM(get.port) & TRUNK_AREA ? getLgcPWWNforTAEnabledPort(get.port) : std::nullopt;
    get.value(wwn ? wwnText(wwn->data()) : "");
}

void getEdgeDomain(FcPortGet& get)
{
    if (get.isRest() && get.onlyIf(!get.isVePort()))
        get.valueAs(mox_ptype_uint16, get.record.leDomain);
}

// ---- Binding as one number: the area, whether it has 8 bits, and whether a user has bound it

constexpr uint32_t bindingBits = ADDRESS_AREA | ADDRESS_8_BIT_MODE | ADDRESS_BOUND_BY_USER;

std::string addressWords(SwitchHandle handle, int code)
{
    const char* text = nullptr;
    fportAddressGetErrorMsg(handle, code, &text);
    return text ? text : "";
}

void warnOfAddress(FcPortGet& get, int code)
{
    get.report(platformError(code, addressWords(get.handle, code), MOX_WARNING, MOX_AREA_PLATFORM_PORT));
}

void getPortAddress(FcPortGet& get)
{
    int address = 0;
    int mode = 0;
    int boundByUser = -1;
    if (const int code = fportAddressShow(get.handle, get.port, &address, &mode, &boundByUser))
        return warnOfAddress(get, code);
    get.value((static_cast<uint32_t>(mode) << 16 | static_cast<uint32_t>(address)) & bindingBits);
}

std::string nameOfPort(int port)
{
    const auto place = placeOf(port);
    return place.slot > 0 ? slotPortText(place) : std::to_string(port);
}

void setPortAddress(FcPortSet& set)
{
    const int32_t wanted = set.number();
    if (wanted & ~bindingBits)
        return set.reportInvalid("Invalid range.");
    const int area = wanted & ADDRESS_AREA;
    int holder = 0;
    const int code = wanted & ADDRESS_BOUND_BY_USER
                         ? fportAddressBind(set.handle, set.port, area, wanted & ADDRESS_8_BIT_MODE, &holder)
                         : fportAddressUnbind(set.handle, set.port);
    if (code == 0)
        return;
    auto text = addressWords(set.handle, code);
    if (code == ADDRESS_IN_USE || code == ADDRESS_ALREADY_BOUND)
        text += format(" The area 0x%04x is assigned to port %s", area, nameOfPort(holder).c_str());
    set.report(portFailure(code, text));
}

// ---- Binding in detail

struct Binding {
    explicit Binding(const FcPortGet& get)
        : isDynamic(ls_get_attribute(getMySwitch(), "FICON_SW", nullptr) == 0 && DAA_ENABLED() != 0),
          addressTellsMode(getMySwitch() == 0 && fswitchFCoEVFPortsRdy(get.handle) > 0)
    {
        if (isDynamic)
            askForAreas(get);
        else
            code = fportAddressShow(get.handle, get.port, &address, &mode, &boundByUser);
    }

    const bool isDynamic;
    const bool addressTellsMode;
    int code = 0;
    bool isInternalError = false;
    int address = NO_ADDRESS;
    int mode = 0;
    int boundByUser = 0;
    std::optional<std::vector<int>> areas; // only for a port that has several

private:
    void askForAreas(const FcPortGet& get)
    {
        constexpr int mostAreas = ADDRESS_AREA + 1;
        int count = 0;
        code = fportGetBaseAreaPidCount(get.handle, &get.port, &address, &count);
        isInternalError = code == -EINVAL || code == -EFAULT || code == -EACCES;
        boundByUser = address & ADDRESS_BOUND_BY_USER;
        if (code != 0 || count <= 1)
            return;
        const int room = std::min(count, mostAreas);
        std::vector<int> list(static_cast<size_t>(count = room + 1));
        code = fportAddressMultiAreaShow(get.handle, &get.port, list.data(), &count, &mode);
        if (code == 0 && count > 1)
            areas.emplace(list.begin() + 1, list.begin() + 1 + std::clamp(list[0], 0, room));
    }
};

bool mayBeBound(FcPortGet& get)
{
    return get.onlyIf(!get.reading.inAccessGateway && !get.isIcl());
}

// Returns NULL and adds a warning when the platform cannot tell the binding.
const Binding* knownBinding(FcPortGet& get)
{
    const auto& binding = get.shared<Binding>();
    if (binding.code != 0)
        warnOfAddress(get, binding.code);
    return binding.code == 0 ? &binding : nullptr;
}

MapEntry areaEntry(const char* name, int area)
{
    return {name, format("0x%04x", area & ADDRESS_AREA)};
}

void getBoundAddresses(FcPortGet& get)
{
    constexpr size_t addressesOf8BitArea = 4;
    if (!mayBeBound(get))
        return;
    get.maps({});
    if (get.shared<Binding>().isInternalError) {
        get.report(libraryError(MOX_NO_RESOURCES, "Internal error, please try after sometime"));
        return get.stop();
    }
    const auto* binding = knownBinding(get);
    if (!binding || (!binding->areas && binding->address == NO_ADDRESS))
        return;
    const auto areas = binding->areas.value_or(std::vector{binding->address});
    const size_t step = !isSlotBased() && sysconIs8BitUAM() ? addressesOf8BitArea : 1;
    std::vector<MapEntry> entries;
    for (size_t i = 0; i < areas.size(); i += step)
        entries.push_back(areaEntry("bound-address", areas[i]));
    get.maps(entries);
}

void getIsBoundByUser(FcPortGet& get)
{
    const auto* binding = mayBeBound(get) ? knownBinding(get) : nullptr;
    if (!binding)
        return;
    if (binding->areas || binding->address != NO_ADDRESS)
        get.value(binding->boundByUser != 0);
    else if (isSlotBased())
        get.value(false);
}

const char* modeOf(const Binding& binding)
{
    if (binding.isDynamic)
        return sysconIs8BitUAM() ? "8-bit" : "10-bit";
    if (binding.address == NO_ADDRESS && isSlotBased())
        return "none";
    if (binding.addressTellsMode)
        return binding.address & ADDRESS_IS_8_BIT ? "8-bit" : "10-bit";
    return binding.mode == ADDRESS_MODE_8_BIT ? "8-bit" : binding.mode == ADDRESS_MODE_9_BIT ? "9-bit" : "10-bit";
}

void getBindingMode(FcPortGet& get)
{
    if (!mayBeBound(get))
        return;
    const auto* binding = knownBinding(get);
    get.value(binding ? modeOf(*binding) : "");
}

void getAreas(FcPortGet& get)
{
    constexpr int modelsWithAreaLists[] = {174, 179, 180, 181, 188, 189, 190, 191, 200, 201};
    if (!get.onlyIf(std::ranges::count(modelsWithAreaLists, sysconModel()) != 0 || get.isFcoe()))
        return;
    PortAreas list{};
    if (!get.isKnown(fportGetDaaDevInfo16bList(get.handle, get.port, &list, 0)))
        return;
    std::vector<MapEntry> entries;
    for (const auto& entry : filledPart(list.areas, list.count))
        entries.push_back(areaEntry("area", entry.area));
    get.maps(entries);
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_FLAG, [](FcPortGet& get) { get.value(get.record.flags); }},
    {SWITCHFCPORT_FABPORTFLAG, [](FcPortGet& get) { get.value(fabGetPortFlag(get.port)); }},
    {SWITCHFCPORT_PORTADDRESS, getPortAddress, setPortAddress},
    {SWITCHFCPORT_AREA, [](FcPortGet& get) { get.value(get.record.area); }},
    {SWITCHFCPORT_INDEX, getIndex},
    {SWITCHFCPORT_DEFAULTINDEX, [](FcPortGet& get) { get.value(getDefaultIndex(get.port)); }},
    {SWITCHFCPORT_PID, [](FcPortGet& get) { get.value(addressOf(get)); }},
    {SWITCHFCPORT_PIDHEX, [](FcPortGet& get) { get.value(format("0x%06x", addressOf(get)).substr(0, 9)); }},
    {SWITCHFCPORT_CLASSOFSERVICE, getClassOfService},
    {SWITCHFCPORT_PORTBM, [](FcPortGet& get) { get.value(getPortBM(get.port)); }},
    {SWITCHFCPORT_LGCPORTWWN, getLogicalPortWwn},
    {SWITCHFCPORT_AREALIST, getAreas},
    {SWITCHFCPORT_LEDOMAIN, getEdgeDomain},
    {SWITCHFCPORT_ISSWAPPED, getIsSwapped},
    {SWITCHFCPORT_BOUNDADDRESSLIST, getBoundAddresses},
    {SWITCHFCPORT_USERBOUNDENABLED, getIsBoundByUser},
    {SWITCHFCPORT_ADDRESSBINDINGMODE, getBindingMode},
};

} // namespace

const FcPortRules fcPortAddressRules = rules;

} // namespace mox
