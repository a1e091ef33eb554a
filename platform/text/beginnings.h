// For words in requests of which only the beginning counts.
#pragma once

#include "platform/text/words.h"

namespace mox {

// Compares without regard to case.
constexpr bool beginsWith(std::string_view text, std::string_view word)
{
    return matchesWord(text, word, Match::LeadingAnyCase);
}

} // namespace mox
