// The health of the switch and its components, by the rules of the switch status policy.
#include "providers/monitoring/dashboards/classes.h"

#include "core/kit/enumeration.h"
#include "platform/text/words.h"
#include "providers/monitoring/dashboards/dashboard.h"
#include "tarix/platform_kinds.h"

namespace mox {
namespace {

using Details = EnvironmentDetails;

constexpr int32_t down = 1;
constexpr Word<> ratings[] = {{"down", down}, {"marginal", 2}, {"healthy", 3}};

const char* getStrFromEnum(int32_t rating)
{
    return wordOfValue(ratings, rating, "unknown");
}

struct ReportGet : PropertyGet {
    using PropertyGet::PropertyGet;

    const bool isR5 = isItR5Platform();
    SwitchHealth health{};
    Details details{};
};

void getSwitchHealth(ReportGet& get)
{
    get.value(!get.isRest() && get.health.state == down ? "critical" : getStrFromEnum(get.health.state));
}

template <int32_t Details::*component>
void getRating(ReportGet& get)
{
    get.value(getStrFromEnum(get.details.*component));
}

void getTemperatureHealth(ReportGet& get)
{
    get.value(getStrFromEnum(get.isR5 ? get.details.r5TemperatureSensors : get.details.temperatureSensors));
}

constexpr PropertyRule<ReportGet> rules[] = {
    {PELKSSP_SWITCHHEALTH, getSwitchHealth},
    {PELKSSP_POWERSUPPLYHEALTH, getRating<&Details::powerSupplies>},
    {PELKSSP_FANHEALTH, getRating<&Details::fans>},
    {PELKSSP_WWNHEALTH, getRating<&Details::wwnCards>},
    {PELKSSP_TEMPERATURESENSORHEALTH, getTemperatureHealth},
    {PELKSSP_HAHEALTH, getRating<&Details::highAvailability>},
    {PELKSSP_CONTROLPROCESSORHEALTH, getRating<&Details::controlProcessors>},
    {PELKSSP_COREBLADEHEALTH, getRating<&Details::coreBlades>},
    {PELKSSP_BLADEHEALTH, getRating<&Details::blades>},
    {PELKSSP_FLASHHEALTH, getRating<&Details::flash>},
    {PELKSSP_MARGINALPORTHEALTH, getRating<&Details::marginalPorts>},
    {PELKSSP_FAULTYPORTHEALTH, getRating<&Details::faultyPorts>},
    {PELKSSP_MISSINGSFPHEALTH, getRating<&Details::missingSfps>},
    {PELKSSP_ERRORPORTHEALTH, getRating<&Details::errorPorts>},
    {PELKSSP_EXPIREDCERTIFICATEHEALTH, getRating<&Details::expiredCertificates>},
    {PELKSSP_AIRFLOWMISMATCHHEALTH, getRating<&Details::airflow>},
    {PELKSSP_MARGINALSFPHEALTH, getRating<&Details::marginalSfps>},
};

} // namespace

MOX_Result mox_GetPELKSspStatus(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    ReportGet get(session, *instance);
    if (const int code = md_get_SSP_data(&get.health))
        get.refuse(monitoringRefusal("get SSP data failed", code));
    if (const int code = get_env_details(&get.details))
        get.refuse(monitoringRefusal("get env details failed", code));
    return getProperties(get, rules);
}

MOX_Result mox_GetAllPELKSspStatus(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                   MOX_InstanceList* out)
{
    return enumerateOne(session, id, targetWwn, out, mox_GetPELKSspStatus);
}

} // namespace mox
