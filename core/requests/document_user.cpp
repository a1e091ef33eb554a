#include "core/requests/document_user.h"

#include <algorithm>
#include <memory>

#include "core/objects/instance.h"
#include "tarix/geps.h"
#include "tarix/security.h"

namespace mox {
namespace {

struct Markup {
    std::string_view begin;
    std::string_view end;
};
constexpr Markup otherMarkup[] = {{"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}};

// Where the markup that begins with a "<" ends.
size_t endOfMarkup(std::string_view text, size_t begin)
{
    for (const auto& markup : otherMarkup) {
        if (text.substr(begin).starts_with(markup.begin))
            return std::min(text.find(markup.end, begin + markup.begin.size()), text.size() - markup.end.size()) +
                   markup.end.size();
    }
    char quote = 0;
    for (size_t i = begin; i < text.size(); ++i) {
        const char c = text[i];
        if (quote ? c == quote : c == '"' || c == '\'')
            quote = quote ? 0 : c;
        else if (!quote && c == '>')
            return i + 1;
    }
    return text.size();
}

// Of an element, without its prefix.
std::string_view nameIn(std::string_view tag)
{
    tag.remove_prefix(tag.starts_with("</") ? 2 : 1);
    tag = tag.substr(0, tag.find_first_of(" \t\r\n/>"));
    return tag.substr(tag.find(':') + 1);
}

} // namespace

DocumentUser::DocumentUser(const char* authId) : name(geps_name()), effectiveName(geps_eff_name()), role(geps_role())
{
    int length = 0;
    const std::unique_ptr<char, decltype(&sec_mem_free)> credentials(sec_mem_base64decode(authId, &length),
                                                                     sec_mem_free);
    const std::string_view text(credentials ? credentials.get() : "", length);
    const std::string user(text.substr(0, text.find(':')));
    gset_name(user.c_str());
    gset_eff_name(user.c_str());
}

DocumentUser::~DocumentUser()
{
    gset_name(name.c_str());
    gset_eff_name(effectiveName.c_str());
    gset_role(role.c_str());
}

SplitDocument splitCredentials(std::string_view document)
{
    SplitDocument parts;
    size_t done = 0;
    int depth = 0; // of the elements that are open
    bool isInside = false;
    for (size_t begin = document.find('<'), end; begin != document.npos; begin = document.find('<', end)) {
        end = endOfMarkup(document, begin);
        const auto tag = document.substr(begin, end - begin);
        if (tag.starts_with("<!") || tag.starts_with("<?"))
            continue;
        const bool closes = tag.starts_with("</");
        const bool opens = !closes && !tag.ends_with("/>");
        depth -= closes;
        if (depth == 1 && sameText(nameIn(tag), "Authentication")) {
            if (!isInside)
                parts.content.append(document, done, begin - done);
            parts.credentials.append(document, isInside ? done : begin, end - (isInside ? done : begin));
            isInside = opens;
            done = end;
        }
        depth += opens;
    }
    parts.content.append(document, done);
    return parts;
}

} // namespace mox
