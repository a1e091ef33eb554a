// FICON management.
#pragma once

extern "C" {

// 1: FICON management server (FMS) mode is on, in which a mainframe manages the ports.
[[nodiscard]] int ficu_fmsmode_get(void);

// Tells the mainframe that a port was taken out of service.
struct FicuPortNotice {
    enum Type : int { FENCED = 1, DECOMMISSIONED = 2 };
    enum Object : int { OTHER_PORT = 0, E_PORT = 1, F_PORT = 2 };

    int type;
    int object;
    int reason;
    int severity;
    int port;
    int reserved[2];
};
[[nodiscard]] int ficu_PELK_notify_rule_triggered_action(const FicuPortNotice*);

[[nodiscard]] int isFiconSupported(int);

} // extern "C"
