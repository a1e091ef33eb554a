#include "tarix/geps.h"

#include <cstdlib>
#include <utility>

#include "tarix/standin/call.h"
#include "tarix/standin/root.h"

using namespace tarix;

const char* geps_name()
{
    return environment().name.c_str();
}

const char* geps_eff_name()
{
    return environment().effectiveName.c_str();
}

const char* geps_eff_ip_addr()
{
    return environment().effectiveAddress.c_str();
}

const char* geps_role()
{
    return environment().role.c_str();
}

const char* geps_app_name()
{
    return environment().applicationName.c_str();
}

const char* geps_app_user_name()
{
    return environment().applicationUser.c_str();
}

int geps_ad_code()
{
    return environment().adminDomain;
}

int geps_interface()
{
    return environment().interface;
}

int geps_auth_type()
{
    return environment().authType;
}

void gset_name(const char* name)
{
    environment().name = name;
}

void gset_eff_name(const char* name)
{
    environment().effectiveName = name;
}

void gset_eff_ip_addr(const char* address)
{
    environment().effectiveAddress = address;
}

void gset_role(const char* role)
{
    environment().role = role;
}

void gset_app_name(const char* name)
{
    environment().applicationName = name;
}

void gset_app_user_name(const char* name)
{
    environment().applicationUser = name;
}

void gset_ad_code(int number)
{
    environment().adminDomain = number;
}

void gset_interface(int code)
{
    environment().interface = code;
}

void geps_2env()
{
    const auto& request = environment();
    const std::pair<const char*, std::string> variables[] = {
        {"LOGIN_ID", request.name.empty() ? "none" : request.name},
        {"ROLE_ID", request.role},
        {"CURRENT_AD", std::to_string(request.adminDomain)},
        {"GEPS_EFF_NAME", request.effectiveName},
        {"GEPS_EFF_IP_ADDR", request.effectiveAddress},
        {"GEPS_ROLE", request.role},
    };
    for (const auto& [name, value] : variables)
        setenv(name, value.c_str(), 1);
    for (const auto& variable : variablesOfCommands()) { // a host may have cleared its environment
        const auto end = variable.find('=');
        setenv(variable.substr(0, end).c_str(), variable.c_str() + end + 1, 1);
    }
}

void mox_registerGetNVData(void* (*get)(const char* name))
{
    const Call call(__func__);
    if (!call.fails)
        model().requestData = get;
}
