// Ciphers, the FIPS state, and the self-tests of the crypto library.
#pragma once

#include <cstdint>

extern "C" {

// 0 when the list is well-formed.
[[nodiscard]] int secValidateSSHCipherFormat(const char* list);
[[nodiscard]] int secValidateTLSCipherFormat(const char* list);
[[nodiscard]] int validateProtocolRange(const char* range, int isHttps); // negative: not valid

const char* fips_get_crpyto_version(void);

enum FipsSelfTests : int32_t { // "fips.selftests"
    FIPS_SELFTESTS_OFF = 0,
    FIPS_SELFTESTS_NOT_RUN = 1,
    FIPS_SELFTESTS_FAILED = 2,
    FIPS_SELFTESTS_PASSED = 3,
};
enum { FIPS_INSIDE_ON = 2 };                    // "fips.inside", also as a result of verify_fipsinside
[[nodiscard]] int verify_fipsinside(int state); // negative: the configuration cannot be read

[[nodiscard]] int ChangeBootPromState(int accessible); // 0 on success

// 0 means yes: the switch has data processors with a FIPS mode. The group is that of their options in a security
// template, "Compliance".
[[nodiscard]] int IsFipsSupportedFCIPSwitch(const char* group);

[[nodiscard]] int secIsFipsExtn(void); // 1: the FIPS mode of the data processors is on

// Writes the current fabric into the environment of the process, for all threads. Commands get theirs from
// CallerEnvironment instead.
void sec_exportCurrentVF(void);

void secTerminateSSHSess(void);

// A changed file or folder. configSave makes the change survive a restart.
struct ConfigSavedFile {
    const char* path;
    int32_t flags; // 0
};
void configSave(const ConfigSavedFile*);

// ---- The standby control processor

struct CpVersion {
    uint8_t majorNumber;
    uint8_t minorNumber;
    uint8_t patchNumber;
    uint8_t reserved3[253];
};
[[nodiscard]] int getstandbyCPVersion(CpVersion*);     // 0 when a standby control processor answers
[[nodiscard]] int getStandbyCPFIPSInsideSupport(void); // 0: it does not support FIPS inside

// Runs a line in the shell of the standby control processor. The output is empty when it cannot be reached.
enum { SEC_RSH_OUTPUT_SIZE = 256 };
void sec_run_rsh_cmd(const char* line, char output[SEC_RSH_OUTPUT_SIZE]);

// ---- Self-tests

[[nodiscard]] int fips_integrity_test(void); // 0: passed

// 1: passed, 0: failed. The argument is 0.
[[nodiscard]] int FIPS_dh_test(void);
[[nodiscard]] int FIPS_selftest_drbg(void);
[[nodiscard]] int FIPS_selftest_aes(void);
[[nodiscard]] int FIPS_selftest_aesgcm(void);
[[nodiscard]] int FIPS_rsa_test(void);
[[nodiscard]] int FIPS_signature_SHA256_test(int);
[[nodiscard]] int FIPS_des_test(void);
[[nodiscard]] int FIPS_dsa_test(void);
[[nodiscard]] int FIPS_sha1_test(void);
[[nodiscard]] int FIPS_sha256_test(void);
[[nodiscard]] int FIPS_sha384_test(void);
[[nodiscard]] int FIPS_sha512_test(void);
[[nodiscard]] int FIPS_hmac_sha1_test(void);
[[nodiscard]] int FIPS_hmac_sha224_test(void);
[[nodiscard]] int FIPS_hmac_sha256_test(void);
[[nodiscard]] int FIPS_hmac_sha384_test(void);
[[nodiscard]] int FIPS_hmac_sha512_test(int);
[[nodiscard]] int FIPS_sha3_test(void);
[[nodiscard]] int FIPS_ECDSA_Sign_Verify_test(int);
[[nodiscard]] int FIPS_ecdh_test(void);

} // extern "C"
