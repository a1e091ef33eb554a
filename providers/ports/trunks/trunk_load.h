// What the classes that show a trunk share: the platform's record of its load, and its lists of members.
#pragma once

#include <cmath>

#include "platform/ports/trunks.h"
#include "providers/ports/port_objects.h"
#include "tarix/trunk.h"

namespace mox {

class TrunkGet : public PropertyGet {
public:
    using PropertyGet::PropertyGet;

    TrunkPerfRecord load{};
};

// Clients get the low 16 bits of the bandwidth's whole part, whatever type the class declares.
inline void answerBandwidth(PropertyGet& get, double bandwidth)
{
    const double whole = std::isnan(bandwidth) ? INT32_MIN : std::clamp<double>(bandwidth, INT32_MIN, INT32_MAX);
    get.valueAs(mox_ptype_uint16, static_cast<uint16_t>(static_cast<int32_t>(whole)));
}

template <typename Get>
void getBandwidth(Get& get)
{
    answerBandwidth(get, get.load.bandwidth);
}

// Answers with a field of the load, converted to the type of the property.
template <auto field, typename Get>
void getLoad(Get& get)
{
    if (get.descriptor().type == mox_ptype_real32)
        get.value(static_cast<float>(get.load.*field));
    else
        get.value(get.load.*field);
}

inline std::vector<std::string> wwnTexts(std::span<const TrunkMember> members)
{
    std::vector<std::string> texts;
    for (const auto& member : members)
        texts.push_back(wwnText(member.wwn.data()));
    return texts;
}

inline const mox_obj_err_t noTrunkMembers = libraryError(MOX_FAILED, "cannot get trunk members");

} // namespace mox
