// Doubly linked lists of nodes that their users allocate.
#pragma once

#include <cstdint>

extern "C" {

// The first fields of every node.
struct ListNode {
    ListNode* next;
    ListNode* previous;
};

struct List {
    ListNode* first;
    ListNode* last;
    int32_t count;
};

void lstInit(List*);
void lstAdd(List*, ListNode*);
ListNode* lstFirst(const List*);
ListNode* lstNext(const ListNode*);
ListNode* lstGet(List*);          // removes the first node and hands it to the caller
void lstDelete(List*, ListNode*); // removes a node and hands it to the caller
void lstFree(List*);              // frees every node, not the list

} // extern "C"
