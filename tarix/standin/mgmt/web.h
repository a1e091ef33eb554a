// The web front end: its two daemons, and the support uploads that one of them runs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tarix {

struct WebSession {
    std::string loginTime; // "2024/05/01-13:00:00"
    std::string host;
    std::string user;
    std::string application;
    std::string id;
    int fabricId = 128;
    bool hasToken = false;
    std::string protocol = "https";
    bool active = true;
};

struct SupportUploadRun {
    int32_t time;
    std::string server;
    int port;
    int errorCode;
    std::string message;
};

// Part of the model.
struct WebFrontEnd {
    bool https = true;
    size_t longestReply = SIZE_MAX; // for tests: longer states are cut off
    std::vector<WebSession> sessions;

    bool uploadBusy = false;
    int httpsTestStatus = 0;
    std::vector<SupportUploadRun> uploads; // the latest first
    std::vector<uint64_t> uploadFeatures;
};

} // namespace tarix
