// The certificate tool, which keeps the switch's certificates: its words, how it is run, and what its exit codes mean.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/kit/provider.h"
#include "providers/security/crypto_commands.h"

namespace mox {

constexpr size_t longestWord = 15; // of an entity, a type or an action
constexpr size_t longestTag = 31;
constexpr size_t longestCertificateName = 63;
constexpr size_t longestCertificateText = 41'959;

constexpr char noEntity[] = "No certificate entity received";
constexpr char noType[] = "Certificate type missing";
constexpr char noAction[] = "Missing key property: action";
constexpr char tagOnlyForExtension[] = "keypair-tag is for extension use only";
constexpr char unsupportedCombination[] = "unsupported cert type/entity combination";
constexpr char invalidCertificateName[] = "Invalid certificate name";
constexpr char pemNotWritten[] = "Failed to convert certificate hex dump to .pem";

// The tool's exit codes that the code compares with.
enum CertificateExitCode : int32_t {
    FIRST_VERIFICATION_CODE = 2, // from here to the next one, the codes are libcrypto's
    LAST_VERIFICATION_CODE = 105,
    BAD_TAG_CHARACTERS = 25,
    TAG_TOO_LONG = 26,
    NO_CSR_SUFFIX = 31,
    NOT_SENT = 120,
    NO_SUCH_FILE = 129,
    NO_PEM_SUFFIX = 131,
    BAD_COMMON_NAME = 139,
};

// The certificate that a request is about.
struct Certificate {
    std::string entity; // "ca-client", "ca-server", "ca", "csr" or "cert"
    std::string type;   // the service that it belongs to

    bool ofExtension() const { return type == "extension"; }
    bool ofKafka() const { return type == "kafka"; }
    bool isServedByHttps() const { return entity == "cert" && type == "https"; }
    bool canExist() const;

    std::string entityOption() const; // "ca -client"
};

// ---- Reading requests. These functions refuse a request with invalid properties.

// The text of a property: empty if it has none, nothing if the request lacks the property.
std::optional<std::string> givenText(const ObjectRequest&, const MOX_PropertyDesc&);

// The text of a property, or an empty one if it is missing. Refuses a text that is too long, could be taken for an
// option, or fails the platform's check.
std::string checkedText(const ObjectRequest&, const MOX_PropertyDesc&, size_t longest, int (*validate)(const char*),
                        const char* invalid);

// The file name of a certificate, without a folder. An empty one counts as missing.
std::string checkedCertificateName(const ObjectRequest&, const MOX_PropertyDesc&, const char* invalid);

enum class Types { Usual, WithKafka, WithKafkaAndAll };
std::string checkedEntity(const ObjectRequest&, std::string_view);
std::string checkedType(const ObjectRequest&, std::string_view, Types);
Certificate requiredCertificate(const ObjectRequest&, const MOX_PropertyDesc& entity, const MOX_PropertyDesc& type,
                                Types);

std::string checkedTag(const ObjectRequest&, const MOX_PropertyDesc&);     // empty when the property is missing
std::string requiredAction(const ObjectRequest&, const MOX_PropertyDesc&); // empty when it is too long
void checkImportable(const ObjectRequest&, const Certificate&);

// ---- The tool

struct ToolRun {
    int status; // as waitpid gives it; -1: the tool could not be run
    std::string output;

    bool failed() const { return status != 0; }
    int exitCode() const { return status >> 8 & 0xff; } // also 0 when a signal ended the tool
};

// A command line, wiped when the scope ends since it may hold a password.
class ToolCommand {
public:
    ToolCommand(std::string_view verb, const Certificate&);
    explicit ToolCommand(std::vector<std::string> arguments);
    ~ToolCommand();
    ToolCommand(const ToolCommand&) = delete;
    ToolCommand& operator=(const ToolCommand&) = delete;

    // Add nothing for an empty word or value.
    ToolCommand& add(std::string_view word);
    ToolCommand& add(const char* option, std::string_view value);

    ToolRun run() const;  // returns the output with the error messages
    ToolRun read() const; // returns the output without them

private:
    ToolRun runWith(const ChildOptions&) const;

    std::vector<std::string> words;
};

// Errors for certificates of the extension service.
const char* certExitCodeText(int exitCode);
mox_obj_err_t extensionError(const ToolRun&, const std::string& verb);

// The text for a failed import or export of any other certificate.
std::string certImportStatusText(const ToolRun&, const std::string& verb, const Certificate&, const std::string& host);

// Restarts the web server with its new certificate, or tells it that the import has failed.
void afterHttpsImport(bool failed);

} // namespace mox
