// Checks of the arguments for tools that transfer files.
#pragma once

extern "C" {

// 0 when the text is valid.
[[nodiscard]] int secValidateFilename(const char*); // with or without its folder
[[nodiscard]] int secValidateDirname(const char*);
[[nodiscard]] int secValidateHostname(const char*); // or an address
[[nodiscard]] int secValidateUsername(const char*);
[[nodiscard]] int secValidateExtensionKeypairName(const char*);

// Converts a password to the form that the tools expect.
enum { SEC_CONVERTED_PASSWORD_SIZE = 128 };
void sec_convert_passwd(const char* password, char out[SEC_CONVERTED_PASSWORD_SIZE]);

} // extern "C"
