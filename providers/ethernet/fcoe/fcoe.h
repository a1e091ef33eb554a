// The FCoE service: its queries, and what Ethernet ports and port channels ask of it.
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
constexpr size_t fcoeCountAt = 8; // in replies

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

// In the order in which the service counts: frames that came, then frames that went.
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

// Fill a list of MAC addresses; a failure ends the Get.
void mox_FillFcoeLoginForInterface(PropertyGet&, const std::string& interface);
void mox_FillFcoeFcfMacForInterface(PropertyGet&, const std::string& interface);

// ---- Keys

// A name that is there and not empty.
std::string fcoeKey(const ObjectRequest&, const MOX_PropertyDesc&, int32_t opcodeIfMissing,
                    std::string_view missing = "Missing key property: Name");

// The value of the first entry of the key "Index" that has one of these ids.
std::optional<std::string> interfaceInIndex(const ObjectRequest&, const MOX_PropertyDesc&,
                                            std::initializer_list<std::string_view> ids);

// An error whose library half carries a number along.
mox_obj_err_t numberedError(int32_t number, int32_t code, std::string_view text);

// ---- Provisioning interfaces and port channels

struct FcoeOutcome {
    int32_t code = 0;
    bool isRefusal = false;
    std::string text{}; // of a refusal
};

FcoeOutcome provisionRefusal(int32_t code); // an FcoeCode, or one of the service
FcoeOutcome sendProvision(const std::string& name, FcoeCarrier, bool enable, bool inUcsMode);

// Sends nothing when it already is as asked; then only the mode is checked.
FcoeOutcome changeProvision(const std::string& name, FcoeCarrier, bool enable, int32_t mode);

// Refuses the request when the switch does not take these values, or none (-1), at present.
void requireFcoeParameters(const ObjectRequest&, int32_t area, int32_t enable = -1, int32_t mode = -1);

} // namespace mox
