// Reads the attributes of XML documents for those who only pass the documents on.
#include <algorithm>
#include <cstring>

#include "codecs/request.h"
#include "codecs/xml/xml_request.h"
#include "core/objects/instance.h"

namespace mox {
namespace {

int32_t requestType(const char* text)
{
    if (!text)
        return MOX_REQUEST_SYNC;
    if (sameText(text, "async"))
        return MOX_REQUEST_ASYNC;
    return sameText(text, "txn") ? MOX_REQUEST_TXN : 0;
}

uint32_t idAttribute(const XmlElement& element, const char* name)
{
    const char* text = element.attribute(name);
    return text ? static_cast<uint32_t>(std::clamp<long long>(strtoll(text, nullptr, 10), 0, UINT32_MAX)) : 0;
}

void copyAttribute(const XmlElement& element, const char* name, char*& out)
{
    const char* text = element.attribute(name);
    if (text && !(out = strdup(text)))
        fail(MOX_FAILED, "Insufficient resources on switch.");
}

int32_t opcodeAttribute(const XmlElement& element)
{
    const char* name = element.attribute("opcode");
    return name ? mox_opcodeFromName(name) : 0;
}

void copyAudit(const XmlElement& element, const char* name, char (&out)[64])
{
    const char* text = element.attribute(name);
    copyText(out, text ? text : "");
}

void readRoute(const XmlElement& root, MOX_RequestAttributes& route)
{
    route.type = requestType(root.attribute("type"));
    route.txnId = idAttribute(root, "txnId");
    route.asyncId = idAttribute(root, "asyncId");
    route.asyncPartialResp = root.number("asyncPartialResp");
    route.opcode = opcodeAttribute(root);
    copyAttribute(root, "responseUrl", route.responseUrl);
    copyAttribute(root, "opname", route.opname);
    if (const auto* object = findNamed(root.firstChild, "Class"))
        copyAttribute(*object, "name", route.className);
}

} // namespace

int32_t replyMarkerOf(const XmlElement& root)
{
    if (root.isNamed("Request"))
        return 0;
    return root.isNamed("Response") ? 1 : -1;
}

void mox_ParseAuditData(MOX_Request& request, const XmlElement& element)
{
    if (!request.audit)
        request.audit = newRecord<MOX_AuditData>();
    auto& audit = *request.audit;
    copyAudit(element, "SwitchUser", audit.SwitchUser);
    copyAudit(element, "ClientIPAddress", audit.ClientIPAddress);
    copyAudit(element, "appName", audit.appName);
    copyAudit(element, "appUser", audit.appUser);
    copyAudit(element, "appHost", audit.appHost);
}

} // namespace mox

using namespace mox;

MOX_Result mox_getRequestAttributes(MOX_Session*, const char* document, MOX_RequestAttributes* attributes)
{
    if (!document || !attributes)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL.");
    *attributes = {};
    return guarded([&] {
        const XmlDocument xml(document, strlen(document), XmlExtent::UpToObjects);
        if (replyMarkerOf(xml.root()) == 0)
            readRoute(xml.root(), *attributes);
        return success();
    });
}

MOX_Result mox_getResponseAttributes(MOX_Session*, const char* document, MOX_ResponseAttributes* attributes)
{
    if (!document || !attributes)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL.");
    *attributes = {};
    return guarded([&] {
        const XmlDocument xml(document, strlen(document));
        const auto& root = xml.root();
        if (replyMarkerOf(root) == 1) {
            *attributes = {root.number("hasError"), opcodeAttribute(root), root.number("ad"),
                           root.number("objectCount")};
        }
        return success();
    });
}

MOX_Result MOX_ParseAuditFromReq(MOX_Session*, const char* document, int32_t length, const uint8_t*,
                                 MOX_Request* request)
{
    if (!document || !request)
        return failure(MOX_INVALID_PARAMETER, "Input parameter is NULL.");
    return guarded([&] {
        request->replyMarker = -1;
        const XmlDocument xml(document, length);
        request->replyMarker = replyMarkerOf(xml.root());
        if (request->replyMarker >= 0) {
            for (auto* child = xml.root().firstChild; child; child = child->next) {
                if (child->isNamed("Audit"))
                    mox_ParseAuditData(*request, *child);
            }
        }
        return success();
    });
}
