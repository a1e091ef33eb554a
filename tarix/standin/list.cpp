#include "tarix/list.h"

#include <cstdlib>

void lstInit(List* list)
{
    *list = {};
}

void lstAdd(List* list, ListNode* node)
{
    node->next = nullptr;
    node->previous = list->last;
    (list->last ? list->last->next : list->first) = node;
    list->last = node;
    list->count++;
}

ListNode* lstFirst(const List* list)
{
    return list->first;
}

ListNode* lstNext(const ListNode* node)
{
    return node->next;
}

ListNode* lstGet(List* list)
{
    ListNode* node = list->first;
    if (node)
        lstDelete(list, node);
    return node;
}

void lstDelete(List* list, ListNode* node)
{
    (node->previous ? node->previous->next : list->first) = node->next;
    (node->next ? node->next->previous : list->last) = node->previous;
    list->count--;
}

void lstFree(List* list)
{
    while (ListNode* node = lstGet(list))
        free(node);
}
