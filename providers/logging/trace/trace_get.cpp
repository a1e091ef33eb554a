// Zorvant_Trace: the Get.
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/switch/switch_names.h"
#include "platform/switch/switch_records.h"
#include "providers/logging/trace/classes.h"
#include "providers/logging/trace/trace.h"
#include "tarix/ham.h"
#include "tarix/ras_catalogue.h"

namespace mox {

using namespace logging;

int UploadServer::read()
{
    char texts[5][traceTextSize] = {};
    uint32_t storedPort = 0;
    const int status = trace_ftp_get(texts[0], texts[1], texts[2], texts[3], texts[4], &storedPort);
    if (status == 0) {
        const auto text = [&](int i) { return std::string(textOfField(texts[i])); };
        *this = {text(0), text(1), text(2), text(3), text(4), storedPort};
    }
    return status;
}

void logging::beginTraceRequest(const ObjectRequest& request, const uint8_t* targetWwn)
{
    const auto own = switchWwn();
    if (!std::equal(own.begin(), own.end(), targetWwn ? targetWwn : request.instance.targetWwn))
        request.refuse(MOX_FAILED, "invalid target domain");
    trace_mgmt_init();
}

std::string logging::mox_getTraceDumpFileName(int slot)
{
    const Allocated<char> name(trace_get_dump_file_name(switchName(getMySwitch()).c_str(), slot));
    return name ? name.get() : "";
}

namespace {

constexpr uint32_t sshPort = 22;

struct TraceGet : PropertyGet {
    using PropertyGet::PropertyGet;

    UploadServer server;
    TraceDumpStatus slots[traceSlots] = {};
    int automatic = 0;
    int interval = 0;

    bool isAutomaticForRest() const { return isRest() && automatic != 0; }
};

void requireRead(const TraceGet& get, int status, const MOX_PropertyDesc& ofRest, const char* text)
{
    if (status != 0 && get.isRest())
        refuseProperty(get, ofRest, libraryError(status, text));
    if (status != 0)
        get.refuse(traceError(status, text));
}

void readSettings(TraceGet& get)
{
    requireRead(get, get.server.read(), ZORVANT_TRACE_HOST_ID, "trace_ftp_get failed");
    if (const int status = trace_dump_get_status(get.slots, traceSlots))
        get.refuse(traceError(status, "trace_dump_get_status failed"));
    requireRead(get, trace_ftp_enable_get(&get.automatic), ZORVANT_TRACE_ENABLEAUTOFTP_ID,
                "trace_ftp_enable_get failed");
    if (const int status = get.isRest() ? trace_ftp_check_get(&get.interval) : 0) {
        get.interval = 0;
        if ((get.property = find(get.instance, ZORVANT_TRACE_CONNECTIVITYINTERVAL_ID)))
            get.report(libraryError(status, "trace_ftp_check_get failed"));
    }
}

template <auto field>
void getOfSlots(TraceGet& get)
{
    std::vector<int64_t> values;
    for (const auto& slot : get.slots)
        values.push_back(slot.*field);
    get.integers(values);
}

const char* stateText(const TraceDumpStatus& slot)
{
    if (slot.time != 0)
        return " Trace dump is available in switch";
    if (slot.uploadState == TRACE_UPLOADED)
        return "Tracedump transferred to remote location and removed from the switch";
    return "Trace dump not uploaded to host/Trace dump is not available in switch";
}

void getStateTexts(TraceGet& get)
{
    std::vector<std::string> texts;
    for (const auto& slot : get.slots)
        texts.emplace_back(stateText(slot));
    get.texts(texts);
}

void getFileNames(TraceGet& get)
{
    std::vector<std::string> names;
    for (int slot = 0; slot < traceSlots; ++slot)
        names.push_back(mox_getTraceDumpFileName(slot));
    get.texts(names);
}

void getPort(TraceGet& get)
{
    const auto& protocol = get.server.protocol;
    if (protocol.starts_with("ftp") || (protocol.empty() && !get.isAutomaticForRest()))
        return get.unsupported();
    const bool overSsh = protocol.starts_with("scp") || protocol.starts_with("sftp");
    get.value(overSsh && get.server.port == 0 ? sshPort : get.server.port);
}

void getTriggers(TraceGet& get)
{
    uint32_t ids[traceTriggerLimit] = {};
    int count = 0;
    if (const int status = trace_trigger_get(getThisCPSlot(), ids, &count))
        fail(MOX_FAILED, "trace_trigger_get call failed.", status);
    std::vector<std::string> names;
    for (const uint32_t id : std::span(ids, std::clamp(count, 0, traceTriggerLimit))) {
        char name[80] = "";
        copyText(name, std::to_string(id));
        names.emplace_back(raslogm_find_msg_id_string(id, name) == 0 ? textOfField(name) : "");
    }
    get.texts(names);
}

constexpr PropertyRule<TraceGet> rules[] = {
    {TRACE_CREATIONCLASSNAME, [](TraceGet& get) { get.value("Zorvant_Trace"); }},
    {TRACE_HOST, [](TraceGet& get) { get.value(get.server.host); }},
    {TRACE_USER, [](TraceGet& get) { get.value(get.server.user); }},
    {TRACE_PASSWORD, [](TraceGet& get) { get.value(""); }},
    {TRACE_PASSWORDREST, [](TraceGet& get) { get.value(""); }},
    {TRACE_REMOTEDIRECTORY, [](TraceGet& get) { get.value(get.server.directory); }},
    {TRACE_AUTOFTPDUMPSTATUS, getOfSlots<&TraceDumpStatus::uploadState>},
    {TRACE_DUMPTIME, getOfSlots<&TraceDumpStatus::time>},
    {TRACE_AUTOFTPERRORMESSAGE, getStateTexts},
    {TRACE_DUMPFILENAME, getFileNames},
    {TRACE_AUTOFTPENABLED, [](TraceGet& get) { get.value(get.automatic); }},
    {TRACE_ENABLEAUTOFTP, [](TraceGet& get) { get.value(get.isAutomaticForRest()); }},
    {TRACE_TRANSFERPROTOCOL, [](TraceGet& get) { get.value(get.server.protocol); }},
    {TRACE_CUSTOMPORT, getPort},
    {TRACE_CONNECTIVITYINTERVAL, [](TraceGet& get) { get.value(get.interval); }},
    {TRACE_TRIGGERIDLIST, getTriggers},
};

} // namespace

} // namespace mox

MOX_Result mox::mox_GetTraceInstance(MOX_Session* session, const uint8_t* targetWwn, MOX_Instance* instance)
{
    TraceGet get(session, *instance);
    beginTraceRequest(get, targetWwn);
    readSettings(get);
    return getProperties(get, rules);
}

MOX_Result mox::mox_EnumerateTraceInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                               MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    set(session, list.addBare(), ZORVANT_TRACE_CREATIONCLASSNAME_ID, "Zorvant_Switch");
    return list.finish(IfNone::NullList);
}
