#include "platform/switch/switch_names.h"

#include "platform/result.h"
#include "platform/system/caller.h"
#include "tarix/ipadm.h"
#include "tarix/ls.h"
#include "tarix/switch.h"

namespace mox {

namespace {

constexpr int sameName = -3;
constexpr int nameOfPort = -134;
constexpr uint16_t nameOfSwitch = 33;

std::string refusal(int status, const SwitchNameRequest& request, const SwitchNameReply& reply)
{
    if (status == nameOfPort) {
        char message[256] = "";
        bestEffort(isSwnameDupPortname(request.name, message)); // only for its text
        return std::string(message) + "Cannot set switch name- new name is invalid or is a duplicate of a portname.;";
    }
    if (reply.code == nameOfSwitch)
        return format("Cannot set switch name- %s already exists for the Logical switch with FID:%d;", request.name,
                      reply.fabricId);
    if (reply.code != 0) {
        const char* text = mapErrorToStr(reply.code);
        return text ? text : "";
    }
    return "Cannot set switch name-new name is invalid.";
}

// Returns a part of the stored name, or an empty text.
std::string namePart(int32_t logicalSwitch, const char* attribute)
{
    char stored[256] = "";
    if (ls_get_attribute(logicalSwitch, attribute, stored) < 0)
        return {};
    char name[sizeof stored];
    fixpercent(stored, name);
    return name;
}

mox_obj_err_t nameError(int32_t rc, std::string_view text)
{
    return platformError(rc, text, MOX_ERROR, MOX_AREA_ENVIRONMENTAL_MONITOR);
}

} // namespace

std::string switchName(int32_t logicalSwitch)
{
    constexpr size_t longest = 31;
    std::string name = namePart(logicalSwitch, "SWNAME");
    if (name.empty()) {
        char configured[256] = "";
        scf_get_swname(logicalSwitch, configured);
        name = configured;
    } else {
        name += namePart(logicalSwitch, "SWNAME2");
    }
    return name.substr(0, longest);
}

mox_obj_err_t MOX_SetSwitchName(std::string_view name)
{
    SwitchNameRequest request{};
    if (name.empty() || name.size() >= sizeof request.name)
        return nameError(-1, "Cannot set switch name- new name is invalid.");
    copyText(request.name, name);
    SwitchNameReply reply{};
    EffectiveUserGuard user;
    if (!user.holds())
        return nameError(-1, "Cannot set switch name- not permitted.");
    const int status = ipAdmSwitchNameSet(getMySwitch(), &request, &reply);
    user.restore();
    if (status == 0 || status == sameName)
        return {};
    return nameError(reply.code != 0 ? reply.code : status, refusal(status, request, reply));
}

} // namespace mox
