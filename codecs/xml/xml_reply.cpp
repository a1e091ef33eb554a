// Writes the XML replies of executed requests, and requests for other switches.
#include <mox/operation.h>

#include "codecs/opcodes.h"
#include "codecs/reply.h"
#include "codecs/rest/rest_form.h"
#include "codecs/rest/restconf_errors.h"
#include "codecs/xml/plain_form.h"
#include "codecs/xml/xml_writer.h"
#include "core/streams/schema_location.h"
#include "platform/lists.h"
#include "platform/switch/admin_domains.h"
#include "tarix/switch.h"

namespace mox {
namespace {

// The results of the request's own operation, then those of a MultiCode request's operations.
std::vector<Answer> answersOf(MOX_Request& request)
{
    // The request's own operation is always the first entry, also when it is a MultiCode.
    // writePlain and writeRest rely on this: they take answers[0] for the root element and put the
    // rest into "Operation" elements.
    std::vector<Answer> answers;
    const auto add = [&](MOX_Operation& operation) {
        answers.emplace_back(operation, shownOf(operation.opcode, request.replyMarker != 0));
    };
    add(request.op);
    if (request.op.opcode == MOX_OP_MULTICODE) {
        for (auto& operation : NodesOf<MOX_Operation>{request.operations})
            add(operation);
    }
    return answers;
}

void writeRequestAttributes(XmlWriter& out, const MOX_Request& request)
{
    // Only a marker of exactly 1 gets a status. If both values are set, "progress" wins over
    // "done".
    if (request.replyMarker == 1) {
        if (mox_getNVData("asyncPartialResp"))
            out.attribute("asyncOperationStatus", "progress");
        else if (mox_getNVData("asyncMoxdTask"))
            out.attribute("asyncOperationStatus", "done");
    }
    // A major version of 0 leaves out both attributes, even if the minor version is set.
    if (request.majorVersion > 0) {
        out.attribute("majorVersion", request.majorVersion);
        out.attribute("minorVersion", request.minorVersion);
    }
}

void writeOperationAttributes(XmlWriter& out, const Answer& answer, bool hasError)
{
    out.attribute("opcode", mox_EncodeOpCode(answer.operation.opcode));
    if (answer.operation.opname[0])
        out.attribute("opname", answer.operation.opname);
    out.attribute("objectCount", static_cast<int32_t>(answer.objectCount));
    out.attribute("hasError", hasError);
}

// Writes all attributes of an element before walk adds its content, because they belong in the
// start tag.
void writePlain(XmlWriter& out, const MOX_Session& session, const MOX_Request& request, std::span<const Answer> answers)
{
    PlainForm form(session, out);
    out.openObject(request.replyMarker ? "Response" : "Request");
    out.attribute("xmlns:xsi", schemaInstanceNamespace);
    out.attribute("xsi:noNamespaceSchemaLocation", schemaLocation());
    out.attribute("MYSWITCH", getMySwitch());
    // The root's "hasError" covers all answers, so one failed operation of a MultiCode request
    // sets it. Each "Operation" below tells only of its own answer.
    writeOperationAttributes(out, answers[0], failed(firstError(answers)));
    out.attribute("ad", getMyADId());
    writeRequestAttributes(out, request);
    walk(answers[0], form);
    for (const auto& answer : answers.subspan(1)) {
        out.openObject("Operation");
        writeOperationAttributes(out, answer, failed(firstError({&answer, 1})));
        walk(answer, form);
        out.closeObject();
    }
    out.closeObject();
}

void writeRest(XmlWriter& out, const MOX_Session& session, const MOX_Request& request, std::span<const Answer> answers)
{
    RestForm form(out);
    out.openObject(request.replyMarker ? "Response" : "Request");
    writeRequestAttributes(out, request);
    // The container needs both the session's flag and a name that is not empty. It encloses only
    // the objects of answers[0]; the "Operation" elements follow outside it.
    const bool isWrapped = session.flags & MOX_SESSION_WRAP_IN_PARENT && request.parentContainer[0];
    if (isWrapped)
        out.openObject(request.parentContainer);
    walk(answers[0], form);
    if (isWrapped)
        out.closeObject();
    for (const auto& answer : answers.subspan(1)) {
        out.openObject("Operation");
        walk(answer, form);
        out.closeObject();
    }
    out.closeObject();
}

MOX_Result encode(const MOX_Session& session, MOX_Request& request, char** text, int32_t* length)
{
    const auto answers = answersOf(request);
    // Refuses the whole reply before anything is written if a single operation has no name for its
    // opcode. Otherwise writePlain would write an empty "opcode".
    for (const auto& answer : answers) {
        if (mox_EncodeOpCode(answer.operation.opcode).empty())
            return failure(MOX_NOT_SUPPORTED, "operation not supported");
    }
    const auto error = firstError(answers);
    // The daemon's slot is filled on success too. For plain XML this matters, since the return
    // value below does not carry the error.
    if (auto* forDaemon = static_cast<MOX_Result*>(mox_getNVData("asyncErrorInReply")))
        *forDaemon = error;
    const bool isPlain = request.restFormat == MOX_PLAIN_XML;
    XmlWriter out;
    // Plain XML is tested first, so a failed plain request still gets its full reply with
    // "hasError". Every other format counts as REST here, and a failure there replaces the objects
    // with error objects.
    if (isPlain)
        writePlain(out, session, request, answers);
    else if (failed(error))
        MOX_EncodeRestErrorObjects(out, answers);
    else
        writeRest(out, session, request, answers);
    handOut(out.finish(), text, length);
    // For plain XML, success means that the reply was written, and the request's error is found in
    // the text. For REST the request's error is returned although a text has been handed out.
    return isPlain ? success() : error;
}

} // namespace
} // namespace mox

using namespace mox;

MOX_Result MOX_EncodeXML(MOX_Session* session, char** text, int32_t* length, MOX_Request* request)
{
    return encodeReply(encode, session, request, text, length, "not enough memory to encode xml");
}
