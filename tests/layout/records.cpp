/*
 * Holds the layout of the records for the switch, its ports, optics, environmental monitor and
 * management addresses, all at compile time. Several of them lie inside or next to one another in
 * larger records, so the numbers depend on each other: when a small record grows, the statements
 * about the larger one fail as well. Two function signatures are compared in the same way.
 */
#include "tests/layout/statements.h"

#include "tarix/em_units.h"
#include "tarix/ipadm.h"
#include "tarix/port.h"
#include "tarix/records.h"

// ---- The shared records

SIZE(FabricParameters, 80);
AT(FabricParameters, hbaTimeout, 8);
AT(FabricParameters, flags, 16);

SIZE(InteropParameters, 40);
AT(InteropParameters, domainOffset, 24);
AT(InteropParameters, safeZone, 36);

SIZE(SwitchRecord, 2584);
// The space from here to domain is 120 - 80 = 40 bytes, just the size stated for
// InteropParameters.
AT(SwitchRecord, interop, 80);
AT(SwitchRecord, domain, 120);
AT(SwitchRecord, gePorts, 132);
AT(SwitchRecord, domainLimit, 164);
AT(SwitchRecord, userPorts, 188);
AT(SwitchRecord, reconfigurationPort, 196);
AT(SwitchRecord, fabricState, 200);

SIZE(MediaLimits, 12);
SIZE(PeerRecord, 252);
AT(PeerRecord, speeds, 8);
AT(PeerRecord, portWwn, 52);
AT(PeerRecord, fecCorrected, 76);
AT(PeerRecord, current, 88);
AT(PeerRecord, txPower, 96);
AT(PeerRecord, rxPower, 104);
AT(PeerRecord, bbCredit, 120);
AT(PeerRecord, vendor, 132);
AT(PeerRecord, dateCode, 182);
AT(PeerRecord, voltageLimits, 192);
// The last limits end the record: 240 plus the 12 bytes of MediaLimits is 252, the size of
// PeerRecord.
AT(PeerRecord, rxPowerLimits, 240);

SIZE(PortCounters, 584);
AT(PortCounters, rxPeakByteRate, 56);
AT(PortCounters, txFrames, 72);
AT(PortCounters, rxLinkResets, 208);
AT(PortCounters, linkLevelInterrupts, 448);
AT(PortCounters, pcsBlockErrors, 488);
AT(PortCounters, fecUncorrected, 512);
AT(PortCounters, timedOutFrames, 544);
AT(PortCounters, rxNonOperational, 576);

SIZE(PortRecord, 1560);
AT(PortRecord, flags, 48);
AT(PortRecord, state, 60);
AT(PortRecord, disableReason, 240);
AT(PortRecord, transitions, 288);
AT(PortRecord, generation, 504);
AT(PortRecord, attributes, 508);
AT(PortRecord, chip, 514);
AT(PortRecord, portOfChip, 516);
AT(PortRecord, chipInstance, 520);
AT(PortRecord, mediaPollTime, 560);
AT(PortRecord, dportState, 568);
AT(PortRecord, interfaceId, 572);
AT(PortRecord, mac, 588);
AT(PortRecord, peer, 640);
// The peer's 252 bytes end at 640 + 252 = 892, which is no multiple of 8. The counters start at
// the next one, 896, and their 584 bytes reach to 1480, where bbCredit begins. A new counter would
// thus move the rest of the port record.
AT(PortRecord, counters, 896);
AT(PortRecord, bbCredit, 1480);
AT(PortRecord, leDomain, 1492);
AT(PortRecord, countersTime, 1508);
AT(PortRecord, internal, 1524);
AT(PortRecord, interrupts, 1540);

SIZE(GePortRecord, 452);
AT(GePortRecord, flags, 48);
AT(GePortRecord, status, 56);
AT(GePortRecord, led, 264);
AT(GePortRecord, mediaPollTime, 268);

SIZE(OpticRecord, 516);
AT(OpticRecord, wraps[0].electrical, 2);
AT(OpticRecord, wraps[1].optical, 9);
AT(OpticRecord, powerOn[0].hours, 28);
AT(OpticRecord, powerOn[1].hours, 32);

AT(ChassisRecords, ports, 41344);
AT(ChassisRecords, gePorts, 2856544);
// From gePorts to here there are 2972256 - 2856544 = 115712 bytes, which is 256 records of the 452
// bytes stated for GePortRecord.
AT(ChassisRecords, optics, 2972256);
// The first index of optics yields a whole row of 256 records and not a single one, so code has to
// index twice to reach an optic.
SIZE(ChassisRecords::optics[0], 256 * 516);

AT(PortMap, fc, 8);
AT(PortMap, ge, 1812);

AT(SwitchInstance, peerHandle, 4);
AT(SwitchInstance, records, 8);
AT(SwitchInstance, ports, 20);

// ---- Ports

ROOM(PortIterator, 12);
AT(PortIterator, state, 8);
AT(PortIterator::State, sessionFlags, 20);

// ---- The environmental monitor

SIZE(EmInventory, 212);
AT(EmInventory, unit, 4);
AT(EmInventory, type, 16);
AT(EmInventory, bladeType, 24);
AT(EmInventory, model, 57);
AT(EmInventory, removable, 100);
AT(EmInventory, sensorGroups, 140);
AT(EmInventory, sensorGroup, 144);

SIZE(EmFru, 112);
AT(EmFru, header.manufactured, 16);
AT(EmFru, header.invalid, 24);
AT(EmFru, header.vendorRevision, 106);
SIZE(EmFruUsage, 16);
AT(EmFruUsage, hoursAlive, 4);

SIZE(EmSupplierData, 84);
AT(EmSupplierData, vendorPartNumber, 20);
AT(EmSupplierData, serialNumber, 67);

SIZE(EmChassisUnit, 164);
AT(EmChassisUnit, unit, 8);
AT(EmChassisUnit, headerVersion, 20);
AT(EmChassisUnit, power, 24);
AT(EmChassisUnit, serialNumber, 47);
AT(EmChassisUnit, manufactured, 64);
AT(EmChassisUnit, invalid, 80);
AT(EmChassisUnit, code, 84);
AT(EmChassisUnit, vendorId, 97);
AT(EmChassisUnit, vendorRevision, 150);

SIZE(EmSensor, 40);
AT(EmSensor, state, 16);
AT(EmSensor, type, 24);
AT(EmSensor, value, 36);

SIZE(EmTemperature, 16);
// The 19200 bytes before the count have room for 1200 entries of 16 bytes.
AT(EmTemperatures, count, 19200);

ROOM(EmWwnCard, 4);
ROOM(EmSupplyStatus, 12);
AT(EmSupplyStatus, state, 4);
ROOM(EmSupplyTemperature, 16);
AT(EmSupplyTemperature, celsius, 4);
ROOM(EmFanStatus, 40);
AT(EmFanStatus, state, 32);

SIZE(EmHistoryEntry, 36);
AT(EmHistoryEntry, unit, 28);
AT(EmHistoryEntry, event, 30);
AT(EmHistoryEntry, time, 32);

// The comparison is exact: a changed return type, parameter or const fails here, even where a call
// would still compile through a conversion.
FUNCTION(em_get_slot_count, int(int*));
FUNCTION(em_get_hil_led_blade_disabled, int(const EmInventory*));

// ---- Management addresses

SIZE(ipAdmLocalAddrId, 32);
AT(ipAdmLocalAddrId, interface, 8);
AT(ipAdmLocalAddrId, family, 24);
SIZE(ipAdmGwAddrId, 16);
AT(ipAdmGwAddrId, family, 8);

SIZE(sockaddr_storage, 128);
SIZE(ipAdmAddrTable, 48);
AT(ipAdmAddrTable, gwCount, 20);
AT(ipAdmAddrTable, flags, 36);
SIZE(ipAdmAddrTable::Area40, 140);
SIZE(ipAdmAddrTable::Area44, 384);

ROOM(SwitchNameReply, 8);
AT(SwitchNameReply, code, 2);
AT(SwitchNameReply, fabricId, 4);
