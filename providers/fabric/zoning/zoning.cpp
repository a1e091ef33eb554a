#include "providers/fabric/zoning/zoning.h"

#include <cstdlib>

#include "core/kit/list_values.h"
#include "core/kit/required.h"
#include "platform/log.h"
#include "platform/text/words.h"

namespace mox {
namespace {

constexpr size_t longestName = 64;
constexpr size_t longestMember = 65;
constexpr size_t longestAliasMember = 33;
constexpr int32_t mostSingleObjects = 29999; // requests with more objects create them in bulk

// Whether a member is a WWN that no device has. The zoning service marks peer zones with such members.
bool isReservedWwn(std::string_view member)
{
    return member.starts_with('0') && member.find(':') != member.npos;
}

bool hasNoText(const MOX_ValueMapEntry& entry)
{
    return textOfEntry(entry).empty();
}

bool saysNameExists(int32_t result, const ZoneRestStatus& status)
{
    return result == ZONING_NAME_EXISTS || status.rc == ZONING_STATUS_NAME_EXISTS;
}

// The zoning service's error for an object, as a single line for REST clients.
mox_obj_err_t zoningError(const MOX_Session& session, int32_t code, const ZoneRestStatus& status)
{
    std::string message(status.message, strnlen(status.message, sizeof status.message));
    if (isRestSession(session))
        message = REST_errorTagFormat(message, sizeof status.message);
    return platformError(code, message, MOX_ERROR, MOX_AREA_ZONE);
}

std::string readName(const ZoningRequest& request, const ZoningClass& kind)
{
    return std::string(
        requiredWithin(request, kind.name, longestName, "Missing Key attribute in the request", kind.nameTooLong));
}

} // namespace

ZoningRequest::ZoningRequest(MOX_Session* session, MOX_Instance* instance, int32_t opcode)
    : ObjectRequest(session, *instance, opcode), handle(session->asyncId)
{
}

ZoneRestStatus* ZoningRequest::newStatus()
{
    status = {};
    return &status;
}

void ZoningRequest::check(int32_t result) const
{
    if (result != 0)
        refuse(zoningError(*session, result, status));
}

std::optional<int64_t> ZoningRequest::agreed(const VersionPair& pair, const char* conflict) const
{
    return pair.agreed(*this, MOX_NO_RESOURCES, conflict);
}

// ---- Members

bool isMember(const MOX_ValueMapEntry& entry, std::string_view kind)
{
    const auto member = textOfEntry(entry);
    return matchesWord(idOfEntry(entry), kind, Match::LeadingAnyCase) && member.size() <= longestMember &&
           member.find(';') == member.npos;
}

void appendMember(std::string& members, const MOX_ValueMapEntry& member)
{
    members.append(members.empty() ? "" : ";").append(textOfEntry(member));
}

const char* orNull(const std::string& members)
{
    return members.empty() ? nullptr : members.c_str();
}

ZoningListRequest::ZoningListRequest(MOX_Session* session, MOX_Instance* instance, int32_t opcode,
                                     const ZoningClass& kind)
    : ZoningRequest(session, instance, opcode), kind(kind), name(readName(*this, kind))
{
}

std::span<const MOX_ValueMapEntry> ZoningListRequest::entries() const
{
    const auto* property = find(instance, kind.members);
    return property ? mapsOf(*property) : std::span<const MOX_ValueMapEntry>();
}

std::vector<MOX_ValueMapEntry> ZoningListRequest::members() const
{
    const auto given = entries();
    std::vector<MOX_ValueMapEntry> members(given.begin(), given.end());
    if (hasMembers())
        std::erase_if(members, hasNoText);
    return members;
}

bool ZoningListRequest::hasMembers() const
{
    return !std::ranges::all_of(entries(), hasNoText);
}

void ZoningListRequest::requireMembers() const
{
    if (!entries().data())
        refuse(MOX_MISSING_KEY, kind.membersMissing);
}

std::optional<std::string> ZoningListRequest::memberText() const
{
    std::string text;
    for (const auto& member : members()) {
        if (!isMember(member, kind.memberKind) ||
            (kind.type == ZONING_ALIAS && textOfEntry(member).size() > longestAliasMember) ||
            (kind.type != ZONING_CONFIGURATION && isReservedWwn(textOfEntry(member))))
            return {};
        appendMember(text, member);
    }
    return text;
}

// ---- Changes

int32_t ZoningListRequest::create(const std::string& members)
{
    if (session->objectCount > mostSingleObjects)
        return createInBulk(members);
    const int32_t result = createOnce(members);
    return saysNameExists(result, status) ? add(members) : result;
}

int32_t ZoningListRequest::add(const std::string& members)
{
    const auto creation = status;
    return ofExisting(creation, groupAdd_restapi(kind.type, name.c_str(), orNull(members), newStatus(), 0, handle));
}

// Creates the list. An existing list is deleted first, so that it has only the new members.
int32_t ZoningListRequest::replace(const std::string& members)
{
    const int32_t result = createOnce(members);
    if (result == ZONING_SAME_MEMBERS && (kind.type == ZONING_CONFIGURATION || !saysNameExists(result, status)))
        return 0;
    if (!saysNameExists(result, status))
        return result;
    const auto creation = status;
    const int32_t removal = ofExisting(creation, groupDelete_restapi(kind.type, name.c_str(), newStatus(), handle));
    return removal != 0 ? removal : createOnce(members);
}

int32_t ZoningListRequest::remove(const std::string& members)
{
    return groupRemove_restapi(kind.type, name.c_str(), members.c_str(), newStatus(), handle);
}

int32_t ZoningListRequest::removeList()
{
    return groupDelete_restapi(kind.type, name.c_str(), newStatus(), handle);
}

int32_t ZoningListRequest::createOnce(const std::string& members)
{
    return groupCreate_restapi(kind.type, name.c_str(), orNull(members), newStatus(), handle);
}

// Creates all objects of the request in one call, and reports the result on each of them.
int32_t ZoningListRequest::createInBulk(const std::string& members)
{
    auto* object = &instance;
    ZoneBulkStatusEntry* entries = nullptr;
    int32_t count = 0;
    const int32_t result = groupCreateBulk_restapi(kind.type, name.c_str(), orNull(members), newStatus(), handle,
                                                   session->objectCount, &object, &entries, &count);
    zoneSetBulkStatus(session, entries, count);
    return result;
}

// The result of a change to a list whose creation failed because the name was taken. When the name belongs to another
// type of list, the error of the creation is returned.
int32_t ZoningListRequest::ofExisting(const ZoneRestStatus& creation, int32_t result)
{
    if (result != ZONING_OTHER_TYPE || creation.rc == 0)
        return result;
    status = creation;
    return creation.rc;
}

void zoneSetBulkStatus(MOX_Session* session, ZoneBulkStatusEntry* entries, int32_t count)
{
    MOX_LOG(Trace, "nEntries %d, status %p", count, static_cast<void*>(entries));
    if (!entries)
        return;
    for (const ZoneBulkStatusEntry& entry : std::span(entries, std::max(count, 0))) {
        const auto error = zoningError(*session, entry.status.rc, entry.status);
        MOX_LOG(Trace, "object %p err %s", static_cast<void*>(entry.object), error.platform.desc);
        if (entry.object)
            addOperationError(session, *entry.object, MOX_OP_SET, error);
    }
    free(entries);
}

// ---- Configurations and aliases

static std::string readMembers(const ZoningListRequest& request)
{
    const auto text = request.memberText();
    if (!text)
        request.refuse(MOX_INVALID_PARAMETER, request.kind.memberInvalid);
    return *text;
}

MOX_Result createZoningList(MOX_Session* session, MOX_Instance* instance, const ZoningClass& kind)
{
    ZoningListRequest request(session, instance, MOX_OP_CREATE, kind);
    request.requireMembers();
    request.check(request.create(readMembers(request)));
    return success();
}

MOX_Result setZoningList(MOX_Session* session, MOX_Instance* instance, const ZoningClass& kind)
{
    ZoningListRequest request(session, instance, MOX_OP_SET, kind);
    if (!request.hasMembers())
        request.refuse(MOX_MISSING_KEY, kind.membersEmpty);
    request.check(request.replace(readMembers(request)));
    return success();
}

MOX_Result deleteZoningList(MOX_Session* session, MOX_Instance* instance, const ZoningClass& kind)
{
    ZoningListRequest request(session, instance, MOX_OP_DELETE, kind);
    const bool isWhole = request.entries().empty();
    request.check(isWhole ? request.removeList() : request.remove(readMembers(request)));
    return success();
}

MOX_Result leaveZoningOut(MOX_Instance* instance)
{
    showOnlyKeys(*instance);
    return success();
}

} // namespace mox
