#include "tarix/ls.h"

#include <cctype>
#include <cstdio>
#include <string>
#include <string_view>

#include "tarix/standin/call.h"

using namespace tarix;

int VF_SUPPORTED()
{
    const Call call(__func__);
    return call.fails ? call.code : 1;
}

int VF_ENABLED()
{
    const Call call(__func__);
    return call.fails ? call.code : model().chassis.virtualFabrics;
}

int ls_get_attribute(int logicalSwitch, const char* name, char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const LogicalSwitch* asked = findSwitch(logicalSwitch);
    if (!asked)
        return -1;

    const std::string_view attribute = name;
    if (attribute == "FID")
        return asked->fabricId;
    if (attribute == "LF")
        return asked->usesBaseSwitch;
    if (attribute == "BSW")
        return asked->base;
    if (attribute == "FICON_SW")
        return asked->ficon;
    if (attribute == "ADDRM")
        return asked->addressMode;

    // A long name is read in two parts.
    constexpr size_t part = 31;
    const size_t start = attribute == "SWNAME" ? 0 : attribute == "SWNAME2" ? part : std::string::npos;
    if (start == std::string::npos || !text)
        return -1;
    snprintf(text, part + 1, "%s", asked->name.size() > start ? asked->name.c_str() + start : "");
    return 0;
}

int ls_set_attribute(int logicalSwitch, const char* name, const char* text)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    LogicalSwitch* asked = findSwitch(logicalSwitch);
    if (!asked || std::string_view(name) != "LF")
        return -1;
    asked->usesBaseSwitch = std::string_view(text) == "1";
    return 0;
}

void scf_get_swname(int logicalSwitch, char* name)
{
    const Call call(__func__);
    const LogicalSwitch* asked = findSwitch(logicalSwitch);
    snprintf(name, 32, "%s", asked && !call.fails ? asked->name.c_str() : "");
}

void fixpercent(const char* stored, char* name)
{
    const Call call(__func__);
    const auto isDigit = [](char c) { return isxdigit(static_cast<unsigned char>(c)) != 0; };
    for (; *stored; ++name) {
        const bool escaped = stored[0] == '%' && isDigit(stored[1]) && isDigit(stored[2]);
        *name = escaped ? static_cast<char>(std::stoi(std::string(stored + 1, 2), nullptr, 16)) : *stored;
        stored += escaped ? 3 : 1;
    }
    *name = '\0';
}

int ls_get_sys_attribute(const char* name, char*)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    const std::string_view attribute = name;
    if (attribute == "ETHSW_ENABLED")
        return model().chassis.ethernetService;
    return attribute == "DFSW_NO_LF" ? 0 : -1;
}

int ls_mgr_set_sysmod_handle(SystemModule*)
{
    const Call call(__func__);
    return call.code;
}

int ls_mgr_get_bs()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [number, one] : model().switches)
        if (one.base)
            return number;
    return -1;
}

int ls_mgr_get_ls_id(int fabricId)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (const auto& [number, one] : model().switches)
        if (one.fabricId == fabricId)
            return number;
    return -2;
}

int ls_mgr_get_all_ls_info(MOX_LsInfo* out, int room)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    int count = 0;
    for (const auto& [number, one] : model().switches)
        if (count < room)
            out[count++] = {number, one.fabricId};
    return count;
}
