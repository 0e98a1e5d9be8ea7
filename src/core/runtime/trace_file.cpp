#include "core/runtime/trace_file.h"

#include "base/host.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"

std::string g_TraceFileName;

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
