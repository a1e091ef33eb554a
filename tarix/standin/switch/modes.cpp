// Modes of a logical switch, its banner, the name of its fabric, and its port log.
#include <sys/ioctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cstdarg>
#include <cstring>

#include "tarix/banner.h"
#include "tarix/ms.h"
#include "tarix/portlog.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ports/configure.h"
#include "tarix/standin/switch/settings.h"
#include "tarix/switch_modes.h"
#include "tarix/zoning.h"

using namespace tarix;

namespace {

constexpr int switchEnabled = -3;
constexpr int badValue = -22;

SwitchSettings& settings(LogicalSwitch* named = currentSwitch())
{
    return servedSwitch(named).part<SwitchSettings>();
}

const char* reasonOf(int status)
{
    if (status == 0 || status == ADDRESS_MODE_UNCHANGED)
        return nullptr;
    return status == switchEnabled ? "The switch has to be disabled" : "The mode cannot be set";
}

std::string& bannerOf(int logicalSwitch, int kind)
{
    return kind == BANNER_OF_THE_DAY ? model().part<ChassisSettings>().messageOfTheDay
                                     : settings(findSwitch(logicalSwitch)).banner;
}

} // namespace

// ---- Addressing

int fswitchConfigAddrMode(SwitchHandle handle, int mode)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch& asked = servedSwitch(findSwitch(handle));
    if (asked.enabled)
        return switchEnabled;
    if (mode < 0 || mode > 2)
        return badValue;
    return std::exchange(asked.addressMode, mode) == mode ? ADDRESS_MODE_UNCHANGED : 0;
}

void fswitchAddrModeGetErrorMsg(SwitchHandle, int status, const char** text)
{
    const Call call(__func__);
    *text = reasonOf(status);
}

int getPersistentPID()
{
    const Call call(__func__);
    return call.fails ? call.code : settings().persistentPids;
}

int fswitchConfigPersistentPIDMode(SwitchHandle handle, int on)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    settings(findSwitch(handle)).persistentPids = on;
    return 0;
}

void fswitchConfigPersistentPIDModeGetErrorMsg(SwitchHandle, int status, const char** text)
{
    const Call call(__func__);
    *text = reasonOf(status);
}

// ---- Other modes

int fswitchSetEdgeHoldTime(int device, int, int)
{
    const Call call(__func__);
    return call.fails ? call.code : (device < 0 ? badValue : 0);
}

int fswitchCfgPersistent(SwitchHandle handle, int disable, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch& asked = servedSwitch(findSwitch(handle));
    storeCommitted(asked, "switch.persistentDisable", disable);
    setSwitchEnabled(asked, !disable);
    return 0;
}

int fswitchCfgSuspend(SwitchHandle, int, int)
{
    const Call call(__func__);
    return call.code;
}

int switchCfgTrunkPortAudit(int enable, char* message, int size)
{
    const Call call(__func__);
    snprintf(message, size, "%s", call.fails ? "Trunking could not be changed" : "");
    if (call.fails)
        return call.code;
    for (auto& [number, port] : model().ports) {
        const bool changes = ownerOf(number) == servedSwitch().number &&
                             ports::setBits(port, PortConfig::trunking, enable != 0) != ports::unchanged;
        if (changes && ports::isOnline(number))
            updateLink(number);
    }
    return 0;
}

int configGetIdidMode()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto& config = servedSwitch().config;
    const auto mode = config.find("fabric.ididmode");
    return mode != config.end() && mode->second != ConfigValue(0);
}

int configGetHIFMode()
{
    const Call call(__func__);
    return call.fails ? call.code : settings().highIntegrity;
}

int get_fcoe_vf_ports()
{
    const Call call(__func__);
    return call.fails ? call.code : settings().fcoePorts;
}

int isAppHeaderConfiguredInLS()
{
    const Call call(__func__);
    const auto hasHeader = [](const auto& port) {
        return ownerOf(port.first) == servedSwitch().number && ports::has(port.second, PortConfig::applicationHeader);
    };
    return call.fails ? call.code : std::ranges::any_of(model().ports, hasHeader);
}

int essIsFCRPhantomDomain(int domain, int)
{
    const Call call(__func__);
    const RemoteSwitch* other = findDomain(domain);
    return call.fails ? call.code : settings().frontDomains.contains(domain) || (other && other->translates);
}

int essIsDomainFrontPhantom(int domain, int)
{
    const Call call(__func__);
    return call.fails ? call.code : settings().frontDomains.contains(domain);
}

int zoneFabLock_set(uint16_t timeout, ZoneRestStatus* status, int)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (timeout > 30) {
        strcpy(status->message, "The fabric lock timeout is from 0 to 30 minutes");
        return badValue;
    }
    storeCommitted(servedSwitch(), "zoning.FabLockTimeout", timeout);
    return 0;
}

// ---- Names and banners

// The format of port names has a letter for each part of the name, with separators between them.
int dynamicPortnameCfg(int operation, char* format)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (operation == PORT_NAME_FORMAT_GET) {
        snprintf(format, portNameFormatSize, "%s", settings().portNameFormat.c_str());
        return 0;
    }
    const size_t length = strlen(format);
    if (length == 0 || length >= portNameFormatSize || strspn(format, "STICAFR.-_") != length)
        return 1;
    settings().portNameFormat = format;
    return 0;
}

void dynamicPortNameCfgErrReturnStr(int, char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "Invalid port name format");
}

void configPortnameScn(SwitchHandle, int, int dynamic)
{
    const Call call(__func__);
    note(Event::Sent, "portname " + std::to_string(dynamic));
}

int configFabNameGet(FabricName* out)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    out->length = uint8_t(snprintf(out->name, sizeof out->name, "%s", settings().fabricName.c_str()));
    return 1;
}

int msConfigFabricName(int, const FabricNameRequest* request)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const size_t length = request->action == FabricNameRequest::SET ? request->length : 0;
    settings(findSwitch(request->logicalSwitch)).fabricName.assign(request->name, length);
    return FABRIC_NAME_DONE;
}

int msGetCurrentLIRRPort()
{
    const Call call(__func__);
    return call.fails ? call.code : settings().lirrPort;
}

int msSetCurrentLIRRPort(int port)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    if (!model().ports.contains(port) || ownerOf(port) != servedSwitch().number)
        return badValue;
    settings().lirrPort = port;
    return 0;
}

int secBannerGet(char* text, int size, int logicalSwitch, int kind)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    snprintf(text, size, "%s", bannerOf(logicalSwitch, kind).c_str());
    return 0;
}

int secBannerSet(const char* text, int logicalSwitch, int kind)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string_view banner = text;
    if (!std::ranges::all_of(banner, [](char c) { return c == '\n' || (c >= ' ' && c <= '~'); }))
        return BANNER_BAD_CHARACTER;
    if (banner.size() > 1022)
        return badValue;
    bannerOf(logicalSwitch, kind) = banner;
    return 0;
}

// ---- The port log

int portLogDisabled()
{
    const Call call(__func__);
    return call.fails ? call.code : !servedSwitch().part<PortLog>().running;
}

int portLogEnable()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    servedSwitch().part<PortLog>().running = true;
    return 0;
}

int portLogDisable()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    servedSwitch().part<PortLog>().running = false;
    return 0;
}

int portLogSetDisable(int eventType, int disable)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    auto& disabled = servedSwitch().part<PortLog>().disabledEvents;
    if (disable)
        disabled.insert(eventType);
    else
        disabled.erase(eventType);
    return 0;
}

// Takes the place of the C library's function, and answers for the device of the port log. The rest goes to the kernel.
int ioctl(int device, unsigned long code, ...) noexcept
{
    va_list arguments;
    va_start(arguments, code);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    if (code != PORTLOG_GET_EVENT_STATUS)
        return int(syscall(SYS_ioctl, device, code, argument));

    const Call call(__func__);
    if (call.fails)
        return call.code;
    const auto* request = static_cast<const PortLogRequest*>(argument);
    const auto& disabled = servedSwitch(findSwitch(request->logicalSwitch)).part<PortLog>().disabledEvents;
    for (int type = 0; type < request->size / int(sizeof(int32_t)); ++type)
        request->disabled[type] = disabled.contains(type);
    return 0;
}
