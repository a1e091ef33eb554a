// Requests between processes.
#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <thread>

#include <sys/stat.h>
#include <unistd.h>

#include "tarix/standin/control.h"
#include "tarix/ipc.h"

using namespace tarix;

namespace {

struct Answer {
    int status;
    std::string data;
};

Answer ask(const std::string& service, int32_t message, const std::string& data, int32_t room = 1000, int seconds = 10,
           int microseconds = 0)
{
    IpcAddress address{myNode(), 1024, {}};
    service.copy(address.service, sizeof address.service);
    std::string reply(room, '\0');
    const int32_t limit[2] = {seconds, microseconds};
    const int status = ipcSendRcv(&address, message, data.data(), data.size(), reply.data(), &room, limit);
    reply.resize(status == 0 ? room : 0);
    return {status, reply};
}

std::optional<std::string> echo(const IpcRequest& request)
{
    return std::to_string(request.message) + request.data + (request.sender == getuid() ? "" : " from elsewhere");
}

TEST(Ipc, RequestsReachTheirService)
{
    reset();
    EXPECT_NE(ask("MOXDIPC", 13, "").status, 0);
    {
        const IpcService service("MOXDIPC", echo);
        ASSERT_TRUE(service.running());
        EXPECT_FALSE(IpcService("MOXDIPC", echo).running());

        const Answer answer = ask("MOXDIPC", 13, std::string("a\0b", 3));
        EXPECT_EQ(answer.status, 0);
        EXPECT_EQ(answer.data, std::string("13a\0b", 5));
        EXPECT_NE(ask("MOXDIPC", 13, "too long", 5).status, 0);

        struct stat file;
        ASSERT_EQ(stat(path("/run/tarix/ipc/MOXDIPC").c_str(), &file), 0);
        EXPECT_EQ(file.st_mode & 0777, 0660u);
    }
    EXPECT_NE(ask("MOXDIPC", 13, "").status, 0);
    EXPECT_TRUE(IpcService("MOXDIPC", echo).running());
    EXPECT_FALSE(IpcService("../../tmp/elsewhere", echo).running());
    EXPECT_EQ(journal(Event::Sent).front(), "MOXDIPC 13");
}

TEST(Ipc, TheTimeLimitHoldsAndASilentServiceFails)
{
    reset();
    std::promise<void> done;
    const IpcService service("slow", [answered = done.get_future().share()](const IpcRequest& request) {
        if (request.message == 1)
            answered.wait();
        return std::optional<std::string>();
    });
    EXPECT_EQ(ask("slow", 1, "", 10, 0, 50'000).status, -5);
    const int silent = ask("slow", 2, "").status;
    EXPECT_NE(silent, 0);
    EXPECT_NE(silent, -5);
    done.set_value();
}

TEST(Ipc, ManyThreadsAskAtOnce)
{
    reset();
    const IpcService service("echo", echo);
    std::atomic<int> wrong = 0;
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 8; thread++)
        threads.emplace_back([thread, &wrong] {
            const std::string data(100'000, 'a' + thread);
            for (int i = 0; i < 5; i++)
                wrong += ask("echo", 1, data, 200'000).data != '1' + data;
        });
    threads.clear();
    EXPECT_EQ(wrong, 0);
}

} // namespace
