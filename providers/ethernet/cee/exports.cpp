// Functions for front ends and plug-in modules: error records, names of interfaces, and requests to moxd.
#include <cstdio>
#include <cstdlib>

#include <mox/ethernet.h>

#include "platform/allocated.h"
#include "platform/daemon_request.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/services.h"
#include "providers/ethernet/cee/interface_requests.h"
#include "tarix/ethernet_port.h"
#include "tarix/fcoe_config.h"
#include "tarix/ipc_args.h"

using namespace mox;

namespace {

constexpr int32_t daemonSeconds = 20;
constexpr int32_t layer2 = 1;

mox_obj_err_t errorOf(int32_t code, const char* text, int32_t area)
{
    constexpr size_t longest = 1022;
    return serviceError(code, std::string_view(text ? text : "").substr(0, longest), area);
}

// The reply has a status, the number of records, an unused word, and the records.
int32_t copyInterfaces(RecordReader reply, void** out)
{
    constexpr size_t recordsAt = 12, recordSize = 128, headerSize = 8;
    if (const int32_t status = reply.i32()) {
        MOX_LOG(Info, "getAllCEEPhyTEInterface: status failed: rc-%d", status);
        return status;
    }
    const int32_t announced = reply.i32();
    if (!reply.at(recordsAt).ok() || announced < 0)
        return -1;
    const int32_t count = static_cast<int32_t>(std::min<size_t>(announced, reply.left() / recordSize));
    const auto records = reply.bytes(count * recordSize);
    auto* block = static_cast<char*>(calloc(headerSize + records.size(), 1));
    if (!block) {
        MOX_LOG(Info, "getAllCEEPhyTEInterface:Calloc failed");
        return -1;
    }
    memcpy(block, &count, sizeof count);
    std::ranges::copy(records, block + headerSize);
    MOX_LOG(Trace, "getAllCEEPhyTEInterface:count:%d", count);
    *out = block;
    return 0;
}

struct ArgumentsDeleter {
    void operator()(VyxIpcArgs* arguments) const
    {
        vyxIpcArgsDestroy(arguments);
        free(arguments);
    }
};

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

int32_t getAllCEEPhyTEInterface(void** out)
{
    constexpr int32_t listInterfaces = 24;
    int32_t argument = 0;
    const VyxIpcArgs arguments{1, {{&argument, sizeof argument}}};
    void* encoded = nullptr;
    int32_t length = 0;
    if (!out || vyxIpcArgsEncode(&arguments, &encoded, &length) != 0) {
        MOX_LOG(Info, "Args Encode failed for send buf");
        return -1;
    }
    const Allocated<void> message(encoded);
    const auto daemon = serviceAddress(daemonService);
    constexpr int32_t timeLimit[2] = {daemonSeconds, 0};
    VyxIpcArgs* answer = nullptr;
    const int32_t status = vyxIpcSendRcv(&daemon, listInterfaces, encoded, length, &answer, timeLimit);
    const std::unique_ptr<VyxIpcArgs, ArgumentsDeleter> reply(answer);
    if (status != 0 || !reply || reply->count < 1) {
        MOX_LOG(Info, "vyxIPcSendRcv failed: rc:%d", status);
        return status ? status : -1;
    }
    const auto& [data, size] = reply->items[0];
    return copyInterfaces(RecordReader(data, std::max(size, 0)), out);
}
