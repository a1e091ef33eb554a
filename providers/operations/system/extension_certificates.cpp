// Zorvant_Certificate: the switch certificates of the extension service, known by the names of their files.
#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/system/folders.h"
#include "providers/operations/system/classes.h"

namespace mox {
namespace {

constexpr char certificateFolder[] = "/etc/tarix/certs/extn";
constexpr size_t mostCertificates = 64;

constexpr struct {
    std::string_view mark; // the file name ends with it and ".pem"
    const char* type;
} kinds[] = {{"swcert.remote", "2"}, {"swcert.local", "1"}};

struct Certificate {
    std::string key;
    const char* type;
};

std::vector<Certificate> secCertsAttributesGet_Extn()
{
    constexpr size_t ending = sizeof ".pem" - 1;
    std::vector<Certificate> all;
    for (const auto& name : namesIn(certificateFolder).value_or(std::vector<std::string>())) {
        for (const auto& [mark, type] : kinds) {
            const size_t place = name.find(mark);
            const bool isOfKind = place != name.npos && name.size() - place == mark.size() + ending;
            if (isOfKind && !name.starts_with('.') && all.size() < mostCertificates)
                all.push_back({name.substr(0, name.find('.')), type});
        }
    }
    return all;
}

} // namespace

MOX_Result mox_EnumerateCertificateInstance(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                            MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    for (const auto& [key, type] : secCertsAttributesGet_Extn()) {
        const MapEntry details[] = {
            {"name", key + ".pem"}, {"key", key}, {"desc", "NULL"}, {"issuingAuth", "NULL"}, {"Type", type}};
        setMaps(property(session, list.addBare(), ZORVANT_CERTIFICATE_CERTDETAILS_ID), details);
    }
    MOX_LOG(Info, "total certificate count:%zu", list.size());
    return list.finish(IfNone::NoEntries);
}

} // namespace mox
