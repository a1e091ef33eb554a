// Opens the platform's system-configuration module for one question.
#pragma once

#include "tarix/chassis.h"

namespace mox {

class OpenModule {
public:
    OpenModule() : opened(sysModInit_v1(&module) == 0 && module) {}
    ~OpenModule()
    {
        if (module)
            sysModClose(&module);
    }
    OpenModule(const OpenModule&) = delete;
    OpenModule& operator=(const OpenModule&) = delete;

    SystemModule* module = nullptr;
    bool opened;
};

} // namespace mox
