#include "codecs/rest/restconf_errors.h"

#include <iterator>

#include "codecs/rest/rest_leaf.h"
#include "core/objects/error_properties.h"
#include "core/streams/escape.h"

namespace mox {
namespace {

// Indexed by MOX_ErrorArea.
constexpr std::string_view areaNames[] = {
    "none",
    "mox",
    "application",
    "environmental-monitor",
    "crestmon",
    "platform-port",
    "ficon",
    "time-server",
    "security",
    "trace",
    "fc-route",
    "ip-storage",
    "iscsi",
    "rbac",
    "admin-domain",
    "acl",
    "ipc",
    "ip-admin",
    "fcoe",
    "ip-interface",
    "virtual-fabric",
    "access-gateway",
    "performance-server",
    "fabric",
    "virtualization-service",
    "pelk",
    "trevane",
    "extension-service",
    "zone",
    "auth",
    "rest",
    "telemetry",
    "fdmi",
    "trunk",
    "lldp",
    "portchannel",
    "platform-port",
    "",
    "buffer",
    "counters",
    "lfm",
    "fclag",
    "lagstats",
};
static_assert(std::size(areaNames) == MOX_AREA_LAGSTATS + 1);

constexpr size_t pathLength = 255;

// The name of the error's area, or the error's code if the area has no name.
Scalar moduleOf(const MOX_ErrorHalf& error)
{
    const bool hasName = error.area > 0 && error.area <= MOX_AREA_LAGSTATS && !areaNames[error.area].empty();
    return hasName ? Scalar(areaNames[error.area].data()) : Scalar(error.rc);
}

class RestconfErrors final : public ReplyForm {
public:
    explicit RestconfErrors(Markup& out) : out(out) {}

    void openObject(const MOX_Instance& object) override
    {
        // XML uses the name of the object's element, JSON the name in the metadata.
        objectPath = "/";
        objectPath += out.repeatsNames ? std::string_view(RestName(object)) : object.classId.restName;
        objectPath += '/';
        if (const auto key = restKeyPath(object); !key.empty())
            objectPath.append(key) += '/';
    }

    void error(const mox_obj_err_t& record, const MOX_PropertyDesc* property, int32_t) override
    {
        const auto& error = record.platform.rc != 0 ? record.platform : record.library;
        const auto path = pathOf(property);
        const auto message = readable(error.desc); // a long text may have been cut inside a character
        out.openObject("error");
        out.value("error-type", error.area > MOX_AREA_APPLICATION ? "protocol" : "application");
        out.value("error-tag", error.severity == MOX_ERROR ? "Operation-failed" : "none");
        out.value("error-app-tag", severityName(error.severity).data());
        out.value("error-path", path.c_str());
        out.value("error-message", message.c_str());
        out.openObject("error-info");
        out.value("error-code", error.rc);
        out.value("error-module", moduleOf(error));
        out.closeObject();
        out.closeObject();
    }

    void openAssociation(const char*, size_t) override {}

private:
    std::string pathOf(const MOX_PropertyDesc* property) const
    {
        const auto path = objectPath + (property ? property->restName : "");
        return readable(std::string_view(path).substr(0, pathLength));
    }

    Markup& out;
    std::string objectPath; // the object's name and key
};

} // namespace

void MOX_EncodeRestErrorObjects(Markup& out, std::span<const Answer> answers)
{
    RestconfErrors errors(out);
    out.openObject("errors");
    out.attribute("xmlns", "urn:ietf:params:xml:ns:yang:ietf-restconf");
    out.openList("error");
    for (const auto& answer : answers)
        walk(answer, errors);
    out.closeList();
    out.closeObject();
}

} // namespace mox
