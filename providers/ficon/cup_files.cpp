// Zorvant_CUP_ConfigFile: the named configurations of the CUP.
#include "core/kit/enumeration.h"
#include "platform/log.h"
#include "platform/system/fixed_files.h"
#include "providers/ficon/classes.h"
#include "providers/ficon/cup_ports.h"

using namespace mox;

namespace {

// Refuses the request with the library's error, unless the code is 0.
void require(const ObjectRequest& request, int32_t code, const FicuResponse* response = nullptr)
{
    if (code == 0)
        return;
    mox_cupAddError(request, code, nullptr, response ? messageOf(*response) : "");
    throw Failure{success()};
}

std::string requiredName(const ObjectRequest& request)
{
    const auto name = findText(request.instance, ZORVANT_CUP_CONFIGFILE_FILENAME_ID).value_or("");
    if (name.empty())
        refuseObject(request, libraryError(MOX_MISSING_KEY, "No config file name"));
    // The library might cut a long name to that of another file, or take the name for a path or an option.
    if (name.size() >= sizeof FicuConfiguration::fileName || !isPlainFileName(name))
        require(request, FICU_BAD_PARAMETER);
    return std::string(name);
}

FicuHandle openAddressFile(const ObjectRequest& request, const std::string& name)
{
    FicuHandle handle{};
    if (const int code = ficu_faf_open(name.c_str(), &handle)) {
        MOX_LOG(Failure, "ficu_faf_open err code = %d", code);
        require(request, code);
    }
    return handle;
}

struct FileGet : PropertyGet {
    FileGet(MOX_Session* session, MOX_Instance& instance, const FicuConfiguration& file)
        : PropertyGet(session, instance), file(file),
          ports(file.ports, std::min<uint32_t>(file.portCount, FICU_MAX_PORT))
    {
    }

    template <typename Item>
    std::vector<Item> ofPorts(auto itemOf) const
    {
        std::vector<Item> items;
        for (const auto& port : ports)
            items.emplace_back(itemOf(port));
        return items;
    }

    const FicuConfiguration& file;
    const std::span<const FicuConfiguration::Port> ports;
};

void getRows(FileGet& get)
{
    const auto count = static_cast<int32_t>(get.ports.size());
    get.texts(get.ofPorts<std::string>([&](const auto& port) { return mox_cupEncodePdcm(port.pdcm, count); }));
}

constexpr PropertyRule<FileGet> rules[] = {
    {CUP_CONFIGFILE_FILENAME, [](FileGet& get) { get.value(textOfField(get.file.fileName)); }},
    {CUP_CONFIGFILE_ACTIVE, [](FileGet& get) { get.value(false); }},
    {CUP_CONFIGFILE_CONFIGTYPE, [](FileGet& get) { get.value(get.file.type); }},
    {CUP_CONFIGFILE_CODEPAGEID, [](FileGet& get) { get.value(get.file.codePage); }},
    {CUP_CONFIGFILE_NUMOFPORTS, [](FileGet& get) { get.value(get.ports.size()); }},
    {CUP_CONFIGFILE_FILEDESC, [](FileGet& get) { get.value(textOfField(get.file.description)); }},
    {CUP_CONFIGFILE_SWITCHNAME, [](FileGet& get) { get.value(textOfField(get.file.switchName)); }},
    {CUP_CONFIGFILE_PDCMLIST, getRows},
    {CUP_CONFIGFILE_PORTBLOCKLIST,
     [](FileGet& get) { get.integers(get.ofPorts<int64_t>([](const auto& port) { return port.blocked; })); }},
    {CUP_CONFIGFILE_PORTNAMELIST,
     [](FileGet& get) {
         get.texts(get.ofPorts<std::string>([](const auto& port) { return textOfField(port.name); }));
     }},
};

// Writes a file from a request that has all of its properties.
void writeFile(const ObjectRequest& request, const std::string& name)
{
    FicuHandle handle = openAddressFile(request, name);

    const auto& object = request.instance;
    const auto number = [&](const MOX_PropertyDesc& id) { return findInteger(object, id).value_or(0); };
    const auto text = [&](const MOX_PropertyDesc& id) { return findText(object, id).value_or(""); };
    const auto file = std::make_unique<FicuConfiguration>();
    const int64_t type = number(ZORVANT_CUP_CONFIGFILE_CONFIGTYPE_ID);
    file->type = static_cast<uint8_t>(type);
    file->codePage = static_cast<uint32_t>(number(ZORVANT_CUP_CONFIGFILE_CODEPAGEID_ID));
    file->portCount = static_cast<uint32_t>(number(ZORVANT_CUP_CONFIGFILE_NUMOFPORTS_ID));
    const bool fits =
        type == file->type && fillField(file->fileName, name, sizeof file->fileName - 1) &&
        fillField(file->description, text(ZORVANT_CUP_CONFIGFILE_FILEDESC_ID), sizeof file->description - 1) &&
        fillField(file->switchName, text(ZORVANT_CUP_CONFIGFILE_SWITCHNAME_ID));
    require(request, fits ? 0 : FICU_BAD_PARAMETER);
    require(request, mox_cupParsePortList(file->portCount, *file,
                                          {find(object, ZORVANT_CUP_CONFIGFILE_PORTBLOCKLIST_ID),
                                           find(object, ZORVANT_CUP_CONFIGFILE_PDCMLIST_ID),
                                           find(object, ZORVANT_CUP_CONFIGFILE_PORTNAMELIST_ID)}));
    const auto response = newResponse("calloc error");
    require(request, ficu_faf_write(&handle, file.get(), response.get()), response.get());
}

// Whether the request has all of the file's properties; only the one that activates the file may be missing.
bool isWhole(const MOX_Instance& file)
{
    const bool hasActive = find(file, ZORVANT_CUP_CONFIGFILE_ACTIVE_ID);
    return mox_getNumberOfProperties(&file) + !hasActive == ZORVANT_CUP_CONFIGFILE_num_properties;
}

void activateIfAsked(const ObjectRequest& request, const std::string& name)
{
    if (findInteger(request.instance, ZORVANT_CUP_CONFIGFILE_ACTIVE_ID).value_or(0) == 0)
        return;
    const auto response = newResponse("calloc error");
    require(request, ficu_faf_activate(name.c_str(), response.get()), response.get());
}

} // namespace

MOX_Result mox::mox_EnumerateCUPConfigfileInstanceKeys(MOX_Session* session, const MOX_ClassId* id, const uint8_t*,
                                                       MOX_InstanceList* out)
{
    ListBuilder list(session, id, out);
    std::vector<std::string> names;
    if (const int32_t code = cupFileNames(names); code < 0)
        return list.error(ficonError(code, "Could not get ficu list"));
    for (const auto& name : names)
        set(session, list.addBare(), ZORVANT_CUP_CONFIGFILE_FILENAME_ID, name);
    return list.finish(IfNone::NoEntries);
}

MOX_Result mox::mox_GetCUPConfigfileInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    check(MOX_AddAllProperties(session, instance));
    const ObjectRequest request(session, *instance, MOX_OP_GET);
    FicuHandle handle = openAddressFile(request, requiredName(request));
    FicuConfiguration* file = nullptr;
    const int status = ficu_faf_read(&handle, &file);
    const Allocated<FicuConfiguration> owner(file);
    if (status != 0 || !file) {
        MOX_LOG(Failure, "Read file error");
        require(request, status != 0 ? status : FICU_NO_DATA);
    }
    for (const auto& [list, missing] : {std::pair{&ZORVANT_CUP_CONFIGFILE_PORTBLOCKLIST_ID, "No Port Block List"},
                                        {&ZORVANT_CUP_CONFIGFILE_PDCMLIST_ID, "No PDCM List"},
                                        {&ZORVANT_CUP_CONFIGFILE_PORTNAMELIST_ID, "No Port Name List"}}) {
        if (!find(*instance, *list))
            refuseObject(request, libraryError(MOX_MISSING_KEY, missing));
    }
    FileGet get(session, *instance, *file);
    return getProperties(get, rules);
}

MOX_Result mox::mox_SetCUPConfigfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_SET);
    const auto name = requiredName(request);
    const auto active = findInteger(*instance, ZORVANT_CUP_CONFIGFILE_ACTIVE_ID);
    const bool onlyActivates = active.value_or(0) != 0 && mox_getNumberOfProperties(instance) == 2;
    if (isWhole(*instance))
        writeFile(request, name);
    else if (!onlyActivates)
        refuseObject(request, libraryError(MOX_INVALID_PARAMETER,
                                           active ? "Not all attribute  \t\t\t\t\tpresent in set config file obj"
                                                  : "Not all attribute present in set config file obj"));
    activateIfAsked(request, name);
    return success();
}

MOX_Result mox::mox_CreateCUPConfigfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_CREATE);
    const auto name = requiredName(request);
    require(request, ficu_faf_create(name.c_str()));
    const bool hasContents = findInteger(*instance, ZORVANT_CUP_CONFIGFILE_CODEPAGEID_ID).value_or(0) != 0 ||
                             findInteger(*instance, ZORVANT_CUP_CONFIGFILE_NUMOFPORTS_ID).value_or(0) != 0;
    if (!isWhole(*instance) || !hasContents)
        return success();
    try {
        writeFile(request, name);
    } catch (...) {
        bestEffort(ficu_faf_delete(name.c_str()));
        throw;
    }
    return success();
}

MOX_Result mox::mox_DeleteCUPConfigfileInstance(MOX_Session* session, MOX_Instance* instance, const uint8_t*)
{
    const ObjectRequest request(session, *instance, MOX_OP_DELETE);
    require(request, ficu_faf_delete(requiredName(request).c_str()));
    return success();
}
