// Crypto state beyond the configuration keys of logical switch 0.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/crypto.h"

namespace tarix {

// Part of the model.
struct Crypto {
    bool dataProcessorFips = false;
    std::vector<std::string> selfTestsRun; // names of their functions
    int sshTerminations = 0;
    std::vector<std::string> savedFiles;

    // Of the standby control processor, where there is one.
    CpVersion standbyVersion{9, 2, 0};
    std::vector<std::string> standbyLines; // what it was told to run
    std::string standbyOutput;             // and what each of them prints

    std::map<std::string, int> ikeRestarts; // by IPsec policy, with an entry for each of them
};

// Gives logical switch 0 the crypto settings of a new chassis, as the template default_generic has them.
void provideCryptoSettings();

} // namespace tarix
