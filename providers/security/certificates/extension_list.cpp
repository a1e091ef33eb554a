// The certificates of the extension service: one object for each file of its folder.
#include "providers/security/certificates/classes.h"

#include <sys/wait.h>

#include "core/kit/enumeration.h"
#include "platform/application_error.h"
#include "platform/system/caller.h"
#include "platform/system/files.h"
#include "platform/system/fixed_files.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "providers/security/certificates/certificate_tool.h"

namespace mox {
namespace {

constexpr char folder[] = "/etc/tarix/certs/extn";
constexpr size_t longestText = 42'983;

struct FileKind {
    std::string_view suffix;
    std::string_view entity;
    bool isLocal = false; // with a key of this switch, whose tag is the third field of the name
};

constexpr FileKind fileKinds[] = {
    {".swcert.local.pem", "cert", true}, {".nohash.swcert.remote.pem", "cert"}, {".cacert.pem", "ca"}, {".csr", "csr"}};

struct ExtnCertData {
    const FileKind* kind;
    std::string name, keypair;
    std::string summary, verbose, pem;
};

// Reads entity, name and key pair from the name of a file. Returns nothing if it is no certificate's.
std::optional<ExtnCertData> describedBy(const std::string& file)
{
    const auto kind = std::ranges::find_if(fileKinds, [&](const auto& each) { return file.ends_with(each.suffix); });
    if (kind == std::end(fileKinds) || file.starts_with('.') || !isPlainFileName(file))
        return std::nullopt;
    const auto fields = splitList(file, ".", EmptyItems::Keep);
    return ExtnCertData{kind, fields[0] + '.' + fields[1], kind->isLocal ? fields[2] : ""};
}

size_t certificatesIn(const std::string& file)
{
    const auto lines = splitList(readFile(folder + ('/' + file)).value_or(""), "\n");
    return std::ranges::count_if(lines,
                                 [](const auto& line) { return line.starts_with("-----BEGIN CERTIFICATE-----"); });
}

// Splits the tool's output into summary, verbose and PEM text. For a chain, verbose and PEM text alternate. The marks
// that divide it begin a line; elsewhere they are part of somebody's name.
void sortLines(const std::string& output, size_t chainLength, ExtnCertData& data)
{
    std::string* text = &data.summary;
    size_t finished = 0;
    for (const auto& line : splitList(output, "\n")) {
        if (line.starts_with("Displaying contents of"))
            continue;
        if (line.starts_with("Certificate Request:") || line.starts_with("Certificate:"))
            text = &data.verbose;
        else if (line.starts_with("-----BEGIN CERTIFICATE"))
            text = &data.pem;
        *text += line + '\n';
        if (text == &data.pem && line.starts_with("-----END CERTIFICATE") && ++finished >= chainLength)
            return;
    }
}

// Runs the tool for the short and for the verbose text. Returns the run that failed, or both outputs together.
ToolRun show(const ExtnCertData& data)
{
    std::string output;
    for (const char* detail : {"", "-verbose"}) {
        ToolCommand command({"show"});
        command.add(detail).add('-' + std::string(data.kind->entity)).add("extn").add(data.name);
        const auto run = command.add("-keypair_tag", data.keypair).read();
        if (run.failed())
            return run;
        output += run.output + '\n';
    }
    return {0, output};
}

mox_obj_err_t listingError(const ToolRun& run)
{
    if (run.status == -1)
        return securityError(-1, "popen failure for certificate details query");
    if (!WIFEXITED(run.status))
        return securityError(run.status, "Certificate details query failed due to unexpected close");
    return securityError(static_cast<int8_t>(run.exitCode()), certExitCodeText(run.exitCode()));
}

using CertificateGet = GetFrom<ExtnCertData>;

template <std::string ExtnCertData::*field, size_t longest>
void getText(CertificateGet& get)
{
    get.value(cutText(get.from.*field, longest));
}

void getKeypair(CertificateGet& get)
{
    if (get.from.kind->isLocal)
        get.value(cutText(get.from.keypair, longestTag));
    else
        get.unsupported();
}

void getIsLocal(CertificateGet& get)
{
    if (get.from.kind->entity == "cert")
        get.valueAs(mox_ptype_boolean_v2, get.from.kind->isLocal);
    else
        get.unsupported();
}

constexpr FillRule<ExtnCertData> rules[] = {
    {SECCERT_SHOW_EXTENSION_CERTIFICATEENTITY, [](auto& get) { get.value(get.from.kind->entity); }},
    {SECCERT_SHOW_EXTENSION_KEYPAIRTAG, getKeypair},
    {SECCERT_SHOW_EXTENSION_CERTIFICATENAME, getText<&ExtnCertData::name, longestCertificateName>},
    {SECCERT_SHOW_EXTENSION_LOCALCERTIFICATE, getIsLocal},
    {SECCERT_SHOW_EXTENSION_CERTIFICATE, getText<&ExtnCertData::summary, longestText>},
    {SECCERT_SHOW_EXTENSION_CERTIFICATEHEXDUMP, getText<&ExtnCertData::pem, longestText>},
    {SECCERT_SHOW_EXTENSION_CERTIFICATEVERBOSE, getText<&ExtnCertData::verbose, longestText>},
};

} // namespace

MOX_Result mox_EnumerateSecCertMgmtExtension(MOX_Session* session, const MOX_ClassId*, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_SECCERT_SHOW_EXTENSION_ID, targetWwn, out);
    const auto files = filesIn(folder);
    if (!files)
        return list.error(securityError(-1, "opendir failure during certificate populate"), MOX_OP_ENUMERATE_INSTANCES);
    const CallerEnvironment caller(*session);
    for (const auto& file : *files) {
        auto data = describedBy(file);
        if (!data)
            continue;
        const auto run = show(*data);
        if (run.failed())
            return list.error(listingError(run), MOX_OP_ENUMERATE_INSTANCES);
        sortLines(run.output, certificatesIn(file), *data);
        list.add(*data, rules);
    }
    return list.finish(IfNone::AddEmptyList);
}

} // namespace mox
