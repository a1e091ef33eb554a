// The method Distribute, which sends security databases to other switches, and passwords to Access Gateways, too.
#include <mox/security_policies.h>

#include "platform/daemon_request.h"
#include "platform/events.h"
#include "platform/log.h"
#include "platform/switch/wwn.h"
#include "platform/system/caller.h"
#include "platform/text/comma_lists.h"
#include "providers/security/distribution/classes.h"
#include "providers/security/distribution/distribution.h"

using namespace mox;
using namespace mox::policy;

char status_message[1024];

namespace {

constexpr DaemonMessage distributeMessage{.service = "secdlr", .number = DIST_MESSAGE, .replyRoom = DIST_REPLY_SIZE};
constexpr uint32_t distributed = 0x5600f0;

// The status text, to which all objects of an operation add.
class Status {
public:
    Status() { clear(); }
    ~Status() { clear(); }

    void add(const std::string& text) { copyText(status_message, status_message + text); }

    std::vector<std::string> gateways; // those that have received the passwords, as "name@WWN"

private:
    static void clear() { std::ranges::fill(status_message, '\0'); }
};

// The message to the domains or to the gateways. Both have room for the gateways, which the former leaves empty.
RecordWriter messageOf(const Distribution& request, bool toGateways)
{
    const auto gateways = request.listedGateways();
    RecordWriter message(DIST_REQUEST_SIZE + gateways.size() * DIST_GATEWAY_SIZE);
    message.i32(toGateways ? 0 : request.domainCount);
    for (const int32_t number : request.domains)
        message.i32(number);
    message.i32(request.databaseCount);
    for (const int32_t database : request.databases)
        message.i32(database);
    if (!toGateways)
        return message;
    message.u32(gateways.size()).u32(DIST_REQUEST_SIZE);
    for (const auto& gateway : gateways) {
        message.i32(gateway.kind).bytes({gateway.name, sizeof gateway.name}).wwn(gateway.wwn);
        for (const int32_t word : gateway.route)
            message.i32(word);
    }
    return message;
}

struct Outcome {
    int code;
    std::string text; // the daemon's
};

Outcome send(const Distribution& request, bool toGateways)
{
    const auto reply = askDaemon(distributeMessage, messageOf(request, toGateways));
    if (reply.status != 0)
        return {reply.status, ""};
    auto fields = reply.reader();
    const int code = fields.i32();
    if (!fields.ok())
        return {ACL_BAD_VALUE, ""};
    fields.at(DIST_REPLY_TEXT);
    return {code, fields.text(fields.left())};
}

std::string shortened(std::string text)
{
    constexpr size_t longest = 255;
    return text.size() < longest ? text : text.substr(0, longest - 3) + "...";
}

void announce(const Distribution& request, Status& status)
{
    std::string names;
    for (const int32_t database : request.listedDatabases())
        if (database >= 1 && database <= lastDistributedDatabase)
            names += format(" %s", aclDBTypeToString[database]);
    std::vector<std::string> numbers;
    for (const int32_t number : request.listedDomains())
        numbers.push_back(std::to_string(number));
    const auto domains = shortened(joinList(numbers, " "));
    {
        const CallerInProcess caller;
        raiseEvent(distributed, "distribute", shortened(names).c_str(), request.domainCount, domains.c_str());
    }
    if (!domains.empty())
        status.add(format("Distribution operation succeeded for domain(s)[%s].", domains.c_str()));
}

Outcome sendToGateways(const Distribution& request, Status& status)
{
    constexpr size_t longestNode = 54;
    MOX_LOG(Info, "AG exist(%d), copying AG data", request.gatewayCount);
    const auto outcome = send(request, true);
    if (outcome.code != 0)
        return outcome;
    status.add(format("%sPassword Distribution completed for the AG(s):", status_message[0] ? " " : ""));
    status.gateways.clear();
    for (const auto& gateway : request.listedGateways())
        status.gateways.push_back(
            format("%.255s@%s", gateway.name, wwnText(gateway.wwn).c_str()).substr(0, longestNode));
    return outcome;
}

// Sends the databases to the domains. Gateways get the passwords, too, but only when no other database is sent.
int mox_aclDistribute(const Distribution& request, Status& status)
{
    const DatabaseAccess access(DatabaseAccess::Distribution);
    auto outcome = send(request, false);
    if (outcome.code != 0)
        return outcome.code;
    announce(request, status);
    const auto databases = request.listedDatabases();
    if (!request.listedGateways().empty() && std::ranges::count(databases, DIST_PASSWORDS)) {
        if (databases.size() == 1)
            outcome = sendToGateways(request, status);
        else
            outcome.text = " PWD policy will NOT be distributed to connected AGs in the fabric.";
    }
    status.add(outcome.text);
    return outcome.code;
}

constexpr char otherFailure[] = "distribute failed";

void readDatabases(const ObjectRequest& request, const MOX_Property& given, Distribution& distribution)
{
    constexpr Word<const char*> databases[] = {
        {"scc", "scc"}, {"dcc", "dcc"}, {"fcs", "fcs"}, {"authentication", "AUTH"}, {"password", "PWD"}};
    std::vector<std::string> words;
    for (const auto& entry : listedEntries(given)) {
        const auto word = valueOfWord(databases, textOfEntry(entry));
        if (idOfEntry(entry) != "type" || !word)
            request.refuse(MOX_INVALID_PARAMETER, invalidInput);
        words.push_back(*word);
    }
    const auto list = joinListWithin(words, longestPolicyList, ";");
    if (!list)
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    if (const int code = fddprocessdistpolicies(list->c_str(), &distribution, flagByte(*request.session)))
        request.refuse(aclError(code, otherFailure));
}

std::string readDestinations(const ObjectRequest& request, const MOX_Property& given)
{
    for (const auto& entry : mapsOf(given))
        if (idOfEntry(entry) != "name" || textOfEntry(entry).empty() || contains(textOfEntry(entry), ";"))
            request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    if (!areDestinations(given))
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    return joinList(listedTexts(given), ";");
}

void distribute(const ObjectRequest& request, Status& status)
{
    Distribution distribution;
    std::string destinations;
    for (const auto& given : request.instance.properties) {
        if (given->id->index == DISTRIBUTE_POLICYTYPES)
            readDatabases(request, *given, distribution);
        else if (given->id->index == DISTRIBUTE_DESTINATIONNAMES)
            destinations = readDestinations(request, *given);
    }
    if (!find(request.instance, ZORVANT_DISTRIBUTE_POLICYTYPES_ID) || destinations.empty())
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    if (const int code = fddprocessdistdomains(destinations.c_str(), &distribution, flagByte(*request.session));
        code < 0)
        request.refuse(aclError(code, otherFailure));

    const auto databases = distribution.listedDatabases();
    const bool isForGateways = databases.size() == 1 && databases[0] == DIST_PASSWORDS;
    if (databases.empty() ||
        (distribution.listedDomains().empty() && !(isForGateways && !distribution.listedGateways().empty())))
        request.refuse(MOX_INVALID_PARAMETER, invalidInput);
    const bool isOnlyFcs = databases.size() == 1 && databases[0] == DIST_FCS;
    if (!isOnlyFcs && aclValidFCSRule(FCS_DISTRIBUTE, 0) != 0)
        request.refuse(aclError(ACL_FCS_FORBIDS, otherFailure));

    const int code = mox_aclDistribute(distribution, status);
    if (code == ACL_NO_MEMORY)
        request.refuse(MOX_NO_RESOURCES, "Distribute - Memory Allocation Error.");
    if (code != 0)
        request.refuse(aclError(code, otherFailure));
}

} // namespace

MOX_Result mox::mox_DistributeSecurityPolicy(MOX_Session* session, const uint8_t* targetWwn, MOX_Operation* operation)
{
    constexpr MethodObjects inputs{.className = "Zorvant_Distribute",
                                   .match = Match::Exact,
                                   .foreignText = "Not an instance of Zorvant_Distribute class",
                                   .foreignOpcode = MOX_OP_EXTRINSIC,
                                   .ifNull = IfNull::Stop,
                                   .opcode = MOX_OP_SET};
    if (inAccessGatewayMode()) {
        constexpr char notHere[] = "Distribute Not supported in AG mode";
        forEachInput(session, operation, inputs,
                     [&](const ObjectRequest& request) { request.refuse(MOX_NOT_SUPPORTED, notHere); });
        return failure(MOX_SUCCESS, notHere);
    }
    Status status;
    InstanceList results;
    const bool allSent = forEachInput(session, operation, inputs, [&](const ObjectRequest& request) {
        distribute(request, status);
        auto result = newObject(session, targetWwn, ZORVANT_DISTRIBUTEOPERATIONSTATUS_ID);
        set(session, *result, ZORVANT_DISTRIBUTEOPERATIONSTATUS_STATUSMESSAGE_ID, status_message);
        auto& nodes = property(session, *result, ZORVANT_DISTRIBUTEOPERATIONSTATUS_ACCESSGATEWAYNODES_ID);
        setTexts(nodes, status.gateways);
        nodes.unsupported = status.gateways.empty();
        results.add(std::move(result));
    });
    // Results take the place of the inputs in the reply, where they would hide a later object's error.
    if (allSent && results.size() > 0)
        addResults(*operation, results.release());
    return success();
}
