/*
 * Answers queries about the extension blades' ports from two tables of the model, the GE ports and
 * the LAN ports. Lookups go either by user port, through findExtensionPort, or by slot and kind,
 * through portsOf. Refusals of the extension manager pass through esmRefusal, which keeps their
 * text for esm_lasterr and returns the error code.
 */
#include "tarix/esm.h"

#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/of_thread.h"

using namespace tarix;

namespace {

const char* const fecModes[] = {"Off", "CL108", "CL91"}; // the names of the modes, starting with mode 1

// The ports of one kind in a slot, as a map from their numbers in the slot to their user ports.
std::map<int, int> portsOf(int slot, int kind)
{
    std::map<int, int> ports;
    for (const auto* table : {&model().gePorts, &model().part<Extension>().lanPorts})
        for (const auto& [number, port] : *table)
            if (port.slot == slot && port.kind == kind)
                ports[port.portInSlot] = number;
    return ports;
}

} // namespace

const GePort* tarix::findExtensionPort(int port)
{
    for (const auto* table : {&model().gePorts, &model().part<Extension>().lanPorts})
        if (const auto found = table->find(port); found != table->end())
            return &found->second;
    return nullptr;
}

std::string& tarix::lastEsmText()
{
    // A local type that nothing else uses, so the text shares its ofThread storage with no other
    // data.
    struct Last {
        std::string text;
    };
    return ofThread<Last>().text;
}

int tarix::esmRefusal(const std::string& text)
{
    // Only a refusal replaces the text. A successful call or an imposed failure leaves the
    // previous one in place.
    lastEsmText() = text;
    return -22;
}

// Port -1 selects all ports of the kind. The array comes from malloc and is left to the caller;
// without a match it is null, the count is 0 and the call still succeeds.
int esm_portcfg_get(int, int port, int kind, EsmPortConfig** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::vector<EsmPortConfig> asked;
    std::copy_if(model().part<Extension>().ports.begin(), model().part<Extension>().ports.end(),
                 std::back_inserter(asked),
                 [&](const auto& one) { return one.kind == kind && (port == -1 || one.port == port); });
    *count = int(asked.size());
    *out = asked.empty() ? nullptr : static_cast<EsmPortConfig*>(malloc(asked.size() * sizeof asked[0]));
    std::copy(asked.begin(), asked.end(), *out);
    return 0;
}

int esm_get_min_port(int slot, int, int, int kind)
{
    const Call call(__func__);
    const auto ports = portsOf(slot, kind);
    // The map is sorted by the number in the slot, so this is the user port of the lowest such
    // number, which need not be the lowest user port.
    return call.fails ? call.code : ports.empty() ? -1 : ports.begin()->first;
}

int esm_get_max_port(int slot, int, int, int kind)
{
    const Call call(__func__);
    const auto ports = portsOf(slot, kind);
    return call.fails ? call.code : ports.empty() ? -1 : ports.rbegin()->first;
}

int esm_get_uport(int slot, int portInSlot, int kind)
{
    const Call call(__func__);
    const auto ports = portsOf(slot, kind);
    return call.fails ? call.code : ports.contains(portInSlot) ? ports.at(portInSlot) : -1;
}

int esm_port_present(int port, int kind)
{
    const Call call(__func__);
    const GePort* found = findExtensionPort(port);
    // An imposed failure reads as "not present" here, since its code is not returned.
    return !call.fails && found && found->kind == kind;
}

int esm_get_port_type(int port)
{
    const Call call(__func__);
    const GePort* found = findExtensionPort(port);
    return call.fails ? call.code : found ? found->kind : -1;
}

const char* esm_portfec2str(int mode)
{
    // Modes count from 1: mode 3 is fecModes[2], "CL91", while 0 and 4 give "Unknown".
    return mode >= 1 && mode <= int(std::size(fecModes)) ? fecModes[mode - 1] : "Unknown";
}

int esm_str2portfec(const char* text)
{
    for (int mode = 1; mode <= int(std::size(fecModes)); ++mode)
        if (strcasecmp(text, fecModes[mode - 1]) == 0)
            return mode;
    return -1;
}

const char* esm_lasterr(int)
{
    // The pointer leads into the stored text, so it must be copied before the next refusal changes
    // it.
    return lastEsmText().c_str();
}
