// The caller's session, which every call carries.
#pragma once

#include <cstdio>

#include <mox/list.h>
#include <mox/property.h>

#pragma GCC visibility push(default)
extern "C" {

// With any of these flags, objects are read and changed as REST clients expect it. Without one they are as the older
// XML and direct callers know them.
enum MOX_SessionFlag : uint32_t {
    MOX_SESSION_JSON = 0x40,             // JSON and REST XML documents. The library checks their sender's rights
    MOX_SESSION_WRAP_IN_PARENT = 0x80,   // a reply names the container above each REST object as well
    MOX_SESSION_REST = 0x100,            // like MOX_SESSION_JSON, but the front end has checked the rights
    MOX_SESSION_STREAM = 0x200,          // enumerations go into a response file
    MOX_SESSION_SKIP_UNKNOWN = 0x400,    // unknown REST objects and leaves of JSON requests are skipped
    MOX_SESSION_TRUST_EXTRINSIC = 0x800, // Extrinsic requests are not authorised
    MOX_SESSION_ALL_FABRICS = 0x1000,    // a request runs on the logical switches that fabricIds names, and only there
    MOX_SESSION_COLLECT = 0x2000,        // with MOX_SESSION_STREAM: rows are collected, not written
};

// Roles by their number, which the switch OS gives them. The switch has others, and administrators define more.
constexpr int32_t MOX_NO_ROLE = -1;
constexpr int32_t MOX_ADMIN_ROLE = 2;

constexpr int32_t MOX_CHASSIS_ENTRY = 255; // the place of the chassis role in a table of roles by fabric

// A query parameter of a REST request.
struct MOX_QueryParameter {
    char* name;
    char* value;
};

// The memory is the caller's. Clear it, then hand it to MOX_Initialize once.
struct MOX_Session {
    char appName[64];
    int32_t majorVersion; // of the interface that the caller speaks
    int32_t minorVersion;
    const void* eventMap;   // shared memory with the times of the last changes, or NULL
    uint32_t flags;         // MOX_SessionFlag bits
    FILE* responseFile;     // where an enumeration writes its rows, or NULL
    int32_t nothingWritten; // 1 until the response file has its first row
    int32_t objectCount;    // objects of the operation under way
    int32_t asyncId;        // of the request under way
    int32_t roleTable[256]; // the user's role in each fabric; entry MOX_CHASSIS_ENTRY is the chassis role. Fill it all,
                            // with MOX_NO_ROLE where they have none: 0 is root. All 0 means that it is not filled
    MOX_QueryParameter* queries;
    int32_t queryCount;    // negative when one of them is not supported
    int32_t fabricIds[16]; // by number of the logical switch (see mox_Fid2Swno): its fabric id, or 0. For
                           // MOX_SESSION_ALL_FABRICS
    int32_t currentFabricId;
    List collected; // with MOX_SESSION_COLLECT: MOX_CollectedRow nodes, until the next enumeration empties it
};

// Nodes and rows belong to the caller.
struct MOX_CollectedRow {
    ListNode links;
    MOX_Instance* row;
};

} // extern "C"
#pragma GCC visibility pop
