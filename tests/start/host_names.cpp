// Global names of a host program, which the library exports as well.
extern "C" {
extern const int classes = 7;
int snmpSeverity = 7;
int secLevelstring = 7;
char status_message[8];
const char* getAuthProtocol(int)
{
    return "the host's own";
}
} // extern "C"
