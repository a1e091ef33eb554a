// Why an E-port is segmented, in words.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>

#include <mox/port_texts.h>

// The details of reason 2. The detail number is the index, so rows must not be inserted, removed
// or reordered: detail 4 has to stay "(BB credit incompat)". Row 0 also serves every number beyond
// the end.
const char* const segDetReason_msg[] = {
    "(Unknown incompat)",
    "(FCSW version incompat)",
    "(Flow ctl length incompat)",
    "(Incorrect struct size)",
    "(BB credit incompat)",
    "(Recv data field size incompat)",
    "(RA TOV incompat)",
    "(ED TOV incompat)",
    "(Op Mode incompat)",
    "(Link Control incompat)",
    "(VC Class2 incompat)",
    "(VC Class3 incompat)",
    "(VC multicast incompat)",
    "(VC config incompat)",
    "(VC PID map incompat)",
    "(Class1 data size incompat)",
    "(Class1 options incompat)",
    "(Class2 data size incompat)",
    "(Class2 options incompat)",
    "(Class3 data size incompat)",
    "(Class3 options incompat)",
    "(ClassF options incompat)",
    "(ClassF init ctl incompat)",
    "(ClassF recepient ctl incompat)",
    "(ClassF data size incompat)",
    "(ClassF concurrent seqs incompat)",
    "(ClassF EE credit incompat)",
    "(ClassF open sequences incompat)",
    "(ClassF reserved incompat)",
    "(Flow ctrl mode incompat)",
    "(VC Link Init incompat)",
    "(Non-zero reserved field)",
    "(Receiver mode incompat)",
    "(VC count incompat)",
    "(VC priority incompat)",
    "(\"Tachyon compatibility mode\" incompatible)",
    "(E-Port isolated incompat)",
    "(SCSI FCP probe incompat)",
    "(\"No broadcast or multicast\" incompatible)",
    "(VC encoding in DID incompat)",
    "(CS_CTL in FC_header incompat)",
    "(\"No class F frames or long distance mode\" incompatible)",
    "(Long distance mode incompat)",
    "(\"No class F frames, Long distance fabric or LD mode\" incompatible)",
    "(Long distance fabric or mode incompat)",
    "(\"No phantom\" incompatible)",
    "(Core PID format incompat)",
    "(Displaced PID incompat)",
    "(FCIP Tunnel Configuration incompat)",
    "(Compression configuration mismatch)",
    "(Encryption configuration mismatch)",
    "(Encryption/Compression enabled but resource unavailable)",
    "(D-Port mode mismatch)",
    "(All VC CR support mismatch)",
    "(D-Port mode mismatch, Static D-Port)",
    "(D-Port mode mismatch, Not D-Port)",
    "(ISL R_RDY mode not supported)",
    "(Analytics mode not supported)",
    "(Dynamic D-Port mode not supported on this QSFP)",
    "(All Channels of the QSFP should be in Static D-Port configuration)",
    "(All channels of QSFP should be in either Static or Dynamic D-Port configuration)",
    "(No more encrypted trunk ports)",
    "(4G E-Port not supported on the 16G module)",
};

// The details of reason 9, indexed in the same way: detail 2 gives the text about the failed FCS
// exchange.
const char* const segSecDetReason_msg[] = {
    "(Security Incompatibility - Unknown incompat)",
    "(Security Incompatibility - Security parameters incompat)",
    "(Security Incompatibility - Exchange FCS failed)",
    "(Security Incompatibility - Data incompat)",
    "(Security Incompatibility - MS Platform config incompat)",
    "(Security Incompatibility - FDD policy conflict)",
};

// The details of reason 10. The numbers run across the two columns: 0 and 1 are in the first line,
// 2 and 3 in the second.
const char* const segEsaDetReason_msg[] = {
    "(ESA - incompatible attribute)",     "(ESA - idid mismatch)",
    "(ESA - SCC policy mismatch)",        "(ESA - SCC and idid mismatch)",
    "(ESA - SCC not set in strict mode)",
};

// The details of reason 20. The two null rows hold the places 6 and 7, so that "(Op Mode
// incompat)" keeps number 8. segDetReasonPrt prints row 0 for them.
const char* const segEscDetReason_msg[] = {
    "(ESC mismatch, Unknown)",
    "(ESC mismatch, Enhanced TI Zone)",
    "(ESC mismatch, Domain ID Offset)",
    "(ESC mismatch, Fabric ID)",
    "(ESC mismatch, VLAN ID Conflict)",
    "(ESC mismatch, Base Switch Conflict)",
    nullptr,
    nullptr,
    "(Op Mode incompat)",
    "(ESC mismatch, Analytics Application Version Conflict)",
    "(ESC mismatch, Alias PRZ Conflict)",
    "(ESC mismatch, Enhanced Zone Object Name Conflict)",
};

// Reasons 21 to 23 have no text of their own, so row 0 of this table and of the next two is also
// what appears if no detail is given.
const char* const segEncryDetReason_msg[] = {"(Encryption mismatch, Unknown)", "(Encryption configuration mismatch)"};
const char* const segCompDetReason_msg[] = {"(Compression mismatch, Unknown)", "(Compression configuration mismatch)"};
const char* const segResDetReason_msg[] = {"(Encryption/Compression resource unavailable, Unknown)",
                                           "(Encryption/Compression enabled but resource unavailable)"};

namespace {

struct Reason {
    // The lower 16 bits of a reason word.
    uint32_t code;
    const char* text; // used without a detail; NULL: the first of the details is used
    // Empty if the reason has no details. A table that is given here needs a text in row 0,
    // because that row is the fallback.
    std::span<const char* const> details = {};
};

// The codes have gaps, such as 5, 6 and 16, so a row is found by its code and not by its position.
// Each row needs a text or details; with neither, segReasonPrt would add nothing for it.
constexpr Reason reasons[] = {
    {1, "(loopback)"},
    {2, "(incompatible)", segDetReason_msg},
    {3, "(domain overlap)"},
    {4, "(zone conflict)"},
    {7, "(disabled E_Port)"},
    {8, "(Platform Database conflict)"},
    {9, "(Security Incompatibility)", segSecDetReason_msg},
    {10, "(Security Violation)", segEsaDetReason_msg},
    {11, "(LD incompat)"},
    {12, "(Duplicate WWN)"},
    {13, "(Eport Isolated)"},
    {14, "(AD conflict)"},
    {15, "(Domain ID Offset Conflict)"},
    {17, "(AD VF conflict)"},
    {18, "(MSFR/RD conflict)"},
    {19, "(Enhanced TI Zone conflict)"},
    {20, nullptr, segEscDetReason_msg},
    {21, nullptr, segEncryDetReason_msg},
    {22, nullptr, segCompDetReason_msg},
    {23, nullptr, segResDetReason_msg},
    {24, "(Defzone conflict)"},
    {25, "(Alias Peer Zone conflict)"},
    {26, "(Enhanced Zone Object Naming conflict)"},
    {27, "(Chassis Zone DB Size Exceeded)"},
    {28, "(Fabric Zone DB Size Exceeded)"},
    {29, "(Zone Merge Timed Out)"},
    {30, "(Zone Merge Internal Error)"},
    {31, "(AD not supported)"},
    {32, "(Encrypted trunk port limit exceeded)"},
    {33, "(Encryption Trunking Config Mismatch)"},
    {34, "(Deprecated Zone Object Detected)"},
};

const Reason* findReason(uint32_t code)
{
    // Searches by the member `code`. The result points into the static table and stays valid, and
    // an unknown code gives NULL.
    const auto found = std::ranges::find(reasons, code, &Reason::code);
    return found == std::end(reasons) ? nullptr : found;
}

int32_t print(const char* text, char* buffer, int32_t used, int32_t size)
{
    // The check of `used` against `size` also keeps the difference positive; a negative one would
    // turn into a huge size_t. snprintf cuts the text to the room that is left and ends it with a
    // zero.
    if (buffer && used >= 0 && used < size)
        snprintf(buffer + used, static_cast<size_t>(size - used), "%s", text);
    // Returns the full length even if the text was cut or not written. With size 20 and used 10,
    // "(domain overlap)" leaves 9 characters in the buffer but returns 16. A caller can thus
    // measure with a null buffer, or notice the cut when its total reaches the size.
    return static_cast<int32_t>(strlen(text));
}

} // namespace

int32_t segDetReasonPrt(uint32_t detail, char* buffer, int32_t used, int32_t size, uint32_t code)
{
    const Reason* reason = findReason(code);
    // Reasons without details print nothing and have length 0, just like unknown codes.
    if (!reason || reason->details.empty())
        return 0;
    const auto& rows = reason->details;
    // The bounds are checked before the row is read. A number beyond the end and a null row both
    // lead to row 0.
    return print(detail < rows.size() && rows[detail] ? rows[detail] : rows[0], buffer, used, size);
}

int32_t segReasonPrt(uint32_t reasonWord, char* buffer, int32_t used, int32_t size)
{
    // The upper half of the word is the detail, the lower half the reason: 0x00040002 is detail 4
    // of reason 2 and prints "(BB credit incompat)".
    const uint32_t detail = reasonWord >> 16;
    const Reason* reason = findReason(reasonWord & 0xffff);
    if (!reason)
        return used;
    // The reason's own text is used if there is no detail to look up. The word 2 alone prints
    // "(incompatible)", while 20 alone has no such text and goes on to "(ESC mismatch, Unknown)".
    if (reason->text && (detail == 0 || reason->details.empty()))
        return used + print(reason->text, buffer, used, size);
    // segDetReasonPrt returns only the length of its text, so `used` is added here. This function
    // returns the new total.
    return used + segDetReasonPrt(detail, buffer, used, size, reason->code);
}
