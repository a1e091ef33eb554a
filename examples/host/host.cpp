// A host program. It lists the ports, renames one, and has the daemon run a command.
//
//   g++ -std=c++20 host.cpp $(pkg-config --cflags --libs libmox) -o host
//   MOX_ROOT=FOLDER ./host      FOLDER is the one that moxd prints when it starts; on a switch there is none
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include <mox/mox.h>

namespace {

void check(const MOX_Result& result)
{
    if (result.code != MOX_SUCCESS)
        throw std::runtime_error(result.text);
}

// Prepares the session for request documents of a user who has this role everywhere. On a switch, the switch OS tells
// the roles of users when they log in.
void actFor(MOX_Session& session, int32_t role)
{
    session.flags = MOX_SESSION_JSON; // the library checks the rights; with MOX_SESSION_REST it would leave that to us
    std::fill(std::begin(session.roleTable), std::end(session.roleTable), MOX_NO_ROLE);
    std::fill_n(session.roleTable, 129, role); // fabrics 1 to 128; 0 counts without virtual fabrics
    session.roleTable[MOX_CHASSIS_ENTRY] = role;
}

// Direct calls: objects in, objects out. They check no rights.
void listPorts(MOX_Session& session, const uint8_t* wwn)
{
    MOX_InstanceList ports = nullptr;
    check(MOX_EnumerateInstances(&session, &ZORVANT_SWITCHFCPORT_ID, wwn, &ports));
    int32_t count = 0;
    for (; ports && ports[count]; ++count) {
        MOX_Property* name = nullptr;
        MOX_Property* state = nullptr;
        check(MOX_GetProperty(&session, ports[count], &ZORVANT_SWITCHFCPORT_SLOTPORT_ID, &name));
        check(MOX_GetProperty(&session, ports[count], &ZORVANT_SWITCHFCPORT_OPERATIONALSTATUSSTR_ID, &state));
        printf("%s %s\n", name->value.string, state->value.string);
    }
    MOX_FreeInstances(&session, ports, count);
}

// Request documents: JSON in, JSON out.
std::string documentFor(const std::string& attributes, const std::string& className, const std::string& content)
{
    return R"({"request": {"restFormat": 2, "restOperation": 16, )" + attributes + R"(, "classname": ")" + className +
           R"(", "class": {")" + className + R"(": {)" + content + "}}}}";
}

std::string ask(MOX_Session& session, const uint8_t* wwn, const std::string& document,
                MOX_RequestType type = MOX_REQUEST_SYNC)
{
    const int32_t role = session.roleTable[MOX_CHASSIS_ENTRY]; // the same in this fabric
    MOX_AuthInfo sender{nullptr, nullptr, role, role, 0};
    MOX_RequestAttributes attributes{};
    attributes.type = type; // tells the library whether the daemon is to run the request
    char* text = nullptr;
    int32_t length = 0;
    const auto result = mox_jsonHandler(&session, document.c_str(), static_cast<int32_t>(document.size()), &text,
                                        &length, wwn, &sender, nullptr, &attributes);
    const std::string reply = text ? text : "";
    for (char* owned : {text, attributes.responseUrl, attributes.className, attributes.opname})
        free(owned);
    check(result);
    return reply;
}

// The reply to an async request comes at once and holds an id. Further requests with this id ask for the result.
std::string runCommand(MOX_Session& session, const uint8_t* wwn, const std::string& command)
{
    const auto started = ask(session, wwn,
                             documentFor(R"("type": "async", "opcode": "Extrinsic", "opname": "CLICommand")",
                                         "cli-command", R"("command-buffer": ")" + command + '"'),
                             MOX_REQUEST_ASYNC);
    const auto id = started.find_first_of("123456789", started.find("\"message-id\""));
    if (id == std::string::npos)
        throw std::runtime_error(started);
    const auto poll =
        documentFor(R"("type": "async", "opcode": "GetInstance", "asyncId": )" + std::to_string(atoi(&started[id])),
                    "show-status", "");
    while (true) {
        const auto reply = ask(session, wwn, poll, MOX_REQUEST_ASYNC);
        if (reply.find("\"queued\"") == std::string::npos && reply.find("\"in-progress\"") == std::string::npos)
            return reply;
        usleep(100'000);
    }
}

} // namespace

int main()
try {
    MOX_Session session{};
    uint8_t wwn[8]; // of this switch
    check(MOX_Initialize("host", &session, nullptr, wwn));
    actFor(session, MOX_ADMIN_ROLE);
    listPorts(session, wwn);
    ask(session, wwn,
        documentFor(R"("opcode": "SetInstance")", "fibrechannel",
                    R"("name": "0/5", "user-friendly-name": "backup server")"));
    const auto port =
        ask(session, wwn,
            documentFor(R"("opcode": "GetInstance")", "fibrechannel", R"("name": "0/5", "user-friendly-name": "")"));
    printf("%s\n%s\n", port.c_str(), runCommand(session, wwn, "firmwareshow").c_str());
    MOX_Cleanup();
} catch (const std::exception& error) {
    fprintf(stderr, "host: %s\n", error.what());
    return 1;
}
