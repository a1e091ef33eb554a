// The servers that the logs are forwarded to.
#pragma once

#include <string>
#include <vector>

namespace tarix {

// Part of the model.
struct Syslog {
    struct Server {
        std::string address;
        int port = 514;
        bool secure = false;
    };
    std::vector<Server> servers;
    int facility = 7;
    bool fromChassisAddress = false;
    bool hasCertificate = true; // the certificate authority's, needed for secure servers
};

} // namespace tarix
