// Roles, and the RBAC classes on which they have permissions. A class is a named group of commands.
#pragma once

#include <cstdint>

extern "C" {

enum RbacPermission : int32_t { RBAC_NONE = 0, RBAC_OBSERVE = 1, RBAC_MODIFY = 2, RBAC_OBSERVE_MODIFY = 3 };

// Every function returns 0 or one of these, unless it says otherwise.
enum RbacCode : int32_t {
    RBAC_BAD_PERMISSION = -2,
    RBAC_ROLE_EXISTS = -4,
    RBAC_NO_CHANGE = -8,
    RBAC_BAD_CLASS = -10, // also a name that is not in lower case
    RBAC_BAD_COMMAND = -11,
    RBAC_NOTHING_TO_LIST = -12,
    RBAC_DESCRIPTION_TOO_LONG = -25,
    RBAC_BAD_DESCRIPTION = -26,
};
enum { RBAC_MESSAGE_SIZE = 500 };
void drbac_err_returnString(int code, char text[RBAC_MESSAGE_SIZE]);

// ---- Roles

struct RbacClassEntry {
    char className[64]; // in lower case when it goes to the library
    int32_t permission;
};

struct RbacRole {
    char name[17];
    char description[64];
    int32_t systemDefined;
    RbacClassEntry** classes; // ends with NULL; NULL: none
    int32_t classCount;
};

enum RbacSelection : int32_t { RBAC_BY_NAME = 0, RBAC_ALL_CLASSES = 1, RBAC_ALL_ROLES = 2 };

// An array from malloc, whose records go to drbac_free_role first. All roles includes those of the system.
[[nodiscard]] int drbac_role_get(const char* name, int selection, RbacRole** out, int* count);
void drbac_free_role(RbacRole*); // what it holds

// Each change has a check that comes before it. Those of a record may alter its name.
[[nodiscard]] int drbac_role_show_rules_check(const char* name);
[[nodiscard]] int drbac_role_add_rules_check(RbacRole*);
[[nodiscard]] int drbac_role_add(const RbacRole*, int);
[[nodiscard]] int drbac_role_change_rules_check(RbacRole*);
[[nodiscard]] int drbac_role_change(const RbacRole*); // an empty description and the classes that are not listed stay
[[nodiscard]] int drbac_role_delete_rules_check(const char* name);
[[nodiscard]] int drbac_role_delete(const char* name);
[[nodiscard]] int drbac_role_copy_rules_check(const char* name, const char* source);
[[nodiscard]] int drbac_role_copy(const char* name, const char* source);

[[nodiscard]] int drbac_compare_roles(const RbacRole*, const char* other); // 0: both have the same permissions

// ---- Classes

struct RbacCommand {
    char name[64];
    char option[64];
    int32_t permission; // that it needs
};

struct RbacClass {
    char name[64];
    RbacCommand** commands; // slots, of which any may be NULL
};
enum { RBAC_COMMAND_SLOTS = 2048, RBAC_MATCH_SLOTS = 64, RBAC_MOST_MATCHES = 256 };

// An array from malloc, whose records have RBAC_COMMAND_SLOTS and go to drbac_free_class first.
[[nodiscard]] int drbac_class_get(const char* name, int selection, RbacClass** out, int* count);
void drbac_free_class(RbacClass*); // what it holds
// The classes that hold a command, up to a NULL, each with RBAC_MATCH_SLOTS. Every piece comes from malloc.
[[nodiscard]] int drbac_class_get_cli_class(const char* command, RbacClass*** out);

[[nodiscard]] int verify_classnames(const char* name);
[[nodiscard]] int drbac_cli_rules_check(const char* command);
[[nodiscard]] int rbac_check_class(const RbacClass*); // 0: it may be shown
enum { RBAC_CONTEXT_SIZE = 20 };
[[nodiscard]] int get_context(const RbacCommand*, char text[RBAC_CONTEXT_SIZE]);

// ---- The permissions of all roles

enum { RBAC_OF_LIBRARY = 2 };
[[nodiscard]] int rbac_init(int caller);

struct RbacValue {
    char* className;
    char* roleName; // NULL in the list of classes
    int32_t permission;
};

// Arrays from malloc, which go to rbac_val_clean first.
[[nodiscard]] int rbac_class_retrieve(RbacValue** out, int* count);
[[nodiscard]] int rbac_perms_class_query(const char* className, RbacValue** out, int* count);
void rbac_val_clean(RbacValue*, int count);

} // extern "C"
