// The command behind all SSH classes.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include <mox/identity.h>

#include "providers/identity/commands.h"
#include "providers/identity/common.h"

namespace mox {

constexpr char sshUtil[] = "/tarix/cliexec/sshutil";
constexpr char internalFailure[] = "internal command failure";

// Runs a command for the session's caller, whose rights it checks itself. Requests of other classes go
// on meanwhile, those of the SSH classes wait for their turn.
ChildResult runForCaller(const MOX_Session&, const std::vector<std::string>& command, ChildOptions&);

ChildResult askSshUtil(const MOX_Session&, const std::vector<std::string>& words, std::string input = "");

// What a command that has failed said last.
std::string lastWords(const ChildResult&);

enum class LetterCase { Counts, Any };

// After a change. Every line but the confirmations is an error with that code, of which the last stays; an empty one
// does not replace another's text. A failure that says nothing is an error too.
void reportAnswer(const ObjectRequest&, const ChildResult&, std::initializer_list<std::string_view> confirmations,
                  int32_t code = -1, LetterCase = LetterCase::Counts);

inline bool isAlgorithm(std::string_view name)
{
    return std::ranges::find(algorithms, name) != std::end(algorithms);
}

// Whether it names a local account, and can be a word of a command.
bool isAccountName(std::string_view);

} // namespace mox
