// What the classes of FC routing share: errors and lists of the router service, and functions that show one of its
// records as an object.
#pragma once

#include <cstring>

#include "core/kit/enumeration.h"
#include "core/kit/fill_from.h"
#include "core/kit/required.h"
#include "platform/allocated.h"
#include "platform/switch/switch_records.h"
#include "platform/text/words.h"
#include "providers/common/service_errors.h"
#include "providers/fcr/fcr.h"
#include "tarix/isw_config.h"
#include "tarix/isw_fabrics.h"

namespace mox::fcr {

// ---- Errors

constexpr char notOnThisPlatform[] = "Not supported on this platform";
constexpr char noAnswer[] = "Internal error, cannot talk to FC Router daemon";
constexpr char onlyOnBaseSwitch[] = "Should be performed only on a base switch";
constexpr char invalidDomain[] = "Invalid domain value";

[[noreturn]] void refuseValue(const PropertyTurn&, const mox_obj_err_t&);

// Checks the arguments of an exported function, which any caller can get wrong.
inline void requireArguments(bool given, std::string_view text = {})
{
    if (!given)
        fail(MOX_INVALID_PARAMETER, text);
}

// ---- Values

// Reads a WWN. Gives no value for any other text.
std::optional<Wwn> scanWwn(std::string_view);

inline bool sameWwn(const uint8_t* a, const uint8_t* b)
{
    return memcmp(a, b, sizeof(Wwn)) == 0;
}

std::string ipv6Text(const uint8_t address[16]);

// The ports of the current logical switch that are EX-ports, in ascending order. Unlike portsWhere(), this also looks
// above userPortLimit().
std::vector<int32_t> activeExPorts();

// ---- Lists

// The records that a call of the router service returned; empty when the call failed.
template <typename Record>
class Listing {
public:
    // Calls the service with these arguments, followed by where to put the list.
    template <typename Call, typename... Arguments>
    explicit Listing(Call* call, Arguments... arguments)
    {
        IswList<Record>* given = nullptr;
        status = call(arguments..., &given);
        list.reset(given);
    }

    bool missing() const { return status != 0 || !list; }
    int32_t failure() const { return status != 0 ? status : -1; } // the error code, when missing() is true

    bool empty() const { return size() == 0; }
    size_t size() const { return end() - begin(); }
    const Record* begin() const { return missing() ? nullptr : list->begin(); }
    const Record* end() const { return missing() ? nullptr : list->end(); }

    // The first record that passes the test, or NULL.
    template <typename Test>
    const Record* find(Test test) const
    {
        const auto* found = std::find_if(begin(), end(), test);
        return found == end() ? nullptr : found;
    }

    int32_t status;

private:
    Allocated<IswList<Record>> list;
};

// The translate domains between two fabrics. Fabric 0 stands for every fabric.
inline Listing<IswTranslateDomain> translateDomains(uint16_t fabricId = 0, uint16_t otherFabricId = 0)
{
    return Listing<IswTranslateDomain>(isw_get_xlate_attributes, fabricId, otherFabricId);
}

// Whether a front domain presents the translate domain to its fabric. If not, it is only configured.
inline bool isPresented(const IswTranslateDomain& domain)
{
    return isDomain(domain.ownerDomain) && !mox_isWWNZero(domain.wwn);
}

// ---- Objects that show a record

// Adds all properties of the class to the object, and fills them.
template <typename Record, typename Rules>
MOX_Result fillAllFrom(MOX_Session* session, MOX_Instance& instance, const Record& record, const Rules& rules)
{
    check(MOX_AddAllProperties(session, &instance));
    return fillFrom(session, instance, record, rules);
}

// An object with only the key of a switch, which may be in any fabric.
InstancePtr switchKey(MOX_Session*, const uint8_t* targetWwn, const uint8_t switchWwn[8]);

} // namespace mox::fcr
