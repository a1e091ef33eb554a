// Runs request documents for the callers who sent them.
#pragma once

#include <string>

#include <mox/async.h>

namespace moxd {

struct Outcome {
    MOX_Result result{};
    std::string reply;
    bool leftStatus = false;   // the method itself has stored the status that polls will see
    MOX_Result errorInReply{}; // the first one; a plain XML request succeeds even if its reply holds errors
};

// Runs a saved request with the rights, in the environment and on the logical switch that its record names.
Outcome runSaved(const MOX_AsyncRecord&, const std::string& document);

// Runs a document for a program that waits for the reply, likewise with the caller's rights.
Outcome runForwarded(const MOX_AsyncRecord& caller, const std::string& document);

// Makes the calling thread work for the sender of a record, on their logical switch. Returns false when there is no
// such switch.
bool actFor(const MOX_AsyncRecord&);

// Describes who the calling thread works for, so that actFor() can return to them.
MOX_AsyncRecord currentSender();

// Writes the status of a transaction as a reply, with the record's message as its error.
std::string statusReply(const MOX_AsyncRecord&);

} // namespace moxd
