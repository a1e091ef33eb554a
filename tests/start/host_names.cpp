// Global names of a host program, which the library exports as well.
extern "C" {
extern const int classes = 7;
const char* getAuthProtocol(int)
{
    return "the host's own";
}
} // extern "C"

// Two variables of one name are what this program is about, and no mistake.
extern "C" const char* __asan_default_options()
{
    return "detect_odr_violation=0";
}
