// The rules of a class with many properties, gathered from the tables of its themes:
//
//   static const RuleTable<FcPortGet, FcPortSet, SWITCHFCPORT_INDEX_COUNT> rules{identityRules, stateRules};
//   return getProperties(get, rules);
//
// The rule that reads a property and the one that changes it may come from different themes. A property without any has
// no value and cannot be changed.
#pragma once

#include <array>
#include <initializer_list>

#include "core/kit/provider.h"

namespace mox {

template <typename Get, typename Set, size_t size>
class RuleTable {
public:
    using Rule = PropertyRule<Get, Set>;

    RuleTable(std::initializer_list<std::span<const Rule>> themes)
    {
        for (const auto& theme : themes) {
            for (const auto& [index, get, set] : theme) {
                auto& rule = rules[static_cast<size_t>(index)];
                assert(!(get && rule.get) && !(set && rule.set));
                rule.get = get ? get : rule.get;
                rule.set = set ? set : rule.set;
            }
        }
        for (auto& rule : rules) {
            rule.get = rule.get ? rule.get : getNothing;
            rule.set = rule.set ? rule.set : refuse;
        }
    }

    // getProperties and setProperties find their rules with these two.
    friend const Rule* findRule(const RuleTable& table, int32_t index)
    {
        return index >= 0 && static_cast<size_t>(index) < size ? &table.rules[static_cast<size_t>(index)] : nullptr;
    }
    friend bool inOrder(const RuleTable&) { return true; }

    // Whether a request can set the property.
    bool canChange(int32_t index) const { return rules[static_cast<size_t>(index)].set != refuse; }

private:
    static void getNothing(Get& get) { get.unsupported(); }
    static void refuse(Set& set)
    {
        if (set.descriptor().access != MOX_READ)
            set.report(libraryError(MOX_NOT_SUPPORTED, "Operation not supported"));
    }

    std::array<Rule, size> rules{};
};

} // namespace mox
