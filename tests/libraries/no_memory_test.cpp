// Host programs are C: when memory runs out, exported functions fail and throw nothing.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "hbacli.h"

namespace {
thread_local bool memory_is_out = false;
}

__attribute__((visibility("default"))) void* operator new(std::size_t size) {
    static const auto usual = reinterpret_cast<void* (*)(std::size_t)>(dlsym(RTLD_NEXT, "_Znwm"));
    if (memory_is_out) throw std::bad_alloc();
    return usual(size);
}

TEST(Libraries, SmallServicesFailWithoutMemory) {
    // Long enough to need memory in a std::string.
    static const char kText[] = "0123456789abcdef0123456789abcdef";
    static char out[1024];
    const struct {
        const char* name;
        bool (*fails)();
    } cases[] = {
        {"SetAppPath", [] { return SetAppPath(kText) == 115; }},
        {"SetVTCXPath", [] { return SetVTCXPath() == -1; }},
        {"CleanStr", [] { return CleanStr(kText, out) == -1; }},
        {"CoreReplaceString", [] { return CoreReplaceString(kText, "0", "1", out) == -1; }},
        {"strnistr", [] { return !strnistr(kText, "AB", 0); }},
        {"TrimHexString", [] { return TrimHexString(kText) == -1; }},
        {"ValidateHexInput", [] { return ValidateHexInput(kText, out, 100) == 115; }},
        {"FillDataPattern",
         [] { return FillDataPattern("0123456789abcdef", reinterpret_cast<unsigned char*>(out)) == -1; }},
        {"q_system", [] { return q_system(kText) != 0; }},
        {"GetAppVersion", [] { return GetAppVersion(out, sizeof out) != 0; }},
        {"BuildFileName", [] { return !BuildFileName(out, kText, "txt", sizeof out); }},
        {"saveBufferToFile", [] { return saveBufferToFile(kText, 1, "/nowhere/nowhere/file") == 1; }},
        {"vexilReFormat", [] { return !vexilReFormat(kText, 1, kText); }},
        {"MergePropertiesFiles", [] { return MergePropertiesFiles() == -1; }},
        {"GetAdapterNumberFromWWNNString", [] { return GetAdapterNumberFromWWNNString(kText) == -1; }},
        {"UnbindAllTargetsSingleHBA", [] { return UnbindAllTargetsSingleHBA(nullptr) != 0; }},
        {"BindHBAVportToVSAN", [] { return BindHBAVportToVSAN(nullptr) != 0; }},
        {"HBA_RESET_STATISTICS_MENU_Display", [] { return HBA_RESET_STATISTICS_MENU_Display() == 115; }},
        {"LogMessage", [] { return LogMessage(1, "%s", kText) == 1; }},
        {"ProfilerEnterFunction", [] { return ProfilerEnterFunction(kText), true; }},
    };
    for (const auto& c : cases) {
        bool failed = false;
        memory_is_out = true;
        try {
            failed = c.fails();
        } catch (const std::bad_alloc&) {
        }
        memory_is_out = false;
        EXPECT_TRUE(failed) << c.name;
    }
}
