// What the classes of link authentication share.
#pragma once

#include "core/kit/method_objects.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "platform/switch/system_name.h"
#include "platform/switch/wwn.h"
#include "providers/identity/request_checks.h"
#include "tarix/fabric.h"
#include "tarix/fcsp.h"
#include "tarix/isw.h"

// Keeps these helpers apart from those of the same names in other families.
namespace mox::inline identity_access {

// Whether an answer of authGetPolicy is a policy. If not, it is an error code.
constexpr bool isAuthPolicy(int answer)
{
    return answer >= 0 && answer < AUTH_POLICIES;
}

// Error records for a code, with the platform's text or else the other one.
inline mox_obj_err_t authPolicyError(int code, const char* otherwise)
{
    const char* text = authPolMapError(code);
    return securityError(code, text ? text : otherwise);
}

inline mox_obj_err_t authSecretError(int code, const char* otherwise)
{
    const char* text = authSecMapError(code);
    return securityError(code, text ? text : otherwise);
}

// Calls a function that changes a setting, with texts to which it may write.
inline int changeSetting(int (*call)(char* setting[2]), std::string_view name, std::string_view value)
{
    char texts[2][AUTH_ARGUMENT_SIZE] = {};
    copyText(texts[0], name);
    copyText(texts[1], value);
    char* setting[] = {texts[0], texts[1]};
    return call(setting);
}

// Whether the switch shares secrets with a peer. Refuses the request if that cannot be told.
inline bool hasSecrets(const ObjectRequest& request, const std::string& peer)
{
    const int answer = authApiIsSecPresent(peer.c_str());
    if (answer < 0)
        request.refuse(authSecretError(answer, "authApiIsSecPresent failed"));
    return answer != 0;
}

// Checks the key of the older classes: the switch's WWN, as the caller's Admin Domain sees it.
inline void checkSystemName(const ObjectRequest& request, const MOX_PropertyDesc& key,
                            int32_t codeIfMissing = MOX_MISSING_KEY,
                            const char* missing = "Missing key property: SystemName")
{
    const auto name = findText(request.instance, key);
    if (!name)
        request.refuse(codeIfMissing, missing);
    if (*name != systemName())
        refuseProperty(request, key, invalidValue("WWN is invalid"));
}

// A peer with DH-CHAP secrets: a switch of this fabric or of an edge fabric, or a device.
struct AuthPeerSwitch {
    explicit AuthPeerSwitch(const Wwn& wwn) : domain(ffabGetSwitchID(switchHandle(), wwn.data()))
    {
        char text[80] = "";
        if (domain >= 0 && fabGetName(domain, text, sizeof text) >= 0) {
            name = textOfField(text);
        } else if (EdgeNeighbour neighbour{}; isw_get_edge_nbrwwn_info(wwn.data(), &neighbour) == 0) {
            name = textOfField(neighbour.switchName);
        }
    }

    int domain; // negative unless it is in this fabric
    std::optional<std::string> name;
};

// The input of a method that goes on to the next object after one that fails.
constexpr MethodObjects eachOf(const char* className, const char* foreignText)
{
    return {.className = className,
            .foreignText = foreignText,
            .foreignOpcode = MOX_OP_EXTRINSIC,
            .afterForeign = Then::GoOn,
            .afterRefusal = Then::GoOn,
            .ifNull = IfNull::Skip,
            .opcode = MOX_OP_SET};
}

} // namespace mox::inline identity_access
