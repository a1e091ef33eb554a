// The command behind all SSH classes.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include <mox/identity.h>

#include "providers/identity/commands.h"
#include "providers/identity/request_checks.h"

namespace mox {

constexpr char sshUtil[] = "/tarix/cliexec/sshutil";
constexpr char internalFailure[] = "internal command failure";

// Runs a command as the session's caller, whose rights the command checks itself. Meanwhile requests of other classes
// go on, and those of the SSH classes wait.
ChildResult runForCaller(const MOX_Session&, const std::vector<std::string>& command, ChildOptions&);

ChildResult askSshUtil(const MOX_Session&, const std::vector<std::string>& words, std::string input = "");

// The last line that a failed command has written.
std::string lastWords(const ChildResult&);

enum class LetterCase { Counts, Any };

// Reports the answer of a command that changes something. Each line that is not a confirmation becomes an error with
// the given code, in place of the error before it; an empty line replaces none. If the command failed without such a
// line, that is an error too, unless it has confirmed that all is already so.
void reportAnswer(const ObjectRequest&, const ChildResult&, std::initializer_list<std::string_view> confirmations,
                  int32_t code = -1, LetterCase = LetterCase::Counts);

inline bool isAlgorithm(std::string_view name)
{
    return std::ranges::find(algorithms, name) != std::end(algorithms);
}

// Whether the name belongs to a local account and is safe as an argument of a command.
bool isAccountName(std::string_view);

} // namespace mox
