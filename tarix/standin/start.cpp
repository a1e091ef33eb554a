// Linked last, and so initialised after everything that the families register.
namespace tarix {

void start();

// Every process is a switch from its start; a child process is the same one as its parent.
[[maybe_unused]] static const bool started = (start(), true);

} // namespace tarix
