#include "providers/fabric/admin_domains/admin_domains.h"

#include <mox/async.h>

#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "providers/fabric/admin_domains/classes.h"
#include "tarix/zoning.h"

namespace mox {
namespace {

constexpr char missingKey[] = "Missing one or more key properties";
constexpr int32_t nameTooLong = -104;

// The keys "id" and "name" of an Admin Domain are the same in every class that has them.
std::optional<int32_t> givenNumber(const ObjectRequest& request)
{
    const auto number = findInteger(request.instance, ZORVANT_AD_ID_ID);
    if (number > physicalFabric)
        request.refuse(MOX_FAILED, "Invalid AD identifier");
    return number;
}

std::string givenName(const ObjectRequest& request)
{
    const auto name = request.requiredText(ZORVANT_AD_NAME_ID, missingKey);
    if (name.size() >= adNameSize)
        request.refuse(nameTooLong, missingKey);
    return std::string(name);
}

std::vector<std::string> itemsOf(int32_t count, const char* text)
{
    return splitList(count != 0 && text ? text : "", ";");
}

} // namespace

bool isADZero(std::string_view name)
{
    return name.starts_with("AD0") || name.starts_with('0');
}

bool isADPhysical(std::string_view name)
{
    return name.starts_with("AD255") || name.starts_with("255");
}

mox_obj_err_t mox_getADError(int32_t code, const char* otherwise)
{
    const char* text = zn_strError(code);
    return platformError(code, text ? text : otherwise ? otherwise : "AD Error", MOX_ERROR, MOX_AREA_ADMIN_DOMAIN);
}

AdSource mox_getADTxnSource(const MOX_Instance* instance)
{
    // mox_getTxnSource numbers the copies in the opposite order to AdSource.
    constexpr int32_t effective = 1, transaction = 3;
    const auto name = instance ? findText(*instance, ZORVANT_AD_SOURCE_ID) : std::nullopt;
    const int32_t code = name ? mox_getTxnSource(name->data()) : -1;
    return code == effective ? AD_EFFECTIVE : code == transaction ? AD_TRANSACTION : AD_DEFINED;
}

std::vector<uint8_t> adminDomainsOf(AdSource source)
{
    uint8_t list[257]{};
    if (const int status = adGetAdList(list, source); status < 0)
        fail(MOX_NOT_FOUND, "Failure getting AD list", status);
    return {list + 1, list + 1 + list[0]};
}

int32_t mox_validateADInstance(const ObjectRequest& request)
{
    if (!isADCapable())
        request.refuse(MOX_FAILED, "Admin Domain feature is not enabled");
    if (const auto number = givenNumber(request))
        return *number;
    const auto name = givenName(request);
    uint8_t number = 0;
    int status = adGetNumFromName(name.c_str(), AD_TRANSACTION, &number);
    if (status < 0)
        status = adGetNumFromName(name.c_str(), AD_DEFINED, &number);
    if (status < 0)
        request.refuse(mox_getADError(status, "Unable to retrieve ad number from name"));
    return number;
}

std::string mox_getADNameFromRequest(const ObjectRequest& request)
{
    const auto number = givenNumber(request);
    return number ? std::to_string(*number) : givenName(request);
}

void requirePhysicalFabric(const ObjectRequest& request)
{
    if (getMyADId() != physicalFabric)
        request.refuse(MOX_FAILED, "Operation not permitted");
}

void requireNewName(const ObjectRequest& request, std::string_view name)
{
    if (isADZero(name))
        request.refuse(MOX_FAILED, "Cannot rename AD0");
    if (isADPhysical(name))
        request.refuse(MOX_FAILED, "Cannot rename physical fabric");
    if (name.size() >= adNameSize)
        request.refuse(MOX_INVALID_PARAMETER, "Unable to rename AD");
}

StoredMembers readMembers(int32_t adminDomain, AdSource source)
{
    AdMembers* answer = nullptr;
    const int status = adGetMembers(adminDomain, source, &answer);
    const Allocated<AdMembers> members(answer);
    if (status < 0 || !members)
        return {status};
    return {status,
            MemberLists{itemsOf(members->switchCount, members->switches), itemsOf(members->portCount, members->ports),
                        itemsOf(members->deviceCount, members->devices)}};
}

bool mox_isDomainPortPair(std::string_view text)
{
    const auto comma = text.find(',');
    return comma != text.npos && parseNumber(text.substr(0, comma), 0) && parseNumber(text.substr(comma + 1), 0);
}

} // namespace mox
