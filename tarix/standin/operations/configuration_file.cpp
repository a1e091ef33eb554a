#include "tarix/standin/operations/configuration_file.h"

#include <charconv>
#include <cstdio>
#include <sstream>

#include "tarix/standin/chassis/settings.h"
#include "tarix/standin/fabric/zoning.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/switch/settings.h"

namespace tarix {
namespace {

// ---- The text

std::string escaped(const std::string& text)
{
    std::string result;
    for (const unsigned char c : text) {
        char code[4];
        snprintf(code, sizeof code, "%%%02X", c);
        result += c < ' ' || c == '%' || c == ':' || c == '[' ? std::string(code) : std::string(1, char(c));
    }
    return result;
}

std::string unescaped(const std::string& text)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isCode = text[i] == '%' && i + 2 < text.size();
        result += isCode ? char(strtol(text.substr(i + 1, 2).c_str(), nullptr, 16)) : text[i];
        i += isCode ? 2 : 0;
    }
    return result;
}

std::optional<int32_t> numberIn(const std::string& text)
{
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

std::optional<ConfigValue> valueIn(const std::string& text)
{
    if (text.starts_with('"'))
        return unescaped(text.substr(1));
    return numberIn(text);
}

// ---- The model. Each part lists its settings in one function, which a visitor uses either to read or to set them.

struct Saving {
    Settings settings;

    void operator()(const std::string& key, const std::string& text) { settings[key] = text; }
    void operator()(const std::string& key, std::integral auto number) { settings[key] = int32_t(number); }

    void keys(const std::string& prefix, const auto& database)
    {
        for (const auto& [key, value] : database)
            settings[prefix + key] = value;
    }
};

struct Restoring {
    const Settings& settings;

    template <class Stored>
    const Stored* find(const std::string& key) const
    {
        const auto found = settings.find(key);
        return found == settings.end() ? nullptr : std::get_if<Stored>(&found->second);
    }

    void operator()(const std::string& key, std::string& text) const
    {
        if (const auto* stored = find<std::string>(key))
            text = *stored;
    }
    template <std::integral Number>
    void operator()(const std::string& key, Number& number) const
    {
        if (const auto* stored = find<int32_t>(key))
            number = Number(*stored);
    }

    template <class Value>
    void keys(const std::string& prefix, std::map<std::string, Value>& database) const
    {
        database.clear();
        for (const auto& [key, value] : settings) {
            if (!key.starts_with(prefix))
                continue;
            if constexpr (std::is_integral_v<Value>)
                (*this)(key, database[key.substr(prefix.size())]);
            else
                database[key.substr(prefix.size())] = value;
        }
    }
};

std::vector<int> portsOf(const LogicalSwitch& owner)
{
    std::vector<int> members;
    for (const auto& [number, port] : model().ports)
        if (ownerOf(number) == owner.number)
            members.push_back(number);
    return members;
}

void visitPort(auto& visit, int number)
{
    const std::string prefix = "port." + std::to_string(number) + '.';
    Port& port = model().ports.at(number);
    visit(prefix + "name", port.name);
    for (size_t word = 0; word < port.configuration.size(); ++word)
        visit(prefix + "bits" + std::to_string(word), port.configuration[word]);
    auto& settings = port.part<PortSettings>();
    visit(prefix + "disabled", settings.persistentlyDisabled);
    visit(prefix + "speed", settings.speedCode);
    visit(prefix + "buffers", settings.buffers);
    visit(prefix + "credits", settings.eportCredits);
    visit(prefix + "distance", settings.distance);
    visit(prefix + "logins", settings.loginLimit);
    visit(prefix + "qos", settings.qos);
}

void visitSwitch(auto& visit, LogicalSwitch& one)
{
    visit("name", one.name);
    visit.keys("config.", one.config);
    auto& settings = one.part<SwitchSettings>();
    visit("banner", settings.banner);
    visit("fabricName", settings.fabricName);
    visit("portNameFormat", settings.portNameFormat);
    auto& routing = one.part<Routing>();
    visit("route.policy", routing.policy);
    visit("route.dls", routing.dls);
    visit("route.lossless", routing.lossless);
    visit("route.twoHop", routing.twoHop);
    visit("route.inOrder", routing.inOrder);
    for (const int port : portsOf(one))
        visitPort(visit, port);
    for (const KnownMessage& known : knownMessages()) {
        RasMessage& message = *findMessage(known.id);
        visit(message.name + std::string(".flags"), message.flags);
        visit(message.name + std::string(".state"), filterOf(message).state);
    }
}

void visitChassis(auto& visit)
{
    auto& services = model().part<ChassisServices>();
    visit("name", services.name);
    visit.keys("config.", services.config);
    visit("messageOfTheDay", model().part<ChassisSettings>().messageOfTheDay);
}

// Writes zoning objects as "TYPE ZONE-TYPE;MEMBER;...". Principal members have a "*" before them.
Settings linesOf(const std::map<std::string, Zoning::Object>& objects)
{
    Settings lines;
    for (const auto& [name, object] : objects) {
        std::string text = object.type + ' ' + std::to_string(object.zoneType);
        for (const auto& member : object.members)
            text += ';' + member;
        for (const auto& principal : object.principals)
            text += ";*" + principal;
        lines[name] = text;
    }
    return lines;
}

std::map<std::string, Zoning::Object> objectsIn(const Restoring& file, const std::string& prefix)
{
    Settings lines;
    file.keys(prefix, lines);
    std::map<std::string, Zoning::Object> objects;
    for (const auto& [name, line] : lines) {
        const auto* stored = std::get_if<std::string>(&line);
        if (!stored)
            continue;
        auto& object = objects[name];
        std::istringstream text(*stored);
        (text >> object.type >> object.zoneType).ignore();
        for (std::string member; std::getline(text, member, ';');) {
            if (member.starts_with('*'))
                object.principals.push_back(member.substr(1));
            else
                object.members.push_back(member);
        }
    }
    return objects;
}

} // namespace

std::string textOf(const Sections& sections)
{
    std::string text;
    for (const auto& [title, settings] : sections) {
        text += '[' + title + "]\n";
        for (const auto& [key, value] : settings) {
            const auto* number = std::get_if<int32_t>(&value);
            text += escaped(key) + ':' +
                    (number ? std::to_string(*number) : '"' + escaped(std::get<std::string>(value))) + '\n';
        }
    }
    return text;
}

std::optional<Sections> parseConfiguration(const std::string& text, std::string& error)
{
    if (!text.starts_with(configurationHeader)) {
        error = "The file is no configuration file";
        return std::nullopt;
    }
    Sections sections;
    Settings* section = nullptr;
    std::istringstream lines(text);
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        const size_t colon = line.find(':');
        if (line.starts_with('[') && line.ends_with(']')) {
            section = &sections[line.substr(1, line.size() - 2)];
        } else if (const auto value = colon == line.npos ? std::nullopt : valueIn(line.substr(colon + 1))) {
            (*section)[unescaped(line.substr(0, colon))] = *value;
        } else if (!line.empty()) {
            error = "Line " + std::to_string(number) + " is no <key>:<value>";
            return std::nullopt;
        }
    }
    return sections;
}

Settings settingsOf(LogicalSwitch& one)
{
    Saving file;
    visitSwitch(file, one);
    return file.settings;
}

void applySettings(const Settings& settings, LogicalSwitch& one)
{
    const auto isPersistentlyDisabled = [](int port) {
        return model().ports.at(port).part<PortSettings>().persistentlyDisabled;
    };
    for (const int port : portsOf(one))
        if (isPersistentlyDisabled(port)) // the file decides anew
            model().records.ports[port].flags &= ~PortRecord::DISABLED;
    const Restoring file{settings};
    visitSwitch(file, one);
    if (!file.find<int32_t>("config.fabric.domain")) // a text would not be a valid domain
        one.config.erase("fabric.domain");
    commitConfiguration(one.number);
    for (const int port : portsOf(one)) {
        if (isPersistentlyDisabled(port))
            model().records.ports[port].flags |= PortRecord::DISABLED;
        updateLink(port);
    }
}

Settings zoningOf(LogicalSwitch& one)
{
    const auto& zoning = one.part<Zoning>();
    Saving file;
    file("enabled", zoning.effectiveConfiguration);
    file("defaultNoAccess", zoning.defaultNoAccess);
    file.keys("defined.", linesOf(zoning.defined));
    file.keys("effective.", linesOf(zoning.effective));
    return file.settings;
}

void applyZoning(const Settings& settings, LogicalSwitch& one)
{
    auto& zoning = one.part<Zoning>();
    const Restoring file{settings};
    zoning.effectiveConfiguration.clear();
    file("enabled", zoning.effectiveConfiguration);
    file("defaultNoAccess", zoning.defaultNoAccess);
    zoning.defined = objectsIn(file, "defined.");
    zoning.effective = objectsIn(file, "effective.");
    ++zoning.checksum.back();
}

Settings portMapOf(LogicalSwitch& one)
{
    Settings addresses;
    for (const int port : portsOf(one)) {
        const auto& binding = model().ports.at(port).part<PortBinding>();
        if (binding.address) {
            addresses[std::to_string(port)] = *binding.address;
            addresses[std::to_string(port) + ".wholeArea"] = binding.hasWholeArea;
        }
    }
    return addresses;
}

void applyPortMap(const Settings& addresses, LogicalSwitch& one)
{
    const Restoring file{addresses};
    for (const int port : portsOf(one)) {
        auto& binding = model().ports.at(port).part<PortBinding>() = {};
        if (const auto* address = file.find<int32_t>(std::to_string(port)))
            binding.address = *address;
        file(std::to_string(port) + ".wholeArea", binding.hasWholeArea);
    }
}

Settings chassisSettings()
{
    Saving file;
    visitChassis(file);
    return file.settings;
}

void applyChassisSettings(const Settings& settings)
{
    const Restoring file{settings};
    visitChassis(file);
    auto& services = model().part<ChassisServices>();
    services.committedConfig = services.config;
}

Settings virtualFabrics()
{
    Saving file;
    for (const auto& [number, one] : model().switches)
        file("switch." + std::to_string(number), one.fabricId);
    for (const auto& [number, port] : model().ports)
        file("port." + std::to_string(number), ownerOf(number));
    return file.settings;
}

// Logical switches that are not in the file are kept, but lose the ports that it gives to others.
void applyVirtualFabrics(const Settings& settings)
{
    const Restoring file{settings};
    for (int number = 0; number < switchRecordLimit; ++number) {
        const auto* fabricId = file.find<int32_t>("switch." + std::to_string(number));
        if (fabricId)
            (findSwitch(number) ? *findSwitch(number)
                                : addSwitch(number, *fabricId, 1, "switch_" + std::to_string(*fabricId)))
                .fabricId = *fabricId;
    }
    for (const auto& [number, port] : model().ports) {
        const auto* owner = file.find<int32_t>("port." + std::to_string(number));
        if (owner && findSwitch(*owner))
            movePort(number, *owner);
    }
}

} // namespace tarix
