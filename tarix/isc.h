// The channel between the control processors.
#pragma once

#include <cstdint>

extern "C" {

enum NodeRole : uint32_t { ACTIVE_NODE = 0x10001, STANDBY_NODE = 0x10002 };
[[nodiscard]] int get_nodeid(uint32_t role);
uint32_t get_nodeip(int node, int otherNode); // the IPv4 address of `node` on the link to the other one; 0: none

struct IscRegistration {
    char facility[16];
    char instance[20];
    char name[24];
    int32_t kind;
};

struct IscRequest {
    int32_t type;
    const void* data;
    int32_t length;
    int32_t seconds;
    int32_t operation = 0; // only for services with several operations of a type
};

struct IscResponse {
    void* data;
    int32_t length; // the size of the buffer on entry, the length of the reply on return
    int32_t status; // the result of the service on the other control processor
};

[[nodiscard]] int isc_register(int service, const IscRegistration*, int); // a handle; negative on failure, as the next
[[nodiscard]] int isc_send_request(int handle, const IscRequest*, IscResponse*);
void isc_unregister(int handle);

} // extern "C"
