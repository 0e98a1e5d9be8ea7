#include "base/forks.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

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
