// Driver packages that an agent has received, and the update of the agent itself.
#include "hbacli/agent.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "base/file.h"
#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"

pthread_cond_t g_scriptWaitCondition = PTHREAD_COND_INITIALIZER;

namespace {

using Answer = std::optional<std::string>;
constexpr int kNotStarted = 127;
constexpr std::size_t kAnswerSize = 256;

bool has(const std::string& name, const char* part) { return name.find(part) != name.npos; }

bool is_unpacked(const std::string& name, std::initializer_list<const char*> parts) {
    return !has(name, "tgz") && std::ranges::all_of(parts, [&](const char* part) { return has(name, part); });
}
bool is_standard_installer(const std::string& name) {
    return is_unpacked(name, {"cvafc", "linux", "install"});
}
bool is_inbox_installer(const std::string& name) {
    return is_unpacked(name, {"Corvane", "Inbox", "Driver", "Installer"});
}
bool is_oem_rpm(const std::string& name) { return has(name, "cva") && has(name, "kesh"); }

std::string up_to_dot(const std::string& name) { return name.substr(0, name.find('.')); }

// One call's package; the call's name stands in front of its log lines.
struct Package {
    const char* call;
    std::string folder, name;
    std::string unpacked = {};  // what tar has told of it

    Answer fail(int level, const std::string& why) const {
        if (level == kError)
            CoreLogMessage(level, "%s: %s", call, why.c_str());
        else
            VTCXLogMessage(level, "%s: %s", call, why.c_str());
        return std::nullopt;
    }
    void trace(const std::string& text) const { VTCXLogMessage(kDebug, "%s: %s", call, text.c_str()); }

    Answer refuse_ending(const char* wanted) const {
        return fail(kError,
                    base::format("Driver file extension is INVALID (should be %s file); driver version "
                                 "retrieval failed!",
                                 wanted));
    }

    // What counts is what came out, not how tar ended: a package may have other bytes behind its end.
    bool unpack() {
        const auto tar = base::host::run({"tar", "-xzvf", folder + "/" + name, "-C", folder});
        if (tar.exit_code == kNotStarted) {
            fail(kError, "system command for unzipping failed; driver version retrieval aborted!");
            return false;
        }
        trace("system command for tar succeeded.");
        unpacked = tar.output;
        return true;
    }
    bool holds(const std::string& path) const {
        return std::ranges::any_of(base::tokens(unpacked, "\n"), [&](std::string_view line) {
            if (line.starts_with("./")) line.remove_prefix(2);
            return line == path || line.starts_with(path + "/");
        });
    }
};

// The package's own entries of its folder, or of one in there ("name/"), where other packages leave theirs,
// too. Agents read all names from our standard output.
std::optional<std::vector<std::string>> print_entries(const Package& package, const std::string& inner = "") {
    std::error_code error;
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(package.folder + "/" + inner, error))
        names.push_back(entry.path().filename());
    if (error) {
        std::fprintf(stderr, "opendir: %s\n", error.message().c_str());
        return std::nullopt;
    }
    std::ranges::sort(names);
    for (const std::string& name : names) std::puts(name.c_str());
    std::erase_if(names, [&](const std::string& name) { return !package.holds(inner + name); });
    return names;
}

// cvafc-linux-8.02.23-1-install has 8.02.23-1.
Answer standard_version(const Package& package, const std::string& installer) {
    package.trace("install directory name found.");
    const auto fields = base::split(installer, '-');
    if (fields.size() < 4) return std::nullopt;
    for (const std::string& field : {fields[2], fields[3]}) package.trace("buf3: " + field);
    package.trace("buf4: " + fields[2] + "-" + fields[3]);
    return fields[2] + "-" + fields[3];
}

// This installer must be asked.
Answer inbox_version(const Package& package, const std::string& installer) {
    package.trace("install directory name found for inbox driver installer.");
    const std::string folder = package.folder + "/" + installer;
    if (!package.holds(installer + "/driver_version")) std::remove((folder + "/driver_version").c_str());
    if (base::host::run({folder + "/cvinstall", "-gr"}).exit_code == kNotStarted)
        return package.fail(kError,
                            "system command for executing finddriverversion script failed; driver version "
                            "retrieval aborted!");
    package.trace("system command to execute cvinstall -gr succeeded.");
    const auto text = base::file::read_text(folder + "/driver_version");
    if (!text)
        return package.fail(
            kError, "failed to open driver_version (generated file); driver version retrieval aborted!");
    for (std::string_view line : base::lines(*text, 127)) {
        if (line.find("FC") == line.npos) continue;
        if (line.ends_with('\n')) line.remove_suffix(1);
        package.trace("line read - " + std::string(line));
        if (line.find(':') == line.npos) break;
        const std::string version(line.substr(line.find(':') + 1));
        package.trace("ptrToDriverVersion - " + version);
        return version;
    }
    return package.fail(kError, "Could not find inbox driver version!");
}

Answer version_of_installer(Package& package) {
    package.trace("tgzName name passed in: " + package.name);
    if (!package.name.ends_with(".tgz")) return package.refuse_ending("a .tgz");
    package.trace("Driver file extension is VALID.");
    const auto names = package.unpack() ? print_entries(package) : std::nullopt;
    if (!names) return std::nullopt;

    Answer version;
    if (auto found = std::ranges::find_if(*names, is_standard_installer); found != names->end())
        version = standard_version(package, *found);
    if (!version) {
        package.trace("Could not find standard driver version, trying to extract inbox driver version");
        const auto found = std::ranges::find_if(*names, is_inbox_installer);
        if (found == names->end())
            return package.fail(kWarning, "Could not detect the driver installer directory!");
        version = inbox_version(package, *found);
    }
    if (version) package.trace("driverVersion: " + *version);
    return version;
}

// kesh_cva2x00-8.01.07-3.rhel4.rpm has 8.01.07-3. Drivers 7 are for kernels 2.4, drivers 8 for the later
// ones.
Answer version_of_rpms(Package& package) {
    package.trace("tgzName name passed in: " + package.name);
    if (!package.name.ends_with(".tar.gz")) return package.refuse_ending("a .tar.gz");
    const std::string inner = up_to_dot(package.name), kernel = OSSGetHostIdentity().version;
    package.trace(inner.empty() ? "extracted .tar.gz name is NULL" : "extracted .tar.gz name: " + inner);
    const auto names = package.unpack() ? print_entries(package, inner + "/") : std::nullopt;
    if (!names) return std::nullopt;
    for (const std::string& name : *names) {
        const auto fields = base::split(name, '-');
        if (!is_oem_rpm(name) || fields.size() < 3) continue;
        if ((fields[1].starts_with('7') && has(kernel, "2.6")) ||
            (fields[1].starts_with('8') && has(kernel, "2.4")))
            continue;
        const std::string release = up_to_dot(fields[2]), version = fields[1] + "-" + release;
        package.trace("buf6: " + release);
        package.trace("buf4: " + version);
        return version;
    }
    return package.fail(kWarning, "Could not detect the driver installer directory!");
}

// Empty when the package holds nothing that is known.
Answer directory_of(Package& package) {
    const bool of_rpms = package.name.ends_with(".tar.gz");
    if (!of_rpms && !package.name.ends_with(".tgz")) return package.refuse_ending("a .tgz or a .tar.gz");
    package.trace(base::format("Driver file extension is VALID (%s).", of_rpms ? ".tar.gz" : ".tgz"));
    const auto names = package.unpack() ? print_entries(package) : std::nullopt;
    if (!names) return std::nullopt;
    for (const std::string& name : *names) {
        if (of_rpms ? !is_oem_rpm(name) : !is_standard_installer(name) && !is_inbox_installer(name)) continue;
        const std::string found = of_rpms ? up_to_dot(name) : name;
        package.trace("install directory name (" + found + ") found.");
        return found;
    }
    return "";
}

int inspect(const char* call, const char* directory, const char* name, char* out, Answer (*ask)(Package&)) {
    return base::guarded(-1, [&] {
        if (!directory || !name || !out) return -1;
        Package package = {call, directory + std::string("/driver"), name};
        const Answer answer = has(package.name, "/")
                                  ? package.fail(kError, "The package name must not hold a path!")
                                  : ask(package);
        if (answer && !answer->empty()) std::snprintf(out, kAnswerSize, "%s", answer->c_str());
        return answer ? 0 : -1;
    });
}

}  // namespace

int OSSGetDriverVersion(const char* directory, const char* package, char* out) {
    return inspect("OSSGetDriverVersion", directory, package, out, version_of_installer);
}

int OSSGetDriverVersionKESH(const char* directory, const char* package, char* out) {
    return inspect("OSSGetDriverVersionKESH", directory, package, out, version_of_rpms);
}

int OSSGetDriverDirName(const char* directory, const char* package, char* out) {
    return inspect("OSSGetDriverDirName", directory, package, out, directory_of);
}

void* OSSUpdateAgent(void* request) {
    constexpr std::size_t kCommandAt = 4, kLongestCommand = 511;
    base::guarded([&] {
        if (!request) return;
        VTCXLogMessage(kDebug, "OSSUpdateAgent: Copying command...");
        const char* text = static_cast<const char*>(request) + kCommandAt;
        const std::string line(text, strnlen(text, kLongestCommand));
        base::host::wait(std::chrono::seconds(2));
        pthread_cond_broadcast(
            &g_scriptWaitCondition);  // the agent answers its client, and may free the request
        base::host::wait(std::chrono::seconds(5));
        VTCXLogMessage(kDebug, "OSSUpdateAgent: Executing the command: %s", line.c_str());
        // The update may stop this very process, and goes on without a reader.
        base::host::run({"/bin/sh", "-c", line}, base::host::Output::OfTheHost);
    });
    pthread_exit(nullptr);
}
