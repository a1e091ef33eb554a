// The open transactions of the policies and of FCoE, at most one of each kind.
#pragma once

namespace tarix {

struct Transaction {
    int id = 0; // 0: none is open
    bool abortable = true;
    int owner = 0; // the id of its process; 0: this one
    int logicalSwitch = 0;
};

// Part of the model.
struct Transactions {
    Transaction secure; // of a secure fabric
    Transaction acl;
    Transaction fcoe;
    Transaction ipFilter;
    int lastId = 0;
};

} // namespace tarix
