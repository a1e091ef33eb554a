// Zorvant_SysMonitor: the use of processor, memory and flash. Plain sessions see one object for memory and one for the
// processor, REST sessions a single one.
#include <mox/logging.h>

#include "core/kit/enumeration.h"
#include "platform/allocated.h"
#include "platform/log.h"
#include "providers/logging/resources/classes.h"
#include "tarix/port_health.h"
#include "tarix/resources.h"

namespace mox {

namespace {

enum Area : int64_t { BOTH = 0, CPU = 1, MEMORY = 2 };

constexpr char noMemoryDetails[] = "Unable to fetch the memory details";

struct Health {
    explicit Health(ResourceKind kind)
    {
        void* answer = nullptr;
        status = hwMsGetHwHealthData(&answer, kind);
        const Allocated<ResourceHealth> record(static_cast<ResourceHealth*>(answer));
        if (status == 0 && record)
            percent = kind == HEALTH_OF_FLASH ? static_cast<float>(record->whole) : record->exact;
    }

    int status;
    float percent = 0;
};

uint32_t withoutFraction(float percent)
{
    return percent > 0 && percent < static_cast<float>(INT32_MAX) ? static_cast<uint32_t>(percent) : 0;
}

struct Figures {
    uint32_t pollInterval = 0, retries = 0;
    uint32_t cpu = 0, usage = 0, flash = 0;
    uint32_t totalMemory = 0, freeKernelMemory = 0;
    std::string exactUsage;
};

struct MonitorGet : PropertyGet {
    using PropertyGet::PropertyGet;
    Figures figures;

    void reportMonitor(int status, const char* text) const
    {
        addOperationError(session, instance, MOX_OP_SET, platformError(status, text, MOX_ERROR, MOX_AREA_PELK));
    }
};

// These read the values of an area. They return the status of the platform's monitor.
int readMemory(MonitorGet& get)
{
    auto& figures = get.figures;
    const int status = get_mem_details(&figures.usage, &figures.totalMemory, &figures.retries, &figures.pollInterval,
                                       &figures.freeKernelMemory);
    const Health health(HEALTH_OF_MEMORY);
    figures.exactUsage = format("%3.2f", health.percent);
    if (status < 0 || health.status < 0) {
        MOX_LOG(Trace, "get_mem_details  or hwMsGetHwHealthData failed with valuesret: %d hwret :%d", status,
                health.status);
        get.reportMonitor(status ? status : health.status, noMemoryDetails);
    }
    return status;
}

int readCpu(MonitorGet& get)
{
    auto& figures = get.figures;
    float usage = 0;
    const int status = get_cpu_details(&usage, &figures.retries, &figures.pollInterval);
    const Health health(HEALTH_OF_CPU);
    figures.cpu = withoutFraction(usage);
    figures.exactUsage = format("%3.1f", health.percent);
    if (status < 0 || health.status < 0) {
        MOX_LOG(Trace, "get_cpu_details or hwMsGetHwHealthData failed with ret:  %d hwret :%d", status, health.status);
        get.reportMonitor(status ? status : health.status, "Unable to fetch the CPU details");
    }
    return status;
}

template <auto figure>
void getFigure(MonitorGet& get)
{
    get.value(get.figures.*figure);
}

constexpr PropertyRule<MonitorGet> rules[] = {
    {SYSMONITOR_POLLINTERVAL, getFigure<&Figures::pollInterval>},
    {SYSMONITOR_RETRIES, getFigure<&Figures::retries>},
    {SYSMONITOR_LIMIT, getFigure<&Figures::cpu>},
    {SYSMONITOR_ACTION, [](MonitorGet& get) { get.value(0); }},
    {SYSMONITOR_CURRENTUSAGE, getFigure<&Figures::usage>},
    {SYSMONITOR_TOTALAVAILABLE, getFigure<&Figures::totalMemory>},
    {SYSMONITOR_FLASHUSAGE, getFigure<&Figures::flash>},
    {SYSMONITOR_EXACTUSAGE, getFigure<&Figures::exactUsage>},
    {SYSMONITOR_FREEKERNELMEMORY, getFigure<&Figures::freeKernelMemory>},
};

MOX_Result fillForRest(MOX_Session* session, MOX_Instance& object)
{
    MonitorGet get(session, object);
    const Health cpu(HEALTH_OF_CPU);
    const Health memory(HEALTH_OF_MEMORY);
    const int status = get_total_mem_n_free_kernel_memory(&get.figures.totalMemory, &get.figures.freeKernelMemory);
    const Health flash(HEALTH_OF_FLASH);
    if (cpu.status || memory.status || status || flash.status)
        return failure(MOX_INVALID_PARAMETER, "Backend API has failed");
    get.figures.cpu = withoutFraction(cpu.percent);
    get.figures.usage = withoutFraction(memory.percent);
    get.figures.flash = withoutFraction(flash.percent);
    return getProperties(get, rules);
}

} // namespace

} // namespace mox

MOX_Result mox::mox_GetSysMonitorInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    MonitorGet get(session, *instance, MOX_OP_NONE); // errors are put on the object
    const int64_t area = get.isRest() ? BOTH : get.requiredInteger(ZORVANT_SYSMONITOR_AREA_ID, "Area is absent");
    const Health flash(HEALTH_OF_FLASH);
    if (flash.status != 0) {
        MOX_LOG(Trace, "get_mem_details failed with ret:  %d", flash.status);
        get.reportMonitor(flash.status, noMemoryDetails);
        return success();
    }
    get.figures.flash = withoutFraction(flash.percent);
    if (!get.isRest() && area != CPU && area != MEMORY)
        get.refuse(MOX_MISSING_KEY, "Area is Invalid");
    int status = 0;
    if (area != CPU)
        status = readMemory(get);
    if (area != MEMORY)
        status = readCpu(get);
    if (status != 0)
        get.refuse(MOX_FAILED, "Unable to get the monitor information");
    if (area == CPU)
        get.figures.usage = get.figures.cpu;
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateSysMonitorInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    for (const int64_t area : {CPU, MEMORY})
        set(session, list.addBare(), ZORVANT_SYSMONITOR_AREA_ID, area);
    return list.finish(IfNone::NullList);
}

MOX_Result mox::mox_EnumerateSysMonitorInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                 MOX_InstanceList* out)
{
    if (!isRestSession(session))
        return mox_DefaultEnumerateInstances(session, id, targetWwn, out);
    return enumerateOne(session, id, targetWwn, out,
                        [&](MOX_Instance& object) { return fillForRest(session, object); });
}

MOX_Result mox_SetSysMonitorInstance(MOX_Session*, MOX_Instance*, const uint8_t*)
{
    return mox::success();
}

int32_t check_portwwn(const uint8_t wwn[8])
{
    return wwn && std::any_of(wwn, wwn + 8, std::identity());
}
