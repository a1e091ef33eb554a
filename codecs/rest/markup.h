// The parts of a REST document. One writer writes them as XML, the other as JSON.
#pragma once

#include <string_view>

#include "core/streams/scalar.h"

namespace mox {

class Markup {
public:
    // Whether an object may hold several members with the same name.
    const bool repeatsNames;

    explicit Markup(bool repeatsNames) : repeatsNames(repeatsNames) {}
    virtual ~Markup() = default;
    Markup(const Markup&) = delete;
    Markup& operator=(const Markup&) = delete;

    virtual void openObject(std::string_view name) = 0;
    virtual void closeObject() = 0;
    // Adds an attribute to the object just opened. JSON leaves it out.
    virtual void attribute(std::string_view name, std::string_view text) = 0;

    // JSON writes the name once, for the list; XML writes it for each member.
    virtual void openList(std::string_view name) = 0;
    virtual void closeList() = 0;

    virtual void value(std::string_view name, const Scalar&) = 0;
};

} // namespace mox
