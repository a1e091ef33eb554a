// Replaces the daemon in the library's own process. It keeps the requests, and answers as a test tells it to.
#pragma once

#include <vector>

#include <mox/async.h>

#include "tests/fixture.h"

namespace mox::test {

class DaemonDouble {
public:
    DaemonDouble()
    {
        current = this;
        local_moxdAsyncRequest = take;
        answer.state = MOX_QUEUED;
    }
    ~DaemonDouble() { local_moxdAsyncRequest = nullptr; }
    DaemonDouble(const DaemonDouble&) = delete;
    DaemonDouble& operator=(const DaemonDouble&) = delete;

    std::vector<MOX_AsyncRecord> asked;
    MOX_AsyncRecord answer{}; // if its id is 0, it gets that of the request
    int32_t sendStatus = 0;

private:
    static int32_t take(const void* record, int32_t length, char** reply, int32_t* replyLength)
    {
        EXPECT_EQ(length, 3508);
        mox_readAsyncRecord(&current->asked.emplace_back(), static_cast<const char*>(record), length);
        MOX_AsyncRecord answer = current->answer;
        if (answer.id == 0)
            answer.id = current->asked.back().id;
        *replyLength = sizeof answer + 100; // longer than the library's buffer
        *reply = static_cast<char*>(calloc(1, *replyLength));
        mox_writeAsyncRecord(&answer, *reply);
        return current->sendStatus;
    }

    static inline DaemonDouble* current;
};

} // namespace mox::test
