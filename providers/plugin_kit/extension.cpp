#include <mox/plugin_kit/extension.h>

#include <optional>
#include <span>

#include "core/objects/instance.h"
#include "platform/log.h"
#include "platform/ports/gige_ports.h"
#include "platform/switch/switch_records.h"
#include "providers/plugin_kit/results.h"
#include "tarix/port.h"

using namespace mox;

namespace {

// Texts indexed by code; NULL where a code has no text.
using Texts = std::span<const char* const>;

const char* textOf(Texts texts, uint32_t code, const char* fallback)
{
    return code < texts.size() && texts[code] ? texts[code] : fallback;
}

std::optional<int32_t> codeOf(Texts texts, const char* text)
{
    for (size_t code = 0; text && code < texts.size(); ++code)
        if (texts[code] && strcmp(text, texts[code]) == 0)
            return static_cast<int32_t>(code);
    return std::nullopt;
}

// Converts a code to its text, or a text to its code, for a table that begins at firstCode.
const char* convert(Texts texts, int32_t firstCode, int32_t code, const char* text, int32_t* out)
{
    if (code != MOX_CODE_OF_TEXT)
        return textOf(texts, static_cast<uint32_t>(code) - firstCode, nullptr);
    const auto place = codeOf(texts, text);
    if (!place || !out)
        return nullptr;
    *out = *place + firstCode;
    return text;
}

void addKey(MOX_Session* session, MOX_Instance& instance, const char* name, int32_t value)
{
    const MOX_PropertyDesc descriptor{.type = mox_ptype_uint16, .name = name, .isKey = 1};
    MOX_Property key{&descriptor};
    key.value.uint16 = static_cast<uint16_t>(value);
    check(MOX_AddProperty(session, &instance, &key));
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
// The number after each line is the code of its first text.
// clang-format off
constexpr const char* operationalStates[] = {
    "null", "offline", "online", "online-warning", "disabled",                                         // 0
    "degraded", "initializing", "delete-pending", "HA-online", "HA-offline",                           // 5
    "HA-ready", "empty", "in-progress", "misconfiguration", "failover",                                // 10
    "down-pending", "child-disabled", "internal-error", "IPSec-error", "network-error",                // 15
    "authentication-error", "timeout", "TCP-timeout", "remote-close-timeout", "remote-close",          // 20
    "rejected", "no-port", "no-route", "DP-offline", "HCL-in-progress",                                // 25
    "internal-error", "configuration-incomplete", "fenced", "child-delete-complete", "delete-failure", // 30
    "spillover", "running", "testing", "aborted", "passed",                                            // 35
    "failed",                                                                                          // 40
};
// clang-format on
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

MOX_Result for_each_GigE_port(MOX_GigePortVisitor* visitor, int32_t* visited, void* context)
{
    int32_t visits = 0;
    const MOX_Result result = guarded([&] {
        if (visitor) {
            for (const GigePort& port : gigePorts()) {
                check(visitor(port.index, port.slot, port.port, context));
                ++visits;
            }
        }
        return success();
    });
    if (visited)
        *visited = visits;
    return result;
}

int32_t getNextGigePort(int32_t previous)
{
    const auto* current = switchRecord();
    const auto* members = portMap();
    const int32_t limit = current && members ? std::min(current->gePorts, gePortLimit) : 0;
    for (int32_t port = std::clamp(previous, -1, gePortLimit) + 1; port < limit; ++port) {
        uint32_t capabilities[geCapabilityWords]{};
        if (members->ge[port] & PortMap::MEMBER && fportGetGeCapBm(switchHandle(), port, capabilities) >= 0 &&
            capabilities[0] & GE_EXTENSION)
            return port;
    }
    return -1;
}

MOX_Result createFCIPPortStatsObjectKeys(MOX_Session* session, const uint8_t targetWwn[8], MOX_Instance** out,
                                         int32_t slot, int32_t port, int32_t index)
{
    return guarded([&] {
        const auto* statistics = MOX_getClassByName("ZORVANT_FCIPStats");
        if (!statistics)
            return failure(MOX_INVALID_PARAMETER, "Cannot find class");
        if (!out)
            return failure(MOX_INVALID_PARAMETER, "input pararmeters are NULL");
        auto created = newInstance(session, targetWwn, *statistics->classId);
        check(created.result);
        addKey(session, *created.instance, "Slot", slot);
        addKey(session, *created.instance, "GigEPort", port);
        addKey(session, *created.instance, "Index", index);
        *out = created.instance.release();
        return success();
    });
}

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
    MOX_LOG(Trace, "mox_esm_cir_admin_status_ntos %d", code);
    return textOf(adminStates, code, nullptr);
}

const char* mox_esm_arl_algo_ntos(int32_t code, const char* text, int32_t* out)
{
    return convert(arlAlgorithms, 0, code, text, out);
}

const char* mox_esm_compression_ntos(int32_t code, const char* text, int32_t* out)
{
    return convert(compressionModes, firstCompressionMode, code, text, out);
}

int32_t mox_get_hacfg_val(const char* text)
{
    return codeOf(haRoles, text).value_or(-1);
}

int32_t mox_get_qos_val(const char* text)
{
    return codeOf(priorities, text).value_or(-1);
}
