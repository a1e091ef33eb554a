// Reads a text word by word or line by line.
#pragma once

#include <sstream>
#include <string>

namespace mox {

// A standard stream treats a shortage of memory like the end of the text. This one throws.
class TextStream : public std::istringstream {
public:
    explicit TextStream(const std::string& text) : std::istringstream(text) { exceptions(badbit); }
};

} // namespace mox
