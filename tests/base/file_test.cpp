/*
 * Tries the file functions on real files, links, pipes and processes. The fixture gives each test
 * a fresh folder and a known umask, and Child runs code in a process that can be killed or can
 * compete for a lock. Several tests end by counting the entries of the folder, so a temporary or
 * lock file that is left behind makes them fail. Those that give files away to another user need
 * root and are skipped without it.
 */
#include "base/file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <filesystem>

#include "tests/support/child.h"
#include "tests/support/folder.h"

// As on a disk that has just turned read-only.
static bool times_can_be_set = true;
// Takes the place of the C library's function in this program. Normally it does the same through
// utimensat; with the switch off it sets errno and yields -1, by way of the comma operator.
extern "C" int futimens(int file, const timespec times[2]) {
    return times_can_be_set ? ::utimensat(file, "", times, AT_EMPTY_PATH) : (errno = EROFS, -1);
}

namespace {

namespace fs = std::filesystem;

struct Files : testing::Test {
    // The umask belongs to the whole process, so the destructor has to put it back for the tests
    // that follow.
    Files() : before(::umask(027)) {}
    ~Files() override { ::umask(before); }
    u32 mode(const std::string& path) {
        struct stat facts {};
        return ::stat(path.c_str(), &facts) == 0 ? facts.st_mode & 07777 : 0;
    }

    const mode_t before;
    Folder folder;
    const std::string path = folder / "kept";
};

TEST_F(Files, GetTheModeThatTheAdministratorWants) {
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("new")));
    // 0666 less the umask 027. Below, 0604 survives a replacement although that umask would take
    // the last digit away: an existing file keeps its mode.
    EXPECT_EQ(mode(path), 0640u);
    fs::permissions(path, fs::perms(0604));
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("newer")));
    EXPECT_EQ(mode(path), 0604u);
    EXPECT_EQ(base::file::read_text(path), "newer");
}

TEST_F(Files, NeedAName) {
    EXPECT_FALSE(base::file::replace("", base::bytes_of("new")));
    EXPECT_FALSE(base::file::append("", base::bytes_of("new")));
}

TEST_F(Files, AreReplacedBehindTheirLinks) {
    const std::string link = folder / "link";
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("old")));
    // The target is relative, so it counts from the folder of the link, not from the working
    // directory.
    fs::create_symlink("kept", link);
    ASSERT_TRUE(base::file::replace(link, base::bytes_of("new")));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(base::file::read_text(path), "new");
}

TEST_F(Files, AreReadToTheirEndWhateverSizeTheyTell) {
    auto text = base::file::read_text("/proc/self/maps");  // of size 0
    ASSERT_TRUE(text && text->size() > 8192);
    EXPECT_EQ(text->back(), '\n');
    // The second argument is a limit: a longer file is refused, not cut off.
    EXPECT_FALSE(base::file::read_text("/proc/self/maps", 8192));
}

TEST_F(Files, AreReplacedBesideWhatOthersLeftThere) {
    // A dangling link occupies a name beside the file. The replacement must succeed all the same,
    // and the count of 2 is this link and the file itself, with nothing left over.
    fs::create_symlink("/nowhere", path + ".0");
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("new")));
    EXPECT_EQ(base::file::read_text(path), "new");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2);
}

TEST_F(Files, LeaveNothingBehindWhenTheirWriterIsKilled) {
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("old")));
    Child writer([&](Child&) {
        // Of the five bytes of "newer" only two can be written; going on raises SIGXFSZ. The
        // handler turns that into SIGKILL, so the process dies in the middle of writing and gets
        // no chance to tidy up.
        const rlimit two_bytes = {2, 2};
        ::setrlimit(RLIMIT_FSIZE, &two_bytes);
        std::signal(SIGXFSZ, [](int) { std::raise(SIGKILL); });
        return base::file::replace(path, base::bytes_of("newer"));
    });
    ASSERT_EQ(writer.result(), -1);
    EXPECT_EQ(base::file::read_text(path), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
}

TEST_F(Files, AreOursOnlyWithTheLinkThatLeadsThere) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can give a link away";
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("new")));
    const std::string link = folder / "link";
    fs::create_symlink(path, link);
    EXPECT_TRUE(base::file::is_ours(link));
    // lchown changes the link itself. The file behind it keeps its owner, as the last check shows.
    ASSERT_EQ(::lchown(link.c_str(), 12345, 12345), 0);
    EXPECT_FALSE(base::file::is_ours(link));
    EXPECT_TRUE(base::file::is_ours(path));
}

TEST_F(Files, WithSecretsAreNotWrittenToAPipeThatSomebodyElseHasPlanted) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can give a pipe away";
    ASSERT_EQ(::chmod(folder.path.c_str(), 01777), 0);
    ASSERT_EQ(::mkfifo(path.c_str(), 0666), 0);
    // Without a reader, opening the pipe for writing would block or fail. O_NONBLOCK lets this end
    // open although there is no writer yet.
    const base::Descriptor reader(::open(path.c_str(), O_RDONLY | O_NONBLOCK));
    EXPECT_TRUE(base::file::replace(path, base::bytes_of("new"), base::file::kOnlyForUs));
    ASSERT_EQ(::chown(path.c_str(), 12345, 12345), 0);
    // A pipe of another user is refused only for content that is marked as ours alone; plain
    // content still goes there.
    EXPECT_TRUE(base::file::replace(path, base::bytes_of("new")));
    EXPECT_FALSE(base::file::replace(path, base::bytes_of("new"), base::file::kOnlyForUs));
}

// Who can write to a folder like /tmp must not choose which file root overwrites.
TEST_F(Files, AreNotWrittenThroughALinkThatSomebodyElseHasPlanted) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can give a link away";
    const std::string everybodys = folder / "tmp", own = folder / "own";
    fs::create_directory(everybodys);
    fs::create_directory(own);
    ASSERT_EQ(::chmod(everybodys.c_str(), 01777), 0);
    fs::create_symlink("../own/file", everybodys + "/link");
    fs::create_symlink("../own", everybodys + "/folder");
    // This link is our own but leads to the planted one, so the owner of the first link must not
    // be enough.
    fs::create_symlink(everybodys + "/link", folder / "to_link");

    const std::function<bool(const std::string&)> writes[] = {
        [](const std::string& name) { return base::file::replace(name, base::bytes_of("new")); },
        [](const std::string& name) { return base::file::append(name, base::bytes_of("new")); },
        [](const std::string& name) { return base::file::can_append(name); },
        [](const std::string& name) {
            std::FILE* const file = base::file::open(name.c_str(), "w");
            return file && std::fclose(file) == 0;
        },
    };
    // The round with our own user is the control: the same links then work, which shows that the
    // refusals in the other round come from the owner alone. Two owners, three paths and four ways
    // to write make 24 cases.
    for (const uid_t owner : {::geteuid(), uid_t{12345}})
        for (const char* link : {"tmp/link", "tmp/folder/file", "to_link"})
            for (const auto& write : writes) {
                // Set back each time, as the cases that succeed change the file. The pointer
                // difference below gives the index of the failing way to write.
                ASSERT_TRUE(base::file::replace(own + "/file", base::bytes_of("old")));
                ASSERT_EQ(::lchown((everybodys + "/link").c_str(), owner, owner), 0);
                ASSERT_EQ(::lchown((everybodys + "/folder").c_str(), owner, owner), 0);
                const bool is_ours = owner == ::geteuid();
                EXPECT_EQ(write(folder / link), is_ours) << link << " " << &write - writes;
                EXPECT_TRUE(is_ours || base::file::read_text(own + "/file") == "old") << link;
            }
}

TEST_F(Files, WithSecretsAreOursAloneWhoeverHadTheNameBefore) {
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("old")));
    fs::permissions(path, fs::perms(0666));
    // Without root this fails, and the test still checks that the old mode 0666 is not taken over,
    // unlike with ordinary content.
    std::ignore = ::chown(path.c_str(), 12345, 12345);  // root can
    ASSERT_TRUE(base::file::replace(path, base::bytes_of("secret"), base::file::kOnlyForUs));
    struct stat facts {};
    ASSERT_EQ(::stat(path.c_str(), &facts), 0);
    EXPECT_EQ(facts.st_uid, ::geteuid());
    EXPECT_EQ(facts.st_mode & 07777, 0600u);
}

// As the shell hands them over: /dev/stdout, >(command).
TEST_F(Files, CanBeOpenFilesThatHaveNoNameOfTheirOwn) {
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    // A pipe cannot be replaced by renaming another file over it, so the content has to be written
    // into the open one.
    ASSERT_TRUE(base::file::replace("/dev/fd/" + std::to_string(ends[1]), base::bytes_of("new")));
    char text[4] = {};
    EXPECT_EQ(::read(ends[0], text, 3), 3);
    EXPECT_STREQ(text, "new");

    std::FILE* const temporary = std::tmpfile();
    const std::string name = "/dev/fd/" + std::to_string(fileno(temporary));
    // The shorter text comes second to show that the file is cut first. Otherwise "new" over
    // "older" would leave "newer", and the append would make "newerer" of it.
    for (const char* content : {"older", "new"})
        EXPECT_TRUE(base::file::replace(name, base::bytes_of(content)));
    EXPECT_TRUE(base::file::can_append(name) && base::file::append(name, base::bytes_of("er")));
    EXPECT_EQ(base::file::read_text(name), "newer");

    // As the standard output it is printed on afterwards.
    Child command([&](Child&) {
        ::dup2(fileno(temporary), STDOUT_FILENO);
        // The descriptor shares its position with the open file. After the replacement it has to
        // stand behind "saved", or the next write would leave a gap or overwrite the text.
        const bool saved = base::file::replace("/dev/stdout", base::bytes_of("saved"));
        return saved && ::write(STDOUT_FILENO, ", it says", 9) == 9;
    });
    EXPECT_EQ(command.result(), 1);
    EXPECT_EQ(base::file::read_text(name), "saved, it says");
    std::fclose(temporary);
}

// Each process adds 40 letters by reading the file and writing it back one longer. If the two ever
// overlapped, a letter would be lost and the size would fall short of 80.
TEST_F(Files, ChangesOfTwoProcessesUnderTheLockAreAllKept) {
    auto append_letters = [&](Child&) {
        for (int i = 0; i < 40; ++i) {
            const base::file::Lock lock(path);
            // Closing any descriptor of a file drops the classic POSIX record locks that the
            // process holds on it. The lock must outlive this.
            base::file::read(path + ".lock");  // as a search through the folder does
            // The same file under another spelling, locked again by the same thread: this must
            // succeed and not wait for itself.
            const base::file::Lock again(folder / "./kept");
            std::string text = base::file::read_text(path).value_or("") + "x";
            if (!lock || !again || !base::file::replace(path, base::bytes_of(text))) return 1;
        }
        return 0;
    };
    Child one(append_letters), other(append_letters);
    EXPECT_EQ(one.result() + other.result(), 0);
    EXPECT_EQ(fs::file_size(path), 80u);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
    EXPECT_FALSE(base::file::Lock(folder / "no/such/folder"));
}

TEST_F(Files, ALockThatItsOwnThreadWouldNotKnowAgainIsRefused) {
    times_can_be_set = false;
    ::alarm(10);
    // If the outer lock were granted, the inner one could wait for it forever; the alarm ends the
    // program in that case. Both have to be refused instead.
    const base::file::Lock outer(path), inner(path);
    EXPECT_FALSE(outer || inner);
    // The switch is global, so it is set back before the next lock.
    times_can_be_set = true;
    EXPECT_TRUE(base::file::Lock(path));
}

TEST_F(Files, AForkedChildDoesNotKeepTheLockOfItsKilledParent) {
    ASSERT_TRUE(base::file::replace(path, {}));
    Child parent([&](Child& self) {
        const base::file::Lock lock(path);
        // The forked process inherits the open descriptors, and a lock that hangs on a descriptor
        // would live on in it after the parent is killed.
        if (::fork() == 0) {
            self.ready();
            // Lives until the test removes the file, with an alarm as a last resort, so it is sure
            // to be there while the lock is tried.
            for (::alarm(20); fs::exists(path);) ::usleep(1000);
            ::_exit(0);
        }
        // Keeps the lock held until the kill; returning would release it in the regular way and
        // prove nothing.
        return Child::stay();
    });
    ASSERT_TRUE(parent.wait_until_ready());
    parent.kill();
    ::alarm(10);
    EXPECT_TRUE(base::file::Lock(path));
    // Lets the forked process end.
    fs::remove(path);
}

}  // namespace
