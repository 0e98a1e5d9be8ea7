#include "core/runtime/os.h"

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

#include "core/model/polling.h"

namespace {
int elsewhere(int (*call)()) {
    int result = 0;
    std::thread([&] { result = call(); }).join();
    return result;
}
}  // namespace

TEST(CoreLock, LetsOneThreadInAtATime) {
    ASSERT_EQ(OSSInitCriticalSection(), 0);
    int count = 0;
    auto work = [&] {
        for (int i = 0; i < 1000; ++i)
            if (CoreLockGuard held; held) ++count;
    };
    std::thread other(work);
    work();
    other.join();
    EXPECT_EQ(count, 2000);
    EXPECT_EQ(OSSDeleteCriticalSection(), 0);
}

// Not for the thread sanitizer, which would report just this misuse.
TEST(CoreLock, MisuseFailsAndNeverBlocks) {
    testing::internal::CaptureStderr();
    EXPECT_EQ(OSSEnterCriticalSection(), -1);
    ASSERT_EQ(OSSInitCriticalSection(), 0);
    {
        CoreLockGuard first;
        EXPECT_TRUE(first);
        CoreLockGuard second;
        EXPECT_FALSE(second);
        EXPECT_EQ(elsewhere(OSSLeaveCriticalSection), -1);
        EXPECT_EQ(OSSDeleteCriticalSection(), -1);
    }
    EXPECT_EQ(OSSLeaveCriticalSection(), -1);  // the second guard gave nothing back, the first did
    EXPECT_EQ(elsewhere([] { return CoreLockGuard() ? 0 : -1; }), 0);
    EXPECT_EQ(OSSDeleteCriticalSection(), 0);
    EXPECT_EQ(OSSDeleteCriticalSection(), 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Error: OSSEnterCriticalSection: The mutex has not been properly initialized!\n"
              "Error: OSSEnterCriticalSection: The mutex is already locked by the caller!\n"
              "Error: OSSLeaveCriticalSection: The caller does not own the mutex!\n"
              "Error: OSSDeleteCriticalSection: The mutex is currently locked!\n"
              "Error: OSSLeaveCriticalSection: The caller does not own the mutex!\n");
}

// The host program may have forked since it started the engine, and may not have started it at all.
TEST(PollingLoopDeathTest, EndsItsOwnProcessWhenThereAreNoAdapters) {
    EXPECT_EXIT(OSSPreCorePollingLoop(), testing::KilledBySignal(SIGTERM), "NO\\*\\* compatible HBAs found");
}
