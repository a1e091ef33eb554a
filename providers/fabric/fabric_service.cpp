#include "providers/fabric/fabric_service.h"

#include <endian.h>

#include "platform/events.h"
#include "platform/log.h"
#include "platform/services.h"

namespace mox {
namespace {

constexpr int32_t principalSelectionMessage = 30;
constexpr int32_t timeLimit[2] = {10, 0};
constexpr uint32_t principalSelectionEnabled = 0x470026;
constexpr uint32_t principalSelectionDisabled = 0x470028;

// Both cross to the service in big-endian order.
struct Request {
    uint32_t command;
    uint32_t value;
};
static_assert(sizeof(Request) == 8);

struct Reply {
    uint32_t status;
    uint32_t value;
    uint32_t reserved;
};
static_assert(sizeof(Reply) == 12);

} // namespace

std::optional<FabricReply> askFabricService(FabricCommand command, int32_t value)
{
    const auto address = serviceAddress("FABRIC_IPC");
    const Request request{htobe32(static_cast<uint32_t>(command)), htobe32(static_cast<uint32_t>(value))};
    Reply reply{};
    int32_t size = sizeof reply;
    const int failure =
        ipcSendRcv(&address, principalSelectionMessage, &request, sizeof request, &reply, &size, timeLimit);
    if (failure != 0 || size != sizeof reply) {
        MOX_LOG(3, "fabPrinSelMode: rval %d, rcv_size %ld", failure, static_cast<long>(size));
        return {};
    }
    const auto status = static_cast<int32_t>(be32toh(reply.status));
    if (status < 0) {
        MOX_LOG(3, "IPC error");
        return {};
    }
    if (command == FabricCommand::EnablePrincipalSelection)
        raiseEvent(principalSelectionEnabled);
    else if (command == FabricCommand::DisablePrincipalSelection)
        raiseEvent(principalSelectionDisabled);
    return FabricReply{status, static_cast<int32_t>(be32toh(reply.value))};
}

} // namespace mox
