// Security templates as files: lines "[Group]" and "Option:value".
#pragma once

#include <array>
#include <list>
#include <optional>
#include <string>
#include <vector>

#include <mox/crypto.h>

#include "core/kit/provider.h"

namespace mox {

constexpr char templateFolder[] = "/etc/tarix/templates";

inline std::string templatePath(std::string_view name)
{
    return templateFolder + ('/' + std::string(name));
}

// Reads a template. Returns nothing for an invalid name, or a file that is missing or empty.
std::optional<std::string> readTemplate(const std::string& name);

// Moves a template out of the way while it is imported again or deleted. The old one comes back unless `accepted` is
// set.
class Replacement {
public:
    explicit Replacement(const std::string& name);
    ~Replacement();
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;

    const std::string file; // below the root folder of the switch
    bool hadOld;
    bool hasRoom;
    bool accepted = false;

private:
    const std::string aside;
};

// Saves changes to a template or to the whole folder, so that they survive a restart.
void saveTemplates(const std::string& path);

// The text without its comments and empty lines.
std::string withoutComments(std::string_view text);

// A request's own copy of the groups, with the values of one template.
class Template {
public:
    explicit Template(std::string_view text = {});
    Template(const Template&) = delete;
    Template& operator=(const Template&) = delete;

    // Sets the value of an option, given by the index of its group and its own, and marks the group as present.
    void set(int32_t group, int32_t option, std::string value);

    const TemplateGroup& group(const char* name) const { return groups[IS_GRP_VALID(name)]; }

    std::array<TemplateGroup, TEMPLATE_GROUP_COUNT> groups;
    std::vector<std::string> errors; // a message for each invalid line
    bool namesAnOption = false;

private:
    void takeOption(const std::string& groupName, const std::string& line);

    std::list<std::string> values;
};

// ---- For the actions on templates

std::string requiredTemplateName(const ObjectRequest&);
void raiseTemplateEvent(const char* action, const std::string& name);
void cryptoCfgImport(const ObjectRequest&);
void cryptoCfgExport(const ObjectRequest&);

} // namespace mox
