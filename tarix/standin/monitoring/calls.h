// Shared by the functions of the monitoring and flow libraries.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/text/comma_lists.h"
#include "platform/text/numbers.h"
#include "tarix/standin/call.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/standin/used_memory.h"

namespace tarix::md {

using mox::joinList;
using mox::splitList;
using Names = std::vector<std::string>;

// Returns the state of the current logical switch.
template <class State>
State& here()
{
    return servedSwitch().part<State>();
}

// Runs the body of a function that returns 0 or a code.
int answer(const char* function, auto&& body)
{
    const Call call(function);
    return call.fails ? call.code : body();
}

// The same for a function that also sets a status word.
int change(const char* function, int* status, auto&& body)
{
    return *status = answer(function, body);
}

// The same for a function without a result. When it fails, it fills nothing.
void run(const char* function, auto&& body)
{
    const Call call(function);
    if (!call.fails)
        body();
}

// Runs the body of a function that returns a text allocated with malloc, or NULL.
char* handOut(const char* function, auto&& body, int* status = nullptr)
{
    const Call call(function);
    if (status)
        *status = call.code;
    const std::optional<std::string> text = call.fails ? std::nullopt : std::optional<std::string>(body());
    return text ? strdup(text->c_str()) : nullptr;
}

inline std::optional<std::string> unlessEmpty(const std::string& text)
{
    return text.empty() ? std::nullopt : std::optional(text);
}

// What usedMemory() does, for gaps of a record, and for records that are too large for the stack.
void leaveUnset(auto&... parts)
{
    (memset(&parts, usedMemory<uint8_t>(), sizeof parts), ...);
}

template <class Record>
Record* allocate(size_t count = 1)
{
    const size_t size = std::max<size_t>(count, 1) * sizeof(Record);
    return static_cast<Record*>(memset(malloc(size), usedMemory<uint8_t>(), size));
}

template <class Record>
int handOutAll(const std::vector<Record>& records, Record** out)
{
    std::ranges::copy(records, *out = allocate<Record>(records.size()));
    return int(records.size());
}

template <size_t size>
void put(char (&field)[size], std::string_view text)
{
    field[text.copy(field, size - 1)] = '\0';
}

inline bool same(const std::string& a, const std::string& b)
{
    return strcasecmp(a.c_str(), b.c_str()) == 0;
}

inline bool has(const Names& names, const std::string& name)
{
    return std::ranges::find(names, name) != names.end();
}

inline void addAll(Names& names, const Names& more)
{
    for (const auto& name : more)
        if (!has(names, name))
            names.push_back(name);
}

inline void removeAll(Names& names, const Names& gone)
{
    std::erase_if(names, [&](const auto& name) { return has(gone, name); });
}

// Whether the text has only letters, digits and "_".
inline bool isName(std::string_view text)
{
    return !text.empty() && std::ranges::all_of(text, [](unsigned char c) { return isalnum(c) || c == '_'; });
}

// Whether the text is a number in this range, of at most 12 digits.
inline bool isNumberWithin(std::string_view text, uint32_t lowest, uint32_t highest)
{
    return text.size() <= 12 && mox::parseNumber<uint32_t>(text, lowest, highest);
}

bool areActions(const std::string& list);

} // namespace tarix::md
