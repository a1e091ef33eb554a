// Zorvant_Media: the module that a request names, and the data for the rules of its properties. The properties on one
// subject share a source file with a table of rules.
#pragma once

#include <memory>

#include "core/kit/rule_table.h"
#include "platform/ports/gige_ports.h"
#include "providers/ports/media/classes.h"
#include "providers/ports/port_objects.h"
#include "tarix/gbic.h"

namespace mox {

// Bytes of a module's serial-ID data, named for their meaning in an SFP.
enum class IdByte {
    Identifier = 0,
    PowerOnHigh = 1,
    Connector = 2,
    EthernetCodes = 3,
    Speeds = 10,
    BaudRate = 12,
    PowerOnMiddle = 13,
    SingleModeKm = 14,
    SingleModeLength = 15, // QSFP: OM3, in units of 2 m
    Om2Length = 16,
    Om1Length = 17,
    CopperLength = 18, // or OM4
    PowerOnLow = 19,
    VendorName = 20,
    Wraps = 36,
    VendorOui = 37,
    PartNumber = 40,
    Revision = 56,
    QsfpTechnology = 58,
    Wavelength = 60,
    Om3Length = 62,
    Options = 64,
    MaxBaudRate = 66,
    MinBaudRate = 67,
    SerialNumber = 68,
    DateCode = 84,
    DiagnosticsType = 92,
    EnhancedOptions = 93,
    HighAlarms = 96,
    LowAlarms = 97,
    StatusControl = 98,
    HasDiagnostics = 99,
};

enum ModuleIdentifier : uint8_t { Sfp = 3, Xfp = 6, Qsfp = 12, QsfpPlus = 13, Qsfp28 = 17, SfpDd = 26, QsfpCmis = 30 };

struct Module {
    uint8_t byte(IdByte at, int further = 0) const { return record.identification[static_cast<int>(at) + further]; }
    std::string_view bytes(IdByte at, size_t count) const
    {
        return {reinterpret_cast<const char*>(record.identification) + static_cast<int>(at), count};
    }
    std::string_view text(IdByte at, size_t width) const
    {
        return bytes(at, width).substr(0, bytes(at, width).find('\0'));
    }

    uint8_t identifier() const { return byte(IdByte::Identifier); }
    bool isSfp() const { return identifier() == Sfp; }
    bool isQsfp() const { return identifier() == Qsfp || identifier() == QsfpPlus || identifier() == Qsfp28; }
    bool isCopperQsfp() const { return byte(IdByte::QsfpTechnology) >> 4 != 0; }
    bool hasQsfpOm4Length() const { return !isCopperQsfp() && byte(IdByte::CopperLength) != 0; }
    bool hasDiagnostics() const { return byte(IdByte::HasDiagnostics) != 0; }

    MediaRecord record{};
};

enum class Interface { Fc, Ge, Te };

// The monitoring daemon's table of modules, fetched once for a request.
struct MediaHealth {
    std::unique_ptr<MediaHealthTable> table;
    int32_t status = 0;
};

class MediaGet : public PropertyGet {
public:
    MediaGet(MOX_Session* session, MOX_Instance& instance, MediaHealth& health)
        : PropertyGet(session, instance), health(health)
    {
    }

    bool isGe() const { return interface == Interface::Ge; }
    bool hasUserPort() const { return !isGe() && port >= 0; }

    // Reads the module in the port again. Returns false if that fails.
    bool readModule(Module& into) const;

    // Sets the property to a text from the platform. NULL leaves it as it is.
    void platformText(const char* text)
    {
        if (text)
            value(text);
    }

    Interface interface = Interface::Fc;
    int32_t port = -1; // a user port or a GE port; none when the Ethernet library was asked by name
    Module module;
    uint32_t pollTime = 0;          // REST requests only; 0: the module has never been polled
    std::optional<PeerRecord> peer; // REST requests for FC ports only
    MediaHealth& health;
};

// Finds the port that the object's key names and reads its module, or refuses the request.
void findModule(MediaGet&);

using MediaRule = PropertyRule<MediaGet>;
using MediaRules = std::span<const MediaRule>;

extern const MediaRules mediaIdentityRules;
extern const MediaRules mediaOpticsRules;
extern const MediaRules mediaDiagnosticsRules;
extern const MediaRules mediaPeerRules;

// Applies a rule only to plain requests. REST requests pass the property over.
template <void (*rule)(MediaGet&)>
void forCim(MediaGet& get)
{
    if (!get.isRest())
        rule(get);
}

// A revision of two characters. If the first is a NUL, it is left out.
inline std::string shortRevision(std::string_view bytes)
{
    bytes.remove_prefix(bytes[0] == '\0');
    return std::string(bytes.substr(0, bytes.find('\0')));
}

// Whether the state of the port allows a module that can be read.
bool hasUsableMedia(int32_t port);

} // namespace mox
