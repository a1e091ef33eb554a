// What REST documents are made of. One writer puts it down as XML, the other as JSON.
#pragma once

#include <string_view>

#include "core/streams/scalar.h"

namespace mox {

class Markup {
public:
    // Whether one object may hold several members of the same name.
    const bool repeatsNames;

    explicit Markup(bool repeatsNames) : repeatsNames(repeatsNames) {}
    virtual ~Markup() = default;
    Markup(const Markup&) = delete;
    Markup& operator=(const Markup&) = delete;

    virtual void openObject(std::string_view name) = 0;
    virtual void closeObject() = 0;
    // Of the object just opened; JSON has none.
    virtual void attribute(std::string_view name, std::string_view text) = 0;

    // JSON names the list, XML each of its members.
    virtual void openList(std::string_view name) = 0;
    virtual void closeList() = 0;

    virtual void value(std::string_view name, const Scalar&) = 0;
};

} // namespace mox
