// Doubly linked lists of nodes that their users allocate.
#pragma once

#include <mox/list.h>

extern "C" {

void lstInit(List*);
void lstAdd(List*, ListNode*);
ListNode* lstFirst(const List*);
ListNode* lstNext(const ListNode*);
ListNode* lstGet(List*);          // removes the first node and hands it to the caller
void lstDelete(List*, ListNode*); // removes a node and hands it to the caller
void lstFree(List*);              // frees every node, not the list

} // extern "C"
