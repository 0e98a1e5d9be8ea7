#include "core/runtime/writing.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/support/adapters_lock.h"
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

// A stopped process keeps its locks, and all others wait for it.
TEST(WritersOfThreads, AreStoppedAfterTheirWrite) {
    const Machine machine;
    for (const int signal : {SIGTSTP, SIGTTIN, SIGTTOU}) {
        SCOPED_TRACE(signal);
        Child host([&](Child& self) {
            ::alarm(20);
            ::setpgid(0, 0);                                   // as a shell's job
            const base::Thread poller([] { Child::stay(); });  // takes no signal that comes to the process
            const WritingAdapter turn;
            self.ready();
            sigset_t waiting;
            do ::sigpending(&waiting);
            while (!sigismember(&waiting, signal));
            return 0;
        });
        ASSERT_TRUE(host.wait_until_ready());
        host.send(signal);
        EXPECT_TRUE(host.is_stopped());
        EXPECT_FALSE(adapters_are_locked());
        host.send(SIGCONT);
        EXPECT_EQ(host.result(), 0);
    }
}
