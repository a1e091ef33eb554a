// The Ethernet configuration service: what it keeps of the whole switch, and how it answers.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace tarix {

// Part of the model.
struct EthernetSwitch {
    bool lacpCapable = false;
    bool fcoeCapable = false;
    uint16_t lacpPriority = 32768;
    uint32_t enodes = 0;
    size_t longestReply = SIZE_MAX;        // for tests: what is longer comes cut short
    bool listsAllChannels = false;         // in the answer about the dynamic ones
    std::map<int, std::string> errorTexts; // by error number
};

// As a static object: the answer to one message. Without a reply the next one for that message is asked, and
// after the last the call fails.
struct UcidAnswer {
    using Handler = std::optional<std::string> (*)(const std::string& request);

    UcidAnswer(int service, int message, Handler);

    int service;
    int message;
    Handler handler;
};

// For a handler to return: the call fails with this error number, which the text explains.
std::optional<std::string> ucidRefusal(int number, const std::string& text);

// For a handler: whether the request went to the standby control processor.
bool ucidAskedOnStandby();

} // namespace tarix
