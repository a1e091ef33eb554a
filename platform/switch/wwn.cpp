#include "platform/switch/wwn.h"

#include <algorithm>
#include <cstring>

#include "platform/result.h"
#include "platform/switch/switch_records.h"
#include "tarix/ad.h"
#include "tarix/em.h"
#include "tarix/switch.h"
#include "platform/text/numbers.h"

namespace mox {

Wwn seenByAdminDomain(const Wwn& wwn)
{
    Wwn seen{};
    ad_morph_sw_wwn(wwn.data(), seen.data(), 1, 0);
    return seen;
}

bool mox_isWWNLocal(const uint8_t* wwn)
{
    return wwn && memcmp(switchWwn().data(), wwn, sizeof(Wwn)) == 0;
}

bool mox_isWWNZero(const uint8_t* wwn)
{
    return !wwn || std::all_of(wwn, wwn + sizeof(Wwn), [](uint8_t byte) { return byte == 0; });
}

int32_t mox_string_to_wwn(const char* text, uint8_t wwn[8])
{
    constexpr size_t textLength = 23;
    memset(wwn, 0, sizeof(Wwn));
    if (!text)
        return 0;
    const size_t length = strlen(text);
    if (length != textLength)
        return length > 0 ? static_cast<int32_t>(length) : -1;
    const int status = std::min(wwnscanf(text, wwn), 0);
    if (status != 0)
        memset(wwn, 0, sizeof(Wwn));
    return status;
}

std::optional<Wwn> parseWwn(std::string_view text)
{
    Wwn wwn{};
    if (text.size() != 3 * wwn.size() - 1)
        return std::nullopt;
    for (size_t i = 0; i < wwn.size(); ++i) {
        const auto byte = parseNumber<uint8_t>(text.substr(3 * i, 2), 0, 0xff, 16);
        if (!byte || (i > 0 && text[3 * i - 1] != ':'))
            return std::nullopt;
        wwn[i] = *byte;
    }
    return wwn;
}

std::string wwnText(const uint8_t wwn[8])
{
    char text[24];
    wwnfmt_r(wwn, text, sizeof text);
    return text;
}

[[noreturn]] static void failToList()
{
    fail(MOX_NOT_FOUND, "Failure getting domain list", -1);
}

std::vector<uint8_t> fabricDomains()
{
    uint8_t list[257]{};
    fgetDomainLst(switchHandle(), list);
    return {list + 1, list + 1 + list[0]};
}

std::vector<Wwn> mox_GetSwitchList()
{
    const auto domains = fabricDomains();
    if (domains.empty())
        return {seenByAdminDomain(switchWwn())};
    std::vector<Wwn> switches;
    for (const uint8_t domain : domains) {
        if (Wwn wwn{}; ffabGetWwn(switchHandle(), domain, wwn.data()) >= 0) // it may have left the fabric
            switches.push_back(seenByAdminDomain(wwn));
    }
    if (switches.empty())
        failToList();
    return switches;
}

int32_t mox_GetChassisWWN(uint8_t wwn[8])
{
    constexpr int ofChassis = 3;
    constexpr int noneAllocated = -10;
    Wwn found{};
    if (const int status = em_GetSwitchWWN(0, found.data()); status != 0)
        return status;
    uint32_t offset = 0;
    const int status = hil_get_wwn_alloc(ofChassis, &offset);
    if (status != 0 && status != noneAllocated)
        return status;
    if (status == noneAllocated)
        offset = 0;
    // The offset is added to the lower half only, without a carry to the upper one.
    const uint32_t low = (uint32_t{found[4]} << 24 | found[5] << 16 | found[6] << 8 | found[7]) + offset;
    for (int i = 0; i < 4; ++i)
        found[4 + i] = static_cast<uint8_t>(low >> (24 - 8 * i));
    std::copy(found.begin(), found.end(), wwn);
    return status;
}

} // namespace mox
