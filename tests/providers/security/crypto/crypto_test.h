// Requests to the certificate and crypto classes, and the commands that they run.
#pragma once

#include <filesystem>

#include <mox/crypto.h>

#include "platform/system/files.h"
#include "tarix/standin/files.h"
#include "tarix/standin/security/crypto.h"
#include "tests/objects.h"

namespace mox::test {

class CryptoTest : public ObjectTest {
protected:
    explicit CryptoTest(tarix::Preset preset = tarix::Preset::Chassis) : ObjectTest(preset)
    {
        session.flags = MOX_SESSION_REST;
    }

    int32_t code() const { return errorIn(last->operationError).rc; }

    static size_t timesRun(std::string_view part)
    {
        return std::ranges::count_if(tarix::journal(tarix::Event::Run),
                                     [&](const auto& line) { return line.find(part) != line.npos; });
    }

    // Waits for a command that the library starts without waiting for it.
    static bool comesToRun(std::string_view part, size_t times = 1)
    {
        return comesTrue([&] { return timesRun(part) >= times; });
    }

    static Texts temporaryFiles()
    {
        Texts names;
        for (const auto& entry : std::filesystem::directory_iterator(tarix::path("/tmp")))
            names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }

    static tarix::Crypto& crypto() { return tarix::model().part<tarix::Crypto>(); }
    static tarix::ConfigValue stored(const char* key)
    {
        tarix::journal(tarix::Event::Run); // also applies what commands have changed
        return tarix::findSwitch(0)->committedConfig.at(key);
    }
};

} // namespace mox::test
