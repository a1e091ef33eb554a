// Zorvant_SwitchFCPort: reads the properties that show one bit of the port's configuration. They are changed in the
// files for their subjects, such as fc_port_features.cpp.
#include "providers/ports/fc_port/fc_port.h"
#include "tarix/chassis.h"
#include "tarix/ls.h"
#include "tarix/port_state.h"

namespace mox {

namespace {

// ---- Which ports have a setting at all

template <PortBits capability>
bool can(FcPortGet& get)
{
    // As a template argument the capability becomes part of the function, so that the table below
    // can hold the test as a plain function pointer.
    return get.capabilities().has(capability);
}

bool isNoIcl(FcPortGet& get)
{
    return !get.isIcl();
}

bool isNoVePort(FcPortGet& get)
{
    return !get.isVePort();
}

bool maySignalCongestion(FcPortGet& get)
{
    // A port that ends a tunnel is ruled out first, whatever its capabilities say.
    return !endsTunnel(get.record) && can<PortCapability::congestionSignal>(get);
}

bool mayAddApplicationHeader(FcPortGet& get)
{
    constexpr int modelsWithout[] = {183, 184};
    constexpr int bladeWithout = 218;
    // All four conditions must hold, and the first that fails ends the test. Models 183 and 184
    // are ruled out before the blade is asked for, blade 218 is ruled out in the other models, and
    // an attribute FICON_SW other than 0 rules out the rest.
    return std::ranges::count(modelsWithout, sysconModel()) == 0 && get.bladeId() != bladeWithout &&
           get.hasApplicationHeader() && ls_get_attribute(getMySwitch(), "FICON_SW", nullptr) == 0;
}

// How getBit() turns the stored bit into the property's value. A row has just one form, so two of
// them cannot be combined.
enum Form {
    Plain,
    Checked, // adds an error when the configuration cannot be read
    Inverted,
    AsNumber, // these two give the value another type than the class declares
    AsBoolean,
};

struct Bit {
    // The property's index, by which the table is sorted and searched.
    int32_t index;
    PortBits setting;
    Form form = Plain;
    // Null means that there is no such condition. The test runs before the settings are read.
    bool (*exists)(FcPortGet&) = nullptr; // when false, the property has no value
};

namespace Config = PortConfig;
namespace Able = PortCapability;

// One setting may serve several properties that differ in form: trunking is a number in two rows
// and a plain value in a third. Rows must stay in the order of their indexes.
constexpr Bit bits[] = {
    {SWITCHFCPORT_EPORTDISABLE, Config::eportDisabled, Checked},
    {SWITCHFCPORT_ISLMODEENABLE, Config::islReady, Checked},
    {SWITCHFCPORT_ISLMODEENABLEV2, Config::islReady, Checked},
    {SWITCHFCPORT_TRUNK_ENABLED, Config::trunking, AsNumber},
    {SWITCHFCPORT_ISTRUNKABLE, Config::trunking, AsNumber},
    {SWITCHFCPORT_ISTRUNKABLEV2, Config::trunking},
    {SWITCHFCPORT_BBCREDITSENABLED, Config::buffers},
    {SWITCHFCPORT_ISGPORTLOCKED, Config::gportLocked, Checked},
    {SWITCHFCPORT_ISEPORTLOCKED, Config::eportLocked, Checked},
    {SWITCHFCPORT_ISEPORTDISABLED, Config::eportDisabled, Checked},
    {SWITCHFCPORT_ISEPORTDISABLEDV2, Config::eportDisabled, Checked},
    {SWITCHFCPORT_ISNPORTENABLED, Config::nport, Checked},
    {SWITCHFCPORT_ISNPORTENABLEDV2, Config::nport, Checked},
    {SWITCHFCPORT_DWDMLOSYNCENABLED, Config::dwdmLossOfSync, Checked},
    {SWITCHFCPORT_CSCTLENABLEDREST, Config::csctl, Plain, can<Able::csctl>},
    {SWITCHFCPORT_CSCTLENABLEDRESTV2, Config::csctl, Plain, can<Able::csctl>},
    {SWITCHFCPORT_PORTAUTODISABLE, Config::autoDisable},
    {SWITCHFCPORT_PORTAUTODISABLEV2, Config::autoDisable},
    {SWITCHFCPORT_EPORTCREDITSTATE, Config::eportCredits},
    {SWITCHFCPORT_DPORTDWDMENABLED, Config::dportDwdm, Plain, isNoVePort},
    {SWITCHFCPORT_ISMIRRORPORTREST, Config::mirror, Plain, can<Able::mirror>},
    {SWITCHFCPORT_ISMIRRORPORTRESTV2, Config::mirror, Plain, can<Able::mirror>},
    {SWITCHFCPORT_ISMIRRORPORT, Config::mirror},
    {SWITCHFCPORT_ISAPPHDRREST, Config::applicationHeader, Plain, mayAddApplicationHeader},
    {SWITCHFCPORT_ISPORTFEC10G16G, Config::noErrorCorrection, Inverted, can<Able::errorCorrection>},
    {SWITCHFCPORT_ISPORTFEC10G16GV2, Config::noErrorCorrection, Inverted, can<Able::errorCorrection>},
    {SWITCHFCPORT_ISPORTFECVIATTS, Config::trainingSignal, Plain, can<Able::errorCorrection>},
    {SWITCHFCPORT_ISPORTFECVIATTSV2, Config::trainingSignal, Plain, can<Able::errorCorrection>},
    {SWITCHFCPORT_PORTTDZ, Config::targetZoning},
    {SWITCHFCPORT_PORTTDZV2, Config::targetZoning},
    {SWITCHFCPORT_NPIVFLOGILOGOUT, Config::baseLogout, Plain, isNoIcl},
    {SWITCHFCPORT_NPIVFLOGILOGOUTV2, Config::baseLogout, Plain, isNoIcl},
    {SWITCHFCPORT_ISSIMPORT, Config::sim},
    {SWITCHFCPORT_ISSIMPORTV2, Config::sim},
    {SWITCHFCPORT_CLEANADDRESS, Config::cleanAddress, Plain, isNoVePort},
    {SWITCHFCPORT_CONGESTIONSIGNAL, Config::congestionSignal, Plain, maySignalCongestion},
    {SWITCHFCPORT_FAULTDELAY, Config::faultDelay, AsBoolean},
    {SWITCHFCPORT_FAULTDELAYV2, Config::faultDelay},
    {SWITCHFCPORT_CREDITRECOVERY, Config::noCreditRecovery, Inverted, can<Able::creditRecovery>},
    {SWITCHFCPORT_CREDITRECOVERYV2, Config::noCreditRecovery, Inverted, can<Able::creditRecovery>},
    {SWITCHFCPORT_RSCNDISABLED, Config::noStateChanges, AsBoolean},
    {SWITCHFCPORT_RSCNDISABLEDV2, Config::noStateChanges},
};
// getBit() searches by halves and would miss rows that are out of order. Keep one row for each
// index as well: equal neighbours pass this check, but only the first would be found.
static_assert(std::ranges::is_sorted(bits, {}, &Bit::index));

void getBit(FcPortGet& get)
{
    // The result is used without a test for the end, because getBit() is registered below only for
    // indexes that are in this table.
    const Bit& bit = *std::ranges::lower_bound(bits, get.descriptor().index, {}, &Bit::index);
    if (bit.exists && !bit.exists(get))
        return get.unsupported();
    // The Checked rows go through hasSettings() first, which is where the error comes from. The
    // other forms just end without a value when the settings are unknown.
    if (bit.form == Checked && !get.hasSettings())
        return;
    if (!get.knowsSettings())
        return;
    // Comparing with != flips the bit for Inverted rows. With noErrorCorrection set, true != true
    // gives false, so error correction reads as off; with the bit clear, false != true gives true.
    // For the other forms the bit passes unchanged.
    const bool isOn = get.settings().has(bit.setting) != (bit.form == Inverted);
    if (bit.form == AsNumber || bit.form == AsBoolean)
        get.valueAs(bit.form == AsNumber ? mox_ptype_uint8 : mox_ptype_boolean, isOn);
    else
        get.value(isOn);
}

// Derives one rule from each row at compile time, so a new property only needs a row in the table.
// The rules name no function for changes.
constexpr auto rules = [] {
    std::array<FcPortRule, std::size(bits)> all{};
    std::ranges::transform(bits, all.begin(), [](const Bit& bit) { return FcPortRule{bit.index, getBit}; });
    return all;
}();

} // namespace

const FcPortRules fcPortBitRules = rules;

} // namespace mox
