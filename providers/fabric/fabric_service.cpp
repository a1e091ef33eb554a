#include "providers/fabric/fabric_service.h"

#include "platform/daemon_request.h"
#include "platform/events.h"
#include "platform/log.h"

namespace mox {
namespace {

constexpr DaemonMessage principalSelection{.service = "FABRIC_IPC", .number = 30, .replyRoom = 12, .seconds = 10};
constexpr uint32_t principalSelectionEnabled = 0x470026;
constexpr uint32_t principalSelectionDisabled = 0x470028;

} // namespace

std::optional<FabricReply> fabricProcessPrincipalSelection(FabricCommand command, int32_t value)
{
    const auto reply = askDaemon(principalSelection, RecordWriter().u32(static_cast<uint32_t>(command)).i32(value));
    if (reply.status != 0 || reply.data.size() != principalSelection.replyRoom) {
        MOX_LOG(Failure, "fabPrinSelMode: rval %d, rcv_size %zu", reply.status, reply.data.size());
        return {};
    }
    auto fields = reply.reader();
    const int32_t status = fields.i32();
    if (status < 0) {
        MOX_LOG(Failure, "IPC error");
        return {};
    }
    if (command == FabricCommand::EnablePrincipalSelection)
        raiseEvent(principalSelectionEnabled);
    else if (command == FabricCommand::DisablePrincipalSelection)
        raiseEvent(principalSelectionDisabled);
    return FabricReply{status, fields.i32()};
}

} // namespace mox
