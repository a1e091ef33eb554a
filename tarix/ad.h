// Admin Domains.
#pragma once

#include <cstdint>

extern "C" {

enum AdSource : int32_t { AD_DEFINED = 2, AD_EFFECTIVE = 3 };

int adFeatureActive(void);
int adGetAdList(uint8_t list[257], int source); // their number, then one byte a domain
int adGetNameFromNum(int number, int source, char name[64]);
// A switch's WWN as the request's Admin Domain sees it.
void ad_morph_sw_wwn(const uint8_t wwn[8], uint8_t seen[8], int, int);

enum AdAccess : int32_t { AD_CONTROL = 0x4 };
// What the request's Admin Domain may do with a switch: AdAccess bits.
int ad_get_switch_access_ng(const uint8_t wwn[8]);
int ad_get_area_access(int domain, int index); // to a port, by its index; positive: it sees the port
// Whether it controls a port, by its index; 0: it does not.
int ad_has_port_ctrl_by_area(int domain, int index);

// End the open transaction (zone_transaction.h): its Admin Domains become the defined ones, and with adApply
// the effective ones too. Negative on failure.
int adSave(void);
int adApply(void);

} // extern "C"
