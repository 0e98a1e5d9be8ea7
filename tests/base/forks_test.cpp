#include "base/forks.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/thread.h"
#include "tests/support/child.h"

// As in a host that forks while other threads work in the library.
TEST(ForksAmongThreads, GiveTheChildFreeLocksAndWholeData) {
    base::Renewed<std::mutex> at_work;
    base::Guard<> guard;
    int one = 0, other = 0;
    std::atomic<bool> ends = false;
    std::atomic<int> working = 0;
    std::thread worker([&] {
        std::scoped_lock held(at_work);
        for (++working; !ends;) std::this_thread::yield();
    });
    std::thread writer([&] {
        for (++working; !ends; std::this_thread::yield()) {
            std::scoped_lock held(guard);
            ++one;
            std::this_thread::yield();
            ++other;
        }
    });
    while (working < 2) std::this_thread::yield();
    for (int fork = 0; fork < 50; ++fork) {
        Child child([&](Child&) {
            ::alarm(10);
            std::scoped_lock held(at_work, guard);
            return one == other ? 0 : 1;
        });
        EXPECT_EQ(child.result(), 0) << fork;
    }
    ends = true;
    worker.join();
    writer.join();
}

// A service that polls, and then daemonises. The new thread's stack lies where another one had its own.
TEST(ForksAmongThreads, LeaveNothingOfTheirStacksToAChildThatHasThreadsAndForks) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "it knows threads by their stacks, and ends a child that uses those again";
#endif
    std::atomic<bool> ends = false;
    std::atomic<int> working = 0;
    std::vector<std::thread> workers(8);
    for (std::thread& worker : workers)
        worker = std::thread([&] {
            const base::EndingSignalsWait one, other;
            for (++working; !ends;) std::this_thread::yield();
        });
    while (working < std::ssize(workers)) std::this_thread::yield();
    Child child([](Child&) {
        ::alarm(20);
        std::vector<std::thread> own(8);
        for (std::thread& thread : own)
            thread = std::thread([] {
                std::array<char, 4096> full;
                full.fill(0x55);
                asm volatile("" : : "r"(full.data()) : "memory");
                for (int i = 0; i < 10; ++i) const base::EndingSignalsWait scope;
                Child([](Child&) { return 0; }).result();
            });
        for (std::thread& thread : own) thread.join();
        return Child([](Child&) { return 0; }).result();
    });
    EXPECT_EQ(child.result(), 0);
    ends = true;
    for (std::thread& worker : workers) worker.join();
}
