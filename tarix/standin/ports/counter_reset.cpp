/*
 * Resets the stored counters of ports in two scopes: one function puts back the whole set of an FC
 * or GE port, the other zeroes only a list of error counters of an FC port. Both return -1 for an
 * unknown port before they touch the model.
 */
#include "tarix/counter_reset.h"

#include "tarix/standin/call.h"
#include "tarix/standin/ethernet/extension.h"
#include "tarix/standin/ethernet/interfaces.h"

using namespace tarix;

int portClrStatsAudit(int port, int isGePort)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (isGePort ? !model().gePorts.contains(port) : !model().ports.contains(port))
        return -1;
    if (isGePort) {
        model().gePorts.at(port).part<GeLink>().counters = {};
    } else {
        // An FC port keeps its frame counts apart from its record, so both have to be reset.
        model().records.ports[port].counters = SharedRecords::emptyPort().counters;
        model().ports.at(port).part<EthernetFrames>() = {};
    }
    return 0;
}

int fport64ClearErrs(SwitchHandle, int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().ports.contains(port))
        return -1;
    using Counters = PortCounters;
    for (const auto counter : {&Counters::linkFailures, &Counters::crcErrors, &Counters::rxCrcErrors,
                               &Counters::invalidTransmissionWords, &Counters::protocolErrors, &Counters::lossOfSignal,
                               &Counters::lossOfSync, &Counters::class3Discards, &Counters::fecUncorrected})
        model().records.ports[port].counters.*counter = 0;
    return 0;
}
