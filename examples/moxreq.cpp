// Hands request documents to the library, all in one process, and prints the replies.
//
//   moxreq [--flags N] [--preset NAME] [--fabric ID] FILE...
//
// "-" is standard input. A document that begins with "{" is a JSON request of a REST front end, any
// other an XML request; --flags sets the session flags of all. Results go to standard error. With
// --preset they ask a new switch of that kind, else the one that the environment names, or a new one.
// A JSON request that holds `"type": "async"` goes to the daemon, in the name of an administrator.
// --fabric chooses the logical switch with that fabric id in place of the default one.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include <mox/api.h>
#include <mox/records.h>

#include "moxd/inventory.h"
#include "tarix/standin/control.h"
#include "tarix/switch.h"

namespace {

constexpr int32_t adminRole = 2;

struct Options {
    long flags = -1; // as the document asks for
    std::optional<tarix::Preset> preset;
    std::optional<int> fabricId;
    std::vector<std::string> files;
};

[[noreturn]] void explainUsage()
{
    fprintf(stderr, "usage: moxreq [--flags N] [--preset %s] [--fabric ID] FILE...\n", tarix::presetNames().c_str());
    exit(2);
}

Options parse(int count, char** arguments)
{
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        const std::string value = i + 1 < count ? arguments[i + 1] : "";
        if (argument == "--flags") {
            char* end = nullptr;
            options.flags = strtol(value.c_str(), &end, 0);
            if (value.empty() || *end || options.flags < 0)
                explainUsage();
            ++i;
        } else if (argument == "--preset") {
            options.preset = tarix::findPreset(value);
            if (!options.preset)
                explainUsage();
            ++i;
        } else if (argument == "--fabric") {
            options.fabricId = atoi(value.c_str());
            ++i;
        } else if (argument.starts_with("--")) {
            explainUsage();
        } else {
            options.files.push_back(argument);
        }
    }
    if (options.files.empty())
        explainUsage();
    return options;
}

bool chooseFabric(int fabricId)
{
    for (const auto& [number, logicalSwitch] : tarix::model().switches) {
        if (logicalSwitch.fabricId == fabricId) {
            setMySwitch(number);
            return true;
        }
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

// The rows of a streamed enumeration, and the statistics daemon's answers, are in a file of the thread that asked.
bool printStreamedReply(const MOX_Session& session)
{
    const std::string file =
        (session.flags == 0 ? "/tmp/xmlresponse_" : "/tmp/restresponse_") + std::to_string(pthread_self());
    int32_t length = 0;
    char* reply = get_file_response(file.c_str(), &length);
    if (reply)
        print(reply);
    free(reply);
    return reply;
}

MOX_Result run(MOX_Session& session, long flags, const std::string& document, const uint8_t* switchWwn)
{
    const bool isJson = document.starts_with('{');
    const uint32_t usualFlags = isJson ? uint32_t{MOX_SESSION_REST} : 0;
    session.flags = flags >= 0 ? static_cast<uint32_t>(flags) : usualFlags;
    char* reply = nullptr;
    int32_t length = 0;
    int32_t opcode = MOX_OP_NONE;
    MOX_RequestAttributes attributes{};
    // A REST front end says which requests go to the daemon, and for whom.
    MOX_AuthInfo admin{nullptr, nullptr, adminRole, adminRole, 0};
    const bool isAsync = isJson && document.find(R"("type": "async")") != std::string::npos;
    if (isAsync)
        attributes.type = MOX_REQUEST_ASYNC;
    const auto handler = isJson ? mox_jsonHandler : mox_xmlHandler;
    const MOX_Result result =
        handler(&session, document.c_str(), static_cast<int32_t>(document.size()), &reply, &length, switchWwn,
                isAsync ? &admin : nullptr, &opcode, isJson ? &attributes : nullptr);
    if (!printStreamedReply(session) && reply)
        print(reply);
    for (char* text : {reply, attributes.responseUrl, attributes.className, attributes.opname})
        free(text);
    return result;
}

} // namespace

int main(int count, char** arguments)
{
    const Options options = parse(count, arguments);
    if (options.preset)
        tarix::reset(*options.preset);
    // The inventory needs no daemon here.
    local_moxdGetAllEmObj = moxd::copyObjects;
    local_moxdGetEmChassisObject = moxd::copyChassis;
    if (options.fabricId && !chooseFabric(*options.fabricId)) {
        fprintf(stderr, "moxreq: no logical switch has the fabric id %d\n", *options.fabricId);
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
