#include "tarix/config_transfer.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <fstream>

#include "tarix/port.h"
#include "tarix/standin/ag_vf/gateway.h"
#include "tarix/standin/call.h"
#include "tarix/standin/chassis/settings.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/of_thread.h"
#include "tarix/standin/operations/configuration_file.h"
#include "tarix/standin/operations/files.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/security/crypto.h"
#include "tarix/standin/security/policies.h"
#include "tarix/standin/switch/settings.h"

using namespace tarix;

namespace {

constexpr int refused = -1;
constexpr char gatewaySection[] = "access-gateway";

struct Errors {
    std::vector<std::string> texts;
};

int refuse(const std::string& text)
{
    ofThread<Errors>().texts.push_back(text);
    return refused;
}

// Whether the caller may transfer a configuration. Without a chassis role that is only the one of their own logical
// switch.
bool mayTransfer(const LogicalSwitch* only)
{
    const char* roles = getenv("VFROLEMAP"); // the last one is that on the chassis
    const char* last = roles ? strrchr(roles, ':') : nullptr;
    if (!model().chassis.virtualFabrics || only == currentSwitch() || !last || atoi(last + 1) >= 0)
        return true;
    refuse("Chassis permission is needed");
    return false;
}

// Returns the given logical switch, or all of them for NULL.
std::vector<LogicalSwitch*> switchesOf(LogicalSwitch* only)
{
    std::vector<LogicalSwitch*> all;
    for (auto& [number, one] : model().switches)
        if (!only || only == &one)
            all.push_back(&one);
    return all;
}

std::string title(const char* kind, int fabricId)
{
    return kind + (' ' + std::to_string(fabricId));
}

// ---- Upload

// Writes into the existing file, since its owner has chosen who may read it.
int store(const char* file, const std::string& text)
{
    std::ofstream stream(path(file));
    return stream << text << std::flush ? 0 : refuse("The configuration file cannot be written");
}

int upload(const char* file, Sections sections)
{
    if (isGateway())
        sections[gatewaySection];
    return store(file, configurationHeader + textOf(sections));
}

void addSwitchTo(Sections& sections, LogicalSwitch& one, bool withZoning)
{
    sections[title("switch", one.fabricId)] = settingsOf(one);
    if (withZoning)
        sections[title("zoning", one.fabricId)] = zoningOf(one);
}

// ---- Download

// Whether settings change the fabric parameters, for which the switch has to be disabled.
bool changesFabric(const Settings& wanted, LogicalSwitch& one)
{
    const auto ofFabric = [](Settings settings) {
        std::erase_if(settings, [](const auto& entry) { return !entry.first.starts_with("config.fabric."); });
        return settings;
    };
    return ofFabric(wanted) != ofFabric(settingsOf(one));
}

// Collects the changes of a file, so that nothing changes before the whole file has been checked.
struct Plan {
    const Sections& sections;
    std::vector<std::function<void()>> steps;
    bool needsDisabledSwitch = false;

    const Settings* add(const std::string& title, std::function<void(const Settings&)> apply)
    {
        const auto found = sections.find(title);
        if (found == sections.end())
            return nullptr;
        steps.push_back([apply, found] { apply(found->second); });
        return &found->second;
    }

    void addSwitch(LogicalSwitch& one, int source, bool isPortMap)
    {
        const auto to = [&](auto apply) { return [apply, &one](const Settings& settings) { apply(settings, one); }; };
        if (isPortMap) {
            add(title("port-to-area", source), to(applyPortMap));
        } else if (const auto* settings = add(title("switch", source), to(applySettings))) {
            needsDisabledSwitch |= one.enabled && changesFabric(*settings, one);
            add(title("zoning", source), to(applyZoning));
        }
    }
};

LogicalSwitch* switchOfFabric(int fabricId)
{
    for (auto* one : switchesOf(nullptr))
        if (one->fabricId == fabricId)
            return one;
    return nullptr;
}

// Part of a logical switch: its configuration database when it was new.
struct NewConfiguration {
    std::map<std::string, ConfigValue> keys;
};

const PresetShare remember(Stage::Late, [](Preset) {
    for (auto& [number, one] : model().switches)
        one.part<NewConfiguration>().keys = one.config;
});

// Sets the ciphers and protocols of the template default_strong.
void secureServices()
{
    auto& config = model().switches.at(0).config;
    for (const std::string service : {"https", "radius", "ldap", "syslog"}) {
        config["cipher." + service] = "ECDHE+AESGCM";
        config["protocol." + service] = "TLSv1.2";
    }
    config["cipher_tls13.https"] = "TLS_AES_256_GCM_SHA384:TLS_AES_128_GCM_SHA256";
    config["kex.ssh"] = "curve25519-sha256,ecdh-sha2-nistp256,ecdh-sha2-nistp384,ecdh-sha2-nistp521";
    config["cipher.ssh"] = "aes128-ctr,aes192-ctr,aes256-ctr";
    config["mac.ssh"] = "hmac-sha2-256,hmac-sha2-512";
    commitConfiguration(0);
}

void resetToFactory(LogicalSwitch& one)
{
    one.config = one.part<NewConfiguration>().keys;
    one.name = "switch_" + std::to_string(one.fabricId);
    one.part<SwitchSettings>() = {};
    one.part<Routing>() = {};
    provideFactorySettings(one);
    commitConfiguration(one.number);
    applyZoning({{"defaultNoAccess", 0}}, one);
    applyPortMap({}, one);
}

} // namespace

int ls_mgr_vf_id_max()
{
    return 128;
}

int getSwitchNo()
{
    return environment().logicalSwitch;
}

int allocErrInfo()
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}

int clrErrInfo()
{
    const Call call(__func__);
    ofThread<Errors>().texts.clear();
    return call.code;
}

int getErrCnt()
{
    return static_cast<int>(ofThread<Errors>().texts.size());
}

void getErrInfo(char text[errorInfoSize], int index)
{
    snprintf(text, errorInfoSize, "%s",
             index >= 0 && index < getErrCnt() ? ofThread<Errors>().texts[index].c_str() : "");
}

void freeErrInfo()
{
    ofThread<Errors>().texts.clear();
}

int cfg_validate_ag_status(const char* file)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    std::string error;
    const auto sections = parseConfiguration(contentOf(file).value_or(""), error);
    if (!sections || sections->contains(gatewaySection) == isGateway())
        return 0;
    return isGateway() ? refused : model().chassis.slotBased ? GATEWAY_FILE_ON_CHASSIS : GATEWAY_FILE_ON_SWITCH;
}

int configdownload(const char* file, char error[4096], int portToArea, int validateOnly, int scope, int sourceFabric)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* only = scope == SCOPE_SWITCH ? currentSwitch() : switchOfFabric(scope);
    if (scope >= 0 && !only) {
        snprintf(error, 4096, "There is no logical switch with the fabric id %d", scope);
        return DOWNLOAD_FAILED_WITH_TEXT;
    }
    if (!mayTransfer(only))
        return refused;
    std::string fault;
    const auto sections = parseConfiguration(contentOf(file).value_or(""), fault);
    if (!sections)
        return refuse(fault);

    Plan plan{*sections, {}};
    if (scope == SCOPE_VIRTUAL_FABRICS)
        plan.add("virtual-fabrics", applyVirtualFabrics);
    if ((scope == SCOPE_CHASSIS || scope == SCOPE_ALL) && !portToArea)
        plan.add("chassis", applyChassisSettings);
    if (only || scope == SCOPE_ALL) {
        for (auto* one : switchesOf(only))
            plan.addSwitch(*one, only && sourceFabric != noSourceFabric ? sourceFabric : one->fabricId, portToArea);
    }
    if (plan.steps.empty())
        return refuse("The file does not hold that part of the configuration");
    if (plan.needsDisabledSwitch)
        return DOWNLOAD_NEEDS_DISABLED_SWITCH;
    if (!validateOnly) {
        for (const auto& step : plan.steps)
            step();
    }
    return 0;
}

int config_updown_log_init()
{
    const Call call(__func__);
    return call.code;
}

int configupload_switch(const char* file, char[256], int logicalSwitch, int withZoning)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* one = findSwitch(logicalSwitch);
    if (!one || !mayTransfer(one))
        return refused;
    Sections sections;
    addSwitchTo(sections, *one, withZoning);
    return upload(file, sections);
}

int configupload_all(const char* file, char[256], int chassisOnly, int withZoning)
{
    const Call call(__func__);
    if (call.fails || !mayTransfer(nullptr))
        return call.fails ? call.code : refused;
    Sections sections{{"chassis", chassisSettings()}};
    if (!chassisOnly) {
        for (auto* one : switchesOf(nullptr))
            addSwitchTo(sections, *one, withZoning);
    }
    return upload(file, sections);
}

int configupload_port_to_area_map(const char* file, int ofOneSwitch, int logicalSwitch)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* only = ofOneSwitch ? findSwitch(logicalSwitch) : nullptr;
    if ((ofOneSwitch && !only) || !mayTransfer(only))
        return refused;
    Sections sections;
    for (auto* one : switchesOf(only))
        sections[title("port-to-area", one->fabricId)] = portMapOf(*one);
    return upload(file, sections);
}

int ham_cfg_upload(const char* file)
{
    const Call call(__func__);
    if (call.fails || !mayTransfer(nullptr))
        return call.fails ? call.code : refused;
    if (!model().chassis.virtualFabrics)
        return refuse("Virtual fabrics are not enabled");
    return store(file, textOf({{"virtual-fabrics", virtualFabrics()}}));
}

int cfg_prepend_header(const char* file)
{
    const Call call(__func__);
    return call.fails ? call.code : store(file, configurationHeader + contentOf(file).value_or(""));
}

void raslog_post(int, int outcome, int kind, int logicalSwitch)
{
    const Call call(__func__);
    logOwnMessage(outcome == UPLOAD_SUCCEEDED ? CONFIGURATION_UPLOADED : CONFIGURATION_NOT_UPLOADED, kind);
    note(Event::Raised, std::string("upload ") + (outcome == UPLOAD_SUCCEEDED ? "done " : "failed ") +
                            std::to_string(kind) + ' ' + std::to_string(logicalSwitch));
}

// Accounts and management addresses are kept, whatever the flags are.
int factory_reset(int flags)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (flags == RESET_SECURITY_DEFAULTS) {
        provideCryptoSettings();
        secureServices();
        return RESET_NEEDS_HTTPS_RESTART;
    }
    const auto all = switchesOf(nullptr);
    if (std::ranges::any_of(all, &LogicalSwitch::enabled))
        return RESET_SWITCH_ENABLED;
    for (auto& [number, port] : model().ports) {
        port.name.clear();
        const bool isNPort = isGateway() && isGatewayNPort(number);
        port.configuration = usualConfiguration;
        if (isNPort)
            port.configuration[0] |= PORT_G_LOCKED | PORT_E_DISABLED;
        port.part<PortSettings>() = {};
    }
    for (auto* one : all) {
        resetToFactory(*one);
        clearFabricWidePolicy(*one);
    }
    provideCryptoSettings();
    applyChassisSettings({{"name", ChassisServices().name}, {"messageOfTheDay", ""}});
    return RESET_NEEDS_REBOOT;
}

int slotBasedSwitch()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.slotBased;
}
