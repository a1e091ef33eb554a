#include "moxd/runner.h"

#include <pthread.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

#include <mox/operation.h>

#include "core/result.h"
#include "tarix/geps.h"
#include "tarix/switch.h"

namespace moxd {
namespace {

using mox::failure;

using Text = std::unique_ptr<char, decltype(&free)>;

void takeEnvironment(const MOX_AsyncRecord& request)
{
    const auto& environment = request.environment;
    gset_name(environment.userName);
    gset_eff_name(environment.userName);
    gset_eff_ip_addr(environment.address);
    gset_role(environment.role);
    gset_ad_code(environment.adminDomain);
    gset_interface(environment.interface);
    gset_app_name(request.appName);
    gset_app_user_name(request.appUser);
}

// Large enumerations leave their reply in a file of the thread that ran them.
std::string streamedReply()
{
    for (const char* name : {"/tmp/xmlresponse", "/tmp/restresponse"}) {
        const std::string file = std::string(name) + "_" + std::to_string(pthread_self());
        int32_t length = 0;
        const Text text(get_file_response(file.c_str(), &length), free);
        if (text && length > 0)
            return text.get();
    }
    return {};
}

Outcome outcomeOf(const MOX_Result& result, char* reply)
{
    const Text owner(reply, free);
    const std::string streamed = streamedReply();
    return {result, streamed.empty() && reply ? reply : streamed};
}

// A session in the caller's name, with its rights.
class CallersSession {
public:
    explicit CallersSession(const MOX_AsyncRecord& caller)
        : context(caller.context), rights{nullptr, nullptr, context.userRole, context.chassisRole, context.mode}
    {
        if (!selectSwitch(context.logicalSwitch)) {
            result = failure(MOX_NOT_FOUND, "The logical switch of the request does not exist");
            return;
        }
        takeEnvironment(caller);
        result = MOX_Initialize("moxd", &session, nullptr, wwn);
        session.flags = caller.sessionFlags;
        session.asyncId = caller.id;
        std::copy(std::begin(caller.roleTable), std::end(caller.roleTable), session.roleTable);
        std::copy(std::begin(context.fabricIds), std::end(context.fabricIds), session.fabricIds);
    }

    bool isReady() const { return result.code == MOX_SUCCESS; }
    MOX_AuthInfo* caller() { return context.hasRights ? &rights : nullptr; }
    const uint8_t* target() const
    {
        const auto isSet = [](uint8_t byte) { return byte != 0; };
        return std::any_of(std::begin(context.targetWwn), std::end(context.targetWwn), isSet) ? context.targetWwn : wwn;
    }

    MOX_Result result{};
    MOX_Session session{};

private:
    const MOX_RequestContext& context;
    MOX_AuthInfo rights;
    uint8_t wwn[8]{};
};

Outcome runJson(CallersSession& session, const std::string& document)
{
    MOX_RequestAttributes attributes{};
    char* reply = nullptr;
    int32_t length = 0;
    const auto result = json_handler(&session.session, document.c_str(), static_cast<int32_t>(document.size()), &reply,
                                     &length, session.target(), session.caller(), nullptr, &attributes);
    for (char* text : {attributes.responseUrl, attributes.className, attributes.opname})
        free(text);
    return outcomeOf(result, reply);
}

Outcome runXml(CallersSession& session, const std::string& document)
{
    char* reply = nullptr;
    int32_t length = 0;
    const auto result = xml_handler(&session.session, document.c_str(), static_cast<int32_t>(document.size()), &reply,
                                    &length, session.target(), session.caller(), nullptr);
    return outcomeOf(result, reply);
}

} // namespace

bool selectSwitch(int32_t number)
{
    return number >= 0 && number < logicalSwitchLimit && tarix_fcsw_instances[number] && setMySwitch(number) == 0;
}

Outcome runSaved(const MOX_AsyncRecord& request, const std::string& document)
{
    CallersSession session(request);
    if (!session.isReady())
        return {session.result, {}};
    int32_t isTask = 1; // the reply says that the operation is done
    mox_addNVData("asyncMoxdTask", &isTask, nullptr);
    Outcome outcome = request.format == MOX_REST_JSON ? runJson(session, document) : runXml(session, document);
    mox_doOperationCleanup();
    return outcome;
}

Outcome runForwarded(const MOX_AsyncRecord& caller, const std::string& document)
{
    CallersSession session(caller);
    if (!session.isReady())
        return {session.result, {}};
    char* reply = nullptr;
    int32_t length = 0;
    const auto result = mox_xmlHandler(&session.session, document.c_str(), static_cast<int32_t>(document.size()),
                                       &reply, &length, session.target(), session.caller(), nullptr, nullptr);
    return outcomeOf(result, reply);
}

std::string statusReply(const MOX_AsyncRecord& record)
{
    MOX_Session session{};
    MOX_Instance* status = nullptr;
    if (MOX_Initialize("moxd", &session, nullptr, nullptr).code != MOX_SUCCESS ||
        mox_createTxnResponseObject(&session, &record, &status).code != MOX_SUCCESS)
        return record.message;
    if (record.message[0]) {
        mox_obj_err_t error{};
        error.platform.index = error.library.index = -1;
        error.library.rc = MOX_FAILED;
        error.library.severity = MOX_ERROR;
        error.library.area = MOX_AREA_MOX;
        mox::copyText(error.library.desc, record.message);
        MOX_AddError(&session, status, record.opcode, nullptr, &error);
    }
    MOX_Instance* objects[] = {status, nullptr};
    MOX_Request request{};
    request.replyMarker = 1;
    request.op.opcode = record.opcode;
    request.op.objects = {nullptr, objects, 1};
    char* text = nullptr;
    int32_t length = 0;
    MOX_EncodeXML(&session, &text, &length, &request);
    const Text reply(text, free);
    MOX_FreeInstance(&session, status);
    return text ? text : record.message;
}

} // namespace moxd
