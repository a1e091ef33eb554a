// Zorvant_SwitchFCPort: EX-ports, which attach other fabrics to the FC router of the switch.
#include "providers/common/service_errors.h"
#include "providers/ports/fc_port/classes.h"
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/ls.h"

namespace mox {

namespace {

constexpr int32_t notOnThisSwitch = 0x50000;

mox_obj_err_t routerRefusal(const char* text)
{
    return platformError(MOX_FAILED, text, MOX_ERROR, MOX_AREA_FC_ROUTE);
}

// A rule for a field of the configuration.
template <auto ExPortConfig::*field>
void setField(FcPortSet& set)
{
    set.changes.exPort.*field = static_cast<std::decay_t<decltype(set.changes.exPort.*field)>>(set.integer());
    set.changes.exPortChanged = true;
}

void setIsExPort(FcPortSet& set)
{
    enum : uint8_t { Enable = 1, Disable = 2 };
    const int64_t wanted = set.integer();
    if (set.isRest() && (wanted != 0) == hasKind(set.port, PortRecord::EX_PORT))
        return;
    if (wanted == 0 || wanted == 1)
        set.changes.exPort.admin = wanted == 1 ? Enable : Disable;
    set.changes.exPortChanged = true;
}

void setEdgeFabric(FcPortSet& set)
{
    const int64_t fabricId = set.integer();
    if (fabricId < 1 || fabricId > 128) {
        set.report(routerRefusal("Invalid Fabric ID. Enter a valid Fabric ID in the range [1-128]"));
        return set.stop();
    }
    ExPortConfig now{};
    if (const int code = isw_get_ex_cfg(set.port, &now)) {
        addObjectError(set.session, set.instance, mox_get_fcr_errstr(code));
        return set.stop();
    }
    // The one that is there already does not make the rest be written.
    const bool wasChanged = set.changes.exPortChanged;
    setField<&ExPortConfig::edgeFabricId>(set);
    set.changes.exPortChanged = wasChanged || now.edgeFabricId != fabricId;
}

void setFrontDomain(FcPortSet& set)
{
    if (set.integer() >= 1 && set.integer() <= 239)
        return setField<&ExPortConfig::domain>(set);
    set.report(routerRefusal("Invalid Domain ID. Enter a valid domain ID in the range [1-239]"));
    set.stop();
}

// ---- Cost of the way through the port, which is set at once

int32_t costOf(FcPortGet& get)
{
    const auto& exPorts = get.sharedByAll<RouterView>().ports;
    const auto found = exPorts.find(get.port);
    return found == exPorts.end() ? 0 : static_cast<int32_t>(found->second.portCost);
}

void getCost(FcPortGet& get)
{
    get.value(get.isA(PortRecord::EX_PORT) ? costOf(get) : 0);
}

void getCostOfExPort(FcPortGet& get)
{
    if (get.isA(PortRecord::EX_PORT))
        get.value(costOf(get));
    else
        get.unsupported();
}

void setCost(FcPortSet& set)
{
    constexpr int servedByAnother = -6;
    const int code = isw_set_rport_cost(set.port, numberIn(set.property));
    if (code == servedByAnother)
        set.report(routerRefusal("Cost cannot be set for agent port."));
    else if (code != 0)
        addObjectError(set.session, set.instance, mox_get_fcr_errstr(code));
}

void setUsualCost(FcPortSet& set)
{
    if (set.integer() != 1000 && set.integer() != 10'000)
        return set.report(routerRefusal("Only 1000 and 10,000 are the valid router port costs."));
    setCost(set);
}

constexpr FcPortRule rules[] = {
    {SWITCHFCPORT_ISEXPORTLOCKED, getKind<PortRecord::EX_PORT>, setIsExPort},
    {SWITCHFCPORT_ISEXPORTLOCKEDV2, getKind<PortRecord::EX_PORT>, setIsExPort},
    {SWITCHFCPORT_FCROUTERPORTCOST, getCostOfExPort, setUsualCost},
    {SWITCHFCPORT_EXPORTFABRICID, nullptr, setField<&ExPortConfig::edgeFabricId>},
    {SWITCHFCPORT_EXPORTEDGEFABRICID, nullptr, setEdgeFabric},
    {SWITCHFCPORT_EXPORTRATOV, nullptr, setField<&ExPortConfig::resourceTimeout>},
    {SWITCHFCPORT_EXPORTEDTOV, nullptr, setField<&ExPortConfig::errorTimeout>},
    {SWITCHFCPORT_EXPORTDOMAINID, nullptr, setFrontDomain},
    {SWITCHFCPORT_EXPORTEDGEDOMAINID, nullptr, setFrontDomain},
    {SWITCHFCPORT_EXPORTPIDFORMAT, nullptr, setField<&ExPortConfig::pidFormat>},
    {SWITCHFCPORT_EXPORTINTEROPMODE, nullptr, setField<&ExPortConfig::interopMode>},
    {SWITCHFCPORT_EXPORTNEGOTIATEFABRICPARAM, nullptr, setField<&ExPortConfig::negotiate>},
    {SWITCHFCPORT_FCRROUTERPORTCOST, getCost, setCost},
};

} // namespace

ExPortConfig unchangedExPort()
{
    ExPortConfig config{};
    config.resourceTimeout = config.errorTimeout = EX_TIMEOUT_UNCHANGED;
    config.pidFormat = EX_PID_FORMAT_UNCHANGED;
    config.interopMode = config.negotiate = EX_MODE_UNCHANGED;
    return config;
}

void applyExPort(FcPortSet& set)
{
    if (!set.changes.exPortChanged)
        return;
    if (set.isRest() && VF_ENABLED() && ls_mgr_get_bs() != getMySwitch()) {
        addObjectError(set.session, set.instance,
                       libraryError(notOnThisSwitch, "EX-Port related operations are allowed on base switch only, "
                                                     "not on any other logical switch."));
        return set.stop();
    }
    const int code = isw_set_ex_cfg(set.port, &set.changes.exPort);
    if (code < 0)
        return addObjectError(set.session, set.instance, mox_get_fcr_errstr(code));
    char text[1024] = "";
    if (code > 0)
        isw_get_err_string(code, text, sizeof text);
    set.reportCode(nullptr, code, text);
}

const FcPortRules fcPortRouterRules = rules;

} // namespace mox
