// Shared memory that goes with a message between this library and its daemon.
#pragma once

#include <cstdint>
#include <utility>

#include <sys/ipc.h>
#include <sys/mman.h>
#include <sys/shm.h>
#include <unistd.h>

namespace mox {

// A segment that is attached here, and removed with its owner. Only its user and group can open it:
// documents hold credentials.
class SharedSegment {
public:
    // A new one, zeroed.
    explicit SharedSegment(size_t size) : segment(shmget(IPC_PRIVATE, size, IPC_CREAT | IPC_EXCL | 0660)) { attach(); }
    // One that the other side has made and left to us.
    static SharedSegment adopt(int32_t id)
    {
        SharedSegment other;
        other.segment = id;
        other.attach();
        return other;
    }
    SharedSegment(SharedSegment&& other) noexcept
        : segment(std::exchange(other.segment, -1)), bytes(std::exchange(other.bytes, nullptr)),
          length(std::exchange(other.length, 0)), isDoomed(other.isDoomed)
    {
    }
    SharedSegment& operator=(SharedSegment&&) = delete;
    ~SharedSegment()
    {
        const int32_t id = release();
        if (id >= 0 && !isDoomed)
            shmctl(id, IPC_RMID, nullptr);
    }

    bool exists() const { return segment >= 0; }
    int32_t id() const { return segment; }
    char* data() const { return bytes; } // NULL when it could not be attached
    size_t size() const { return length; }

    // Has the system remove it when nobody is attached any more, so that it does not outlive a process that is
    // killed. Until then the other side can still attach.
    void removeWhenLeft() { isDoomed = bytes && shmctl(segment, IPC_RMID, nullptr) == 0; }

    // Leaves the segment to the other side.
    int32_t release()
    {
        if (bytes)
            detach(std::exchange(bytes, nullptr));
        return std::exchange(segment, -1);
    }

private:
    SharedSegment() = default;

    void attach()
    {
        shmid_ds status{};
        if (segment < 0 || shmctl(segment, IPC_STAT, &status) != 0)
            return;
        void* address = shmat(segment, nullptr, 0);
        if (address == reinterpret_cast<void*>(-1))
            return;
        bytes = static_cast<char*>(address);
        length = status.shm_segsz;
    }

    void detach(char* address) const
    {
#ifdef __SANITIZE_THREAD__
        // The sanitizer does not see shmdt, and would take the next segment at this address for this one.
        const size_t page = getpagesize();
        munmap(address, (length + page - 1) / page * page);
#else
        shmdt(address);
#endif
    }

    int32_t segment = -1;
    char* bytes = nullptr;
    size_t length = 0;
    bool isDoomed = false;
};

} // namespace mox
