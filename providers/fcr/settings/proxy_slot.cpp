// Zorvant_ProxyConfig: the slots in which the router presents imported devices.
#include <cctype>

#include <syslog.h>

#include "platform/text/numbers.h"
#include "providers/fcr/settings/settings.h"

using namespace mox;
using namespace mox::fcr;

namespace {

constexpr char slotIsUsed[] = "The specified slot is already used";
constexpr char deviceIsActive[] = "Proxy device is active";

constexpr Word<> assignTexts[] = {
    {"Too many proxy slots configured. Remove some unused proxy device WWNs from their slots and try again", -7},
    {deviceIsActive, ISW_BUSY},
    {unknownReason, -17},
    {slotIsUsed, ISW_BAD_ARGUMENT},
};
constexpr Word<> removeTexts[] = {
    {deviceIsActive, ISW_BUSY},
    {"WWN does not exist in any proxy device slot", -17},
    {"No such slot defined", ISW_BAD_ARGUMENT},
};

constexpr FillRule<IswProxySlot> rules[] = {
    {PROXYCONFIG_IMPORTEDFABRICID, [](auto& get) { get.value(get.from.fabricId); }},
    {PROXYCONFIG_DEVICEWWN, [](auto& get) { get.value(wwnText(get.from.wwn)); }},
    {PROXYCONFIG_PROXYDEVICESLOT, [](auto& get) { get.value(format("0x%04x", get.from.slot)); }},
};

Listing<IswProxySlot> readSlots()
{
    return Listing<IswProxySlot>(isw_get_proxy_pid);
}

// Reads a device's WWN. Its separators may be hexadecimal digits instead of colons.
Wwn mox_ValidateAndGetDeviceWwn(const ObjectRequest& request)
{
    std::string text(request.requiredText(ZORVANT_PROXYCONFIG_DEVICEWWN_ID, "Missing key property: device-wwn"));
    if (text.empty())
        request.refuse(MOX_MISSING_KEY, "device-wwn property is empty");
    for (size_t i = 2; i < text.size(); i += 3)
        if (isxdigit(static_cast<unsigned char>(text[i])))
            text[i] = ':';
    const auto wwn = parseWwn(text);
    if (!wwn)
        request.refuse(MOX_MISSING_KEY, "Invalid device-wwn property");
    return *wwn;
}

uint32_t mox_ValidateAndGetProxyDeviceSlot(const ObjectRequest& request)
{
    const auto text =
        request.requiredText(ZORVANT_PROXYCONFIG_PROXYDEVICESLOT_ID, "Missing parameter: proxy-device-slot");
    if (text.size() != strlen("0xf001"))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid slot value");
    if (!matchesWord(text, "0x", Match::LeadingAnyCase))
        request.refuse(MOX_INVALID_PARAMETER, "Slot value must contain a leading 0x (i.e. 0xf001)");
    const uint32_t slot = parseHex(text, HexPrefix::Required).value_or(0);
    const uint32_t area = slot >> 8, port = slot & 0xff;
    if (area < 0xf0 || port == 0 || port == 0xff)
        request.refuse(MOX_INVALID_PARAMETER, "Slot value not in range");
    return slot;
}

// The device that a request names. It can be called as a test, to find the device's record.
struct ProxyDevice {
    explicit ProxyDevice(const ObjectRequest& request)
        : fabricId(mox_ValidateAndGetFabricId(request, ZORVANT_PROXYCONFIG_IMPORTEDFABRICID_ID)),
          wwn(mox_ValidateAndGetDeviceWwn(request))
    {
    }

    bool operator()(const IswProxySlot& slot) const
    {
        return slot.fabricId == fabricId && sameWwn(slot.wwn, wwn.data());
    }

    uint16_t fabricId;
    Wwn wwn;
};

void assign(const ObjectRequest& request, const ProxyDevice& device, uint32_t slot)
{
    const int status = isw_create_proxy_pid(device.fabricId, device.wwn.data(), slot);
    if (status == 0)
        return;
    if (!wordOfValue(assignTexts, status))
        syslog(LOG_ERR, "MMI create failed, ret_code: %d", status);
    request.refuse(routerError(status, wordOfValue(assignTexts, status, unknownReason)));
}

} // namespace

MOX_Result mox::mox_GetProxyConfig(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const ProxyDevice device(request);
    if (!is_base_switch_on())
        return showNoValues(*instance);
    const auto slots = readSlots();
    if (slots.status != 0)
        request.refuse(slots.status, notRetrieved);
    if (slots.empty())
        request.refuse(nothingConfigured, "All slots empty");
    const auto* slot = slots.find(device);
    if (!slot)
        request.refuse(MOX_INVALID_PARAMETER, dataNotFound);
    return fillFrom(session, *instance, *slot, rules);
}

MOX_Result mox::mox_EnumerateProxyConfigInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                  MOX_InstanceList* out)
{
    return listConfigured(session, id, targetWwn, out, readSlots, rules);
}

MOX_Result mox::mox_CreateProxyConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const ProxyDevice device(request);
    const uint32_t slot = mox_ValidateAndGetProxyDeviceSlot(request);
    requireBaseSwitch(request);
    const auto slots = readSlots();
    if (slots.status != 0)
        request.refuse(-1, operationFailed);
    if (slots.find(device))
        request.refuse(routerError(MOX_FAILED, slotIsUsed));
    assign(request, device, slot);
    return success();
}

MOX_Result mox::mox_SetProxyConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const ProxyDevice device(request);
    const uint32_t slot = mox_ValidateAndGetProxyDeviceSlot(request);
    requireBaseSwitch(request);
    const auto slots = readSlots();
    if (slots.empty())
        request.refuse(-1, operationFailed);
    const auto* current = slots.find(device);
    if (!current)
        request.refuse(MOX_INVALID_PARAMETER, notConfigured);
    if (static_cast<uint32_t>(current->slot) != slot)
        assign(request, device, slot);
    return success();
}

MOX_Result mox::mox_DeleteProxyConfig(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const ProxyDevice device(request);
    requireBaseSwitch(request);
    if (const int status = isw_remove_proxy_pid(device.fabricId, device.wwn.data()))
        request.refuse(routerError(status, wordOfValue(removeTexts, status, unknownReason)));
    return success();
}
