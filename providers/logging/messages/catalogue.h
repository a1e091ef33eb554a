// The platform's message catalogue, and the lists in the configuration that record what was changed about it.
#pragma once

#include <mox/logging.h>

#include "providers/logging/log_administration.h"

namespace mox::logging {

// ---- The catalogue, once __log_init__ has opened it

inline constexpr char catalogueName[] = "VYX";

// Opens the catalogue. NULL when its messages and their filters can be read, else why not.
const char* whyUnreadable();

std::optional<uint32_t> log_find_cat_msg_id(std::string_view name);
const RasMessage* definitionOf(uint32_t id); // NULL: unreadable

std::optional<uint32_t> get_user_conf_severity(std::string_view text); // RAS_NO_SEVERITY for "default"
const char* get_current_severity(uint32_t flags, uint32_t defaultSeverity);
const char* get_default_severity(uint32_t severity);

// Why a change was refused; NULL when it was made.
using Refusal = const char*;
void reportRefusal(PropertySet&, Refusal);

Refusal log_set_user_conf_severity(const char* name, uint32_t severity);

// ---- The lists: ",A,B"

inline constexpr char disabledMessagesKey[] = "raslog.msg.filter"; // of modules that are enabled
inline constexpr char enabledMessagesKey[] = "raslog.msg.enable";  // of modules that are disabled
inline constexpr char syslogMessagesKey[] = "syslog.int.msg.enable";

enum class ListChange { Done, NoSuchEntry, Failed };

bool is_mod_enabled(uint32_t module);
ListChange rasadmin_update_config(std::string_view name, bool listed, const char* key);
ListChange rasadmin_update_mod_config(uint32_t module, bool enabled);
ListChange rasadmin_update_key(uint32_t module, const char* key); // drops the module's messages

// Records an override, and repeats it on the standby processor; RAS_NO_SEVERITY takes it away.
ListChange rasadmin_update_user_severity(const std::string& name, uint32_t severity);

} // namespace mox::logging
