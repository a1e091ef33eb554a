// The Ethernet configuration service: its settings for the whole switch, and how it answers.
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
    size_t longestReply = SIZE_MAX;        // for tests: longer replies are cut off
    bool listsAllChannels = false;         // the reply about dynamic channels also has the static ones
    bool standbyFillsBuffer = false;       // the standby writes into the caller's block, and gives no length
    std::map<int, std::string> errorTexts; // indexed by error number
};

// Registers the answer to a message, as a static object. A handler that returns nothing passes the message to the next
// one. After the last handler, the call fails.
struct UcidAnswer {
    using Handler = std::optional<std::string> (*)(const std::string& request);

    UcidAnswer(int service, int message, Handler);

    int service;
    int message;
    Handler handler;
};

// For a handler to return: makes the call fail with this error number and text.
std::optional<std::string> ucidRefusal(int number, const std::string& text);

// For a handler: whether the request went to the standby control processor.
bool ucidAskedOnStandby();

} // namespace tarix
