// The switches that reset() makes. All names and addresses follow from numbers, so that they are
// the same each time.

#include <algorithm>
#include <cstring>

#include <arpa/inet.h>

#include "tarix/model.h"

namespace tarix {

namespace {

// Fills the global model and its hardware records with one of two complete sample switches, a
// single-board one or a slot-based chassis. Each build function first sets the chassis properties,
// then adds blades, accounts, ports and logical switches, then moves the ports to their owners,
// and only then brings up devices and links, because addresses and fabric entries depend on the
// owner and its domain. Interface addresses come last. Several lists are appended to, so a build
// expects an empty model; a second run would duplicate devices, processors and addresses.
constexpr uint8_t maker[3] = {0x02, 0x0a, 0x0b}; // locally administered

// Only the low 24 bits of the number are kept. Names that share their first two bytes differ by
// this number alone, so its ranges must stay apart.
Wwn wwnOf(uint8_t first, uint8_t second, uint32_t number)
{
    return {first, second, maker[0], maker[1], maker[2], uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number)};
}

Wwn switchWwn(uint32_t number)
{
    return wwnOf(0x10, 0, number);
}

// "20:nn:...": the port's number and its switch.
Wwn portWwn(int port, uint32_t switchNumber)
{
    // The shift binds tighter than the OR, so the port's high bits go into the first byte and its
    // low eight into the second: port 17 gives 20:11, port 300 would give 21:2c.
    return wwnOf(0x20 | port >> 8, port, switchNumber);
}

// Switches and devices both use names that begin with 10:00. These three bases keep them distinct
// as long as the logical switch number or domain added to the first two stays below 256.
constexpr uint32_t thisSwitch = 0x000100; // and one more for each logical switch
constexpr uint32_t neighbour = 0x000200;
constexpr uint32_t firstDevice = 0x010000;

// Reads the chassis' virtualFabrics flag, so the flag must be set before any account is added.
void addAccount(const std::string& name, int userId, int roleId, bool ofChassis)
{
    Account& account = model().accounts.accounts[name];
    account.userId = userId;
    account.role = name;
    account.description = "The " + name + " account";
    account.setPassword(name + "-Pass1");
    account.roles.fill(-1);
    const bool virtualFabrics = model().chassis.virtualFabrics;
    // The flag serves as an offset of 0 or 1: entries 0 to 128 get the role without virtual
    // fabrics, entries 1 to 128 with them. The home fabric chosen below, 0 or 128, is a filled
    // entry in both cases.
    std::fill(account.roles.begin() + virtualFabrics, account.roles.begin() + 129, roleId);
    account.homeFabric = virtualFabrics ? 128 : 0;
    // Entry 255 lies outside the filled range and holds the role for the chassis itself; -1 means
    // none.
    account.roles[255] = ofChassis ? roleId : -1;
    for (int domain = 0; domain < 256; domain++)
        account.adminDomains.insert(domain);
}

void addAccounts()
{
    Accounts& accounts = model().accounts;
    // Exceptions by class to a role's general access. This one lowers a role that may otherwise
    // modify, while the zoning map raises a role that otherwise only observes.
    const std::map<std::string, Access, ClassNameOrder> noAccounts = {{"Zorvant_UserConfig", Access::Observe}};
    const std::map<std::string, Access, ClassNameOrder> zoning = {{"Zorvant_zone", Access::Modify},
                                                                  {"Zorvant_cfg", Access::Modify},
                                                                  {"Zorvant_alias", Access::Modify},
                                                                  {"Zorvant_effectiveConfiguration", Access::Modify}};
    accounts.roles = {
        {"root", {0, 0, "Everything"}},
        {"factory", {1, 601, "Everything of the maker"}},
        {"admin", {2, 602, "All administration"}},
        {"user", {3, 603, "Looks at everything", true, Access::Observe}},
        {"switchadmin", {4, 604, "Administration of the switch", true, Access::Modify, noAccounts}},
        {"operator", {5, 605, "Daily operation", true, Access::Modify, noAccounts}},
        {"zoneadmin", {6, 606, "Zoning", true, Access::Observe, zoning}},
        {"fabricadmin", {7, 607, "Administration of the fabric", true, Access::Modify, noAccounts}},
        {"basicswitchadmin", {8, 608, "Administration of the switch without fabric", true, Access::Modify, noAccounts}},
        {"securityadmin", {9, 609, "Security", true, Access::Observe, {{"Zorvant_UserConfig", Access::Modify}}}},
    };
    accounts.chassisClasses = {"Zorvant_Chassis"};
    // The role numbers passed here must match the first number of the role entries above: 0 for
    // root, 2 for admin, 3 for user.
    addAccount("root", 0, 0, true);
    addAccount("admin", 2, 2, true);
    addAccount("user", 3, 3, false);
}

Media media(int port)
{
    return {"sw", "ZORVANT", "SFP-32SW-01", "ZA1" + std::to_string(1000 + port)};
}

// Leaves the port valid but offline, without media or an address; online() supplies those. Slot 0
// stands for a switch without slots and gives a name like "port5" instead of "slot1 port5".
void addPort(int port, int slot, int portInSlot)
{
    model().ports[port] = {
        .wwn = portWwn(port, thisSwitch),
        .name = (slot ? "slot" + std::to_string(slot) + " port" : "port") + std::to_string(portInSlot),
        .slot = slot,
        .portInSlot = portInSlot,
        .speed = model().chassis.speed,
    };
    PortRecord& record = model().records.ports[port];
    record.flags = PortRecord::VALID;
    record.kind = PortRecord::U_PORT;
    record.state = PortRecord::OFFLINE;
    // The area is a single byte of the port's address, so port numbers from 256 on would repeat
    // areas.
    record.area = port & 0xff;
    record.leDomain = -1;
}

// Searches the port maps for the switch that has the port as a member. A port without an owner
// gives 0, the same answer as a port of switch 0, so ports must be moved before anything relies on
// this.
int ownerOf(int port)
{
    for (const auto& [number, owner] : model().switches)
        if (owner.ports.fc[port] & PortMap::MEMBER)
            return number;
    return 0;
}

// Brings a port up: its media, its address, and what the other end says of itself.
PortRecord& online(int port, uint32_t kind, const Wwn& peerPort, const Wwn& peerNode)
{
    PortRecord& record = model().records.ports[port];
    record.flags |= PortRecord::ACTIVE;
    // Replaces the whole kind, so link() can add its trunk bits only after this call.
    record.kind = kind;
    record.state = PortRecord::ONLINE;
    // Domain, area and a zero low byte: domain 1 and area 17 give 0x011100. The owner's domain
    // must already be set by addSwitch().
    record.address = model().records.switches[ownerOf(port)].domain << 16 | record.area << 8;
    record.bbCredit = record.peerBbCredit = 8;
    // Adding the port number gives each port its own counter values, which makes mixed-up ports
    // visible.
    record.counters.txFrames = 100'000 + port;
    record.counters.rxFrames = 90'000 + port;
    record.counters.txWords = 5'000'000 + port;
    record.counters.rxWords = 4'000'000 + port;

    PeerRecord& peer = record.peer;
    peer.flags = 0x1;
    peer.speeds = 0x2e00; // 4, 8, 16 and 32 Gbit/s
    peer.mediaFlags = 0x50;
    memcpy(peer.nodeWwn, peerNode.data(), peerNode.size());
    memcpy(peer.portWwn, peerPort.data(), peerPort.size());
    peer.temperature = 38;
    peer.voltage = 33'100;
    peer.current = 3'500;
    peer.txPower = 6'100;
    peer.rxPower = 5'800;
    peer.bbCredit = peer.peerBbCredit = 8;
    strcpy(peer.vendor, "ZORVANT");
    strcpy(peer.partNumber, "SFP-32SW-01");
    strcpy(peer.serialNumber, "ZA2000");
    strcpy(peer.dateCode, "200101");

    model().ports[port].media = media(port);
    return record;
}

// Odd ports get a host, even ones an array. The device is listed in the fabric of the port's owner
// with the address that online() has just computed, so the two agree.
void attachDevice(int port)
{
    const Wwn portName = wwnOf(0x10, 0, firstDevice + port);
    const Wwn nodeName = wwnOf(0x20, 0, firstDevice + port);
    const PortRecord& record = online(port, PortRecord::F_PORT, portName, nodeName);
    const std::string name = (port % 2 ? "host " : "array ") + std::to_string(port);
    model().switches.at(ownerOf(port)).fabric.devices.push_back({record.address, portName, nodeName, name, port});
}

// Must run before link() for the same domain, which looks the entry up with at() and throws if it
// is absent.
RemoteSwitch& addNeighbour(int logicalSwitch, int domain)
{
    RemoteSwitch& other = model().switches.at(logicalSwitch).fabric.switches[domain];
    other.wwn = switchWwn(neighbour + domain);
    other.name = "edge" + std::to_string(domain);
    other.capabilities = {{10, std::string(4, '\xff')}, {41, std::string(4, '\xff')}};
    return other;
}

// Links to another switch: a trunk when there are several ports.
void link(std::initializer_list<int> ports, int domain)
{
    // The first port listed becomes the trunk master, so the list must not be empty. Its owner
    // also decides in whose fabric the neighbour is looked up, so all ports of a link should
    // belong to one switch.
    const int master = *ports.begin();
    const RemoteSwitch& other = model().switches.at(ownerOf(master)).fabric.switches.at(domain);
    for (const int port : ports) {
        // The far end is given the same port number as the near one, but on the neighbour's switch
        // number.
        const Wwn otherPort = portWwn(port, neighbour + domain);
        PortRecord& record = online(port, PortRecord::E_PORT, otherPort, other.wwn);
        model().ports[port].neighbourPort = otherPort;
        if (ports.size() == 1)
            continue;
        record.kind |= PortRecord::TRUNKED;
        if (port == master)
            record.kind |= PortRecord::ISL_TRUNK_MASTER;
        // The master refers to itself too: for ports 16 and 17, both store 16, while only 16
        // carries the master bit.
        model().ports[port].trunkMaster = master;
    }
}

// Returns the new switch so that the caller can set further flags on it, as buildChassis() does.
LogicalSwitch& addSwitch(int number, int fabricId, int domain, const std::string& name)
{
    LogicalSwitch& created = createSwitch(number, fabricId);
    created.wwn = switchWwn(thisSwitch + number);
    created.name = name;
    created.config = {
        {"http.port", 80},
        {"switch.interopMode", 0},
        {"switch.login.perPortMax", 126},
    };
    // Both copies start equal, so no configuration change is pending.
    created.committedConfig = created.config;
    SwitchRecord& record = model().records.switches[number];
    // With its own domain as the principal one, the switch is the principal of its fabric.
    record.domain = record.principalDomain = domain;
    return created;
}

sockaddr_storage address(int family, const char* text)
{
    // Zeroed first, so that the fields not set here, such as the port, are 0.
    sockaddr_storage stored{};
    stored.ss_family = family;
    if (family == AF_INET)
        inet_pton(family, text, &reinterpret_cast<sockaddr_in&>(stored).sin_addr);
    else
        inet_pton(family, text, &reinterpret_cast<sockaddr_in6&>(stored).sin6_addr);
    return stored;
}

// Marks an entry that exists but has neither an address nor a prefix yet.
constexpr uint32_t freeSlot = IPADM_NO_ADDRESS | IPADM_NO_PREFIX;

// An IPv4 slot, and free ones for IPv6: two static, one stateless.
void addAddresses(int ownerKind, int owner, const std::string& ipv4)
{
    auto& local = model().chassis.addresses.local;
    local.push_back({{IPADM_ETHERNET, 0, ownerKind, owner, AF_INET}, address(AF_INET, ipv4.c_str()), 24, 0});
    const ipAdmLocalAddrId id{IPADM_ETHERNET, 0, ownerKind, owner, AF_INET6};
    // The three entries share one id; only the origin bits tell the stateless one from the two
    // static ones.
    for (const uint32_t origin : {0u, 0u, uint32_t(IPADM_STATELESS)})
        local.push_back({id, address(AF_INET6, "::"), 0, origin | freeSlot});
}

void addGateways(int processor)
{
    auto& gateways = model().chassis.addresses.gateways;
    gateways.push_back({{IPADM_CP, processor, AF_INET}, address(AF_INET, "192.0.2.1"), 0});
    gateways.push_back(
        {{IPADM_CP, processor, AF_INET6}, address(AF_INET6, "::"), IPADM_STATIC_GATEWAY | IPADM_NO_ADDRESS});
}

void addProcessor(int number, int slot)
{
    ControlProcessor processor;
    processor.status.number = number;
    processor.status.slot = slot;
    strcpy(processor.status.rebootReason, "Reboot");
    processor.address = "127.1.1." + std::to_string(slot + 1);
    model().chassis.processors.push_back(processor);
    // Numbering starts at 21 because both builds give 20 to the switch itself.
    addAddresses(IPADM_CP, number, "192.0.2." + std::to_string(21 + number));
    addGateways(number);
}

// Adds one free entry for each logical switch that exists at this moment, so it has to follow the
// last addSwitch().
void addIpfcAddresses()
{
    for (const auto& [number, one] : model().switches)
        model().chassis.addresses.local.push_back(
            {{IPADM_IPFC, number, IPADM_SWITCH, number, AF_INET}, address(AF_INET, "0.0.0.0"), 0, freeSlot});
}

void addBlade(int slot, int type, int bladeId, const char* name, int state = EM_ON)
{
    EmInventory blade{};
    blade.unit = slot;
    blade.type = type;
    blade.state = state;
    // The blade id sits above the low byte: 178 is stored as 0xb200.
    blade.bladeType = bladeId << 8;
    // Copies at most one byte less than the field holds; the zeroed record supplies the final NUL
    // for a longer name.
    strncpy(blade.model, name, sizeof blade.model - 1);
    // Slot 0 is the fixed board, which can't be taken out.
    blade.removable = slot > 0;
    model().chassis.units[{1, slot}] = blade;
}

} // namespace

// Of the 64 ports, 0 to 7 have devices, 16 and 17 form a trunk, 20 is a single link, 24 to 27 have
// media but stay offline, and 28 is disabled. The rest remain empty.
void buildFixedPort()
{
    Chassis& chassis = model().chassis;
    chassis.wwn = switchWwn(thisSwitch);
    chassis.model = 170;
    chassis.boardModel = 170;
    chassis.slots = 1;
    chassis.haStatus = HAM_ACTIVE;
    chassis.router = Router{};
    addBlade(0, EM_SW_BLADE, 178, "FIXED-64");
    addAccounts();

    for (int port = 0; port < 64; port++)
        addPort(port, 0, port);
    addSwitch(0, 128, 1, "core1");
    for (int port = 0; port < 64; port++)
        movePort(port, 0);

    for (int port = 0; port < 8; port++)
        attachDevice(port);
    addNeighbour(0, 2);
    link({16, 17}, 2);
    addNeighbour(0, 3);
    link({20}, 3);
    for (int port = 24; port < 28; port++) // without light
        model().ports[port].media = media(port);
    model().records.ports[28].flags |= PortRecord::DISABLED;

    addAddresses(IPADM_SWITCH, 0, "192.0.2.20");
    addProcessor(0, 0);
    addIpfcAddresses();
}

// Builds four logical switches over three port blades. Slot 4 has a faulty blade and therefore
// gets no ports.
void buildChassis()
{
    // Slot 2 starts at port 48 and slot 3 at 96, so a blade with 32 ports leaves a gap of 16
    // numbers, and loops over ports must not expect them to be contiguous.
    constexpr int portsPerSlot = 48; // numbers kept for a slot, whatever its blade has
    Chassis& chassis = model().chassis;
    chassis.wwn = switchWwn(thisSwitch);
    chassis.wwnOffset = 0x80;
    chassis.model = 179;
    chassis.boardModel = 179;
    chassis.slotBased = true;
    chassis.virtualFabrics = true;
    chassis.slots = 12;
    chassis.haStatus = HAM_ACTIVE | HAM_HEARTBEAT | HAM_SYNCHRONIZED | HAM_ENABLED | HAM_STANDBY_PRESENT |
                       HAM_STANDBY_UP | HAM_WARM_RECOVERY | HAM_REDUNDANT | HAM_STANDBY_HEALTHY;
    chassis.router = Router{1, 40};
    addAccounts();

    addBlade(1, EM_SW_BLADE, 178, "FC32-32");
    addBlade(2, EM_SW_BLADE, 178, "FC32-32");
    addBlade(3, EM_AP_BLADE, 186, "EXT-16");
    addBlade(4, EM_SW_BLADE, 178, "FC32-32", EM_FAULTY);
    addBlade(5, EM_CORE_BLADE, 175, "CORE-8");
    addBlade(6, EM_CP_BLADE, 50, "CP");
    addBlade(7, EM_CP_BLADE, 50, "CP");
    addBlade(8, EM_CORE_BLADE, 175, "CORE-8");
    // Empty slots get a unit as well, so that each of the 12 slots has an entry.
    for (int slot = 9; slot <= 12; slot++)
        addBlade(slot, 0, 0, "", EM_VACANT);

    const std::pair<int, int> blades[] = {{1, 32}, {2, 32}, {3, 16}}; // slot, FC ports
    for (const auto& [slot, ports] : blades)
        for (int port = 0; port < ports; port++)
            addPort((slot - 1) * portsPerSlot + port, slot, port);
    for (int port = 0; port < 18; port++) {
        model().gePorts[port] = {.slot = 3, .portInSlot = port};
        model().records.gePorts[port].flags = GePortRecord::VALID;
    }

    addSwitch(0, 128, 1, "dir1");
    addSwitch(1, 10, 11, "production").usesBaseSwitch = true;
    addSwitch(2, 20, 21, "mainframe").ficon = true;
    addSwitch(3, 40, 41, "base").base = true;
    for (const auto& [port, made] : model().ports) {
        const bool upperHalf = made.portInSlot >= 16;
        // Slot 1 is split between switches 0 and 1, slot 2 between 2 and 3, and slot 3 goes to 0.
        // Port 64 is port 16 of slot 2, hence in the upper half and on switch 3.
        movePort(port, made.slot == 1 ? upperHalf : made.slot == 2 ? 2 + upperHalf : 0);
    }
    for (const auto& [port, made] : model().gePorts)
        moveGePort(port, 0);

    // Three devices each go to switches 0 and 1, and two to switch 2; switch 3 has only its trunk.
    for (const int port : {0, 1, 2, 16, 17, 18, 48, 49})
        attachDevice(port);
    addNeighbour(0, 2);
    link({8, 9}, 2);
    addNeighbour(3, 42);
    // Ports 64 and 65 belong to switch 3, the one given neighbour 42 above. If the split of the
    // blades changes, these numbers must change with it, or link() won't find the neighbour.
    link({64, 65}, 42);

    addAddresses(IPADM_SWITCH, 0, "192.0.2.20");
    // The slots are those of the two CP blades added above.
    addProcessor(0, 6);
    addProcessor(1, 7);
    addIpfcAddresses();
}

} // namespace tarix
