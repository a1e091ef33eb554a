// Checks and texts for the Link Layer Discovery Protocol (LLDP). The settings themselves go through the Ethernet
// service.
#pragma once

#include <cstdint>

// The board models (see sysconHwBoardModel) with Ethernet data ports.
constexpr int ceeBoardModels[] = {179, 201, 202, 203, 204, 205, 206, 207, 208};

extern "C" {

[[nodiscard]] int verify_lldp_input_string(const char* text); // not 0: not valid as a name or description
[[nodiscard]] int get_number_of_configured_lldp_profiles(void);
[[nodiscard]] int is_dcbx_tlv_exist(int profileIndex, int ofProfile); // ofProfile 0: asks for the global settings

// 1: the TLV already has the state that the change would give it.
[[nodiscard]] int verify_lldp_global_tlv(uint32_t changes, const char* tlv);
[[nodiscard]] int verify_lldp_profile_tlv(const char* profile, uint32_t changes, const char* tlv);

struct LldpParameters {
    uint32_t txInterval;
    uint32_t multiplier;
    char systemName[33];
    char shortSystemDescription[51];
    char description[51];
    char profileName[33];
    char systemDescription[256];
};
// Returns 0, or appends the reason for the refusal to the text.
[[nodiscard]] int mox_validate_lldp_parameters(uint32_t changes, const LldpParameters*, char text[2048]);

constexpr int lldpCompositeSize = 52; // an identifier: its subtype, its length and its value
void get_lldp_composite_type_str(const void* composite, char text[132]);

} // extern "C"
