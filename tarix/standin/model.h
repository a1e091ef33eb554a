// The model of the switch, which all families of the stand-in share: what one function changes, every other reads.
//
// A family keeps its state in structs of its own, which the model, a logical switch or a port holds
// as parts: model().part<Accounts>(). A part is made on first use and destroyed with its holder.
#pragma once

#include <array>
#include <atomic>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "tarix/records.h"
#include "tarix/standin/parts.h"

namespace tarix {

using Wwn = std::array<uint8_t, 8>;

// The caller of the present thread's request: who it is, from where, and in which role.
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

struct Chassis {
    Wwn wwn{};
    std::optional<uint32_t> wwnOffset; // the position of the chassis WWN in its allocated range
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

    int slots = 0;
};

// The shared records of a switch with several chips. What no reader knows holds something else than zero.
struct SharedRecords : ChassisRecords {
    SharedRecords();
    static SwitchRecord emptySwitch();
    static PortRecord emptyPort();

    OpticRecord opticsOfFurtherChips[3][portsOfChip];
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
    int addressMode = 0;
    bool enabled = true;
    bool beacon = false;

    std::map<std::string, ConfigValue> config;
    std::map<std::string, ConfigValue> committedConfig; // survives a restart

    PortMap ports{}; // marks the ports of this switch
    SwitchInstance instance{};

    Parts parts;
    template <class State>
    State& part() const
    {
        return parts.get<State>();
    }
};

// The data of an FC port that is not in its shared record.
struct Port {
    Wwn wwn{};
    std::string name;
    int slot = 0;
    int portInSlot = 0;
    std::array<uint32_t, 4> configuration{}; // bits of the port configuration
    std::array<uint32_t, 4> capabilities{};
    int speed = 32; // Gbit/s
    int trunkMaster = -1;
    bool loopback = false;
    Wwn neighbourPort{}; // of an E-port

    Parts parts;
    template <class State>
    State& part() const
    {
        return parts.get<State>();
    }
};

struct GePort {
    int slot = 0;
    int portInSlot = 0;
    int kind = 2; // 8: LAN port, 1024: XGE port
    std::array<uint32_t, 2> capabilities{};

    Parts parts;
    template <class State>
    State& part() const
    {
        return parts.get<State>();
    }
};

struct Model {
    Chassis chassis;
    std::map<int, LogicalSwitch> switches; // by number
    SharedRecords records;
    std::map<int, Port> ports; // by user port number
    std::map<int, GePort> gePorts;

    // Looks up the named values of the calling thread's request.
    void* (*requestData)(const char* name) = nullptr;
    std::atomic<int> requestedDebugLevel = 0;

    Parts parts;
    template <class State>
    State& part() const
    {
        return parts.get<State>();
    }
};

Model& model();
RequestEnvironment& environment();

// Return NULL when there is no such switch.
LogicalSwitch* findSwitch(int number);
LogicalSwitch* findSwitch(SwitchHandle);
LogicalSwitch* currentSwitch();

// These also update the tables of the switch services, and tell the listeners (events.h).
LogicalSwitch& createSwitch(int number, int fabricId);
void deleteSwitch(int number);
void movePort(int port, int logicalSwitch); // user port
void moveGePort(int port, int logicalSwitch);
void setSwitchEnabled(LogicalSwitch&, bool enabled);
void commitConfiguration(int logicalSwitch);

int ownerOf(int port); // the logical switch of a user port

} // namespace tarix
