// For words of requests that count by their leading part.
#pragma once

#include "platform/text/words.h"

namespace mox {

// In any case.
constexpr bool beginsWith(std::string_view text, std::string_view word)
{
    return matchesWord(text, word, Match::LeadingAnyCase);
}

} // namespace mox
