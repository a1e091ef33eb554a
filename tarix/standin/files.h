// The files that a switch has below its root folder.
#pragma once

#include <string>

#include "tarix/standin/control.h"

namespace tarix {

// A static object of this type defines a file whose content follows from the model. It is written for a new switch, and
// again before each command, by the thread that starts the command.
struct ModelFile {
    ModelFile(const char* path, std::string (*content)(), int mode = 0644);

    void write() const; // for a file that the library reads itself: call it after a change

    const char* path;
    std::string (*content)();
    int mode;
};

// Announced (events.h) after the files of a new switch were written. Listeners can add files whose names depend on the
// model.
struct FilesInstalled {};

// Replaces a file atomically, and makes its folders.
void writeFile(std::string_view absolute, std::string_view content, int mode = 0644);

void installFiles(Preset);

} // namespace tarix
