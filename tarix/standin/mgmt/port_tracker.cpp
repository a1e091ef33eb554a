// The tracker of the management port's connections.
#include "tarix/standin/mgmt/port_tracker.h"

#include <arpa/inet.h>

#include <optional>
#include <cstring>
#include <ctime>

#include "platform/big_endian.h"
#include "tarix/port_tracker.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/daemons.h"
#include "tarix/standin/mgmt/isc.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

namespace {

PortTracker& tracker()
{
    return model().part<PortTracker>();
}

// The settings are kept per logical switch, so each one gets the same value.
void store(const char* key, int32_t value)
{
    for (auto& [number, one] : model().switches)
        storeCommitted(one, key, value);
}

std::string recordOf(const TrackedConnection& connection)
{
    const int family = connection.local.find(':') == std::string::npos ? AF_INET : AF_INET6;
    // The time is worked out when the record is built: a connection idle for 900 seconds was seen
    // 900 seconds ago, and its second time lies 600 seconds earlier.
    const auto seen = uint32_t(time(nullptr) - connection.idleSeconds);
    mox::RecordWriter record(trackedConnectionSize);
    record.u32(seen).u32(seen - 600).u32(0);
    for (const auto& text : {connection.local, connection.remote}) {
        // Both families use a 16-byte field. An IPv4 address fills the first four bytes and the
        // zeros set here remain behind it.
        char address[16] = {};
        inet_pton(family, text.c_str(), address);
        record.bytes({address, sizeof address});
    }
    record.u16(connection.localPort).u16(connection.remotePort);
    return record.u8(connection.state).u8(family).u8(connection.protocol).text(connection.process, 24).str();
}

const PresetShare share(Stage::Late, [](Preset) {
    tracker().own = {
        {"192.0.2.20", 22, "192.0.2.10", 50122, 6, 1, "2114/sshd"},
        {"2001:db8::20", 443, "2001:db8::10", 50443, 6, 6, "----", 900},
        {"0.0.0.0", 161, "0.0.0.0", 0, 17, 7, "1730/snmpd"},
    };
    // Only with a second processor is tracking switched on. The connection between the two is then
    // listed on both sides with its ends swapped; its unnamed fields keep the defaults of
    // TrackedConnection.
    if (const auto& processors = model().part<HighAvailability>().processors; processors.size() > 1) {
        store("mgmtport.config", 1);
        tracker().own.push_back({processors[0].address, 514, processors[1].address, 1023});
        tracker().ofStandby = {{"192.0.2.22", 22, "192.0.2.10", 50123, 6, 1, "2090/sshd"},
                               {processors[1].address, 1023, processors[0].address, 514}};
    }
});

// The first word is read as signed. A negative one means that the fourth word is a new poll
// interval; otherwise the word itself is the value to store.
const DaemonAnswer configure("SPSM_IPC", 6, [](const IpcRequest& request) -> std::optional<std::string> {
    if (const auto operation = int32_t(wordOf(request.data, 0)); operation < 0)
        store("mgmtport.poll.interval", int32_t(wordOf(request.data, 3)));
    else
        store("mgmtport.config", operation);
    return words({0});
});

// Accepts the request for the standby processor without changing anything.
const DaemonAnswer configureStandby("SPSM_IPC", 7,
                                    [](const IpcRequest&) -> std::optional<std::string> { return words({0}); });

// The status is the number of records, which lie in the reply one after the other without a
// separator.
const IscAnswer standbyConnections(trackerIscService, [](const IscRequest&, std::string& reply) {
    for (const auto& connection : tracker().ofStandby)
        reply += recordOf(connection);
    return int(tracker().ofStandby.size());
});

} // namespace

int abll_shm_read_attach(int32_t, int32_t)
{
    return Call(__func__).code;
}

void abll_get_list(void** entries, int32_t* first, int32_t* end)
{
    const Call call(__func__);
    if (call.fails)
        return;
    const auto& own = tracker().own;
    // One entry more than there are connections: three give entries 0 to 3, whose next indexes are
    // 1 to 4, and an end of 4. Entry 3 carries no record.
    const int count = int(own.size()) + 1;
    mox::RecordWriter list(count * abllEntrySize);
    for (int i = 0; i < count; ++i) {
        list.at(i * abllEntrySize + abllNextOffset).i32(i + 1);
        if (i + 1 < count)
            list.at(i * abllEntrySize + abllDataOffset).bytes(recordOf(own[i]));
    }
    *entries = memcpy(malloc(list.size()), list.str().data(), list.size());
    *first = 0;
    *end = count;
}
