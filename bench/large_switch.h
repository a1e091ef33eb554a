// A switch with any number of FC ports.
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include <mox/api.h>

#include "tarix/standin/control.h"

// Every other port is online.
class LargeSwitch {
public:
    // Clones port 0 and its record for each number, then opens a session on the result. A failure
    // to open it ends the process.
    explicit LargeSwitch(int ports)
    {
        tarix::reset();
        auto& model = tarix::model();
        // Copies, not references, because the first pass of the loop overwrites port 0 itself.
        const auto port = model.ports.at(0);
        const auto record = model.records.ports[0];
        for (int number = 0; number < ports; ++number) {
            auto& added = model.ports[number] = port;
            // Spreads the number over two bytes: port 1799 gets 0x27 and 0x07. The names stay
            // distinct up to 8,192 ports.
            added.wwn[0] = static_cast<uint8_t>(0x20 | number >> 8);
            added.wwn[1] = static_cast<uint8_t>(number);
            added.portInSlot = number;
            model.records.ports[number] = record;
            // Odd numbers lose ACTIVE; for even ones the mask ~0u changes nothing.
            model.records.ports[number].flags &= number % 2 ? ~uint32_t{PortRecord::ACTIVE} : ~0u;
            tarix::movePort(number, 0);
        }
        // With 60 ports this covers 60 to 63; from 64 ports on it does nothing.
        for (int number = ports; number < 64; ++number)
            tarix::movePort(number, -1);
        model.records.switches[0].userPorts = model.records.switches[0].portRecords = ports;
        if (MOX_Initialize("bench", &session, nullptr, wwn).code != MOX_SUCCESS)
            std::abort();
        session.flags = MOX_SESSION_REST | MOX_SESSION_JSON;
    }
    ~LargeSwitch() { MOX_Cleanup(); }

    // Returns a copy of the reply, or an empty text if the request failed, so callers notice a
    // failure by checking the content.
    std::string answer(std::string_view document)
    {
        char* reply = nullptr;
        int32_t length = 0;
        MOX_RequestAttributes attributes{};
        const auto result = mox_jsonHandler(&session, document.data(), static_cast<int32_t>(document.size()), &reply,
                                            &length, wwn, nullptr, nullptr, &attributes);
        const std::string text = result.code == MOX_SUCCESS && reply ? std::string(reply, length) : "";
        for (void* block : {reply, attributes.responseUrl, attributes.className, attributes.opname})
            free(block);
        return text;
    }

    MOX_Session session{};
    uint8_t wwn[8]{};
};
