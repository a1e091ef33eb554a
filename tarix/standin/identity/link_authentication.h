// The authentication of Fibre Channel links.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "tarix/fcsp.h"
#include "tarix/standin/model.h"

namespace tarix {

struct ChapSecrets {
    std::string peer;
    std::string local;
};

// Part of a logical switch.
struct LinkAuthentication {
    std::string types = "fcap,dhchap";
    std::string hashes = "sha256,sha1,md5";
    std::string groups = "0,1,2,3,4";
    int switchPolicy = AUTH_PASSIVE;
    int devicePolicy = AUTH_OFF;
    bool hasCertificate = false;        // for FCAP
    std::map<Wwn, ChapSecrets> secrets; // by peer
    std::vector<int> startedPorts;      // where authentication was last started by hand
};

} // namespace tarix
