// The files that a switch has below its root folder.
#pragma once

#include <string>

#include "tarix/standin/control.h"

namespace tarix {

// As a static object: a file that follows the model. It is written for a new switch, and again whenever a
// command is about to run, by the thread that starts the command.
struct ModelFile {
    ModelFile(const char* path, std::string (*content)(), int mode = 0644);

    void write() const; // for a file that the library reads itself: call it after a change

    const char* path;
    std::string (*content)();
    int mode;
};

// Announced (events.h) when a new switch has got its files: for those whose names depend on the model.
struct FilesInstalled {};

// Replaces a file at one stroke, making its folders.
void writeFile(std::string_view absolute, std::string_view content, int mode = 0644);

void installFiles(Preset);

} // namespace tarix
