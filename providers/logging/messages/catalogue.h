// The platform's message catalogue, and the lists in the configuration that hold the changes to its messages and
// modules.
#pragma once

#include <mox/logging.h>

#include "providers/logging/log_administration.h"

namespace mox::logging {

// ---- The catalogue, once __log_init__ has opened it

inline constexpr char catalogueName[] = "VYX";

inline constexpr char notOpened[] = "Failed to initialize";
void requireCatalogue(const ObjectRequest&); // opens it, or refuses the request

std::optional<uint32_t> log_find_cat_msg_id(std::string_view name);
const RasMessage* definitionOf(uint32_t id); // NULL if it cannot be read

std::optional<uint32_t> get_user_conf_severity(std::string_view text); // RAS_NO_SEVERITY for "default"
const char* get_current_severity(uint32_t flags, uint32_t defaultSeverity);
const char* get_default_severity(uint32_t severity);

// The reason why a change was refused, or NULL if it was made.
using Refusal = const char*;
void reportRefusal(PropertySet&, Refusal);

Refusal log_set_user_conf_severity(const char* name, uint32_t severity);

// ---- The lists: ",A,B"

inline constexpr char disabledMessagesKey[] = "raslog.msg.filter"; // messages of enabled modules
inline constexpr char enabledMessagesKey[] = "raslog.msg.enable";  // messages of disabled modules
inline constexpr char syslogMessagesKey[] = "syslog.int.msg.enable";

enum class ListChange { Done, NoSuchEntry, Failed };

// These return nothing where the list cannot be read.
std::optional<std::vector<uint32_t>> disabledModules();
std::optional<bool> is_mod_enabled(uint32_t module);

ListChange rasadmin_update_config(std::string_view name, bool listed, const char* key);
ListChange rasadmin_update_mod_config(uint32_t module, bool enabled);
ListChange rasadmin_update_key(uint32_t module, const char* key); // removes the module's messages from a list

// Stores the severity that replaces a message's own, and sets it on the standby processor too. RAS_NO_SEVERITY removes
// the stored one.
ListChange rasadmin_update_user_severity(const std::string& name, uint32_t severity);

} // namespace mox::logging
