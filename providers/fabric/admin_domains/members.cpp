// Zorvant_ADMember: the members of an Admin Domain, and the ports that it can reach through them.
#include <set>

#include "platform/text/numbers.h"
#include "providers/fabric/admin_domains/admin_domains.h"
#include "providers/fabric/admin_domains/classes.h"
#include "tarix/fabric.h"
#include "tarix/fabric_switches.h"

namespace mox {
namespace {

struct Member {
    const char* type;
    const char* membership;
    const char* spelling; // the id of the entry that holds the member
    std::string value;
    bool isControllable = false;
    bool isResolved = false;
    bool isZoneable = false;
};
using Members = std::vector<Member>;

bool controls(const Wwn& switchWwn)
{
    return ad_get_switch_access_ng(switchWwn.data()) == AD_CONTROL;
}

std::optional<Wwn> wwnOfDomain(int32_t domain)
{
    Wwn wwn{};
    return ffabGetWwn(switchHandle(), domain, wwn.data()) < 0 ? std::nullopt : std::optional(wwn);
}

int32_t domainOfPort(std::string_view port)
{
    return parseNumber(port.substr(0, port.find(','))).value_or(0);
}

Members mox_buildAdMemberList(const MemberLists& lists)
{
    Members members;
    for (const auto& item : lists.switches) {
        const auto wwn = parseWwn(item);
        members.push_back({"Switch", "Explicit", wwn ? "Wwn" : "Unknown", item, wwn && controls(*wwn)});
    }
    for (const auto& item : lists.ports) {
        const bool isPair = mox_isDomainPortPair(item);
        const auto owner = isPair && domainOfPort(item) > 0 ? wwnOfDomain(domainOfPort(item)) : std::nullopt;
        members.push_back(
            {"Port", "Explicit", isPair ? "DomainPort" : "Unknown", item, owner && controls(*owner), false, isPair});
    }
    for (const auto& item : lists.devices) {
        const bool isWwn = parseWwn(item).has_value();
        members.push_back(
            {isWwn ? "Device" : "Undetermined", "Explicit", isWwn ? "Wwn" : "Unknown", item, false, false, isWwn});
    }
    return members;
}

Member indirectPort(int32_t domain, int32_t index, bool isControllable, bool isResolved, bool isZoneable)
{
    return {"Port", "Indirect", "DomainPort", format("%d,%d", domain, index), isControllable, isResolved, isZoneable};
}

void mox_addVisiblePorts(Members& members, int32_t domain)
{
    const auto wwn = wwnOfDomain(domain);
    uint8_t* flags = nullptr;
    const int count = wwn ? ad_get_visible_ports_ng(wwn->data(), &flags) : -1;
    const Allocated<uint8_t[]> visible(flags);
    if (count < 0)
        fail(MOX_NOT_FOUND, "Unable to build AD member list", count);
    for (int index = 0; visible && index < count; ++index)
        if (visible[index])
            members.push_back(indirectPort(domain, index, ad_has_port_ctrl_by_area(domain, index), true,
                                           ad_has_dev_view_by_area(domain, index)));
}

Members indirectMembers(const MemberLists& lists, int32_t adminDomain, AdSource source)
{
    Members members;
    std::set<int32_t> visited;
    const auto visit = [&](int32_t domain) {
        if (domain > 0 && domainReachable(domain) && visited.insert(domain).second)
            mox_addVisiblePorts(members, domain);
    };
    for (const auto& item : lists.switches)
        if (const auto wwn = parseWwn(item))
            visit(ffabGetSwitchID(switchHandle(), wwn->data()));
    for (const auto& item : lists.ports)
        if (isDomainId(domainOfPort(item)))
            visit(domainOfPort(item));
    for (const auto& item : lists.devices) {
        const auto wwn = parseWwn(item);
        const int portId = wwn ? nsWwnToId(wwn->data()) : -1;
        if (portId > 0 && !adIsSwPortInAd(adminDomain, portId, source))
            members.push_back(
                indirectPort(portId >> 16 & 0xff, portId & 0xffff, ad_has_port_ctrl_by_pid(portId), false, true));
    }
    return members;
}

constexpr FillRule<Member> rules[] = {
    {ADMEMBER_CREATIONCLASSNAME, [](auto& get) { get.value("Zorvant_ADMember"); }},
    {ADMEMBER_TYPE, showField<&Member::type>},
    {ADMEMBER_MEMBER,
     [](auto& get) {
         get.map({get.from.spelling, get.from.value});
     }},
    {ADMEMBER_MEMBERTYPE, showField<&Member::membership>},
    {ADMEMBER_ISCONTROLLABLE, showField<&Member::isControllable>},
    {ADMEMBER_ISRESOLVED, showField<&Member::isResolved>},
    {ADMEMBER_ISZONEABLE, showField<&Member::isZoneable>},
};

} // namespace

MOX_Result enumerateMembers(MOX_Session* session, MemberView view, int32_t adminDomain, AdSource source,
                            MOX_InstanceList* out)
{
    ListBuilder list(session, &ZORVANT_ADMEMBER_ID, out);
    if (view == MemberView::Implicit) {
        if (adminDomain == 0)
            return success();
        return list.error(platformError(-1, "Operation permitted only in AD0", MOX_ERROR, MOX_AREA_MOX),
                          MOX_OP_ENUMERATE_INSTANCES);
    }
    const auto [status, lists] = readMembers(adminDomain, source);
    if (status < 0)
        return list.error(mox_getADError(status, "Unable to retrieve AD member data"), MOX_OP_ENUMERATE_INSTANCES);
    if (!lists)
        return list.finish(view == MemberView::All ? IfNone::NoEntries : IfNone::NullList);
    for (const auto& member :
         view == MemberView::Indirect ? indirectMembers(*lists, adminDomain, source) : mox_buildAdMemberList(*lists))
        list.add(member, rules);
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
