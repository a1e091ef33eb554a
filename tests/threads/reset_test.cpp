#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "tarix/standin/control.h"

namespace {

// A delayed restart or a firmware download writes files like this, and no request waits for it.
TEST(Reset, SucceedsWhileFilesAreStillBeingWritten)
{
    const std::jthread command([file = tarix::path("/run/tarix/late")](std::stop_token stop) {
        while (!stop.stop_requested())
            std::ofstream{file};
    });
    for (int i = 0; i < 20; ++i)
        ASSERT_NO_THROW(tarix::reset());
}

} // namespace
