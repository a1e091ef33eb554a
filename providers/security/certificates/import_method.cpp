// Imports certificates whose text is in the request.
#include "providers/security/certificates/classes.h"

#include "core/kit/method_objects.h"
#include "platform/system/caller.h"
#include "platform/system/fixed_files.h"
#include "providers/security/certificates/certificate_tool.h"

namespace mox {
namespace {

constexpr char textFile[] = "tmpcert.pem"; // in /tmp

constexpr MethodObjects inputs{.className = "Zorvant_SecurityCertificateOperation",
                               .match = Match::Exact,
                               .foreignText = "Not an instance of Zorvant_SecurityCertificateOperation class",
                               .foreignOpcode = MOX_OP_EXTRINSIC,
                               .ifNull = IfNull::Stop};

struct Import {
    Certificate certificate;
    std::string name, tag, caName, text;
};

Import readImport(const ObjectRequest& request)
{
    Import asked{requiredCertificate(request, ZORVANT_SECURITYCERTIFICATEOPERATION_CERTIFICATEENTITY_ID,
                                     ZORVANT_SECURITYCERTIFICATEOPERATION_CERTIFICATETYPE_ID,
                                     isRestSession(request.session) ? Types::Usual : Types::WithKafka)};
    const auto ofExtension = [&](const MOX_PropertyDesc& descriptor) -> const MOX_PropertyDesc& {
        if (!givenText(request, descriptor).value_or("").empty() && !asked.certificate.ofExtension())
            request.refuse(MOX_NOT_SUPPORTED,
                           format("%s is used when certificate-type is extension only", descriptor.restName));
        return descriptor;
    };
    const auto action = requiredAction(request, ZORVANT_SECURITYCERTIFICATEOPERATION_SECCERTMGMTACTION_ID);
    asked.name = checkedCertificateName(request, ofExtension(ZORVANT_SECURITYCERTIFICATEOPERATION_CERTIFICATENAME_ID),
                                        invalidCertificateName);
    if (asked.name.empty() && asked.certificate.ofExtension() && action.starts_with("import"))
        request.refuse(MOX_MISSING_KEY, "Missing certificate name");
    asked.tag = checkedTag(request, ofExtension(ZORVANT_SECURITYCERTIFICATEOPERATION_KEYPAIRTAG_ID));
    asked.caName = checkedCertificateName(request, ofExtension(ZORVANT_SECURITYCERTIFICATEOPERATION_CACERTIFICATE_ID),
                                          "Invalid CA certificate name");
    if (action != "import")
        request.refuse(MOX_NOT_SUPPORTED, "Unsupported action type");
    checkImportable(request, asked.certificate);

    const auto text = givenText(request, ZORVANT_SECURITYCERTIFICATEOPERATION_CERTIFICATEHEXDUMP_ID);
    if (!text)
        request.refuse(MOX_MISSING_KEY, "Missing cert hex dump");
    if (text->size() <= longestCertificateText)
        asked.text = *text;
    return asked;
}

mox_obj_err_t importError(const ToolRun& run, const Certificate& certificate)
{
    if (certificate.ofExtension())
        return extensionError(run, "import");
    if (run.exitCode() == NOT_SENT)
        return libraryError(-1, "Failed to import " + certificate.entityOption() + ' ' + certificate.type +
                                    " to remote host");
    if (run.exitCode() == BAD_COMMON_NAME)
        return libraryError(
            -1, "Error: Invalid Common name(Invalid/Wildcards present in ip address identifier).Import failed");
    return libraryError(-1, certImportStatusText(run, "import", certificate, ""));
}

// The host "x.x.x.x" tells the tool that the file is already on the switch.
bool runImport(const ObjectRequest& request, const Import& asked)
{
    const ScratchFile file(std::string("/tmp/") + textFile, asked.text);
    if (!file.written)
        request.refuse(-1, pemNotWritten);
    const CallerEnvironment caller(*request.session);
    ToolCommand command("import", asked.certificate);
    command.add("-protocol", "scp").add("-ipaddr", "x.x.x.x").add("-remotedir", "/x/x").add("-login", "root");
    command.add("-cacert", asked.caName).add("-certname", asked.certificate.ofExtension() ? asked.name : textFile);
    const auto run = command.add("-keypair_tag", asked.tag).run();
    if (run.failed())
        request.reportOperation(importError(run, asked.certificate));
    return !run.failed();
}

} // namespace

MOX_Result mox_SecurityCertificateOperation(MOX_Session* session, const uint8_t*, MOX_Operation* operation)
{
    std::optional<bool> httpsHasNewOne; // has no value when no certificate was meant for the web server
    forEachInput(session, operation, inputs, [&](const ObjectRequest& request) {
        const auto asked = readImport(request);
        const bool imported = runImport(request, asked);
        if (asked.certificate.isServedByHttps())
            httpsHasNewOne = imported || httpsHasNewOne.value_or(false);
    });
    if (httpsHasNewOne)
        afterHttpsImport(!*httpsHasNewOne);
    return success();
}

} // namespace mox
