// Writes REST documents: objects under the REST names of their classes, with their leaves. Errors have documents of
// their own (codecs/rest/restconf_errors.h).
#pragma once

#include "codecs/reply.h"
#include "codecs/rest/rest_leaf.h"
#include "platform/switch/features.h"

namespace mox {

class RestForm final : public ReplyForm {
public:
    explicit RestForm(Markup& out) : out(out) {}

    void openObject(const MOX_Instance& object) override { out.openObject(RestName(object)); }
    void closeObject() override { out.closeObject(); }
    void error(const mox_obj_err_t&, const MOX_PropertyDesc*, int32_t) override {}
    void property(const MOX_Property& property) override { writeLeaf(out, property); }

    void openAssociation(const char* className, size_t objectCount) override
    {
        out.openObject("Association");
        out.attribute("name", className);
        out.attribute("objectCount", std::to_string(objectCount));
    }
    void closeAssociation() override { out.closeObject(); }

private:
    Markup& out;
    const SteadyMode mode; // fixed while it exists, since the switch's mode decides which leaves are shown
};

} // namespace mox
