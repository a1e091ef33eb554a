// What a session says of its caller, and where it finds its streamed replies.
#pragma once

#include <pthread.h>

#include <cstdio>

#include <mox/session.h>

namespace mox {

// Whether objects are read and changed as REST clients expect it: any flag says so.
inline bool isRestSession(const MOX_Session& session)
{
    return session.flags != 0;
}

inline bool isRestSession(const MOX_Session* session)
{
    return session && isRestSession(*session);
}

// The file in which a streamed reply waits for get_file_response(). There is one a thread, which streams one reply at
// a time.
struct ResponseFile {
    explicit ResponseFile(bool isRest)
    {
        snprintf(name, sizeof name, "/tmp/%s_%lu", isRest ? "restresponse" : "xmlresponse",
                 static_cast<unsigned long>(pthread_self()));
    }
    char name[64];
};

} // namespace mox
