// FC LAGs as their daemon reports them, and the errors of requests about them.
#pragma once

#include "providers/ethernet/cee/requests.h"
#include "tarix/fclag.h"

namespace mox {

struct FcLagRecord {
    int32_t number; // -1: the FC LAG has no number
    int32_t virtualPort;
    bool isEnabled;
    bool isUp;
    std::string wwn;
    std::string name;
    std::vector<std::string> members{};
};

enum class FcLagFault : int32_t {
    InvalidInput = -101,
    TooManyGiven = -102,
    InvalidPort = -103,
    NotFcPort = -104,
    NoPortsGiven = -105,
    Absent = -106,
    NameTooLong = -107,
    NameEmpty = -108,
    NameCharacters = -109,
    Full = -110,
    AlreadyMember = -111,
    Present = -112,
    NoMember = -113,
    TooManyLags = -114,
    NotAdded = -115,
    NoVirtualPort = -116,
    ConfigFailed = -117,
    IclPort = -118,
};

[[noreturn]] void refuseFcLag(const ObjectRequest&, FcLagFault);

bool fcLagExists(const std::string& name);

// Both refuse the request when there is no such FC LAG. The second also does so when the daemon does not answer.
void validate_fclag_name(const ObjectRequest&, const std::string& name);
FcLagRecord queryFcLag(const ObjectRequest&, const std::string& name);

// Changes an FC LAG. Returns 0 or the daemon's status.
int changeFcLag(FclagOperation, const std::string& name, const std::string& member = {});

} // namespace mox
