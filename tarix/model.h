// The switch behind all families of the stand-in: what one function changes, every other reads.
//
// A family with state of its own keeps its structs in model_<area>.h and adds one member here: to
// Chassis, LogicalSwitch or Port when each of them has its own, else to Model.
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "tarix/ct.h"
#include "tarix/dns.h"
#include "tarix/em.h"
#include "tarix/esm.h"
#include "tarix/ham.h"
#include "tarix/ipadm.h"
#include "tarix/isw.h"
#include "tarix/model_accounts.h"
#include "tarix/model_fabric.h"
#include "tarix/model_ports.h"
#include "tarix/model_monitoring.h"
#include "tarix/model_progress.h"
#include "tarix/model_transactions.h"
#include "tarix/switch.h"
#include "tarix/trace.h"

namespace tarix {

// Who asks, from where, in which role: of the calling thread's request.
struct RequestEnvironment {
    int logicalSwitch = 0;
    int adminDomain = 255;
    int interface = 0;
    int authType = 0;
    std::string name = "admin";
    std::string effectiveName = "admin";
    std::string effectiveAddress = "192.0.2.10";
    std::string role = "admin";
    std::string applicationName = "mox";
    std::string applicationUser = "admin";
};

struct Router {
    uint16_t state = 2; // 1 enabled, 2 disabled, 3 being disabled
    uint16_t backboneFabricId = 128;
    std::map<int, ExPortConfig> exPorts; // by user port
    std::vector<IswRoute> routes;
};

struct ControlProcessor {
    CpStatus status{};
    std::string address; // inside the chassis
};

struct ManagementAddresses {
    struct Local {
        ipAdmLocalAddrId id;
        sockaddr_storage address;
        uint8_t prefix;
        uint32_t flags;
    };
    struct Gateway {
        ipAdmGwAddrId id;
        sockaddr_storage address;
        uint32_t flags;
    };
    std::vector<Local> local;
    std::vector<Gateway> gateways;
    uint32_t flags = 0; // ipAdmAddrTable::Flag
};

struct Chassis {
    Wwn wwn{};
    std::optional<uint32_t> wwnOffset; // of the chassis WWN in its allocation
    int model = 0;
    int boardModel = 0;
    int speed = 32; // Gbit/s of its ports
    std::string enclosure;
    bool slotBased = false;
    bool embedded = false;
    bool telco = false;
    bool supplierBranded = false;
    bool virtualFabrics = false;
    bool ethernetService = false;
    std::optional<Router> router;

    int slots = 0;
    std::map<std::pair<int, int>, EmInventory> units; // by class and number: {1, slot} the blades
    std::map<int, TraceDumpStatus> traceDumps;        // by slot

    std::vector<ControlProcessor> processors; // this one, then its peer
    int haStatus = 0;                         // HamStatus bits
    std::set<int> haLocks;                    // numbers of the transactions that hold one
    std::map<int, std::string> firmware;      // by slot, where a blade has another version than the chassis
    ManagementAddresses addresses;
    std::optional<NameServers> nameServers;
};

using ConfigValue = std::variant<int32_t, std::string>;

struct LogicalSwitch {
    int number = 0;
    int fabricId = 128;
    Wwn wwn{};
    std::string name;
    bool base = false;
    bool usesBaseSwitch = false; // for its links to other chassis
    bool ficon = false;
    bool ficonManaged = false; // by a mainframe
    int addressMode = 0;
    bool enabled = true;
    bool beacon = false;
    Monitoring monitoring;

    std::map<std::string, ConfigValue> config;
    std::map<std::string, ConfigValue> committedConfig; // what lasts over a restart
    Fabric fabric;
    std::optional<Wwn> factoryWwn;                // when another one is set
    std::map<int, std::vector<uint8_t>> nPortMap; // of an Access Gateway: the F-ports of each N-port
    bool platformService = false;                 // of the management server

    PortMap ports{}; // its members
    SwitchInstance instance{};
};

struct Media {
    std::string type; // "id" and two letters, or a name such as "sw"
    std::string vendor;
    std::string partNumber;
    std::string serialNumber;
};

// What the shared record of an FC port does not hold.
struct Port {
    Wwn wwn{};
    std::string name;
    int slot = 0;
    int portInSlot = 0;
    std::array<uint32_t, 4> configuration{}; // bits of the port configuration
    std::array<uint32_t, 4> capabilities{};
    int speed = 32;                          // Gbit/s
    int trunkMaster = -1;
    bool loopback = false;
    std::optional<Media> media;
    Wwn neighbourPort{}; // of an E-port
    PortSettings settings;
};

// Ports that share one index, whether a trunk has formed there or not.
struct TrunkArea {
    std::vector<int> ports;
    int logicalPort = -1; // stands for them
};

struct GePort {
    int slot = 0;
    int portInSlot = 0;
    int kind = 2; // 8: LAN port, 1024: XGE port
    std::array<uint32_t, 2> capabilities{};
    std::optional<Media> media;
};

struct Model {
    Chassis chassis;
    std::map<int, LogicalSwitch> switches; // by number
    ChassisRecords records{};
    std::map<int, Port> ports; // by user port, those that exist
    std::map<int, GePort> gePorts;
    std::map<int, TrunkArea> trunkAreas; // by index
    std::map<std::string, std::vector<std::string>> portChannels; // of FC ports: "slot/port" of their members
    std::vector<EsmPortConfig> extensionPorts;
    std::string extensionError; // text of the last failure
    Accounts accounts;
    Transactions transactions;
    Progress progress;

    // Answers requests to the management agents of HBAs: header and payload of the reply.
    std::function<std::optional<std::string>(const CtUnit& request)> hbaAnswer;
    // Looks up the named values of the calling thread's request.
    void* (*requestData)(const char* name) = nullptr;
    std::atomic<int> requestedDebugLevel = 0;
};

Model& model();
RequestEnvironment& environment();

// NULL when there is none.
LogicalSwitch* findSwitch(int number);
LogicalSwitch* findSwitch(SwitchHandle);
LogicalSwitch* currentSwitch();

// Keep the tables of the switch services in step.
LogicalSwitch& createSwitch(int number, int fabricId);
void deleteSwitch(int number);
void movePort(int port, int logicalSwitch); // user port
void moveGePort(int port, int logicalSwitch);
// Makes a trunk area of F-ports, with a trunk in it that the first one leads.
void formTrunkArea(int index, const std::vector<int>& ports, int logicalPort = -1);

} // namespace tarix
