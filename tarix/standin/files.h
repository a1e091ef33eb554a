// The files that a switch has below its root folder.
#pragma once

#include <string>

#include "tarix/standin/control.h"

namespace tarix {

// Several processes may share the switch's files, but each has a model and commands of its own. What these hand to each
// other is in files that no other process uses: "$TARIX_MODEL/<name>" in a script.
std::string ownFile(std::string_view name);

// A static object of this type defines such a file whose content follows from the model. It is written for a new
// switch, and again before each command, by the thread that starts the command.
struct ModelFile {
    ModelFile(const char* name, std::string (*content)(), int mode = 0644);

    void write() const;

    const char* name;
    std::string (*content)();
    int mode;
};

// Announced (events.h) after the files of a new switch were written. Listeners can add files whose names depend on the
// model.
struct FilesInstalled {};

// Replaces a file of the switch atomically, and makes its folders.
void writeFile(std::string_view absolute, std::string_view content, int mode = 0644);
void replaceFile(const std::string& name, std::string_view content, int mode); // of this machine

void installFiles(Preset);

} // namespace tarix
