#include "tarix/ad.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <sstream>

#include "tarix/fabric.h"
#include "tarix/port.h"
#include "tarix/standin/text.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/zoning.h"

using namespace tarix;

namespace {

using Domains = std::map<int, AdminDomain>;
using Texts = std::vector<std::string>;

constexpr int physicalFabric = 255;

const Domains& domains(int source)
{
    // Admin Domains exist only without virtual fabrics.
    const LogicalSwitch& owner = model().switches.at(0);
    const auto& open = owner.part<Zoning>().transaction;
    if (source == AD_TRANSACTION && open)
        return open->domains;
    return source == AD_EFFECTIVE ? owner.part<Fabric>().effectiveDomains : owner.part<Fabric>().definedDomains;
}

const AdminDomain* findAdminDomain(int number, int source)
{
    const auto found = domains(source).find(number);
    return found == domains(source).end() ? nullptr : &found->second;
}

// The physical fabric and Admin Domain 0 always exist, and see everything.
bool isBuiltIn(int number)
{
    return number <= 0 || number >= physicalFabric;
}

bool holds(const Texts& members, const std::string& member)
{
    return std::ranges::count(members, member) > 0;
}

std::string portMember(int domain, int index)
{
    return std::to_string(domain) + ',' + std::to_string(index);
}

// The applied settings of the request's Admin Domain.
const AdminDomain& inEffect()
{
    static const auto& none = *new AdminDomain;
    const AdminDomain* found = findAdminDomain(environment().adminDomain, AD_EFFECTIVE);
    return found ? *found : none;
}

int numberInText(std::string_view text)
{
    int number = -1;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() && number <= physicalFabric ? number : -1;
}

// The number in a name such as "5" or "AD5"; negative for other names.
int numberInName(std::string_view name)
{
    return numberInText(name.substr(name.starts_with("AD") ? 2 : 0));
}

// The number of the Admin Domain with this name; negative when there is none.
int numberOf(const Domains& all, const std::string& name)
{
    for (const auto& [number, domain] : all)
        if (domain.name == name)
            return number;
    const int number = numberInName(name);
    return number == 0 || number == physicalFabric || all.contains(number) ? number : -1;
}

bool isName(const std::string& text)
{
    const auto isPlain = [](unsigned char c) { return isalnum(c) || c == '_'; };
    return text.size() < 64 && isalpha(static_cast<unsigned char>(text[0])) && std::ranges::all_of(text, isPlain);
}

// Reads the members of a request and writes them in a uniform way. Gives no value when one is malformed.
std::optional<AdminDomain> membersOf(const AdRequest& request)
{
    AdminDomain given;
    uint8_t wwn[8];
    std::istringstream switches(request.switches ? request.switches : "");
    for (std::string item; std::getline(switches, item, ';');) {
        if (wwnscanf(item.c_str(), wwn) >= 0)
            given.members.push_back(wwnText(wwn));
        else if (numberInText(item) >= 0)
            given.members.push_back(std::to_string(numberInText(item)));
        else
            return {};
    }
    std::istringstream others(request.portsAndDevices ? request.portsAndDevices : "");
    for (std::string item; std::getline(others, item, ';');) {
        int domain = 0, index = 0, length = 0;
        if (wwnscanf(item.c_str(), wwn) >= 0)
            given.devices.push_back(wwnText(wwn));
        else if (sscanf(item.c_str(), "%3d,%5d%n", &domain, &index, &length) == 2 && !item[length])
            given.members.push_back(portMember(domain, index));
        else
            return {};
    }
    return given.members.empty() && given.devices.empty() ? std::nullopt : std::optional(given);
}

int addMembers(AdminDomain& domain, const AdRequest& request)
{
    const auto given = membersOf(request);
    if (!given)
        return ZONING_BAD_MEMBER;
    for (const auto list : {&AdminDomain::members, &AdminDomain::devices})
        for (const auto& member : *given.*list)
            if (!holds(domain.*list, member))
                (domain.*list).push_back(member);
    return 0;
}

// Makes a change in the transaction, either completely or not at all. If it fails, no new transaction stays open.
template <typename Change>
int change(const char* function, Change apply)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    if (model().chassis.virtualFabrics)
        return AD_NOT_AVAILABLE;
    Domains changed = domains(AD_TRANSACTION);
    int code = apply(changed);
    if (code == 0)
        code = joinTransaction();
    if (code != 0)
        return code;
    std::erase_if(changed, [](const auto& one) { return one.second.members.empty() && one.second.devices.empty(); });
    currentSwitch()->part<Zoning>().transaction->domains = std::move(changed);
    return 0;
}

template <typename Change>
int changeOne(const char* function, const AdRequest* request, Change apply)
{
    return change(function, [&](Domains& all) -> int {
        const int number = numberOf(all, request->name);
        if (number < 0 || number == physicalFabric)
            return ZONING_NOT_FOUND;
        return apply(all.try_emplace(number, AdminDomain{"AD0"}).first->second);
    });
}

} // namespace

int adFeatureActive()
{
    const Call call(__func__);
    return call.fails ? call.code : !domains(AD_EFFECTIVE).empty();
}

int adGetAdList(uint8_t list[257], int source)
{
    const Call call(__func__);
    list[0] = 0;
    if (call.fails)
        return call.code;
    for (const auto& [number, domain] : domains(source))
        list[++list[0]] = number;
    return 0;
}

int adGetNameFromNum(int number, int source, char name[64])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const AdminDomain* found = findAdminDomain(number, source);
    if (!found && number != 0)
        return -1;
    snprintf(name, 64, "%s", found ? found->name.c_str() : "AD0");
    return 0;
}

int adGetNumFromName(const char* name, int source, uint8_t* number)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int found = numberOf(domains(source), name);
    if (found < 0)
        return -1;
    *number = found;
    return 0;
}

int adIsActivated(int number, int source)
{
    const Call call(__func__);
    const AdminDomain* found = findAdminDomain(number, source);
    return call.fails ? call.code : isBuiltIn(number) || (found && found->active);
}

int adIsDefBufNewer()
{
    const Call call(__func__);
    return call.fails ? call.code : domains(AD_DEFINED) != domains(AD_EFFECTIVE);
}

int adGetMembers(int number, int source, AdMembers** out)
{
    const Call call(__func__);
    *out = nullptr;
    if (call.fails)
        return call.code;
    const AdminDomain* domain = findAdminDomain(number, source);
    if (!domain)
        return isBuiltIn(number) ? 0 : ZONING_NOT_FOUND;
    std::string ports, devices, switches;
    AdMembers counts{};
    for (const auto& member : domain->members) {
        const bool isPort = member.find(',') != member.npos;
        (isPort ? ports : switches) += member + ';';
        (isPort ? counts.portCount : counts.switchCount)++;
    }
    for (const auto& device : domain->devices)
        devices += device + ';';
    counts.deviceCount = domain->devices.size();

    const std::string texts = ports + '\0' + devices + '\0' + switches + '\0';
    auto* members = *out = static_cast<AdMembers*>(malloc(sizeof(AdMembers) + texts.size()));
    *members = counts;
    members->ports = static_cast<char*>(memcpy(members + 1, texts.data(), texts.size()));
    members->devices = members->ports + ports.size() + 1;
    members->switches = members->devices + devices.size() + 1;
    return 0;
}

int adIsSwPortInAd(int number, uint32_t portId, int source)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const AdminDomain* domain = findAdminDomain(number, source);
    const Device* device = findDevice(portId);
    return domain && device && holds(domain->members, portMember(portId >> 16, portIndexOf(*device)));
}

void ad_morph_sw_wwn(const uint8_t wwn[8], uint8_t seen[8], int ofRequest, int number)
{
    // In the WWNs that an Admin Domain sees, the second byte is the domain's number.
    memmove(seen, wwn, 8);
    if (const int domain = ofRequest ? environment().adminDomain : number; !isBuiltIn(domain))
        seen[1] = domain;
}

void mox_unmorph_sw_wwn(const uint8_t seen[8], uint8_t wwn[8], int ofRequest, int number)
{
    memmove(wwn, seen, 8);
    if (const int domain = ofRequest ? environment().adminDomain : number; !isBuiltIn(domain) && wwn[1] == domain)
        wwn[1] = 0;
}

int ad_get_switch_access_ng(const uint8_t wwn[8])
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int domain = currentSwitch() ? ffabGetSwitchID(currentSwitch()->instance.handle, wwn) : -1;
    const auto& members = inEffect().members;
    const bool isMember = holds(members, wwnText(wwn)) || holds(members, std::to_string(domain));
    return isBuiltIn(environment().adminDomain) || isMember ? AD_CONTROL : 0;
}

int ad_has_port_ctrl_by_area(int domain, int index)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return isBuiltIn(environment().adminDomain) || holds(inEffect().members, portMember(domain, index));
}

int ad_has_port_ctrl_by_pid(uint32_t portId)
{
    const Call call(__func__);
    const Device* device = findDevice(portId);
    return call.fails ? call.code : device && ad_has_port_ctrl_by_area(portId >> 16, portIndexOf(*device));
}

int ad_has_dev_view_by_area(int domain, int index)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    return ad_has_port_ctrl_by_area(domain, index) ||
           std::ranges::any_of(currentFabric().devices, [&](const Device& device) {
               return int(device.portId >> 16) == domain && portIndexOf(device) == index &&
                      holds(inEffect().devices, wwnText(device.portWwn.data()));
           });
}

int ad_get_visible_ports_ng(const uint8_t wwn[8], uint8_t** visible)
{
    constexpr int portsOfOthers = 24;
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const int domain = currentSwitch() ? ffabGetSwitchID(currentSwitch()->instance.handle, wwn) : -1;
    if (domain < 0)
        return -1;
    const bool isOwn = domain == currentDomain();
    const bool seesAll = ad_get_switch_access_ng(wwn) == AD_CONTROL;
    const int count = isOwn ? get_max_phy_port() : portsOfOthers;
    *visible = static_cast<uint8_t*>(calloc(count + 1, 1));
    for (int index = 0; index < count; index++)
        if (!isOwn || currentSwitch()->ports.fc[index] & PortMap::MEMBER)
            (*visible)[index] = seesAll || ad_has_dev_view_by_area(domain, index);
    return count;
}

int adCreate(const AdRequest* request)
{
    return change(__func__, [&](Domains& all) -> int {
        if (numberOf(all, request->name) >= 0)
            return ZONING_NAME_EXISTS;
        int number = numberInName(request->name);
        const std::string name = number < 0 ? request->name : "AD" + std::to_string(number);
        if (number < 0)
            for (number = 1; all.contains(number);)
                number++;
        if (!isName(name) || number == physicalFabric)
            return ZONING_BAD_NAME;
        return addMembers(all[number] = {name}, *request);
    });
}

int adAdd(const AdRequest* request)
{
    return changeOne(__func__, request, [&](AdminDomain& domain) { return addMembers(domain, *request); });
}

int adRemove(const AdRequest* request)
{
    return changeOne(__func__, request, [&](AdminDomain& domain) -> int {
        const auto given = membersOf(*request);
        if (!given)
            return ZONING_BAD_MEMBER;
        for (const auto list : {&AdminDomain::members, &AdminDomain::devices})
            for (const auto& member : *given.*list)
                if (std::erase(domain.*list, member) == 0)
                    return ZONING_BAD_MEMBER;
        return 0;
    });
}

int adRename(const AdRequest* request)
{
    return changeOne(__func__, request, [&](AdminDomain& domain) -> int {
        if (!isName(request->newName) || numberInName(request->newName) >= 0 || domain.name == "AD0")
            return ZONING_BAD_NAME;
        if (domain.name != request->newName && numberOf(domains(AD_TRANSACTION), request->newName) >= 0)
            return ZONING_NAME_EXISTS;
        domain.name = request->newName;
        return 0;
    });
}

int adDelete(const AdRequest* request)
{
    return changeOne(__func__, request, [](AdminDomain& domain) {
        domain = {};
        return 0;
    });
}

int adActivate(const AdRequest* request)
{
    return changeOne(__func__, request, [](AdminDomain& domain) {
        domain.active = true;
        return 0;
    });
}

int adDeactivate(const AdRequest* request)
{
    return changeOne(__func__, request, [](AdminDomain& domain) {
        domain.active = false;
        return 0;
    });
}

int adClear(int)
{
    return change(__func__, [](Domains& all) {
        all.clear();
        return 0;
    });
}

int ad_get_area_access(int, int)
{
    const Call call(__func__);
    return call.fails ? call.code : AD_CONTROL;
}
