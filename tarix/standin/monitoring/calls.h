// Shared by the functions of the monitoring and flow libraries.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>

#include "tarix/standin/call.h"

namespace tarix::md {

using Names = std::vector<std::string>;

// Returns the state of the current logical switch.
template <class State>
State& here()
{
    const LogicalSwitch* current = currentSwitch();
    return (current ? current : findSwitch(0))->part<State>();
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

template <class Record>
Record* allocate(size_t count = 1)
{
    return static_cast<Record*>(calloc(std::max<size_t>(count, 1), sizeof(Record)));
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

inline Names split(const std::string& list)
{
    Names names;
    std::istringstream items(list);
    for (std::string item; std::getline(items, item, ',');)
        if (!item.empty())
            names.push_back(item);
    return names;
}

inline std::string join(const Names& names)
{
    std::string list;
    for (const auto& name : names)
        list.append(list.empty() ? "" : ",").append(name);
    return list;
}

// Whether the text has only letters, digits and "_".
inline bool isName(std::string_view text)
{
    return !text.empty() && std::ranges::all_of(text, [](unsigned char c) { return isalnum(c) || c == '_'; });
}

inline bool isNumberWithin(const std::string& text, long long lowest, long long highest)
{
    return !text.empty() && text.size() <= 12 && text.find_first_not_of("0123456789") == text.npos &&
           std::stoll(text) >= lowest && std::stoll(text) <= highest;
}

inline std::string slotAndPort(int port)
{
    const Port& found = model().ports.at(port);
    return std::to_string(found.slot) + '/' + std::to_string(found.portInSlot);
}

bool areActions(const std::string& list);

} // namespace tarix::md
