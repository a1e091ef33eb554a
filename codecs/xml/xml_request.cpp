// Reads request documents in XML, and the replies of other switches.
#include <algorithm>
#include <cstring>
#include <optional>

#include "codecs/request.h"
#include "codecs/request_values.h"
#include "codecs/xml/xml_objects.h"
#include "codecs/xml/xml_request.h"
#include "core/objects/instance.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "tarix/ls.h"
#include "tarix/security.h"

namespace mox {
namespace {

constexpr std::string_view authType = "BASICSESSION";
constexpr int passwordToBeChanged = -42; // the login succeeds

// The name and the password in an "AuthId". They are wiped at the end.
class Credentials {
public:
    // Splits at the first colon, in place: "user:a:b" becomes the name "user" and the password
    // "a:b". A password may therefore contain colons, but a name cannot.
    explicit Credentials(const char* authId)
    {
        int length = 0;
        char* decoded = sec_mem_base64decode(authId, &length);
        const std::string_view both(decoded ? decoded : "", decoded ? length : 0);
        // Up to 127 bytes fit beside the terminating zero. A longer text, like one that cannot be
        // decoded, leaves the buffer empty; no colon is found then, and areComplete returns false.
        if (both.size() < sizeof text) // a longer one must not be checked without its end
            copyText(text, both);
        sec_mem_free(decoded);
        password = strchr(text, ':');
        if (password)
            *password++ = '\0';
    }
    // A plain memset could be optimized away here, as nothing reads the buffer afterwards.
    ~Credentials() { explicit_bzero(text, sizeof text); }
    // The password points into this object's own buffer, so a copy would point into the buffer of
    // another object.
    Credentials(const Credentials&) = delete;
    Credentials& operator=(const Credentials&) = delete;

    // An empty password, as in "user:", still counts as complete and goes on to check.
    bool areComplete() const { return password; }

    struct Login {
        int role = MOX_NO_ROLE; // in the home fabric
        int chassisRole = MOX_NO_ROLE;
        int homeFabric = 0;
    };

    // Returns nothing when the password is wrong.
    std::optional<Login> check() const
    {
        const ChildSection section;
        Login login;
        int passwordAge = 0;
        // Both lengths include the terminating zero.
        const int result = secPasswdAuth(text, strlen(text) + 1, password, strlen(password) + 1, &login.role,
                                         &login.chassisRole, &login.homeFabric, &passwordAge);
        return result == 0 || result == passwordToBeChanged ? std::optional(login) : std::nullopt;
    }

    // Stores the user's role in each fabric. Users of an external directory have the same role in all fabrics. If the
    // account cannot be read, only the role in the home fabric is known.
    void takeRoles(const Login& login, MOX_Session& session) const
    {
        auto& roles = session.roleTable;
        SecAcctRecord* account = nullptr;
        int count = 0;
        const int status = withCaller([&] { return secAcctGet(text, &account, &count, VF_ENABLED()); });
        if (status == 0) {
            std::copy(std::begin(account->vfRoles), std::end(account->vfRoles), roles);
        } else {
            // The order matters: the general value comes first, then the entry of the home fabric,
            // then the chassis entry. A home fabric out of range is moved to the nearest entry, so
            // -1 becomes 0. If it lands on the chassis entry, the chassis role still wins.
            std::fill(std::begin(roles), std::end(roles), status == SEC_ACCT_UNKNOWN ? login.role : MOX_NO_ROLE);
            roles[std::clamp(login.homeFabric, 0, MOX_CHASSIS_ENTRY)] = login.role;
            roles[MOX_CHASSIS_ENTRY] = login.chassisRole;
        }
        secAcctClean(account, count);
    }

private:
    char text[128] = "";
    char* password = nullptr;
};

// Logs the user in and fills the session's role table. If an attribute is missing, the request is
// only marked as incomplete and reading goes on, with the role table untouched. Elements are read
// in document order, so the first of several already sees the others and is refused before a
// password is checked.
void mox_ParseAuthenticationData(MOX_Session& session, MOX_Request& request, const XmlElement& element)
{
    if (findNamed(element.next, "Authentication")) // each element would allow another guess of a password
        fail(MOX_INVALID_PARAMETER, "Only one Authentication element is allowed");
    const char* id = element.attribute("AuthId");
    const char* type = element.attribute("AuthType");
    request.authIncomplete = !id || !type;
    if (request.authIncomplete)
        return;
    // Only the first 12 characters are compared, so a type may have more text after them. The full
    // type is kept in the request.
    if (!sameText(std::string_view(type).substr(0, authType.size()), authType))
        fail(MOX_INVALID_PARAMETER, "Cannot recognize AuthType value. It should beBASICSESSION");
    const Credentials credentials(id);
    if (!credentials.areComplete())
        fail(MOX_INVALID_PARAMETER, "AuthId attribute not provided.");
    const auto login = credentials.check();
    if (!login)
        fail(MOX_INVALID_PARAMETER, "Invalid credentials passed.");
    // Must come before the chassis role is set below, which is read from the table that this call
    // fills.
    credentials.takeRoles(*login, session);
    request.auth_p = newRecord<MOX_AuthInfo>();
    request.ownsAuth = 1;
    request.auth_p->userRole = login->role;
    request.auth_p->chassisRole = VF_ENABLED() ? session.roleTable[MOX_CHASSIS_ENTRY] : login->role;
    request.auth_p->authType = copyOf(type);
    request.auth_p->authId = copyOf(id);
}

int32_t requiredOpcode(const XmlElement& element)
{
    const char* name = element.attribute("opcode");
    const int32_t opcode = mox_opcodeFromName(name);
    if (opcode == MOX_OP_NONE)
        fail(MOX_INVALID_OPCODE, "Invalid opcode received, request rejected.", name ? MOX_OP_NONE : 0);
    return opcode;
}

bool isNumber(const char* text)
{
    // Accepts digits only, so "", "-1" and "12a" are refused. Size is not checked: "99999999999"
    // passes, and XmlElement::number limits it to the largest int32.
    return *text && text[strspn(text, "0123456789")] == '\0';
}

void readRootAttributes(const MOX_Session& session, MOX_Request& request, const XmlElement& root)
{
    request.majorVersion = root.number("majorVersion");
    request.minorVersion = root.number("minorVersion");
    // Only the major version decides; a request with the session's major version or an older one
    // passes.
    if (request.majorVersion > session.majorVersion)
        fail(MOX_NOT_SUPPORTED, "MOX version not supported");
    request.op.opcode = requiredOpcode(root);
    if (const char* name = root.attribute("opname"))
        copyText(request.op.opname, std::string_view(name).substr(0, 40));
    // The count is only checked here; the readers of the objects take it from the element again.
    // Without the check, "abc" would be read as 0 and the objects would be skipped.
    const char* objectCount = root.attribute("objectCount");
    if (objectCount && !isNumber(objectCount))
        fail(MOX_INVALID_OPCODE, "Invalid objectCount, request rejected");
    request.restFormat = root.number("restFormat", MOX_PLAIN_XML);
    // A container without a "restFormat" attribute is ignored, and the field is emptied.
    const char* container = root.attribute("restFormat") ? root.attribute("parentContainer") : nullptr;
    copyText(request.parentContainer, container ? container : "");
}

MOX_ObjArray readRootObjects(const ObjectContext& context, const MOX_Request& request, const XmlElement& root)
{
    switch (request.restFormat) {
    case MOX_PLAIN_XML:
        return mox_ParseObjects(context, root, request.op.opcode);
    case MOX_REST_XML:
        return mox_ParseRestObjects(context, root, request.op.opcode);
    default:
        // An unknown format yields no objects. For a change, requireObjectsFound then refuses the
        // request if any child of the root has content.
        return {};
    }
}

// Refuses a change with objects where the reader does not look for them. They would stay as they are, and the change
// would be answered as done.
void requireObjectsFound(const ObjectContext& context, const MOX_Operation& operation, const XmlElement& parent)
{
    // Replies and reads may hold elements that nobody reads, so they are not checked.
    if (!isChange(context, operation.opcode))
        return;
    for (auto* child = parent.firstChild; child; child = child->next) {
        // With no objects read, any child that has children of its own is refused, even a "Class".
        // With objects read, only a "Class" hidden one level too deep is refused, as in a "Class"
        // inside some other element.
        if (operation.objects.count == 0)
            requireInput(!child->firstChild);
        else if (!child->isNamed("Class"))
            requireInput(!findNamed(child->firstChild, "Class"));
    }
}

// Needs the attributes of the root to be read already, since the opcode and the format decide how
// its objects are read.
void mox_ParseReqRes(const ObjectContext& context, MOX_Request& request, const XmlElement& root)
{
    bool hasObjects = false;
    for (auto* child = root.firstChild; child; child = child->next) {
        if (child->isNamed("Authentication")) {
            mox_ParseAuthenticationData(*context.session, request, *child);
        } else if (child->isNamed("Audit")) {
            mox_ParseAuditData(request, *child);
        } else if (child->isNamed("Operation")) {
            auto& operation = *newRecord<MOX_Operation>();
            // Linked before its content is read, so that the operation is already in the request's
            // list if a later step fails and MOX_DecodeXML frees the request.
            lstAdd(&request.operations, &operation.links);
            operation.opcode = requiredOpcode(*child);
            operation.objects = mox_ParseObjects(context, *child, operation.opcode);
            requireObjectsFound(context, operation, *child);
        } else if (child->isNamed("Class") && !hasObjects) {
            hasObjects = true; // readRootObjects reads all "Class" elements
            request.op.objects = readRootObjects(context, request, root);
        }
    }
    // The "Operation" elements of a MultiCode request hold objects of their own, which this check
    // would refuse. Those were checked one by one above. Under any other opcode, a change with
    // objects inside an "Operation" is refused here.
    if (request.op.opcode != MOX_OP_MULTICODE)
        requireObjectsFound(context, request.op, root);
}

} // namespace
} // namespace mox

using namespace mox;

MOX_Result MOX_DecodeXML(MOX_Session* session, const char* document, int32_t length, const uint8_t* targetWwn,
                         MOX_Request* request)
{
    if (!session || !document || !request)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL.");
    // Comes before anything that can fail, because a failure hands the request to mox_FreeRequest.
    // When an argument is NULL, the request is left untouched.
    clearLists(*request);
    const auto result = guarded([&] {
        request->replyMarker = -1;
        // The document and its strings end with this block, so what the request keeps of them must
        // be copied, as copyText and copyOf do.
        const XmlDocument xml(document, length);
        request->replyMarker = replyMarkerOf(xml.root());
        // Any other root element is no error: the call succeeds with a marker of -1 and reads
        // nothing more, so callers must look at the marker.
        if (request->replyMarker >= 0) {
            readRootAttributes(*session, *request, xml.root());
            mox_ParseReqRes({session, targetWwn, request->replyMarker == 1}, *request, xml.root());
        }
        return success();
    });
    if (failed(result))
        mox_FreeRequest(session, request);
    return result;
}
