/*
 * Serves the management addresses of the model, and checks and converts IPv4 addresses and masks.
 * A caller first gets the slot ids, then reads the table with counts equal to the model's, and
 * writes it back with the same ids and reserved areas; a table that differs in these is refused.
 * Slots are matched by position, so their order in the model ties these calls together.
 */
#include "tarix/ipadm.h"

#include <bit>
#include <cstring>

#include <arpa/inet.h>

#include "tarix/standin/call.h"
#include "tarix/standin/mgmt/addresses.h"

using namespace tarix;

namespace {

constexpr int noRoom = -1;
constexpr int refused = -1;

// Accepts only dotted IPv4 and gives host byte order, so that bits can be counted from the top. On
// failure the output is left as it was.
bool parse(const char* text, uint32_t* address)
{
    in_addr parsed;
    if (!text || inet_pton(AF_INET, text, &parsed) != 1)
        return false;
    *address = ntohl(parsed.s_addr);
    return true;
}

// Reading a table and checking it both take the areas from usedMemory<Areas>(), which must
// therefore give the same bytes each time.
struct Areas { // of a table
    ipAdmAddrTable::Area40 first;
    ipAdmAddrTable::Area44 second;
};

// Whether a caller's table has as many slots as the model. The caller has read their ids before, in the model's order.
bool fits(const ipAdmAddrTable& table)
{
    const auto& addresses = model().part<ManagementAddresses>();
    return table.localCount == int(addresses.local.size()) && table.gwCount == int(addresses.gateways.size());
}

// Compares every byte, padding included, so a caller must hand back the id as it got it and not
// rebuild it field by field.
bool isSame(const auto& id, const auto& other)
{
    return memcmp(&id, &other, sizeof id) == 0;
}

// Whether a caller gives back what it has read, with the bytes that it knows nothing about.
bool isAsRead(const ipAdmAddrTable& table)
{
    const auto& addresses = model().part<ManagementAddresses>();
    for (int i = 0; i < table.localCount; i++)
        if (!isSame(table.localIds[i], addresses.local[i].id))
            return false;
    for (int i = 0; i < table.gwCount; i++)
        if (!isSame(table.gwIds[i], addresses.gateways[i].id))
            return false;
    return isSame(*table.reserved40, usedMemory<Areas>().first) &&
           isSame(*table.reserved44, usedMemory<Areas>().second);
}

} // namespace

// On entry the count is the room in the array, on return the number of ids written. With too
// little room neither the count nor the array changes.
int ipAdmLocalAddrIdGet(ipAdmLocalAddrId* ids, int32_t* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& slots = model().part<ManagementAddresses>().local;
    if (*count < int(slots.size()))
        return noRoom;
    *count = 0;
    for (const auto& slot : slots)
        ids[(*count)++] = slot.id;
    return 0;
}

int ipAdmGwAddrIdGet(ipAdmGwAddrId* ids, int32_t* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& slots = model().part<ManagementAddresses>().gateways;
    if (*count < int(slots.size()))
        return noRoom;
    *count = 0;
    for (const auto& slot : slots)
        ids[(*count)++] = slot.id;
    return 0;
}

int ipAdmIpAddrGet(ipAdmAddrTable* table)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!fits(*table))
        return refused;
    const auto& addresses = model().part<ManagementAddresses>();
    for (int i = 0; i < table->localCount; i++) {
        table->localAddrs[i] = addresses.local[i].address;
        table->localPrefixes[i] = addresses.local[i].prefix;
        table->localFlags[i] = addresses.local[i].flags;
    }
    for (int i = 0; i < table->gwCount; i++) {
        table->gwAddrs[i] = addresses.gateways[i].address;
        table->gwFlags[i] = addresses.gateways[i].flags;
    }
    table->flags = addresses.flags;
    memcpy(*table->reserved40, usedMemory<Areas>().first, sizeof *table->reserved40);
    memcpy(*table->reserved44, usedMemory<Areas>().second, sizeof *table->reserved44);
    return 0;
}

// All checks come before the first write, so a refused table changes nothing. The counts must be
// checked first, because isAsRead uses them to index the model's slots.
int ipAdmIpAddrSet(const ipAdmAddrTable* table, int, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!fits(*table) || !isAsRead(*table))
        return refused;
    auto& addresses = model().part<ManagementAddresses>();
    for (int i = 0; i < table->localCount; i++)
        addresses.local[i] = {table->localIds[i], table->localAddrs[i], table->localPrefixes[i], table->localFlags[i]};
    for (int i = 0; i < table->gwCount; i++)
        addresses.gateways[i] = {table->gwIds[i], table->gwAddrs[i], table->gwFlags[i]};
    addresses.flags = table->flags;
    note(Event::Committed, "management addresses");
    return 0;
}

const char* ipadm_error_to_string(int status)
{
    const Call call(__func__);
    return status == refused ? "The addresses were refused" : "The address service did not answer";
}

int ipAdmAddrValid(const char* text, int)
{
    const Call call(__func__);
    uint32_t address;
    return call.fails ? call.code : parse(text, &address) ? 0 : refused;
}

int ipAdmMaskValid(const char* text, int)
{
    const Call call(__func__);
    uint32_t mask;
    if (call.fails)
        return call.code;
    // A mask consists of ones, followed by zeros.
    return !parse(text, &mask) || std::popcount(mask) != std::countl_one(mask) ? refused : 0;
}

int ipAdmMaskToPrefix(const char* text, uint8_t* prefix)
{
    uint32_t mask;
    if (ipAdmMaskValid(text, 0) != 0 || !parse(text, &mask))
        return refused;
    *prefix = std::popcount(mask);
    return 0;
}

int ipAdmPrefixToMask(int prefix, char* mask, int size)
{
    const Call call(__func__);
    if (call.fails || prefix < 0 || prefix > 32)
        return refused;
    // Prefix 24 shifts by 8 and gives 0xffffff00. Prefix 0 is handled apart because a shift by 32
    // is undefined. A buffer too small for the text makes inet_ntop return null, which becomes a
    // refusal.
    const in_addr address{htonl(prefix ? ~0u << (32 - prefix) : 0)};
    return inet_ntop(AF_INET, &address, mask, size) ? 0 : refused;
}

int ipAdmIsSlotBased()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slotBased;
}

int ipAdmUpdateDNS(int change)
{
    const Call call(__func__);
    if (!call.fails)
        note(Event::Sent, "ddns " + std::to_string(change));
    return call.code;
}
