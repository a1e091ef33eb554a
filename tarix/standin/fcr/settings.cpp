// The settings of the FC router.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <strings.h>

#include "tarix/isw.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fcr/service.h"

using namespace tarix;

namespace {

// Reads and changes the settings of the router: modes, limits, tags, aliases, proxy slots and
// translate domains. Each function works inside withRouter, so a failing call or an absent router
// returns before a setting is touched. What is in use is protected: a proxy slot is fixed while
// its device is imported, and a translate domain cannot be removed while it is presented. Both
// conditions come from the LSAN functions, which look at the current state of the EX-ports. Lists
// are handed out as new allocations.
constexpr int noSuchEntry = -17;
constexpr int noRoom = -28;

// The pointer to member lets one body serve settings of different types. Value is deduced from
// both arguments, so the type of the output must be exactly that of the field.
template <typename Value>
int readSetting(const char* function, Value Router::*setting, Value* out)
{
    return withRouter(function, [&](Router& router) {
        *out = router.*setting;
        return 0;
    });
}

int setMode(const char* function, uint32_t Router::*mode, uint32_t on)
{
    // The value is stored in either case, and the old one only decides the return code. It is not
    // reduced to 0 or 1, so going from 1 to 2 counts as a change.
    return withRouter(function,
                      [&](Router& router) { return std::exchange(router.*mode, on) == on ? ISW_UNCHANGED : 0; });
}

int setBackbone(Router& router, uint16_t fabricId)
{
    // The range is checked before the state, so an id such as 129 is a bad argument even while the
    // router is enabled.
    if (fabricId < 1 || fabricId > 128)
        return ISW_BAD_ARGUMENT;
    if (router.state == ISW_ENABLED)
        return ISW_BUSY;
    router.backboneFabricId = fabricId;
    return 0;
}

bool isActiveProxy(const Router& router, uint16_t fabricId, const Wwn& wwn)
{
    // The search covers zone members only. A slot whose device is not zoned, not logged in or not
    // reachable is not active, and can be changed or removed.
    return std::ranges::any_of(lsanDevices(router), [&](const IswLsanDevice& device) {
        return device.fabricId == fabricId && wwnAt(device.portWwn) == wwn && device.state == IswLsanDevice::IMPORTED;
    });
}

auto findTranslateDomain(Router& router, uint16_t fabricId, uint16_t otherFabricId)
{
    // The direction matters: 50 to 60 and 60 to 50 are separate entries. The iterator points into
    // the router's own vector, so callers can change or erase through it.
    return std::ranges::find_if(router.translateDomains, [&](const IswTranslateDomain& known) {
        return known.fabricId == fabricId && known.otherFabricId == otherFabricId;
    });
}

} // namespace

int isw_get_lsan_count(uint32_t* count)
{
    return readSetting(__func__, &Router::lsanLimit, count);
}

int isw_set_lsan_count(uint32_t count)
{
    return withRouter(__func__, [&](Router& router) {
        if (count != 3000 && count != 5000 && count != 7500)
            return -53;
        // The limit cannot drop below the number of zones already there. Setting the current limit
        // again is reported with a code of its own.
        if (router.zones.size() > count)
            return -54;
        return std::exchange(router.lsanLimit, count) == count ? -11 : 0;
    });
}

int isw_set_fabric_tag(uint16_t backboneFabricId)
{
    return withRouter(__func__, [&](Router& router) { return setBackbone(router, backboneFabricId); });
}

int isw_set_fabric_tag_with_check(uint16_t backboneFabricId)
{
    return withRouter(__func__, [&](Router& router) {
        const LogicalSwitch* current = currentSwitch();
        // Stricter than isw_set_fabric_tag: virtual fabrics must be off and the current switch
        // disabled. This comes before the checks of setBackbone, so an id out of range also gets
        // ISW_BUSY here.
        const bool refused = model().chassis.virtualFabrics || !current || current->enabled;
        return refused ? ISW_BUSY : setBackbone(router, backboneFabricId);
    });
}

int isw_get_shortestifl_mode(uint32_t* on)
{
    return readSetting(__func__, &Router::shortestIfl, on);
}

int isw_set_shortestifl_mode(uint32_t on)
{
    return setMode(__func__, &Router::shortestIfl, on);
}

int isw_get_migration_mode(uint32_t* on)
{
    return readSetting(__func__, &Router::migration, on);
}

int isw_set_migration_mode(uint32_t on)
{
    return setMode(__func__, &Router::migration, on);
}

int isw_get_persistxd_state(uint16_t* on)
{
    return readSetting(__func__, &Router::persistentTranslateDomains, on);
}

int isw_set_persistxd_state(uint16_t on)
{
    return withRouter(__func__, [&](Router& router) {
        // Unlike the modes above, setting the same value again returns 0.
        router.persistentTranslateDomains = on;
        return 0;
    });
}

int isw_get_lsan_tag(LsanTagList** out)
{
    return withRouter(__func__, [&](Router& router) {
        auto* list = *out = static_cast<LsanTagList*>(calloc(1, sizeof(LsanTagList)));
        list->count = int32_t(std::min(router.lsanTags.size(), std::size(list->tags)));
        std::copy_n(router.lsanTags.begin(), list->count, list->tags);
        return 0;
    });
}

int isw_set_lsan_tag(const char* tag, int action, int kind)
{
    return withRouter(__func__, [&](Router& router) -> int {
        auto& tags = router.lsanTags;
        const auto isSame = [&](const LsanTag& known) { return strcasecmp(known.text, tag) == 0; };
        if (action == LSAN_TAG_REMOVE) {
            // Removal needs the kind as well as the text to match, with case ignored in the text.
            // The right text with the wrong kind is a bad argument. Any action other than
            // LSAN_TAG_REMOVE adds a tag.
            const auto isMeant = [&](const LsanTag& known) { return known.kind == kind && isSame(known); };
            return std::erase_if(tags, isMeant) ? 0 : ISW_BAD_ARGUMENT;
        }
        // A tag cannot be of both kinds, and there is only one speed tag.
        if (!*tag || strlen(tag) > 8 || std::ranges::any_of(tags, isSame) ||
            (kind == LSAN_SPEED_TAG && std::ranges::count(tags, kind, &LsanTag::kind)))
            return ISW_BAD_ARGUMENT;
        // The room is that of the list which isw_get_lsan_tag fills, so a tag accepted here also
        // fits there. A duplicate is reported as a bad argument even when the list is full.
        if (tags.size() >= std::size(LsanTagList{}.tags))
            return noRoom;
        // The limit of 8 characters checked above is what bounds this copy.
        strcpy(tags.emplace_back(LsanTag{kind}).text, tag);
        return 0;
    });
}

int iswu_cli_get_alias_name_for_all_fabrics(IswList<IswAlias>** out)
{
    return withRouter(__func__, [&](Router& router) {
        std::vector<IswAlias> aliases;
        for (const auto& [fabricId, name] : router.aliases)
            snprintf(aliases.emplace_back(IswAlias{fabricId}).name, sizeof(IswAlias::name), "%s", name.c_str());
        *out = nullptr;
        // Without aliases the call succeeds with a null list, so callers have to look at the
        // pointer as well as the return code.
        return aliases.empty() ? 0 : handOver(aliases, out);
    });
}

int isw_set_alias_name(const IswAliasRequest* request)
{
    return withRouter(__func__, [&](Router& router) -> int {
        const auto& alias = request->alias;
        // An empty name deletes the alias, and it is an error if the fabric has none.
        if (!*alias.name)
            return router.aliases.erase(alias.fabricId) ? 0 : -77;
        // A name can belong to one fabric only. With fabric 50 called "servers", the same name for
        // fabric 60 is refused, but setting it again for 50 succeeds.
        for (const auto& [fabricId, name] : router.aliases)
            if (name == alias.name && fabricId != alias.fabricId)
                return ISW_BAD_ARGUMENT;
        router.aliases[alias.fabricId] = alias.name;
        return 0;
    });
}

int isw_get_proxy_pid(IswList<IswProxySlot>** out)
{
    return withRouter(__func__, [&](Router& router) {
        std::vector<IswProxySlot> slots;
        for (const auto& [device, slot] : router.proxySlots)
            std::ranges::copy(device.second, slots.emplace_back(IswProxySlot{device.first, {}, slot}).wwn);
        return handOver(slots, out);
    });
}

int isw_create_proxy_pid(uint16_t fabricId, const uint8_t wwn[8], uint32_t slot)
{
    return withRouter(__func__, [&](Router& router) -> int {
        // Within a fabric a slot belongs to one device. If 0xf001 is taken in fabric 50, another
        // device there cannot have it, while fabric 60 may use it independently. The device's own
        // entry is skipped, so it does not conflict with itself.
        for (const auto& [device, taken] : router.proxySlots)
            if (device.first == fabricId && taken == int32_t(slot) && device.second != wwnAt(wwn))
                return ISW_BAD_ARGUMENT;
        // Replacing the slot would change the address of an imported device, so even the same slot
        // is refused until the import ends.
        if (isActiveProxy(router, fabricId, wwnAt(wwn)))
            return ISW_BUSY;
        router.proxySlots[{fabricId, wwnAt(wwn)}] = int32_t(slot);
        return 0;
    });
}

int isw_remove_proxy_pid(uint16_t fabricId, const uint8_t wwn[8])
{
    return withRouter(__func__, [&](Router& router) -> int {
        if (isActiveProxy(router, fabricId, wwnAt(wwn)))
            return ISW_BUSY;
        return router.proxySlots.erase({fabricId, wwnAt(wwn)}) ? 0 : noSuchEntry;
    });
}

int isw_get_xlate_attributes(uint16_t fabricId, uint16_t otherFabricId, IswList<IswTranslateDomain>** out)
{
    return withRouter(__func__, [&](Router& router) {
        std::vector<IswTranslateDomain> domains;
        // Works on a copy: the owner is shown as 0 while the domain is not presented, but the
        // stored owner survives and shows again once the EX-port is back.
        for (IswTranslateDomain known : router.translateDomains) {
            if (!isPresented(router, known))
                known.ownerDomain = 0;
            // A fabric id of 0 matches every fabric, separately for either side.
            if ((!fabricId || known.fabricId == fabricId) && (!otherFabricId || known.otherFabricId == otherFabricId))
                domains.push_back(known);
        }
        return handOver(domains, out);
    });
}

int isw_create_xlate_attributes(uint16_t fabricId, uint16_t otherFabricId, uint8_t domain, int change)
{
    return withRouter(__func__, [&](Router& router) -> int {
        const auto found = findTranslateDomain(router, fabricId, otherFabricId);
        const bool exists = found != router.translateDomains.end();
        if (exists && !change)
            return ISW_BUSY;
        // Translate domains seen by the same fabric need distinct domain ids. The pair itself is
        // left out, so it can be given its present id again. If 50 to 60 uses 200, then 50 to 70
        // cannot, but 60 to 50 can.
        const auto hasThatId = [&](const IswTranslateDomain& known) {
            return known.fabricId == fabricId && known.otherFabricId != otherFabricId && known.domain == domain;
        };
        if (fabricId == otherFabricId || std::ranges::any_of(router.translateDomains, hasThatId))
            return ISW_BAD_ARGUMENT;
        // Adding an entry may move the vector's elements and so invalidate the iterator, which is
        // why it is used only if the pair exists.
        auto& entry =
            exists ? *found : router.translateDomains.emplace_back(IswTranslateDomain{fabricId, otherFabricId});
        entry.preferredDomain = entry.domain = domain;
        return 0;
    });
}

int isw_remove_xlate_attributes(uint16_t fabricId, uint16_t otherFabricId)
{
    return withRouter(__func__, [&](Router& router) -> int {
        const auto found = findTranslateDomain(router, fabricId, otherFabricId);
        if (found == router.translateDomains.end())
            return noSuchEntry;
        // The EX-port to this fabric has to go offline before the entry can be removed, unless the
        // domain has no owner.
        if (isPresented(router, *found))
            return ISW_BUSY;
        router.translateDomains.erase(found);
        return 0;
    });
}

int isw_get_stalexds(uint16_t fabricId, IswList<IswStaleDomains>** out)
{
    return withRouter(__func__, [&](Router& router) -> int {
        if (router.exPorts.empty())
            return ISW_NO_EDGE_FABRICS;
        // Fabric 0 asks for all fabrics, so only a specific one must be connected.
        if (fabricId && exPortTo(router, fabricId) < 0)
            return ISW_NOT_CONNECTED;
        std::vector<int32_t> list{0}; // the number of fabrics, then their records
        for (const auto& [id, stale] : router.staleDomains) {
            // Deleting the last stale domain leaves an empty list behind, which must not count as
            // a fabric.
            if (stale.empty() || (fabricId && id != fabricId))
                continue;
            ++list[0];
            // The records vary in length, so they are laid out as plain integers: size, fabric,
            // then three values for each domain. Fabric 50 with the domains 210 and 211, owned by
            // 160 and 161, gives 1, 2, 50, 210, 160, 0, 211, 161 and the flags of 211.
            list.insert(list.end(), {int32_t(stale.size()), id});
            for (const auto& [domain, ownerDomain, flags] : stale)
                list.insert(list.end(), {domain, ownerDomain, flags});
        }
        if (list[0] == 0)
            return fabricId ? ISW_NOT_IN_FABRIC : ISW_NO_STALE_DOMAINS;
        *out = static_cast<IswList<IswStaleDomains>*>(malloc(list.size() * sizeof list[0]));
        if (!*out)
            return ISW_NO_MEMORY;
        memcpy(*out, list.data(), list.size() * sizeof list[0]);
        return 0;
    });
}

int isw_del_stalexd(uint16_t fabricId, uint16_t domain, IswStaleOwner** out)
{
    return withRouter(__func__, [&](Router& router) -> int {
        if (exPortTo(router, fabricId) < 0)
            return ISW_NOT_CONNECTED;
        for (const auto& known : router.translateDomains)
            if (known.fabricId == fabricId && known.domain == domain && isPresented(router, known))
                return ISW_DOMAIN_IN_USE;
        // This creates an empty list for a fabric that had none, which isw_get_stalexds skips.
        auto& stale = router.staleDomains[fabricId];
        const auto found = std::ranges::find(stale, domain, &IswStaleDomain::domain);
        if (found == stale.end())
            return ISW_NOT_IN_FABRIC;
        // A domain that belongs to another router stays in the list. The caller gets its owner
        // instead, and this is the only path that sets the output.
        if (found->flags & IswStaleDomain::REMOTE_OWNER) {
            *out = static_cast<IswStaleOwner*>(malloc(sizeof(IswStaleOwner)));
            if (!*out)
                return ISW_NO_MEMORY;
            **out = usedMemory<IswStaleOwner>();
            (*out)->domain = found->ownerDomain;
            return ISW_OTHER_OWNER;
        }
        stale.erase(found);
        return 0;
    });
}
