// The ports of phantom domains. They are derived from the EX-ports, the translate domains and the imported devices:
//
//   edge switch --- front domain --- translate domain --- proxy devices
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/fcr/service.h"

using namespace tarix;

namespace {

// Builds the ports of one phantom domain on demand and answers queries about them. The phantom is
// chosen by its WWN, which can be that of a front domain or of a presented translate domain. The
// constructor collects the ports, links before devices, and each query then picks its part of the
// result. The set is built again in every call, so a generated port WWN leads back to the same
// port only while the EX-ports, translate domains and devices stay as they were.
constexpr uint32_t virtualLinkCost = 10'000;
constexpr uint32_t classes2And3 = 0xc;

struct PortOfPhantom {
    IswListedPort listed;
    IswPhantomPort record;
    IswAttachedPort attached;
};

// The ports of one phantom domain: first the links, then the devices.
class PortsOfPhantom {
public:
    PortsOfPhantom(const Router& router, const uint8_t* phantomWwn) : phantom(wwnAt(phantomWwn))
    {
        if (phantom != Wwn{}) {
            addFrontPorts(router);
            addTranslatePorts(router);
        }
    }

    const PortOfPhantom* find(const uint8_t* wwn) const
    {
        // The key is the listed WWN, as isw_get_Gpl hands it out. The pointer refers into this
        // object and must not outlive it.
        const auto found = std::ranges::find(all, wwnAt(wwn), [](const auto& port) { return wwnAt(port.listed.wwn); });
        return found == all.end() ? nullptr : &*found;
    }

    std::vector<PortOfPhantom> all;

private:
    // Appends a port with the values of an online virtual link; callers then overwrite what
    // differs. The index of the port feeds both its WWN and its address, so the order of the calls
    // matters. The returned reference holds only until the next call, since the vector may move
    // its elements.
    PortOfPhantom& add(uint8_t domain, uint32_t type, int localPort, const uint8_t* attached)
    {
        const uint32_t number = all.size();
        PortOfPhantom& port = all.emplace_back(usedMemory<PortOfPhantom>());
        std::ranges::copy(phantom, port.listed.wwn);
        // Ports 0, 1 and 2 get 0x82, 0x86 and 0x8a here, which tells them apart while the other
        // bytes stay those of the phantom.
        port.listed.wwn[2] = 0x82 + 4 * number; // keeps the bit of locally administered addresses
        port.listed.type = IswListedPort::VIRTUAL;
        port.record.localPort = localPort;
        port.record.state = IswPhantomPort::ONLINE;
        port.record.type = type;
        port.record.speed = IswPhantomPort::AUTO;
        port.record.cost = virtualLinkCost;
        port.record.classOfService = classes2And3;
        // Port 1 of domain 160 gets 0xa00100.
        port.record.address = domain << 16 | number << 8;
        std::copy_n(attached, phantom.size(), port.attached.wwn);
        std::ranges::fill(port.attached.portWwn, 0);
        port.attached.port = 0;
        return port;
    }

    void addFrontPorts(const Router& router)
    {
        int first = -1;
        for (const auto& [number, config] : router.exPorts) {
            if (wwnAt(config.frontWwn) != phantom)
                continue;
            // Several EX-ports can share one front WWN. The lowest numbered one is remembered,
            // whether it is online or not.
            first = first < 0 ? number : first;
            PortOfPhantom& port = add(config.frontDomain, IswPhantomPort::E_PORT, number, config.neighbourNodeWwn);
            // An EX-port exists in the model, so its own WWN, speed and configured cost replace
            // the generated values. Lookups must therefore use that WWN.
            std::ranges::copy(model().ports.at(number).wwn, port.listed.wwn);
            std::ranges::copy(config.neighbourPortWwn, port.attached.portWwn);
            port.listed.type = IswListedPort::EX_PORT;
            port.record.speed = IswPhantomPort::SPEED_4G;
            port.record.cost = config.portCost;
            // An EX-port that is not online stays in the list and is only marked OFFLINE, so the
            // numbers of the ports after it do not shift.
            if (model().records.ports[number].state != PortRecord::ONLINE)
                port.record.state = IswPhantomPort::OFFLINE;
        }
        if (first < 0)
            return;
        // The links to translate domains are added once for the whole front domain, after all its
        // EX-ports, with the first EX-port as their local port.
        const ExPortConfig& front = router.exPorts.at(first);
        for (const auto& domain : router.translateDomains)
            if (domain.fabricId == front.edgeFabricId && isPresented(router, domain))
                add(front.frontDomain, IswPhantomPort::E_PORT, first, domain.wwn);
    }

    void addTranslatePorts(const Router& router)
    {
        for (const auto& domain : router.translateDomains) {
            if (wwnAt(domain.wwn) != phantom || !isPresented(router, domain))
                continue;
            // This cannot be -1, because isPresented has just required an online EX-port to the
            // same fabric; at() below relies on that.
            const int exPort = exPortTo(router, domain.fabricId);
            add(domain.domain, IswPhantomPort::E_PORT, exPort, router.exPorts.at(exPort).frontWwn);
            for (const auto& device : lsanDevices(router)) {
                // A fabric can import from several others. Each translate domain shows only the
                // devices whose home is the fabric it stands for.
                if (device.state != IswLsanDevice::IMPORTED || device.fabricId != domain.fabricId ||
                    device.physicalFabricId != domain.otherFabricId)
                    continue;
                PortOfPhantom& port = add(domain.domain, IswPhantomPort::L_PORT, 0, device.nodeWwn);
                // The proxy address is split in two: 0xc8f001 gives the port address 0xc8f000 and
                // the attached port 0x01. This replaces the address that add() made from the
                // index.
                port.record.address = device.proxyAddress & ~0xffu;
                std::ranges::copy(device.portWwn, port.attached.portWwn);
                port.attached.port = device.proxyAddress & 0xff;
            }
        }
    }

    const Wwn phantom;
};

// A phantom without ports is an error, so a translate domain that is no longer presented gets the
// same answer as an unknown WWN.
template <typename Body>
int withPorts(const char* function, const uint8_t* phantomWwn, Body body)
{
    return withRouter(function, [&](Router& router) -> int {
        const PortsOfPhantom ports(router, phantomWwn);
        return ports.all.empty() ? ISW_BAD_ARGUMENT : body(ports);
    });
}

// The port lives in the set that withPorts holds for the duration of the call, so the body has to
// copy what it hands out.
template <typename Body>
int withPort(const char* function, const IswPortKey& key, Body body)
{
    return withPorts(function, key.phantomWwn, [&](const PortsOfPhantom& ports) -> int {
        const PortOfPhantom* port = ports.find(key.portWwn);
        return port ? body(*port) : ISW_BAD_ARGUMENT;
    });
}

} // namespace

int isw_get_Gpl(const uint8_t phantomWwn[8], IswList<IswListedPort>** out)
{
    return withPorts(__func__, phantomWwn, [&](const PortsOfPhantom& ports) {
        std::vector<IswListedPort> listed;
        for (const auto& port : ports.all)
            listed.push_back(port.listed);
        return handOver(listed, out);
    });
}

int isw_get_GModule(const uint8_t phantomWwn[8], IswModules* out)
{
    return withPorts(__func__, phantomWwn, [&](const PortsOfPhantom& ports) {
        const uint32_t total = ports.all.size();
        // Links come before devices, so their number is also the index where the devices start.
        // One link and one device give the modules 0 to 1 and 1 to 2, with the end excluded.
        // Without devices the count is 1 and the second range is empty.
        const uint32_t links =
            std::ranges::count(ports.all, IswPhantomPort::E_PORT, [](const auto& port) { return port.record.type; });
        *out = usedMemory<IswModules>();
        out->count = links < total ? 2 : 1;
        out->modules[0].first = 0;
        out->modules[0].end = out->modules[1].first = links;
        out->modules[1].end = total;
        return 0;
    });
}

int isw_get_GPort4(const IswPortKey* key, IswPhantomPort* out)
{
    return withPort(__func__, *key, [&](const PortOfPhantom& port) {
        *out = port.record;
        return 0;
    });
}

int isw_get_attached_port_names_2(const IswPortKey* key, IswList<IswAttachedPort>** out)
{
    return withPort(__func__, *key, [&](const PortOfPhantom& port) { return handOver({port.attached}, out); });
}

int isw_get_output_port(int port, int32_t* outputPort)
{
    return withRouter(__func__, [&](Router& router) -> int {
        // An EX-port is its own output port; other ports are refused.
        if (!router.exPorts.contains(port))
            return ISW_BAD_ARGUMENT;
        *outputPort = port;
        return 0;
    });
}
