// Zorvant_FCLAG: the messages of its daemon, and reading FC LAGs.
#include "providers/ethernet/lag/fc_lag.h"

#include "platform/log.h"
#include "providers/ethernet/lag/classes.h"
#include "providers/ethernet/lag/port_channel.h"

namespace mox {

namespace {

constexpr Word<FcLagFault> faultTexts[] = {
    {"Invalid Input value", FcLagFault::InvalidInput},
    {"more than max number of member ports given in input", FcLagFault::TooManyGiven},
    {"Invalid slot / port value", FcLagFault::InvalidPort},
    {"Input port is not FC port", FcLagFault::NotFcPort},
    {"Invalid number ports given", FcLagFault::NoPortsGiven},
    {"Entered FCLAG is not present", FcLagFault::Absent},
    {"FCLAG name exceeds the maximum length of 31 character", FcLagFault::NameTooLong},
    {"FCLAG name cannot be NULL", FcLagFault::NameEmpty},
    {"Invalid Character in FCLAG name", FcLagFault::NameCharacters},
    {"Maximum FCLAG member port count reached. Cannot add new member", FcLagFault::Full},
    {"Entered port is already member of a FCLAG", FcLagFault::AlreadyMember},
    {"Entered FCLAG is already present", FcLagFault::Present},
    {"Entered port is not present in the given FCLAG", FcLagFault::NoMember},
    {"MAX FCLAG configuration reached on the switch", FcLagFault::TooManyLags},
    {"FCLAG add to switch failed", FcLagFault::NotAdded},
    {"FCLAG create failed due to VF port not available", FcLagFault::NoVirtualPort},
    {"FCLAG failed for config operation", FcLagFault::ConfigFailed},
    {"ICL port cannot be configured as FCLAG member port", FcLagFault::IclPort},
};

constexpr size_t memberTextSize = 48;
constexpr size_t countAt = 8;

struct Reply {
    int status;
    std::string data{};
};

Reply ask(FclagOperation operation, const RecordWriter& request)
{
    if (!request.ok())
        return {-1};
    FclagHeader header{{}, "fclag_util"};
    void* block = nullptr;
    int length = 0;
    const int status =
        fclagd_make_vyx_ipc_call(0, operation, request.str().data(), static_cast<int>(request.size()), &block, &length,
                                 operation == FCLAG_SHOW ? FCLAG_QUERY : FCLAG_CHANGE, &header);
    const Allocated<void> owner(block);
    return {status, block && length > 0 ? std::string(static_cast<const char*>(block), length) : ""};
}

Reply show(int32_t wanted, std::string_view name = {})
{
    return ask(FCLAG_SHOW, RecordWriter().i32(wanted).text(name, FclagShow::nameSize));
}

int32_t numberIn(uint32_t portId)
{
    const uint32_t kind = portId >> 28;
    return kind == 2 || kind == 5 ? static_cast<int32_t>(portId >> 7 & 0x1fff) : -1;
}

std::optional<FcLagRecord> readLag(RecordReader& reply)
{
    const int32_t number = numberIn(reply.u32());
    const int32_t virtualPort = reply.i32();
    const uint32_t members = reply.u32();
    FcLagRecord lag{number, virtualPort, reply.i32() != 0, reply.i32() != 0, reply.text(24), reply.text(32)};
    for (auto member : reply.records(FclagShow::memberSize, members))
        lag.members.push_back(memberText(member.text(memberTextSize)));
    if (!reply.ok())
        return std::nullopt;
    if (members == 0) // the reply always has space for at least one member
        reply.skip(FclagShow::memberSize);
    return lag;
}

// Like recordsIn(), but for records of different lengths.
std::optional<std::vector<FcLagRecord>> lagsIn(const Reply& reply)
{
    RecordReader reader(reply.data);
    const uint32_t count = reader.at(countAt).u32();
    std::vector<FcLagRecord> lags;
    while (lags.size() < count) {
        auto lag = readLag(reader);
        if (!lag)
            break;
        lags.push_back(std::move(*lag));
    }
    return reader.ok() || !lags.empty() ? std::optional(lags) : std::nullopt;
}

using LagGet = GetFrom<FcLagRecord>;

void getMembers(LagGet& get)
{
    if (!get.from.members.empty())
        get.maps(entriesNamed("port", get.from.members));
}

constexpr FillRule<FcLagRecord> rules[] = {
    {FCLAG_PONAME, showField<&FcLagRecord::name>},
    {FCLAG_POID, showField<&FcLagRecord::number>},
    {FCLAG_WWN, showField<&FcLagRecord::wwn>},
    {FCLAG_VFPORT, showField<&FcLagRecord::virtualPort>},
    {FCLAG_STATUS, showField<&FcLagRecord::isEnabled>},
    {FCLAG_LINKSTATUS, [](LagGet& get) { get.value(get.from.isUp ? "up" : "down"); }},
    {FCLAG_FCLAGMEMBERPORTS, getMembers},
};

} // namespace

void refuseFcLag(const ObjectRequest& request, FcLagFault fault)
{
    mox_err_vyx_print(request, MOX_AREA_FCLAG, wordOfValue(faultTexts, fault, ""), static_cast<int32_t>(fault));
}

bool fcLagExists(const std::string& name)
{
    int exists = 0, unused = 0;
    if (name.size() < FclagShow::nameSize)
        bestEffort(verify_fclag_exist(name.c_str(), &exists, &unused)); // the answer is in the arguments
    return exists;
}

void validate_fclag_name(const ObjectRequest& request, const std::string& name)
{
    if (!fcLagExists(name))
        refuseFcLag(request, FcLagFault::Absent);
}

FcLagRecord queryFcLag(const ObjectRequest& request, const std::string& name)
{
    validate_fclag_name(request, name);
    const auto reply = show(FclagShow::oneChannel, name);
    if (reply.status != 0)
        request.refuse(reply.status, "fclagd_make_vyx_ipc_call is failed");
    const auto lags = lagsIn(reply);
    if (!lags || lags->empty())
        request.refuse(-1, "Total number of fclag is = 0");
    return lags->front();
}

int changeFcLag(FclagOperation operation, const std::string& name, const std::string& member)
{
    RecordWriter request(96);
    request.i32(operation).i32(-1).at(16).text(name, FclagShow::nameSize).padded(member, memberTextSize);
    return ask(operation, request).status;
}

MOX_Result mox_GetFCLAGInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const std::string name(requiredKeyText(request, ZORVANT_FCLAG_PONAME_ID, "Missing key property: name"));
    return fillFrom(session, *instance, queryFcLag(request, name), rules);
}

MOX_Result mox_EnumerateFCLAGInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                      MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    const auto reply = show(FclagShow::allChannels);
    if (reply.status != 0)
        return list.error(libraryError(MOX_NOT_FOUND, "failed to get fclag info"));
    const auto lags = lagsIn(reply);
    if (!lags)
        return list.error(libraryError(MOX_NOT_FOUND, "TOTAL FClag entries are 0"));
    MOX_LOG(Info, "total fclags:%zu", lags->size());
    for (const auto& lag : *lags)
        list.add(lag, rules);
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

} // namespace mox
