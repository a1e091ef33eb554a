// Global names of a host program, which the library exports as well.
extern "C" {
extern const int classes = 7;
const char* getAuthProtocol(int)
{
    return "the host's own";
}
} // extern "C"
