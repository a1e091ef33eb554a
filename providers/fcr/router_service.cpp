#include "providers/fcr/router_service.h"

#include <arpa/inet.h>

#include <mox/keys.h>

#include "platform/ports/ports.h"
#include "tarix/ls.h"

namespace mox {

bool is_base_switch_on()
{
    const int answer = VF_ENABLED() ? ls_get_attribute(getMySwitch(), "BSW", nullptr) : 1;
    if (answer < 0) // "no" would hide the router's settings, and "yes" would allow changes
        fail(MOX_FAILED, "Failed to find out whether this is the base switch");
    return answer != 0;
}

std::optional<mox_obj_err_t> mox_ValidateFCRouterState()
{
    uint16_t state = 0;
    if (const int status = isw_get_fcr_state(&state))
        return fcr::routerError(status, "Internal error, cannot talk to FC Router daemon.");
    if (state == ISW_DISABLED || state == ISW_BEING_DISABLED)
        return fcr::routerError(MOX_FAILED, "Please enable FC Router to perform required operation");
    if (!is_base_switch_on())
        return fcr::routerError(MOX_FAILED, fcr::onlyOnBaseSwitch);
    return std::nullopt;
}

namespace fcr {

mox_obj_err_t routerError(int32_t code, std::string_view text)
{
    return platformError(code != 0 ? code : MOX_FAILED, text, MOX_ERROR, MOX_AREA_FC_ROUTE);
}

mox_obj_err_t readError(int32_t code, std::string_view text, std::string_view ifNotRunning)
{
    return routerError(code, code == ISW_NOT_RUNNING ? ifNotRunning : text);
}

void refuseValue(const PropertyTurn& turn, const mox_obj_err_t& error)
{
    refuseProperty(turn, turn.descriptor(), error);
}

std::optional<Wwn> scanWwn(std::string_view text)
{
    constexpr size_t longest = 23;
    Wwn wwn{};
    if (text.size() > longest || wwnscanf(std::string(text).c_str(), wwn.data()) < 0)
        return std::nullopt;
    return wwn;
}

std::string ipv6Text(const uint8_t address[16])
{
    char text[INET6_ADDRSTRLEN];
    return inet_ntop(AF_INET6, address, text, sizeof text) ? text : "0::0";
}

std::vector<int32_t> activeExPorts()
{
    std::vector<int32_t> ports;
    for (int32_t port = 0; port < fcPortLimit; ++port)
        if (hasKind(port, PortRecord::EX_PORT))
            ports.push_back(port);
    return ports;
}

InstancePtr switchKey(MOX_Session* session, const uint8_t* targetWwn, const uint8_t switchWwn[8])
{
    MOX_Instance* made = nullptr;
    const auto result = mox_CreateSwitchObjectKeys(session, targetWwn, switchWwn, &made);
    InstancePtr key(made);
    check(result);
    return key;
}

} // namespace fcr
} // namespace mox
