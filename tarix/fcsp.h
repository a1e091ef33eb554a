// The authentication of Fibre Channel links (FC-SP) on the current logical switch.
#pragma once

#include <cstdint>

extern "C" {

enum AuthPolicy : int32_t { AUTH_PASSIVE = 0, AUTH_ACTIVE = 1, AUTH_ON = 2, AUTH_OFF = 3, AUTH_POLICIES = 4 };
extern const char* const authPolicyString[AUTH_POLICIES];

// Commands of the functions below and of the daemon's message {int32 command, int32 kind, int32 count, uint16
// ports[count]}. The daemon's reply begins with the result and contains a text.
enum AuthCommand : int32_t {
    AUTH_GET_SWITCH_POLICY = 1,
    AUTH_SET_SWITCH_POLICY = 2,
    AUTH_START = 3,
    AUTH_GET_DEVICE_POLICY = 4,
    AUTH_SET_DEVICE_POLICY = 5,
};
enum AuthStartKind : int32_t { AUTH_ALL_PORTS = 4, AUTH_LISTED_PORTS = 5 };
enum { AUTH_MESSAGE = 11, AUTH_REQUEST_SIZE = 16, AUTH_REPLY_SIZE = 264, AUTH_REPLY_TEXT = 8 };

enum AuthCode : int32_t {
    AUTH_NO_SECRET = -10,
    AUTH_NO_CERTIFICATE = -23,
    AUTH_FCAP_WITH_MD5 = -25,
    AUTH_TYPE_NEEDS_CERTIFICATE = -26,
    AUTH_TYPE_NEEDS_SECRET = -27,
};
const char* authPolMapError(int code); // these two return NULL for an unknown code
const char* authSecMapError(int code);

[[nodiscard]] int authGetPolicy(int command);
[[nodiscard]] int authSetPolicy(int command, int policy);
[[nodiscard]] int authPolicyUtil(const void* request, void* reply); // negative on failure
[[nodiscard]] int authIsCertKeyPresent(void);                       // negative: the certificate or key is missing
[[nodiscard]] int authIsStandbyHAVersionCompatible(void);           // 0 means yes
[[nodiscard]] int isSwitchEncryptionConfigured(int);                // 1: some port encrypts its traffic

// Repeats the authentication at a list of ports such as "1/5,7", or for "allE" at all E-ports. Negative on failure.
enum { AUTH_MESSAGE_ROOM = 1024 };
[[nodiscard]] int authReAuthenticate(const char* ports, char message[AUTH_MESSAGE_ROOM], int);

// A setting is a pair of "authset", "hashset" or "groupset" and a value. /etc/tarix/authutil.<switch>.conf holds them,
// too. The first two functions may write to both texts, each of which needs AUTH_ARGUMENT_SIZE bytes.
enum { AUTH_SETTING_SIZE = 20, AUTH_ARGUMENT_SIZE = 100 };
[[nodiscard]] int authUtilStart(char* setting[2]);
[[nodiscard]] int authApiSet(char* setting[2]);
[[nodiscard]] int authGetConfig(const char* setting, char value[AUTH_SETTING_SIZE]);
[[nodiscard]] int authApiGetConfig(char types[AUTH_SETTING_SIZE], char hashes[AUTH_SETTING_SIZE],
                                   char groups[AUTH_SETTING_SIZE]);

// DH-CHAP secrets. A peer is a WWN, or the name or domain of a switch of the fabric.
struct AuthPeer {
    char wwn[24];
};
AuthPeer* authApiSecretGet(int* count);                  // from malloc; the count is negative on failure
[[nodiscard]] int authApiIsSecPresent(const char* peer); // 1, 0, or a negative code
[[nodiscard]] int authApiSecretSet(const char* peer, const char* peerSecret, const char* localSecret);
[[nodiscard]] int authApiSecretRemove(const char* peer); // NULL: all

} // extern "C"
