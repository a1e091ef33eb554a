// Reads a text word by word or line by line.
#pragma once

#include <sstream>
#include <string>

namespace mox {

// A standard stream treats a shortage of memory like the end of the text, and reads numbers as the host process writes
// them. This one throws, and reads them in the usual form.
class TextStream : public std::istringstream {
public:
    explicit TextStream(const std::string& text) : std::istringstream(text)
    {
        exceptions(badbit);
        imbue(std::locale::classic());
    }
};

} // namespace mox
