// The switch's HTTPS certificate, its key and its authority.
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/x509.h>
#include <sys/stat.h>

#include <cstdio>
#include <memory>

#include "platform/guards.h"
#include "platform/log.h"
#include "platform/result.h"
#include "platform/switch/configuration.h"
#include "platform/system/paths.h"
#include "providers/mgmt/stored_settings.h"
#include "providers/mgmt/web/web_settings.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

constexpr char certificateFileSetting[] = "ssl.certfile";
constexpr char keyFileSetting[] = "ssl.keyfile";

template <typename Object, auto release>
using Owned = std::unique_ptr<Object, std::integral_constant<decltype(release), release>>;

char* configuredFile(const char* key)
{
    return guardedWith<char*>(nullptr, [&]() -> char* {
        const LogicalSwitchGuard context(0);
        const StoredText name(key);
        if (name.status < 0) {
            cfg_read_failed_flag = 1;
            return nullptr;
        }
        auto* file = static_cast<char*>(calloc(1, 257));
        if (file && *name.orEmpty())
            snprintf(file, 256, "%s%d/%s", "/etc/tarix/certs/sw", getMySwitch(), name.orEmpty());
        return file;
    });
}

bool hasContent(const Allocated<char>& file)
{
    struct stat status;
    return file && *file && stat(path(file.get()).c_str(), &status) == 0 && status.st_size != 0;
}

struct SwitchFiles {
    SwitchFiles()
    {
        if (authority && strstr(authority.get(), "none"))
            authority.reset();
    }

    bool arePresent() const
    {
        return hasContent(certificate) && hasContent(key) && (!authority || hasContent(authority));
    }

    Allocated<char> certificate{getCertFile()};
    Allocated<char> key{getKeyFile()};
    Allocated<char> authority{getCACertFile()}; // NULL if there is none
};

Owned<BIO, BIO_free> openPem(const char* file)
{
    return Owned<BIO, BIO_free>(BIO_new_file(path(file).c_str(), "r"));
}

int tolerateExpiry(int ok, X509_STORE_CTX* context)
{
    return ok || X509_STORE_CTX_get_error(context) == X509_V_ERR_CERT_HAS_EXPIRED;
}

int tolerateSelfSigned(int ok, X509_STORE_CTX* context)
{
    const int error = X509_STORE_CTX_get_error(context);
    return tolerateExpiry(ok, context) || error == X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT ||
           error == X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY || error == X509_V_ERR_UNABLE_TO_VERIFY_LEAF_SIGNATURE;
}

std::optional<std::string> oneLine(const X509_NAME* name)
{
    const auto release = [](char* text) { OPENSSL_free(text); };
    const std::unique_ptr<char, decltype(release)> text(X509_NAME_oneline(name, nullptr, 0));
    return text ? std::optional<std::string>(text.get()) : std::nullopt;
}

bool verifies(X509* certificate, const char* authority)
{
    const auto subject = oneLine(X509_get_subject_name(certificate));
    const auto issuer = oneLine(X509_get_issuer_name(certificate));
    const Owned<X509_STORE, X509_STORE_free> store(X509_STORE_new());
    const Owned<X509_STORE_CTX, X509_STORE_CTX_free> context(X509_STORE_CTX_new());
    if (!subject || !issuer || !store || !context)
        return false;

    const bool selfSigned = subject == issuer;
    if (!selfSigned && (!authority || X509_STORE_load_locations(store.get(), path(authority).c_str(), nullptr) != 1))
        return false;
    X509_STORE_set_verify_cb(store.get(), selfSigned ? tolerateSelfSigned : tolerateExpiry);
    if (X509_STORE_CTX_init(context.get(), store.get(), certificate, nullptr) != 1)
        return false;
    if (X509_verify_cert(context.get()) == 1)
        return true;
    MOX_LOG(Failure, "%s", X509_verify_cert_error_string(X509_STORE_CTX_get_error(context.get())));
    return false;
}

// Takes OpenSSL's errors off the thread's queue again, where the host process would take them for its own.
class OwnErrors {
public:
    OwnErrors() { ERR_set_mark(); }
    ~OwnErrors() { ERR_pop_to_mark(); }
    OwnErrors(const OwnErrors&) = delete;
    OwnErrors& operator=(const OwnErrors&) = delete;
};

} // namespace

char* getCertFile()
{
    return configuredFile(certificateFileSetting);
}

char* getKeyFile()
{
    return configuredFile(keyFileSetting);
}

char* getCACertFile()
{
    return configuredFile("ssl.root.certfile");
}

int32_t check_cert(const char* certificateFile, const char* keyFile, const char* authority)
{
    return certificateFile && keyFile && guardedWith(false, [&] {
               const OwnErrors errors;
               OPENSSL_init_crypto(OPENSSL_INIT_ADD_ALL_CIPHERS | OPENSSL_INIT_ADD_ALL_DIGESTS, nullptr);
               OPENSSL_init_crypto(OPENSSL_INIT_LOAD_CRYPTO_STRINGS, nullptr);
               const auto certificatePem = openPem(certificateFile);
               const auto keyPem = openPem(keyFile);
               if (!certificatePem || !keyPem)
                   return false;
               const Owned<X509, X509_free> certificate(
                   PEM_read_bio_X509(certificatePem.get(), nullptr, nullptr, nullptr));
               if (!certificate || !verifies(certificate.get(), authority))
                   return false;
               char noPassphrase[] = ""; // with NULL, OpenSSL would ask for one on the terminal
               const Owned<EVP_PKEY, EVP_PKEY_free> key(
                   PEM_read_bio_PrivateKey(keyPem.get(), nullptr, nullptr, noPassphrase));
               return key && X509_check_private_key(certificate.get(), key.get()) == 1;
           });
}

int32_t isValidCert()
{
    return guardedWith(false, [] {
        const SwitchFiles files;
        return files.arePresent() && check_cert(files.certificate.get(), files.key.get(), files.authority.get());
    });
}

int32_t isHttpsEnabled()
{
    return guardedWith(false, [] { return SwitchFiles().arePresent(); });
}

std::optional<bool> mox::hasHttpsFiles()
{
    const SwitchFiles files;
    const bool isKnown = (files.certificate || lacksKey(certificateFileSetting, CONFIG_STRING)) &&
                         (files.key || lacksKey(keyFileSetting, CONFIG_STRING));
    return isKnown ? std::optional(files.arePresent()) : std::nullopt;
}
