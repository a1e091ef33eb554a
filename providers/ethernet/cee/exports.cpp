// Functions for front ends and plug-in modules: error records, names of interfaces, and requests to moxd.
#include <cstdio>

#include <mox/ethernet.h>

#include "platform/daemon_request.h"
#include "platform/result.h"
#include "platform/services.h"
#include "providers/ethernet/cee/interface_requests.h"
#include "tarix/ethernet_port.h"
#include "tarix/fcoe_config.h"

using namespace mox;

namespace {

constexpr int32_t daemonSeconds = 20;
constexpr int32_t layer2 = 1;

mox_obj_err_t errorOf(int32_t code, const char* text, int32_t area)
{
    constexpr size_t longest = 1022;
    return serviceError(code, std::string_view(text ? text : "").substr(0, longest), area);
}

} // namespace

mox_obj_err_t mox_get_fcoe_errstr(int32_t code)
{
    return errorOf(code, fcoed_err_msg(code), MOX_AREA_FCOE);
}

mox_obj_err_t mox_get_dce_errstr(int32_t code)
{
    return errorOf(code, dce_api_err_code2str(code), MOX_AREA_IP_INTERFACE);
}

uint64_t getCEEPortSpeed(uint32_t code)
{
    constexpr uint64_t gigabits[] = {0, 1, 2, 4, 8, 10};
    return code < std::size(gigabits) ? gigabits[code] * 1'000'000'000 : 0;
}

const char* get_mode_string(int32_t mode)
{
    return mode == 0 ? "L3" : mode == layer2 ? "L2" : "None";
}

const char* get_L2Type_string(const MOX_CeeInterface* interface)
{
    constexpr const char* types[] = {"Invalid", "Access", "Converged", "Trunk"};
    if (!interface || interface->mode != layer2)
        return "NA";
    const auto type = static_cast<uint32_t>(interface->layer2Type);
    return types[type < std::size(types) ? type : 0];
}

char* dce_macprint(const uint8_t mac[6], char* text)
{
    snprintf(text, sizeof "0011.2200.0a01", "%02x%02x.%02x%02x.%02x%02x", mac[0], mac[1], mac[2], mac[3], mac[4],
             mac[5]);
    return text;
}

int32_t moxd_ipi_send_req(uint32_t first, uint32_t second)
try {
    constexpr DaemonMessage message{.service = daemonService, .number = 26, .replyRoom = 4, .seconds = daemonSeconds};
    const auto reply = askDaemon(message, RecordWriter().u32(first).u32(second));
    auto reader = reply.reader();
    return reply.status == 0 && reader.i32() == 0 && reader.ok() ? 0 : -1;
} catch (...) {
    return -1;
}

int32_t getAllCEEPhyTEInterface(void**)
{
    return -1;
}
