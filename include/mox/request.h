// Request documents, XML and JSON: hand one in, get the reply; or decode, run and encode by hand.
#pragma once

#include <mox/instance.h>
#include <mox/list.h>

#pragma GCC visibility push(default)
extern "C" {

// A set of objects: an operation's input, or one of its result sets.
struct MOX_ObjArray {
    ListNode links;
    MOX_InstanceList instances; // NULL-terminated, from malloc
    int32_t count;              // negative: the list ends with NULL
};

struct MOX_Operation {
    ListNode links;
    int32_t opcode;       // MOX_Opcode
    char opname[44];      // name of the Extrinsic method
    MOX_ObjArray objects; // input objects
    List results;         // MOX_ObjArray nodes; if there are any, the reply shows them instead of the objects
};

// Runs an Extrinsic method.
typedef MOX_Result MOX_ExtrinsicHandler(MOX_Session*, const uint8_t* targetWwn, MOX_Operation*);

// The rights of a request's sender.
struct MOX_AuthInfo {
    char* authType; // both texts are only set in records that were read from a document
    char* authId;
    int32_t userRole; // in the current fabric; or MOX_NO_ROLE
    int32_t chassisRole;
    int32_t mode; // 2: plain XML requests are checked even where the switch is set to let them pass
};

struct MOX_AuditData {
    char SwitchUser[64];
    char ClientIPAddress[64];
    char appName[64];
    char appUser[64];
    char appHost[64];
};

enum MOX_RestFormat : int32_t {
    MOX_PLAIN_XML = 0,
    MOX_REST_XML = 1,
    MOX_REST_JSON = 2,
};

// One decoded request. Clear it before decoding (MOX_Request request{}), free it with mox_FreeRequest.
struct MOX_Request {
    int32_t replyMarker;  // -1 no request, 0 request, 1 reply
    List operations;      // MOX_Operation nodes of a MultiCode request
    MOX_Operation op;     // the request's own operation
    MOX_AuthInfo* auth_p; // NULL: the request is not checked
    MOX_AuditData* audit;
    int32_t majorVersion;
    int32_t minorVersion;
    int32_t restFormat; // MOX_RestFormat
    char parentContainer[41];
    int32_t ownsAuth;       // auth_p was decoded from the document
    int32_t authIncomplete; // the document had an Authentication element that lacked an attribute
};

enum MOX_RequestType : int32_t {
    MOX_REQUEST_SYNC = 1,
    MOX_REQUEST_ASYNC = 2,
    MOX_REQUEST_TXN = 3,
};

// What a request document says about how to run it, read without decoding all of it. The texts come from malloc.
struct MOX_RequestAttributes {
    int32_t type; // MOX_RequestType; 0 for ordinary JSON requests and unknown types
    uint32_t txnId;
    char* responseUrl; // of JSON requests: the parent container's name
    int32_t opcode;
    uint32_t asyncId;
    int32_t asyncPartialResp;
    char* className;
    char* opname;
};

struct MOX_ResponseAttributes {
    int32_t hasError;
    int32_t opcode;
    int32_t ad;
    int32_t objectCount;
};

// Run a request document, and write the reply document.
//   session      from MOX_Initialize. Its flags are 0 for plain XML. For JSON and REST XML they hold MOX_SESSION_JSON,
//                or MOX_SESSION_REST if the front end checks the rights
//   document     ends with a NUL; its length is that of the text
//   reply        free it with free(). NULL when there is none. Of an empty list, get_file_response may have the objects
//   replyLength  counts the NUL
//   targetWwn    the switch that is asked. MOX_Initialize gives the WWN of this one
//   MOX_AuthInfo the sender's rights, unless the document names a user. NULL stands for an administrator, but async
//                requests need a record in sessions with flags
//   opcode       gets the MOX_Opcode of a request that runs at once; may be NULL
//   attributes   JSON: a zeroed record, with the type MOX_REQUEST_ASYNC for a request that the daemon runs. Free its
//                texts afterwards. To read a document's type, give mox_getRequestAttributes_js another record, and free
//                the texts of that, too. XML: NULL, or what mox_getRequestAttributes has read; its texts are freed
// The result is a failure when the request did not run. What was wrong with an object is in the reply; a REST request
// then also fails with the code of the first error. When there is no reply, the result's text is the error.
//
// The library checks the sender's right to every object of a document, but not in sessions with MOX_SESSION_REST. There
// it checks only async requests and the steps of transactions. For all others the front end has to check, before it
// hands them in, every member of "class" and not only the resource that the URI names.
//
// In a request for several fabrics (MOX_SESSION_ALL_FABRICS), the session's roleTable says the sender's role in the
// other fabrics. Commands that the library runs for the sender have the roles of this table, too.
//
// The reply to an async request comes at once and holds an id. A request of type "async" with this "asyncId" asks for
// its status or its result.
MOX_Result mox_xmlHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                          const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode, MOX_RequestAttributes*);
MOX_Result mox_jsonHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                           const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode, MOX_RequestAttributes*);
MOX_Result mox_syncHandler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                           const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode, MOX_RequestAttributes*);
// These run the document at once, even if it asks to be run later or belongs in the daemon.
MOX_Result xml_handler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                       const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode);
MOX_Result json_handler(MOX_Session*, const char* document, int32_t length, char** reply, int32_t* replyLength,
                        const uint8_t* targetWwn, MOX_AuthInfo*, int32_t* opcode, MOX_RequestAttributes*);
MOX_Result MOX_ProcessXMLRequestThruMoxd(MOX_Session*, int32_t logicalSwitch, const char* document, int32_t length,
                                         char** reply, int32_t* replyLength);
int32_t isMOXDContextRequired(const char* className);

MOX_Result MOX_DecodeXML(MOX_Session*, const char* document, int32_t length, const uint8_t* targetWwn, MOX_Request*);
// Writes a request if the replyMarker is 0, as after decoding. For a reply, set it to 1.
MOX_Result MOX_EncodeXML(MOX_Session*, char** text, int32_t* length, MOX_Request*);
MOX_Result MOX_DecodeJSON(MOX_Session*, const char* document, int32_t length, const uint8_t* targetWwn, MOX_Request*,
                          MOX_RequestAttributes*);
MOX_Result MOX_EncodeJSON(MOX_Session*, char** text, int32_t* length, MOX_Request*);
// Writes the object's REST key with its value, "port-index/5", cut to fit. Returns the length of the whole text. If
// there is no REST key, returns 0 and leaves the text unchanged.
int32_t MOX_GetRestKeyPropvalues(MOX_Session*, const MOX_Instance*, char text[256]);
MOX_Result mox_ExecuteOpCode(MOX_Session*, const uint8_t* targetWwn, MOX_Request*, MOX_Operation*);
void mox_FreeRequest(MOX_Session*, MOX_Request*);

MOX_Result mox_getRequestAttributes(MOX_Session*, const char* document, MOX_RequestAttributes*);
int32_t mox_getRequestAttributes_js(MOX_Session*, const char* document, MOX_RequestAttributes*);
MOX_Result mox_getResponseAttributes(MOX_Session*, const char* document, MOX_ResponseAttributes*);
MOX_Result MOX_ParseAuditFromReq(MOX_Session*, const char* document, int32_t length, const uint8_t* targetWwn,
                                 MOX_Request*);

// What a web front end can ask about a URI before it builds a document. A resource is a class, by its REST name.

// The leaf that a URI ends with, as "user-friendly-name" in fibrechannel/name/0%2f5/user-friendly-name.
struct MOX_RestLeafInfo {
    int32_t type; // mox_ptype; this and the next two are -1 when the resource has no such leaf
    int32_t isKey;
    int32_t access;       // MOX_Access
    int32_t keyTypes[10]; // the type of each leaf that the URI names: here of "name" and "user-friendly-name"
    int32_t nameCount;    // how many these are
};

struct MOX_RestQueryList {
    MOX_QueryParameter* items;
    int32_t count;
};

// Returns 0 if the resource serves a method, and -1 if not. An unknown resource gives 0, except for PUT.
//   method    0 GET, 1 PATCH, 2 POST, 3 DELETE, 5 HEAD, 16 PUT, which no resource serves
//   segments  the parts of the URI, decoded, with the resource's name at classIndex. NULL when nothing follows the name
//   leaf      points to a pointer to a record, which is filled when the resource serves the method.
//             NULL without segments
int32_t mox_validate_rest_method(MOX_Session*, const char* restName, char** segments, int32_t method,
                                 MOX_RestLeafInfo** leaf, int32_t classIndex, int32_t segmentCount);
// Writes the text of an Allow header, "GET, HEAD, PATCH": the methods that one of the resources serves. With the name
// of a leaf of the first resource (otherwise NULL), only those that suit its access. Returns 0, or -1 when the first
// resource or the leaf is unknown, or -2 when arrayLeaf is not 0 and the leaf is no list.
int32_t MOX_GetSupportedMethods(MOX_Session*, const char resources[][51], int32_t count, char* text, int32_t size,
                                const char* leaf, int32_t arrayLeaf);
// Returns 0 if the resource can be queried by all these parameters. Otherwise the first wrong one decides: -1 for a
// leaf that cannot be queried, -4 for an unknown one. Of a path, "leaf/more", the first part counts: -2 when it cannot
// be queried, -3 when it is unknown. The name in the list is cut behind that part. An unknown resource gives -1.
int32_t mox_rest_validate_queryparam(MOX_Session*, const char* restName, const void* unused, MOX_RestQueryList*);

// Streamed enumerations write their rows one by one to a file of the calling thread: /tmp/xmlresponse_<pthread_self()>,
// or /tmp/restresponse_<pthread_self()> when the session has flags.
MOX_Result MOX_AllocFileWriteInstance(MOX_Session*, const uint8_t* targetWwn, const MOX_ClassId*, MOX_Instance** row);
MOX_Result MOX_FreeFileWriteInstance(MOX_Session*, MOX_Instance* row);
uint32_t MOX_FileWriteInstance(MOX_Session*, MOX_Instance** row);
uint32_t MOX_FilePrint(MOX_Session*, MOX_Instance** row, int32_t phase);
// Reads such a file and removes it. An unread one stays, also during later requests. Free the text with free(); its
// length does not count the NUL. Returns NULL when there is no file, and with errno ENOMEM when there is no memory for
// the text; the file stays then.
char* get_file_response(const char* path, int32_t* length);

} // extern "C"
#pragma GCC visibility pop
