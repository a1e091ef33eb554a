#include "platform/ports/port_lists.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "platform/log.h"
#include "platform/ports/ports.h"
#include "platform/session.h"

namespace mox {
namespace {

// Types of monitored objects, as the monitoring service numbers them.
constexpr int32_t typesWithSlot[] = {3, 4, 5, 7, 17, 18, 21, 22, 25};
constexpr int32_t ethernetPorts = 19;
constexpr int32_t portIds = 23;

constexpr size_t itemLimit = 262'144; // far more than a switch has ports
constexpr uint32_t firstCapacity = 12'288;

// Returns the next part that is not empty, and removes it from the rest.
std::string_view nextPart(std::string_view& rest, char separator)
{
    rest.remove_prefix(std::min(rest.find_first_not_of(separator), rest.size()));
    const auto part = rest.substr(0, rest.find(separator));
    rest.remove_prefix(part.size());
    return part;
}

// Reads the digits at the beginning of a text. Returns nothing when there are none, or when the number exceeds the
// limit.
std::optional<int32_t> leadingNumber(std::string_view text, int32_t limit = std::numeric_limits<int32_t>::max(),
                                     int base = 10)
{
    if (base == 16 && (text.starts_with("0x") || text.starts_with("0X")))
        text.remove_prefix(2);
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
    if (error != std::errc() || value > static_cast<uint32_t>(limit))
        return std::nullopt;
    return static_cast<int32_t>(value);
}

// Returns 0 when the text has only decimal digits or is empty, else -1.
int32_t check_integer_param(std::string_view text)
{
    return text.find_first_not_of("0123456789") == text.npos ? 0 : -1;
}

std::optional<int32_t> number(std::string_view text)
{
    return check_integer_param(text) == 0 ? leadingNumber(text) : std::nullopt;
}

// "a-b", or "a" with both ends the same.
struct Range {
    int32_t first;
    int32_t last;
};

std::optional<Range> readRange(std::string_view text, int32_t limit)
{
    const auto first = leadingNumber(nextPart(text, '-'), limit);
    const auto lastText = nextPart(text, '-');
    const auto last = lastText.empty() ? first : leadingNumber(lastText, limit);
    if (!first || !last)
        return std::nullopt;
    return Range{*first, *last};
}

// Writes the numbers of a range as items of a port list.
class ItemWriter {
public:
    void add(std::string_view item)
    {
        if (items.size() < itemLimit)
            items.emplace_back(item);
    }
    void add(const std::string& before, std::optional<int32_t> first, std::optional<int32_t> last)
    {
        if (!first || !last)
            return;
        for (int64_t n = *first; n <= *last && items.size() < itemLimit; ++n)
            items.push_back(before + std::to_string(n));
    }

    std::vector<std::string> items;
};

void addRange(ItemWriter& list, std::string item, int32_t type)
{
    std::string kind;
    if (type == ethernetPorts) {
        kind = item.find('x') == item.npos ? "ge" : "xge";
        std::erase_if(item, [](char c) { return c == 'x' || c == 'g' || c == 'e'; });
    }
    std::string_view rest = item;
    const auto start = nextPart(rest, '-');
    const auto end = nextPart(rest, '-');
    if (type == portIds)
        return list.add({}, leadingNumber(start, INT32_MAX, 16), leadingNumber(end, INT32_MAX, 16));

    const auto first = process_slotport_str(start);
    if (!first && start.find('/') != start.npos)
        return; // the text begins with a slot that is not valid
    if (!first)
        return list.add(kind, leadingNumber(start), leadingNumber(end));
    if (const auto last = process_slotport_str(end)) {
        if (first->slot == last->slot)
            list.add(std::to_string(first->slot) + '/' + kind, first->port, last->port);
        return;
    }
    const bool withSlot = type == ethernetPorts || std::count(std::begin(typesWithSlot), std::end(typesWithSlot), type);
    std::string_view parts = start;
    const auto slot = nextPart(parts, '/');
    list.add(withSlot ? std::string(slot) + '/' + kind : "", first->port, leadingNumber(end));
}

size_t portListSize(uint32_t capacity)
{
    return offsetof(MOX_QMTPortList, items) + size_t{capacity} * sizeof(char*);
}

std::optional<MOX_TQSlotRange> readSlotRange(std::string_view item)
{
    constexpr int32_t limit = 255;
    constexpr Range allPorts{limit, limit};
    const auto slots = readRange(nextPart(item, '/'), limit);
    const auto portText = nextPart(item, '/');
    const auto ports = portText.starts_with('*') ? allPorts : readRange(portText, limit);
    if (!slots || !ports)
        return std::nullopt;
    return MOX_TQSlotRange{static_cast<uint8_t>(slots->first), static_cast<uint8_t>(slots->last),
                           static_cast<uint8_t>(ports->first), static_cast<uint8_t>(ports->last)};
}

void setIndexRange(MOX_TQIndexRange& out, int32_t domain, const Range& indexes)
{
    out.domain = static_cast<uint8_t>(domain);
    out.indexStart = static_cast<uint16_t>(indexes.first);
    out.indexStop = static_cast<uint16_t>(indexes.last);
}

} // namespace

std::optional<SlotPort> process_slotport_str(std::string_view text)
{
    const auto slot = number(nextPart(text, '/'));
    const auto port = number(nextPart(text, '/'));
    if (!slot || !port)
        return std::nullopt;
    return SlotPort{*slot, *port};
}

int32_t userPortOf(const std::optional<SlotPort>& at)
{
    return at ? fchassisUserPortNumber(at->slot, 0, at->port) : -1;
}

SlotPort placeOf(int32_t port)
{
    SlotPort place{-1, -1};
    fportGetSlot(switchHandle(), port, &place.slot, nullptr, &place.port);
    return place;
}

std::optional<int32_t> process_slot_str(std::string_view text)
{
    return number(nextPart(text, '/'));
}

std::vector<std::string> portListItems(std::string_view text, int32_t objectType, bool isRest)
{
    if (isRest && objectType == portIds)
        return {"All Pids monitored"};
    ItemWriter list;
    for (auto item = nextPart(text, ','); !item.empty(); item = nextPart(text, ',')) {
        if (item.find('-') == item.npos)
            list.add(item);
        else
            addRange(list, std::string(item), objectType);
    }
    return std::move(list.items);
}

} // namespace mox

using namespace mox;

MOX_QMTPortList* MOXQMTPortListParser(const char* text, int32_t objectType, MOX_Session* session)
{
    auto* list = static_cast<MOX_QMTPortList*>(calloc(1, portListSize(firstCapacity)));
    if (!list)
        return nullptr;
    list->capacity = firstCapacity;
    try {
        for (const auto& item : portListItems(text ? text : "", objectType, isRestSession(session))) {
            if (MOXaddToPortlist(item.c_str(), &list) != 0)
                throw std::bad_alloc();
        }
    } catch (const std::bad_alloc&) {
        MOX_LOG(Failure, "No memory for the items of a port list");
        MOXFreeQMTPortList(&list);
    }
    return list;
}

int32_t MOXaddToPortlist(const char* item, MOX_QMTPortList** listPointer)
{
    if (!item || !listPointer || !*listPointer)
        return -1;
    auto* list = *listPointer;
    if (list->count >= list->capacity) {
        const uint32_t capacity = std::max(list->capacity * 2, firstCapacity);
        list = static_cast<MOX_QMTPortList*>(realloc(list, portListSize(capacity)));
        if (!list)
            return -1;
        list->capacity = capacity;
        *listPointer = list;
    }
    char* copy = strdup(item);
    if (!copy)
        return -1;
    list->items[list->count++] = copy;
    return 0;
}

void MOXFreeQMTPortList(MOX_QMTPortList** list)
{
    if (!list || !*list)
        return;
    for (uint32_t i = 0; i < (*list)->count; ++i)
        free((*list)->items[i]);
    free(*list);
    *list = nullptr;
}

int32_t MOX_TQSlotPortListParser(const char* text, MOX_TQPortSelection* selection)
{
    if (!text || !selection)
        return 0;
    if (*text == '*') {
        selection->slotRanges[0] = {255, 255, 255, 255};
        selection->allPorts = 1;
        return 1;
    }
    std::string_view rest = text;
    int32_t count = 0;
    for (auto& out : selection->slotRanges) {
        const auto range = readSlotRange(nextPart(rest, ','));
        if (!range)
            break;
        out = *range;
        ++count;
    }
    return count;
}

int32_t MOX_TQIndexPortListParser(const char* text, MOX_TQPortSelection* selection)
{
    constexpr int32_t highestDomain = 255;
    constexpr int32_t highestIndex = 0xffff;
    if (!text || !selection)
        return 0;
    const int domain = fgetMyDomain(switchHandle());
    if (*text == '*') {
        setIndexRange(selection->indexRanges[0], domain, {highestIndex, highestIndex});
        selection->allPorts = 1;
        return 1;
    }
    // "start-stop" of this switch, or "domain,start-stop".
    std::string_view rest = text;
    const auto first = nextPart(rest, ',');
    const auto second = nextPart(rest, ',');
    const auto namedDomain = second.empty() ? domain : leadingNumber(first, highestDomain);
    const auto indexes = readRange(second.empty() ? first : second, highestIndex);
    if (!namedDomain || !indexes)
        return 0;
    setIndexRange(selection->indexRanges[0], *namedDomain, *indexes);
    return 1;
}
