// Owns a file descriptor and closes it.
#pragma once

#include <utility>

#include <unistd.h>

namespace mox {

class Descriptor {
public:
    explicit Descriptor(int fd = -1) : fd(fd) {}
    ~Descriptor() { close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    operator int() const { return fd; } // negative: not open
    void reset(int other)
    {
        close();
        fd = other;
    }
    bool close() // returns false when written data may be lost
    {
        const int closing = std::exchange(fd, -1);
        return closing < 0 || ::close(closing) == 0;
    }

private:
    int fd;
};

} // namespace mox
