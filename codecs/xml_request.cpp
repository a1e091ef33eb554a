// Request documents in XML, and the replies of other switches.
#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/xml_objects.h"
#include "codecs/xml_request.h"
#include "core/instance.h"
#include "platform/child.h"
#include "tarix/security.h"

namespace mox {
namespace {

constexpr std::string_view authType = "BASICSESSION";
constexpr int passwordToBeChanged = -42; // a success

// The name and the password behind an "AuthId". Wiped when it goes.
class Credentials {
public:
    explicit Credentials(const char* authId)
    {
        int length = 0;
        char* decoded = sec_mem_base64decode(authId, &length);
        const std::string_view both(decoded ? decoded : "", decoded ? length : 0);
        if (both.size() < sizeof text) // a longer one would be checked without its end
            copyText(text, both);
        sec_mem_free(decoded);
        password = strchr(text, ':');
        if (password)
            *password++ = '\0';
    }
    ~Credentials() { explicit_bzero(text, sizeof text); }
    Credentials(const Credentials&) = delete;
    Credentials& operator=(const Credentials&) = delete;

    bool areComplete() const { return password; }

    // The user's role; nothing when the password is wrong.
    std::optional<int32_t> check() const
    {
        const ChildSection section;
        int role = -1, chassisRole = 0, homeFabric = 0, passwordAge = 0;
        const int result = secPasswdAuth(text, strlen(text) + 1, password, strlen(password) + 1, &role, &chassisRole,
                                         &homeFabric, &passwordAge);
        return result == 0 || result == passwordToBeChanged ? std::optional(role) : std::nullopt;
    }

private:
    char text[128] = "";
    char* password = nullptr;
};

void readAuthentication(MOX_Request& request, const xmlNode* element)
{
    freeAuthInfo(request);
    const char* id = attribute(element, "AuthId");
    const char* type = attribute(element, "AuthType");
    request.authIncomplete = !id || !type;
    if (request.authIncomplete)
        return;
    if (!sameText(std::string_view(type).substr(0, authType.size()), authType))
        fail(MOX_INVALID_PARAMETER, "Cannot recognize AuthType value. It should beBASICSESSION");
    const Credentials credentials(id);
    if (!credentials.areComplete())
        fail(MOX_INVALID_PARAMETER, "AuthId attribute not provided.");
    const auto role = credentials.check();
    if (!role)
        fail(MOX_INVALID_PARAMETER, "Invalid credentials passed.");
    request.auth_p = newRecord<MOX_AuthInfo>();
    request.ownsAuth = 1;
    request.auth_p->userRole = *role;
    request.auth_p->authType = copyOf(type);
    request.auth_p->authId = copyOf(id);
}

int32_t requiredOpcode(const xmlNode* element)
{
    const char* name = attribute(element, "opcode");
    const int32_t opcode = opcodeFromName(name);
    if (opcode == MOX_OP_NONE)
        fail(MOX_INVALID_OPCODE, "Invalid opcode received, request rejected.", name ? MOX_OP_NONE : 0);
    return opcode;
}

bool isNumber(const char* text)
{
    return *text && text[strspn(text, "0123456789")] == '\0';
}

void readRootAttributes(const MOX_Session& session, MOX_Request& request, const xmlNode* root)
{
    request.majorVersion = numberAttribute(root, "majorVersion");
    request.minorVersion = numberAttribute(root, "minorVersion");
    if (request.majorVersion > session.majorVersion)
        fail(MOX_NOT_SUPPORTED, "MOX version not supported");
    request.op.opcode = requiredOpcode(root);
    if (const char* name = attribute(root, "opname"))
        copyText(request.op.opname, std::string_view(name).substr(0, 40));
    const char* objectCount = attribute(root, "objectCount");
    if (objectCount && !isNumber(objectCount))
        fail(MOX_INVALID_OPCODE, "Invalid objectCount, request rejected");
    const char* restFormat = attribute(root, "restFormat");
    request.restFormat = restFormat ? number(restFormat) : MOX_PLAIN_XML;
    const char* container = restFormat ? attribute(root, "parentContainer") : nullptr;
    copyText(request.parentContainer, container ? container : "");
}

MOX_ObjArray readRootObjects(const ObjectContext& context, const MOX_Request& request, xmlNode* root)
{
    switch (request.restFormat) {
    case MOX_PLAIN_XML:
        return readObjects(context, root, request.op.opcode);
    case MOX_REST_XML:
        return readRestObjects(context, root, request.op.opcode);
    default:
        return {};
    }
}

void readContent(const ObjectContext& context, MOX_Request& request, xmlNode* root)
{
    auto** nextOperation = &request.operations;
    bool hasObjects = false;
    for (auto* child = xmlFirstElementChild(root); child; child = xmlNextElementSibling(child)) {
        if (isNamed(child, "Authentication")) {
            readAuthentication(request, child);
        } else if (isNamed(child, "Audit")) {
            readAudit(request, child);
        } else if (isNamed(child, "Operation")) {
            auto& operation = *(*nextOperation = newRecord<MOX_Operation>());
            nextOperation = &operation.next;
            operation.opcode = requiredOpcode(child);
            operation.objects = readObjects(context, child, operation.opcode);
        } else if (isNamed(child, "Class") && !hasObjects) {
            hasObjects = true; // all of them
            request.op.objects = readRootObjects(context, request, root);
        }
    }
}

} // namespace
} // namespace mox

using namespace mox;

MOX_Result MOX_DecodeXML(MOX_Session* session, const char* document, int32_t length, const uint8_t* targetWwn,
                         MOX_Request* request)
{
    if (!session || !document || !request)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL.");
    const auto result = guarded([&] {
        request->replyMarker = -1;
        const XmlDocument xml(document, length);
        request->replyMarker = replyMarkerOf(xml.root());
        if (request->replyMarker >= 0) {
            readRootAttributes(*session, *request, xml.root());
            readContent({session, targetWwn}, *request, xml.root());
        }
        return success();
    });
    if (failed(result))
        mox_FreeRequest(session, request);
    return result;
}
