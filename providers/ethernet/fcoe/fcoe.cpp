#include "providers/ethernet/fcoe/fcoe.h"

#include "core/kit/required.h"
#include "providers/common/flag_answer.h"

namespace mox {

namespace {

FcoeLogin readLogin(RecordReader record)
{
    return {record.u32(), record.at(10).text(80), record.text(24), record.text(20), record.text(54)};
}

FcoeInterface readInterface(RecordReader record)
{
    FcoeInterface found{record.u32(), record.at(60).text(128)};
    record.at(260);
    for (auto& counter : found.counters)
        counter = record.u32();
    return found;
}

} // namespace

RecordWriter fcoeRequest(FcoeQuery query, int32_t ports)
{
    return EthernetMessages::fcoeQuery.record().i32(static_cast<int32_t>(query)).i32(ports);
}

EthernetReply askFcoe(const RecordWriter& request)
{
    return askEthernetService(EthernetMessages::fcoeQuery, request);
}

EthernetReply askLoginsOf(std::string_view interface)
{
    return askFcoe(fcoeRequest(FcoeQuery::LoginsOfInterface).at(20).text(interface, fcoeNameSize));
}

mox_obj_err_t fcoeServiceError(const EthernetReply& reply)
{
    auto error = serviceError(reply.status, reply.errorText(), MOX_AREA_FCOE);
    error.platform.index = reply.error.number;
    return error;
}

std::optional<std::vector<FcoeLogin>> loginsIn(const EthernetReply& reply)
{
    return recordsIn(reply, fcoeCountAt, 12, 188, readLogin);
}

std::optional<std::vector<FcoeInterface>> interfacesIn(const EthernetReply& reply)
{
    return recordsIn(reply, fcoeCountAt, 16, 324, readInterface);
}

void mox_FillFcoeLoginForInterface(PropertyGet& get, const std::string& interface)
{
    const auto reply = askLoginsOf(interface);
    if (reply.status != 0)
        return showUnread(get, libraryError(reply.status, "failed to get fcoe-login details"));
    std::vector<std::string> addresses;
    for (const auto& login : loginsIn(reply).value_or(std::vector<FcoeLogin>()))
        addresses.push_back(login.sessionMac);
    if (!addresses.empty())
        get.texts(addresses);
}

void mox_FillFcoeFcfMacForInterface(PropertyGet& get, const std::string& interface)
{
    constexpr size_t countAt = 40, firstAt = 44, recordSize = 80;
    const auto reply = askFcoe(fcoeRequest(FcoeQuery::ForwardersOfInterface).at(16).text(interface, fcoeNameSize));
    if (reply.status != 0)
        return showUnread(get, libraryError(reply.status, "failed to get fcoe-fcf-mac-address details"));
    const auto addresses = recordsIn(
        reply, countAt, firstAt, recordSize, +[](RecordReader record) { return record.at(60).text(20); });
    if (addresses && !addresses->empty())
        get.texts(*addresses);
}

std::string fcoeKey(const ObjectRequest& request, const MOX_PropertyDesc& key, int32_t opcodeIfMissing,
                    std::string_view missing)
{
    const auto name = findText(request.instance, key);
    if (!name)
        refuseAs(request, opcodeIfMissing, libraryError(MOX_MISSING_KEY, missing));
    if (name->empty())
        refuseObject(request, MOX_MISSING_KEY, "key resource is empty");
    return std::string(*name);
}

std::optional<std::string> interfaceInIndex(const ObjectRequest& request, const MOX_PropertyDesc& key,
                                            std::initializer_list<std::string_view> ids)
{
    const auto* index = find(request.instance, key);
    if (!index || mapsOf(*index).empty())
        refuseProperty(request, key, libraryError(MOX_MISSING_KEY, "Missing key property: Index"));
    for (const auto& entry : mapsOf(*index)) {
        if (std::ranges::any_of(ids, [&](std::string_view id) { return isNamed(entry, id); }))
            return std::string(textOfEntry(entry));
    }
    return std::nullopt;
}

mox_obj_err_t numberedError(int32_t number, int32_t code, std::string_view text)
{
    auto error = libraryError(code, text);
    error.library.index = number;
    return error;
}

FcoeOutcome provisionRefusal(FcoeCode code)
{
    return {code, true, ethernetErrorText(EthernetMessages::fcoeProvision, code)};
}

FcoeOutcome sendProvision(const std::string& name, FcoeCarrier carrier, bool enable, bool inUcsMode)
{
    enum : uint32_t { addInterface = 2, removeInterface = 8, addChannel = 16, removeChannel = 32 };
    auto request = EthernetMessages::fcoeProvision.record();
    if (carrier == FCOE_ON_CHANNEL)
        request.u32(enable ? addChannel : removeChannel);
    else
        request.u32(enable ? addInterface : removeInterface);
    request.text(name, fcoeNameSize).at(296).u32(inUcsMode);
    const auto reply = askEthernetService(EthernetMessages::fcoeProvision, request);
    return reply.status < 0 ? FcoeOutcome{reply.status, true, reply.errorText()} : FcoeOutcome{reply.status};
}

FcoeOutcome changeProvision(const std::string& name, FcoeCarrier carrier, bool enable, int32_t mode)
{
    const bool isProvisioned = validate_fcoe_provision(name.c_str(), carrier) == FCOE_PROVISIONED ||
                               (!enable && ucid_get_fcoe_provision_for_intf(name.c_str()) != 0);
    if (enable != isProvisioned)
        return sendProvision(name, carrier, enable, enable && mode == FCOE_UCS_MODE);
    char text[128]{};
    const int code = enable ? mox_validate_fcoe_mode(name.c_str(), carrier, mode, text, sizeof text) : 0;
    return {code, code != 0, std::string(textOfField(text))};
}

void requireFcoeParameters(const ObjectRequest& request, int32_t area, int32_t enable, int32_t mode)
{
    char text[128]{};
    if (const int code = mox_validate_fcoe_provision_parameters(enable, mode, 0, text, sizeof text))
        mox_err_vyx_print(request, area, textOfField(text), code);
}

} // namespace mox
