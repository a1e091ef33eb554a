/*
 * Answers the crypto library's calls from the state in the model, without doing any cryptography.
 * Most functions open a Call under their own name, and return its code if the call is set to fail.
 * The validators share one check of characters, and the self tests share one helper that records
 * their names. Calls about the standby processor first ask whether there is a second one, and the
 * IPsec calls work on the map of restarts, where an entry means that the policy exists.
 */
#include "tarix/standin/security/crypto.h"

#include <cstring>

#include "tarix/ipsec.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/processors.h"
#include "tarix/transfer.h"

using namespace tarix;

namespace {

// Returns 0 for a text of letters, digits and the further characters, unless a tool could take it for an option.
int checkText(const char* function, std::string_view text, std::string_view further)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    // Taken as unsigned char because isalnum is undefined for negative values, which bytes above
    // 127 would be where char is signed.
    const auto isAllowed = [&](unsigned char c) { return isalnum(c) || further.find(c) != further.npos; };
    // The test for an empty text must come first, as text[0] is read next. "host-1" passes where
    // '-' is allowed further on; "-r" is refused everywhere.
    return !text.empty() && text[0] != '-' && std::ranges::all_of(text, isAllowed) ? 0 : -1;
}

// An empty path is the home folder of the user on the other host.
int checkPath(const char* function, const char* text)
{
    // An empty path skips the check of characters but still makes a Call, so a failure set for the
    // function takes effect here as well.
    return *text ? checkText(function, text, "._-+@%~:/") : Call(function).code;
}

bool hasStandby()
{
    return model().part<HighAvailability>().processors.size() > 1;
}

int selfTest(const char* function)
{
    const Call call(function);
    // Recorded before the failure is looked at, so tests that fail are listed too. Success is 1
    // here, not 0 as in the validators.
    model().part<Crypto>().selfTestsRun.push_back(function);
    return call.fails ? call.code : 1;
}

} // namespace

int secValidateFilename(const char* text)
{
    return checkPath(__func__, text);
}

int secValidateDirname(const char* text)
{
    return checkPath(__func__, text);
}

int secValidateHostname(const char* text)
{
    const int code = checkText(__func__, text, ".-:");
    // A leading '-' is already refused by checkText; a leading dot is refused here, although dots
    // are allowed further on.
    return code == 0 && text && text[0] == '.' ? -1 : code;
}

int secValidateUsername(const char* text)
{
    return checkText(__func__, text, "._-@\\");
}

int secValidateExtensionKeypairName(const char* text)
{
    return checkText(__func__, text, "~@%_+:-");
}

void sec_convert_passwd(const char* password, char out[SEC_CONVERTED_PASSWORD_SIZE])
{
    snprintf(out, SEC_CONVERTED_PASSWORD_SIZE, "%s", password);
}

int secValidateSSHCipherFormat(const char* list)
{
    // Looks at the characters alone, so a cipher name that does not exist passes as well.
    return checkText(__func__, list, ",.-@");
}

int secValidateTLSCipherFormat(const char* list)
{
    return checkText(__func__, list, ":!+-_.@=");
}

int validateProtocolRange(const char* range, int isHttps)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto is = [&](const char* name) { return strcasecmp(range, name) == 0; };
    // Case does not matter. "TLSv1.3" is accepted for HTTPS alone, and a version not listed, such
    // as "TLSv1.1", gives -1.
    return is("Any") || is("TLSv1") || is("TLSv1.2") || (isHttps && is("TLSv1.3")) ? 0 : -1;
}

const char* fips_get_crpyto_version()
{
    return "Tarix crypto module 3.0";
}

int verify_fipsinside(int state)
{
    const Call call(__func__);
    return call.fails ? call.code : state;
}

int ChangeBootPromState(int accessible)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // The setting is kept with logical switch 0 and must be committed after it is set.
    findSwitch(0)->config["fips.promallow"] = accessible;
    commitConfiguration(0);
    return 0;
}

int IsFipsSupportedFCIPSwitch(const char* group)
{
    const Call call(__func__);
    // Gives 1 for a group other than "Compliance". For that group it gives 1 only if the model has
    // no GE ports.
    return call.fails ? call.code : strcmp(group, "Compliance") != 0 || model().gePorts.empty();
}

int secIsFipsExtn()
{
    const Call call(__func__);
    return call.fails ? call.code : model().part<Crypto>().dataProcessorFips;
}

void secTerminateSSHSess()
{
    const Call call(__func__);
    model().part<Crypto>().sshTerminations += !call.fails;
}

void configSave(const ConfigSavedFile* file)
{
    const Call call(__func__);
    if (!call.fails)
        model().part<Crypto>().savedFiles.push_back(file->path);
}

int getstandbyCPVersion(CpVersion* version)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // Without a standby the caller's version is left as it was.
    if (!hasStandby())
        return -1;
    *version = model().part<Crypto>().standbyVersion;
    // The reserved bytes come back as non-zero, so a caller cannot count on zeros there.
    std::ranges::fill(version->reserved3, 0xa5);
    return 0;
}

int getStandbyCPFIPSInsideSupport()
{
    const Call call(__func__);
    // Gives 1 when there is no standby, or when its major version is at least 9. The default of
    // 9.2.0 therefore gives 1.
    return call.fails ? call.code : !hasStandby() || model().part<Crypto>().standbyVersion.majorNumber >= 9;
}

void sec_run_rsh_cmd(const char* line, char output[SEC_RSH_OUTPUT_SIZE])
{
    const Call call(__func__);
    // Set before the early return, so that the caller gets a terminated text in each case.
    output[0] = '\0';
    if (call.fails || !hasStandby())
        return;
    auto& crypto = model().part<Crypto>();
    // The line is recorded and not run. The output is the same for whatever line is given, cut to
    // the size of the buffer.
    crypto.standbyLines.push_back(line);
    snprintf(output, SEC_RSH_OUTPUT_SIZE, "%s", crypto.standbyOutput.c_str());
}

int esm_ipsec_get(int, const EsmIpsecPolicy* key, int, EsmIpsecPolicy** out, int* count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    // A key matches only if all its reserved bytes are zero. The count is then 0 or 1, as the map
    // holds a name once. Finding nothing is still a success, with a null result; otherwise the
    // caller frees the copy of its key.
    const bool isKey = std::ranges::count(key->reserved36, 0) == sizeof key->reserved36;
    *count = isKey ? model().part<Crypto>().ikeRestarts.count(key->name) : 0;
    *out = *count ? static_cast<EsmIpsecPolicy*>(malloc(sizeof *key)) : nullptr;
    if (*out)
        **out = *key;
    return 0;
}

int esm_ipsec_restart(int, const EsmIpsecPolicy* key)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& restarts = model().part<Crypto>().ikeRestarts;
    // Checked first, because operator[] would add the name and so bring a policy into being.
    if (!restarts.contains(key->name))
        return -1;
    ++restarts[key->name];
    return 0;
}

int fips_integrity_test()
{
    const Call call(__func__);
    model().part<Crypto>().selfTestsRun.push_back(__func__);
    // Success is 0 here, unlike the 1 of selfTest, so this function records its name itself.
    return call.code;
}

// clang-format off
int FIPS_dh_test() { return selfTest(__func__); }
// __func__ has to be taken in each of these functions, since inside selfTest it would name the
// helper.
int FIPS_selftest_drbg() { return selfTest(__func__); }
int FIPS_selftest_aes() { return selfTest(__func__); }
int FIPS_selftest_aesgcm() { return selfTest(__func__); }
int FIPS_rsa_test() { return selfTest(__func__); }
int FIPS_signature_SHA256_test(int) { return selfTest(__func__); }
int FIPS_des_test() { return selfTest(__func__); }
int FIPS_dsa_test() { return selfTest(__func__); }
int FIPS_sha1_test() { return selfTest(__func__); }
int FIPS_sha256_test() { return selfTest(__func__); }
int FIPS_sha384_test() { return selfTest(__func__); }
int FIPS_sha512_test() { return selfTest(__func__); }
int FIPS_hmac_sha1_test() { return selfTest(__func__); }
int FIPS_hmac_sha224_test() { return selfTest(__func__); }
int FIPS_hmac_sha256_test() { return selfTest(__func__); }
int FIPS_hmac_sha384_test() { return selfTest(__func__); }
int FIPS_hmac_sha512_test(int) { return selfTest(__func__); }
int FIPS_sha3_test() { return selfTest(__func__); }
int FIPS_ECDSA_Sign_Verify_test(int) { return selfTest(__func__); }
int FIPS_ecdh_test() { return selfTest(__func__); }
// clang-format on
