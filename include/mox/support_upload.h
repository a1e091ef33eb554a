// The settings of the support upload, which sends support data to a server from time to time, and functions that find
// out why it fails. For the web front end and command-line tools.
#pragma once

#include <stddef.h>
#include <stdint.h>

#pragma GCC visibility push(default)
extern "C" {

// ---- Settings

// Clear the record before use. The functions below take a mask of VQField bits: the fields to read or write.
struct VQConfig {
    int32_t state;        // 1: enabled
    uint32_t ownedFields; // VQField bits of what a user has set; a profile does not change these
    int32_t period;       // days
    int32_t startTime;    // hour
    int32_t port;
    int32_t collectionHour;
    int32_t collectionMinute;
    char server[100];
    char user[65];
    char password[32];
    char startDate[20];    // "06/01/2019", or a weekday such as "Mon"
    uint64_t features;     // those that are enabled; 0: all
    uint64_t userFeatures; // those that the user has switched off
    int32_t endTimePeriod;
    int32_t retryTime;
    int32_t proxyPort;
    int32_t proxyProtocol; // see vq_get_protocolname
    char proxyServer[100];
    char proxyUser[65];
    char proxyPassword[32];
    char groupTag[65];
    int32_t proxyUnchecked; // not 0: proxyServer is stored without a check, even when empty
};
static_assert(sizeof(VQConfig) == 552 && offsetof(VQConfig, features) == 248);

enum VQField : uint32_t {
    VQ_STATE = 0x1,
    VQ_PERIOD = 0x2,
    VQ_START_TIME = 0x4,
    VQ_PORT = 0x8,
    VQ_SERVER = 0x10,
    VQ_USER = 0x20, // either of VQ_USER and VQ_PASSWORD stands for both
    VQ_PASSWORD = 0x40,
    VQ_START_DATE = 0x80,
    VQ_OWNED_FIELDS = 0x100,
    VQ_PROXY_PORT = 0x200,
    VQ_PROXY_SERVER = 0x400,
    VQ_PROXY_PROTOCOL = 0x800,
    VQ_FEATURES = 0x1000,
    VQ_RETRY_TIME = 0x2000,
    VQ_END_TIME_PERIOD = 0x4000,
    VQ_PROXY_USER = 0x8000,
    VQ_PROXY_PASSWORD = 0x10000,
    VQ_USER_FEATURES = 0x20000,
    VQ_GROUP_TAG = 0x40000,
    VQ_COLLECTION_TIME = 0x80000,
    VQ_ALL_FIELDS = 0xffffff,
};

// These use the settings of logical switch 0. Negative results are failures. A write ends at the first field that
// fails, and commits when none does.
int32_t getVQConfigBM(VQConfig*, uint32_t fields); // 0: all
int32_t getVQConfig(VQConfig*);
int32_t setVQConfig(const VQConfig*, uint32_t fields);
int32_t set_defaultVQConfig(void);
int32_t vqConfigDefault(void); // set_defaultVQConfig, with a notice to the front end and an event

// Single fields, of the current logical switch. Numbers that cannot be read are 0.
int32_t getVQState(void);
int32_t getVQPeriod(void);
int32_t getVQStartTime(void);
int32_t getVQPort(void);
int32_t getVQCfgSourceBM(void);
int32_t getVQProxyPort(void);
int32_t getVQProxyProtocol(void);
int32_t getVQRetrytime(void);
int32_t getVQEndtimeperiod(void);
uint64_t getVQFeature(void);
uint64_t getVQUserFeature(void);

// Negative on failure.
int32_t getVQServer(char server[100]);
int32_t getVQProxyServer(char server[100]);
int32_t getVQStartDate(char date[20]);
int32_t getVQGrouptag(char tag[65]);
int32_t getVQCollectionStartTime(VQConfig*);
int32_t getVQUserPass(char user[65], char password[32]); // -2 not Base64, -3 no user, -4 no password
int32_t getVQProxyUserPass(char user[65], char password[32]);
int32_t getVQUserConfig(char encoded[100]);

// These write without a commit. A server that is not a valid host name or address is silently left out.
int32_t setVQState(int32_t);
int32_t setVQPeriod(int32_t);
int32_t setVQStartTime(int32_t);
int32_t setVQPort(int32_t);
int32_t setVQCfgSourceBM(uint32_t);
int32_t setVQProxyPort(int32_t);
int32_t setVQProxyProtocol(int32_t);
int32_t setVQRetrytime(int32_t);
int32_t setVQEndtimeperiod(int32_t);
int32_t setVQFeature(uint64_t);
int32_t setVQUserFeature(uint64_t);
int32_t setVQServer(const char*);
int32_t setVQProxyServer(const char*, int32_t unchecked);
int32_t setVQStartDate(const char*);
int32_t setVQGrouptag(const char*);
int32_t setVQCollectionStartTime(const VQConfig*);
int32_t setVQUserPass(const char* user, const char* password);
int32_t setVQProxyUserPass(const char* user, const char* password);

// Some configuration keys are copies of others. These bring the copies up to date.
int32_t initVQUserName(void);
int32_t initVQProxyProtocolName(void);
int32_t vq_init_config_keys(void);

int32_t vq_get_platform_default_state(void);
int32_t vq_is_platform_supported(void);

// ---- Checks. Functions with "is" in their name return 1 or 0, those with "check" 0 or -1.

enum VQInputClass : int32_t { VQ_WORD = 0, VQ_NUMBER = 1, VQ_HOST_NAME = 2, VQ_USER_NAME = 3, VQ_LABEL = 4 };
int32_t vq_check_input_string(const char* text, int32_t inputClass);
int32_t vq_is_valid_host(const char*);
int32_t vq_is_weekday(const char*);
int32_t vq_is_valid_date(const char*);
int32_t vq_is_valid_cstime(const char*, int32_t hoursBeyond23);
int32_t vq_check_date_params(VQConfig*, uint32_t fields); // a weekday needs a period of 7; corrects its case
const char* vq_get_next_weekday(const char*);
const char* vq_get_protocolname(int32_t index);       // NULL for an unknown index
int32_t vq_is_valid_proxy_protocol(const char* name); // its index; 0 for "none" and unknown names

// ---- Features, and the front end that runs the uploads

struct VqMetaMapEntry {
    char description[1064];
    uint64_t bits; // big-endian; 0 ends the map
};

enum { VQ_REMOVE_FEATURE = 101 }; // the action that removes a feature; any other adds it
int32_t isVQfeatureDisabled(uint64_t bits);
int32_t vq_is_valid_feature(uint64_t bits, uint64_t* bitmap, int32_t action, int32_t entries); // 1: changed
int32_t vq_cfg_notify_tesl(uint32_t changedFields);
int32_t vq_get_meta_map(void* map, int32_t size);

// ---- Diagnosis of a server that cannot be reached. Prints its steps and the result on standard output.

struct VqDiagRequest {
    int32_t handlerRuns; // 0: the upload service is started first

    // The rest is the telemetry configuration. Only the telemetry mode uses it.
    char reserved0[51];
    char schemaUrl[101];
    char reserved152[827];
    char streamAddress[101]; // host:port
    char reserved1080[12];
    char streamCertificate[256];
    char reserved1348[46064];
    int32_t passes;
    char reserved47416[12];
};
static_assert(sizeof(VqDiagRequest) == 4 + 47428 && offsetof(VqDiagRequest, passes) == 4 + 47412);

// Mode 0 examines the support upload, any other mode telemetry. Returns 0 when all is well, a code from 11 to 25 for
// what was found, or -1 for an unusable request.
int32_t troubleshootVQ(int32_t mode, const VqDiagRequest*);
int32_t mox_vq_troubleshoot(int32_t mode, const VqDiagRequest*);

// ---- Upload of diagnosis data to a host of the user's choice

struct VqUploadRequest {
    char host[128];
    char user[128];
    char password[128];
    char directory[1024];
    char protocol[12];
    int32_t port;
};
static_assert(sizeof(VqUploadRequest) == 1424);

// Return 0, or an error code with its text in the message.
int32_t vqUploadDiag(const VqUploadRequest*, char message[512]);
int32_t vq_upload_diagnosis(const VqUploadRequest*, char message[512]); // does not validate the request
int32_t vq_validate_upload_params(const VqUploadRequest*);
char* vq_err2str(int32_t code, char message[512]);
int32_t vq_validate_dns(const char*);

// Stores the inventory archive in Base64 and returns 0, or stores a message and returns -1. The caller frees the text.
int32_t vq_encodeInventory(char** text);

} // extern "C"
#pragma GCC visibility pop
