#include "providers/fabric/remote_ports/transport.h"

#include <rpc/xdr.h>

#include <algorithm>

#include "platform/allocated.h"
#include "platform/big_endian.h"
#include "platform/switch/switch_records.h"
#include "tarix/ad.h"
#include "tarix/fabric.h"
#include "tarix/fabric_switches.h"

namespace mox {
namespace {

// XDR encodes every item in four bytes, even each single byte of a WWN.
constexpr size_t unit = BYTES_PER_XDR_UNIT;
constexpr size_t wwnSize = sizeof(Wwn) * unit;

struct QueryKind {
    enum_t tag; // also the tag of the reply
    size_t entrySize;
};
constexpr QueryKind portList{643, wwnSize + 4 * unit};
constexpr QueryKind attachedPorts{1606, 2 * wwnSize + 2 * unit};

struct Stream : XDR {
    Stream(std::string& bytes, xdr_op direction) { xdrmem_create(this, bytes.data(), bytes.size(), direction); }
    ~Stream() { XDR_DESTROY(this); }
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;
};

bool xdr_wwn(XDR* stream, Wwn& wwn)
{
    return std::ranges::all_of(wwn, [&](uint8_t& byte) { return xdr_u_char(stream, &byte) != 0; });
}

bool xdr_entry(XDR* stream, ListedPort& port)
{
    uint8_t unused = 0;
    return xdr_wwn(stream, port.name) && xdr_u_char(stream, &unused) && xdr_u_char(stream, &port.moduleType) &&
           xdr_u_char(stream, &port.transmitterType) && xdr_u_char(stream, &port.portType);
}

bool xdr_entry(XDR* stream, AttachedPort& port)
{
    return xdr_wwn(stream, port.switchName) && xdr_wwn(stream, port.portName) && xdr_int(stream, &port.number) &&
           xdr_int(stream, &port.type);
}

std::optional<std::string> encode(QueryKind kind, std::initializer_list<Wwn> names)
{
    std::string query(unit + names.size() * wwnSize, '\0');
    Stream stream(query, XDR_ENCODE);
    if (!xdr_enum(&stream, &kind.tag) || !std::ranges::all_of(names, [&](Wwn name) { return xdr_wwn(&stream, name); }))
        return {};
    return query;
}

// Decodes a reply. Its count comes from another switch, so it has to fit the bytes received.
template <typename Entry>
std::optional<std::vector<Entry>> decode(QueryKind kind, std::string reply)
{
    Stream stream(reply, XDR_DECODE);
    enum_t tag = 0;
    u_int count = 0;
    if (!xdr_enum(&stream, &tag) || tag != kind.tag || !xdr_u_int(&stream, &count) ||
        count > (reply.size() - 2 * unit) / kind.entrySize)
        return {};
    std::vector<Entry> entries(count);
    if (!std::ranges::all_of(entries, [&](Entry& entry) { return xdr_entry(&stream, entry); }))
        return {};
    return entries;
}

template <typename Entry>
PortReply<Entry> mox_sapiNg2Query(const Wwn& target, QueryKind kind, std::initializer_list<Wwn> names)
{
    const auto query = encode(kind, names);
    if (!query)
        return {QUERY_NOT_ENCODED};
    Wwn physical{};
    mox_unmorph_sw_wwn(target.data(), physical.data(), 1, 0);
    const int32_t controller = physical == switchWwn() ? ownController() : controllerOf(physical);
    if (controller == -1)
        return {QUERY_NO_SUCH_SWITCH};

    RecordWriter envelope;
    envelope.u32(1).u32(query->size()).bytes(*query);
    const auto reply = askController(controller, SAPI_XDR_QUERY, envelope.str());
    if (reply.status == SAPI_NO_ANSWER)
        return {reply.status};
    auto entries = decode<Entry>(kind, reply.bytes.value_or(""));
    if (!entries)
        return {QUERY_NOT_DECODED};
    return {reply.status, std::move(*entries)};
}

} // namespace

PortReply<ListedPort> sapi_gpl2(const Wwn& target, const Wwn& switchName)
{
    return mox_sapiNg2Query<ListedPort>(target, portList, {switchName});
}

PortReply<AttachedPort> sapi_gapnl2(const Wwn& target, const Wwn& switchName, const Wwn& portName)
{
    return mox_sapiNg2Query<AttachedPort>(target, attachedPorts, {switchName, portName});
}

int32_t ownController()
{
    const auto* record = switchRecord();
    return record ? fabGetElementID(record, record->domain) : -1;
}

int32_t controllerOf(const Wwn& switchName)
{
    return fabGetElementID(switchRecord(), ffabGetSwitchID(switchHandle(), switchName.data()));
}

RawReply askController(int32_t controller, int32_t command, std::string_view request)
{
    constexpr char user[256] = "root";
    char* answer = nullptr;
    int length = 0;
    const int status = sapi_TxHandler(0, controller, command, request.data(), static_cast<int>(request.size()), 250,
                                      224, &answer, &length, 0, 0, 0, user);
    const Allocated<char> owned(answer);
    if (!answer)
        return {status};
    return {status, std::string(answer, std::max(length, 0))};
}

} // namespace mox
