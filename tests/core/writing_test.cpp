#include "core/runtime/writing.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/support/child.h"
#include "tests/support/machine.h"

// Each begins as soon as the other has let go.
TEST(WritersOfThreads, TakeTurns) {
    const Machine machine;
    ::alarm(60);
    int writes = 0;
    std::thread other([&] {
        for (int i = 0; i < 1000; ++i)
            if (const base::AdapterWrite turn; turn) ++writes;
    });
    for (int i = 0; i < 1000; ++i) {
        const WritingAdapter turn;
        ++writes;
    }
    other.join();
    EXPECT_EQ(writes, 2000);
}

// The write under way is finished. Its thread goes on, and begins no other.
TEST(WritersOfThreads, AreRefusedWhenTheProcessEnds) {
    const Machine machine;
    Child host([](Child&) -> int {
        ::alarm(20);
        static std::atomic<bool> begun = false, finished = false, refused = false;
        std::atexit([] {
            while (!refused) std::this_thread::yield();
            ::_exit(finished ? 7 : 8);
        });
        std::thread([] {
            {
                const base::AdapterWrite turn;
                begun = true;
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
                finished = true;
            }
            while (base::AdapterWrite()) std::this_thread::yield();
            refused = true;
        }).detach();
        while (!begun) std::this_thread::yield();
        Child::exit(0);
    });
    EXPECT_EQ(host.result(), 7);
}
