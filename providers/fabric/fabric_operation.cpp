// The method FabricOperation: rebuilds the fabric.
#include "core/kit/method_objects.h"
#include "platform/log.h"
#include "platform/switch/switch_records.h"
#include "providers/fabric/classes.h"
#include "providers/fabric/fabric_service.h"
#include "tarix/switch.h"

MOX_Result mox::mox_FabricOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    if (operation->objects.count <= 0)
        return success();
    const auto [result, parameters] = methodInput(session, operation, "Zorvant_FabricOperation");
    if (!parameters)
        return result;

    const bool isDisabled = fswitchStateGet(switchHandle()) < 0 || switchIsDisabled(); // also while it is not known
    const auto build = findInteger(*parameters, ZORVANT_FABRICOPERATION_BUILDFABRIC_ID);
    if (!build)
        return failure(MOX_NOT_SUPPORTED, "Input key missing");
    if (*build != 1)
        return failure(MOX_NOT_SUPPORTED, "Invalid input received");
    if (isDisabled)
        return failure(MOX_NOT_SUPPORTED, "Operation cannot be performed when switch is disabled");

    if (fabricProcessPrincipalSelection(FabricCommand::BuildFabric)) {
        MOX_LOG(Trace, "Build fabric initiated");
    } else {
        MOX_LOG(Failure, "Initiate fabric build failed");
        addOperationError(session, *parameters, MOX_OP_EXTRINSIC,
                          platformError(-1, "Principal selection mode action failed", MOX_ERROR, MOX_AREA_FABRIC));
    }
    return success();
}
