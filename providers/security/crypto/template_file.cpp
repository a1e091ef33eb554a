/*
 * Reads, parses and replaces template files, and looks up names in the built-in table TDefGrps.
 * Template copies that table and fills in the values of one text, line by line: a header selects
 * the group and the option lines after it go through takeOption. Unknown groups and options are
 * skipped, while lines of neither form are collected as errors. Replacement keeps the old file
 * until its owner accepts the new state.
 */
#include "providers/security/crypto/template_file.h"

#include <unistd.h>

#include <cerrno>

#include "platform/log.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/text/comma_lists.h"
#include "platform/text/values.h"
#include "tarix/crypto.h"

namespace mox {
namespace {

constexpr size_t longestLine = 1023;
constexpr size_t longestName = 128;
constexpr std::string_view versionMark = "[Ver]";
constexpr std::string_view builtInNames[] = {"default_generic", "default_cc", "default_strong", "default_fips"};

// Splits a text into lines, which keep their line ends. The rest of a line that is too long counts as another line.
std::vector<std::string_view> linesOf(std::string_view text)
{
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const auto most = text.substr(0, longestLine);
        // Includes the line end if there is one; substr stops at the end of the text otherwise. A
        // run of 1500 characters without a line end becomes pieces of 1023 and 477, each counted
        // in the line numbers of error messages.
        lines.push_back(most.substr(0, std::min(most.find('\n'), most.size()) + 1));
        text.remove_prefix(lines.back().size());
    }
    return lines;
}

bool isCommentOrEmpty(std::string_view line)
{
    // Only the first character counts, so a line with spaces before its "#" is a comment only to
    // callers that trim it first.
    return line.empty() || std::string_view("/#*\r\n").find(line[0]) != line.npos;
}

void checkVersion(std::string_view line)
{
    // Takes what follows the first space: "[Ver] 0.1" gives "0.1". Without a space the version is
    // empty and is logged as unsupported, but parsing goes on.
    const auto version = trimbuffer(line.substr(std::min(line.find(' '), line.size())));
    if (!version.starts_with('0'))
        MOX_LOG(Debug, "Unsupported version, continuing.. .");
}

} // namespace

std::optional<std::string> readTemplate(const std::string& name)
{
    // The name is checked before it becomes part of a path. As it can hold neither "/" nor ".", it
    // cannot lead out of the template folder.
    auto text = isValidTemplateName(name.c_str()) ? readFile(templatePath(name)) : std::nullopt;
    return text && !text->empty() ? text : std::nullopt;
}

Replacement::Replacement(const std::string& name)
    : file(path(templatePath(name))),
      aside(path("/etc/tarix/.replaced_template")) // outside the folder whose templates are listed and counted
{
    hadOld = rename(file.c_str(), aside.c_str()) == 0;
    // Having no old file is fine, but after any other error the old file is still in place. Then
    // hasRoom is false and the destructor leaves it alone. errno has to be read right after
    // rename.
    hasRoom = hadOld || errno == ENOENT;
}

Replacement::~Replacement()
{
    // There are three outcomes: accepted drops the old copy, an old copy that is not dropped goes
    // back over whatever is there now, and without an old copy the new file is removed.
    if (accepted)
        unlink(aside.c_str());
    else if (hasRoom && (hadOld ? rename(aside.c_str(), file.c_str()) : unlink(file.c_str())) != 0)
        MOX_LOG(Trace, "File remove failed");
}

void saveTemplates(const std::string& path)
{
    const ConfigSavedFile saved{path.c_str(), 0};
    configSave(&saved);
}

std::string withoutComments(std::string_view text)
{
    std::string kept;
    for (const auto line : linesOf(text)) {
        if (!isCommentOrEmpty(line))
            kept += line;
    }
    return kept;
}

Template::Template(std::string_view text)
{
    std::ranges::copy(TDefGrps, groups.begin());
    std::optional<std::string> groupName;
    int number = 0;
    for (const auto asRead : linesOf(text)) {
        ++number;
        // A NUL character ends the line early, as the values are later used as C strings.
        const auto line = trimbuffer(asRead.substr(0, asRead.find('\0')));
        if (line.starts_with(versionMark))
            checkVersion(line);
        if (isCommentOrEmpty(line) || line.find(versionMark) != line.npos)
            continue;
        if (line[0] == '[' && line.find(']') != line.npos) {
            groupName = line.substr(1, line.find(']') - 1);
            // An unknown group is remembered but not marked, so its option lines are skipped
            // rather than reported. An option line before the first header is an error.
            if (const int32_t place = IS_GRP_VALID(groupName->c_str()); place >= 0)
                groups[place].present = 1;
        } else if (line[0] != '[' && groupName && line.find(':') != line.npos) {
            takeOption(*groupName, line);
        } else {
            errors.push_back(format("\t%d: error: Invalid entry found\n", number));
        }
    }
}

void Template::takeOption(const std::string& groupName, const std::string& line)
{
    // The split serves only to find the name. The value is everything after the first colon,
    // because cipher lists contain colons: "X:AES:!RC4" sets X to "AES:!RC4".
    const auto words = splitList(line, ":");
    const int32_t option = words.empty() ? -1 : IS_OPT_VALID(groupName.c_str(), words[0].c_str());
    if (option < 0)
        return;
    namesAnOption = true;
    const int32_t group = IS_GRP_VALID(groupName.c_str());
    // A template cannot set the options of the data processor by their full names.
    if (words[0] == "FIPSExtn" || words[0] == "ZeroizeExtn")
        groups[group].options[option].value = nullptr;
    else
        set(group, option, trimbuffer(line.substr(line.find(':') + 1)));
}

void Template::set(int32_t group, int32_t option, std::string value)
{
    groups[group].present = 1;
    // The groups hold plain pointers into this list. A std::list does not move its elements when
    // it grows, so earlier pointers stay valid; a vector could break them.
    groups[group].options[option].value = values.emplace_back(std::move(value)).data();
}

} // namespace mox

int32_t IS_GRP_VALID(const char* group)
{
    for (int32_t place = 0; group && place < TEMPLATE_GROUP_COUNT; ++place) {
        if (strcmp(TDefGrps[place].name, group) == 0)
            return place;
    }
    return -1;
}

// Finds the first option whose name starts with the given text, so options can be shortened and
// the order of the table decides between several matches. "FIPSIn" finds "FIPSInside" unless an
// earlier name starts that way.
int32_t IS_OPT_VALID(const char* group, const char* option)
{
    const int32_t groupPlace = IS_GRP_VALID(group);
    if (groupPlace < 0 || !option)
        return -1;
    const auto& options = TDefGrps[groupPlace].options;
    for (int32_t place = 0; options[place].code != OPT_END; ++place) {
        if (std::string_view(options[place].name).starts_with(option))
            return place;
    }
    return -1;
}

// Accepts up to 128 letters, digits and underscores. NULL is invalid, but an empty name passes, so
// callers have to check for that themselves.
int32_t isValidTemplateName(const char* name)
{
    constexpr char allowed[] = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
    return name && strlen(name) <= mox::longestName && name[strspn(name, allowed)] == '\0';
}

int32_t isUserTempName(const char* name)
{
    return !name || std::ranges::count(mox::builtInNames, name) == 0;
}
