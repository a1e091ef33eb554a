// Zorvant_effectiveConfiguration: the zoning in force, and the actions on the whole zoning database.
#include <array>
#include <cstdio>

#include "platform/daemon_request.h"
#include "platform/text/words.h"
#include "providers/fabric/zoning/classes.h"
#include "providers/fabric/zoning/zoning.h"

using namespace mox;

namespace {

enum Action : int32_t { SAVE = 1, DISABLE = 2, CLEAR = 3, ABORT = 4 };
constexpr Word<Action> actions[] = {
    {"save", SAVE}, {"disable", DISABLE}, {"clear", CLEAR}, {"transaction-abort", ABORT}};

constexpr char invalidInput[] = "Invalid input parameters";

using Checksum = std::array<uint8_t, 16>;

// Tells the web front end that its zoning pages are out of date. `change` is the action, or the new default access.
void mox_zoneCfgNotify(int32_t change)
{
    constexpr DaemonMessage zoningChanged{.service = "tessilor", .number = 19, .seconds = 30};
    tellDaemon(zoningChanged, RecordWriter().i32(change));
}

std::optional<int64_t> actionByName(const ZoningRequest& request)
{
    const auto* property = find(request.instance, ZORVANT_EFFECTIVECONFIGURATION_CFGACTIONV2_ID);
    if (!property)
        return {};
    if (const auto action = valueOfWord(actions, textOf(*property)))
        return *action;
    request.refuse(MOX_INVALID_PARAMETER, "Invalid cfg-action-type specified in the request");
}

std::optional<int64_t> readAction(const ZoningRequest& request)
{
    const auto byName = actionByName(request);
    return request.agreed({findInteger(request.instance, ZORVANT_EFFECTIVECONFIGURATION_CFGACTION_ID), byName},
                          "'cfgaction' and 'cfgaction-v2' fields do not convey the same value");
}

std::optional<int64_t> readDefaultAccess(const ZoningRequest& request)
{
    return request.agreed(versionPair(request.instance, ZORVANT_EFFECTIVECONFIGURATION_DEFAULTZONEACCESS_ID,
                                      ZORVANT_EFFECTIVECONFIGURATION_DEFAULTZONEACCESSV2_ID),
                          "'default-zone-access' and 'default-zone-access-v2' fields do not convey the same value");
}

bool hasGoodValues(const MOX_Instance& instance)
{
    constexpr size_t longestName = 64;
    const auto& nameId = ZORVANT_EFFECTIVECONFIGURATION_CFGNAME_ID;
    const auto isWithin = [&](const MOX_PropertyDesc& id, int64_t least, int64_t most) {
        const auto value = findInteger(instance, id).value_or(least);
        return value >= least && value <= most;
    };
    const auto name = findText(instance, nameId);
    return (name ? name->size() <= longestName : !find(instance, nameId)) &&
           isWithin(ZORVANT_EFFECTIVECONFIGURATION_DEFAULTZONEACCESS_ID, 0, 1) &&
           isWithin(ZORVANT_EFFECTIVECONFIGURATION_DEFAULTZONEACCESSV2_ID, 0, 1) &&
           isWithin(ZORVANT_EFFECTIVECONFIGURATION_CFGACTION_ID, SAVE, ABORT);
}

// Reads the checksum of the zoning that the client last saw. Actions that commit changes need it; no others accept it.
Checksum readChecksum(const ZoningRequest& request, bool isNeeded)
{
    const auto& id = ZORVANT_EFFECTIVECONFIGURATION_CHECKSUM_ID;
    Checksum checksum{};
    if (!isNeeded && find(request.instance, id))
        request.refuse(MOX_INVALID_PARAMETER, "Checksum requires valid config action");
    if (!isNeeded)
        return checksum;
    const auto text = findText(request.instance, id);
    if (!text)
        request.refuse(MOX_INVALID_PARAMETER, "Checksum is required for this zone operation");
    if (text->size() != 2 * checksum.size() || text->find_first_not_of("0123456789abcdefABCDEF") != text->npos)
        request.refuse(MOX_INVALID_PARAMETER, "Invalid checksum received");
    for (size_t i = 0; i < checksum.size(); ++i)
        sscanf(text->data() + 2 * i, "%2hhx", &checksum[i]);
    return checksum;
}

} // namespace

MOX_Result mox::mox_GetEffectiveCfgInstance(MOX_Session*, const uint8_t*, MOX_Instance* instance)
{
    return leaveZoningOut(instance);
}

MOX_Result mox::mox_SetEffectiveCfgInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    ZoningRequest request(session, instance, MOX_OP_SET);
    const auto handle = request.handle;
    const auto action = readAction(request);
    // A name enables its configuration, which is the opposite of these two.
    if ((action == DISABLE || action == CLEAR) && find(*instance, ZORVANT_EFFECTIVECONFIGURATION_CFGNAME_ID))
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    if (action == ABORT) { // even if the request is refused afterwards
        request.check(cfgTransAbort_restapi(request.newStatus(), handle));
        mox_zoneCfgNotify(ABORT);
    }
    if (!hasGoodValues(*instance))
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    const auto name = findText(*instance, ZORVANT_EFFECTIVECONFIGURATION_CFGNAME_ID);
    const auto checksum = readChecksum(request, name || action == SAVE || action == DISABLE);
    const auto access = readDefaultAccess(request);

    if (action == CLEAR) {
        request.check(cfgClear_restapi(request.newStatus(), handle));
        mox_zoneCfgNotify(CLEAR);
    }
    if (access) {
        request.check(zoneSetDefZoneMode_restapi(static_cast<int32_t>(*access) + 1, request.newStatus(), handle));
        mox_zoneCfgNotify(static_cast<int32_t>(*access));
    }
    if (name)
        request.check(cfgEnable_restapi(name->data(), request.newStatus(), checksum.data(), handle));
    else if (action == DISABLE)
        request.check(cfgDisable_restapi(request.newStatus(), checksum.data(), handle));
    else if (action == SAVE)
        request.check(cfgSave_restapi(request.newStatus(), checksum.data(), handle));
    return success();
}
