// Zorvant_Switch: link aggregation (LACP) and FCoE ENodes, as settings of the Ethernet service.
#include "platform/ethernet_request.h"
#include "platform/allocated.h"
#include "providers/switch/classes.h"
#include "providers/switch/switch.h"
#include "tarix/ucid.h"

namespace mox {

namespace {

struct Message {
    EthernetMessage kind;
    uint32_t subject; // first word of the message
};
constexpr Message enodeQuery{EthernetMessages::fcoeQuery, 20};
constexpr Message lacpQuery{{UCID_LACP, 11, 44, UCID_STATUS_QUERY}, 16};
constexpr Message enodeChange{EthernetMessages::fcoeSwitch, 2};
constexpr Message lacpChange{EthernetMessages::portChannel, 0x200};

// Sends a message to the Ethernet service. Returns the reply, or nothing on failure.
std::optional<std::string> ask(const Message& message, uint32_t value = 0)
{
    const auto reply = askEthernetService(message.kind, message.kind.record().u32(message.subject).u32(value));
    return reply.status == 0 && reply.hasData ? std::optional(reply.data) : std::nullopt;
}

template <auto field>
void getLacp(SwitchGet& get)
{
    get.lacpInfo ? get.value(*get.lacpInfo.*field) : get.unsupported();
}

void setLacpPriority(SwitchSet& set)
{
    const auto refuse = [&](const char* text) { addObjectError(set.session, set.instance, libraryError(-1, text)); };
    if (!is_lacp_capable_switch())
        return refuse("Error :: LACP Not supported on this platform");
    if (set.integer() > UINT16_MAX)
        return refuse("Error :: system Priority Value is out of range [0 - 65535]");
    if (!ask(lacpChange, static_cast<uint32_t>(set.integer())))
        set.reportOperation(libraryError(-1, "Failed to set LACP system prio"));
}

void setEnodes(SwitchSet& set)
{
    const auto count = static_cast<uint32_t>(set.integer());
    char refusal[256] = "";
    if (const int code = mox_ValidateEnode(count, refusal))
        return set.reportOperation(libraryError(code, textOfField(refusal)));
    if (!ask(enodeChange, count))
        set.reportOperation(libraryError(-1, "Failed to set the ENODES"));
}

constexpr SwitchRule rules[] = {
    {SWITCH_LACPSYSTEMMAC, [](SwitchGet& get) { get.isRest() ? getLacp<&LacpInfo::macAddress>(get) : void(); }},
    {SWITCH_LACPSYSTEMPRIORITY, getLacp<&LacpInfo::priority>, setLacpPriority},
    {SWITCH_ENODES, [](SwitchGet& get) { get.value(get.enodeInfo.enodes); }, setEnodes},
    {SWITCH_MACADDRESS, [](SwitchGet& get) { get.value(get.enodeInfo.macAddress); }},
    {SWITCH_DOMAINID, [](SwitchGet& get) { get.value(get.enodeInfo.domain); }},
};

} // namespace

const SwitchRules switchEthernetRules = rules;

EnodeInfo readEnodeInfo(const ObjectRequest& request)
{
    if (is_switch_FCoE_capable() != 1)
        return {};
    const auto bytes = ask(enodeQuery).value_or("");
    RecordReader reply(bytes);
    EnodeInfo info{reply.at(12).text(20), reply.u32(), reply.u32()};
    if (!reply.ok())
        request.refuse(-1, "Failed to get the ENODES details");
    return info;
}

std::optional<LacpInfo> readLacpInfo(const ObjectRequest& request)
{
    constexpr int macAddressSize = 6;
    if (is_lacp_capable_switch() != 1)
        return std::nullopt;
    const auto bytes = ask(lacpQuery).value_or("");
    RecordReader reply(bytes);
    LacpInfo info{reply.at(16).u16(), {}};
    for (int i = 0; i < macAddressSize; ++i)
        info.macAddress += format("%s%02x", i ? ":" : "", reply.u8());
    if (!reply.ok())
        request.refuse(-1, "Failed to get the LACP details");
    return info;
}

} // namespace mox
