#include "providers/monitoring/actions.h"

#include "core/kit/list_values.h"
#include "platform/allocated.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "platform/text/words.h"
#include "tarix/md_settings.h"

namespace mox {
namespace {

constexpr struct {
    const char* word;
    const char* restWord;
} actionNames[] = {
    {"RASLOG", "raslog"},
    {"SNMP", "snmp-trap"},
    {"EMAIL", "e-mail"},
    {"FENCE", "port-fence"},
    {"SFP_MARGINAL", "sfp-marginal"},
    {"DECOM", "decommission"},
    {"TOGGLE", "port-toggle"},
    {"FMS", "fms"},
    {"UNQUAR", "un-quarantine"},
    {"SW_CRITICAL", "sw-critical"},
    {"SW_MARGINAL", "sw-marginal"},
    {"SDDQ", "sddq"},
    {"UNINSTALL_VTAP", "vtap-uninstall"},
    {"RE_BALANCE", "re-balance"},
    {"FPIN", "fpin"},
    {"NONE", "none"},
};

constexpr size_t longestActionText = 139;

const MdAction* findPelkActionStr(std::string_view restWord)
{
    for (const auto* action = md_get_action_bmap(); action && action->bit != -1; ++action) {
        if (matchesWord(restWord, textOfField(action->restWord), Match::AnyCase))
            return action;
    }
    return nullptr;
}

} // namespace

bool hasAction(std::string_view actions, std::string_view word)
{
    return strToLowerCase(actions).find(strToLowerCase(word)) != std::string::npos;
}

void mox_printActionValue(PropertyGet& get, std::string_view actions)
{
    std::vector<MapEntry> entries;
    for (const auto& [word, restWord] : actionNames) {
        const bool isThere = hasAction(actions, word);
        if (!get.isRest())
            entries.push_back({word, isThere ? "1" : "0"});
        else if (isThere)
            entries.push_back({"action", restWord});
    }
    get.maps(entries);
}

std::optional<std::string> mox_formActionString(const ObjectRequest& request, const MOX_Property& property)
{
    const auto entries = mapsOf(property);
    std::vector<std::string> words;
    for (const auto& entry : entries) {
        const auto id = idOfEntry(entry), value = textOfEntry(entry);
        if (!request.isRest()) {
            if (value == "1")
                words.emplace_back(id);
            else if (value != "0" && !(id.empty() && value.empty()))
                return std::nullopt;
        } else if (!matchesWord(id, "action", Match::AnyCase)) {
            return std::nullopt;
        } else if (const auto* action = findPelkActionStr(value)) {
            words.emplace_back(textOfField(action->word));
        } else if (entries.size() == 1 && matchesWord(value, "NONE", Match::AnyCase)) {
            words.emplace_back("NONE");
        } else if (entries.size() > 1 || !value.empty()) { // JSON's [] arrives as one entry without text
            return std::nullopt;
        }
    }
    auto text = joinList(words);
    return text.size() <= longestActionText ? std::optional(text) : std::nullopt;
}

} // namespace mox
