// The configuration of telemetry: profiles stream a feature's metrics through a schema server and a stream server.
// Each entry belongs to an application, and is in use when it has a name.
#pragma once

#include "tarix/telemetry.h"

extern "C" {

// Result codes. tel_err2str explains them.
enum TelemetryCode : int32_t {
    TEL_OK = 0,
    TEL_BAD_LIST = 1,
    TEL_EXISTS = 2,
    TEL_NOT_FOUND = 3,
    TEL_TABLE_FULL = 4,
    TEL_SERVER_IN_USE = 5,
    TEL_NO_SUCH_SERVER = 6,
    TEL_BAD_INPUT = 7,
    TEL_ADDRESS_TOO_LONG = 8,
    TEL_BAD_SERVER_NAME = 9,
    TEL_BAD_FEATURE = 10,
    TEL_BAD_PROFILE_NAME = 11,
    TEL_BAD_INTERVAL = 12,
    TEL_PROFILE_INCOMPLETE = 13,
    TEL_NOTHING_TO_DO = 26,
    TEL_BAD_APPLICATION = 35,
    TEL_STATE_WITH_CHANGE = 37,
    TEL_CREATED_ENABLED = 38,
};

// An operation is the constant of a table plus a TelemetryAction, or TEL_ENABLE_PROFILE or TEL_DISABLE_PROFILE.
enum TelemetryAction : uint32_t { TEL_CREATE = 0, TEL_DELETE = 1, TEL_CHANGE = 2 };
constexpr uint32_t TEL_SCHEMA_SERVERS = 1;
constexpr uint32_t TEL_STREAM_SERVERS = 5;
constexpr uint32_t TEL_PROFILES = 9;
constexpr uint32_t TEL_ENABLE_PROFILE = 13;
constexpr uint32_t TEL_DISABLE_PROFILE = 14;

struct TelemetrySchemaEntry {
    char name[51];
    char address[101]; // a URL
    char application[33];
};

struct TelemetryStreamEntry {
    enum State : uint32_t { INIT, CONNECTING, CONNECTED, CONNECTION_ERROR, DISCONNECTED };
    enum Protocol : uint8_t { PLAINTEXT = 0, SSL = 3 };

    char name[51];
    char address[101]; // "host:port"
    uint32_t state;
    uint32_t status;
    uint8_t protocol;
    uint8_t reserved161[3];
    char application[33];
};

struct TelemetryProfileEntry {
    enum State : uint32_t { INIT, ENABLING, ENABLED, DISABLING, DISABLED, FAILED };
    static constexpr int32_t NO_INTERVAL = -1;

    char name[51];
    char schemaServer[51]; // in a change, an empty text keeps the present server
    char streamServer[51];
    int32_t interval;
    char feature[51];
    uint32_t configuredState;
    uint32_t state; // in a request to enable or disable: the new state
    uint32_t status;
    char application[33];
};

// In a request, set the entries, their count and the operation. Everything else is 0.
struct TelemetryConfigRecord {
    TelemetrySchemaEntry schemaServers[5];
    TelemetryStreamEntry streamServers[5];
    TelemetryProfileEntry profiles[20];
    uint8_t reserved7128[40284];
    uint32_t schemaServerCount;
    uint32_t streamServerCount;
    uint32_t profileCount;
    uint32_t operation;
};

[[nodiscard]] int getTelemetryConfig(TelemetryConfigRecord*);       // 0 ok
[[nodiscard]] int setTelemetryConfig(const TelemetryConfigRecord*); // a TelemetryCode

} // extern "C"
