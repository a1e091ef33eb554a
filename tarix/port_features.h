// Features of the FC ports that are switched one by one. The codes are those of port_config.h.
#pragma once

#include "tarix/port_config.h"

extern "C" {

[[nodiscard]] int portcfg_commit(void); // 0 ok

// Restores the factory settings of the port.
[[nodiscard]] int portCfgDefault(int port, PortConfigText*, int isGePort, int, int, int = 0);

enum PortAuditEntry : int32_t { PORT_AUDIT_NPIV = 28 };
void port_audit_log(int entry, int port);

// Links between switches.
[[nodiscard]] int portCfgEportAudit(int port, int disable, int);
[[nodiscard]] int portCfgIslInteropAudit(int port, int enable);
[[nodiscard]] int portCfgTrunkPortAudit(int port, int enable, PortConfigText*);
[[nodiscard]] int portCfgCreditRecoveryPort(int port, int disable);
[[nodiscard]] int fportCreditRecovery(SwitchHandle, int port); // not 0: both ends use it

// Several logins through one port.
[[nodiscard]] int portCfgSetNPIVPort(int port, int enable, int);
[[nodiscard]] int portCfgSetNpivLimit(int port, int logins, PortConfigText*);
[[nodiscard]] int fportGetNpivLimit(SwitchHandle, int port);

// Priorities and rates of traffic. Only RATE_LIMIT_ON uses the speed code.
enum QosAction : int32_t { QOS_DEFAULT, QOS_OFF, QOS_ON, RATE_LIMIT_ON, RATE_LIMIT_OFF, CSCTL_ON, CSCTL_OFF };
[[nodiscard]] int portCfgQosPortAudit(int port, int action, int speedCode);
[[nodiscard]] int portQos_state(int port); // not 0: on

// A port that disables itself at certain events.
enum AutoDisableAction : int32_t { AUTO_DISABLE_ON = 1, AUTO_DISABLE_OFF = 2, AUTO_DISABLE_EVENTS = 7 };
[[nodiscard]] int portCfgAutoDisable(int port, int action, int events, int* isOn, int* eventsOut);

// The reason why a port is disabled. The port record has a code; this code means that a user has given the reason as a
// text.
constexpr uint32_t DISABLED_BY_USERS_WORDS = 228;
constexpr int disableReasonLength = 16;
[[nodiscard]] int fportGetDisableReasonStr(SwitchHandle, int port, char text[256]); // "None" without a reason
void portGetDisableReasonUsrStr(int port, char* text, int length);                  // `length` does not count the NUL
[[nodiscard]] int portSetDisableReason(int port, const char* text);
[[nodiscard]] int fportCfgPersistent(SwitchHandle, int port, int disable);
[[nodiscard]] int fportCfgDoPersistentDisableReasonSet(SwitchHandle, int port, int reason);

// Moves the traffic to other links, then disables the port. 0 ok.
[[nodiscard]] int portDecommissionRequest(int port, int, int);
void printPortDecommissionErrorStr(int code, char* text, int size);

// Eight ports share the speeds that they can have: combination 0, 1 (with 10 Gbit/s) or 2.
constexpr int portsOfOctet = 8;
[[nodiscard]] int portCfgGetOctetSpeedCombo(int port, int);
[[nodiscard]] int portCfgOctetSpeedCombo(int port, int combination, PortConfigText*, int);

// -1: the port belongs to no octet.
[[nodiscard]] int fportGetQPorts(SwitchHandle, int port, int ports[portsOfOctet], int* count);

// Encryption and compression on the link.
struct EncCompStatus {
    int32_t encryptionConfigured;
    int32_t encryptionActive;
    int32_t compressionConfigured;
    int32_t compressionActive;
    int32_t speedCode; // -1: none
};
[[nodiscard]] int fportEncCompStatus(SwitchHandle, int port, EncCompStatus*);
[[nodiscard]] int portCfgValidateEncrSupport(int enable);
[[nodiscard]] int portCfgValidateEncryptPort(int port, int enable);
[[nodiscard]] int portCfgEncryptPort(int port, int enable);
[[nodiscard]] int portCfgValidateCompressPort(int port, int enable);
[[nodiscard]] int portCfgCompressPort(int port, int enable);

// Informs flow monitoring about encrypted or compressed frames.
[[nodiscard]] int tqRfmEcbManageFltrs(int, int, int port, int enable);

// Settings of the signal. SIGNAL_READ stores 1 for on and 0 for off.
enum SignalMode : int32_t { SIGNAL_ENABLE = 1, SIGNAL_DISABLE = 2, SIGNAL_READ = 3 };
[[nodiscard]] int portCfgFwdErrCorrection(int port, int mode, int* correction, int, int* negotiation, int);
[[nodiscard]] int fportFECState(SwitchHandle, int port);    // 1: errors are being corrected
[[nodiscard]] int fportGetFecState(SwitchHandle, int port); // the same
[[nodiscard]] int portCfgNonDfe(int port, int mode, int* out);
[[nodiscard]] int portCfgNonDfeAudit(int port, int mode, int* out);
struct FillWordSetting {
    uint8_t reserved0[32];
    int32_t fillWord;
    uint8_t reserved36[28];
};
[[nodiscard]] int portCfgGetFillword(int port, FillWordSetting*, PortConfigText*); // 0 or more ok
[[nodiscard]] int portCfgFaultDelay(int port, int enable, PortConfigText*);

// Delays the reaction to a lost signal: 0 never, 1 at fixed speeds, 2 always.
[[nodiscard]] int portCfgLossSig(int port, int mode);

[[nodiscard]] int portCfgValidateMirrorPort(int port, int mirror, int analytics);

// -1: refused, the text says why.
[[nodiscard]] int fportAppHeader(SwitchHandle, int port, int enable, char* text, int size);

[[nodiscard]] int portCfgTdzPort(int port, int enable);      // 1: allows target-driven zoning
[[nodiscard]] int portCfgFShooterPort(int port, int enable); // a SIM port
[[nodiscard]] int portCfgCleanAddress(int port, int enable);
[[nodiscard]] int portCfgCongestionSignal(int port, int enable);
[[nodiscard]] int portCfgRSCN(int port, int suppress);

// The access of devices at the port to the services of the management server. `server` is a number from 1 to 6.
enum ServerAccess : int32_t { ACCESS_READ_WRITE, ACCESS_WRITE_ONLY, ACCESS_READ_ONLY, ACCESS_NONE, ACCESS_INVALID };
[[nodiscard]] int portCfgMsAclGetAccessFromBm(const uint32_t configuration[4], int server);
[[nodiscard]] int msacl_parseAccess(const char* text, int);
[[nodiscard]] int portCfgMsAcl(int port, int server, int access);

} // extern "C"
