/*
 * Moves management addresses, subnet masks and gateways between the slots of an AddressTable and
 * the properties of a request. readAddresses fills the table; the Get functions select slots by
 * interface, owner, family and origin and format them. The Set functions check the values first,
 * then change slots of the caller's table and return whether it now differs, so an error can be
 * reported while the result is still true. While DHCP is on, IPv4 values and masks from some
 * requests are reported as not changed. Link-local addresses and mox_get_CpIpAddress do without
 * the table and query the system directly.
 */
#include "providers/common/management_address_properties.h"

#include <sys/socket.h>

#include <algorithm>
#include <utility>

#include "core/kit/list_values.h"
#include "platform/application_error.h"
#include "platform/switch/peer_board.h"
#include "platform/system/child.h"
#include "platform/text/addresses.h"
#include "providers/common/flag_answer.h"
#include "tarix/chassis.h"
#include "tarix/ham.h"
#include "tarix/switch.h"

namespace mox {
namespace {

// The element is the position of the wrong value in a list; the default stands for the property as
// a whole.
void reportInvalid(PropertyTurn& turn, int32_t element = -1)
{
    turn.reportInvalid("invalid parameter passed", element);
}

void reportNoSlot(PropertyTurn& turn)
{
    turn.report(libraryError(MOX_NOT_FOUND, "Could not find IP address slot to store"));
}

// Reports that a value could not be stored, with the reason.
void reportRefusal(PropertyTurn& turn, const char* text, const std::string& reason)
{
    turn.report(libraryError(MOX_NOT_FOUND, format("%s : %s", text, reason.c_str())));
}

void reportNothingFound(PropertyTurn& turn, const char* text, int32_t severity)
{
    turn.report(platformError(-1, text, severity, MOX_AREA_APPLICATION));
}

// Tells the families apart by the colon alone, so it also works with a prefix length attached. It
// does not validate the text.
bool isIpv6(std::string_view text)
{
    return text.find(':') != text.npos;
}

// Returns a pointer into the container, or null if no slot passes. The pointer is valid only while
// the container is neither resized nor replaced.
template <typename Slots, typename Test>
auto findSlot(Slots& slots, Test test)
{
    const auto found = std::find_if(slots.begin(), slots.end(), test);
    return found == slots.end() ? nullptr : &*found;
}

// The control processors that get the same settings: this one, and in a chassis also its peer. Refuses the request if
// this one is not known, since only its peer would change.
std::vector<int32_t> processors(const ObjectRequest& request)
{
    std::vector<int32_t> numbers = {getThisCPNum()};
    if (numbers[0] < 0)
        request.refuse(MOX_FAILED, "Failed to get the number of this CP");
    // A missing peer is not an error: its negative number is left out, and the settings go to this
    // processor alone.
    if (const int peer = getPeerCPNum(); isSlotBased() && peer >= 0)
        numbers.push_back(peer);
    return numbers;
}

// Whether an address slot belongs to the interface of this switch. Each logical switch has its own IPFC interface.
bool isOfThisSwitch(const LocalAddress& slot, ipAdmInterface interface)
{
    return slot.belongsTo(interface) && (interface != IPADM_IPFC || slot.id.logicalSwitch == getMySwitch());
}

// Matches the slot whether or not it holds an address, so that mox_set_ipfc_address can find an
// empty one to fill. The number is captured by value because the returned test outlives the
// parameter.
auto isIpfcOf(int32_t logicalSwitch)
{
    return [logicalSwitch](const LocalAddress& slot) {
        return slot.belongsTo(IPADM_IPFC) && slot.id.logicalSwitch == logicalSwitch && slot.id.owner == logicalSwitch &&
               slot.id.family == AF_INET;
    };
}

// Readers and the mask setter use this stricter test, since a mask has a meaning only with an
// address.
auto isSetIpfcOf(int32_t logicalSwitch)
{
    return [isIpfc = isIpfcOf(logicalSwitch)](const LocalAddress& slot) { return isIpfc(slot) && slot.isSet(); };
}

// ---- Lists of at most one IPv4 and one IPv6 value

// The error texts, which differ between lists of addresses and lists of gateways.
struct ListTexts {
    const char* tooMany;
    const char* secondIpv4;
    const char* secondIpv6;
    const char* keptByDhcp;
    const char* ignoredByDhcp;
    const char* notStored;
    // If true, values may carry a prefix length, and IPv6 values must. If false, a prefix length
    // makes the value invalid.
    bool withPrefix;
};
constexpr ListTexts addressTexts = {
    .tooMany = "More than two addresses are not allowed",
    .secondIpv4 = "Only one IPv4 address is allowed",
    .secondIpv6 = "Only one IPv6 address is allowed",
    .keptByDhcp = "Since DHCP is enabled, IPv4 address will not be cleared",
    .ignoredByDhcp = "Since DHCP is enabled, IPv4 address passed will not be configured",
    .notStored = "Could not set IP address",
    .withPrefix = true,
};
constexpr ListTexts gatewayTexts = {
    .tooMany = "More than two gateways are not allowed",
    .secondIpv4 = "Only one IPv4 gateway is allowed",
    .secondIpv6 = "Only one IPv6 gateway is allowed",
    .keptByDhcp = "Since DHCP is enabled, IPv4 gateway will not be cleared",
    .ignoredByDhcp = "Since DHCP is enabled, IPv4 gateway passed will not be configured",
    .notStored = "Could not set Gateway IP address",
    .withPrefix = false,
};

// Reads the values of the property. Gives no value when they are not valid. While DHCP manages the IPv4 value, an IPv4
// value in the request is ignored.
std::optional<std::vector<std::string>> readValues(PropertySet& set, const ListTexts& texts, bool dhcp)
{
    // Reports the error and returns the empty result in one step, so that each check can end with
    // a single return.
    const auto refuse = [&](const char* text) {
        set.reportInvalid(text);
        return std::nullopt;
    };
    // The count comes from the client and is tested before the list is read.
    if (set.property->value.valueMaps.count < 0)
        return refuse("invalid parameter passed");
    auto values = listedTexts(*set.property);
    if (values.size() > 2)
        return refuse(texts.tooMany);

    for (size_t i = 0; i < values.size(); ++i) {
        const auto [address, prefix] = mox_getipv6_address_prefix(values[i]);
        // The address is shorter than the whole value exactly when something was split off behind
        // it.
        const bool hasPrefix = address.size() < values[i].size();
        if (!mox_validate_ip(std::string(address).c_str()) || (hasPrefix && !texts.withPrefix)) {
            reportInvalid(set, static_cast<int32_t>(i));
            return std::nullopt;
        }
        // An IPv4 value without a prefix passes, since its mask can be set separately.
        if (isIpv6(address) && texts.withPrefix && !hasPrefix)
            return refuse("IPv6 address should be specified in address/prefix format");
    }
    const auto ipv6Count = std::count_if(values.begin(), values.end(), isIpv6);
    const auto ipv4Count = static_cast<ptrdiff_t>(values.size()) - ipv6Count;
    if (ipv4Count > 1)
        return refuse(texts.secondIpv4);
    if (ipv6Count > 1)
        return refuse(texts.secondIpv6);
    // The report is made even if the request has no IPv4 value, because leaving it out asks for
    // clearing it. The IPv4 value is then dropped and the IPv6 value is still processed, so this
    // is not a refusal.
    if (dhcp) {
        set.report(libraryError(MOX_NOT_CHANGED, ipv4Count ? texts.ignoredByDhcp : texts.keptByDhcp));
        std::erase_if(values, [](const std::string& value) { return !isIpv6(value); });
    }
    return values;
}

// Replaces the static values. When one cannot be stored, all slots keep their values.
template <typename Slot, typename Ownership, typename Writer>
bool replaceValues(PropertySet& set, std::vector<Slot>& slots, Ownership isOwn, bool dhcp, Writer write,
                   const std::vector<std::string>& values, const ListTexts& texts)
{
    // The work is done on a copy, and an early return drops it. This is what keeps the old values
    // after a failure on the second of two values.
    auto changed = slots;
    for (auto& slot : changed) {
        // Own static slots are emptied first, which makes them available to the search below. A
        // family that the request leaves out stays empty, so an empty list clears the static
        // values.
        if (isOwn(slot) && (slot.origin(dhcp) & STATIC_ADDRESSES))
            slot.flags |= IPADM_NO_ADDRESS;
    }
    for (const auto& value : values) {
        const auto wanted = isIpv6(value) ? STATIC_IPV6 : STATIC_IPV4;
        // The slot must be empty as well as of the right origin, so a slot filled for an earlier
        // value is not chosen again.
        auto* slot = findSlot(
            changed, [&](const Slot& slot) { return isOwn(slot) && !slot.isSet() && slot.origin(dhcp) == wanted; });
        if (!slot) {
            reportNoSlot(set);
            return false;
        }
        if (const SlotChange written = write(*slot, value); written.refused()) {
            reportRefusal(set, texts.notStored, written.refusal);
            return false;
        }
    }
    slots = std::move(changed);
    return true;
}

// ---- Lists of any length

bool isAddressOfList(const std::string& text)
{
    // An IPv6 address needs its prefix length here, while an IPv4 address may come without:
    // "fe80::1/64" passes and "fe80::1" does not.
    const auto [address, prefix] = mox_getipv6_address_prefix(text);
    return mox_validate_ip(std::string(address).c_str()) && (prefix || !isIpv6(address));
}

// Takes the slot by value and writes to that copy as a trial. If the write is accepted and changes
// nothing, the slot already has this address, and the caller's slot is untouched.
bool holds(LocalAddress slot, const std::string& text)
{
    const auto written = setLocalIpAddr(slot, text);
    return !written.changed && !written.refused();
}

// ---- Masks

// Reads a subnet mask. An empty text means no mask; an invalid one gives no value.
std::optional<std::string> readMask(PropertySet& set)
{
    const char* mask = set.property->value.string;
    if (!mask) {
        set.reportInvalid("Null string passed for setting subnet mask");
        return std::nullopt;
    }
    if (*mask && !MOX_IsValidIPV4(mask)) {
        reportInvalid(set);
        return std::nullopt;
    }
    return *mask ? mask : "0.0.0.0";
}

bool storeMask(PropertySet& set, LocalAddress* slot, const std::string& mask, const char* noSlot)
{
    // Removing a mask where no address is configured succeeds without a change. This test must
    // come before the next one, which refuses a missing slot.
    if (!slot && set.text().empty()) // there is no mask, as the request has it
        return true;
    if (!slot) {
        set.reportInvalid(noSlot);
        return false;
    }
    const auto written = setLocalIpMask(*slot, mask);
    if (written.refused())
        reportRefusal(set, "Could not set subnet mask", written.refusal);
    return !written.refused();
}

// ---- Link-local addresses

// Finds the link-local address of an interface with the ip tool, which prints one address per line:
// "2: bond0    inet6 fe80::1/64 scope link ..."
std::optional<std::string> linkLocalAddress(const std::vector<std::string>& prefix, const char* interface)
{
    // The prefix goes in front of the command, so the same code runs the tool here with an empty
    // prefix or on the peer through rsh.
    auto command = prefix;
    for (const char* word : {"/sbin/ip", "-6", "-o", "addr", "show", "dev", interface, "scope", "link"})
        command.emplace_back(word);
    const auto result = runChild(command, {.keepErrors = false, .timeLimit = std::chrono::seconds(5)});
    // The blanks around the word make sure that a whole word is found. The first match is used, so
    // further addresses of the interface are ignored.
    constexpr std::string_view label = " inet6 ";
    const auto place = result.output.find(label);
    if (!result.succeeded() || place == std::string::npos)
        return std::nullopt;
    // In the line above, the label starts at position 11 and has 7 characters, so the address
    // starts at 18. The next blank is at 28, which gives the 10 characters "fe80::1/64".
    const auto start = place + label.size();
    const auto text = result.output.substr(start, result.output.find_first_of(" \n", start) - start);
    // Output that is not a valid address with a prefix counts as not found, so other text of the
    // tool does not reach the client.
    return MOX_IsValidIPV6AddressPrefix(text.c_str(), 1) ? std::optional(text) : std::nullopt;
}

std::optional<std::string> linkLocalAddressOf(int32_t cp)
{
    // This processor is asked directly, first on bond0 and then, if that has no link-local
    // address, on eth0. The peer is asked for bond0 alone.
    if (cp == getThisCPNum()) {
        const auto bonded = linkLocalAddress({}, "bond0");
        return bonded ? bonded : linkLocalAddress({}, "eth0");
    }
    const auto peer = peerAddress();
    // The peer's address becomes an argument of rsh, so nothing is started unless it is a valid
    // IPv4 address.
    if (!MOX_IsValidIPV4(peer.c_str()))
        return std::nullopt;
    return linkLocalAddress({"/usr/bin/rsh", peer}, "bond0");
}

} // namespace

bool readAddresses(const ObjectRequest& request, AddressTable& table, const char* failure)
{
    const int32_t status = getIPAddresses(table);
    // On failure the table is emptied, so that no partly read data is left in it. The error goes
    // to the operation, and the caller learns from the result that there is nothing to show.
    if (status != 0) {
        table = {};
        request.reportOperation(platformError(status, failure, MOX_ERROR, MOX_AREA_IP_ADMIN));
    }
    return status == 0;
}

// ---- Get

void mox_get_ip_address(PropertyGet& get, const AddressTable& table, ipAdmInterface interface,
                        AddressFormatter formatter)
{
    std::vector<std::string> texts;
    for (const auto& slot : table.local) {
        // IPv4 slots are listed even when they are not set, while IPv6 slots need an address, a
        // prefix and an origin other than stateless.
        const bool listed = slot.id.family == AF_INET ||
                            (slot.isSet() && slot.hasPrefix() && slot.origin(table.dhcp()) != STATELESS_IPV6);
        // A slot that cannot be formatted becomes an empty text and is not skipped, so the other
        // texts keep their positions.
        if (listed && isOfThisSwitch(slot, interface))
            texts.push_back(formatter(slot).value_or(""));
    }
    if (texts.empty())
        return reportNothingFound(get, "Could not get address list", MOX_ERROR);
    get.texts(texts);
}

void mox_get_ip_address_ex(PropertyGet& get, const AddressTable& table, const AddressOwner& owner, uint32_t origins)
{
    std::vector<MapEntry> entries;
    for (const auto& slot : table.local) {
        // Origins is a set of bits, so one call can ask for several kinds of address, such as
        // static IPv4 and static IPv6 together.
        if (slot.belongsTo(IPADM_ETHERNET, owner) && slot.isSet() && (slot.origin(table.dhcp()) & origins))
            entries.push_back({"ip-address", getLocalIPAddrStrEx(slot).value_or("")});
    }
    // Without a match the property gets no value and no error, unlike in mox_get_ip_address.
    if (!entries.empty())
        get.maps(entries);
}

void mox_get_subnet_mask(PropertyGet& get, const AddressTable& table, AddressOrigin origin)
{
    const auto* slot = findSlot(table.local, [&](const LocalAddress& slot) {
        // Here the origin must be equal to the given one, since the property shows a single mask.
        // The first matching slot is used.
        return slot.belongsTo(IPADM_ETHERNET) && slot.isSet() && slot.origin(table.dhcp()) == origin;
    });
    if (!slot)
        return;
    if (const auto mask = getLocalIPMaskStr(*slot))
        get.value(*mask);
    else
        showUnread(get, libraryError(MOX_NOT_FOUND, "Error in getting subnet mask"));
}

void mox_get_ipfc_address(PropertyGet& get, const AddressTable& table, int32_t logicalSwitch)
{
    if (const auto* slot = findSlot(table.local, isSetIpfcOf(logicalSwitch)))
        get.value(*getLocalIPAddrStrEx(*slot));
}

void mox_get_ipfc_subnet_mask(PropertyGet& get, const AddressTable& table, int32_t logicalSwitch)
{
    const auto* slot = findSlot(table.local, isSetIpfcOf(logicalSwitch));
    // No address means no mask and is not an error. An address whose mask cannot be read is
    // reported below.
    if (!slot)
        return;
    if (const auto mask = getLocalIPMaskStr(*slot))
        get.value(*mask);
    else
        showUnread(get, libraryError(MOX_NOT_FOUND, "Error in getting IPFC subnet mask"));
}

void mox_get_gateway(PropertyGet& get, const AddressTable& table, int32_t cp)
{
    const auto texts = getGWAddrInfo(table, cp);
    if (texts.empty())
        return reportNothingFound(get, "Could not get Gateway list", MOX_WARNING);
    get.texts(texts);
}

void mox_get_gateway_ex(PropertyGet& get, const AddressTable& table, uint32_t origins)
{
    const int cp = getThisCPNum();
    // Without the number of this processor no gateway could be matched, and the reply would
    // wrongly look as if none were configured.
    if (cp < 0)
        return showUnread(get, libraryError(MOX_FAILED, "Failed to get the number of this CP"));
    std::vector<MapEntry> entries;
    for (const auto& gateway : table.gateways) {
        if (gateway.belongsTo(cp) && gateway.isSet() && (gateway.origin(table.dhcp()) & origins))
            entries.push_back({"ip-gateway", getGatewayStr(gateway)});
    }
    if (entries.empty())
        return;
    // A property of a single text shows the first match in the order of the table. The test above
    // guarantees that there is one.
    if (get.descriptor().type == mox_ptype_string)
        get.value(entries[0].value);
    else
        get.maps(entries);
}

void mox_get_gateway_list(PropertyGet& get, const AddressTable& table, int32_t cp)
{
    auto gateways = getGWAddrInfo(table, cp);
    if (gateways.empty())
        return reportNothingFound(get, "could not get gateway list", MOX_WARNING);
    // IPv6 gateways are shown only where IPv6 is in use.
    const bool hasIpv6 =
        findSlot(table.local, [](const LocalAddress& slot) { return slot.id.family == AF_INET6 && slot.isSet(); });
    // Without a set IPv6 address, IPv6 gateways still remain if autoconfiguration or DHCPv6 is on,
    // since either can bring an address later. The list may end up empty and is then shown as
    // such.
    if (!hasIpv6 && !(table.flags & (ipAdmAddrTable::AUTOCONFIGURATION | ipAdmAddrTable::DHCPV6)))
        std::erase_if(gateways, isIpv6);
    std::vector<MapEntry> entries;
    for (const auto& gateway : gateways)
        entries.push_back({"ip-gateway", gateway});
    get.maps(entries);
}

// Gives the IPv4 mask if the property is a text, and otherwise the list of addresses. For the mask
// the status is returned and a failure is not reported here, so the caller must deal with it.
int32_t mox_get_CpIpAddress(PropertyGet& get, int32_t cp)
{
    Ipv4Settings ipv4;
    const int32_t status = getCpIpAddress(cp, ipv4);
    if (get.descriptor().type == mox_ptype_string) {
        if (status == 0)
            get.value(ipv4.mask);
        return status;
    }
    std::vector<MapEntry> entries;
    if (status == 0)
        entries.push_back({"ip-address", ipv4.address});
    Ipv6Settings ipv6;
    // A family that cannot be read is left out of the list without an error, and the result is 0
    // even if neither can be read.
    if (getCpIpAddressV6(cp, ipv6) == 0) {
        for (const auto& address : ipv6.addresses)
            entries.push_back({"ip-address", address});
    }
    get.maps(entries);
    return 0;
}

void mox_get_linklocal_address(PropertyGet& get, int32_t cp)
{
    get.value(linkLocalAddressOf(cp).value_or("NOT available"));
}

void mox_get_ipv6_address_info(PropertyGet& get, const AddressTable& table, Ipv6Info wanted)
{
    std::vector<std::string> texts;
    for (const auto& slot : table.local) {
        // The same slots pass for each kind of information, so for one table the lists of
        // addresses, states and origins correspond by position.
        if (slot.id.family != AF_INET6 || !slot.belongsTo(IPADM_ETHERNET) || !slot.isSet() || !slot.hasPrefix())
            continue;
        if (wanted == Ipv6Info::Addresses)
            texts.push_back(getLocalIPAddrStrEx(slot).value_or(""));
        else if (wanted == Ipv6Info::States)
            texts.emplace_back(slot.state());
        else
            texts.emplace_back(slot.flags & IPADM_STATELESS ? "stateless" : "static");
    }
    if (texts.empty())
        return reportNothingFound(get, "Could not get address list", MOX_WARNING);
    get.texts(texts);
}

// ---- Set

bool mox_set_gateway(PropertySet& set, AddressTable& table)
{
    const auto values = readValues(set, gatewayTexts, table.dhcp());
    if (!values)
        return false;
    // The old gateways are kept for the comparison at the end, because a processor that was
    // already updated stays changed when the next one fails.
    const auto before = table.gateways;
    const auto replaceOf = [&](int32_t cp) {
        const auto isOwn = [cp](const Gateway& gateway) { return gateway.belongsTo(cp); };
        return replaceValues(set, table.gateways, isOwn, table.dhcp(), setGatewayIpAddr, *values, gatewayTexts);
    };
    // Each processor has its own gateway slots, which are replaced as a unit. After a failure the
    // loop stops, so the same error is not reported again for the peer.
    for (const int32_t cp : processors(set)) {
        if (!replaceOf(cp))
            break;
    }
    return table.gateways != before;
}

bool mox_set_ip_address_ex(PropertySet& set, AddressTable& table, const AddressOwner& owner)
{
    const auto values = readValues(set, addressTexts, table.dhcp());
    if (!values)
        return false;
    const auto before = table.local;
    const auto isOwn = [&](const LocalAddress& slot) { return slot.belongsTo(IPADM_ETHERNET, owner); };
    // The result is not needed: after a failure the slots are as before, and the comparison gives
    // false.
    replaceValues(set, table.local, isOwn, table.dhcp(), setLocalIpAddrEx, *values, addressTexts);
    return table.local != before;
}

bool mox_set_ip_address(PropertySet& set, AddressTable& table, ipAdmInterface interface, AddressWriter write,
                        bool replace)
{
    auto texts = set.texts();
    std::erase(texts, ""); // the mask of an IPv6 address, as a Get shows it
    // An empty list is refused, so this function cannot be used to clear the addresses.
    if (texts.empty()) {
        reportInvalid(set);
        return false;
    }
    const auto wrong = std::find_if_not(texts.begin(), texts.end(), isAddressOfList);
    if (wrong != texts.end()) {
        reportInvalid(set, static_cast<int32_t>(wrong - texts.begin()));
        return false;
    }

    // Changes go to a copy that replaces the table's slots at the end, so an error on a later
    // address leaves the table as it was.
    auto changed = table.local;
    // The origin is asked for as if DHCP were off. IPv4 slots count by their family alone, so they
    // can be written even while DHCP supplies the address.
    const auto isStatic = [&](const LocalAddress& slot) {
        return isOfThisSwitch(slot, interface) && (slot.id.family == AF_INET || slot.origin(false) == STATIC_IPV6);
    };
    for (auto& slot : changed) {
        // With two IPv4 slots and one IPv4 address in the request, replacing empties the second
        // slot. Without replacing, the first is overwritten and the second keeps its address.
        if (replace && isStatic(slot))
            slot.flags |= IPADM_NO_ADDRESS;
    }
    // IPv4 and IPv6 addresses have separate slots, which are filled in order.
    auto nextIpv4 = changed.begin(), nextIpv6 = changed.begin();
    for (const auto& text : texts) {
        const auto comesByDhcp = [&](const LocalAddress& slot) {
            return slot.belongsTo(interface) && slot.origin(false) == STATEFUL_IPV6 && holds(slot, text);
        };
        // A list that a client read and sends back can contain addresses from DHCPv6. One that
        // such a slot already holds is skipped, so it is not stored a second time as static.
        if (findSlot(changed, comesByDhcp))
            continue;
        const int family = isIpv6(text) ? AF_INET6 : AF_INET;
        // This is a reference, so moving it on lasts until the next address of the same family.
        // For IPv4, IPv6, IPv4 the third address continues behind the IPv4 slot that the first one
        // took.
        auto& next = isIpv6(text) ? nextIpv6 : nextIpv4;
        next = std::find_if(next, changed.end(),
                            [&](const LocalAddress& slot) { return isStatic(slot) && slot.id.family == family; });
        if (next == changed.end()) {
            reportNoSlot(set);
            return false;
        }
        // The position moves past the slot with the write, otherwise the next address of this
        // family would overwrite it.
        if (write(*next++, text).refused()) {
            // The text refers to an element of the vector, so the distance from its start is the
            // position to report.
            set.report(applicationError(-1, "Could not set IP address"), static_cast<int32_t>(&text - texts.data()));
            return false;
        }
    }
    // Stores the new slots and compares the old ones, which exchange returns, with them. The copy
    // is passed without a move because the comparison still needs it.
    return std::exchange(table.local, changed) != changed;
}

bool mox_set_subnet_mask(PropertySet& set, AddressTable& table)
{
    const auto mask = readMask(set);
    if (!mask)
        return false;
    // The mask is checked before this, so an invalid one is reported as such even while DHCP is
    // on.
    if (table.dhcp()) {
        set.report(libraryError(
            MOX_NOT_CHANGED, set.text().empty() ? "Since DHCP is enabled, subnet mask will not be cleared"
                                                : "Since DHCP is enabled, subnet mask passed will not be configured"));
        return false;
    }
    const auto before = table.local;
    // Finds the set IPv4 slot of an owner. The pointer leads into the table itself, so storeMask
    // changes the caller's data.
    const auto slotOf = [&](const AddressOwner& owner) {
        return findSlot(table.local, [&](const LocalAddress& slot) {
            return slot.belongsTo(IPADM_ETHERNET, owner) && slot.isSet() && slot.id.family == AF_INET;
        });
    };
    // The address of the default owner comes first. The processors of a chassis follow only if
    // that succeeded, and the first failure among them ends the loop.
    if (storeMask(set, slotOf({}), *mask, "An IPv4 address is not configured") && isSlotBased()) {
        for (const int32_t cp : processors(set)) {
            if (!storeMask(set, slotOf({IPADM_CP, cp}), *mask, "IPv4 address is not configured"))
                break;
        }
    }
    return table.local != before;
}

bool mox_set_ipfc_address(PropertySet& set, AddressTable& table, int32_t logicalSwitch)
{
    const char* text = set.property->value.string;
    if (!text || (*text && !MOX_IsValidIPV4(text))) {
        set.reportInvalid(text ? "A valid IPv4 address should be specified" : "invalid parameter passed");
        return false;
    }
    auto* slot = findSlot(table.local, isIpfcOf(logicalSwitch));
    if (!slot) {
        reportNoSlot(set);
        return false;
    }
    // One slot is enough to compare here, since no other slot is touched.
    const LocalAddress before = *slot;
    if (const auto written = setLocalIpAddrEx(*slot, *text ? text : "0.0.0.0"); written.refused())
        reportRefusal(set, "Could not set IP address", written.refusal);
    return !(*slot == before);
}

bool mox_set_ipfc_subnet_mask(PropertySet& set, AddressTable& table, int32_t logicalSwitch)
{
    const auto mask = readMask(set);
    if (!mask)
        return false;
    auto* slot = findSlot(table.local, isSetIpfcOf(logicalSwitch));
    const auto before = table.local;
    // The slot may be null: storeMask then accepts an empty mask and refuses any other. Its result
    // is not needed, as the comparison shows whether anything changed.
    storeMask(set, slot, *mask, "A valid IPFC address is not configured");
    return table.local != before;
}

} // namespace mox
