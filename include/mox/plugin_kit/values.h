// Functions that read values from the texts of a request.
#pragma once

#include <mox/instance.h>

#pragma GCC visibility push(default)
extern "C" {

// Reads a decimal number within the bounds. For any other text the property gets the error "Invalid value for <name>
// specified in request."
int32_t mox_validate_strtol(MOX_Session*, MOX_Instance*, const MOX_PropertyDesc*, const char* text, int32_t* out,
                            int32_t lower, int32_t upper, const char* name);

// Splits scheme://user:password@host:port/path. The path, which keeps its leading slash, has pathSize bytes; every
// other buffer has room for the length of the URL and a NUL. The host comes without the brackets of an IPv6 address.
// The port is only stored for sftp URLs, and only with withPort; the URL must then have one. Returns 0, or -2 when a
// separator is missing or the path does not fit.
int32_t parse_url(const char* url, char* scheme, char* user, char* password, char* host, char* port, char* path,
                  int32_t withPort, uint32_t pathSize);

// An error handler for libxml2. Its context is a buffer of 1024 bytes, which holds the last message.
void mox_xml_error2(void* buffer, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Writes the time to the debug log. The result is 1.
int32_t printTimeStr(void);

} // extern "C"
#pragma GCC visibility pop
