#include "tarix/geps.h"

#include <cstdlib>
#include <utility>

#include "tarix/standin/call.h"
#include "tarix/standin/of_thread.h"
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

namespace {

struct Variables {
    std::vector<std::string> copied;
    std::vector<const char*> all;
};
thread_local const char* const* furtherVariables;

} // namespace

void geps_2env()
{
    const auto& request = environment();
    auto& copied = ofThread<Variables>().copied;
    copied = {
        "LOGIN_ID=" + (request.name.empty() ? "none" : request.name),
        "ROLE_ID=" + request.role,
        "CURRENT_AD=" + std::to_string(request.adminDomain),
        "GEPS_EFF_NAME=" + request.effectiveName,
        "GEPS_EFF_IP_ADDR=" + request.effectiveAddress,
        "GEPS_ROLE=" + request.role,
    };
    for (auto& variable : variablesOfCommands())
        copied.push_back(std::move(variable));
}

const char* const* geps_use_variables(const char* const* variables)
{
    return std::exchange(furtherVariables, variables);
}

const char* const* geps_environ()
{
    auto& [copied, all] = ofThread<Variables>();
    all.clear();
    for (auto* variable = furtherVariables; variable && *variable; ++variable)
        all.push_back(*variable);
    for (const auto& variable : copied)
        all.push_back(variable.c_str());
    all.push_back(nullptr);
    return all.data();
}

const char* geps_getenv(const char* name)
{
    const auto start = std::string(name) + '=';
    for (auto* variable = geps_environ(); *variable; ++variable)
        if (std::string_view(*variable).starts_with(start))
            return *variable + start.size();
    return getenv(name);
}

void mox_registerGetNVData(void* (*get)(const char* name))
{
    const Call call(__func__);
    if (!call.fails)
        model().requestData = get;
}
