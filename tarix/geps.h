// The user, address and role of the request that the calling thread works on.
#pragma once

extern "C" {

const char* geps_name(void);
const char* geps_eff_name(void);
const char* geps_eff_ip_addr(void);
const char* geps_role(void);
const char* geps_app_name(void);
const char* geps_app_user_name(void);
[[nodiscard]] int geps_ad_code(void); // Admin Domain; 255: the physical fabric
[[nodiscard]] int geps_interface(void);
[[nodiscard]] int geps_auth_type(void); // 1: by a REST login

void gset_name(const char*);
void gset_eff_name(const char*);
void gset_eff_ip_addr(const char*);
void gset_role(const char*);
void gset_app_name(const char*);
void gset_app_user_name(const char*);
void gset_ad_code(int);
void gset_interface(int);

// The libraries of the switch OS identify their caller by environment variables. So each thread has variables of its
// own, which hide those of the process. The environment of the process never changes. A list of variables consists of
// texts "NAME=value" and ends with NULL.

// Copies the request into the thread's variables: LOGIN_ID ("none" for nobody), ROLE_ID, CURRENT_AD and
// the audit context.
void geps_2env(void);
// Sets further variables, which take precedence over the copied ones; NULL for none. The list is not copied, so it must
// stay valid. Returns the previous list.
const char* const* geps_use_variables(const char* const* variables);
// The results of these two stay valid until the thread's variables change.
const char* geps_getenv(const char* name); // NULL when neither thread nor process has it
const char* const* geps_environ(void);     // the thread's variables; of two with the same name, the first counts

// Lets the switch OS look up named values of the calling thread's request.
void mox_registerGetNVData(void* (*get)(const char* name));

} // extern "C"
