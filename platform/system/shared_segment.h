// Shared memory that belongs to a message between this library and its daemon.
#pragma once

#include <cstdint>
#include <utility>

#include <sys/ipc.h>
#include <sys/mman.h>
#include <sys/shm.h>
#include <unistd.h>

namespace mox {

// A shared segment, attached to this process and removed with the object. Only its user and group can open it, since
// documents hold credentials.
class SharedSegment {
public:
    // Makes a new segment, filled with zeros.
    explicit SharedSegment(size_t size) : segment(shmget(IPC_PRIVATE, size, IPC_CREAT | IPC_EXCL | 0660)) { attach(); }
    // Takes over a segment that the other side has made.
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

    // Marks the segment for removal when no process is attached any more, so that it does not outlive a killed process.
    // Until then the other side can still attach to it.
    void removeWhenLeft() { isDoomed = bytes && shmctl(segment, IPC_RMID, nullptr) == 0; }

    // Detaches the segment and leaves it to the other side.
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
        // The thread sanitizer does not notice shmdt and would confuse the next segment at this address with this one.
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
