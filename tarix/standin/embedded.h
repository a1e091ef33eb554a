// The files in the families' folders "commands" and "files", which the build puts into the library.
#pragma once

#include <span>
#include <string_view>

namespace tarix {

struct EmbeddedFile {
    std::string_view folder; // "commands", "files" or "files-<preset>"
    std::string_view path;   // on the switch
    std::string_view content;
};

std::span<const EmbeddedFile> embeddedFiles();

} // namespace tarix
