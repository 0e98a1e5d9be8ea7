#include "core/runtime/trace_file.h"

#include <memory>

#include "base/host.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "hbacli/runtime.h"

namespace {
std::string g_TraceFileName;
std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(nullptr, std::fclose);
}  // namespace

int SetAppTraceFileName() {
    g_TraceFileName.clear();
    auto wanted = read_preference(VTCXGetConfigFileName(), "node.app.messages.trace.file");
    if (!wanted) return -1;
    // trace.log becomes trace.07042009101530.log
    std::optional<std::string> extension = GetFileExtension(*wanted);
    std::string name = extension ? wanted->substr(0, wanted->size() - extension->size()) : *wanted + ".";
    g_TraceFileName =
        (name + base::host::time_text("%m%d%Y%H%M%S.") + extension.value_or("log")).substr(0, 255);
    return 0;
}

int VTCXInitializeTraceFile(const char* mode) {
    if (!mode) return 1;
    stream.reset(std::fopen(g_TraceFileName.c_str(), mode));
    return stream ? 0 : 1;
}

void VTCXUnInitializeTraceFile() { stream.reset(); }
