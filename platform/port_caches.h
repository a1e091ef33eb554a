// Port settings that two services of the platform only give out for all ports at once: fetched by the
// first reader and kept until they are released.
#pragma once

#include <cstdint>

#include "tarix/esm.h"
#include "tarix/isw.h"

#pragma GCC visibility push(default)
extern "C" {

// Each init fetches anew and returns the service's status. A port without settings gets zeros.

// EX-ports of the FC router. A get returns the status of the last fetch, or -1 without a record to fill.
int32_t mox_init_cache_isw_port_details(void);
int32_t mox_get_isw_port_details(int32_t port, ExPortConfig*);
void mox_uninit_isw_port_details(void);

// GE ports of the extension service. A get returns 0, or -1 when there are no settings at all.
int32_t mox_init_esm_portcfg(void);
int32_t mox_get_esm_portcfg(int32_t port, EsmPortConfig*);
void mox_uninit_esm_portcfg(void);

} // extern "C"
#pragma GCC visibility pop
