#include "providers/security/certificates/certificate_tool.h"

#include <openssl/x509.h>
#include <unistd.h>

#include <mox/crypto.h>

#include "platform/log.h"
#include "platform/system/fixed_files.h"
#include "platform/system/paths.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"

const char certEntities[4][16] = {"ca-client", "ca-server", "csr", "cert"};
const char certTypes[7][16] = {"commoncert", "https", "radius", "ldap", "syslog", "fcap", "kafka"};

namespace mox {
namespace {

constexpr Word<> extensionTexts[] = {
    {"Operation failed.", 10},
    {"This is not supported in non-extension platforms.", 11},
    {"Only ECDSA supported for Extension certificates.", 12},
    {"Unsupported/invalid key size.", 13},
    {"Unsupported/invalid hashtype.", 14},
    {"Invalid certificate entity.", 15},
    {"Operation requires a keypair name to be specified.", 16},
    {"Operation requires a certificate name to be specified.", 17},
    {"Operation requires certificate name or keypair name to be specified.", 18},
    {"Operation requires CSR name or keypair name to be specified.", 19},
    {"Keypair cannot be specified for this operation.", 20},
    {"Certificate name cannot be specified for this operation.", 21},
    {"Both cerificate name and keypair cannot be specified for this operation.", 22},
    {"Both CSR name and keypair cannot be specified for this operation.", 23},
    {"Certificate name or keypair cannot be specified for this operation.", 24},
    {"keypair_tag must not have unsupported characters, supported characters are [a-zA-Z0-9~@%_+:-].", 25},
    {"keypair_tag should not exceed 31 characters.", 26},
    {"Invalid name: Certificate file name must have .cer or .crt or .pem or .psk suffix.", 27},
    {"Certificate name must not have multiple dots.", 28},
    {"Certificate name cannot be provided with path.", 29},
    {"Certificate in bad format.", 30},
    {"CSR file name must have .csr suffix.", 31},
    {"CSR file name must not have multiple dots.", 32},
    {"CSR file name must not have unsupported characters, supported characters are [a-zA-Z0-9~@%_+:-].", 33},
    {"CSR file name cannot be provided with path.", 34},
    {"Unknown CSR format.", 35},
    {"Specified CSR does not exist.", 36},
    {"Specified Extension switch certificate does not exist.", 37},
    {"Specified CA certificate does not exist.", 38},
    {"Maximum limit of extn keypair : 128", 39},
    {"Keypair already exists, please delete and retry.", 40},
    {"Key generation failed.", 41},
    {"Unable to generate CSR, deleting key.", 42},
    {"Unable to create file that specifies certificate extensions to use, deleting key and CSR.", 43},
    {"Self signed certificate generation failed because hash calculation failed. Deleting key, CSR and certificate.",
     44},
    {"Unable to generate certificate, Deleting key and CSR.", 45},
    {"Private key file corresponding to keypair_tag does not exist on the switch. Please generate private key.", 46},
    {"CSR corresponding to keypair_tag does not exist on the switch. Please generate CSR. Aborting operation...", 47},
    {"CA file name cannot be specified for this operation.", 48},
    {"CA certificate not found, please import the CA certificate.", 49},
    {"Certificate import failed. Please check the certificate location and user credentials.", 50},
    {"Invalid switch certificate, verification with private key failed.", 51},
    {"Verification of switch certificate failed.", 52},
    {"Verification of CA certificate failed.", 53},
    {"Verification of switch certificate with CA failed, switch certificate issue.", 54},
    {"Verification of switch certificate with CA failed, CA certificate issue.", 55},
    {"Import failed, hash calculation failure.", 56},
    {"Export failed, scp/ftp error.", 57},
    {"Keypair is in use by extension ipsec_policy.", 58},
    {"Switch certificate is in use by extension ipsec_policy.", 59},
    {"Certificate import failed, file is empty.", 60},
    {"Certificate import failed, signature algorithm has md5", 61},
    {"Certificate file size exceeds limit, max allowed size is 1 MB", 62},
    {"Invalid CA certificate.", 63},
};

constexpr Word<> transferTexts[] = {
    {"key does not exist on the switch. Please generate key and csr", 111},
    {"Bad certificate format.", 112},
    {"Invalid certificate.", 113},
    {"Maximum limit of certificate reached.", 114},
    {"Duplicate certificates present.", 115},
    {"Import CA certificate or check the validity before importing.", 116},
    {"Failed to convert certificate to .pem", 117},
    {"Check the certificate location and user  credentials.", 118},
    {"Use -client option for Commoncert", 119},
    {"Certificate import failed, file is empty.", 121},
    {"Certificate import failed, signature algorithm has md5.", 122},
    {"Invalid switch certificate, verification with private key failed.", 123},
    {"Certificate file size exceeds limit, max allowed size is 1 MB", 124},
    {"Invalid CA certificate", 125},
    {"Certificate import failed. Please check the certificate location and user credentials.", 126},
    {"Invalid name: LDAP Certificate file name must have .pem or .crt or .cer suffix.", 127},
    {"Invalid name: Certificate file name must have .pem or .crt or .cer suffix.", 128},
    {"CSR generate failed", 130},
    {"Invalid name: Certificate file name must have .pem", 131},
    {"Self signed certificate cannot be imported", 132},
    {"Certificate file not imported", 133},
    {"Error: Invalid CA certificate. Import failed", 134},
    {"Please delete the existing certificate in order to import new certficate.", 135},
    {"Common Cert related operations are not allowed in FIPS Mode", 136},
    {"Import exceeds maximum limit of 15 supported CA certificates.\nPlease delete the existing certificate or reduce "
     "the number of certificates being imported and try again",
     137},
    {"Unsupported/invalid ecdsa key size for https", 138},
    {"Error: Invalid Common name(Invalid/Wildcards present in ip address identifier). Import failed", 139},
};

} // namespace

bool Certificate::canExist() const
{
    return !(entity == "ca-client" && type == "https") && !(entity == "ca-server" && type == "fcap") &&
           !(ofKafka() && entity != "ca-server");
}

std::string Certificate::entityOption() const
{
    return entity.starts_with("ca-") ? "ca " + entity.substr(2) : entity;
}

std::optional<std::string> givenText(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const auto* property = find(request.instance, descriptor);
    return property ? std::optional<std::string>(textOf(*property)) : std::nullopt;
}

std::string checkedText(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, size_t longest,
                        int (*validate)(const char*), const char* invalid)
{
    const auto text = givenText(request, descriptor);
    if (text && (text->size() > longest || !isPlainArgument(*text) || validate(text->c_str()) != 0))
        request.refuse(MOX_INVALID_PARAMETER, invalid);
    return text.value_or("");
}

std::string checkedCertificateName(const ObjectRequest& request, const MOX_PropertyDesc& descriptor,
                                   const char* invalid)
{
    const auto validate = [](const char* name) {
        return secValidateFilename(name) == 0 && isPlainFileName(name) ? 0 : -1;
    };
    if (givenText(request, descriptor).value_or("").empty())
        return "";
    return checkedText(request, descriptor, longestCertificateName, validate, invalid);
}

std::string checkedEntity(const ObjectRequest& request, std::string_view entity)
{
    if (entity != "ca" && std::find(std::begin(certEntities), std::end(certEntities), entity) == std::end(certEntities))
        request.refuse(MOX_NOT_SUPPORTED, "invalid cert entity");
    return std::string(entity);
}

std::string checkedType(const ObjectRequest& request, std::string_view type, Types types)
{
    const bool isKnown =
        type == "extension" || std::find(std::begin(certTypes), std::end(certTypes), type) != std::end(certTypes);
    const bool isAll = types == Types::WithKafkaAndAll && type.starts_with("all") && type.size() <= longestWord;
    if ((!isKnown && !isAll) || (type == "kafka" && types == Types::Usual))
        request.refuse(MOX_NOT_SUPPORTED, "invalid cert type");
    return std::string(type);
}

static std::string required(const ObjectRequest& request, const MOX_PropertyDesc& descriptor, const char* missing)
{
    const auto text = givenText(request, descriptor);
    if (!text)
        request.refuse(MOX_MISSING_KEY, missing);
    return *text;
}

Certificate requiredCertificate(const ObjectRequest& request, const MOX_PropertyDesc& entity,
                                const MOX_PropertyDesc& type, Types types)
{
    Certificate certificate;
    certificate.entity = checkedEntity(request, required(request, entity, noEntity));
    certificate.type = checkedType(request, required(request, type, noType), types);
    return certificate;
}

std::string checkedTag(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const auto tag = givenText(request, descriptor);
    if (tag && tag->size() > longestTag) {
        MOX_LOG(Failure, "keypair Name exceeds maximum length %zu", longestTag);
        request.refuse(TAG_TOO_LONG, certExitCodeText(TAG_TOO_LONG));
    }
    if (tag && (hasControlCharacter(*tag) || secValidateExtensionKeypairName(tag->c_str()) != 0)) {
        MOX_LOG(Failure, "Invalid keypair name");
        request.refuse(BAD_TAG_CHARACTERS, certExitCodeText(BAD_TAG_CHARACTERS));
    }
    return tag.value_or("");
}

std::string requiredAction(const ObjectRequest& request, const MOX_PropertyDesc& descriptor)
{
    const auto action = required(request, descriptor, noAction);
    return action.size() <= longestWord ? action : "";
}

void checkImportable(const ObjectRequest& request, const Certificate& certificate)
{
    if (certificate.entity == "csr")
        request.refuse(MOX_METHOD_NOT_SUPPORTED, "CSR not supported");
    if (!certificate.canExist())
        request.refuse(MOX_NOT_SUPPORTED, unsupportedCombination);
}

ToolCommand::ToolCommand(std::string_view verb, const Certificate& certificate)
    : words{certificateTool, std::string(verb)}
{
    for (const auto& word : splitList('-' + certificate.entityOption(), " "))
        add(word);
    // The tool calls the extension service "extn". Zorvant_seccert_show passes its type on as it is, since another
    // class shows the certificates of that service.
    add(certificate.ofExtension() && verb != "show" ? "extn" : certificate.type);
}

ToolCommand::ToolCommand(std::vector<std::string> arguments) : words(std::move(arguments))
{
    words.insert(words.begin(), certificateTool);
}

ToolCommand::~ToolCommand()
{
    std::ranges::for_each(words, wipe);
}

ToolCommand& ToolCommand::add(std::string_view word)
{
    if (!word.empty())
        words.emplace_back(word);
    return *this;
}

ToolCommand& ToolCommand::add(const char* option, std::string_view value)
{
    return value.empty() ? *this : add(option).add(value);
}

ToolRun ToolCommand::runWith(const ChildOptions& options) const
{
    // The exit code 127 would not tell a missing tool from a failure, since the tool uses it, too.
    if (eaccess(path(certificateTool).c_str(), X_OK) != 0)
        return {-1, {}};
    auto result = runChild(words, options);
    return {result.status, std::move(result.output)};
}

ToolRun ToolCommand::run() const
{
    return runWith({.timeLimit = cryptoTimeLimit});
}

ToolRun ToolCommand::read() const
{
    return runWith({.keepErrors = false});
}

const char* certExitCodeText(int exitCode)
{
    return wordOfValue(extensionTexts, exitCode, "Internal Error.");
}

mox_obj_err_t extensionError(const ToolRun& run, const std::string& verb)
{
    MOX_LOG(Failure, "Failed to execute seccert %s cmd,rc = %d, exit status = %d", verb.c_str(), run.status,
            run.exitCode());
    // An error record with the code 0 would count as no error.
    const int code = run.status == -1 || run.exitCode() == 0 ? -1 : run.exitCode();
    return libraryError(code, certExitCodeText(code));
}

std::string certImportStatusText(const ToolRun& run, const std::string& verb, const Certificate& certificate,
                                 const std::string& host)
{
    const int code = run.exitCode();
    MOX_LOG(Failure, "exit code [%d (%d, %d)]", run.status, code, errno);
    const auto both = certificate.type + ' ' + certificate.entityOption();
    if (code >= FIRST_VERIFICATION_CODE && code <= LAST_VERIFICATION_CODE)
        return X509_verify_cert_error_string(code);
    if (code == NOT_SENT)
        return "Failed to " + verb + ' ' + both + " to remote host: " + host;
    if (code == NO_SUCH_FILE)
        return "Specified " + both + " certificate file does not exist.";
    const char* text = wordOfValue(transferTexts, code);
    return text ? text : format("Operation failed [%d(%d)].", run.status, code);
}

void afterHttpsImport(bool failed)
{
    if (failed)
        notifyHttpsOfFailure();
    else
        restartHttps();
}

} // namespace mox
