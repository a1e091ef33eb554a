// Restarts the IKE sessions of IPsec policies. The method returns the objects that have failed.
#include "providers/security/certificates/classes.h"

#include "core/kit/method_objects.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/text/extension_codes.h"
#include "platform/text/values.h"
#include "providers/security/failed_copy.h"
#include "tarix/ge_port.h"
#include "tarix/ipsec.h"

namespace mox {
namespace {

constexpr size_t longestMessage = 199;

bool policyExists(int application, const EsmIpsecPolicy& key)
{
    EsmIpsecPolicy* found = nullptr;
    int count = 0;
    const int status = esm_ipsec_get(application, &key, 0, &found, &count);
    const bool exists = status == 0 && count == 1 && found;
    if (!exists)
        MOX_LOG(Failure, "IPsec %s: %d/%d [%d %p]", key.name, status, 0, count, static_cast<void*>(found));
    free(found);
    return exists;
}

// Returns what went wrong, or an empty text when the sessions were restarted.
std::string restartSessions(const ObjectRequest& request)
{
    const auto* action = find(request.instance, ZORVANT_RESTARTOP_RESTARTOPERATION_ID);
    if (!action)
        return "Missing restart operation property.";
    if (textOf(*action) != "restart-ike-sessions")
        return "Invalid restart operation property.";
    if (!IsESMCapableFCIPSwitch(request.session->flags) && isRestSession(request.session))
        return "This operation is only supported on Extension platform.";
    const auto* name = find(request.instance, ZORVANT_RESTARTOP_IPSECPOLICYNAME_ID);
    if (!name)
        return "Missing Extension IPsec policy property.";

    EsmIpsecPolicy key{.processor = -1};
    const bool fits = copyText(key.name, textOf(*name));
    const int application = mox_get_extension_app_name(request.session);
    if (!fits || !policyExists(application, key))
        return format("Invalid IPsec Policy Name in the request :%s.", key.name);
    const int status = esm_ipsec_restart(application, &key);
    return status == 0 ? "" : mox_esm_lasterr(status) + " Failed to restart IKE sessions.";
}

} // namespace

MOX_Result mox_RestartOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    // A NULL among the objects fails the method before anything is restarted.
    forEachInput(session, operation, {.className = ""}, [](const ObjectRequest&) {});

    InstanceList failures;
    const bool ranAll =
        forEachInput(session, operation, {.className = "Zorvant_RestartOp"}, [&](const ObjectRequest& request) {
            if (const auto message = restartSessions(request); !message.empty())
                failures.add(failedCopy(request, cutText(message, longestMessage)));
        });
    if (ranAll)
        addResults(*operation, failures.release());
    return success();
}

} // namespace mox
