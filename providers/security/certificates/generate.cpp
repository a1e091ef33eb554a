// A new key, with a self-signed certificate or a signing request.
#include "providers/security/certificates/classes.h"

#include "core/kit/list_values.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/values.h"
#include "providers/security/certificates/certificate_tool.h"

namespace mox {
namespace {

constexpr char inputFile[] = "/tmp/csr_gen_input_inf";
constexpr char invalidInput[] = "Invalid input(s)";
constexpr char invalidKeySize[] = "invalid keysize";
constexpr int mostYears = 50;

struct NameList {
    const char* id;
    size_t most;
    size_t longest;
    const char* tooMany;
    const char* tooLong;
};
constexpr NameList dnsNames{"dns-name", 16, 252, "DNS Names", "DNS Name"};
constexpr NameList addresses{"ip-address", 9, 44, "IP Addresses", "IP Address"};

using Names = std::optional<std::vector<std::string>>;

// What a request asks for. Texts that it leaves out are empty.
struct Generation : PropertySet {
    Generation(MOX_Session* session, MOX_Instance& instance) : PropertySet(session, instance, MOX_OP_CREATE) {}

    // Whether it is a certificate whose common name is the switch's, and which has no other names.
    bool isForFabric() const { return certificate.type == "fcap" || certificate.type == "commoncert"; }

    Certificate certificate;
    std::string algorithm, keySize, hash, years, tag;
    std::string country, state, locality, organization, commonName, email;
    Names dnsNames, addresses;
};

bool isAmong(std::string_view text, std::initializer_list<std::string_view> words)
{
    return std::ranges::count(words, text) > 0;
}

// ---- The properties, each by itself

std::string oneOf(const Generation& asked, std::initializer_list<std::string_view> words, const char* invalid)
{
    if (!isAmong(asked.text(), words))
        asked.refuse(MOX_NOT_SUPPORTED, invalid);
    return std::string(asked.text());
}

// Checks a text that the tool reads as one line of its input.
std::string oneLine(const Generation& asked, std::string_view text)
{
    if (hasControlCharacter(text))
        asked.refuse(MOX_INVALID_PARAMETER, invalidInput);
    return std::string(text);
}

void takeYears(Generation& asked)
{
    if (asked.integer() > mostYears)
        asked.refuse(MOX_NOT_SUPPORTED, "Years should not be more than 50");
    if (asked.integer() > 0)
        asked.years = std::to_string(asked.integer());
}

void takeTag(Generation& asked)
{
    if (asked.text().empty())
        asked.refuse(TAG_TOO_LONG, certExitCodeText(TAG_TOO_LONG));
    asked.tag = checkedTag(asked, asked.descriptor());
}

void takeCountry(Generation& asked)
{
    if (asked.text().size() != 2)
        asked.refuse(MOX_INVALID_PARAMETER, "Invalid length: Country code can be only two characters [A-Z]");
    asked.country = oneLine(asked, asked.text());
}

// Takes a text field. An empty one is ignored, but refused if the request has asked for a signing request before it.
template <std::string Generation::*field, size_t longest>
void takeField(Generation& asked)
{
    const auto text = asked.text();
    if (text.size() > longest || (text.empty() && asked.certificate.entity == "csr"))
        asked.refuse(MOX_INVALID_PARAMETER, invalidInput);
    asked.*field = oneLine(asked, text);
}

Names namesOf(const Generation& asked, const NameList& list)
{
    const auto entries = listedEntries(*asked.property);
    if (entries.size() > list.most)
        asked.refuse(MOX_INVALID_PARAMETER,
                     format("Maximum %s allowed in Subject Alternative Name field is %zu", list.tooMany, list.most));
    std::vector<std::string> names;
    for (const auto& entry : entries) {
        if (idOfEntry(entry) != list.id)
            asked.refuse(MOX_INVALID_PARAMETER, "Invalid input parameters");
        if (textOfEntry(entry).size() > list.longest)
            asked.refuse(MOX_INVALID_PARAMETER, format("%s maximum length exceeded", list.tooLong));
        names.push_back(oneLine(asked, textOfEntry(entry)));
    }
    return names;
}

void takeEntity(Generation& asked)
{
    asked.certificate.entity = checkedEntity(asked, asked.text());
}

void takeType(Generation& asked)
{
    asked.certificate.type = checkedType(asked, asked.text(), Types::Usual);
}

void takeAlgorithm(Generation& asked)
{
    asked.algorithm = oneOf(asked, {"rsa", "dsa", "ecdsa"}, "invalid algorithm type");
}

void takeKeySize(Generation& asked)
{
    asked.keySize = oneOf(asked, {"1024", "2048", "4096", "8192", "P384"}, invalidKeySize);
}

void takeHash(Generation& asked)
{
    asked.hash = oneOf(asked, {"sha1", "sha256", "sha384", "sha512"}, "invalid hash type");
}

void takeDnsNames(Generation& asked)
{
    asked.dnsNames = namesOf(asked, dnsNames);
}

void takeAddresses(Generation& asked)
{
    asked.addresses = namesOf(asked, addresses);
}

constexpr PropertyRule<PropertyGet, Generation> rules[] = {
    {SECCERT_GEN_CERTIFICATEENTITY, nullptr, takeEntity},
    {SECCERT_GEN_CERTIFICATETYPE, nullptr, takeType},
    {SECCERT_GEN_ALGORITHMTYPE, nullptr, takeAlgorithm},
    {SECCERT_GEN_KEYSIZE, nullptr, takeKeySize},
    {SECCERT_GEN_HASHTYPE, nullptr, takeHash},
    {SECCERT_GEN_YEARS, nullptr, takeYears},
    {SECCERT_GEN_KEYPAIRTAG, nullptr, takeTag},
    {SECCERT_GEN_COUNTRYNAME, nullptr, takeCountry},
    {SECCERT_GEN_STATENAME, nullptr, takeField<&Generation::state, 128>},
    {SECCERT_GEN_LOCALITYNAME, nullptr, takeField<&Generation::locality, 128>},
    {SECCERT_GEN_ORGANIZATIONNAME, nullptr, takeField<&Generation::organization, 64>},
    {SECCERT_GEN_DOMAINNAME, nullptr, takeField<&Generation::commonName, 64>},
    {SECCERT_GEN_EMAILADDRESS, nullptr, takeField<&Generation::email, 64>},
    {SECCERT_GEN_SUBJECTALTERNATIVENAMEDNSNAMES, nullptr, takeDnsNames},
    {SECCERT_GEN_SUBJECTALTERNATIVENAMEIPADDRESSES, nullptr, takeAddresses},
};

// ---- What goes together

void checkKeyAndEntity(const Generation& asked)
{
    const auto& [entity, type] = asked.certificate;
    if (entity.empty() || type.empty())
        asked.refuse(MOX_MISSING_KEY, entity.empty() ? noEntity : noType);
    const bool isHttpsOrExtension = isAmong(type, {"https", "extension"});
    if (asked.algorithm == "ecdsa" && !isHttpsOrExtension)
        asked.refuse(MOX_INVALID_OPCODE, "ecdsa not supported for the given certificate type");
    if (asked.algorithm == "dsa" && isAmong(asked.hash, {"sha384", "sha512"}))
        refuseSaying(asked, MOX_INVALID_PARAMETER, "Unsupported hashtype by DSA");
    if ((asked.algorithm == "ecdsa") != (asked.keySize == "P384"))
        asked.refuse(MOX_NOT_SUPPORTED, invalidKeySize);
    if (entity == "cert" && !isHttpsOrExtension)
        asked.refuse(MOX_NOT_SUPPORTED, "self-signed certificates are for https use only");
    if (entity.starts_with("ca"))
        asked.refuse(MOX_NOT_SUPPORTED, "invalid cert entity for generation");
    if (!asked.tag.empty() && !asked.certificate.ofExtension())
        asked.refuse(MOX_NOT_SUPPORTED, tagOnlyForExtension);
}

void checkSubject(const Generation& asked)
{
    if (asked.country.empty() || asked.state.empty() || asked.locality.empty() || asked.organization.empty() ||
        (asked.commonName.empty() && !asked.isForFabric()))
        refuseSaying(asked, MOX_INVALID_PARAMETER, "Missing CSR parameter(s)");
    if (!asked.isForFabric())
        return;
    if (asked.algorithm == "dsa")
        refuseSaying(asked, MOX_INVALID_OPCODE, "DSA not supported for the given certificate type");
    if (!isAmong(asked.keySize, {"", "1024", "2048"}))
        refuseSaying(asked, MOX_INVALID_PARAMETER, "Unsupported keysize for FCAP");
    if (!isAmong(asked.hash, {"", "sha1", "sha256"}))
        refuseSaying(asked, MOX_INVALID_PARAMETER, "Unsupported hashtype for FCAP");
}

void checkNoSubject(const Generation& asked)
{
    const auto fields =
        asked.country + asked.state + asked.locality + asked.organization + asked.commonName + asked.email;
    if (!fields.empty() || asked.dnsNames || asked.addresses)
        refuseSaying(asked, MOX_INVALID_PARAMETER, extraParameters);
}

// ---- The tool

// Writes as many lines as the list can have names; the unused ones are empty.
std::string linesOf(const Names& names, const NameList& list)
{
    std::string lines;
    for (size_t place = 0; place < list.most; ++place)
        lines += (names && place < names->size() ? (*names)[place] : "") + '\n';
    return lines;
}

std::string toolInput(const Generation& asked)
{
    std::string lines;
    for (const auto& field : {asked.country, asked.state, asked.locality, asked.organization,
                              asked.isForFabric() ? "" : asked.commonName, asked.email})
        lines += field + '\n';
    return asked.isForFabric() ? lines
                               : lines + linesOf(asked.dnsNames, dnsNames) + linesOf(asked.addresses, addresses);
}

ToolRun generate(const Generation& asked)
{
    std::optional<ScratchFile> input;
    if (asked.certificate.isServedByHttps())
        removeFile(inputFile); // a file left by somebody else must not become the tool's input
    else if (!input.emplace(inputFile, toolInput(asked)).written)
        refuseSaying(asked, MOX_NO_RESOURCES, "File open failed");
    ToolCommand command("generate", asked.certificate);
    command.add("-type", asked.algorithm).add("-keysize", asked.keySize).add("-hash", asked.hash);
    return command.add("-keypair_tag", asked.tag).add("-years", asked.years).add("-f").run();
}

} // namespace

MOX_Result mox_CreateSecCertMgmtInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    Generation asked(session, *instance);
    check(setProperties(asked, rules));
    checkKeyAndEntity(asked);
    if (asked.certificate.isServedByHttps())
        checkNoSubject(asked);
    else
        checkSubject(asked);
    if (isAmong(asked.keySize, {"4096", "8192"}))
        asked.refuse(MOX_FAILED, "Key generation of keysize 4096 and 8192 is time intensive and not allowed from web "
                                 "application, please use the CLI instead");

    const CallerEnvironment caller(*session);
    if (const auto run = generate(asked); run.failed())
        asked.reportOperation(asked.certificate.ofExtension() ? extensionError(run, "gen")
                                                              : libraryError(-1, "Operation failed "));
    if (asked.certificate.isServedByHttps())
        restartHttps();
    return success();
}

} // namespace mox
