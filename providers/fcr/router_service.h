// What the classes of FC routing share: the router's lists and errors, and objects that show one of its records.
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

// Of the router's area. A record with code 0 would not reach the client, so that becomes MOX_FAILED.
mox_obj_err_t routerError(int32_t code, std::string_view text);
// Of a call that has failed or has given no list.
mox_obj_err_t readError(int32_t code, std::string_view text, std::string_view ifNotRunning);

constexpr char notRunning[] = "FC Router daemon is not running";
constexpr char notOnThisPlatform[] = "Not supported on this platform";
constexpr char noAnswer[] = "Internal error, cannot talk to FC Router daemon";
constexpr char onlyOnBaseSwitch[] = "Should be performed only on a base switch";
constexpr char invalidFabricId[] = "Invalid Fabric ID. Enter a valid Fabric ID in the range [1-128]";
constexpr char invalidDomain[] = "Invalid domain value";

[[noreturn]] void refuseValue(const PropertyTurn&, const mox_obj_err_t&);

// Slots are exported, so their arguments can be anything.
inline void requireArguments(bool given, std::string_view text = {})
{
    if (!given)
        fail(MOX_INVALID_PARAMETER, text);
}

// ---- Values

constexpr bool isFabricId(int64_t number)
{
    return number >= 1 && number <= 128;
}

constexpr bool isDomain(int64_t number)
{
    return number >= 1 && number <= 239;
}

// Nothing for a text that is no WWN.
std::optional<Wwn> scanWwn(std::string_view);

inline bool sameWwn(const uint8_t* a, const uint8_t* b)
{
    return memcmp(a, b, sizeof(Wwn)) == 0;
}

std::string ipv6Text(const uint8_t address[16]);

// The ports of the current logical switch that are EX-ports, in ascending order.
std::vector<int32_t> activeExPorts();

// ---- Lists

// What a call of the router service has listed; empty when it has failed.
template <typename Record>
class Listing {
public:
    // The call gets these arguments, then where to put the array and its length.
    template <typename Call, typename... Arguments>
    explicit Listing(Call* call, Arguments... arguments)
    {
        Record* given = nullptr;
        int length = 0;
        status = call(arguments..., &given, &length);
        records.reset(given);
        count = missing() ? 0 : static_cast<size_t>(std::max(length, 0));
    }

    bool missing() const { return status != 0 || !records; }
    int32_t failure() const { return status != 0 ? status : -1; } // of a list that is missing

    bool empty() const { return count == 0; }
    size_t size() const { return count; }
    const Record* begin() const { return records.get(); }
    const Record* end() const { return begin() + count; }

    // The first that passes the test, or NULL.
    template <typename Test>
    const Record* find(Test test) const
    {
        const auto* found = std::find_if(begin(), end(), test);
        return found == end() ? nullptr : found;
    }

    int32_t status;

private:
    Allocated<Record> records;
    size_t count;
};

// Fabric 0 is every fabric.
inline Listing<IswTranslateDomain> translateDomains(uint16_t fabricId = 0, uint16_t otherFabricId = 0)
{
    return Listing<IswTranslateDomain>(isw_get_xlate_attributes, fabricId, otherFabricId);
}

// Whether a front domain presents it to its fabric; else it is only configured.
inline bool isPresented(const IswTranslateDomain& domain)
{
    return isDomain(domain.ownerDomain) && !mox_isWWNZero(domain.wwn);
}

// ---- Objects that show a record

// As fillFrom(), after the object has been given all properties of its class.
template <typename Record, typename Rules>
MOX_Result fillAllFrom(MOX_Session* session, MOX_Instance& instance, const Record& record, const Rules& rules)
{
    check(MOX_AddAllProperties(session, &instance));
    return fillFrom(session, instance, record, rules);
}

// The key of a switch of any fabric.
InstancePtr switchKey(MOX_Session*, const uint8_t* targetWwn, const uint8_t switchWwn[8]);

} // namespace mox::fcr
