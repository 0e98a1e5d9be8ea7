// Services for a management agent, which the engine itself does not need. 0, or -1 with a line in the core
// log.
#ifndef HBACLI_AGENT_H
#define HBACLI_AGENT_H
#include <pthread.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// A text as upper-case hexadecimal digits, enciphered with the key of the installation's secrets. `out` has
// room for twice the text's length, rounded up to 8, and a NUL.
int CoreEncryptHexBuffer(char* out, const char* text);
// Back again, with the zeros that filled the last block and no NUL of its own. `out` has half of `length`
// bytes.
int CoreDecryptHexBuffer(char* out, const char* hex_text, int length);

// Whether this is the password of a local account that may manage adapters: root, or a member of adm or root.
int OSSValidateSystemUser(const char* user, const char* password);

// Unpack a package that lies in `directory`/driver, and tell the version of its driver, or the directory that
// it unpacks into. `package` is a name without a path; `out` has 256 bytes.
int OSSGetDriverVersion(const char* directory, const char* package,
                        char* out);  // .tgz; may run its installer
int OSSGetDriverVersionKESH(const char* directory, const char* package, char* out);  // .tar.gz of RPMs
int OSSGetDriverDirName(const char* directory, const char* package, char* out);

// The body of a thread: wakes those who wait for the condition, and then runs a shell's command line, which
// begins at the fifth byte of the request.
void* OSSUpdateAgent(void* request);
extern pthread_cond_t g_scriptWaitCondition;

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
