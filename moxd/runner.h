// Runs request documents in the name of whoever sent them.
#pragma once

#include <string>

#include <mox/async.h>

namespace moxd {

struct Outcome {
    MOX_Result result{};
    std::string reply;
    bool leftStatus = false; // the method has itself told those who poll what came of it
};

// A saved request, with the rights, in the environment and on the logical switch that its record names.
Outcome runSaved(const MOX_AsyncRecord&, const std::string& document);

// A document that a program hands over to be run here and now, likewise.
Outcome runForwarded(const MOX_AsyncRecord& caller, const std::string& document);

// Makes the calling thread work in the name of a record's sender and on his logical switch; false when there
// is no such switch.
bool actFor(const MOX_AsyncRecord&);

// A record to go back to: who the calling thread works for.
MOX_AsyncRecord currentSender();

// The status of a transaction as a reply, with the record's message as its error.
std::string statusReply(const MOX_AsyncRecord&);

} // namespace moxd
