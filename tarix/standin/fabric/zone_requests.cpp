#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <regex>
#include <sstream>

#include "tarix/standin/call.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zone_transaction.h"
#include "tarix/zoning.h"

using namespace tarix;

namespace {

using Object = Zoning::Object;
using Objects = std::map<std::string, Object>;

constexpr const char* typeNames[] = {"", "cfg", "zone", "alias"};
constexpr const char* zoneTypeNames[] = {"ordinary", "peer", "target-driven-peer"};
constexpr int peerZone = 1;

// The beginning of the member that marks a peer zone, followed by the number of principal members. Clients may not send
// members that begin like it.
constexpr std::string_view peerProperty = "00:peer:";

Zoning& zoning()
{
    return currentSwitch()->part<Zoning>();
}

// WWNs become lower case, so that each device has one name. Only they have a ":".
std::vector<std::string> split(const char* members)
{
    std::vector<std::string> list;
    std::istringstream text(members ? members : "");
    for (std::string member; std::getline(text, member, ';');) {
        if (member.find(':') != member.npos)
            std::ranges::transform(member, member.begin(), [](unsigned char c) { return tolower(c); });
        list.push_back(member);
    }
    return list;
}

Object objectOf(int32_t type, const char* text)
{
    Object object{typeNames[type], split(text)};
    auto& members = object.members;
    if (members.empty() || !members[0].starts_with(peerProperty))
        return object;
    const size_t principals = strtoul(members[0].c_str() + peerProperty.size(), nullptr, 10);
    const auto others = members.begin() + 1 + std::min(principals, members.size() - 1);
    object.zoneType = peerZone;
    object.principals.assign(members.begin() + 1, others);
    members.erase(members.begin(), others);
    return object;
}

constexpr size_t longestText = 64; // for names and members

bool isName(const std::string& text)
{
    static const auto& form = *new std::regex("[A-Za-z][A-Za-z0-9_$^-]*");
    return text.size() <= longestText && std::regex_match(text, form);
}

// Whether a text names a device, by its WWN or as "domain,port".
bool isDevice(const std::string& text)
{
    static const auto& form = *new std::regex("([0-9A-Fa-f]{2}:){7}[0-9A-Fa-f]{2}|[0-9]+,[0-9]+");
    return text.size() <= longestText && std::regex_match(text, form);
}

// Whether an object's members have the right type: zones in a configuration, devices and aliases in a zone, devices in
// an alias.
bool hasGoodMembers(const Objects& objects, const Object& object)
{
    const auto isGood = [&](const std::string& member) {
        if (object.type != "cfg" && isDevice(member))
            return true;
        const auto named = objects.find(member);
        return named != objects.end() && ((object.type == "cfg" && named->second.type == "zone") ||
                                          (object.type == "zone" && named->second.type == "alias"));
    };
    return std::all_of(object.members.begin(), object.members.end(), isGood) &&
           std::all_of(object.principals.begin(), object.principals.end(), isGood);
}

bool isSameType(const Object& a, const Object& b)
{
    return a.type == b.type && (a.zoneType == peerZone) == (b.zoneType == peerZone);
}

// ---- Changes of one object

int create(Objects& objects, const std::string& name, const Object& made)
{
    if (!isName(name))
        return ZONING_BAD_NAME;
    if (!hasGoodMembers(objects, made))
        return ZONING_BAD_MEMBER;
    const auto [place, isNew] = objects.emplace(name, made);
    if (isNew)
        return 0;
    return place->second == made ? ZONING_SAME_MEMBERS : ZONING_NAME_EXISTS;
}

void addMissing(std::vector<std::string>& members, const std::vector<std::string>& more)
{
    for (const auto& member : more)
        if (std::find(members.begin(), members.end(), member) == members.end())
            members.push_back(member);
}

int add(Objects& objects, const std::string& name, const Object& more)
{
    const auto found = objects.find(name);
    if (found == objects.end())
        return more.zoneType == peerZone ? ZONING_NO_PRINCIPAL : ZONING_NOT_FOUND;
    if (!isSameType(found->second, more))
        return ZONING_OTHER_TYPE;
    if (!hasGoodMembers(objects, more))
        return ZONING_BAD_MEMBER;
    addMissing(found->second.members, more.members);
    addMissing(found->second.principals, more.principals);
    return 0;
}

// Removes members from a list. Returns false when one is missing; some may then have been removed.
bool removeAll(std::vector<std::string>& members, const std::vector<std::string>& less)
{
    return std::all_of(less.begin(), less.end(), [&](const auto& member) { return std::erase(members, member) > 0; });
}

int remove(Objects& objects, const std::string& name, const Object& less)
{
    const auto found = objects.find(name);
    if (found == objects.end())
        return ZONING_NOT_FOUND;
    if (!isSameType(found->second, less))
        return ZONING_OTHER_TYPE;
    Object changed = found->second;
    const bool isEmpty = less.members.empty() && less.principals.empty();
    if (isEmpty || !removeAll(changed.members, less.members) || !removeAll(changed.principals, less.principals))
        return ZONING_BAD_MEMBER;
    found->second = std::move(changed);
    return 0;
}

int erase(Objects& objects, const std::string& name, const char* type)
{
    const auto found = objects.find(name);
    if (found == objects.end())
        return ZONING_NOT_FOUND;
    if (found->second.type != type)
        return ZONING_OTHER_TYPE;
    objects.erase(found);
    return 0;
}

// ---- Requests

int answer(ZoneRestStatus* status, int code, const std::string& name = "")
{
    *status = {code == ZONING_NAME_EXISTS ? ZONING_STATUS_NAME_EXISTS : code,
               code == ZONING_NO_PRINCIPAL ? ZONING_ERROR_NO_PRINCIPAL : 0, ""};
    const char* text = zn_strError(code);
    if (code != 0)
        snprintf(status->message, sizeof status->message, "%s%s%s", name.c_str(), name.empty() ? "" : ":\n",
                 text ? text : "The request has failed");
    return code;
}

// Makes a change in the client's transaction. If it fails, no new transaction stays open.
template <typename Change>
int run(const char* function, const std::string& name, ZoneRestStatus* status, int session, Change change)
{
    const Call call(function);
    if (call.fails)
        return answer(status, call.code, name);
    const bool wasOpen = zoning().transaction.has_value();
    int code = joinTransaction(session);
    if (code == 0) {
        code = change(zoning().transaction->objects);
        if (code != 0 && !wasOpen)
            zoning().transaction.reset();
    }
    return answer(status, code, name);
}

// Makes a change and commits the transaction, unless somebody else has committed since the client read the zoning.
template <typename Change>
int commit(const char* function, const std::string& name, ZoneRestStatus* status, int session,
           const uint8_t checksum[16], Change change)
{
    return run(function, name, status, session, [&](Objects& objects) -> int {
        if (!std::equal(zoning().checksum.begin(), zoning().checksum.end(), checksum))
            return ZONING_CHANGED;
        return change(objects);
    });
}

// Puts the devices of aliases in their place.
void resolve(const Objects& objects, std::vector<std::string>& members)
{
    std::vector<std::string> devices;
    for (const auto& member : members) {
        const auto alias = objects.find(member);
        addMissing(devices, alias == objects.end() ? std::vector{member} : alias->second.members);
    }
    members = std::move(devices);
}

int enable(const Objects& objects, const std::string& name)
{
    const auto found = objects.find(name);
    if (found == objects.end() || found->second.type != "cfg")
        return ZONING_NOT_FOUND;
    Objects zones;
    for (const auto& each : found->second.members) {
        const auto member = objects.find(each);
        if (member == objects.end() || !hasGoodMembers(objects, member->second))
            return ZONING_BAD_MEMBER;
        auto& zone = zones.insert(*member).first->second;
        resolve(objects, zone.members);
        resolve(objects, zone.principals);
    }
    const int code = cfgTransCommit();
    if (code == 0) {
        zoning().effectiveConfiguration = name;
        zoning().effective = std::move(zones);
    }
    return code;
}

} // namespace

int32_t groupCreate_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, name, status, handle,
               [&](Objects& objects) { return create(objects, name, objectOf(type, members)); });
}

int32_t groupAdd_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus* status, int32_t,
                         int32_t handle)
{
    return run(__func__, name, status, handle,
               [&](Objects& objects) { return add(objects, name, objectOf(type, members)); });
}

int32_t groupRemove_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, name, status, handle,
               [&](Objects& objects) { return remove(objects, name, objectOf(type, members)); });
}

int32_t groupDelete_restapi(int32_t type, const char* name, ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, name, status, handle, [&](Objects& objects) { return erase(objects, name, typeNames[type]); });
}

int32_t groupExpunge_restapi(int32_t, const char* name, ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, name, status, handle, [&](Objects& objects) -> int {
        if (objects.erase(name) == 0)
            return ZONING_NOT_FOUND;
        for (auto& [other, object] : objects)
            for (auto* list : {&object.members, &object.principals})
                std::erase(*list, name);
        return 0;
    });
}

int32_t groupRename_restapi(int32_t, const char* name, const char* newName, ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, name, status, handle, [&](Objects& objects) -> int {
        if (!objects.contains(name))
            return ZONING_NOT_FOUND;
        if (strcmp(name, newName) == 0)
            return ZONING_SAME_NAME;
        if (!isName(newName))
            return ZONING_BAD_NAME;
        if (!objects.emplace(newName, objects.at(name)).second)
            return ZONING_NAME_EXISTS;
        objects.erase(name);
        for (auto& [other, object] : objects)
            for (auto* list : {&object.members, &object.principals})
                std::ranges::replace(*list, std::string(name), std::string(newName));
        return 0;
    });
}

int32_t groupCreateBulk_restapi(int32_t type, const char* name, const char* members, ZoneRestStatus* status,
                                int32_t handle, int32_t, MOX_Instance** object, ZoneBulkStatusEntry** entries,
                                int32_t* entryCount)
{
    const int32_t code = run(__func__, name, status, handle, [&](Objects& objects) {
        const Object made = objectOf(type, members);
        const int refusal = create(objects, name, made);
        return refusal == ZONING_NAME_EXISTS ? add(objects, name, made) : refusal;
    });
    if (code == 0)
        return 0;
    auto* entry = static_cast<ZoneBulkStatusEntry*>(malloc(sizeof(ZoneBulkStatusEntry)));
    if (!entry)
        return code;
    *entry = {*object, *status};
    *entries = entry;
    *entryCount = 1;
    return 0;
}

const char* rest_zone_get_zonetype_string(int32_t zoneType)
{
    return zoneTypeNames[zoneType];
}

int32_t znCreatePeerZnPropMbr(int32_t hasNoPrincipal, const char* principals, const char* others, char* out,
                              ZoneRestStatus* status)
{
    const Call call(__func__);
    if (call.fails)
        return answer(status, call.code);
    const auto list = split(principals);
    const auto isPrincipal = [&](const auto& member) {
        return std::find(list.begin(), list.end(), member) != list.end();
    };
    const auto rest = split(others);
    if (list.empty() != (hasNoPrincipal != 0) || std::any_of(rest.begin(), rest.end(), isPrincipal))
        return answer(status, ZONING_BAD_MEMBER);
    snprintf(out, 64, "%s%zu", peerProperty.data(), list.size());
    return answer(status, 0);
}

int32_t cfgEnable_restapi(const char* name, ZoneRestStatus* status, const uint8_t checksum[16], int32_t handle)
{
    return commit(__func__, name, status, handle, checksum, [&](Objects& objects) { return enable(objects, name); });
}

int32_t cfgDisable_restapi(ZoneRestStatus* status, const uint8_t checksum[16], int32_t handle)
{
    return commit(__func__, "", status, handle, checksum, [](Objects&) {
        int32_t code = cfgTransCommit();
        return code != 0 ? code : cfgDisable(&code);
    });
}

int32_t cfgSave_restapi(ZoneRestStatus* status, const uint8_t checksum[16], int32_t handle)
{
    return commit(__func__, "", status, handle, checksum, [](Objects&) { return cfgTransCommit(); });
}

int32_t cfgClear_restapi(ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, "", status, handle, [](Objects& objects) {
        objects.clear();
        return 0;
    });
}

int32_t cfgTransAbort_restapi(ZoneRestStatus* status, int32_t handle)
{
    const Call call(__func__);
    if (call.fails)
        return answer(status, call.code);
    const int code = zoning().transaction ? joinTransaction(handle) : 0;
    return answer(status, code != 0 ? code : cfgTransAbort());
}

int32_t zoneSetDefZoneMode_restapi(int32_t mode, ZoneRestStatus* status, int32_t handle)
{
    return run(__func__, "", status, handle, [&](Objects&) {
        zoning().transaction->defaultNoAccess = mode == DEFAULT_ZONE_NO_ACCESS;
        return 0;
    });
}
