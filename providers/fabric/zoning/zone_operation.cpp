// The method ZoneOperation: expunges or renames configurations, zones and aliases.
#include "core/kit/method_objects.h"
#include "core/kit/required.h"
#include "platform/text/values.h"
#include "providers/fabric/zoning/classes.h"
#include "tarix/zoning.h"

namespace mox {
namespace {

constexpr size_t longestName = 64;
constexpr size_t longestShownAction = 255;

constexpr MethodObjects inputs{.className = "Zorvant_ZoneOperation",
                               .foreignText = "Not an instance of Zorvant_ZoneOperation class",
                               .foreignOpcode = MOX_OP_EXTRINSIC,
                               .ifNull = IfNull::Stop};

std::string input(const ObjectRequest& request, const MOX_PropertyDesc& leaf, size_t longest = SIZE_MAX)
{
    const auto text = requiredInput(request, leaf);
    if (text.size() > longest)
        refuseObject(request, MOX_FAILED,
                     format("Error: The '%s' input string is greater than %zu characters.", leaf.restName, longest));
    return std::string(text);
}

void operate(const ObjectRequest& request)
{
    const auto action = input(request, ZORVANT_ZONEOPERATION_ZONEOPERATIONACTION_ID);
    if (action != "expunge" && action != "rename")
        request.refuse(MOX_INVALID_PARAMETER, format("The zone-operation action '%s' is not supported.",
                                                     std::string(cutText(action, longestShownAction)).c_str()));
    const auto name = input(request, ZORVANT_ZONEOPERATION_ZONEOPERATIONINPUTNAME_ID, longestName);
    const int32_t handle = request.session->asyncId;
    ZoneRestStatus status{};
    int32_t code = 0;
    if (action == "expunge") {
        code = groupExpunge_restapi(ZONING_ANY_TYPE, name.c_str(), &status, handle);
    } else {
        const auto newName = input(request, ZORVANT_ZONEOPERATION_ZONEOPERATIONINPUTNEWNAME_ID, longestName);
        code = groupRename_restapi(ZONING_ANY_TYPE, name.c_str(), newName.c_str(), &status, handle);
        if (code == ZONING_SAME_NAME)
            return;
    }
    if (code == 0)
        return;
    const std::string_view message(status.message, strnlen(status.message, sizeof status.message));
    request.refuse(platformError(code, REST_errorTagFormat(message, sizeof status.message), MOX_ERROR, MOX_AREA_ZONE));
}

} // namespace

MOX_Result mox_ZoneOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    forEachInput(session, operation, inputs, operate);
    return success();
}

} // namespace mox
