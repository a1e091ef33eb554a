// Importing certificates from other hosts, exporting them there, and deleting them.
#include "providers/security/certificates/classes.h"

#include <sys/wait.h>

#include "platform/system/caller.h"
#include "platform/system/fixed_files.h"
#include "platform/text/values.h"
#include "providers/security/certificates/certificate_tool.h"

namespace mox {
namespace {

constexpr size_t longestHost = 63;
constexpr size_t longestFolder = 255;
constexpr size_t longestUser = 127;
constexpr size_t longestKafkaText = 13'649;

const auto& entityId = ZORVANT_SECCERT_ACTION_CERTIFICATEENTITY_ID;
const auto& typeId = ZORVANT_SECCERT_ACTION_CERTIFICATETYPE_ID;
const auto& nameId = ZORVANT_SECCERT_ACTION_CERTIFICATENAME_ID;
const auto& tagId = ZORVANT_SECCERT_ACTION_KEYPAIRTAG_ID;

void checkExtension(const ObjectRequest& request, const Certificate& certificate, const std::string& name,
                    const std::string& tag)
{
    if (certificate.ofExtension()) {
        // The folder of the signing requests also has the private keys, which must stay out of reach.
        if (certificate.entity == "csr" && !name.empty() && !name.ends_with(".csr"))
            request.refuse(NO_CSR_SUFFIX, certExitCodeText(NO_CSR_SUFFIX));
        return;
    }
    if (certificate.entity == "ca")
        request.refuse(MOX_NOT_SUPPORTED, unsupportedCombination);
    if (!tag.empty())
        request.refuse(MOX_NOT_SUPPORTED, tagOnlyForExtension);
}

// The name under which the tool knows a certificate. Kafka's usual one has another name there.
std::string storedName(const Certificate& certificate, const std::string& name)
{
    const bool isUsual = name.empty() || name == "ca-cert.pem";
    return certificate.ofKafka() && isUsual ? "raZarozod.pem" : name;
}

// ---- Delete

enum DeletionExitCode {
    SYSLOG_IS_SECURE = 2,
    SYSLOG_CA_STAYS = 3,
    NO_REQUEST = 4,
    NEEDS_CLIENT = 19,
    NO_CERTIFICATE = 255
};

mox_obj_err_t deletionError(const ToolRun& run, const Certificate& certificate)
{
    const auto& [entity, type] = certificate;
    const std::string side = entity == "ca-client" ? "client" : "server";
    switch (run.status == -1 ? 0 : run.exitCode()) {
    case SYSLOG_IS_SECURE:
        return libraryError(MOX_NOT_AUTHORIZED,
                            "Syslog is configured in secure mode, so certificate cannot  be deleted. Please remove "
                            "secure mode configuration for Syslog and try again.");
    case SYSLOG_CA_STAYS:
        return libraryError(MOX_NOT_AUTHORIZED, "Could not delete Syslog " + side + " CA certificate");
    case NO_REQUEST:
        return libraryError(MOX_OBJECT_NOT_FOUND, type + " CSR does not exist");
    case NEEDS_CLIENT:
        return libraryError(-1, "Use -client option for Commoncert");
    case NO_CERTIFICATE:
        if (type == "all")
            return libraryError(MOX_OBJECT_NOT_FOUND, "No certs to delete");
        return libraryError(MOX_OBJECT_NOT_FOUND, type + ' ' + (entity.starts_with("ca") ? side + " CA" : "switch") +
                                                      " certificate doesn't exist");
    default:
        return libraryError(-1, "Operation failed.");
    }
}

// ---- Import and export

struct Transfer {
    Certificate certificate;
    std::string verb, name, tag, caName;
    std::string protocol, host, folder, user;
    const char* password = nullptr; // belongs to the request

    bool imports() const { return verb.starts_with("import"); }
    bool exports() const { return verb.starts_with("export"); }
};

// Properties of the remote host are needed for all certificates but Kafka's, whose text is in the request itself.
void checkRemoteProperty(const ObjectRequest& request, const Transfer& transfer, const MOX_PropertyDesc& descriptor,
                         const char* forKafka, const char* missing)
{
    const bool isGiven = find(request.instance, descriptor);
    if (isGiven && transfer.certificate.ofKafka())
        request.refuse(MOX_INVALID_PARAMETER, format("Unsupported %s param for Kafka", forKafka));
    if (!isGiven && missing && !transfer.certificate.ofKafka())
        request.refuse(MOX_MISSING_KEY, missing);
}

void readRemoteSide(const ObjectRequest& request, Transfer& transfer)
{
    const auto remoteText = [&](const MOX_PropertyDesc& descriptor, size_t longest, int (*validate)(const char*),
                                const char* invalid, const std::string& what) {
        auto text = checkedText(request, descriptor, longest, validate, invalid);
        checkRemoteProperty(request, transfer, descriptor, what.c_str(), ("Missing " + what).c_str());
        return text;
    };
    transfer.host = remoteText(ZORVANT_SECCERT_ACTION_REMOTEHOSTNAME_ID, longestHost, secValidateHostname,
                               "Invalid Remote Hostname/Server IP", "remote host name/ip");
    transfer.folder = remoteText(ZORVANT_SECCERT_ACTION_REMOTEDIRECTORY_ID, longestFolder, secValidateDirname,
                                 "Invalid remote directory", "remote dir name");
    transfer.user = remoteText(ZORVANT_SECCERT_ACTION_LOGINNAME_ID, longestUser, secValidateUsername,
                               "Invalid remote username", "remote login name");

    checkRemoteProperty(request, transfer, ZORVANT_SECCERT_ACTION_LOGINPASSWORD_ID, "remote login password", nullptr);
    const auto password = findText(request.instance, ZORVANT_SECCERT_ACTION_LOGINPASSWORD_ID).value_or("");
    if (password.size() > ConvertedPassword::longest || hasControlCharacter(password))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid input parameters");
    if (!password.empty())
        transfer.password = password.data();

    const auto validateProtocol = [](const char* name) { return strcmp(name, "ftp") && strcmp(name, "scp") ? -1 : 0; };
    transfer.protocol = remoteText(ZORVANT_SECCERT_ACTION_PROTOCOL_ID, longestWord, validateProtocol,
                                   "Invalid file transfer protocol", "protocol");
    if (transfer.protocol == "ftp" && !transfer.password)
        request.refuse(MOX_MISSING_KEY, "Missing remote login password");
}

Transfer readTransfer(const ObjectRequest& request)
{
    Transfer transfer{requiredCertificate(request, entityId, typeId, Types::WithKafka)};
    transfer.verb = requiredAction(request, ZORVANT_SECCERT_ACTION_SECCERTMGMTOPERATION_ID);
    if (transfer.exports() && transfer.certificate.ofKafka())
        request.refuse(MOX_INVALID_PARAMETER, "Unsupported export action for Kafka");
    transfer.name = checkedCertificateName(request, nameId, invalidCertificateName);
    if (transfer.name.empty() && transfer.imports())
        request.refuse(MOX_MISSING_KEY, "Missing certificate name");
    readRemoteSide(request, transfer);
    transfer.tag = checkedTag(request, tagId);
    transfer.caName =
        checkedCertificateName(request, ZORVANT_SECCERT_ACTION_CACERTIFICATE_ID, "Invalid ca certificate name");
    return transfer;
}

void checkCombination(const ObjectRequest& request, const Transfer& transfer)
{
    checkExtension(request, transfer.certificate, transfer.name, transfer.tag);
    if (!transfer.caName.empty() && !transfer.certificate.ofExtension())
        request.refuse(MOX_NOT_SUPPORTED, "ca-certificate-tag is for extension use only");
    if (!transfer.caName.empty() && transfer.exports())
        request.refuse(MOX_NOT_SUPPORTED, "CA file name cannot be specified for this operation");
    if (!transfer.imports() && !transfer.exports())
        request.refuse(MOX_INVALID_PARAMETER, "Invalid action parameter");
    if (transfer.imports())
        checkImportable(request, transfer.certificate);
}

// The certificate tool reads the text from a file in /tmp with the certificate's name.
ToolRun importForKafka(const ObjectRequest& request, const Transfer& transfer)
{
    const auto text = givenText(request, ZORVANT_SECCERT_ACTION_CERTIFICATEHEXDUMP_ID);
    if (!text)
        request.refuse(MOX_MISSING_KEY, "Missing Kafka cert hex dump");
    if (!transfer.name.ends_with(".pem"))
        return {W_EXITCODE(NO_PEM_SUFFIX, 0), {}}; // the tool's own refusal; keeps other files of /tmp safe
    const auto name = storedName(transfer.certificate, transfer.name);
    const ScratchFile file("/tmp/" + name, text->size() <= longestKafkaText ? *text : "");
    if (!file.written)
        request.refuse(-1, pemNotWritten);
    return ToolCommand(transfer.verb, transfer.certificate).add("-certname", name).run();
}

ToolRun runTransfer(const Transfer& transfer)
{
    ToolCommand command(transfer.verb, transfer.certificate);
    command.add("-protocol", transfer.protocol).add("-ipaddr", transfer.host).add("-remotedir", transfer.folder);
    command.add("-cacert", transfer.caName).add("-certname", transfer.name).add("-keypair_tag", transfer.tag);
    command.add("-login", transfer.user);
    if (transfer.password) // the tool accepts it only as an argument
        command.add("-password", ConvertedPassword(transfer.password).text);
    return command.run();
}

} // namespace

MOX_Result mox_DeleteSecCertMgmtInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    const auto known = {entityId.index, typeId.index, tagId.index, nameId.index};
    for (const auto& property : instance->properties) {
        if (std::ranges::count(known, property->id->index) == 0) {
            request.reportOperation(libraryError(MOX_INVALID_PARAMETER, extraParameters));
            return failure(MOX_SUCCESS, "Invalid input parameters");
        }
    }
    const auto certificate = requiredCertificate(request, entityId, typeId, Types::WithKafkaAndAll);
    const auto tag = checkedTag(request, tagId);
    const auto name = givenText(request, nameId).value_or("");
    if (certificate.entity == "csr" && certificate.type == "all")
        request.refuse(MOX_INVALID_PARAMETER, "Invalid combination");
    if (!certificate.canExist())
        request.refuse(MOX_NOT_SUPPORTED, unsupportedCombination);
    checkExtension(request, certificate, name, tag);
    if (!name.empty() && !certificate.ofExtension() && !certificate.ofKafka())
        request.refuse(MOX_NOT_SUPPORTED, "certificate-name is for extension use only");
    if (!name.empty() && (name.size() > longestCertificateName || !isPlainFileName(name)))
        request.refuse(MOX_INVALID_PARAMETER, invalidCertificateName);

    const CallerEnvironment caller(*session);
    const auto removeNamed = [&](const std::string& known) {
        return ToolCommand("delete", certificate).add(known).add("-f").add("-keypair_tag", tag).run();
    };
    const auto stored = storedName(certificate, name);
    auto run = removeNamed(stored);
    if (stored != name && run.status == W_EXITCODE(NO_CERTIFICATE, 0)) // imported on the command line
        run = removeNamed(name);
    if (run.failed())
        request.reportOperation(certificate.ofExtension() ? extensionError(run, "delete")
                                                          : deletionError(run, certificate));
    if (certificate.isServedByHttps())
        restartHttps();
    return success();
}

MOX_Result mox_SetSecCertMgmtInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto transfer = readTransfer(request);
    checkCombination(request, transfer);

    const auto& certificate = transfer.certificate;
    const CallerEnvironment caller(*session);
    const auto run = certificate.ofKafka() ? importForKafka(request, transfer) : runTransfer(transfer);
    writeFixedFile(run.failed() ? "/var/log/error_seccertmgmt.log" : "/var/log/system_seccertmgmt.log", run.output);
    if (run.failed() && certificate.ofExtension())
        request.reportOperation(extensionError(run, transfer.verb));
    else if (run.failed())
        request.reportOperation(libraryError(-1, certImportStatusText(run, transfer.verb, certificate, transfer.host)));
    if (transfer.imports() && certificate.isServedByHttps())
        afterHttpsImport(run.failed());
    return success();
}

} // namespace mox
