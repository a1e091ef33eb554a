// Zorvant_CUP: the FICON control unit port (CUP), for older clients.
#include "core/kit/enumeration.h"
#include "core/kit/required.h"
#include "platform/ports/ports.h"
#include "providers/ficon/classes.h"
#include "providers/ficon/cup_ports.h"
#include "tarix/switch.h"

using namespace mox;

namespace {

// Whether a call succeeded. If not, its code becomes the property's error, and no further properties are handled.
bool passes(PropertyTurn& turn, int32_t code, std::string_view prefix = {})
{
    if (code != 0) {
        mox_cupAddError(turn, code, &turn.descriptor(), prefix);
        turn.stop(turn.opcode == MOX_OP_GET ? resultOfStop(code) : success());
    }
    return code == 0;
}

struct CupGet : PropertyGet {
    using PropertyGet::PropertyGet;

    bool knowsAllegiance() { return allegiance || passes(*this, ficu_allegiance_get(&allegiance.emplace())); }

    std::optional<FicuAllegiance> allegiance;
};

void getFmsMode(CupGet& get)
{
    if (const int mode = ficu_fmsmode_get(); mode < 0)
        get.report(ficonError(mode, mox_ficon_get_error_str(mode)));
    else
        get.value(mode);
}

template <int (*read)(uint32_t*)>
void getWord(CupGet& get)
{
    uint32_t word = 0;
    if (passes(get, read(&word)))
        get.value(word);
}

void getCodePages(CupGet& get)
{
    uint32_t* list = nullptr;
    int count = 0;
    const int status = ficu_codepage_getlist(&list, &count);
    const Allocated<uint32_t> owner(list);
    if (passes(get, status))
        get.integers(std::vector<int64_t>(list, list + (list ? std::max(count, 0) : 0)));
}

void getFiles(CupGet& get)
{
    std::vector<std::string> names;
    if (passes(get, cupFileNames(names)))
        get.texts(names);
}

void getPdcm(CupGet& get)
{
    const int32_t count = cupPortCount();
    std::vector<FicuPdcm> rows(count);
    if (const int code = ficu_pdcm_get(0, rows.data(), count)) {
        mox_cupAddError(get, code, &get.descriptor());
        return get.stop();
    }
    std::vector<std::string> texts;
    for (const auto& row : rows)
        texts.push_back(mox_cupEncodePdcm(row, count));
    get.texts(texts);
}

void getPortBlocks(CupGet& get)
{
    std::vector<uint8_t> blocks(cupPortCount());
    if (passes(get, ficu_pblocked_get(0, blocks.data(), static_cast<int>(blocks.size()))))
        get.integers(std::vector<int64_t>(blocks.begin(), blocks.end()));
}

void getSwitchName(CupGet& get)
{
    char name[32]{};
    if (passes(get, ficu_GetSwitchName(getMySwitch(), name)))
        get.value(textOfField(name));
}

void getAllegianceState(CupGet& get)
{
    if (get.knowsAllegiance())
        get.value(get.allegiance->state);
}

void getAllegianceTime(CupGet& get)
{
    if (get.knowsAllegiance())
        get.value(millisecondsSince(*get.allegiance));
}

void getPortNameList(CupGet& get)
{
    const auto table = std::make_unique<FicuPortNames>();
    if (const int code = ficu_portGetAllNames(table.get())) {
        passes(get, code,
               format("getting port name for Port:%s failed.", portaddress_fromareaid(0).value_or("NA").c_str()));
        return;
    }
    std::vector<std::string> names(cupPortCount());
    for (const auto& entry : std::span(table->entries).first(names.size())) {
        if (entry.port >= 0 && entry.port < std::ssize(names))
            names[entry.port] = textOfField(entry.name);
    }
    get.texts(names);
}

struct CupSet : PropertySet {
    using PropertySet::PropertySet;

    FicuHandle handle{};
    PortTables tables;
    const MOX_Property* switchName = nullptr;
    MOX_Property* fmsModeOff = nullptr;
};

void setFmsMode(CupSet& set)
{
    passes(set, ficu_fmsmode_process(FICU_SET_FMS_MODE, static_cast<int>(set.integer()), FICU_XML_CLIENT,
                                     newResponse("calloc error").get()));
}

// The other properties can only be changed while the mode is on, so it is turned off after them.
void takeFmsMode(CupSet& set)
{
    if (set.integer() != 0)
        setFmsMode(set);
    else
        set.fmsModeOff = set.property;
}

void setModes(CupSet& set)
{
    const auto modes = static_cast<uint32_t>(set.integer());
    passes(set, ficu_modereg_set(set.handle.number, &modes, 0, FICU_XML_CLIENT, newResponse("calloc error").get()));
}

void setCodePage(CupSet& set)
{
    passes(set, ficu_codepage_set(static_cast<uint32_t>(set.integer())));
}

void resetAllegiance(CupSet& set)
{
    if (set.integer() != 0)
        passes(set, ficu_allegiance_reset());
}

constexpr PropertyRule<CupGet, CupSet> rules[] = {
    {CUP_FMSMODE, getFmsMode, takeFmsMode},
    {CUP_MODEREGISTER, getWord<ficu_modereg_get>, setModes},
    {CUP_CODEPAGES, getCodePages},
    {CUP_CURRENTCODEPAGE, getWord<ficu_codepage_get>, setCodePage},
    {CUP_CONFIGFILES, getFiles},
    {CUP_PDCM, getPdcm, [](CupSet& set) { set.tables.rows = set.property; }},
    {CUP_PORTBLOCK, getPortBlocks, [](CupSet& set) { set.tables.blocks = set.property; }},
    {CUP_SWITCHNAME, getSwitchName, [](CupSet& set) { set.switchName = set.property; }},
    {CUP_SMSTATE, getAllegianceState},
    {CUP_SMSTARTTIME, getAllegianceTime},
    {CUP_RESETALLEGIANCE, nullptr, resetAllegiance},
    {CUP_PORTNAMELIST, getPortNameList, [](CupSet& set) { set.tables.names = set.property; }},
};

// Changes the names and tables of the ports, and the switch's name. The switch's name alone is refused.
void updateConfiguration(CupSet& set)
{
    const bool hasTables = set.tables.blocks || set.tables.rows || set.tables.names;
    const auto configuration = std::make_unique<FicuConfiguration>();
    if (set.switchName && (!hasTables || !fillField(configuration->switchName, textOf(*set.switchName))))
        return mox_cupAddError(set, FICU_BAD_PARAMETER, set.switchName->id);
    if (!hasTables)
        return;
    const auto response = newResponse("calloc error");
    if (const int32_t code = mox_cupParsePortList(cupPortCount(), *configuration, set.tables))
        return mox_cupAddError(set, code);
    const int code = ficu_active_config_update(configuration.get(), response.get());
    mox_cupAddError(set, code, nullptr, messageOf(*response));
}

} // namespace

MOX_Result mox::mox_GetCUPInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    CupGet get(session, *instance);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetCUPInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    CupSet set(session, *instance);
    const auto server = requiredKeyInteger(set, ZORVANT_CUP_KVD_SERVER_ID, "No KVD Server Info");
    if (const int code = ficu_appinit(&set.handle, server ? FICU_SERVER_APPLICATION : FICU_OTHER_APPLICATION))
        set.refuse(ficonError(-1, mox_ficon_get_error_str(code)));
    setProperties(set, rules);
    if (set.stopped)
        return success();
    updateConfiguration(set);
    if (set.fmsModeOff) {
        set.property = set.fmsModeOff;
        setFmsMode(set);
    }
    return success();
}

MOX_Result mox::mox_EnumerateCUPInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t* targetWwn,
                                             MOX_InstanceList* out)
{
    ListBuilder list(session, id, targetWwn, out);
    set(session, list.addBare(), ZORVANT_CUP_CREATIONCLASSNAME_ID, ZORVANT_CUP_ID.name);
    return list.finish(IfNone::NullList);
}
