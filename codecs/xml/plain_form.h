// Writes plain XML documents: a "Class" element for each object, which holds the object's properties and errors.
#pragma once

#include "codecs/reply.h"
#include "codecs/xml/xml_writer.h"

namespace mox {

class PlainForm final : public ReplyForm {
public:
    PlainForm(const MOX_Session& session, XmlWriter& out) : session(session), out(out) {}

    void openObject(const MOX_Instance&) override;
    void closeObject() override { out.closeObject(); }
    void error(const mox_obj_err_t&, const MOX_PropertyDesc*, int32_t opcode) override;
    void property(const MOX_Property&) override;
    void newKey(const MOX_Property&) override;
    void openAssociation(const char* className, size_t objectCount) override;
    void closeAssociation() override { out.closeObject(); }

private:
    void openProperty(std::string_view name, mox_ptype, MOX_Encoding);
    void scalar(std::string_view text);
    void value(std::string_view text, const char* mapId = nullptr);
    void values(const MOX_Property&);
    void objects(const MOX_InstanceArray&);

    const MOX_Session& session;
    XmlWriter& out;
    std::string buffer;
};

} // namespace mox
