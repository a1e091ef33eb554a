// The channel between the control processors.
#include "tarix/standin/mgmt/isc.h"

#include <arpa/inet.h>

#include "tarix/ipc.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/standin/registry.h"

using namespace tarix;

// The registry gets a copy, so the members must be set before this, and later changes to the
// object would not reach isc_send_request.
IscAnswer::IscAnswer(int service, Handler handler) : service(service), handler(handler)
{
    registered<IscAnswer>().push_back(*this);
}

uint16_t peerNode()
{
    return myNode() + 1;
}

int get_nodeid(uint32_t role)
{
    return role == ACTIVE_NODE ? myNode() : peerNode();
}

uint32_t get_nodeip(int node, int)
{
    const Call call(__func__);
    const auto& processors = model().part<HighAvailability>().processors;
    if (call.fails || processors.size() < 2)
        return 0;
    // The first processor stands for the own node, and any other node number means the second.
    // inet_addr gives network order, callers get host order.
    return ntohl(inet_addr(processors[node == myNode() ? 0 : 1].address.c_str()));
}

// Returns the service's number as its handle.
int isc_register(int service, const IscRegistration*, int)
{
    const Call call(__func__);
    return call.fails ? call.code : service;
}

// The result only tells whether a service answered; the handler's own status goes into the
// response. The request is noted even if there is no standby processor.
int isc_send_request(int handle, const IscRequest* request, const IscWait* wait)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    note(Event::Sent, "isc " + std::to_string(handle));
    if (model().part<HighAvailability>().processors.size() < 2)
        return -1;
    for (const auto& answer : registered<IscAnswer>()) {
        if (answer.service != handle)
            continue;
        std::string reply;
        wait->response->status = answer.handler(*request, reply);
        // Copies at most the length of the caller's buffer, so a longer reply is cut, and adds no
        // terminator.
        reply.copy(static_cast<char*>(wait->response->data), wait->response->length);
        return 0;
    }
    return -1;
}

void isc_unregister(int)
{
}
