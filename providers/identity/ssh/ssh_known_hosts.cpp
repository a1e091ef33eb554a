// Zorvant_sshutil_knownhost: the keys by which the switch's SSH client recognises servers.
#include <cctype>

#include "core/kit/enumeration.h"
#include "core/kit/list_values.h"
#include "platform/text/text_stream.h"
#include "platform/text/words.h"
#include "providers/identity/ssh/classes.h"
#include "providers/identity/ssh/ssh_command.h"
#include "tarix/security.h"

using namespace mox;

namespace {

const auto& hostId = ZORVANT_SSHUTIL_KNOWNHOST_REMOTEHOSTNAME_ID;
constexpr char fingerprintMap[] = "fingerprint";

// ---- The command

bool isRefusal(std::string_view line)
{
    return contains(line, "Permission denied") || contains(line, "Named user doesn't have chassis permission");
}

void change(const ObjectRequest& request, const std::vector<std::string>& words, std::string_view confirmation)
{
    reportAnswer(request, askSshUtil(*request.session, words), {confirmation});
}

// ---- Hosts in requests

// The command would take a word that begins with a dash for an option.
void checkWord(const ObjectRequest& request, std::string_view host)
{
    constexpr size_t longestHost = 255;
    if (host.size() > longestHost || host.starts_with('-'))
        request.refuse(MOX_INVALID_PARAMETER, "Invalid hostname");
}

void checkAddress(const ObjectRequest& request, const std::string& address)
{
    constexpr int noLoginServer = -1;
    if (const auto fault = hostFault(address, noLoginServer))
        request.refuse(securityError(MOX_INVALID_PARAMETER, *fault));
}

bool isPort(std::string_view text)
{
    return !text.empty() && text.size() <= 5 &&
           std::all_of(text.begin(), text.end(), [](unsigned char c) { return isdigit(c); });
}

// The address in "192.0.2.30", "[192.0.2.30]" or "[192.0.2.30]:2222"; empty for other texts with a bracket.
std::string_view addressOf(std::string_view host)
{
    if (!host.starts_with('['))
        return contains(host, "[") ? "" : host;
    const size_t end = host.find(']');
    if (end == host.npos)
        return "";
    const auto rest = host.substr(end + 1);
    return rest.empty() || (rest[0] == ':' && isPort(rest.substr(1))) ? host.substr(1, end - 1) : "";
}

// Checks a host, or several separated by commas.
void checkHosts(const ObjectRequest& request, std::string_view hosts)
{
    checkWord(request, hosts);
    for (size_t start = 0, end; start <= hosts.size(); start = end + 1) {
        end = std::min(hosts.find(',', start), hosts.size());
        const auto host = hosts.substr(start, end - start);
        checkWord(request, host);
        checkAddress(request, std::string(addressOf(host)));
    }
}

std::string requiredHost(const ObjectRequest& request, const char* missing)
{
    const std::string host(request.requiredText(hostId, missing));
    if (host.empty())
        request.refuse(MOX_MISSING_KEY, missing);
    return host;
}

// ---- Reading

struct KnownHost {
    std::string name;
    std::string keyType;
    std::string key;
    std::vector<MapEntry> fingerprints;
};

// Reads a line that describes a known host. Returns false for any other line.
bool parse(const std::string& line, KnownHost& host)
{
    constexpr size_t fingerprintCount = 5;
    KnownHost found;
    TextStream words(line);
    words >> found.name >> found.keyType >> found.key;
    for (std::string word; found.fingerprints.size() < fingerprintCount && words >> word;)
        found.fingerprints.push_back({fingerprintMap, word});
    if (found.fingerprints.size() < fingerprintCount)
        return false;
    host = std::move(found);
    return true;
}

constexpr FillRule<KnownHost> rules[] = {
    {SSHUTIL_KNOWNHOST_REMOTEHOSTNAME, showField<&KnownHost::name>},
    {SSHUTIL_KNOWNHOST_KEYTYPE, showField<&KnownHost::keyType>},
    {SSHUTIL_KNOWNHOST_HOSTKEY, showField<&KnownHost::key>},
    {SSHUTIL_KNOWNHOST_FINGERPRINTLIST, [](auto& get) { get.maps(get.from.fingerprints); }},
};

// ---- Changes

// The fingerprint in a request; empty when it has none.
std::string fingerprintIn(const ObjectRequest& request, const MOX_Property& property)
{
    const auto entries = mapsOf(property);
    const auto isFingerprint = [](const MOX_ValueMapEntry& entry) { return idOfEntry(entry) == fingerprintMap; };
    if (entries.empty())
        return "";
    if (!isFingerprint(entries[0]) || (entries.size() > 1 && !isFingerprint(entries[1])))
        request.refuse(invalidValue(invalidParameters));
    if (entries.size() > 1)
        request.refuse(MOX_INVALID_PARAMETER, "More than one \"fingerprint\" in the input request");
    return std::string(textOfEntry(entries[0]));
}

} // namespace

MOX_Result mox::mox_EnumerateSshutilKnownhost(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                              MOX_InstanceList* out)
{
    constexpr size_t mostHosts = 128;
    const auto answer = askSshUtil(*session, {"showknownhost", "-all"});
    auto lines = answer.lines();
    lines.resize(std::min(lines.size(), mostHosts));
    const auto refusal = std::find_if(lines.begin(), lines.end(), isRefusal);
    if (refusal != lines.end())
        return failure(-1, *refusal);
    const auto isNone = [](std::string_view line) { return contains(line, "does not exist"); };
    if (answer.ranToItsEnd() && std::ranges::any_of(lines, isNone))
        return failure(MOX_SUCCESS, "Known Host(s) does not exist.");
    if (!answer.succeeded())
        return answer.ranToItsEnd() ? failure(-1, lastWords(answer)) : failure(commandFailed);

    ListBuilder list(session, id, out);
    for (const auto& line : lines)
        if (std::string name; TextStream(line) >> name)
            set(session, list.addBare(), hostId, name);
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox::mox_GetSecSshutilKnownhostInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    if (!isRestSession(session))
        return failure(MOX_INVALID_OPCODE);
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto hosts = requiredHost(request, "Missing key property: Remote hostname");
    checkHosts(request, hosts);
    const auto answer = askSshUtil(*session, {"showknownhost", hosts});
    KnownHost host;
    bool isFound = false;
    std::string otherLine;
    for (const auto& line : answer.lines()) {
        if (isRefusal(line) || contains(line, "does not exist") || contains(line, "Invalid hashtype"))
            return failure(-1, line);
        if (parse(line, host))
            isFound = true;
        else if (!line.empty())
            otherLine = line;
    }
    if (!answer.ranToItsEnd())
        return failure(commandFailed);
    if (!answer.succeeded())
        return failure(-1, otherLine.empty() ? internalFailure : otherLine);
    if (isFound)
        return fillFrom(session, *instance, host, rules);
    return otherLine.empty() ? success() : failure(-1, otherLine);
}

MOX_Result mox::mox_CreateSecSshUtilKnownhostInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    std::string fingerprint;
    for (const auto& property : instance->properties) {
        if (property->id->index == SSHUTIL_KNOWNHOST_FINGERPRINTLIST)
            fingerprint = fingerprintIn(request, *property);
        else if (property->id->index != SSHUTIL_KNOWNHOST_REMOTEHOSTNAME)
            request.refuse(invalidValue(extraParameters));
    }
    const auto host = requiredHost(request, "Missing key property: Remote host name");
    checkWord(request, host);
    checkAddress(request, host);
    if (fingerprint.empty())
        request.refuse(MOX_MISSING_KEY, "Missing property: Fingerprint");
    if (secValidateFingerprintFormat(fingerprint.c_str()) != 0)
        request.refuse(MOX_MISSING_KEY, "Invalid property: Fingerprint");
    change(request, {"addknownhost", host, "-fp", fingerprint}, "added successfully.");
    return success();
}

MOX_Result mox::mox_DeleteSecSshUtilKnownhostInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    refuseOtherProperties(request, {SSHUTIL_KNOWNHOST_REMOTEHOSTNAME});
    auto hosts = requiredHost(request, "Missing key property: Remote host name");
    if (hosts == "all")
        hosts = "-all";
    else
        checkHosts(request, hosts);
    change(request, {"delknownhost", hosts}, "deleted successfully.");
    return success();
}
