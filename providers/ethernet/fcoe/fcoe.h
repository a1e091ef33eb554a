// Requests to the FCoE service, and what Ethernet ports and port channels need from it.
#pragma once

#include "providers/ethernet/cee/requests.h"
#include "tarix/fcoe_config.h"

namespace mox {

// ---- Queries

enum class FcoeQuery : int32_t {
    FabricMaps = 1,
    Logins = 4,
    LoginsOfInterface = 5,
    Ports = 9,
    Counters = 16,
    CountersOfInterface = 17,
    Forwarder = 20,
    LoginOfSession = 25,
    ForwardersOfInterface = 27,
};

constexpr int32_t allFcoePorts = 65535;
constexpr size_t fcoeNameSize = 48;
constexpr size_t fcoeCountAt = 8; // offset of the number of records in a reply

RecordWriter fcoeRequest(FcoeQuery, int32_t ports = 0);
EthernetReply askFcoe(const RecordWriter& request);
EthernetReply askLoginsOf(std::string_view interface);
mox_obj_err_t fcoeServiceError(const EthernetReply&);

struct FcoeLogin {
    uint32_t port;
    std::string interface;
    std::string deviceWwn;
    std::string deviceMac;
    std::string sessionMac;
};
std::optional<std::vector<FcoeLogin>> loginsIn(const EthernetReply&);

// In the service's order: received frames, then sent frames.
enum FipCounter {
    FIP_IN_VLAN_REQUESTS,
    FIP_IN_SOLICITATIONS,
    FIP_IN_FLOGI,
    FIP_IN_FDISC,
    FIP_IN_LOGO,
    FIP_IN_ERRORS,
    FIP_IN_ENODE_KEEP_ALIVES,
    FIP_IN_PORT_KEEP_ALIVES,
    FIP_OUT_VLAN_RESPONSES,
    FIP_OUT_SOLICITED,
    FIP_OUT_UNSOLICITED,
    FIP_OUT_FLOGI_ACCEPTS,
    FIP_OUT_FDISC_ACCEPTS,
    FIP_OUT_REJECTS,
    FIP_OUT_CLEAR_LINKS,
    FIP_OUT_ERRORS,
    FIP_COUNTERS,
};

struct FcoeInterface {
    uint32_t port;
    std::string name;
    std::array<uint32_t, FIP_COUNTERS> counters{};
};
std::optional<std::vector<FcoeInterface>> interfacesIn(const EthernetReply&);

// These fill a list of MAC addresses.
void mox_FillFcoeLoginForInterface(PropertyGet&, const std::string& interface);
void mox_FillFcoeFcfMacForInterface(PropertyGet&, const std::string& interface);

// ---- Keys

// The text of a key. Refuses the request when it is missing or empty.
std::string fcoeKey(const ObjectRequest&, const MOX_PropertyDesc&, int32_t opcodeIfMissing,
                    std::string_view missing = "Missing key property: Name");

// The value of the first entry of the key "Index" that has one of these ids.
std::optional<std::string> interfaceInIndex(const ObjectRequest&, const MOX_PropertyDesc&,
                                            std::initializer_list<std::string_view> ids);

// An error record of this library, with the number as its `index`.
mox_obj_err_t numberedError(int32_t number, int32_t code, std::string_view text);

// ---- Provisioning interfaces and port channels

struct FcoeOutcome {
    int32_t code = 0;
    bool isRefusal = false;
    std::string text{}; // the reason for a refusal
};

FcoeOutcome provisionRefusal(FcoeCode);
FcoeOutcome sendProvision(const std::string& name, FcoeCarrier, bool enable, bool inUcsMode);

// Turns FCoE on or off for an interface or port channel. If nothing has to change, it only checks the mode.
FcoeOutcome changeProvision(const std::string& name, FcoeCarrier, bool enable, int32_t mode);

// Refuses the request when the switch does not accept these values at present; -1 stands for a value that is not given.
void requireFcoeParameters(const ObjectRequest&, int32_t area, int32_t enable = -1, int32_t mode = -1);

} // namespace mox
