// Hands request documents to the library and prints the replies, all in one process. `moxreq --help` says more.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include <libxml/parser.h>

#include <mox/api.h>
#include <mox/records.h>

#include "moxd/inventory.h"
#include "platform/session.h"
#include "tarix/standin/control.h"
#include "tarix/switch.h"

namespace {

struct Options {
    long flags = -1; // -1: as each document needs it
    std::optional<long> fabricId;
    std::vector<std::string> files;
};

constexpr char usage[] = R"(usage: moxreq [OPTION]... FILE...
Hands request documents, XML or JSON, to the library and prints the replies. Results go to standard error.
"-" is standard input.

  --preset NAME  asks a new switch of this kind: %s
  --fabric ID    asks the logical switch with this fabric id, in place of the default one
  --flags N      the session's flags (MOX_SessionFlag) for all documents; by default 0x100 for REST, 0 for plain XML
  --help         shows this text

Async requests go to the daemon moxd, in the name of an administrator. MOX_ROOT has to be the folder that it named
when it started, and --preset the one that it was started with.

Exits with 0 when every result is 0, 1 when one is not, 2 when the arguments are wrong. The result of a plain XML
document says only whether it ran: its reply may still hold errors.
)";

[[noreturn]] void explainUsage(int status = 2)
{
    fprintf(status == 0 ? stdout : stderr, usage, tarix::presetNames().c_str());
    exit(status);
}

long numberFrom(const std::string& text)
{
    char* end = nullptr;
    const long number = strtol(text.c_str(), &end, 0);
    if (text.empty() || *end || number < 0)
        explainUsage();
    return number;
}

Options parse(int count, char** arguments)
{
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        const std::string value = i + 1 < count ? arguments[i + 1] : "";
        if (argument == "--flags") {
            options.flags = numberFrom(value);
            ++i;
        } else if (argument == "--preset") {
            if (!tarix::choosePreset(value))
                explainUsage();
            ++i;
        } else if (argument == "--fabric") {
            options.fabricId = numberFrom(value);
            ++i;
        } else if (argument == "--help") {
            explainUsage(0);
        } else if (argument.starts_with('-') && argument != "-") {
            explainUsage();
        } else {
            options.files.push_back(argument);
        }
    }
    if (options.files.empty())
        explainUsage();
    return options;
}

bool chooseFabric(long fabricId)
{
    for (const auto& [number, logicalSwitch] : tarix::model().switches) {
        if (logicalSwitch.fabricId != fabricId)
            continue;
        setMySwitch(number);
        return getMySwitch() == number;
    }
    return false;
}

bool readDocument(const std::string& file, std::string& document)
{
    std::ifstream stream;
    if (file != "-")
        stream.open(file);
    std::istream& input = file == "-" ? std::cin : stream;
    document.assign(std::istreambuf_iterator<char>(input), {});
    return !input.bad() && (file == "-" || stream.is_open());
}

void print(const char* reply)
{
    const size_t length = strlen(reply);
    printf("%s%s", reply, length > 0 && reply[length - 1] == '\n' ? "" : "\n");
}

// Prints the rows of a streamed enumeration or the answer of the statistics daemon, which are in a file of this thread.
bool printStreamedReply(const MOX_Session& session)
{
    int32_t length = 0;
    char* reply = get_file_response(mox::ResponseFile(mox::isRestSession(session)).name, &length);
    if (reply)
        print(reply);
    free(reply);
    return reply;
}

void freeTexts(const MOX_RequestAttributes& attributes)
{
    for (char* text : {attributes.responseUrl, attributes.className, attributes.opname})
        free(text);
}

bool isJsonDocument(const std::string& document)
{
    const size_t begin = document.find_first_not_of(" \t\r\n");
    return begin != std::string::npos && document[begin] == '{';
}

bool isAsync(MOX_Session& session, const std::string& document, bool isJson)
{
    MOX_RequestAttributes attributes{};
    if (isJson)
        mox_getRequestAttributes_js(&session, document.c_str(), &attributes);
    else
        mox_getRequestAttributes(&session, document.c_str(), &attributes);
    freeTexts(attributes);
    return attributes.type == MOX_REQUEST_ASYNC || attributes.asyncId != 0;
}

bool isRestXml(const std::string& document)
{
    constexpr int options = XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_NONET;
    xmlDoc* xml = xmlReadMemory(document.data(), static_cast<int>(document.size()), nullptr, nullptr, options);
    xmlNode* root = xmlDocGetRootElement(xml);
    xmlChar* format = root ? xmlGetProp(root, BAD_CAST "restFormat") : nullptr;
    const bool isRest = format && atoi(reinterpret_cast<const char*>(format)) != MOX_PLAIN_XML;
    xmlFree(format);
    xmlFreeDoc(xml);
    return isRest;
}

MOX_Result run(MOX_Session& session, long flags, const std::string& document, const uint8_t* switchWwn)
{
    const bool isJson = isJsonDocument(document);
    const uint32_t usualFlags = isJson || isRestXml(document) ? uint32_t{MOX_SESSION_REST} : 0;
    session.flags = flags >= 0 ? static_cast<uint32_t>(flags) : usualFlags;
    char* reply = nullptr;
    int32_t length = 0;
    int32_t opcode = MOX_OP_NONE;
    MOX_RequestAttributes attributes{};
    // A REST front end has to say which requests the daemon runs, and who sends them.
    MOX_AuthInfo admin{nullptr, nullptr, MOX_ADMIN_ROLE, MOX_ADMIN_ROLE, 0};
    const bool isForDaemon = mox::isRestSession(session) && isAsync(session, document, isJson);
    if (isForDaemon)
        attributes.type = MOX_REQUEST_ASYNC;
    const auto handler = isJson ? mox_jsonHandler : mox_xmlHandler;
    const MOX_Result result =
        handler(&session, document.c_str(), static_cast<int32_t>(document.size()), &reply, &length, switchWwn,
                isForDaemon ? &admin : nullptr, &opcode, isJson ? &attributes : nullptr);
    if (!printStreamedReply(session) && reply)
        print(reply);
    free(reply);
    freeTexts(attributes);
    return result;
}

} // namespace

int main(int count, char** arguments)
{
    const Options options = parse(count, arguments);
    // This process reads the inventory itself, so it needs no daemon.
    local_moxdGetAllEmObj = moxd::copyObjects;
    local_moxdGetEmChassisObject = moxd::copyChassis;
    if (options.fabricId && !chooseFabric(*options.fabricId)) {
        fprintf(stderr, "moxreq: no logical switch has the fabric id %ld\n", *options.fabricId);
        return 1;
    }
    MOX_Session session{};
    uint8_t switchWwn[8];
    MOX_Result result = MOX_Initialize("moxreq", &session, nullptr, switchWwn);
    if (result.code != MOX_SUCCESS) {
        fprintf(stderr, "moxreq: cannot initialise the library: %#x %s\n", result.code, result.text);
        return 1;
    }
    int status = 0;
    for (const auto& file : options.files) {
        std::string document;
        if (!readDocument(file, document)) {
            fprintf(stderr, "moxreq: cannot read %s\n", file.c_str());
            status = 1;
            continue;
        }
        result = run(session, options.flags, document, switchWwn);
        fflush(stdout);
        fprintf(stderr, "result: %#x %d %s\n", result.code, result.subcode, result.text);
        if (result.code != MOX_SUCCESS)
            status = 1;
    }
    MOX_Cleanup();
    return status;
}
