#include "moxd/runner.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <new>

#include <mox/operation.h>

#include "core/requests/roles.h"
#include "platform/allocated.h"
#include "platform/guards.h"
#include "platform/result.h"
#include "platform/session.h"
#include "platform/switch/switch_records.h"
#include "tarix/config.h"
#include "tarix/geps.h"
#include "tarix/switch.h"

namespace moxd {
namespace {

using mox::failure;
using mox::isRestSession;

using Text = mox::Allocated<char>;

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

// The value of a session's nothingWritten until a response file is opened.
constexpr int32_t noResponseFile = -1;

// Reads the reply that a large enumeration has left in a file of this thread. If the session has opened none, a file of
// that name is somebody else's.
std::string streamedReply(const MOX_Session& session, bool isJson)
{
    if (session.nothingWritten == noResponseFile)
        return {};
    const mox::ResponseFile file(isRestSession(session) || isJson);
    int32_t length = 0;
    errno = 0;
    const Text text(get_file_response(file.name, &length));
    if (!text && errno == ENOMEM)
        throw std::bad_alloc();
    return text ? text.get() : "";
}

// Runs a document and turns a shortage of memory into its outcome, so that the daemon goes on.
template <typename Run>
Outcome outliving(Run run)
try {
    return run();
} catch (const std::bad_alloc&) {
    return {failure(MOX_NO_RESOURCES, "not enough system resources"), {}};
}

Outcome outcomeOf(const MOX_Session& session, const MOX_Result& result, char* reply, bool isJson = false)
{
    const Text owner(reply);
    const std::string streamed = streamedReply(session, isJson);
    return {result, streamed.empty() && reply ? reply : streamed};
}

// A session that works for the caller, with their rights.
class CallersSession {
public:
    explicit CallersSession(const MOX_AsyncRecord& caller) : context(caller.context), rights(mox::rightsOf(caller))
    {
        if (!actFor(caller)) {
            result = failure(MOX_NOT_FOUND, "The logical switch of the request does not exist");
            return;
        }
        result = MOX_Initialize("moxd", &session, nullptr, wwn);
        session.flags = caller.sessionFlags;
        if (session.flags & MOX_SESSION_COLLECT) // rows collected in this session would never reach the caller
            session.flags &= ~MOX_SESSION_STREAM;
        session.asyncId = caller.id;
        session.nothingWritten = noResponseFile;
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
    return outcomeOf(session.session, result, reply, true);
}

Outcome runXml(CallersSession& session, const std::string& document)
{
    char* reply = nullptr;
    int32_t length = 0;
    const auto result = xml_handler(&session.session, document.c_str(), static_cast<int32_t>(document.size()), &reply,
                                    &length, session.target(), session.caller(), nullptr);
    return outcomeOf(session.session, result, reply);
}

} // namespace

MOX_AsyncRecord currentSender()
{
    MOX_AsyncRecord record{};
    auto& environment = record.environment;
    mox::copyText(environment.userName, mox::orEmpty(geps_eff_name()));
    mox::copyText(environment.address, mox::orEmpty(geps_eff_ip_addr()));
    mox::copyText(environment.role, mox::orEmpty(geps_role()));
    environment.adminDomain = geps_ad_code();
    environment.interface = geps_interface();
    mox::copyText(record.appName, mox::orEmpty(geps_app_name()));
    mox::copyText(record.appUser, mox::orEmpty(geps_app_user_name()));
    record.context.logicalSwitch = getMySwitch();
    return record;
}

bool actFor(const MOX_AsyncRecord& request)
{
    takeEnvironment(request);
    const int32_t number = request.context.logicalSwitch;
    const int32_t former = getMySwitch();
    if (!mox::switchInstance(number) || !mox::selectSwitch(number))
        return false;
    if (number == former || configInit() >= 0)
        return true;
    setMySwitch(former); // whose configuration is still open
    return false;
}

Outcome runSaved(const MOX_AsyncRecord& request, const std::string& document)
{
    CallersSession session(request);
    if (!session.isReady())
        return {session.result, {}};
    int32_t isTask = 1; // makes the reply say that the operation is done
    MOX_Result errorInReply{};
    bool leftStatus = false;
    const bool isReady = mox_addNVData("asyncMoxdTask", &isTask, nullptr) == 0 &&
                         mox_addNVData("asyncErrorInReply", &errorInReply, nullptr) == 0 &&
                         mox_addNVData("asyncLeavesStatus", &leftStatus, nullptr) == 0;
    auto outcome = outliving([&] {
        if (!isReady) // without these values a failure would look like a success
            throw std::bad_alloc();
        return request.format == MOX_REST_JSON ? runJson(session, document) : runXml(session, document);
    });
    mox_doOperationCleanup();
    outcome.leftStatus = leftStatus;
    outcome.errorInReply = errorInReply;
    return outcome;
}

Outcome runForwarded(const MOX_AsyncRecord& caller, const std::string& document)
{
    CallersSession session(caller);
    if (!session.isReady())
        return {session.result, {}};
    return outliving([&] {
        char* reply = nullptr;
        int32_t length = 0;
        const auto result = mox_xmlHandler(&session.session, document.c_str(), static_cast<int32_t>(document.size()),
                                           &reply, &length, session.target(), session.caller(), nullptr, nullptr);
        return outcomeOf(session.session, result, reply);
    });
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
    request.op.objects = {{}, objects, 1};
    char* text = nullptr;
    int32_t length = 0;
    MOX_EncodeXML(&session, &text, &length, &request);
    const Text reply(text);
    MOX_FreeInstance(&session, status);
    return text ? text : record.message;
}

} // namespace moxd
