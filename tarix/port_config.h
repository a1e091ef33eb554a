// The configuration of the FC ports, by user port number. Changes are saved at once.
//
// Functions return 0, 1 when there was nothing to change, a negative code for a failure, or a higher positive code for
// a warning.
#pragma once

#include <bit>

#include "tarix/switch.h"

// A setting among the four words of fportGetCfgBm.
struct PortBits {
    int word;
    uint32_t mask;

    // The value of a field that holds a number.
    constexpr uint32_t numberIn(const uint32_t* words) const { return (words[word] & mask) >> std::countr_zero(mask); }
};

namespace PortConfig {
constexpr PortBits mirror{0, 0x2};
constexpr PortBits noStateChanges{0, 0x8}; // devices do not receive state-change notifications about the port
constexpr PortBits npivChosen{0, 0x10};    // 0: the default for the port's capabilities applies
constexpr PortBits npiv{0, 0x20};
constexpr PortBits loopModeHigh{0, 0x100}; // the mode of a port that is locked as an L-port
constexpr PortBits loopModeLow{0, 0x200};
constexpr PortBits distanceMode{0, 0x7800};
constexpr PortBits islReady{0, 0x10000};
constexpr PortBits delayedLogin{0, 0xe0000}; // any of them
constexpr PortBits loopOption{0, 0x200000};
constexpr PortBits loopLocked{0, 0x400000};
constexpr PortBits eportDisabled{0, 0x800000};
constexpr PortBits trunking{0, 0x10000000};
constexpr PortBits gportLocked{0, 0x20000000};
constexpr PortBits nport{0, 0x20800000};
constexpr PortBits faultDelay{1, 0x1};
constexpr PortBits rateLimitHigh{1, 0x2}; // bit 4 of its speed code
constexpr PortBits autoDisableEvents{1, 0xf8};
constexpr PortBits encryption{1, 0x100};
constexpr PortBits compression{1, 0x200};
constexpr PortBits sim{1, 0x400};
constexpr PortBits csctl{1, 0x2000};
constexpr PortBits eportLocked{1, 0x4000};
constexpr PortBits buffers{1, 0x20000};
constexpr PortBits autoDisable{1, 0x40000};
constexpr PortBits noCreditRecovery{1, 0x80000};
constexpr PortBits signalTimeoutFixed{1, 0x200000};
constexpr PortBits rateLimitLow{1, 0x3c000000};
constexpr PortBits congestionSignal{2, 0x2};
constexpr PortBits applicationHeader{2, 0x4};
constexpr PortBits cleanAddress{2, 0x8};
constexpr PortBits targetZoning{2, 0x4000};
constexpr PortBits signalTimeoutAll{2, 0x8000};
constexpr PortBits analytics{2, 0x10000};
constexpr PortBits trainingSignal{2, 0x20000}; // error correction is negotiated with it
constexpr PortBits fixedSpeed{2, 0x1f00000};   // any of them
constexpr PortBits baseLogout{2, 0x2000000};   // the first login can end without the others
constexpr PortBits eportCredits{2, 0x10000000};
constexpr PortBits dportDwdm{2, 0x20000000};
constexpr PortBits noErrorCorrection{2, 0x40000000};
constexpr PortBits dport{2, 0x80000000};
constexpr PortBits dwdmLossOfSync{3, 0x10};
} // namespace PortConfig

// Capabilities among the three words of fportGetCapBm.
namespace PortCapability {
constexpr PortBits bufferCredits{0, 0x4};
constexpr PortBits speed1{0, 0x8}; // Gbit/s
constexpr PortBits speed2{0, 0x10};
constexpr PortBits speed3{0, 0x20};
constexpr PortBits speed4{0, 0x40};
constexpr PortBits speed10{0, 0x80};
constexpr PortBits creditSharing{0, 0x100};
constexpr PortBits broadcastReset{0, 0x200};
constexpr PortBits speed8{0, 0x1000};
constexpr PortBits npiv{0, 0x4000};
constexpr PortBits npivOffAtFirst{0, 0x8000};
constexpr PortBits mirror{0, 0x200000};
constexpr PortBits qos{0, 0x1000000};
constexpr PortBits rateLimit{0, 0x2000000};
constexpr PortBits creditRecovery{0, 0x8000000};
constexpr PortBits csctl{0, 0x80000000};
constexpr PortBits noNpiv{1, 0x800};
constexpr PortBits noOctets = noNpiv;
constexpr PortBits speed16{1, 0x8000};
constexpr PortBits speed10InOctet{1, 0x80000};
constexpr PortBits applicationHeaderOld{1, 0x100000}; // ports with either report no highest speed
constexpr PortBits speed40{1, 0x1000000};
constexpr PortBits applicationHeader{1, 0x10000000};
constexpr PortBits speed64{1, 0x20000000};
constexpr PortBits speed50{1, 0x40000000};
constexpr PortBits congestionSignal{1, 0x80000000};
constexpr PortBits dport{2, 0x1};
constexpr PortBits errorCorrection{2, 0x4};
constexpr PortBits speed32{2, 0x400};
constexpr PortBits flexPort{2, 0x4000000};
} // namespace PortCapability

extern "C" {

// A message from one of these functions.
struct PortConfigText {
    int32_t code;
    char text[644];
};
static_assert(sizeof(PortConfigText) == 648);

void portCfgFailureMsg(int code, int port, char* text, int size);
void portCfgGetReturnStr(int port, int, int code, PortConfigText*, int withUsage);
[[nodiscard]] int convertCliErrToRestErr(int code); // the corresponding code whose text does not mention commands

// Calculates the buffers that a link needs. -2 stands for the current value of the port. 0 or more ok.
struct PortBufferNeeds {
    int32_t recommended;
    int32_t remaining; // on the chip
};
[[nodiscard]] int portCfgCalcBufferInfo(int port, int distance, int speed, int frameSize, PortBufferNeeds*, int);

[[nodiscard]] int portCfgPersistentEnableAudit(int port);
[[nodiscard]] int portCfgPersistentDisableAudit(int port, int, int);
[[nodiscard]] int portCfgReadDisableReason(int port, char text[256]); // the text that a user has given as the reason
[[nodiscard]] int portCfgWriteDisableReason(int port, const char* text);

[[nodiscard]] int portCfgMirrorPort(int port, int mirror, int analytics);
[[nodiscard]] int portCfgIsAnyPortAnalyticsPort(void);

// Types that a port may take.
[[nodiscard]] int portCfgSetEport(int port, int value, int); // 1 not an E-port, 2 only an E-port
[[nodiscard]] int portCfgLport(int port, int lock, int option, int mode);
[[nodiscard]] int portCfgGportAudit(int port, int lock);
[[nodiscard]] int portCfgDelayFlogi(int port, int value);

// Speed code 0 means negotiation. `level` limits the speeds that are negotiated.
[[nodiscard]] int portCfgSpeedAudit(int port, int speedCode, int level, PortConfigText*);
[[nodiscard]] int portCfgFillWord(int port, int fillWord, PortConfigText*, int);
// Mode 1 enables and mode 2 disables what the flags name.
enum ErrorCorrectionFlag : int32_t { ERROR_CORRECTION = 0x1, ERROR_CORRECTION_NEGOTIATION = 0x10 };
[[nodiscard]] int portCfgFwdErrCorrectionAudit(int port, int mode, int* out, int flags, int* negotiationOut, int);

// Sets the number of buffers of a port. -1 keeps the present number.
[[nodiscard]] int portCfgBuffersUpdate(int enable, int port, int buffers, PortConfigText*);
[[nodiscard]] int fportGetFportBuffers(SwitchHandle, int port, int* buffers);
[[nodiscard]] int portCfgCreditsUpdate(int enable, int port, int credits, PortConfigText*); // of an E-port
[[nodiscard]] int fportGetEportCredits(SwitchHandle, int port, int* credits);

// Whether the port lends its buffers to others.
[[nodiscard]] int portCfgCreditShare(int port, int enable, PortConfigText*);
[[nodiscard]] int fportCreditSharing(SwitchHandle, int port);

// Long distances. Modes 5 and 6 take a distance in km.
[[nodiscard]] int fportDistance(SwitchHandle, int port); // the mode; 0: none
[[nodiscard]] int fportVcxltLinit(SwitchHandle, int port);
[[nodiscard]] int fportGetDistance(SwitchHandle, int port, int* distance, int* frameSize);
[[nodiscard]] int portCfgIsLongDistanceAllowed(int port, PortConfigText*);
[[nodiscard]] int portCfgIsLongDistanceCapable(int port, int mode, PortConfigText*);
enum DistanceValue : int32_t { NO_DISTANCE_VALUE = 0, DISTANCE_KM = 1, DISTANCE_CREDITS = 2 };
[[nodiscard]] int portCfgLongDistanceAudit(int port, int mode, int vcLinkInit, PortConfigText*, int kind, int value,
                                           int frameSize);

// Diagnostic ports: the setting, and the service that runs their tests.
[[nodiscard]] int portCfgDport(int port, int enable, int dwdm, int);
struct DportRequest {
    int32_t enable;
    int32_t ports; // 1
    uint8_t reserved[22];
    uint8_t dwdm;
    int32_t port;
};
static_assert(sizeof(DportRequest) == 36);
struct DportReply {
    uint8_t reserved[16];
};
[[nodiscard]] int dport_enable_disable(const DportRequest*, DportReply*);

} // extern "C"
