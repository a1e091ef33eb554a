// Async requests and configuration transactions, which the daemon moxd runs while their caller goes on.
//
// The library saves the request document and describes it to the daemon in a MOX_AsyncRecord. The daemon runs the
// document and puts the reply in its place. A later request asks for the state and fetches the reply.
#pragma once

#include <mox/request.h>

#pragma GCC visibility push(default)
extern "C" {

// The state of an async request.
enum MOX_AsyncState : int32_t {
    MOX_QUEUED = 1,
    MOX_IN_PROGRESS = 2,
    MOX_DONE = 3,
    MOX_DELIVERED = 4, // the reply has been fetched; the daemon soon deletes the request
    MOX_ASYNC_ERROR = 5,
    MOX_PURGED = 6,            // the reply was deleted, since nobody had fetched it in time
    MOX_APPLICATION_ERROR = 7, // the request failed without a reply; MOX_AsyncRecord::message says why
};

// The command that a record carries to the daemon.
enum MOX_AsyncCommand : int32_t {
    MOX_GET_STATUS = 2,
    MOX_SCHEDULE_ASYNC = 4,
    MOX_SET_STATUS = 6,
    MOX_SCHEDULE_TXN = 7,
    MOX_GET_TXN_OF_PROCESS = 9,
    MOX_FINISH_AD_COMMIT = 10,
    MOX_ABORT_ASYNC = 11,
};

// The daemon's answer to a command. Other numbers below 0 are failures without a name.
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
    MOX_ISCSI_TXN = 2, // a reserved number: no switch supports it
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

// The sender of a request, in the terms of the switch OS.
struct MOX_Environment {
    char userName[41];
    char address[40];
    char role[20];
    int32_t adminDomain;
    int32_t interface;
};

// Where the daemon finds the sender's roles.
enum MOX_RightsKind : int32_t {
    MOX_NO_RIGHTS_GIVEN = 0,  // in the document; without credentials there, the default roles apply
    MOX_CALLERS_RIGHTS = 1,   // in userRole and chassisRole of MOX_RequestContext
    MOX_RIGHTS_BY_FABRIC = 2, // in MOX_AsyncRecord::roleTable, a role for each fabric
};

// The logical switch in which a saved request runs, and the rights that it has there.
struct MOX_RequestContext {
    int32_t logicalSwitch;
    uint8_t targetWwn[8]; // all zero: none was given
    int32_t hasRights;    // MOX_RightsKind
    int32_t userRole;
    int32_t chassisRole;
    int32_t mode;
    int32_t fabricIds[16]; // of the caller's session
};

// A request as the daemon keeps it. The daemon and its clients exchange the record in this layout, with integers in
// network byte order (mox_writeAsyncRecord).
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
    char message[1024]; // from the daemon: why the request failed, or how far it is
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

// Convert a record to the exchanged bytes and back. A shorter input counts as if zeros followed.
void mox_writeAsyncRecord(const MOX_AsyncRecord*, char bytes[3508]);
void mox_readAsyncRecord(MOX_AsyncRecord*, const char* bytes, int32_t length);

// Inside the daemon the library calls this hook instead of sending a message. It takes the bytes of a record. When
// there is a reply, it returns 0 and stores it in a block that the caller frees.
typedef int32_t MOX_AsyncHook(const void* record, int32_t length, char** reply, int32_t* replyLength);
extern MOX_AsyncHook* local_moxdAsyncRequest;

// These functions set the command in the record, send it to the daemon and wait for the reply. 0 when there is one.
//
// The daemon answers MOX_UNKNOWN_REQUEST to a user who may not see the request or transaction. It belongs to its
// sender, that is a user name with a role in one logical switch, and to the administrators there. For a status or an
// abort, the user of the calling thread counts, not the one in the record. An abort also needs at least the sender's
// rights.
int32_t mox_notifyAsyncHandler(MOX_Session*, const MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_scheduleAsyncRequest(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_scheduleTxnRequest(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_getAsyncStatus(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_setAsyncStatus(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_abortAsyncOperation(MOX_Session*, MOX_AsyncRecord*, MOX_AsyncRecord* reply);
int32_t mox_getTxnMaxSeqNum(MOX_Session*, MOX_AsyncRecord*, int32_t* sequence);
int32_t mox_FinishADTxnCommit(MOX_Session*, MOX_AsyncRecord*);
// Finds the daemon's id of a transaction by the record's txnType and activeTxnId.
int32_t mox_getTxnIdFromPid(MOX_Session*, MOX_AsyncRecord*, int32_t* txnId);

// Ids of async requests are positive. A method that cannot run twice at a time has a fixed id.
uint32_t mox_getId(const char* methodName);
int32_t mox_get_static_asyncId(const char* methodName); // 0: none
int32_t is_mox_static_asyncId(int32_t id, char methodName[41]);
int32_t is_mox_file_async_response(const char* methodName);
// The name of a MOX_AsyncState, or NULL.
const char* mox_getReqState(int32_t state, uint32_t sessionFlags);

// mox_asyncHandler serves documents of type "async" and those with an async id; mox_txnHandler serves those of type
// "txn". mox_cliAsyncHandler does the same for the command-line interface, with objects in place of documents.
MOX_Result mox_asyncHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                            const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode, MOX_RequestAttributes*,
                            int32_t format);
MOX_Result mox_txnHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                          MOX_RequestAttributes*);
MOX_Result mox_cliAsyncHandler(MOX_Session*, MOX_Instance* parameters, MOX_Instance** status, MOX_RequestAttributes*);
MOX_Result getAsyncId(MOX_Session*, const char* document, int32_t length, int32_t* id);
MOX_Result mox_getSequenceNum(MOX_Session*, const char* document, int32_t length, int32_t* sequence);

// Build the status object of a record, or collect the replies of a transaction's steps.
MOX_Result mox_createAsyncResponseObject(MOX_Session*, const MOX_AsyncRecord*, MOX_Instance** out);
MOX_Result mox_createTxnResponseObject(MOX_Session*, const MOX_AsyncRecord*, MOX_Instance** out);
MOX_Result mox_getTxnResponse(MOX_Session*, const MOX_AsyncRecord*, char** text, int32_t* length);
MOX_Result mox_enumerateTxnResponseObject(MOX_Session*, MOX_AsyncRecord*, char** text);

// Transactions of the switch OS. At most one of each type is open. Negative results are failures.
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

// Save, read or delete the document of a request, or that of a transaction's step by its sequence number. 0, or -1 on
// failure. The caller frees the text; an empty file gives NULL.
int32_t mox_save(int32_t id, const char* data, int32_t length);
int32_t mox_retrieve(int32_t id, char** text, int32_t* length);
int32_t mox_remove(int32_t id);
int32_t mox_saveSequence(int32_t id, int32_t sequence, const char* data, int32_t length);
int32_t mox_retrieveSequence(int32_t id, int32_t sequence, char** text, int32_t* length);
int32_t mox_removeSequence(int32_t id, int32_t sequence);

// The same for a file of any folder. Saving creates the folder.
int32_t mox_saveFileToDir(const char* folder, const char* name, const char* data, int32_t length);
int32_t mox_retrieveFileFromDir(const char* folder, const char* name, char** text, int32_t* length);
int32_t mox_removeFileFromDir(const char* folder, const char* name);

// Runs a command line with the caller's roles and writes its output to a file. Returns the wait status, or -1.
int32_t mox_system(MOX_Session*, const char* commandLine, const char* outputFile);

} // extern "C"
#pragma GCC visibility pop
