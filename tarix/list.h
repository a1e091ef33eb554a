// Doubly linked lists of nodes that their users allocate.
#pragma once

#include <cstdint>

extern "C" {

// What a node starts with.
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
ListNode* lstGet(List*);          // takes the first node out; it is the caller's then
void lstDelete(List*, ListNode*); // takes a node out; it is the caller's then
void lstFree(List*);              // frees every node, not the list

} // extern "C"
