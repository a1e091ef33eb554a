// Lists of the switch OS.
#pragma once

#include "tarix/list.h"

namespace mox {

// The nodes of a list, for a loop: for (auto& operation : NodesOf<MOX_Operation>{request.operations}).
template <typename Node>
struct NodesOf {
    const List& list;

    struct Iterator {
        ListNode* node;
        Node& operator*() const { return *reinterpret_cast<Node*>(node); }
        void operator++() { node = lstNext(node); }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {lstFirst(&list)}; }
    Iterator end() const { return {nullptr}; }
};

// Appends a node. The list may have been only filled with zeros.
inline void addTo(List& list, ListNode& node)
{
    if (!lstFirst(&list))
        lstInit(&list);
    lstAdd(&list, &node);
}

} // namespace mox
