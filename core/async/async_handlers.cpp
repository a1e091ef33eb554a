// Starts async requests and answers polls, for request documents and for the command-line interface.
#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>

#include <mox/operation.h>

#include "core/async/async_record.h"
#include "core/async/async_reply.h"
#include "core/async/request_files.h"
#include "core/kit/provider.h"
#include "core/objects/instance.h"
#include "core/requests/document_user.h"
#include "core/requests/execute.h"
#include "core/requests/extrinsic.h"
#include "core/requests/handlers.h"
#include "core/requests/roles.h"
#include "core/streams/escape.h"
#include "platform/allocated.h"
#include "platform/system/files.h"
#include "tarix/geps.h"
#include "tarix/rbac.h"
#include "core/requests/operations.h"

using namespace mox;

namespace {

constexpr char noRecord[] = "Unable to process async request, attr is null";
constexpr char notRetrieved[] = "Unable to retrieve response";
constexpr char notEncoded[] = "Unable to generate XML response";

// ---- New requests

MOX_Result refusal(int32_t status)
{
    switch (status) {
    case MOX_TOO_MANY_REQUESTS:
        return failure(MOX_FAILED, "Max request limit exceeded", status);
    case MOX_ALREADY_RUNNING:
        return failure(MOX_FAILED, "This operation is already running, please retry later", status);
    default:
        return failure(MOX_FAILED, "Unable to process the request", status);
    }
}

// Makes a new request's record. Only methods have a name, and some methods have a fixed id.
MOX_AsyncRecord newRequest(int32_t opcode, const char* opname, const char* className, int32_t format)
{
    const char* method = opcode == MOX_OP_EXTRINSIC && opname ? opname : "";
    int32_t id = static_cast<int32_t>(mox_getId(method));
    while (!mox_get_static_asyncId(method) && !claimRequestFile(id))
        id = static_cast<int32_t>(mox_getId(nullptr));
    auto request = recordOf(MOX_REQUEST_ASYNC, id);
    request.state = MOX_DELIVERED;
    request.opcode = opcode;
    request.format = format;
    copyText(request.className, className ? className : "");
    copyText(request.methodName, method);
    return request;
}

// Hands a request and its document to the daemon, which replies with its record of the request.
MOX_Result schedule(MOX_Session* session, MOX_AsyncRecord& request, std::string_view document, MOX_AsyncRecord& reply)
{
    std::optional<RequestFolderLock> lock;
    if (is_mox_static_asyncId(request.id, nullptr)) {
        lock.emplace(); // others may be starting the same method
        // An empty file means that the daemon has not finished the earlier request. Polls rely on it, so it stays.
        if (readFile(requestFile(request.id)) == "")
            return refusal(MOX_ALREADY_RUNNING);
    }
    auto* id = static_cast<int32_t*>(malloc(sizeof request.id));
    if (!id)
        return failure(MOX_NO_RESOURCES, "not enough system resources");
    *id = request.id;
    if (mox_addNVData("asyncId-debug", id, free) != 0) {
        free(id);
        return failure(MOX_NO_RESOURCES, "not enough system resources");
    }

    MOX_Result result{};
    if (mox_save(request.id, document.data(), static_cast<int32_t>(document.size())) != 0)
        result = failure(MOX_FAILED, "Unable to save file, internal error");
    else if (mox_scheduleAsyncRequest(session, &request, &reply) != 0)
        result = refusal(0);
    else if (reply.replyStatus != MOX_ACCEPTED)
        result = refusal(reply.replyStatus);
    if (failed(result))
        mox_remove(request.id);
    return result;
}

// ---- Polls

// Notes the method and the calling application in a record.
void mox_setAuditAppInfo(MOX_AsyncRecord& record, int32_t id, const char* methodName)
{
    record.id = id;
    copyText(record.methodName, methodName);
    copyText(record.appName, orEmpty(geps_app_name()));
    copyText(record.appUser, orEmpty(geps_app_user_name()));
}

// Whether the id is a method's fixed one. The daemon need not be asked for the status then.
bool isOwnIdOfMethod(int32_t id, MOX_AsyncRecord& record)
{
    record = recordOf(MOX_REQUEST_ASYNC, id);
    char methodName[sizeof record.methodName];
    if (!is_mox_static_asyncId(id, methodName))
        return false;
    mox_setAuditAppInfo(record, id, methodName);
    return true;
}

// Gets the daemon's record of a request. If the request has failed there, that failure is returned. Who gets the reply
// itself finds in it what went wrong with the objects.
MOX_Result askForStatus(MOX_Session* session, int32_t id, MOX_AsyncRecord& record, bool getsReply = false)
{
    constexpr int32_t otherFailure = 9;
    auto question = recordOf(MOX_REQUEST_ASYNC, id);
    if (mox_getAsyncStatus(session, &question, &record) != 0)
        return failure(MOX_FAILED, "Unable to retrieve request status", id);
    if (record.replyStatus != MOX_ACCEPTED || record.requestType == MOX_REQUEST_TXN)
        return failure(MOX_FAILED, notRetrieved, id);
    const bool hasNoReply = record.state == MOX_APPLICATION_ERROR || record.state == otherFailure;
    if (hasNoReply || (!getsReply && record.message[0]))
        return failure(MOX_FAILED, record.message, id);
    return success();
}

bool isUnderWay(const MOX_AsyncRecord& record)
{
    return record.state == MOX_QUEUED || record.state == MOX_IN_PROGRESS;
}

void markDelivered(MOX_Session* session, MOX_AsyncRecord record)
{
    record.state = MOX_DELIVERED;
    mox_setAsyncStatus(session, &record, nullptr);
}

// ---- Documents

class AsyncDocument {
public:
    MOX_Session* session;
    std::string_view document;
    ReplyOut out;
    const uint8_t* targetWwn;
    MOX_AuthInfo* caller;
    int32_t* opcode;
    const MOX_RequestAttributes& attributes;
    int32_t format;
    const MOX_ClassEntry* restClass = nullptr; // of a REST request
    bool onlyOwn = false;                      // the caller lacks a right, so they may only poll requests of their own

    MOX_Result run()
    {
        const auto result = isRestSession(session) ? checkRestCaller() : noteSender();
        if (failed(result))
            return result;
        return attributes.asyncId != 0 ? poll() : start();
    }

private:
    int32_t id() const { return static_cast<int32_t>(attributes.asyncId); }

    bool mayUse(const MOX_ClassId& wanted) const
    {
        return verifyRbac_mox(&wanted, attributes.opcode, caller->userRole, caller->chassisRole, currentFabric(),
                              attributes.opname) == 0;
    }

    MOX_Result checkRestCaller()
    {
        const auto* entry = MOX_getClassByRestName(attributes.className);
        if (!entry && attributes.asyncId == 0)
            return failure(MOX_UNKNOWN_RESOURCE, "Invalid operation");
        const auto* method = attributes.opcode == MOX_OP_EXTRINSIC ? findMethod(attributes.opname) : nullptr;
        if (!caller)
            return notAuthorized();
        onlyOwn = (entry && !mayUse(*entry->classId)) || (method && !mayUse(*method->parameters));
        // Methods always run in this fabric. Other requests may name fabrics, and start() checks the right in each.
        const bool runsHere = attributes.opcode == MOX_OP_EXTRINSIC || !(session->flags & MOX_SESSION_ALL_FABRICS) ||
                              std::ranges::none_of(session->fabricIds, isFabricId);
        if (onlyOwn && runsHere && attributes.asyncId == 0)
            return notAuthorized();
        if (entry && (attributes.asyncId == 0 || entry->restExposed))
            restClass = entry;
        return success();
    }

    // Tells the platform which application sent the document.
    MOX_Result noteSender()
    {
        MOX_Request request{};
        const auto result =
            MOX_ParseAuditFromReq(session, document.data(), static_cast<int32_t>(document.size()), targetWwn, &request);
        if (!failed(result))
            mox_setGepsFromAudit(request.audit);
        mox_FreeRequest(session, &request);
        return result;
    }

    MOX_Result start()
    {
        if (attributes.type != MOX_REQUEST_ASYNC)
            return failure(MOX_FAILED, "Not a async request");
        return passChecked(
            session, document, targetWwn, caller, [&](const CheckedDocument& checked) { return start(checked); },
            format);
    }

    MOX_Result start(const CheckedDocument& checked)
    {
        const RequestEnd end;
        const char* className = restClass ? restClass->classId->name : attributes.className;
        const CallerRole role(checked.rights);
        auto request = newRequest(attributes.opcode, attributes.opname, className, format);
        describeCaller(request, *session, targetWwn, &checked.rights);
        MOX_AsyncRecord reply{};
        const auto result = schedule(session, request, checked.text, reply);
        return failed(result) ? result : answerStatus(reply);
    }

    // A poll need not repeat what the request was. checkRestCaller has checked those of REST sessions. Others, and
    // those with credentials, are checked like a Get of Zorvant_AsyncResponse.
    MOX_Result poll()
    {
        if (isRestSession(session) && format == MOX_REST_JSON)
            return answer({document, *caller});
        const auto poll = splitCredentials(document);
        if (isRestSession(session) && poll.credentials.empty())
            return answer({document, *caller});
        const auto question = "<Request opcode=\"GetInstance\" objectCount=\"1\">" + poll.credentials +
                              "<Class name=\"Zorvant_AsyncResponse\" majorVersion=\"1\" minorVersion=\"0\""
                              " propertyCount=\"0\"/></Request>";
        const auto answerSender = [&](const CheckedDocument& checked) {
            onlyOwn |= checked.onlyOwn;
            return answer({poll.content, checked.rights});
        };
        return passChecked(session, question, targetWwn, caller, answerSender, MOX_REST_XML, IfNotAllowed::PassForOwn);
    }

    MOX_Result answer(const CheckedDocument& checked)
    {
        MOX_AsyncRecord record{};
        if (restClass && !onlyOwn && isOwnIdOfMethod(id(), record))
            return answerStatus(record);
        std::optional<RequestFolderLock> lock;
        if (is_mox_static_asyncId(id(), nullptr))
            lock.emplace(); // the method's next request uses the same file for its document
        const CallerRole role(checked.rights);
        const auto result = askForStatus(session, id(), record, !restClass);
        if (onlyOwn && (record.replyStatus != MOX_ACCEPTED || !hasRightsOf(session->roleTable, checked.rights, record)))
            return notAuthorized();
        if (failed(result))
            return result;
        if (isUnderWay(record)) {
            lock.reset();
            return attributes.asyncPartialResp ? answerPartly(checked) : answerStatus(record);
        }
        const bool showsReply = !restClass || strcasecmp(record.methodName, "CLICommand") == 0;
        if (showsReply && !hasRightsOf(session->roleTable, checked.rights, record))
            return notAuthorized();
        if (restClass && (record.state == MOX_DONE || record.state == MOX_DELIVERED)) {
            const auto answered = answerStatus(record);
            if (record.state == MOX_DONE && !failed(answered))
                markDelivered(session, record);
            return answered;
        }
        return answerSavedReply(record);
    }

    MOX_Result answerStatus(const MOX_AsyncRecord& record)
    {
        MOX_Instance* status = nullptr;
        const auto result = mox_createAsyncResponseObject(session, &record, &status);
        const InstancePtr owner(status);
        if (failed(result))
            return result;
        return mox_objectToXml(session, status, out, attributes.opcode, format) == 0
                   ? success()
                   : failure(MOX_FAILED, notEncoded, record.id);
    }

    // Has the providers of a running request answer with what they have so far. For this the poll's own document runs,
    // of which a REST front end may have checked only the attributes.
    MOX_Result answerPartly(const CheckedDocument& checked)
    {
        auto rights = checked.rights;
        if (isRestSession(session)) {
            const auto allowed = passChecked(
                session, checked.text, targetWwn, &rights, [](const CheckedDocument&) { return success(); }, format);
            if (failed(allowed))
                return allowed;
        }
        const RequestEnd end;
        int32_t asked = id();
        int32_t partial = 1;
        if (mox_addNVData("asyncId", &asked, nullptr) != 0 ||
            mox_addNVData("asyncPartialResp", &partial, nullptr) != 0) // the request would run again
            return failure(MOX_NO_RESOURCES, "not enough system resources");
        return xml_handler(session, checked.text.data(), static_cast<int32_t>(checked.text.size()), out.text,
                           out.length, targetWwn, &rights, opcode);
    }

    MOX_Result answerSavedReply(const MOX_AsyncRecord& record)
    {
        if (mox_retrieve(id(), out.text, out.length) != 0)
            return failure(MOX_FAILED, notRetrieved, id());
        if (*out.text)
            ++*out.length; // the NUL
        markDelivered(session, record);
        return success();
    }
};

// ---- The command-line interface

constexpr char cliRequestHead[] = "<?xml version=\"1.0\"?>\n"
                                  "<Request xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\""
                                  " xsi:noNamespaceSchemaLocation=\"moxobject.xsd\" opcode=\"Extrinsic\" opname=\"";
constexpr char cliRequestForm[] = "\" type=\"async\" restFormat=\"1\" objectCount=\"1\" restOperation=\"48\">";

// Writes a request document for an object. The object's own text is cut out of what the encoder writes.
std::string cliRequest(MOX_Session* session, MOX_Instance& parameters, const char* methodName, const char* restName)
{
    MOX_Instance* objects[] = {&parameters, nullptr};
    auto request = mox_CreateRequest(MOX_OP_EXTRINSIC, objects, 1);
    request.restFormat = isRestSession(session) ? MOX_REST_XML : MOX_PLAIN_XML;
    char* text = nullptr;
    int32_t length = 0;
    const auto result = MOX_EncodeXML(session, &text, &length, &request);
    const Allocated<char> owner(text);
    if (failed(result))
        return {};
    const std::string_view encoded(text);
    const size_t begin = encoded.find(std::string("<") + restName);
    const size_t end = encoded.rfind("</Request>");
    if (begin == std::string_view::npos || end == std::string_view::npos || end < begin)
        return {};
    std::string document = cliRequestHead;
    appendXmlAttribute(document, methodName);
    document.append(cliRequestForm).append("<Class name=\"").append(restName).append("\">");
    document.append(encoded, begin, end - begin).append("</Class></Request>\n");
    return document;
}

MOX_Result startCliRequest(MOX_Session* session, MOX_Instance& parameters, const MOX_RequestAttributes& attributes,
                           MOX_Instance** status)
{
    const RequestEnd end;
    const char* restName = parameters.classId.restName;
    const auto document = cliRequest(session, parameters, attributes.opname ? attributes.opname : "", restName);
    if (document.empty())
        return failure(MOX_FAILED, notEncoded);
    auto request = newRequest(MOX_OP_EXTRINSIC, attributes.opname, restName, MOX_REST_XML);
    const auto rights = rightsOf(*session);
    describeCaller(request, *session, parameters.targetWwn, rights ? &*rights : nullptr);
    MOX_AsyncRecord reply{};
    const auto result = schedule(session, request, document, reply);
    return failed(result) ? result : mox_createAsyncResponseObject(session, &reply, status);
}

MOX_Result pollCliRequest(MOX_Session* session, int32_t id, const MOX_AuthInfo& rights, MOX_Instance** status)
{
    MOX_AsyncRecord record;
    if (isOwnIdOfMethod(id, record))
        return mox_createAsyncResponseObject(session, &record, status);
    const auto result = askForStatus(session, id, record);
    if (failed(result))
        return result;
    if (isUnderWay(record))
        return mox_createAsyncResponseObject(session, &record, status);
    if (!hasRightsOf(session->roleTable, rights, record))
        return notAuthorized();
    if (record.state == MOX_DONE || record.state == MOX_DELIVERED) {
        const auto answered = mox_createAsyncResponseObject(session, &record, status);
        if (record.state == MOX_DONE && !failed(answered))
            markDelivered(session, record);
        return answered;
    }
    if (!retrieveFrom(asyncFolder, requestName(id)))
        return failure(MOX_FAILED, notRetrieved, id);
    markDelivered(session, record);
    return success();
}

} // namespace

MOX_Result mox_asyncHandler(MOX_Session* session, const char* document, int32_t, char** reply, int32_t* replyLength,
                            const uint8_t* targetWwn, MOX_AuthInfo* caller, int32_t* opcode,
                            MOX_RequestAttributes* attributes, int32_t format)
{
    if (!attributes)
        return failure(MOX_FAILED, noRecord);
    if (!session || !document || !reply || !replyLength)
        return failure(MOX_INVALID_PARAMETER, "NULL data");
    *reply = nullptr;
    *replyLength = 0;
    return guarded([&] {
        return AsyncDocument{session, document, {reply, replyLength}, targetWwn, caller, opcode, *attributes, format}
            .run();
    });
}

MOX_Result mox_cliAsyncHandler(MOX_Session* session, MOX_Instance* parameters, MOX_Instance** status,
                               MOX_RequestAttributes* attributes)
{
    if (!attributes)
        return failure(MOX_FAILED, noRecord);
    if (!session || !status)
        return failure(MOX_INVALID_PARAMETER, "NULL data");
    *status = nullptr;
    return guarded([&] {
        const auto rights = rightsOf(*session);
        std::optional<CallerRole> role;
        if (rights)
            role.emplace(*rights);
        if (attributes->asyncId != 0)
            return pollCliRequest(session, static_cast<int32_t>(attributes->asyncId), rights.value_or(defaultRights),
                                  status);
        if (!parameters)
            return failure(MOX_FAILED, "Input parameters are not valid");
        if (attributes->type != MOX_REQUEST_ASYNC)
            return failure(MOX_FAILED, "Not a async request");
        return startCliRequest(session, *parameters, *attributes, status);
    });
}

// Reads a key of the one object that an XML request is about.
static MOX_Result readKey(MOX_Session* session, const char* document, const char* key, int32_t* value)
{
    if (!session || !document || !value)
        return failure(MOX_INVALID_PARAMETER, "NULL data");
    return guarded([&] {
        const auto content = splitCredentials(document).content;
        MOX_Request request{};
        auto result = MOX_DecodeXML(session, content.c_str(), static_cast<int32_t>(content.size()), nullptr, &request);
        const auto& objects = request.op.objects;
        if (!failed(result) && objects.count == 1 && objects.instances && objects.instances[0]) {
            const auto* property = objects.instances[0]->find(key);
            if (property)
                *value = static_cast<int32_t>(integerOf(*property));
            else
                result = failure(MOX_MISSING_KEY, format("Missing Key Property (%s)", key));
        }
        mox_FreeRequest(session, &request);
        return result;
    });
}

MOX_Result getAsyncId(MOX_Session* session, const char* document, int32_t, int32_t* id)
{
    return readKey(session, document, "id", id);
}

MOX_Result mox_getSequenceNum(MOX_Session* session, const char* document, int32_t, int32_t* sequence)
{
    return readKey(session, document, "sequenceNum", sequence);
}
