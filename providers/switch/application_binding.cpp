// Binds the chassis to a management application. Zorvant_snchassis is a class for this setting alone.
#include "providers/switch/application_binding.h"

#include "platform/events.h"
#include "platform/guards.h"
#include "platform/switch/configuration.h"
#include "platform/text/values.h"
#include "platform/allocated.h"
#include "providers/switch/classes.h"
#include "tarix/config.h"
#include "tarix/ls.h"
#include "tarix/md.h"
#include "tarix/telemetry.h"

namespace mox {

namespace {

constexpr char bindingKey[] = "http.BoundApplication"; // stored for logical switch 0
constexpr char cannotRead[] = "QEV bind IP address get failed";
constexpr char cannotStore[] = "QEV bind IP address set failed";
constexpr size_t messageSize = 1024;

enum BindingEvent : uint32_t { BOUND = 0xf1003d, UNBOUND = 0xf1003e };

using Refusal = std::optional<std::string>;

mox_obj_err_t bindingError(std::string_view text)
{
    return platformError(MOX_NOT_FOUND, text, MOX_ERROR, MOX_AREA_ACCESS_GATEWAY);
}

std::optional<std::string> boundAddress()
{
    ConfigString stored{};
    const int status = configGet(bindingKey, CONFIG_STRING, &stored);
    const Allocated<char> text(stored.text);
    if (status < 0)
        return std::nullopt;
    return text && stored.length > 0 ? text.get() : "";
}

// Stores and commits the address. If the commit fails, the former address is restored: otherwise a repeated request
// would seem to succeed.
Refusal store(const std::string& address, const std::string& former, BindingEvent event, std::string_view named)
{
    constexpr size_t longestInEvent = 49;
    if (address.size() >= messageSize || storeConfig(bindingKey, address) < 0)
        return cannotStore;
    if (configUpdate() < 0) {
        bestEffort(storeConfig(bindingKey, former));
        return cannotStore;
    }
    raiseEvent({event, LoggedEvent::OF_APPLICATION}, std::string(cutText(named, longestInEvent)).c_str());
    return std::nullopt;
}

// Removes what the application has set up for itself: the collections in each logical switch, and telemetry.
Refusal removeTelemetry()
{
    constexpr char kafkaAuthority[] = "raZarozod";
    char message[messageSize] = "";
    MOX_LsInfo switches[16]{};
    const int room = static_cast<int>(std::size(switches));
    const int count = std::min(ls_mgr_get_all_ls_info(switches, room), room);
    if (count < 0)
        return "Application unbinding error, the logical switches cannot be listed";
    // Without virtual fabrics none may be counted, and there is only switch 0.
    for (const auto& one : std::span(switches, std::max(count, 1))) {
        const LogicalSwitchGuard there(one.lsId);
        int32_t status = 0;
        const int code = collection_config_remove_all(&status);
        if (code != 0 || status != 0) {
            mapCliErrToStr(code ? code : status, message, sizeof message);
            return std::string(textOfField(message));
        }
    }
    if (const int code = telClearConfig(kafkaAuthority, sizeof kafkaAuthority)) {
        tel_err2str(static_cast<int16_t>(code), message);
        return std::string(textOfField(message));
    }
    return std::nullopt;
}

Refusal QEV_bind_config(const std::string& address, bool force)
{
    constexpr size_t longestRefusal = 149;
    const LogicalSwitchGuard defaultSwitch(0);
    const auto bound = boundAddress();
    if (!bound)
        return cannotRead;
    if (!address.empty() && address == *bound && !force)
        return std::nullopt;
    if (!address.empty() && !bound->empty() && !force)
        return std::string(cutText("Logical entity is already bound with " + *bound, longestRefusal));
    if (!address.empty())
        return store(address, *bound, BOUND, address);
    if (bound->empty())
        return "Application unbinding error, IP is not available";
    const auto refusal = removeTelemetry();
    return refusal ? refusal : store(address, *bound, UNBOUND, *bound);
}

struct SnChassisSet : PropertySet {
    using PropertySet::PropertySet;
    BindingRequest binding;
};

constexpr PropertyRule<PropertyGet, SnChassisSet> rules[] = {
    {SNCHASSIS_BOUNDAPPLICATION, getBoundApplication, [](SnChassisSet& set) { set.binding.address = set.text(); }},
    {SNCHASSIS_FORCE, nullptr, [](SnChassisSet& set) { set.binding.force = set.integer() == 1; }},
};

} // namespace

void getBoundApplication(PropertyGet& get)
{
    std::optional<std::string> address;
    guarded([&] {
        const LogicalSwitchGuard defaultSwitch(0);
        address = boundAddress();
        return success();
    });
    if (address)
        get.value(*address);
    else
        get.report(bindingError(cannotRead));
}

void applyBinding(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, const BindingRequest& binding)
{
    if (!binding.address)
        return;
    // A logical switch that cannot be selected must not end the request, whose other changes still have to be
    // committed.
    Refusal refusal;
    const auto result = guarded([&] {
        refusal = QEV_bind_config(*binding.address, binding.force);
        return success();
    });
    if (failed(result) || refusal)
        addPropertyError(request.session, request.instance, descriptor, bindingError(refusal.value_or(result.text)));
}

MOX_Result mox_GetSnChassisInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    PropertyGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox_SetSnChassisInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    SnChassisSet set(session, *instance);
    setProperties(set, rules);
    applyBinding(set, ZORVANT_SNCHASSIS_BOUNDAPPLICATION_ID, set.binding);
    return success();
}

} // namespace mox
