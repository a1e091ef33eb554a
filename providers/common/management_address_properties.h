// Shows and changes management addresses through properties.
//
// A provider reads the whole table, shows or changes it one property at a time, and writes it back if it has changed:
//
//   AddressTable table;
//   const bool changed = readAddresses(set, table) && mox_set_gateway(set, table);
//   if (changed)
//       status = setIPAddresses(table);
#pragma once

#include "core/kit/provider.h"
#include "platform/switch/management_addresses.h"

namespace mox {

// Reads the management addresses. If that fails, reports an error of the operation with the text and returns false.
bool readAddresses(const ObjectRequest&, AddressTable&, const char* failure = "Could not get IP addresses\n");

// Each getter replaces the property's value. When there is none, functions marked "reports" clear the property and put
// the error "Could not get ..." on it. Those named "_ex" only clear it, and the others leave it as it is.

void mox_get_ip_address(PropertyGet&, const AddressTable&, ipAdmInterface, AddressFormatter); // of the switch; reports
void mox_get_ip_address_ex(PropertyGet&, const AddressTable&, const AddressOwner&, uint32_t origins);
void mox_get_subnet_mask(PropertyGet&, const AddressTable&, AddressOrigin); // of the switch
void mox_get_ipfc_address(PropertyGet&, const AddressTable&, int32_t logicalSwitch);
void mox_get_ipfc_subnet_mask(PropertyGet&, const AddressTable&, int32_t logicalSwitch);
void mox_get_gateway(PropertyGet&, const AddressTable&, int32_t cp);          // a list of texts; reports
void mox_get_gateway_ex(PropertyGet&, const AddressTable&, uint32_t origins); // of this CP; a text gets only the first
void mox_get_gateway_list(PropertyGet&, const AddressTable&, int32_t cp);     // a list of entries; reports
void mox_get_linklocal_address(PropertyGet&, int32_t cp);

// A text property gets the IPv4 mask of a CP, a list its IPv4 and IPv6 addresses. Returns 0, or the platform's status
// when the mask cannot be read.
int32_t mox_get_CpIpAddress(PropertyGet&, int32_t cp);

enum class Ipv6Info { Addresses, States, Origins };
void mox_get_ipv6_address_info(PropertyGet&, const AddressTable&, Ipv6Info); // of the switch; reports

// Each setter returns whether the table has changed. A value that cannot be stored is reported on the property, and
// what it should replace stays in the table.

bool mox_set_gateway(PropertySet&, AddressTable&); // of this CP, and of its peer in a chassis
bool mox_set_ip_address_ex(PropertySet&, AddressTable&, const AddressOwner&);
// Takes a list of addresses or masks of the switch. With `replace`, static ones that are not in the list are removed.
bool mox_set_ip_address(PropertySet&, AddressTable&, ipAdmInterface, AddressWriter, bool replace);
bool mox_set_subnet_mask(PropertySet&, AddressTable&); // of the switch, and of both CPs in a chassis
bool mox_set_ipfc_address(PropertySet&, AddressTable&, int32_t logicalSwitch);
bool mox_set_ipfc_subnet_mask(PropertySet&, AddressTable&, int32_t logicalSwitch);

} // namespace mox
