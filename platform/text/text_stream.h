// A text that is read word by word or line by line.
#pragma once

#include <sstream>
#include <string>

namespace mox {

// The standard stream takes a shortage of memory for the end of the text: this one lets it through.
class TextStream : public std::istringstream {
public:
    explicit TextStream(const std::string& text) : std::istringstream(text) { exceptions(badbit); }
};

} // namespace mox
