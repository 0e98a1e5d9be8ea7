// The access lock and shared segments, on the simulated machine and on this host's kernel: both answer alike.
#include <gtest/gtest.h>
#include <sys/sem.h>

#include <atomic>
#include <thread>

#include "base/access_lock.h"
#include "base/host.h"
#include "base/host_ipc.h"
#include "tests/support/child.h"
#include "tests/support/machine.h"

namespace {

using base::AccessLock;
using Release = AccessLock::Release;
namespace host = base::host;

// Counts tries and not time: a test below expects two failing takes of 10 to last at least 200'000
// us, so about 10 ms a try. At that pace 180'000 tries come to half an hour, long enough for a
// waiting take to outlast whatever the other side does.
constexpr u32 kLong = 180'000;

// Gives each test an open set of two semaphores and removes it afterwards. A free lock reads (1,
// 99). The first take brings it to (0, 98), and each nested one takes another from the second
// number. In the simulated build the machine is declared before the lock, so it exists before the
// set is made and outlives its removal.
struct Ipc : testing::Test {
    Ipc() { EXPECT_TRUE(lock.open(key)); }
    ~Ipc() override { lock.remove(); }
    // Reads through the lock's own id, so it needs an open set: after remove() there is no id to
    // dereference.
    std::pair<int, int> values() {
        return {host::semaphore_value(*lock.id(), 0), host::semaphore_value(*lock.id(), 1)};
    }

#if SIMULATED
    Machine machine;
#endif
    // Worked out once when the fixture is built, so the child bodies use the parent's key and not
    // one made from their own pid.
    const u32 key = 0x7E000000 + static_cast<u32>(getpid());  // the kernel's keys are everybody's
    AccessLock lock{99};
};

TEST_F(Ipc, TheHoldingThreadNestsAndOnlyItsLastReleaseFrees) {
    ASSERT_TRUE(lock.take(kLong));
    // Nesting needs no tries, so even 0 succeeds for the thread that holds the lock. Two takes
    // leave 99 - 2 = 97.
    ASSERT_TRUE(lock.take(0));
    EXPECT_EQ(values(), std::pair(0, 97));
    // Another thread of the same process is a stranger too. Its refused release must not change
    // the count, or the next check would not find 98.
    std::thread([&] { EXPECT_EQ(lock.release(), Release::NotHolder); }).join();
    EXPECT_EQ(lock.release(), Release::Done);
    EXPECT_EQ(values(), std::pair(0, 98));
    EXPECT_EQ(lock.release(), Release::Done);
    // One release more than there were takes is refused, and the second semaphore stays at 99
    // instead of climbing to 100.
    EXPECT_EQ(lock.release(), Release::NotHolder);
    EXPECT_EQ(values(), std::pair(1, 99));
}

TEST_F(Ipc, AnotherProcessFindsTheLockHeldAndGivesUpAfterItsTries) {
    // The guard needs a name: it gives the lock back when it is destroyed, so an unnamed one would
    // be gone before the child starts.
    AccessLock::Held held(lock, kLong);
    // The child asks through an object of its own and through the parent's, which must not take
    // the child for the holder although it was copied while held. Both takes have to use up their
    // 10 tries, which the 200'000 us check for the two together.
    Child other([&](Child&) {
        AccessLock same(99);
        const u64 since = host::now_us();
        return same.open(key) && same.id() == lock.id() && !same.take(10) && !lock.take(10) &&
               host::now_us() - since >= 200'000;
    });
    EXPECT_EQ(other.result(), 1);
    EXPECT_EQ(values(), std::pair(0, 98));
}

TEST_F(Ipc, AKilledHolderLeavesTheLockFree) {
    // Takes two levels and reports ready only if both succeeded, then stays alive without a
    // release. The kill must therefore give back both, from 97 to 99, and not just one.
    Child holder([&](Child& self) {
        if (lock.take(kLong) && lock.take(kLong)) self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(holder.wait_until_ready());
    EXPECT_EQ(values(), std::pair(0, 97));
    holder.kill();
    EXPECT_EQ(values(), std::pair(1, 99));
    EXPECT_TRUE(AccessLock::Held(lock, 10));
}

TEST_F(Ipc, ASetWhoseMakerWasKilledBeforeHeFilledItIsFree) {
    ASSERT_TRUE(lock.remove());
    // Makes the set past the lock, so nobody gives the semaphores their first values. That is the
    // state left by a process that died between making and filling, and open() has to turn it into
    // a lock that can be taken.
    ASSERT_GE(host::get_semaphores(key, 2, IPC_CREAT | 0644), 0);
    ASSERT_TRUE(lock.open(key));
    EXPECT_TRUE(AccessLock::Held(lock, 10));
    ASSERT_TRUE(lock.open(key));
    EXPECT_EQ(values(), std::pair(1, 99));
}

TEST_F(Ipc, ThreadsTakeTurns) {
    // A plain int on purpose of the test: the lock alone keeps the two threads apart. Twice 200
    // rounds give 400, and a lost increment or a failed take would leave less.
    int count = 0;
    auto work = [&] {
        for (int i = 0; i < 200; ++i)
            if (AccessLock::Held outer(lock, kLong); outer && AccessLock::Held(lock, kLong)) ++count;
    };
    std::thread other(work);
    work();
    other.join();
    EXPECT_EQ(count, 400);
}

TEST_F(Ipc, AThreadThatAsksAgainAtOnceComesAfterThoseWhoWait) {
    constexpr int kTurns = 10, kFarTooMany = 1000;
    std::atomic<int> turns = 0;
    std::thread other([&] {
        while (turns < kTurns)
            if (AccessLock::Held(lock, kLong)) ++turns;
    });
    int ours = 0;
    // Gives the lock back and asks again at once, which could starve the other thread for good. If
    // that happened, the loop would stop at 1000 rounds, the other thread could then finish and be
    // joined, and the last check would fail instead of the test hanging.
    for (; turns < kTurns && ours < kFarTooMany; ++ours) {
        AccessLock::Held held(lock, kLong);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));  // some work
    }
    other.join();
    EXPECT_LT(ours, kFarTooMany);
}

TEST_F(Ipc, WithoutASetNobodyWaits) {
    const u64 since = host::now_us();
    // A lock that was never opened and one whose set was removed must both refuse without using up
    // kLong tries. A minute for the two is generous beside the half hour of real waiting.
    EXPECT_FALSE(AccessLock(99).take(kLong));
    EXPECT_TRUE(lock.remove());
    EXPECT_FALSE(lock.take(kLong));
    EXPECT_LT(host::now_us() - since, 60'000'000u);
}

TEST_F(Ipc, TheHolderOfARemovedSetDoesNotHoldTheNextOne) {
    // The order matters: the thread still counts as holder when its set goes and a new one comes
    // under the same key. If that memory survived, release() would succeed on a lock nobody took,
    // and the next take would nest instead of reading 98.
    ASSERT_TRUE(lock.take(kLong) && lock.remove() && lock.open(key));
    EXPECT_EQ(lock.release(), Release::NotHolder);
    ASSERT_TRUE(lock.take(kLong));
    EXPECT_EQ(values(), std::pair(0, 98));
}

// Any user can make a set first, or could change one that was made for everybody.
TEST_F(Ipc, ASetThatAnotherUserCanTakeAwayIsReplaced) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can be another user";
    constexpr uid_t kNobody = 65534;
    // Lets a child make the set as another user and then name its owner. The child returns true
    // when a step fails, so 0 means that the set is there. Only the child changes its user, and
    // the test itself stays root.
    const auto foreign_set = [&](uid_t owner) {
        ASSERT_TRUE(lock.remove());
        Child user([&](Child&) {
            if (::seteuid(kNobody) != 0) return true;
            const int id = host::get_semaphores(key, 2, IPC_CREAT | 0666);
            return id < 0 || host::set_semaphore_rights(id, {owner, kNobody, 0666}) != 0;
        });
        ASSERT_EQ(user.result(), 0);
    };
    for (uid_t owner : {kNobody, uid_t{0}}) {  // the creator keeps his power when he gives the set away
        foreign_set(owner);
        ASSERT_TRUE(lock.open(key));
        IpcRights rights{};
        ASSERT_EQ(host::semaphore_rights(*lock.id(), rights), 0);
        // IPC_SET can change the owner and the mode but not the creator. A creator of 0 therefore
        // shows that a new set took the place of the foreign one.
        EXPECT_EQ(std::tuple(rights.owner, rights.creator, rights.mode), std::tuple(0u, 0u, 0644u));
        EXPECT_TRUE(AccessLock::Held(lock, 10));
    }
}

#if !SIMULATED  // the machine's files are one user's
TEST_F(Ipc, UsersTakeTurnsAtASetForAll) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can be another user";
    constexpr uid_t kNobody = 65534;
    // Changes the user before opening, so that a missing set is made by that user. The two rounds
    // below let root make it for the other user and then the other way round.
    const auto takes_as = [&](uid_t user) {
        AccessLock same(99, AccessLock::For::All);
        return ::seteuid(user) == 0 && same.open(key) && same.take(10);
    };
    for (const auto& [first, second] : {std::pair<uid_t, uid_t>{0, kNobody}, {kNobody, 0}}) {
        ASSERT_TRUE(lock.remove());
        Child holder([&, user = first](Child& self) {
            if (takes_as(user)) self.ready();
            return Child::stay();
        });
        ASSERT_TRUE(holder.wait_until_ready());
        const auto other = [&, user = second](Child&) { return takes_as(user); };
        EXPECT_EQ(Child(other).result(), 0);
        holder.kill();
        EXPECT_EQ(Child(other).result(), 1);
        // The children made this set while the fixture's lock had none. Opening it here gives the
        // next round's remove(), and the destructor, something to remove.
        ASSERT_TRUE(lock.open(key));
    }
}
#endif

TEST_F(Ipc, AnOlderSetOfRootLosesItsOpenModeAndNotItsHolder) {
    ASSERT_TRUE(lock.take(kLong));
    // Opens the mode of a set that root owns and that is held. Unlike a foreign set it must be
    // mended in place: the same id, the holder's count untouched, and the mode back at 0644.
    ASSERT_EQ(host::set_semaphore_rights(*lock.id(), {0, 0, 0666}), 0);
    Child other([&](Child&) {
        AccessLock same(99);
        return same.open(key) && same.id() == lock.id() && !same.take(10);
    });
    EXPECT_EQ(other.result(), 1);
    IpcRights rights{};
    ASSERT_EQ(host::semaphore_rights(*lock.id(), rights), 0);
    EXPECT_EQ(rights.mode, 0644u);
    EXPECT_EQ(values(), std::pair(0, 98));
}

TEST_F(Ipc, ASegmentIsSharedByKeyAndOutlivesItsRemovalWhileAttached) {
    const int id = host::get_segment(key, 100, IPC_CREAT | IPC_EXCL | 0600);
    auto* bytes = static_cast<u8*>(host::attach_segment(id));
    ASSERT_NE(bytes, nullptr);
    EXPECT_EQ(host::get_segment(key, 100, IPC_CREAT | IPC_EXCL), -1);
    EXPECT_EQ(errno, EEXIST);
    // Writes the last of the 100 bytes through an attachment of its own. The value is not looked
    // at, but result() has to come before the parent reads the byte.
    Child([&](Child&) {
        return static_cast<u8*>(host::attach_segment(host::get_segment(key, 100, 0)))[99] = 7;
    }).result();
    // Removal frees the key at once, while the memory lives until the last detach. So the lookup
    // fails and the byte can still be read.
    EXPECT_EQ(host::remove_segment(id), 0);
    EXPECT_EQ(host::get_segment(key, 100, 0), -1);
    EXPECT_EQ(bytes[99], 7);
    EXPECT_EQ(host::detach_segment(bytes), 0);
}

#if SIMULATED
TEST_F(Ipc, EachMachineHasItsOwnAndTheHostHasNone) {
    EXPECT_EQ(lock.id(), 0);
    EXPECT_EQ(semget(static_cast<key_t>(key), 1, 0), -1);
    Child holder([&](Child& self) {
        if (lock.take(kLong)) self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(holder.wait_until_ready());
    // The child still holds the lock on the first machine. A second machine has semaphores of its
    // own, so the same key is free there.
    Machine next;
    EXPECT_TRUE(AccessLock::Held(lock, 10));
}

TEST_F(Ipc, AFailureHalfWayLeavesNothingTaken) {
    // Lets the first semctl fail inside take(). The semaphore must be given back, or the lock
    // would stay shut with no holder to release it.
    machine.fault("semctl", "", EIO, 1, 1);
    EXPECT_FALSE(lock.take(kLong));
    EXPECT_EQ(values(), std::pair(1, 99));
}
#endif

}  // namespace
