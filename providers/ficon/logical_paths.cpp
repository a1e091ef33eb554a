// Zorvant_FICONLP, and Zorvant_ReportingPath for older clients: the logical paths between channels and the CUP.
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/big_endian.h"
#include "platform/events.h"
#include "providers/ficon/classes.h"
#include "providers/ficon/ficon.h"

using namespace mox;

namespace {

// Raised by mox_SetLPInstance once the library has accepted the change, with the link address and
// the channel image as arguments.
constexpr uint32_t reportingPathChanged = 0x10230029;

// portAddress and channelImage together form the key of a path. requiredReportingPath fills in
// just these two, so in the key that it returns both states are zero and say nothing about the
// real path.
struct LogicalPath {
    uint32_t portAddress;
    uint32_t channelImage;
    uint8_t state;
    uint8_t reportingState;
};

// `exists` is false when the library gave no buffer at all. whyNoPaths uses it to tell that case
// from a table without entries.
struct PathTable {
    int32_t status;
    bool exists;
    std::vector<LogicalPath> paths;
};

PathTable mox_getLogicalPathList(FicuClient client)
{
    // The count stands at byte 8 and the entries start at byte 60, so entry 2 (counted from 0)
    // starts at 60 + 2 * 24 = 108. In an entry, the port address and the channel image come first,
    // and the two state bytes are at 16 and 17.
    constexpr size_t countPlace = 8, headerSize = 60, entrySize = 24, statesPlace = 16;
    uint32_t length = 0;
    void* bytes = nullptr;
    const int32_t status = ficu_lp_info_get_ipc_call(client, &length, &bytes);
    // Takes the buffer over before the status is looked at, so that it has an owner on the failure
    // path too.
    const Allocated<void> owner(bytes);
    PathTable table{status, bytes != nullptr, {}};
    // After a failed call the reader gets a length of 0, whatever the library left in `length`, so
    // no entry is read from the buffer.
    RecordReader reader(bytes, status == 0 ? length : 0);
    const int32_t count = std::max(reader.at(countPlace).i32(), 0);
    // The reads move the entry's reader forward. They depend on the order of the fields in
    // LogicalPath, since a braced list is evaluated from left to right; reordering the struct
    // would mix up the values.
    for (auto entry : reader.at(headerSize).records(entrySize, count))
        table.paths.push_back({entry.u32(), entry.u32(), entry.at(statesPlace).u8(), entry.u8()});
    return table;
}

// Makes the path with this key the current reporting path and returns the library's code, 0 for
// success. It needs the whole port address: a caller that has a link address shifts it first, as
// 0x5A29 to 0x5A2900.
int32_t makeReportingPath(FicuClient client, uint32_t portAddress, uint32_t channelImage)
{
    uint32_t length = FICU_REPORTING_REQUEST_SIZE;
    RecordWriter request(length);
    request.u32(length).i32(client).u32(0).u32(portAddress).u32(channelImage);
    return ficu_lp_reporting_path_set_ipc_call(&length, request.str().data());
}

// ---- Zorvant_FICONLP

constexpr FillRule<LogicalPath> pathRules[] = {
    {FICONLP_LINKADDRESS, [](auto& get) { get.value(format("0x%04x", linkAddressOf(get.from.portAddress))); }},
    {FICONLP_CHID, [](auto& get) { get.value(format("0x%02x", get.from.channelImage).substr(0, 4)); }},
    {FICONLP_OPERATIONALSTATE,
     [](auto& get) {
         get.value(textFrom<10>([&](char* text, int size) { ficu_get_oper_state_desc(get.from.state, text, size); }));
     }},
    {FICONLP_REPORTINGPATHSTATE,
     [](auto& get) {
         get.value(textFrom<64>(
             [&](char* text, int size) { ficu_get_rpt_path_state_desc(get.from.reportingState, text, size); }));
     }},
};

// The link address here is the port address without its low byte, so it has to be compared with
// linkAddressOf(portAddress), not with the port address itself.
struct PathKey {
    uint32_t linkAddress;
    uint32_t channelImage;
};

// Reads the key of a Zorvant_FICONLP request. The FMS mode is tested first, so with the mode off a
// request is refused for that reason even if its key is malformed.
PathKey requiredPath(const ObjectRequest& request)
{
    if (ficu_fmsmode_get() <= 0)
        request.refuse(ficonError(FICU_FMS_OFF, mox_ficon_get_error_str(FICU_FMS_OFF)));
    // Just the wording of the error depends on the operation; two digits are required in both
    // cases.
    const HexKey channelImageKey = {"Channel Image ID", 2,
                                    request.opcode == MOX_OP_GET
                                        ? "must contain two hex characters and leading 0x i.e. (0x5A)"
                                        : "contain two hex characters and leading 0x (i.e. 0x5A)"};
    // The link address is checked before the channel image, so a request with two bad keys gets
    // the error for the link address.
    return {requiredHex(request, ZORVANT_FICONLP_LINKADDRESS_ID, linkAddressKey),
            requiredHex(request, ZORVANT_FICONLP_CHID_ID, channelImageKey)};
}

// ---- Zorvant_ReportingPath

constexpr uint8_t pathIsReset = 0x2;
// Keeps the low three bits of the reporting state: 0x0a is shown as 2.
constexpr uint8_t reportingStateBits = 0x7;

// The state is a yes or no here, and true means that the path is not reset: 0x1 gives true, 0x3
// gives false. Zorvant_FICONLP shows the library's texts for the same two bytes instead.
constexpr FillRule<LogicalPath> reportingRules[] = {
    {REPORTINGPATH_STATE, [](auto& get) { get.value(!(get.from.state & pathIsReset)); }},
    {REPORTINGPATH_REPORTINGPATH, [](auto& get) { get.value(get.from.reportingState & reportingStateBits); }},
};

// Returns no value when the table has at least one path. The status has to be tested first,
// because a failed call leaves the list empty as well and would be reported as a lack of paths.
std::optional<mox_obj_err_t> whyNoPaths(const PathTable& table)
{
    if (table.status != 0)
        return ficonError(table.status, "Failed to get Logical Path info");
    if (table.paths.empty())
        return ficonError(-1, table.exists ? "There are no Logical Paths for LS" : "No entries for Logical Paths");
    return std::nullopt;
}

// The key of the older class is the whole port address, low byte included, where Zorvant_FICONLP
// uses the link address.
LogicalPath requiredReportingPath(const ObjectRequest& request)
{
    if (ficu_fmsmode_get() <= 0)
        request.refuse(fmsModeIsOff());
    const auto key = [&](const MOX_PropertyDesc& descriptor) {
        const auto value = requiredKeyInteger(request, descriptor, format("%s is absent", descriptor.name));
        return static_cast<uint32_t>(value);
    };
    return {key(ZORVANT_REPORTINGPATH_PID_ID), key(ZORVANT_REPORTINGPATH_CHID_ID)};
}

MOX_Result mox_EnumerateReportingPaths(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                       MOX_InstanceList* out, bool keysOnly)
{
    ListBuilder list(session, id, targetWwn, out);
    if (ficu_fmsmode_get() <= 0)
        return list.error(fmsModeIsOff());
    const auto table = mox_getLogicalPathList(FICU_XML_CLIENT);
    if (const auto error = whyNoPaths(table))
        return list.error(*error);
    for (const auto& path : table.paths) {
        // keysOnly changes just the way in which the object is added; the keys and the rules are
        // applied in both cases.
        auto& object = keysOnly ? list.addBare() : list.add();
        set(session, object, ZORVANT_REPORTINGPATH_PID_ID, path.portAddress);
        set(session, object, ZORVANT_REPORTINGPATH_CHID_ID, path.channelImage);
        check(fillFrom(session, object, path, reportingRules));
    }
    // whyNoPaths has already turned an empty table into an error, so the list has at least one
    // object here.
    return list.finish(IfNone::NoEntries);
}

} // namespace

// Does not ask for the FMS mode, which Get and Set of this class require to be on. A table without
// paths is no error here.
MOX_Result mox::mox_EnumerateLPInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                         MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    const auto table = mox_getLogicalPathList(FICU_REST_CLIENT);
    if (table.status != 0)
        return list.error(ficonError(table.status, "Error getting logical path data"), MOX_OP_ENUMERATE_INSTANCES);
    for (const auto& path : table.paths)
        list.add(path, pathRules);
    return list.finish(IfNone::AddEmptyList);
}

MOX_Result mox::mox_GetLPInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto key = requiredPath(request);
    const auto table = mox_getLogicalPathList(FICU_REST_CLIENT);
    if (table.status != 0)
        request.refuse(ficonError(table.status, "Error getting Logical Path data"));
    for (const auto& path : table.paths) {
        // The low byte of the port address plays no part: 0x5A2900 and 0x5A2901 both match the key
        // 0x5A29, and the first match in the table is returned.
        if (linkAddressOf(path.portAddress) == key.linkAddress && path.channelImage == key.channelImage)
            return fillFrom(session, *instance, path, pathRules);
    }
    request.refuse(MOX_OBJECT_NOT_FOUND, "No Logical Path data found for the link address provided");
}

MOX_Result mox::mox_SetLPInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto key = requiredPath(request);
    const auto* state = find(*instance, ZORVANT_FICONLP_REPORTINGPATHSTATE_ID);
    if (!state)
        request.refuse(MOX_MISSING_KEY, "Reporting path value must be provided");
    // A text that merely begins with "Current" is enough, and case counts. Any other text is
    // reported on the property without a call to the library, and the event is raised just when
    // the library returned 0.
    if (!textOf(*state).starts_with("Current"))
        mox_ficon_mapError(request, FICU_BAD_REPORTING_STATE, state->id);
    else if (const int32_t code = makeReportingPath(FICU_REST_CLIENT, key.linkAddress << 8, key.channelImage))
        mox_ficon_mapError(request, code);
    else
        raiseEvent(reportingPathChanged, key.linkAddress, key.channelImage);
    return success();
}

MOX_Result mox::mox_EnumerateReportingPathInstances(MOX_Session* session, const MOX_ClassId* id,
                                                    const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateReportingPaths(session, id, targetWwn, out, false);
}

MOX_Result mox::mox_EnumerateReportingPathInstanceKeys(MOX_Session* session, const MOX_ClassId* id,
                                                       const uint8_t* targetWwn, MOX_InstanceList* out)
{
    return mox_EnumerateReportingPaths(session, id, targetWwn, out, true);
}

// Differs from mox_GetLPInstance in that an empty table has errors of its own, and that the port
// address must match in all its bits.
MOX_Result mox::mox_GetReportingPathInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    const auto key = requiredReportingPath(request);
    const auto table = mox_getLogicalPathList(FICU_XML_CLIENT);
    if (const auto error = whyNoPaths(table))
        refuseObject(request, *error);
    for (const auto& path : table.paths) {
        if (path.portAddress == key.portAddress && path.channelImage == key.channelImage)
            return fillFrom(session, *instance, path, reportingRules);
    }
    refuseObject(request, libraryError(MOX_OBJECT_NOT_FOUND, "Could not find the requested LP entry"));
}

// Reads no property besides the two keys: a Set on this class is in itself the request to make the
// path the reporting one. Each code other than 0 gets the same text, and no event is raised.
MOX_Result mox::mox_SetReportingPathInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto key = requiredReportingPath(request);
    if (const int32_t code = makeReportingPath(FICU_XML_CLIENT, key.portAddress, key.channelImage))
        refuseObject(request, ficonError(code, "Cannot set Current Reporting Path since this Logical Path is in the "
                                               "Reset state."));
    return success();
}
