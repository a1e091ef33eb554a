#include "core/requests/handlers.h"

#include <strings.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>

#include <mox/async.h>
#include <mox/operation.h>

#include "core/async/async_record.h"
#include "core/async/transaction_requests.h"
#include "core/cache/response_cache.h"
#include "core/objects/class_table.h"
#include "core/objects/instance.h"
#include "core/requests/daemon_forward.h"
#include "core/requests/document_user.h"
#include "core/requests/execute.h"
#include "core/requests/roles.h"
#include "platform/lists.h"
#include "platform/switch/wwn.h"
#include "tarix/switch.h"

namespace mox {
namespace {

// A document and the other arguments of its handler.
struct Document {
    MOX_Session* session;
    const char* text;
    int32_t length;
    const uint8_t* targetWwn;
    MOX_AuthInfo* caller;
    MOX_RequestAttributes* json = nullptr; // JSON documents: filled while decoding
};

// Frees the texts of a request's attributes with the request, even if the caller supplied the record.
struct AttributeTexts {
    MOX_RequestAttributes& attributes;
    ~AttributeTexts()
    {
        for (char** text : {&attributes.responseUrl, &attributes.className, &attributes.opname})
            free(std::exchange(*text, nullptr));
    }
};

struct Reply {
    char** text;
    int32_t* length;
    bool isWanted = true; // false: the caller only looks at the result
};

// A decoded request, with the user and the rights that it runs with.
class DecodedRequest {
public:
    explicit DecodedRequest(MOX_Session* session) : session(session)
    {
        std::copy(std::begin(session->roleTable), std::end(session->roleTable), roles.begin());
    }
    ~DecodedRequest()
    {
        mox_FreeRequest(session, &request);
        std::copy(roles.begin(), roles.end(), session->roleTable); // a user named in the document had other roles
    }
    DecodedRequest(const DecodedRequest&) = delete;
    DecodedRequest& operator=(const DecodedRequest&) = delete;

    MOX_Result decode(const Document& document)
    {
        const auto result =
            document.json
                ? MOX_DecodeJSON(session, document.text, document.length, document.targetWwn, &request, document.json)
                : MOX_DecodeXML(session, document.text, document.length, document.targetWwn, &request);
        if (failed(result))
            return result;
        if (request.replyMarker != 0)
            return failure(MOX_INVALID_PARAMETER,
                           document.json ? "wrong json request data_in" : "wrong xml request data_in");
        if (request.ownsAuth)
            user.emplace(request.auth_p->authId);
        if (!request.auth_p)
            request.auth_p = document.caller;
        if (!request.auth_p && request.authIncomplete)
            return notAuthorized();
        if (!request.auth_p)
            request.auth_p = &defaultRights;
        return success();
    }

    MOX_Result encode(const Document& document, const Reply& reply)
    {
        request.replyMarker = 1;
        return document.json ? MOX_EncodeJSON(session, reply.text, reply.length, &request)
                             : MOX_EncodeXML(session, reply.text, reply.length, &request);
    }

    // Decodes an XML document that is to run elsewhere or later. The request is decoded from the text that is passed on
    // and has the rights that are passed on, so that exactly those are checked.
    MOX_Result decodeForOthers(const Document& document)
    {
        if (const auto result = decode(document); failed(result))
            return result;
        passed = {{document.text, static_cast<size_t>(document.length)}, rightsHere(*session, *request.auth_p)};
        if (!request.ownsAuth && !request.authIncomplete)
            return success();
        passed.text = content = splitCredentials(passed.text).content;
        mox_FreeRequest(session, &request);
        request = {};
        const auto result =
            MOX_DecodeXML(session, content.c_str(), static_cast<int32_t>(content.size()), document.targetWwn, &request);
        request.auth_p = &passed.rights;
        return result;
    }

    // Call this once the request has been checked. After that the thread has the sender's role in this fabric.
    const CheckedDocument& forOthers(bool onlyOwn = false)
    {
        passed.onlyOwn = onlyOwn;
        if (!hasDefaultRights())
            role.emplace(passed.rights);
        return passed;
    }

    bool hasDefaultRights() const { return request.auth_p == &defaultRights; }

    MOX_Request request{};

private:
    const CallerRole formerRole; // each check of rights changes the thread's role
    const RequestBudget budget;
    MOX_Session* session;
    std::array<int32_t, 256> roles;
    std::optional<DocumentUser> user;
    std::optional<CallerRole> role;
    std::string content; // without credentials
    CheckedDocument passed{};
};

MOX_Result execute(const Document& document, MOX_Request& request, int32_t* opcode)
{
    if (request.op.opcode != MOX_OP_MULTICODE) {
        if (opcode)
            *opcode = request.op.opcode;
        return mox_ExecuteOpCode(document.session, document.targetWwn, &request, &request.op);
    }
    for (auto& operation : NodesOf<MOX_Operation>{request.operations}) {
        const auto result = mox_ExecuteOpCode(document.session, document.targetWwn, &request, &operation);
        if (failed(result))
            return result;
    }
    return success();
}

// The first error that the reply would show.
MOX_Result firstErrorOf(const MOX_Operation& operation)
{
    MOX_Result error{};
    const auto findError = [&](const MOX_ObjArray& set) {
        return std::ranges::any_of(objectsOf(set), [&](const auto* object) {
            return MOX_CheckErrors(nullptr, object, MOX_CHECK_PROPERTY_ERRORS, &error.code, error.text,
                                   sizeof error.text);
        });
    };
    if (!lstFirst(&operation.results))
        findError(operation.objects);
    for (const auto& set : NodesOf<MOX_ObjArray>{operation.results}) {
        if (findError(set))
            break;
    }
    return error;
}

MOX_Result run(const Document& document, const Reply& reply, int32_t* opcode)
{
    DecodedRequest decoded(document.session);
    auto& request = decoded.request;
    if (const auto result = decoded.decode(document); failed(result))
        return result;
    auto kept = CachedReply::of(*document.session, request, document.targetWwn);
    if (kept && !mayRun(*document.session, request, document.targetWwn))
        kept.reset(); // executing the request refuses it with the right reply
    if (kept) {
        *reply.text = kept->mox_checkCache(reply.length);
        if (*reply.text)
            return success();
    }
    const auto executed = execute(document, request, opcode);
    if (failed(executed))
        return executed;
    if (!reply.isWanted)
        return firstErrorOf(request.op);
    const auto encoded = decoded.encode(document, reply);
    if (kept && !failed(encoded) && *reply.text)
        kept->mox_cacheData({*reply.text, static_cast<size_t>(*reply.length)}, executed);
    return encoded;
}

// The common part of both document handlers.
MOX_Result handle(const Document& document, const Reply& reply, int32_t* opcode, const char* missing)
{
    if (!document.session)
        return failure(MOX_NOT_FOUND, "Invalid pctx pointer");
    if (!document.text || document.length <= 0 || !reply.text || !reply.length)
        return failure(MOX_INVALID_PARAMETER, missing);
    *reply.text = nullptr;
    *reply.length = 0;
    if (opcode)
        *opcode = MOX_OP_NONE;
    return guarded([&] { return run(document, reply, opcode); });
}

// ---- Where a document goes

bool isInDaemon(const MOX_Session& session)
{
    return strncasecmp(session.appName, "moxd", 4) == 0;
}

// Whether the daemon has to run the document. It works only for this switch: requests for others are sent from here.
bool belongsInDaemon(const MOX_Session& session, const MOX_RequestAttributes& attributes, const uint8_t* targetWwn)
{
    const bool isForHere = !targetWwn || mox_isWWNLocal(targetWwn);
    const bool isPoll = attributes.asyncId != 0 && !attributes.asyncPartialResp; // it runs none of its operations
    return !isInDaemon(session) && isForHere &&
           ((attributes.opcode == MOX_OP_MULTICODE && !isPoll) || isMOXDContextRequired(attributes.className));
}

int32_t refuse(MOX_Session* session, MOX_Operation& operation)
{
    const auto objects = objectsOf(operation.objects);
    for (auto* object : objects)
        addOperationError(session, *object, operation.opcode, authorizationError);
    return static_cast<int32_t>(objects.size());
}

// Has the daemon run the document as a whole. A caller who lacks the right to a part of it is refused all of it, with
// an error on every object.
MOX_Result forward(const Document& document, const Reply& reply, int32_t* opcode)
{
    DecodedRequest decoded(document.session);
    auto& request = decoded.request;
    if (const auto result = decoded.decodeForOthers(document); failed(result))
        return result;
    if (opcode && request.op.opcode != MOX_OP_MULTICODE)
        *opcode = request.op.opcode;
    if (mayRun(*document.session, request, document.targetWwn)) {
        const auto& checked = decoded.forOthers();
        MOX_AsyncRecord caller{};
        describeCaller(caller, *document.session, nullptr, decoded.hasDefaultRights() ? nullptr : &checked.rights);
        return runInDaemon(caller, checked.text, reply.text, reply.length);
    }
    int32_t refused = refuse(document.session, request.op);
    for (auto& operation : NodesOf<MOX_Operation>{request.operations})
        refused += refuse(document.session, operation);
    return refused > 0 ? decoded.encode(document, reply) : notAuthorized();
}

// Has texts and streamed rows written as JSON during a JSON request, even if the front end has not set the flag.
class JsonSession {
public:
    explicit JsonSession(MOX_Session* session) : session(session), flags(session ? session->flags : 0)
    {
        if (session)
            session->flags |= MOX_SESSION_JSON;
    }
    ~JsonSession()
    {
        if (session)
            session->flags = flags;
    }
    JsonSession(const JsonSession&) = delete;
    JsonSession& operator=(const JsonSession&) = delete;

private:
    MOX_Session* session;
    uint32_t flags;
};

MOX_Result route(const Document& document, const Reply& reply, int32_t* opcode, MOX_RequestAttributes& attributes)
{
    const auto& [session, text, length, targetWwn, caller, json] = document;
    if (belongsInDaemon(*session, attributes, targetWwn))
        return forward(document, reply, opcode);
    if (attributes.type == MOX_REQUEST_ASYNC || attributes.asyncId != 0)
        return mox_asyncHandler(session, text, length, reply.text, reply.length, targetWwn, caller, opcode, &attributes,
                                MOX_REST_XML);
    if (attributes.type == MOX_REQUEST_TXN)
        return handleTransactionRequest(session, text, reply.text, reply.length, targetWwn, caller, &attributes);
    if (attributes.type == MOX_REQUEST_SYNC)
        return mox_syncHandler(session, text, length, reply.text, reply.length, targetWwn, caller, opcode, &attributes);
    return xml_handler(session, text, length, reply.text, reply.length, targetWwn, caller, opcode);
}

} // namespace

MOX_Result passChecked(MOX_Session* session, std::string_view text, const uint8_t* targetWwn, MOX_AuthInfo* caller,
                       const std::function<MOX_Result(const CheckedDocument&)>& pass, int32_t format,
                       IfNotAllowed ifNotAllowed)
{
    MOX_RequestAttributes attributes{};
    const AttributeTexts texts{attributes};
    auto* json = format == MOX_REST_JSON ? &attributes : nullptr;
    DecodedRequest decoded(session);
    const Document document{session, text.data(), static_cast<int32_t>(text.size()), targetWwn, caller, json};
    if (const auto result = decoded.decodeForOthers(document); failed(result))
        return result;
    auto checked = *session;
    if (checked.flags & MOX_SESSION_REST) { // the front end may have checked only the document's attributes
        checked.flags &= ~MOX_SESSION_REST;
        decoded.request.restFormat = format; // a switch can be set to let all plain requests pass
    }
    const bool onlyOwn = !mayRun(checked, decoded.request, targetWwn);
    return onlyOwn && ifNotAllowed == IfNotAllowed::Refuse ? notAuthorized() : pass(decoded.forOthers(onlyOwn));
}

} // namespace mox

using namespace mox;

MOX_Result xml_handler(MOX_Session* session, const char* document, int32_t length, char** reply, int32_t* replyLength,
                       const uint8_t* targetWwn, MOX_AuthInfo* caller, int32_t* opcode)
{
    return handle({session, document, length, targetWwn, caller}, {reply, replyLength}, opcode, "NULL data");
}

MOX_Result json_handler(MOX_Session* session, const char* document, int32_t length, char** reply, int32_t* replyLength,
                        const uint8_t* targetWwn, MOX_AuthInfo* caller, int32_t* opcode,
                        MOX_RequestAttributes* attributes)
{
    constexpr char missing[] = "Input parameter is NULL";
    if (!attributes)
        return failure(MOX_INVALID_PARAMETER, missing);
    *attributes = {};
    const JsonSession json(session);
    return handle({session, document, length, targetWwn, caller, attributes}, {reply, replyLength}, opcode, missing);
}

MOX_Result mox_syncHandler(MOX_Session* session, const char* document, int32_t, char** reply, int32_t* replyLength,
                           const uint8_t* targetWwn, MOX_AuthInfo* caller, int32_t* opcode,
                           MOX_RequestAttributes* attributes)
{
    const int32_t length = document ? static_cast<int32_t>(strlen(document)) : 0;
    const bool isFirmwareDownload = attributes && attributes->opcode == MOX_OP_EXTRINSIC && attributes->opname &&
                                    sameText(attributes->opname, "FirmwareDownload");
    return handle({session, document, length, targetWwn, caller}, {reply, replyLength, !isFirmwareDownload}, opcode,
                  "NULL data");
}

MOX_Result mox_xmlHandler(MOX_Session* session, const char* document, int32_t, char** reply, int32_t* replyLength,
                          const uint8_t* targetWwn, MOX_AuthInfo* caller, int32_t* opcode,
                          MOX_RequestAttributes* attributes)
{
    if (!session)
        return failure(MOX_NOT_FOUND, "Invalid pctx pointer");
    if (!reply || !replyLength)
        return failure(MOX_INVALID_PARAMETER, "NULL data");
    *reply = nullptr;
    *replyLength = 0;
    if (opcode)
        *opcode = MOX_OP_NONE;

    const RequestEnd end;
    MOX_RequestAttributes own{};
    const AttributeTexts texts{attributes ? *attributes : own};
    if (!attributes) {
        if (const auto result = mox_getRequestAttributes(session, document, &own); failed(result))
            return result;
    }
    if (!document)
        return failure(MOX_INVALID_PARAMETER, "NULL data");
    return guarded([&] {
        return route({session, document, static_cast<int32_t>(strlen(document)), targetWwn, caller},
                     {reply, replyLength}, opcode, texts.attributes);
    });
}

MOX_Result mox_jsonHandler(MOX_Session* session, const char* document, int32_t length, char** reply,
                           int32_t* replyLength, const uint8_t* targetWwn, MOX_AuthInfo* caller, int32_t* opcode,
                           MOX_RequestAttributes* attributes)
{
    if (!session)
        return failure(MOX_NOT_FOUND, "Invalid pctx pointer");
    if (!reply || !replyLength)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL");
    *reply = nullptr;
    *replyLength = 0;

    const RequestEnd end;
    if (!attributes || attributes->type != MOX_REQUEST_ASYNC)
        return json_handler(session, document, length, reply, replyLength, targetWwn, caller, opcode, attributes);
    if (const int32_t code = mox_getRequestAttributes_js(session, document, attributes))
        return failure(code, "Invalid json request");
    return mox_asyncHandler(session, document, length, reply, replyLength, targetWwn, caller, opcode, attributes,
                            MOX_REST_JSON);
}
