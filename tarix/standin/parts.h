// Holds the state that families keep in structs of their own.
#pragma once

#include <any>
#include <map>
#include <typeindex>

namespace tarix {

// One object of each type, made on first use.
class Parts {
public:
    template <class State>
    State& get() const
    {
        std::any& slot = slots[typeid(State)];
        return slot.has_value() ? *std::any_cast<State>(&slot) : slot.emplace<State>();
    }

private:
    mutable std::map<std::type_index, std::any> slots;
};

} // namespace tarix
