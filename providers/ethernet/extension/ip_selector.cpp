#include "providers/ethernet/extension/ip_selector.h"

#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "platform/text/extension_codes.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "tarix/ad.h"
#include "tarix/ge_state.h"
#include "tarix/port.h"

namespace mox::inline ge {

namespace {

constexpr int64_t lastDataProcessor = 1;
constexpr char badLength[] = "Invalid ip-prefix-length specified";

// Takes the next piece of a text that is split at "/". Repeated "/" count as one.
std::string takePiece(std::string_view& text)
{
    text.remove_prefix(std::min(text.find_first_not_of('/'), text.size()));
    const auto piece = text.substr(0, text.find('/'));
    text.remove_prefix(piece.size());
    return std::string(piece);
}

void requireCapablePort(const ObjectRequest& request, int32_t port)
{
    uint32_t capabilities[geCapabilityWords]{};
    if (fportGetGeCapBm(switchHandle(), port, capabilities) < 0)
        request.refuse(MOX_NOT_SUPPORTED, "GigE Interface Capability not supported");
    if (capabilities[0] & GE_NO_IP_INTERFACES)
        request.refuse(MOX_NOT_SUPPORTED, "The GigE Interface configuration is not supported");
}

void readLanPort(const ObjectRequest& request, const IpKeys& keys, const std::string& name, IpSelector& selector)
{
    const auto slot = findInteger(request.instance, keys.port.slot);
    if (!slot)
        request.refuse(MOX_MISSING_KEY, "SlotNumber is absent");
    selector.namedAsLanPort = true;
    selector.slot = static_cast<int32_t>(*slot);
    selector.port = mox_lanPortToUport(name, selector.slot);
    if (selector.port < 0)
        refuseLogged(request, MOX_INVALID_PARAMETER,
                     format("Invalid LAN port (%s) specified in request", name.c_str()));
}

void readPort(const ObjectRequest& request, const SelectorRules& rules, IpSelector& selector)
{
    const auto lanPort = rules.keys.lanPort ? findText(request.instance, *rules.keys.lanPort) : std::nullopt;
    if (lanPort && !lanPort->empty()) // a Get shows GE ports with an empty name
        return readLanPort(request, rules.keys, std::string(*lanPort), selector);
    const EsmPort port = esmPortAt(requestedPlace(request, rules.keys.port));
    if (!port.isPresent())
        refuseAbsentPort(request, port.place);
    if (rules.needsCapablePort && port.kind != ESM_LAN_PORT)
        requireCapablePort(request, port.number);
    selector.slot = port.place.slot;
    selector.port = port.number;
}

void mox_ValidateAndGetDpID(const ObjectRequest& request, const IpKeys& keys, IpSelector& selector)
{
    const auto dp = findInteger(request.instance, keys.dp);
    if (!dp)
        refuseLogged(request, MOX_MISSING_KEY, "Missing dp-id attribute in request");
    selector.dp = static_cast<uint16_t>(*dp);
    if (*dp > lastDataProcessor)
        refuseLogged(request, MOX_INVALID_PARAMETER, format("Invalid dp-id (%d) specified in request", selector.dp));
    if (const int code = esm_get_node(selector.slot, selector.dp, &selector.node)) {
        mox_LogAndAddVyxError(
            request, code, format("Invalid dp-id (%d) or slot (%d) specified in request", selector.dp, selector.slot));
        endRequest();
    }
    MOX_LOG(Trace, "slot:%d dp_id:%d dp_node:0x%x", selector.slot, selector.dp, selector.node);
}

void readAddress(const ObjectRequest& request, const SelectorRules& rules, IpSelector& selector)
{
    const auto text = givenText(request, rules.keys.address);
    if (text.empty())
        refuseLogged(request, MOX_MISSING_KEY, "IP address is not specified");
    const auto address = mox_ValidateAndGetIPAddress(request, text);
    if (!address)
        endRequest();
    if (isRestSession(request.session) && !address->suffix.empty())
        request.refuse(MOX_INVALID_PARAMETER, rules.suffixInRest);
    selector.address = *address;
}

void readLengths(const ObjectRequest& request, const SelectorRules& rules, IpSelector& selector)
{
    const bool isRest = isRestSession(request.session);
    const int32_t longest = selector.address.family == IP_V4 ? 32 : 128;
    if (selector.address.family == IP_V6 && !selector.address.suffix.empty()) {
        selector.suffixLength = parseNumber(selector.address.suffix, 0, longest);
        if (!selector.suffixLength)
            refuseLogged(request, rules.keys.badLengthCode, badLength);
    }
    const auto length = findInteger(request.instance, rules.keys.prefixLength);
    if (!length && isRest && rules.prefix == Prefix::Required)
        refuseLogged(request, MOX_MISSING_KEY, rules.lengthMissingInRest);
    if (!length || (*length == 0 && rules.prefix == Prefix::Optional))
        return;
    if (*length > longest || (*length == 0 && isRest))
        refuseLogged(request, rules.keys.badLengthCode, badLength);
    selector.length = static_cast<int32_t>(*length);
}

std::optional<IpMask> givenMask(const ObjectRequest& request, const IpKeys& keys, int family)
{
    const std::string text(givenText(request, keys.netMask));
    if (text.empty())
        return std::nullopt;
    IpMask mask{};
    // A mask that starts with a zero bit but has other bits set would otherwise be taken for the mask of all networks.
    if (readIpAddress(mask.data(), text) != family || (ip_get_pfx(mask.data(), family) == 0 && mask != IpMask{}))
        request.refuse(MOX_MISSING_KEY, "Invalid network mask");
    return mask;
}

IpMask maskOfLength(int32_t length)
{
    IpMask mask{};
    ip_set_pfx(mask.data(), length);
    return mask;
}

} // namespace

void requireAdminDomainControl(const ObjectRequest& request, const uint8_t* targetWwn)
{
    const int access = ad_get_switch_access_ng(targetWwn);
    if (access < 0 || !(access & AD_CONTROL))
        request.refuse(MOX_NOT_AUTHORIZED, "input parameters failed ad check.");
}

IpSelector readSelector(const ObjectRequest& request, const SelectorRules& rules)
{
    IpSelector selector;
    readPort(request, rules, selector);
    mox_ValidateAndGetDpID(request, rules.keys, selector);
    readAddress(request, rules, selector);
    if (rules.prefix != Prefix::Ignored)
        readLengths(request, rules, selector);
    return selector;
}

std::optional<IpMask> readMask(const ObjectRequest& request, const SelectorRules& rules, const IpSelector& selector)
{
    const bool isRest = isRestSession(request.session);
    const bool isV4 = selector.address.family == IP_V4;
    const auto mask = givenMask(request, rules.keys, selector.address.family);
    if (rules.prefix == Prefix::Ignored)
        return mask;
    if (mask && selector.length && ip_get_pfx(mask->data(), selector.address.family) != *selector.length)
        request.refuse(MOX_MISSING_KEY, "Only one of Netmask or prefix length should be specified.");
    if (mask && isV4)
        return maskOfLength(ip_get_pfx(mask->data(), IP_V4));
    if (mask && isRest)
        request.refuse(MOX_MISSING_KEY, "Only prefix length should be specified for IPV6.");
    if (const auto length = selector.length ? selector.length : selector.suffixLength)
        return maskOfLength(*length);
    if (rules.prefix == Prefix::Optional || (rules.prefix == Prefix::KeptByRest && isRest))
        return mask;
    request.refuse(MOX_MISSING_KEY, isV4 ? "IPV4 prefix length is absent" : "IPV6 prefix length is absent");
}

std::optional<ExtensionAddress> mox_ValidateAndGetIPAddress(const ObjectRequest& request, std::string_view text)
{
    ExtensionAddress address{.text = takePiece(text), .suffix = takePiece(text)};
    const int family = address.text.empty() ? 0 : readIpAddress(address.bytes.data(), address.text);
    if (family != IP_V4 && family != IP_V6) {
        mox_LogAndAddMoxError(request, MOX_INVALID_PARAMETER, "IP address is invalid");
        return std::nullopt;
    }
    address.family = static_cast<uint8_t>(family);
    if (family == IP_V6) {
        const auto given = std::exchange(address.text, ipText(address.bytes.data(), family));
        MOX_LOG(Failure, "User %s %s -> translated %s", "address", given.c_str(), address.text.c_str());
    }
    return address;
}

std::string_view givenText(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    return findText(request.instance, descriptor).value_or("");
}

int readIpAddress(uint8_t* address, const std::string& text)
{
    constexpr size_t longestAddress = 45;
    return text.size() <= longestAddress ? ip_pton(address, text.c_str()) : 0;
}

std::string ipText(const uint8_t* address, int family)
{
    char text[46]{};
    ip_ntop(text, address, family);
    return std::string(textOfField(text));
}

std::string flagsText(void (*write)(char*, uint32_t), uint32_t status, size_t longest)
{
    char text[esmFlagsTextSize]{};
    write(text, status);
    return {text, strnlen(text, std::min(longest, sizeof text))};
}

void reportEsmFailure(const ObjectRequest& request, int32_t code, const char* consequence)
{
    if (code != 0)
        mox_LogAndAddVyxError(request, code, mox_esm_lasterr(code) + ' ' + consequence);
}

} // namespace mox::inline ge
