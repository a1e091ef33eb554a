// The device management server (FDMI): what host bus adapters have registered of themselves and their ports.
//
// Its records are big-endian. An attribute is {uint16 type, uint16 length, value}; the length counts all three.
#pragma once

#include <cstdint>

extern "C" {

enum FdmiCode : int32_t {
    FDMI_FAILED = 1,
    FDMI_NO_MEMORY = 2,
    FDMI_NOT_REGISTERED = 3,
    FDMI_NO_ANSWER = 4, // see the result of the function
    FDMI_CANNOT_OPEN = 6,
    FDMI_TRUNCATED = 7,
    FDMI_BAD_DATA = 8,
    FDMI_BAD_WWN = 10,
};
const char* fdmi_printErrorDescription(int code);

// An HBA's block:  {HBA, domain, number of ports, their WWNs, number of attributes, attributes}.
// A port's block:  {HBA, domain, port WWN, number of attributes, attributes}.
// `length` is the size of the buffer on entry and that of the block on return. These return 0, or store an FdmiCode in
// `status`.
[[nodiscard]] int fdmix_getHbaAttributes(const uint8_t hba[8], int mode, void* block, int* length, int* status);
[[nodiscard]] int fdmix_getPortAttributes(const uint8_t portWwn[8], int mode, void* block, int* length, int* status);
[[nodiscard]] int ipc_max_msg_size(int); // no block is longer

// Writes all blocks of a kind to a file, for the caller to delete. It begins with {int32 count, int32 length of the
// file, 8 bytes of stamp}. Each entry is {uint16 FdmiEntryType, int16 size of the entry, block}.
enum FdmiKind : int32_t { FDMI_HBAS = 1, FDMI_PORTS = 2 };
enum FdmiEntryType : uint16_t { FDMI_HBA_ENTRY = 0xafff, FDMI_PORT_ENTRY = 0xbfff };
[[nodiscard]] int fdmix_getBulkFdmiInfo(char* path, int* length, int tag, int kind, int mode, int* status);
[[nodiscard]] int fdmix_validateCache(const uint8_t stamp[8]); // 0: a dump with that stamp is still current

// Records of the older interface. `size` is the size of the buffer on entry and that of the record on return.
enum FdmiAnswer : int32_t { FDMI_NONE = -1, FDMI_MORE_ROOM = -2 };
[[nodiscard]] int fdmix_getOneHba(const uint8_t hba[8], void* record, int* size); // {HBA, number of ports, their WWNs}

// {HBA, port WWN, number, attributes}.
[[nodiscard]] int fdmix_getOnePort(const uint8_t portWwn[8], void* record, int* size);

struct FdmiHbaList {
    int32_t count;
    uint8_t hba[8];
};

// Finds the HBA after another one, or for NULL the first. FDMI_NONE after the last.
[[nodiscard]] int fdmix_getNextNHba(const uint8_t previous[8], int count, FdmiHbaList*);

// Sends bytes to a device that has registered for end-to-end management. `responseLength` is the size of the buffer on
// entry and that of the response on return. Returns 0, or a failure with an FdmiDelivery as its status.
enum FdmiDelivery : int32_t {
    FDMI_DELIVERY_FAILED = 1,
    FDMI_DEVICE_UNKNOWN = 2,
    FDMI_DEVICE_NOT_MANAGED = 3,
    FDMI_DEVICE_MISMATCH = 4,
    FDMI_DEVICE_SIZE_ERROR = 9,
};
[[nodiscard]] int fdmix_sendExternalCmd(uint32_t portId, const uint8_t portWwn[8], const void* request, int length,
                                        int* status, void* response, int* responseLength);

// Convert values to texts, which stay valid until the thread's next such call.
const char* fdmi_Fc4TypeToStr(const uint8_t types[32], int);
const char* fdmi_PortSpeedToStr(uint32_t speeds, int);
const char* fdmi_PortSpeedIndexToProtocolString(int bit, int);
const char* fdmi_PorttypeToStr(uint32_t portType, int);
const char* fdmi_CosToStr(uint32_t classes, int);
const char* fdmi_FSCAttrToStr(uint32_t value, int attribute, int);

} // extern "C"
