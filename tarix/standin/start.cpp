// Linked last, and so initialised after everything that the families register.
namespace tarix {

void start();

// Every process has a switch from its start. A child process begins with the preset and the files of its parent.
[[maybe_unused]] static const bool started = (start(), true);

} // namespace tarix
