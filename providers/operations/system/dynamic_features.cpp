// Zorvant_DynamicFeature and Zorvant_DynfeatureWyr: the table that the feature tool prints, with a line for each
// feature.
#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/system/caller.h"
#include "platform/system/child.h"
#include "platform/text/values.h"
#include "providers/operations/system/classes.h"

namespace mox {
namespace {

constexpr char separator = '\x1f';
constexpr size_t longestField = 64;
constexpr char commandFailed[] = "DFT command failed";

// Shows the fields of a line. Each property shows the field with the same index.
class FeatureGet : public PropertyGet {
public:
    FeatureGet(MOX_Session* session, MOX_Instance& object, std::string_view line) : PropertyGet(session, object)
    {
        for (size_t begin = 0; (begin = line.find_first_not_of(separator, begin)) != line.npos;) {
            const auto field = line.substr(begin, line.find(separator, begin) - begin);
            fields.push_back(cutText(field, longestField));
            begin += field.size();
        }
    }

    std::string_view field() const
    {
        const auto index = static_cast<size_t>(descriptor().index);
        return index < fields.size() ? fields[index] : "";
    }

private:
    std::vector<std::string_view> fields;
};

void asPrinted(FeatureGet& get)
{
    get.value(get.field());
}

void inLowerCase(FeatureGet& get)
{
    get.value(strToLowerCase(get.field()).c_str());
}

void isEnabled(FeatureGet& get)
{
    get.value(get.field() == "E");
}

constexpr PropertyRule<FeatureGet> publicRules[] = {
    {DYNAMICFEATURE_FEATUREID, asPrinted},
    {DYNAMICFEATURE_CATEGORYNAME, inLowerCase},
    {DYNAMICFEATURE_FEATURENAME, inLowerCase},
    {DYNAMICFEATURE_DEFAULTSTATUSE, isEnabled},
    {DYNAMICFEATURE_CURRENTSTATUSE, [](FeatureGet& get) { get.value(get.field().starts_with('E')); }},
};

constexpr PropertyRule<FeatureGet> internalRules[] = {
    {DYNFEATUREWYR_FEATUREID, asPrinted},
    {DYNFEATUREWYR_CATEGORYNAME, inLowerCase},
    {DYNFEATUREWYR_FEATURENAME, inLowerCase},
    {DYNFEATUREWYR_DEFAULTSTATUSE, isEnabled},
    {DYNFEATUREWYR_CURRENTSTATUSE, isEnabled},
    {DYNFEATUREWYR_FEATUREFLAG, inLowerCase},
    {DYNFEATUREWYR_DESCRIPTION, asPrinted},
    {DYNFEATUREWYR_FREEDATA, [](FeatureGet& get) { get.value(get.field() == "NIL" ? "" : get.field()); }},
};

ChildResult askTool(const MOX_Session& session, const std::vector<std::string>& command)
{
    const CallerEnvironment caller(session);
    return runChild(command, {.keepErrors = false});
}

MOX_Result listFeatures(MOX_Session* session, ListBuilder list, const std::vector<std::string>& lines,
                        const auto& rules)
{
    for (const auto& line : lines) {
        list.add([&](MOX_Instance& object) {
            FeatureGet get(session, object, line);
            return getProperties(get, rules);
        });
    }
    return list.finish(isRestSession(session) ? IfNone::AddEmptyList : IfNone::NoEntries);
}

} // namespace

MOX_Result mox_EnumerateDynamicFeatureInstances(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                                MOX_InstanceList* out)
{
    *out = nullptr;
    const auto table = askTool(*session, {"/tarix/cliexec/dft", "--show", "-R"});
    if (!table.succeeded())
        return failure(MOX_NO_RESOURCES, commandFailed);
    return listFeatures(session, {session, id, targetWwn, out}, table.lines(), publicRules);
}

MOX_Result mox_EnumerateDynamicFeaturewyrInstances(MOX_Session* session, const MOX_ClassId* id,
                                                   const uint8_t* targetWwn, MOX_InstanceList* out)
{
    *out = nullptr;
    const auto table = askTool(*session, {"/tarix/cliexec/dft", "--show", "-all", "-R"});
    if (!table.succeeded()) {
        MOX_LOG(Failure, "DFT_fill_table failed. rc = %d", table.status);
        return failure(MOX_NO_RESOURCES,
                       isRestSession(session) ? commandFailed : "cannot allocate memory for object array");
    }
    return listFeatures(session, {session, id, targetWwn, out}, table.lines(), internalRules);
}

} // namespace mox
