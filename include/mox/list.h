// Doubly linked lists of the switch OS, which some records of this interface contain.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// The first fields of every node. Nodes come from malloc.
struct ListNode {
    ListNode* next;
    ListNode* previous;
};

// Only the functions of the switch OS look inside: <tarix/list.h> declares them. A list that is filled with zeros is
// empty.
struct List {
    void* reserved[9];
};

} // extern "C"
#pragma GCC visibility pop
