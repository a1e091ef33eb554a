// Requests to services of other processes on this control processor.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include <sys/types.h>

#include <mox/result.h>

extern "C" {

struct IpcAddress {
    uint16_t node; // myNode
    uint16_t port; // 1024
    char service[20];
};
static_assert(sizeof(IpcAddress) == 24);

uint16_t myNode(void);
uint16_t peerNode(void); // the other control processor

// Sends a request and waits for the reply. `replyLength` is the size of the buffer on entry and the length of the reply
// on return. The time limit is {seconds, microseconds}, or NULL for none. Returns 0, -5 after the time limit, or
// another negative code.
[[nodiscard]] int ipcSendRcv(const IpcAddress*, int32_t message, const void* request, int32_t length, void* reply,
                             int32_t* replyLength, const int32_t timeLimit[2]);

// Sends a message to which the service gives an empty reply.
[[nodiscard]] int ipcSend(const IpcAddress*, int32_t message, const void* data, int32_t length,
                          const int32_t timeLimit[2]);

// Sends such a message in several pieces.
struct IpcItem {
    const void* data;
    int32_t length;
};
[[nodiscard]] int ipcVASend(const IpcAddress*, int32_t message, int count, const IpcItem*);

MOX_Result mox_ipcdb_init(void);

} // extern "C"

namespace tarix {

struct IpcRequest {
    int32_t message;
    std::string data;
    uid_t sender; // confirmed by the operating system
    gid_t senderGroup;
};

// Offers a service under a name until the object is destroyed. The handler runs on several threads. If it returns no
// reply, the sender's call fails.
class IpcService {
public:
    using Handler = std::function<std::optional<std::string>(const IpcRequest&)>;

    IpcService(const std::string& name, Handler, int threads = 4);
    ~IpcService();
    IpcService(const IpcService&) = delete;
    IpcService& operator=(const IpcService&) = delete;

    bool running() const; // false when the name is invalid or already in use

private:
    struct Inside;
    std::unique_ptr<Inside> inside;
};

} // namespace tarix
