// The certificates of the switch's services, as the certificate tool prints them.
#include "providers/security/certificates/classes.h"

#include <sys/wait.h>

#include <mox/crypto.h>

#include "core/kit/enumeration.h"
#include "platform/system/caller.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "providers/security/certificates/certificate_tool.h"

namespace mox {
namespace {

// The lines that the tool prints, without the empty ones. Returns nothing if marks are given and the first line has
// none of them.
std::optional<std::string> shown(const ObjectRequest& request, const ToolCommand& command,
                                 const std::vector<std::string_view>& firstMarks)
{
    const auto run = command.read();
    if (run.status == -1)
        request.refuse(-1, "");
    if (!WIFEXITED(run.status)) // the output may end within a certificate
        request.refuse(-1, "Certificate details query failed due to unexpected close");
    std::string text;
    for (const auto& line : splitList(run.output, "\n")) {
        if (text.empty() && std::ranges::none_of(firstMarks, [&](auto mark) { return contains(line, mark); })) {
            if (contains(line, "Use -client option for commoncert")) // not the name of a certificate's owner
                request.refuse(-1, line + '\n');
            if (!firstMarks.empty())
                return std::nullopt;
        }
        text += line + '\n';
    }
    return text;
}

} // namespace

MOX_Result mox_GetSecCertMgmtInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    auto certificate = requiredCertificate(request, ZORVANT_SECCERT_SHOW_CERTIFICATEENTITY_ID,
                                           ZORVANT_SECCERT_SHOW_CERTIFICATETYPE_ID, Types::Usual);
    if (!certificate.canExist())
        request.refuse(MOX_NOT_SUPPORTED, unsupportedCombination);
    if (certificate.entity == "ca")
        certificate.entity = "ca-client";

    const CallerEnvironment caller(*session);
    ToolCommand command("show", certificate);
    const auto summary = shown(request, command, {"Issued To"});
    std::vector<std::string_view> marks;
    if (!summary || summary->empty())
        marks = {"Certificate:", "Certificate Request:"};
    const auto whole = shown(request, command.add("-verbose"), marks);

    for (const auto& property : instance->properties)
        emptyForGet(*property);
    if (summary)
        setIfAsked(*instance, ZORVANT_SECCERT_SHOW_CERTIFICATE_ID, cutText(*summary, longestCertificateText));
    if (whole) {
        const size_t pemStart = std::min(('\n' + *whole).find("\n-----BEGIN CERTIFICATE"), whole->size());
        setIfAsked(*instance, ZORVANT_SECCERT_SHOW_CERTIFICATEVERBOSE_ID,
                   cutText(whole->substr(0, pemStart), longestCertificateText));
        setIfAsked(*instance, ZORVANT_SECCERT_SHOW_CERTIFICATEHEXDUMP_ID,
                   cutText(whole->substr(pemStart), longestCertificateText));
    }
    return success();
}

MOX_Result mox_EnumerateSecCertMgmt(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                    MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_SECCERT_SHOW_ID, targetWwn, out);
    for (const char* entity : certEntities) {
        for (const char* type : certTypes) {
            const Certificate each{entity, type};
            if (!each.canExist() || each.ofKafka() || (each.entity == "ca-server" && each.type == "commoncert"))
                continue;
            auto& object = list.addBare();
            set(session, object, ZORVANT_SECCERT_SHOW_CERTIFICATEENTITY_ID, entity);
            set(session, object, ZORVANT_SECCERT_SHOW_CERTIFICATETYPE_ID, type);
        }
    }
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
