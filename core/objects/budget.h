// What one request may cost. A few bytes of a document can ask for much, and memory, time and processes
// are shared by everybody who manages the switch.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>

namespace mox {

// While a budget exists, the calling thread works for one request. One that is made while another exists has no effect.
// Exceeding a limit throws a Failure: MOX_NO_RESOURCES, with a text that names the limit.
class RequestBudget {
public:
    // Limits for each logical switch, so that they grow with what there is to manage.
    static constexpr size_t objectBytes = 256 << 20; // held at one time: 50,000 zones, or 10,000 FC ports
    static constexpr size_t enumerationsOfClass = 32;
    // Limits for the whole request.
    static constexpr size_t commandsOfReads = 500;
    static constexpr size_t commandsOfChanges = 10'000;

    RequestBudget();
    ~RequestBudget();
    RequestBudget(const RequestBudget&) = delete;
    RequestBudget& operator=(const RequestBudget&) = delete;

    // Called before and after each operation of a class. If an object was refused for lack of budget, afterCall() ends
    // the request, even if the provider has only reported an error.
    static void beforeCall(int32_t opcode, const char* className);
    static void afterCall(bool wasRead);

private:
    friend class ObjectCharge;

    uint64_t number = 0;         // 0: this budget has no effect
    std::map<int, size_t> bytes; // by logical switch
    bool hasRefusedObject = false;
    std::map<std::pair<int, std::string>, size_t> enumerations;
    size_t childrenBeforeCall = 0;
    size_t readCommands = 0;
    size_t changeCommands = 0;
};

// What an object takes from the budget of the request that made it. Given back when the object is freed.
class ObjectCharge {
public:
    ObjectCharge() = default;
    ~ObjectCharge();
    ObjectCharge(const ObjectCharge&) = delete;
    ObjectCharge& operator=(const ObjectCharge&) = delete;

    void take(size_t bytes); // call this only once

private:
    uint64_t budget = 0;
    int logicalSwitch = 0;
    size_t taken = 0;
};

} // namespace mox
