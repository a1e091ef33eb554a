// Requests that outlive their caller: async requests and configuration transactions.
//
// The library saves the request's document, hands a record of it to the daemon moxd, and asks the
// daemon later what became of it. The daemon runs the document and replaces it by the reply.
#pragma once

#include <mox/request.h>

#pragma GCC visibility push(default)
extern "C" {

// What has become of a request.
enum MOX_AsyncState : int32_t {
    MOX_QUEUED = 1,
    MOX_IN_PROGRESS = 2,
    MOX_DONE = 3,
    MOX_DELIVERED = 4, // somebody has fetched the reply; the daemon forgets the request soon
    MOX_ASYNC_ERROR = 5,
    MOX_PURGED = 6,            // nobody fetched the reply in time
    MOX_APPLICATION_ERROR = 7, // there is no reply; the record's message says why
};

// What the daemon is asked to do with a record.
enum MOX_AsyncCommand : int32_t {
    MOX_GET_STATUS = 2,
    MOX_SCHEDULE_ASYNC = 4,
    MOX_SET_STATUS = 6,
    MOX_SCHEDULE_TXN = 7,
    MOX_GET_TXN_OF_PROCESS = 9,
    MOX_FINISH_AD_COMMIT = 10,
    MOX_ABORT_ASYNC = 11,
};

// The daemon's answer in a record; any other number but 0 is a failure too.
enum MOX_ReplyStatus : int32_t {
    MOX_ACCEPTED = 0,
    MOX_TOO_MANY_REQUESTS = -2,
    MOX_UNKNOWN_REQUEST = -4,
    MOX_ALREADY_RUNNING = -5,
    MOX_NOT_ABORTABLE = -6,
};

enum MOX_TxnType : int32_t {
    MOX_ZONE_TXN = 0,
    MOX_AD_TXN = 1,
    MOX_ISCSI_TXN = 2, // known by name, supported nowhere
    MOX_ACL_TXN = 3,
    MOX_FCOE_TXN = 4,
    MOX_IPF_TXN = 6,
};

enum MOX_TxnAction : int32_t {
    MOX_TXN_START = 1,
    MOX_TXN_STOP = 2,
    MOX_TXN_SAVE = 3,
    MOX_TXN_COMMIT = 4,
    MOX_TXN_STEP = 5, // runs a request document inside the transaction
};

enum MOX_TxnStatus : int32_t {
    MOX_TXN_OPEN = 1,
    MOX_TXN_CLOSED = 2,
};

// Who sent a request, as the switch OS knows the callers of its services.
struct MOX_Environment {
    char userName[41];
    char address[40];
    char role[20];
    int32_t adminDomain;
    int32_t interface;
};

// Which rights go with a request.
enum MOX_RightsKind : int32_t {
    MOX_NO_RIGHTS_GIVEN = 0,  // those of the document, or the default ones
    MOX_CALLERS_RIGHTS = 1,   // the roles of the context
    MOX_RIGHTS_BY_FABRIC = 2, // of a user who gave his credentials: in each fabric the role of the role table
};

// Where a saved request runs, and with whose rights.
struct MOX_RequestContext {
    int32_t logicalSwitch;
    uint8_t targetWwn[8]; // all zero: none was given
    int32_t hasRights;    // MOX_RightsKind
    int32_t userRole;
    int32_t chassisRole;
    int32_t mode;
    int32_t fabricIds[16]; // of the caller's session
};

// A request as the daemon keeps it. Between processes the record travels whole, in this layout, with
// its integers in network byte order.
struct MOX_AsyncRecord {
    uint8_t reserved0[8];
    int32_t id;          // of the async request or the transaction
    int32_t requestType; // MOX_RequestType
    int32_t sequence;    // of a transaction's newest step
    uint8_t reserved20[4];
    uint32_t changedAt; // seconds
    uint32_t startedAt;
    int32_t replyStatus; // MOX_ReplyStatus
    int32_t activeTxnId; // as the platform numbers the open transaction
    uint8_t reserved40[8];
    int32_t opcode;
    uint8_t reserved52[4];
    int32_t txnType;   // MOX_TxnType
    int32_t txnAction; // MOX_TxnAction
    int32_t txnStatus; // MOX_TxnStatus
    int32_t state;     // MOX_AsyncState
    int32_t command;   // MOX_AsyncCommand
    uint8_t reserved76[41];
    char appName[41];
    char appUser[41];
    char className[41];
    char message[1024]; // the daemon's, about the request
    MOX_RequestContext context;
    uint8_t reserved1356[956];
    int32_t format; // of the reply: 1 XML, 2 JSON
    char methodName[41];
    int32_t roleTable[256]; // of the caller's session
    int32_t pid;            // of a command that the request is running
    MOX_Environment environment;
    uint32_t sessionFlags;
    uint8_t reserved3504[4];
};
static_assert(sizeof(MOX_AsyncRecord) == 3508);

// A record to and from the bytes that travel. Bytes that are missing at the end count as zero.
void mox_writeAsyncRecord(const MOX_AsyncRecord*, char bytes[3508]);
void mox_readAsyncRecord(MOX_AsyncRecord*, const char* bytes, int32_t length);

// Set by the daemon in its own process, where the library calls it instead of sending a message.
// Takes a record as it travels; the reply comes from malloc. 0 when there is one.
typedef int32_t MOX_AsyncHook(const void* record, int32_t length, char** reply, int32_t* replyLength);
extern MOX_AsyncHook* local_moxdAsyncRequest;

// Exchanges with the daemon: 0 when a reply came. Each sets its own command in the record.
//
// A request or transaction belongs to its sender (user name and role) on his logical switch, and to the
// administrators of that switch. To anybody else the daemon answers MOX_UNKNOWN_REQUEST. Whoever asks for a status
// or an abort is the one whom the calling thread works for, whatever the record says.
int32_t mox_notifyAsyncHandler(MOX_Session*, const MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_scheduleAsyncRequest(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_scheduleTxnRequest(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_getAsyncStatus(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_setAsyncStatus(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_abortAsyncOperation(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_getTxnMaxSeqNum(MOX_Session*, MOX_AsyncRecord*, int32_t* sequence);
int32_t mox_FinishADTxnCommit(MOX_Session*, MOX_AsyncRecord*);
// The daemon's id of the transaction that the platform knows by the record's type and active id.
int32_t mox_getTxnIdFromPid(MOX_Session*, MOX_AsyncRecord*, int32_t* txnId);

// Ids are positive. Some methods have an id of their own, since they run once at a time.
uint32_t mox_getId(const char* methodName);
int32_t mox_get_static_asyncId(const char* methodName); // 0: none
int32_t is_mox_static_asyncId(int32_t id, char methodName[41]);
int32_t is_mox_file_async_response(const char* methodName);
// NULL for a number that is no state.
const char* mox_getReqState(int32_t state, uint32_t sessionFlags);

// Request documents with an async id or of type "async", of type "txn", and the async requests of
// the command-line interface, which hands over an object and gets the status object back.
MOX_Result mox_asyncHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                            const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode, MOX_RequestAttributes*,
                            int32_t format);
MOX_Result mox_txnHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                          MOX_RequestAttributes*);
MOX_Result mox_cliAsyncHandler(MOX_Session*, MOX_Instance* parameters, MOX_Instance** status, MOX_RequestAttributes*);
MOX_Result getAsyncId(MOX_Session*, const char* document, int32_t length, int32_t* id);
MOX_Result mox_getSequenceNum(MOX_Session*, const char* document, int32_t length, int32_t* sequence);

// Status objects of a record, and the replies that a transaction's steps have left.
MOX_Result mox_createAsyncResponseObject(MOX_Session*, const MOX_AsyncRecord*, MOX_Instance** out);
MOX_Result mox_createTxnResponseObject(MOX_Session*, const MOX_AsyncRecord*, MOX_Instance** out);
MOX_Result mox_getTxnResponse(MOX_Session*, const MOX_AsyncRecord*, char** text, int32_t* length);
MOX_Result mox_enumerateTxnResponseObject(MOX_Session*, MOX_AsyncRecord*, char** text);

// The platform's transactions, one open at a time of each type. Negative on failure.
struct MOX_ActiveTxn {
    int32_t id; // 0 or less: none is open
    int32_t abortable;
};
int32_t mox_startTxn(int32_t type, int32_t* id, char* errorText, int32_t length);
int32_t mox_stopTxn(int32_t type, int32_t* id, char* errorText, int32_t length);
int32_t mox_commitTxn(int32_t type, int32_t* id, char* errorText, int32_t length);
int32_t mox_saveTxn(int32_t type, int32_t* id, char* errorText, int32_t length);
int32_t mox_getActiveTxn(int32_t type, MOX_ActiveTxn*);
int32_t mox_commitCompleteTxn(int32_t value);
int32_t mox_getTxnType(const char* name);
int32_t mox_getTxnAction(const char* name);
int32_t mox_getTxnSource(const char* name);

// Saved documents: of a request by its id, of a transaction's step by id and sequence. 0, or -1 on
// failure; an empty file gives 0 and no text. Texts come from malloc.
int32_t mox_save(int32_t id, const char* data, int32_t length);
int32_t mox_retrieve(int32_t id, char** text, int32_t* length);
int32_t mox_remove(int32_t id);
int32_t mox_saveSequence(int32_t id, int32_t sequence, const char* data, int32_t length);
int32_t mox_retrieveSequence(int32_t id, int32_t sequence, char** text, int32_t* length);
int32_t mox_removeSequence(int32_t id, int32_t sequence);

// The same for any file of a folder, which saving creates.
int32_t mox_saveFileToDir(const char* folder, const char* name, const char* data, int32_t length);
int32_t mox_retrieveFileFromDir(const char* folder, const char* name, char** text, int32_t* length);
int32_t mox_removeFileFromDir(const char* folder, const char* name);

// Runs a command of the command-line interface with the caller's roles, its output going to a file.
// The status as waitpid gives it, or -1.
int32_t mox_system(MOX_Session*, const char* commandLine, const char* outputFile);

} // extern "C"
#pragma GCC visibility pop
