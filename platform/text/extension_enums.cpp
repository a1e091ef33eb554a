#include "platform/text/extension_enums.h"

#include <span>

#include "platform/log.h"

namespace mox {

namespace {

// Texts by code; NULL where a code has none.
using Texts = std::span<const char* const>;

const char* textOf(Texts texts, uint32_t code, const char* fallback)
{
    return code < texts.size() && texts[code] ? texts[code] : fallback;
}

std::optional<int32_t> codeOf(Texts texts, std::string_view text)
{
    for (size_t code = 0; code < texts.size(); ++code)
        if (texts[code] && text == texts[code])
            return static_cast<int32_t>(code);
    return std::nullopt;
}

constexpr char invalid[] = "invalid";

constexpr const char* tcpModes[] = {"slow-start", "congestion-avoidance", "fast-retransmits", "fast-recovery"};
constexpr const char* haRoles[] = {"local-backup", "remote-backup", "main"};
constexpr const char* processorStates[] = {
    "uninitialized", "initializing",    "pre-connecting", "connecting", "established",  "ready",
    "offline",       "deferred-online", "online",         "closing",    "sync-failure", "syncing",
    "sync-complete", "disconnecting",   "discovery",      "reset",      "faulty",
};
constexpr const char* processorHaStates[] = {"uninitialized", "inactive", "active", "done", "faulty"};
constexpr const char* hclStages[] = {
    "idle", "initial",     "preparing",   "FC-failover", "IP-failover",    nullptr,    nullptr,       "reset",
    "wait", "FC-failback", "IP-failback", "DP-complete", "blade-complete", "complete", "VE-recovery", "simulator",
};
constexpr const char* connectionStates[] = {"unknown", "not-configured", "up", "down", "not-applicable"};
constexpr const char* priorities[] = {
    "priority-control", "FC-priority-high",   "FC-priority-medium", "FC-priority-low",
    "IP-priority-high", "IP-priority-medium", "IP-priority-low",
};
constexpr const char* arlAlgorithms[] = {"auto", "static-reset", "step-down", "timed-step-down"};
constexpr const char* operationalStates[] = {
    "null", "offline", "online", "online-warning", "disabled", // 0
    "degraded", "initializing", "delete-pending", "HA-online", "HA-offline", // 5
    "HA-ready", "empty", "in-progress", "misconfiguration", "failover", // 10
    "down-pending", "child-disabled", "internal-error", "IPSec-error", "network-error", // 15
    "authentication-error", "timeout", "TCP-timeout", "remote-close-timeout", "remote-close", // 20
    "rejected", "no-port", "no-route", "DP-offline", "HCL-in-progress", // 25
    "internal-error", "configuration-incomplete", "fenced", "child-delete-complete", "delete-failure", // 30
    "spillover", "running", "testing", "aborted", "passed", // 35
    "failed", // 40
};
constexpr const char* loadLevelling[] = {"failover", "spillover"};
constexpr const char* adminStates[] = {"disabled", "enabled", "config", "ha-disabled", "fenced", "test"};

constexpr int32_t firstCompressionMode = -1;
constexpr const char* compressionModes[] = {
    "default", "disabled", nullptr, nullptr, "deflate", "aggressive-deflate", "fast-deflate",
};

struct PeerBoard {
    uint32_t type;
    const char* name;
};
constexpr PeerBoard peerBoards[] = {{154, "Osprel"}, {186, "Caddow"}, {213, "Fennick"}, {228, "Lorvane"}};

} // namespace

const char* mox_esmtcp_operation_mode(uint32_t code)
{
    return textOf(tcpModes, code, invalid);
}

const char* mox_esm_hacfg_ntos(uint32_t code)
{
    return textOf(haRoles, code, invalid);
}

const char* mox_esm_dp_state_ntos(uint32_t code)
{
    return textOf(processorStates, code, invalid);
}

const char* mox_esm_dp_hastate_ntos(uint32_t code)
{
    return textOf(processorHaStates, code, invalid);
}

const char* mox_esm_hclstage_ntos(uint32_t code)
{
    return textOf(hclStages, code, invalid);
}

const char* mox_esm_dpcom_ntos(uint32_t code)
{
    return textOf(connectionStates, code, "not-applicable");
}

const char* mox_esm_qos_str(uint32_t code)
{
    return textOf(priorities, code, invalid);
}

const char* mox_esm_arl_type(uint32_t code)
{
    return textOf(arlAlgorithms, code, invalid);
}

const char* mox_esm_tnlcir_op_status(uint32_t code)
{
    return textOf(operationalStates, code, "unknown");
}

const char* mox_esm_llalg_ntos(uint32_t code)
{
    return textOf(loadLevelling, code, invalid);
}

const char* mox_esm_ntos_peerboardtype(uint32_t boardType)
{
    for (const auto& board : peerBoards)
        if (board.type == boardType)
            return board.name;
    return "unknown";
}

const char* mox_esm_cir_admin_status_ntos(uint32_t code)
{
    MOX_LOG(6, "mox_esm_cir_admin_status_ntos %d\n", code);
    return textOf(adminStates, code, nullptr);
}

const char* mox_esm_arl_algo_ntos(uint32_t code)
{
    return textOf(arlAlgorithms, code, nullptr);
}

const char* mox_esm_compression_ntos(int32_t code)
{
    return textOf(compressionModes, static_cast<uint32_t>(code) - firstCompressionMode, nullptr);
}

std::optional<int32_t> arlAlgorithm(std::string_view text)
{
    return codeOf(arlAlgorithms, text);
}

std::optional<int32_t> compressionMode(std::string_view text)
{
    const auto place = codeOf(compressionModes, text);
    return place ? std::optional(*place + firstCompressionMode) : std::nullopt;
}

int32_t mox_get_hacfg_val(std::string_view text)
{
    return codeOf(haRoles, text).value_or(-1);
}

int32_t mox_get_qos_val(std::string_view text)
{
    return codeOf(priorities, text).value_or(-1);
}

int32_t mox_esm_get_set_error(int32_t rc)
{
    constexpr int32_t alsoSuccess = 0x20;
    if (rc & ~alsoSuccess)
        return rc;
    MOX_LOG(6, "ESM RC Adjusted (%d->%d)\n", rc, 0);
    return 0;
}

} // namespace mox
