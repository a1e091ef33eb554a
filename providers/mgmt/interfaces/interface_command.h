// Runs ethif, the tool that shows and changes the management Ethernet interfaces, on either control processor.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/kit/provider.h"

namespace mox {

constexpr char ethifFailure[] = "Internal ethif command failure";

struct EthernetParams {
    bool autoNegotiate = false;
    std::string speed;
    std::string duplex;
    bool linkUp = false;
    std::string macAddress;
    std::string activeInterface;
    std::vector<std::string> standbyInterfaces;
    std::string inetAddress;
    std::string broadcastAddress;
    std::string subnetMask;
    std::vector<std::string> globalInet6;
    std::string linkInet6Address;
    std::vector<std::string> flags;
    uint64_t mtu = 0, metric = 0;
    uint64_t rxPackets = 0, rxErrors = 0, rxDropped = 0, rxOverruns = 0, rxFrame = 0, rxBytes = 0;
    uint64_t txPackets = 0, txErrors = 0, txDropped = 0, txOverruns = 0, txCarrier = 0, txBytes = 0;
    uint64_t collisions = 0, txQueueLength = 0;
    std::string memoryStart;
    std::string memoryEnd;
};

// An interface whose names have been checked: the processor is "cp0" or "cp1", the name "eth0", "eth3" or "bond0".
struct ManagementInterface {
    std::string cp;
    std::string name;
    bool isOnThisCp = true;
};

// Finds out whether the interface is on this control processor. Refuses the request if that is not known, since it
// might be carried out on the other processor.
ManagementInterface locate(const ObjectRequest&, ManagementInterface);

struct EthifCommand {
    std::vector<std::string> words;
    std::vector<std::string> environment;

    // Returns the command's output, cut to a length, or nothing if the command did not finish.
    std::optional<std::string> run(size_t longest) const;
};

EthifCommand mox_FormEthifCommand(const MOX_Session&, const ManagementInterface&,
                                  const std::vector<std::string>& arguments);

// Reads a line of the output. Returns false for an unknown line.
bool mox_ParseEthifShowOutput(std::string_view line, EthernetParams&);

// These throw if the tool cannot be run or understood. An "Error:" line of the tool is added to the object's errors,
// and the call goes on.
EthernetParams mox_RunEthifShowCommandProcessResponse(const ObjectRequest&, const ManagementInterface&);
void mox_RunEthifSetCommandProcessResponse(const ObjectRequest&, const ManagementInterface&, bool autoNegotiate,
                                           int speedOr0);

} // namespace mox
