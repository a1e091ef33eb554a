// Roles and their permissions. A permission applies to an RBAC class, a named group of commands.
#pragma once

#include <cstdint>

extern "C" {

enum RbacPermission : int32_t { RBAC_NONE = 0, RBAC_OBSERVE = 1, RBAC_MODIFY = 2, RBAC_OBSERVE_MODIFY = 3 };

// Unless stated otherwise, functions return 0 or one of these codes.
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
    char className[64]; // must be in lower case in calls
    int32_t permission;
};

struct RbacRole {
    char name[17];
    char description[64];
    uint8_t reserved81[7];
    int32_t systemDefined;
    RbacClassEntry** classes; // ends with NULL, and has RBAC_CLASS_SLOTS entries in calls; NULL: none
    int32_t classCount;
};
enum { RBAC_CLASS_SLOTS = 256 };

enum RbacSelection : int32_t { RBAC_BY_NAME = 0, RBAC_ALL_CLASSES = 1, RBAC_ALL_ROLES = 2 };

// Stores an array of roles. Call drbac_free_role for each record, then free the array. RBAC_ALL_ROLES includes the
// roles of the system.
[[nodiscard]] int drbac_role_get(const char* name, int selection, RbacRole** out, int* count);
void drbac_free_role(RbacRole*); // what it holds

// Call the check before each change. A check may correct the name in the record.
[[nodiscard]] int drbac_role_show_rules_check(const char* name);
[[nodiscard]] int drbac_role_add_rules_check(RbacRole*);
[[nodiscard]] int drbac_role_add(const RbacRole*, int);
[[nodiscard]] int drbac_role_change_rules_check(RbacRole*);

// Keeps the description when it is empty, and classes that are not listed.
[[nodiscard]] int drbac_role_change(const RbacRole*);

[[nodiscard]] int drbac_role_delete_rules_check(const char* name);
[[nodiscard]] int drbac_role_delete(const char* name);
[[nodiscard]] int drbac_role_copy_rules_check(const char* name, const char* source);
[[nodiscard]] int drbac_role_copy(const char* name, const char* source);

[[nodiscard]] int drbac_compare_roles(const RbacRole*, const char* other); // 0: both have the same permissions

// ---- Classes

struct RbacCommand {
    char name[64];
    char option[64];
    int32_t permission; // the permission needed to run it
};

struct RbacClass {
    char name[64];
    uint8_t reserved64[4];
    RbacCommand** commands; // an array in which any entry may be NULL
    uint8_t reserved72[4];
};
enum { RBAC_COMMAND_SLOTS = 2048, RBAC_MATCH_SLOTS = 64, RBAC_MOST_MATCHES = 256 };

// Stores an array of classes with RBAC_COMMAND_SLOTS commands each. Call drbac_free_class for each record, then free
// the array.
[[nodiscard]] int drbac_class_get(const char* name, int selection, RbacClass** out, int* count);
void drbac_free_class(RbacClass*); // what it holds
// Stores the classes that contain a command, with RBAC_MATCH_SLOTS commands each. The list ends with NULL. The caller
// frees the list, its records and their arrays.
[[nodiscard]] int drbac_class_get_cli_class(const char* command, RbacClass*** out);

[[nodiscard]] int verify_classnames(const char* name);
[[nodiscard]] int drbac_cli_rules_check(const char* command);
[[nodiscard]] int rbac_check_class(const RbacClass*); // 0: users may see the class
enum { RBAC_CONTEXT_SIZE = 20 };
[[nodiscard]] int get_context(const RbacCommand*, char text[RBAC_CONTEXT_SIZE]);

// ---- The permissions of all roles

enum { RBAC_OF_LIBRARY = 2 };
[[nodiscard]] int rbac_init(int caller);

struct RbacValue {
    char* className;
    uint8_t reserved4[4];
    char* roleName;
    int32_t permission;
};

// These store arrays: of classes, with only className, and of the permissions on a class, without it. Call
// rbac_val_clean, then free the array.
[[nodiscard]] int rbac_class_retrieve(RbacValue** out, int* count);
[[nodiscard]] int rbac_perms_class_query(const char* className, RbacValue** out, int* count);
void rbac_val_clean(RbacValue*, int count);

} // extern "C"
