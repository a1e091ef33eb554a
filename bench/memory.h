// How far the memory of this process grows at its peak, from the object's construction on.
#pragma once

#include <malloc.h>

#include <cstdlib>
#include <fstream>
#include <string>

class PeakMemory {
public:
    PeakMemory()
    {
        malloc_trim(0);                              // else the benchmark could use what an earlier one has freed
        std::ofstream("/proc/self/clear_refs") << 5; // resets the recorded peak
        before = kilobytes("VmRSS:");
    }

    double grownKilobytes() const { return kilobytes("VmHWM:") - before; }

private:
    static double kilobytes(const std::string& field)
    {
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);) {
            if (line.starts_with(field))
                return atof(line.c_str() + field.size());
        }
        return 0;
    }

    double before;
};
