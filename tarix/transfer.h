// What a request may hand to the tools that transfer files.
#pragma once

extern "C" {

// 0 when the text is acceptable.
int secValidateFilename(const char*); // with or without its folder
int secValidateDirname(const char*);
int secValidateHostname(const char*); // or an address
int secValidateUsername(const char*);
int secValidateExtensionKeypairName(const char*);

// A password in the form that the tools take.
enum { SEC_CONVERTED_PASSWORD_SIZE = 128 };
void sec_convert_passwd(const char* password, char out[SEC_CONVERTED_PASSWORD_SIZE]);

} // extern "C"
