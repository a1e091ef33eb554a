// The control unit port.
#include <cstring>

#include "platform/allocated.h"
#include "platform/big_endian.h"
#include "platform/text/words.h"
#include "tarix/port.h"
#include "tarix/standin/call.h"
#include "tarix/standin/fabric/fabric.h"
#include "tarix/standin/ficon/ficon.h"
#include "tarix/standin/ports/settings.h"
#include "tarix/standin/used_memory.h"

using namespace tarix;

const uint32_t tb_ticks_p_msec[2] = {1'000'000};

namespace {

// These codes are returned beside the FICU_ ones. A new one also needs a row in
// ficu_error_tostring_r, or it reads as "Unknown error".
enum : int { NO_FICON_SWITCH = -3, NO_SUCH_FILE = -4, FILE_EXISTS = -5, NO_SUCH_PATH = -6, PATH_IS_RESET = -9 };

// The default of Ficon::codePage, 37, has to stay in this list: ficu_faf_create gives it to new
// files, and ficu_faf_write rejects a file whose code page is not listed.
constexpr uint32_t codePages[] = {37, 273, 277, 500, 1047};

// Dereferences the current switch, so it may be called only after answer() has found that there is
// one.
Ficon& cup()
{
    return currentSwitch()->part<Ficon>();
}

// Each level includes the ones before it: FreeDevice also asks for FMS mode, and both ask for a
// switch.
enum class Needs { Switch, FmsMode, FreeDevice };

// Runs the body when the needs are met; otherwise returns the code of the first check that fails,
// and leaves the caller's output untouched. With FMS mode off and an allegiance state of 1, a
// function that needs FreeDevice returns FICU_FMS_OFF and not FICU_BUSY.
int answer(const char* function, Needs needs, auto body)
{
    const Call call(function);
    if (call.fails)
        return call.code;
    // Has to come before the checks below, because cup() goes through this pointer.
    if (!currentSwitch())
        return NO_FICON_SWITCH;
    if (needs != Needs::Switch && !cup().managed)
        return FICU_FMS_OFF;
    if (needs == Needs::FreeDevice && cup().allegiance.state != 0)
        return FICU_BUSY;
    // A body without a result counts as success and gives 0; other bodies return their own code.
    if constexpr (std::is_void_v<decltype(body())>)
        return body(), 0;
    else
        return body();
}

// Lets a caller set the text and return the code in one statement. The length leaves out the
// terminating null: "Code page" gives 9.
int explain(FicuResponse* response, int code, const char* text)
{
    response->length = snprintf(response->text, sizeof response->text, "%s", text);
    return code;
}

// The model is asked first, so the port map is indexed only with ports that exist. Callers rely on
// this too: after a true result, model().ports.at(port) does not throw.
bool isMember(int port)
{
    return model().ports.contains(port) && currentSwitch()->ports.fc[port] & PortMap::MEMBER;
}

// Mainframes see only the beginning of a long name. Sent back, it does not cut the name.
void rename(std::string& name, std::string_view wanted)
{
    // A text shorter than the field cannot have been cut, so it replaces the name. A longer one is
    // ignored when the name begins with it. If the field had 4 bytes, "PORT" would leave "PORTAL"
    // as it is, but "POR" would replace it.
    if (wanted.size() < sizeof FicuConfiguration::Port::name || !name.starts_with(wanted))
        name = wanted;
}

// Shared by ficu_active_config_update and ficu_faf_activate. Ports from the given count on, and
// ports of other logical switches, keep their settings.
void apply(const FicuConfiguration& configuration, int ports)
{
    // An empty switch name means no change. Port names have no such test below, so an empty one
    // clears the name of the port.
    if (configuration.switchName[0])
        rename(currentSwitch()->name, mox::textOfField(configuration.switchName));
    // The count may be the portCount of a stored file, so it is limited here.
    for (int port = 0; port < std::min(ports, FICU_MAX_PORT); ++port) {
        if (!isMember(port))
            continue;
        const auto& wanted = configuration.ports[port];
        cup().prohibited[port] = wanted.pdcm;
        rename(model().ports.at(port).name, mox::textOfField(wanted.name));
        auto& flags = model().records.ports[port].flags;
        // Changes the one bit and keeps the other flags of the record.
        flags = wanted.blocked ? flags | PortRecord::DISABLED : flags & ~PortRecord::DISABLED;
        // Gets just the port number, so the new flag has to be in the model by now.
        updateLink(port);
    }
}

// Goes from the handle's number to a name, and from the name to the file. After ficu_faf_delete
// the name is still listed but the lookup gives null; a new file of that name makes the old handle
// work again. The pointer is into the map, so writing through it changes the stored file.
FicuConfiguration* openedFile(const FicuHandle& handle)
{
    if (handle.number < 0 || handle.number >= std::ssize(cup().openedFiles))
        return nullptr;
    const auto file = cup().files.find(cup().openedFiles[handle.number]);
    return file == cup().files.end() ? nullptr : &file->second;
}

template <typename Item>
Item* copyOf(const Item* items, size_t count)
{
    // The copy is made byte by byte, so Item has to be trivially copyable. It comes from malloc
    // and belongs to the receiver.
    return static_cast<Item*>(memcpy(malloc(sizeof(Item) * count), items, sizeof(Item) * count));
}

} // namespace

// Works without answer(), so a code can be put into words even when there is no current switch.
void ficu_error_tostring_r(int code, char* text, uint32_t size)
{
    constexpr mox::Word<> texts[] = {
        {"FMS mode is not enabled", FICU_FMS_OFF},
        {"Invalid parameter", FICU_BAD_PARAMETER},
        {"Not a FICON logical switch", NO_FICON_SWITCH},
        {"File not found", NO_SUCH_FILE},
        {"File already exists", FILE_EXISTS},
        {"Logical path not found", NO_SUCH_PATH},
        {"Out of memory", FICU_NO_MEMORY},
        {"Control device is busy", FICU_BUSY},
        {"Logical path is in the reset state", PATH_IS_RESET},
        {"Allegiance is not known", FICU_NO_ALLEGIANCE},
        {"Data not available", FICU_NO_DATA},
        {"FMS mode cannot be disabled", FICU_FMS_STAYS_ON},
        {"Invalid reporting path state", FICU_BAD_REPORTING_STATE},
    };
    snprintf(text, size, "%s", mox::wordOfValue(texts, code, "Unknown error"));
}

int ficu_appinit(FicuHandle* handle, FicuApplication application)
{
    return answer(__func__, Needs::Switch, [&] {
        *handle = usedMemory<FicuHandle>();
        // Here the number is the application, not an index into openedFiles as in the handles of
        // ficu_faf_open.
        handle->number = application;
    });
}

FicuResponse* ficu_create_generic_api_response(size_t)
{
    // Zeroed memory makes this a response with length 0 and an empty text until explain() fills
    // it.
    return Call(__func__).fails ? nullptr : static_cast<FicuResponse*>(calloc(1, sizeof(FicuResponse)));
}

int ficu_fmsmode_process(int, int mode, FicuClient, FicuResponse*)
{
    // Needs no more than a switch: if it asked for FMS mode, the mode could not be turned on here.
    return answer(__func__, Needs::Switch, [&]() -> int {
        // With virtual fabrics, FMS mode can be turned on only in a logical switch that is marked
        // for FICON. Turning it off is possible in the others too.
        if (mode && model().chassis.virtualFabrics && !currentSwitch()->ficon)
            return NO_FICON_SWITCH;
        cup().managed = mode != 0;
        return 0;
    });
}

int ficu_modereg_get(uint32_t* modes)
{
    return answer(__func__, Needs::Switch, [&] { *modes = cup().modes; });
}

int ficu_modereg_set(int32_t, const uint32_t* modes, int, FicuClient, FicuResponse*)
{
    return answer(__func__, Needs::FreeDevice, [&] { cup().modes = *modes; });
}

int ficu_MIHPTO_get(uint32_t* seconds)
{
    return answer(__func__, Needs::Switch, [&] { *seconds = 180; });
}

int ficu_codepage_get(uint32_t* page)
{
    return answer(__func__, Needs::FmsMode, [&] { *page = cup().codePage; });
}

int ficu_codepage_set(uint32_t page)
{
    return answer(__func__, Needs::FreeDevice, [&]() -> int {
        // A page outside the list leaves the present one in force: 1047 is accepted, 1048 gives
        // FICU_BAD_PARAMETER.
        if (std::ranges::count(codePages, page) == 0)
            return FICU_BAD_PARAMETER;
        cup().codePage = page;
        return 0;
    });
}

int ficu_codepage_getlist(uint32_t** list, int* count)
{
    // The inner assignment stores 5 in the caller's count and hands the same number to copyOf.
    return answer(__func__, Needs::FmsMode, [&] { *list = copyOf(codePages, *count = std::size(codePages)); });
}

int ficu_get_ualert_mode_ipc_call(FicuClient, FicuAlerts* alerts)
{
    return answer(__func__, Needs::Switch, [&] {
        // The entries are written in ascending order of alert type and no count is returned, so
        // the caller's array needs room for the whole map, which starts with three.
        auto* entry = alerts->entries;
        for (const auto& [type, enabled] : cup().alerts)
            *entry++ = {type, enabled, 0};
    });
}

int ficu_set_ualert_mode_ipc_call(uint32_t*, const FicuAlertRequest* request)
{
    return answer(__func__, Needs::FmsMode,
                  [&] { cup().alerts.at(request->type) = request->mode == FicuAlertRequest::ENABLE; });
}

int ficu_allegiance_get(FicuAllegiance* allegiance)
{
    return answer(__func__, Needs::FmsMode, [&] {
        *allegiance = usedMemory<FicuAllegiance>();
        allegiance->state = cup().allegiance.state;
        allegiance->startTime = cup().allegiance.startTime;
    });
}

int ficu_allegiance_reset()
{
    // State 0 is what lets functions with Needs::FreeDevice through again. The reset itself must
    // not need a free device, or a busy one could not be released.
    return answer(__func__, Needs::FmsMode, [] { cup().allegiance = {0, timeBaseInMilliseconds()}; });
}

int ficu_pdcm_get(int first, FicuPdcm* rows, int count)
{
    return answer(__func__, Needs::FmsMode, [&] {
        // The rows start at the first port asked for: with first 8 and count 4, rows[3] is port
        // 11. A port without a mask gets an empty entry in the map.
        for (int i = 0; i < count; ++i)
            rows[i] = cup().prohibited[first + i];
    });
}

int ficu_pblocked_get(int first, uint8_t* blocked, int count)
{
    return answer(__func__, Needs::FmsMode, [&] {
        // A port that is not a member reads as not blocked. The membership test has to come first,
        // as it guards the access to the port record.
        for (int i = 0; i < count; ++i)
            blocked[i] = isMember(first + i) && model().records.ports[first + i].flags & PortRecord::DISABLED;
    });
}

int ficu_portGetAllNames(FicuPortNames* names)
{
    return answer(__func__, Needs::FmsMode, [&] {
        for (int port = 0; port < FICU_MAX_PORT; ++port) {
            // Ports that are not members still get their number, but their name field is not
            // written. The copy of a name is cut to the field and adds no terminating null, so the
            // table has to be zeroed by the caller.
            names->entries[port].port = port;
            if (isMember(port))
                model().ports.at(port).name.copy(names->entries[port].name, sizeof(FicuConfiguration::Port::name));
        }
    });
}

int ficu_portSetNameByArea(int area, const char* name)
{
    const int code = answer(__func__, Needs::FreeDevice, [&]() -> int {
        if (!isMember(area))
            return FICU_BAD_PARAMETER;
        rename(model().ports.at(area).name, name);
        return 0;
    });
    // answer() knows one code for a busy device, but this function reports its own, so the code is
    // exchanged afterwards.
    return code == FICU_BUSY ? FICU_PORT_BUSY : code;
}

int ficu_GetSwitchName(int, char name[32])
{
    return answer(__func__, Needs::FmsMode, [&] { snprintf(name, 32, "%s", currentSwitch()->name.c_str()); });
}

int ficu_active_config_update(const FicuConfiguration* configuration, FicuResponse*)
{
    // Takes the count from the switch, whereas ficu_faf_activate takes it from the file.
    return answer(__func__, Needs::FreeDevice, [&] { apply(*configuration, get_max_phy_port()); });
}

int ficu_faf_getlist(char*** names, int* count)
{
    // One pointer more than there are files: the list ends with null, and it is a real allocation
    // even without files. The names are separate copies, independent of later changes to the map.
    return answer(__func__, Needs::FmsMode, [&] {
        *names = static_cast<char**>(calloc(cup().files.size() + 1, sizeof(char*)));
        *count = 0;
        for (const auto& [name, file] : cup().files)
            (*names)[(*count)++] = strdup(name.c_str());
    });
}

int ficu_faf_open(const char* name, FicuHandle* handle)
{
    return answer(__func__, Needs::FmsMode, [&]() -> int {
        if (!cup().files.contains(name))
            return NO_SUCH_FILE;
        auto& opened = cup().openedFiles;
        *handle = usedMemory<FicuHandle>();
        // A name that was opened before gets its old number. Otherwise find() gives the size,
        // which is the index that the new entry then takes: with "IPL" and "A" listed, "IPL" gives
        // 0 and "B" gives 2.
        handle->number = int32_t(std::ranges::find(opened, name) - opened.begin());
        if (handle->number == std::ssize(opened))
            opened.emplace_back(name);
        return 0;
    });
}

int ficu_faf_read(FicuHandle* handle, FicuConfiguration** configuration)
{
    return answer(__func__, Needs::FmsMode, [&]() -> int {
        const auto* file = openedFile(*handle);
        *configuration = file ? copyOf(file, 1) : nullptr;
        return file ? 0 : NO_SUCH_FILE;
    });
}

// Replaces the whole record, its fileName included, but the file stays under the name with which
// it was opened. Nothing is stored when a check fails.
int ficu_faf_write(FicuHandle* handle, const FicuConfiguration* configuration, FicuResponse* response)
{
    return answer(__func__, Needs::FreeDevice, [&]() -> int {
        auto* file = openedFile(*handle);
        if (!file)
            return NO_SUCH_FILE;
        if (std::ranges::count(codePages, configuration->codePage) == 0)
            return explain(response, FICU_BAD_PARAMETER, "Code page");
        *file = *configuration;
        return 0;
    });
}

int ficu_faf_activate(const char* name, FicuResponse*)
{
    return answer(__func__, Needs::FreeDevice, [&]() -> int {
        if (!cup().files.contains(name))
            return NO_SUCH_FILE;
        const auto& file = cup().files.at(name);
        apply(file, static_cast<int>(file.portCount));
        return 0;
    });
}

int ficu_faf_create(const char* name)
{
    return answer(__func__, Needs::FreeDevice, [&]() -> int {
        FicuConfiguration file{.codePage = cup().codePage};
        // Leaves room for the terminating null that strcpy adds.
        if (strlen(name) >= sizeof file.fileName)
            return FICU_BAD_PARAMETER;
        strcpy(file.fileName, name);
        // An existing file of that name is kept as it is, since emplace does not overwrite.
        return cup().files.emplace(name, file).second ? 0 : FILE_EXISTS;
    });
}

int ficu_faf_delete(const char* name)
{
    // The name stays in openedFiles, so the numbers of other handles do not shift.
    return answer(__func__, Needs::FreeDevice, [&] { return cup().files.erase(name) ? 0 : NO_SUCH_FILE; });
}

int ficu_lp_info_get_ipc_call(FicuClient, uint32_t* length, void** table)
{
    return answer(__func__, Needs::Switch, [&] {
        mox::RecordWriter bytes;
        // Records start at byte 60, after the header. One takes 4 + 4 + 8 + 1 + 1 + 6 = 24 bytes,
        // so the second starts at byte 84.
        bytes.at(60);
        uint32_t count = 0;
        // Paths whose device is not logged in are left out. The increment in the condition runs
        // only for the others and is never 0, so it counts without deciding anything.
        for (const auto& path : cup().paths)
            if (const Device* device = deviceAt(path.portAddress); device && ++count)
                bytes.u32(device->portId).u32(path.channelImage).skip(8).u8(path.state).u8(path.reporting).skip(6);
        // The count is known only after the loop, so it is put into the header last.
        bytes.at(8).u32(count);
        *length = static_cast<uint32_t>(bytes.size());
        *table = copyOf(bytes.str().data(), bytes.size());
    });
}

int ficu_lp_reporting_path_set_ipc_call(uint32_t* length, const void* request)
{
    return answer(__func__, Needs::FreeDevice, [&]() -> int {
        mox::RecordReader reader(request, *length);
        // The link address is the word without its low byte: 0x00010500 gives 0x0105. The image is
        // the word that follows, at byte 16.
        const uint32_t linkAddress = reader.at(12).u32() >> 8, image = reader.u32();
        const auto chosen = std::ranges::find_if(cup().paths, [&](const LogicalPath& path) {
            const Device* device = deviceAt(path.portAddress);
            return device && device->portId >> 8 == linkAddress && path.channelImage == image;
        });
        if (chosen == cup().paths.end())
            return NO_SUCH_PATH;
        if (chosen->state == LogicalPath::RESET)
            return PATH_IS_RESET;
        // The former current path becomes primary before the chosen one becomes current. In the
        // reverse order the chosen path would be demoted at once. This way it also works for a
        // path that is current already.
        for (auto& path : cup().paths)
            path.reporting = path.reporting == LogicalPath::CURRENT ? LogicalPath::PRIMARY : path.reporting;
        chosen->reporting = LogicalPath::CURRENT;
        return 0;
    });
}

void ficu_get_oper_state_desc(uint8_t state, char* text, int size)
{
    // Any state other than RESET reads as operational, 0 included.
    snprintf(text, size, "%s", state == LogicalPath::RESET ? "Reset" : "Oper");
}

void ficu_get_rpt_path_state_desc(uint8_t state, char* text, int size)
{
    snprintf(text, size, "%s",
             state == LogicalPath::CURRENT   ? "Current"
             : state == LogicalPath::PRIMARY ? "Primary"
                                             : "NA");
}
