// FICON management.
#pragma once

extern "C" {

int ficu_fmsmode_get(void); // 1: a mainframe manages the ports of the logical switch

} // extern "C"
