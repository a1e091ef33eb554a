#include "tarix/list.h"

#include <cstdlib>

namespace {

struct Ends {
    ListNode* first;
    ListNode* last;
};

Ends& endsOf(List* list)
{
    return *reinterpret_cast<Ends*>(list);
}

} // namespace

void lstInit(List* list)
{
    *list = {};
}

void lstAdd(List* list, ListNode* node)
{
    auto& [first, last] = endsOf(list);
    *node = {nullptr, last};
    (last ? last->next : first) = node;
    last = node;
}

ListNode* lstFirst(const List* list)
{
    return reinterpret_cast<const Ends*>(list)->first;
}

ListNode* lstNext(const ListNode* node)
{
    return node->next;
}

ListNode* lstGet(List* list)
{
    ListNode* node = lstFirst(list);
    if (node)
        lstDelete(list, node);
    return node;
}

void lstDelete(List* list, ListNode* node)
{
    auto& [first, last] = endsOf(list);
    (node->previous ? node->previous->next : first) = node->next;
    (node->next ? node->next->previous : last) = node->previous;
}

void lstFree(List* list)
{
    while (ListNode* node = lstGet(list))
        free(node);
}
