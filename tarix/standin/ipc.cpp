#include "tarix/ipc.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <list>
#include <mutex>
#include <thread>
#include <vector>

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "tarix/standin/call.h"
#include "tarix/standin/daemons.h"

using namespace tarix;

namespace {

constexpr int failed = -1;
constexpr int timedOut = -5;
constexpr int replyTooLong = -6;
constexpr int32_t longestMessage = 16 * 1024 * 1024;

// Precedes the bytes of a request or reply.
struct Header {
    int32_t message;
    int32_t length;
};

class Socket {
public:
    explicit Socket(int fd) : fd(fd) {}
    Socket(const Socket&) = delete;
    Socket& operator=(const Socket&) = delete;
    ~Socket()
    {
        if (fd >= 0)
            close(fd);
    }

    const int fd;
};

std::optional<sockaddr_un> addressOf(const std::string& service)
{
    const std::string file = path("/run/tarix/ipc/" + service);
    sockaddr_un address{AF_UNIX, {}};
    if (service.empty() || service.find('/') != std::string::npos || file.size() >= sizeof address.sun_path)
        return std::nullopt;
    memcpy(address.sun_path, file.c_str(), file.size());
    return address;
}

const sockaddr* generic(const sockaddr_un& address)
{
    return reinterpret_cast<const sockaddr*>(&address);
}

// Sets a time limit for every wait on the socket; 0 means none.
void limitWaits(int fd, const timeval& limit)
{
    setsockopt(fd, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    setsockopt(fd, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
}

bool sendAll(int fd, const std::string& data)
{
    for (size_t done = 0; done < data.size();) {
        const ssize_t size = send(fd, data.data() + done, data.size() - done, MSG_NOSIGNAL);
        if (size <= 0 && errno != EINTR)
            return false;
        done += std::max<ssize_t>(size, 0);
    }
    return true;
}

bool receiveAll(int fd, void* data, size_t wanted)
{
    for (size_t done = 0; done < wanted;) {
        errno = 0;
        const ssize_t size = recv(fd, static_cast<char*>(data) + done, wanted - done, 0);
        if (size <= 0 && errno != EINTR)
            return false;
        done += std::max<ssize_t>(size, 0);
    }
    return true;
}

// A header, then the bytes it announces.
std::string packed(int32_t message, std::string_view data)
{
    const Header header{message, int32_t(data.size())};
    return std::string(reinterpret_cast<const char*>(&header), sizeof header).append(data);
}

int failure()
{
    return errno == EAGAIN || errno == EWOULDBLOCK ? timedOut : failed;
}

// A connection to a service, and the bytes that have arrived. Memory is taken for these only, not for the length that
// the client announces.
struct Client {
    using Clock = std::chrono::steady_clock;
    enum State { Sending, Complete, Lost };

    explicit Client(int fd) : socket(fd) {}

    State receive()
    {
        char piece[65'536];
        const ssize_t size = recv(socket.fd, piece, sizeof piece, MSG_DONTWAIT);
        if (size <= 0)
            return size < 0 && (errno == EAGAIN || errno == EINTR) ? Sending : Lost;
        bytes.append(piece, size);
        if (bytes.size() < sizeof header)
            return Sending;
        memcpy(&header, bytes.data(), sizeof header);
        if (header.length < 0 || header.length > longestMessage)
            return Lost;
        return bytes.size() - sizeof header >= size_t(header.length) ? Complete : Sending;
    }

    const Socket socket;
    const Clock::time_point end = Clock::now() + std::chrono::seconds(5);
    Header header{};
    std::string bytes;
};

} // namespace

uint16_t myNode()
{
    return 1;
}

MOX_Result mox_ipcdb_init()
{
    const Call call(__func__);
    return {call.code, 0, {}};
}

int ipcSendRcv(const IpcAddress* to, int32_t message, const void* request, int32_t length, void* reply,
               int32_t* replyLength, const int32_t timeLimit[2])
{
    const std::string service(to->service, strnlen(to->service, sizeof to->service));
    {
        const Call call(__func__);
        if (call.fails)
            return call.code;
        note(Event::Sent, service + ' ' + std::to_string(message));
    }

    if (isDaemon(service)) {
        const auto answer =
            askDaemon(service, {message, {static_cast<const char*>(request), size_t(length)}, getuid(), getgid()});
        if (!answer)
            return failed;
        if (int32_t(answer->size()) > *replyLength)
            return replyTooLong;
        memcpy(reply, answer->data(), answer->size());
        *replyLength = int32_t(answer->size());
        return 0;
    }

    const auto address = addressOf(service);
    const Socket socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (!address || socket.fd < 0)
        return failed;
    limitWaits(socket.fd, timeLimit ? timeval{timeLimit[0], timeLimit[1]} : timeval{});
    Header answer;
    if (connect(socket.fd, generic(*address), sizeof *address) != 0 ||
        !sendAll(socket.fd, packed(message, {static_cast<const char*>(request), size_t(length)})) ||
        !receiveAll(socket.fd, &answer, sizeof answer))
        return failure();
    if (answer.length < 0 || answer.length > *replyLength)
        return replyTooLong;
    if (!receiveAll(socket.fd, reply, answer.length))
        return failure();
    *replyLength = answer.length;
    return 0;
}

int ipcSend(const IpcAddress* to, int32_t message, const void* data, int32_t length, const int32_t timeLimit[2])
{
    char nothing = 0;
    int32_t size = 0;
    return ipcSendRcv(to, message, data, length, &nothing, &size, timeLimit);
}

int ipcVASend(const IpcAddress* to, int32_t message, int count, const IpcItem* items)
{
    std::string data;
    for (int i = 0; i < count; ++i)
        data.append(static_cast<const char*>(items[i].data), items[i].length);
    return ipcSend(to, message, data.data(), int32_t(data.size()), nullptr);
}

struct IpcService::Inside {
    Inside(const std::string& name, Handler handler) : handler(std::move(handler)), address(addressOf(name)) {}

    bool listen() const
    {
        if (!address || socket.fd < 0 || stop.fd < 0)
            return false;
        const Socket other(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
        if (connect(other.fd, generic(*address), sizeof *address) == 0)
            return false;
        unlink(address->sun_path); // left by a service that ended badly
        fchmod(socket.fd, 0600);
        return bind(socket.fd, generic(*address), sizeof *address) == 0 && chmod(address->sun_path, 0660) == 0 &&
               ::listen(socket.fd, 64) == 0;
    }

    // A single thread receives all requests, so that a slow or silent client keeps no other client waiting.
    void receive()
    {
        constexpr size_t mostSending = 128;
        std::list<Client> sending; // the oldest first
        for (;;) {
            std::vector<pollfd> waited{{stop.fd, POLLIN, 0}, {socket.fd, POLLIN, 0}};
            for (const auto& client : sending)
                waited.push_back({client.socket.fd, POLLIN, 0});
            poll(waited.data(), waited.size(), sending.empty() ? -1 : 1000);
            if (waited[0].revents)
                return;
            auto next = sending.begin();
            for (size_t i = 2; i < waited.size(); ++i) {
                const auto client = next++;
                const auto state = waited[i].revents ? client->receive() : Client::Sending;
                if (state == Client::Complete)
                    handOn(sending, client);
                else if (state == Client::Lost || Client::Clock::now() > client->end)
                    sending.erase(client);
            }
            if (const int fd = waited[1].revents ? accept4(socket.fd, nullptr, nullptr, SOCK_CLOEXEC) : -1; fd >= 0)
                sending.emplace_back(fd);
            if (sending.size() > mostSending)
                sending.pop_front();
        }
    }

    void handOn(std::list<Client>& sending, std::list<Client>::iterator client)
    {
        constexpr size_t mostWaiting = 256;
        const std::lock_guard lock(mutex);
        if (waiting.size() < mostWaiting)
            waiting.splice(waiting.end(), sending, client);
        else
            sending.erase(client);
        changed.notify_one();
    }

    void serve()
    {
        for (;;) {
            std::list<Client> taken;
            {
                std::unique_lock lock(mutex);
                changed.wait(lock, [this] { return isStopping || !waiting.empty(); });
                if (isStopping)
                    return;
                taken.splice(taken.end(), waiting, waiting.begin());
            }
            answer(taken.front());
        }
    }

    void answer(const Client& client) const
    {
        limitWaits(client.socket.fd, {5, 0});
        ucred sender;
        socklen_t size = sizeof sender;
        if (getsockopt(client.socket.fd, SOL_SOCKET, SO_PEERCRED, &sender, &size) != 0)
            return;
        const auto& [message, length] = client.header;
        if (const auto reply = handler({message, client.bytes.substr(sizeof(Header), length), sender.uid, sender.gid}))
            sendAll(client.socket.fd, packed(0, *reply));
    }

    const Handler handler;
    const std::optional<sockaddr_un> address;
    const Socket socket{::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)};
    const Socket stop{eventfd(0, EFD_CLOEXEC)};
    std::mutex mutex; // guards the next three
    std::condition_variable changed;
    std::list<Client> waiting; // their requests have arrived completely
    bool isStopping = false;
    std::vector<std::jthread> threads;
};

IpcService::IpcService(const std::string& name, Handler handler, int threads)
    : inside(std::make_unique<Inside>(name, std::move(handler)))
{
    if (!inside->listen())
        return;
    inside->threads.emplace_back([inside = inside.get()] { inside->receive(); });
    for (int i = 0; i < threads; i++)
        inside->threads.emplace_back([inside = inside.get()] { inside->serve(); });
}

IpcService::~IpcService()
{
    if (!running())
        return;
    shutdown(inside->socket.fd, SHUT_RDWR);
    eventfd_write(inside->stop.fd, 1);
    {
        const std::lock_guard lock(inside->mutex);
        inside->isStopping = true;
    }
    inside->changed.notify_all();
    inside->threads.clear();
    unlink(inside->address->sun_path);
}

bool IpcService::running() const
{
    return !inside->threads.empty();
}
