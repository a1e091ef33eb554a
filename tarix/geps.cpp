/*
 * Keeps the identity of a request in the record that environment() returns, where the gset
 * functions write the fields that the geps getters read. Text getters hand out pointers into the
 * stored strings, so a caller that needs a text beyond the next change of that field must copy it.
 * geps_2env exports three of the fields to the process.
 */
#include "tarix/geps.h"

#include <cstdlib>

#include "tarix/call.h"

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

// The one value here without a gset function.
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

// The variables belong to the whole process, so the latest call decides what all threads see.
void geps_2env()
{
    const Call call(__func__);
    // A failing call leaves the variables as they were.
    if (call.fails)
        return;
    // The 1 replaces values from an earlier request.
    setenv("GEPS_EFF_NAME", geps_eff_name(), 1);
    setenv("GEPS_EFF_IP_ADDR", geps_eff_ip_addr(), 1);
    setenv("GEPS_ROLE", geps_role(), 1);
}

// On a failing call the previous function stays registered, and the caller is not told.
void mox_registerGetNVData(void* (*get)(const char* name))
{
    const Call call(__func__);
    if (!call.fails)
        model().requestData = get;
}
