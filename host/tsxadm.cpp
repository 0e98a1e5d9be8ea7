// The host program of the management engine: runs the command that its arguments give.
#include "hbacli.h"

int main(int argc, char** argv) {
    SetAppPath("/opt/Corvane_Corporation/TessarocCLI");
    int status = RunFCCommandLine(argc, argv);
    cleanup();
    return status;
}
