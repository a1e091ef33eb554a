// Results of calls, and the error records that an object carries.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// The outcome of a call. Code 0 is success. What the subcode means depends on the call: an errno, an opcode, the number
// of a field.
struct MOX_Result {
    int32_t code;
    int32_t subcode;
    char text[1024];
};
static_assert(sizeof(MOX_Result) == 1032);

enum MOX_ResultCode : int32_t {
    MOX_SUCCESS = 0,
    MOX_INVALID_OPCODE = 0x10000, // or an invalid object count
    MOX_VERSION_NOT_SUPPORTED = 0x20000,
    MOX_NO_RESPONSE_FILE = 0x30000,
    MOX_FAILED = 0x90000, // initialisation, async, transaction or internal failure
    MOX_NOT_SUPPORTED = 0xb0000,
    MOX_METHOD_NOT_SUPPORTED = 0xb0001,
    MOX_INVALID_CLASS = 0xff1001,
    MOX_INVALID_PARAMETER = 0xff1002,
    MOX_NOT_FOUND = 0xff1003,
    MOX_NOT_IN_SECURE_MODE = 0xff1004,
    MOX_STALE_TOKEN = 0xff1005,
    MOX_NOT_CHANGED = 0xff1006, // the setting or the entry stays as it is
    MOX_INVALID_PORT = 0xff1007,
    MOX_ROUTER_REFUSES = 0xff1008,   // the FC routing service refuses the arguments
    MOX_FEATURE_OFF = 0xff1009,      // virtual fabrics, or the mode of an Access Gateway or of FICON management
    MOX_STORAGE_UNUSABLE = 0xff100a, // a file or a USB device
    MOX_FILE_NOT_OPENED = 0xff100b,
    MOX_NO_RESOURCES = 0xff100c,
    MOX_ALREADY_EXISTS = 0xff100d,
    MOX_NOT_AUTHORIZED = 0xff100f,
    MOX_NOT_ON_PLATFORM = 0xff1010,   // what this model of switch cannot do
    MOX_MONITORING_FAILED = 0xff1011, // the text is that of the monitoring library
    MOX_WRONG_INTERFACE_TYPE = 0xff1013,
    MOX_MEDIA_NOT_SUPPORTED = 0xff1014,
    MOX_MISSING_KEY = 0xff1500,
    MOX_UNSUITABLE_VALUE = 0xff1502, // does not suit the mode, or the service has no form for it
    MOX_OBJECT_NOT_FOUND = 0xff1503,
    MOX_UNKNOWN_LEAF = 0xff1504,
    MOX_UNKNOWN_RESOURCE = 0xff1505,
    MOX_NO_REST_OBJECTS = 0xff1506,
    MOX_READ_ONLY_LEAF = 0xff1507,
    MOX_LEAF_OF_OTHER_PLATFORM = 0xff1508, // of the other Access Gateway mode
    MOX_NO_DATA = 0xff1509,                // there is none, or its service gives none
    MOX_PERMISSION_DENIED = 0xff150a,      // by the switch OS, because of the account's role
    MOX_QUERY_NOT_SUPPORTED = 0xff150b,    // the combination or the number of query parameters
    MOX_UNKNOWN_QUERY = 0xff150c,          // no query parameter of the class has this name
};

// How grave an error record is. Only MOX_ERROR makes an operation on an object count as failed.
enum MOX_Severity : int32_t {
    MOX_SEVERITY_UNKNOWN = 0,
    MOX_ERROR = 2,
    MOX_WARNING = 4,
    MOX_INFORMATIONAL = 8,
};

// Where an error comes from; the names of the areas appear in RESTCONF errors.
enum MOX_ErrorArea : int32_t {
    MOX_AREA_NONE = 0,
    MOX_AREA_MOX = 1,
    MOX_AREA_APPLICATION = 2,
    MOX_AREA_ENVIRONMENTAL_MONITOR = 3,
    MOX_AREA_CRESTMON = 4,
    MOX_AREA_PLATFORM_PORT = 5,
    MOX_AREA_FICON = 6,
    MOX_AREA_TIME_SERVER = 7,
    MOX_AREA_SECURITY = 8,
    MOX_AREA_TRACE = 9,
    MOX_AREA_FC_ROUTE = 10,
    MOX_AREA_IP_STORAGE = 11,
    MOX_AREA_ISCSI = 12,
    MOX_AREA_RBAC = 13,
    MOX_AREA_ADMIN_DOMAIN = 14,
    MOX_AREA_ACL = 15,
    MOX_AREA_IPC = 16,
    MOX_AREA_IP_ADMIN = 17,
    MOX_AREA_FCOE = 18,
    MOX_AREA_IP_INTERFACE = 19,
    MOX_AREA_VIRTUAL_FABRIC = 20,
    MOX_AREA_ACCESS_GATEWAY = 21,
    MOX_AREA_PERFORMANCE_SERVER = 22,
    MOX_AREA_FABRIC = 23,
    MOX_AREA_VIRTUALIZATION_SERVICE = 24,
    MOX_AREA_PELK = 25,
    MOX_AREA_TREVANE = 26,
    MOX_AREA_EXTENSION_SERVICE = 27,
    MOX_AREA_ZONE = 28,
    MOX_AREA_AUTH = 29,
    MOX_AREA_REST = 30,
    MOX_AREA_TELEMETRY = 31,
    MOX_AREA_FDMI = 32,
    MOX_AREA_TRUNK = 33,
    MOX_AREA_LLDP = 34,
    MOX_AREA_PORTCHANNEL = 35,
    MOX_AREA_PLATFORM_PORT_2 = 36,
    MOX_AREA_BUFFER = 38,
    MOX_AREA_COUNTERS = 39,
    MOX_AREA_LFM = 40,
    MOX_AREA_FCLAG = 41,
    MOX_AREA_LAGSTATS = 42,
};

// One half of an error record. It holds an error when rc is not 0.
struct MOX_ErrorHalf {
    int32_t index; // the number of what failed, such as a port; -1: none
    int32_t rc;
    char desc[1024];
    int32_t severity; // MOX_Severity
    int32_t area;     // MOX_ErrorArea
};

// An error of one object, of one operation on it, or of one of its properties.
struct mox_obj_err_t {
    MOX_ErrorHalf platform; // reported by a service of the switch OS
    MOX_ErrorHalf library;  // found by this library
};
static_assert(sizeof(mox_obj_err_t) == 2080);

} // extern "C"
#pragma GCC visibility pop
