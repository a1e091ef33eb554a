// Reads Zorvant_Chassis. Data that several properties share is read first, whichever of them are requested. If that
// fails, no property gets a value.
#include <ctime>
#include <mutex>

#include <sys/statfs.h>

#include <mox/chassis.h>

#include "platform/log.h"
#include "platform/switch/clock.h"
#include "platform/switch/em_objects.h"
#include "platform/switch/hardware.h"
#include "platform/switch/system_module.h"
#include "platform/switch/wwn.h"
#include "platform/system/paths.h"
#include "platform/system/uptime.h"
#include "platform/text/numbers.h"
#include "platform/text/values.h"
#include "providers/chassis/chassis_commands.h"
#include "providers/chassis/classes.h"
#include "providers/chassis/hardware.h"
#include "providers/chassis/product_names.h"
#include "providers/common/fc_router_state.h"
#include "providers/common/flag_answer.h"
#include "tarix/chassis_services.h"
#include "tarix/fup_status.h"
#include "tarix/ls.h"
#include "tarix/md.h"
#include "tarix/banner.h"
#include "tarix/switch.h"
#include "tarix/usbstorage.h"

using namespace mox;

char roname[32];
char reg_org_date[9];
int32_t rc_ron;

namespace {

// ---- Data that is read before the first property

struct Registration {
    int32_t status;
    std::string name;
    std::string date = "N/A";
};

Registration readRegistration()
{
    const OpenModule system;
    if (!system.opened)
        return {-1, "RON not available"};
    if (!sysCfgIsSlotBased(system.module))
        return {-2, "RON not supported"};
    char stored[sizeof roname] = "";
    const int status = hil_ronGet(system.module, stored);
    const std::string_view text = textOfField(stored);
    if (text.empty())
        return {-3, "RON not set"};

    constexpr size_t dateDigits = 4; // YYMM
    constexpr const char* months[] = {"jan", "feb", "mar", "apr", "may", "jun",
                                      "jul", "aug", "sep", "oct", "nov", "dec"};
    if (text.size() < dateDigits)
        return {status, std::string(text)};
    Registration registration{status, std::string(text.substr(0, text.size() - dateDigits))};
    const auto year = parseNumber(text.substr(text.size() - dateDigits, 2), 0);
    const auto month = parseNumber<size_t>(text.substr(text.size() - 2), 0, std::size(months) - 1);
    if (year && month)
        registration.date = format("%s 20%02d", months[*month], *year);
    return registration;
}

// Reads the registration and updates the exported variables. Each Get uses its own copy, since several can run at the
// same time.
Registration refreshRegistration()
{
    static std::mutex mutex;
    auto registration = readRegistration();
    if (registration.status != 0)
        MOX_LOG(Info, "get_ron failed: %d", registration.status);
    const std::lock_guard lock(mutex);
    copyText(roname, registration.name);
    copyText(reg_org_date, registration.date);
    rc_ron = registration.status;
    return registration;
}

// Reads the data of the chassis, which is on the first WWN card. Empty if it cannot be read.
EmSupplierData readSupplierData()
{
    EmSupplierData data{};
    data.objectClass = EM_CLASS_WWN_CARD;
    data.unit = 1;
    return em_GetSuppData(&data) == 0 ? data : EmSupplierData{};
}

std::string readUpdateDate()
{
    int count = 0;
    if (em_GetInventoryCount(&count) != 0 || count <= 0)
        return "";
    std::vector<EmFru> units(static_cast<size_t>(count));
    if (em_GetInventoryFruInfo(units.data(), count) != 0)
        return "";
    const auto card = std::find_if(units.rbegin(), units.rend(), [](const EmFru& unit) {
        return unit.objectClass == EM_CLASS_WWN_CARD && unit.unit == 1;
    });
    return card == units.rend() ? "" : paddedDate(card->header.updated);
}

EmChassisObject readChassis(const ObjectRequest& request)
{
    EmChassisObject chassis{};
    if (const int32_t status = mox_getEmChassisObject(chassis))
        request.refuse(applicationError(status, "failed to get inventory data"));
    return chassis;
}

struct ChassisGet : PropertyGet {
    using PropertyGet::PropertyGet;

    // Progress of the collection of support data, or NULL if none is running.
    const SupportSaveProgress* supportSave()
    {
        if (!collecting)
            collecting = ss_get_progress(&progress) != -1;
        return *collecting ? &progress : nullptr;
    }

    // The order matters: it decides which failure a client sees first.
    const int32_t model = sysconModel();
    const EmSupplierData supplier = readSupplierData();
    const std::string updateDate = readUpdateDate();
    const EmChassisObject chassis = readChassis(*this);
    const IdleTimeouts timeouts = readIdleTimeouts(*this);
    const Registration registration = refreshRegistration();
    const SystemLoad load = readSystemLoad(*this);
    const MemoryFigures memory = readMemoryFigures(*this);

private:
    std::optional<bool> collecting;
    SupportSaveProgress progress{};
};

// ---- Identity

void getName(ChassisGet& get)
{
    char name[chassisNameSize] = "";
    if (const int status = ipAdmChassisNameGet(name))
        return showUnread(get, applicationError(status, "failed to get chassis name"));
    get.value(textOfField(name));
}

void getWwn(ChassisGet& get)
{
    Wwn wwn = std::to_array(get.chassis.wwn);
    if (const int status = wwn[0] == 0 ? em_GetSwitchWWN(-1, wwn.data()) : 0)
        return showUnread(get, monitorError(status, "failed to get chassis wwn"));
    get.value(wwnText(wwn.data()));
}

void getSerialNumber(ChassisGet& get)
{
    get.value(textOfField(get.supplier.serialNumber));
}

void getFactorySerialNumber(ChassisGet& get)
{
    constexpr size_t length = 12;
    char number[64] = "";
    get.value(em_GetChassisSN(number, sizeof number) == 0 ? textOfField(number).substr(0, length) : "get failed");
}

void getEntitlementSerialNumber(ChassisGet& get)
{
    constexpr int32_t entitledBySupplierNumber[] = {62, 77, 141, 142};
    if (std::ranges::count(entitledBySupplierNumber, get.model))
        getSerialNumber(get);
    else
        getFactorySerialNumber(get);
}

template <std::string Registration::*field>
void getRegistration(ChassisGet& get)
{
    valueOrUnsupported(get, !isPizzaBoxType(get.model), get.registration.*field);
}

void getPartNumber(ChassisGet& get)
{
    char number[28] = "";
    get.value(em_GetOnePNSN(-1, 0, number, sizeof number) == 0 ? textOfField(number) : "");
}

template <auto field>
void getVendorText(ChassisGet& get)
{
    if (const auto text = textOfField(get.supplier.*field); get.isRest() && !beginsBlank(text))
        get.value(text);
}

void getProductName(ChassisGet& get)
{
    constexpr size_t longest = 254;
    const char* name = product_name();
    get.value(strToLowerCase(cutText(name ? name : "", longest)));
}

void getSlots(ChassisGet& get)
{
    get.value(mox_getNumOfSlots());
}

void getBackplaneRevision(ChassisGet& get)
{
    const OpenModule system;
    HardwareService request{.command = HardwareService::BACKPLANE_REVISION};
    const bool known = system.opened && sysCtrlHWService(system.module, &request) == 0 && request.result != -1;
    valueOrUnsupported(get, known, format("0x%X", request.result));
}

// ---- Features

void getVfEnabled(ChassisGet& get)
{
    showFlag(get, VF_ENABLED(), "failed to get the virtual fabric mode");
}

void getVfSupported(ChassisGet& get)
{
    showFlag(get, VF_SUPPORTED(), "failed to get the support of virtual fabrics");
}

// Answers for an Access Gateway, which has no FC routing: an error if this is the request's first property, else no
// value.
bool answeredAsGateway(ChassisGet& get)
{
    if (!inAccessGatewayMode())
        return false;
    if (get.property == get.instance.properties.front().get())
        get.report(applicationError(-1, "FCR not supported in AG mode"));
    else
        get.unsupported();
    return true;
}

void getFcrEnabled(ChassisGet& get)
{
    if (answeredAsGateway(get))
        return;
    if (!showFcRouterState(get))
        get.unsupported();
}

void getFcrSupported(ChassisGet& get)
{
    if (!answeredAsGateway(get))
        get.value(hasFcRouter());
}

template <int32_t SupportSaveProgress::*files>
void getSupportSaveFiles(ChassisGet& get)
{
    const auto* progress = get.supportSave();
    get.value(progress ? progress->*files : 0);
}

void getEnabled(ChassisGet& get)
{
    get.value(true); // beside an error, plain replies show this. Sent back, a 0 would disable the chassis
    showFlag(get, fchassisStatusGet(), "failed to get chassis status", false);
}

void getMessageOfTheDay(ChassisGet& get)
{
    char banner[1024] = "";
    if (const int status = secBannerGet(banner, sizeof banner, getMySwitch(), BANNER_OF_THE_DAY))
        return showUnread(get,
                          platformError(status, "Error in getting motd banner message", MOX_ERROR, MOX_AREA_SECURITY));
    get.value(firstLineOf(textOfField(banner)));
}

template <auto field>
void getTimeout(ChassisGet& get)
{
    const auto minutes = get.timeouts.*field;
    get.value(minutes.value_or(unknownTimeout));
    if (!minutes)
        showUnread(get, libraryError(MOX_NOT_FOUND, "failed to get idle timeout"));
}

void getUsbSpace(ChassisGet& get)
{
    char folder[usbPathSize] = "";
    if (usbstorage_init("root", folder) != 0)
        return get.unsupported();
    struct statfs space {};
    const bool known = statfs(path(textOfField(folder)).c_str(), &space) == 0 && space.f_blocks > 0;
    usbstorage_exit();
    valueOrUnsupported(get, known, known ? uint64_t{space.f_bavail} * 100 / space.f_blocks : 0);
}

void getTcpTimeoutLevel(ChassisGet& get)
{
    if (const auto level = mox_GetTcpTimeoutLevel(get))
        get.value(*level);
    else
        get.stop(failure(-1, {}, CHASSIS_TCPTIMEOUTLEVEL));
}

// ---- The control processor

void getDate(ChassisGet& get)
{
    const time_t now = switchTime();
    tm local{};
    char text[99] = "";
    tzset(); // the time zone may have changed
    if (localtime_r(&now, &local))
        strftime(text, sizeof text, "%m/%d/%Y-%T", &local);
    get.value(text);
}

void getUpTime(ChassisGet& get)
{
    get.value(getsysUptime(SINCE_START));
}

void getUsers(ChassisGet& get)
{
    get.value(get.load.users);
}

template <size_t period>
void getLoad(ChassisGet& get)
{
    get.value(get.load.averages[period]);
}

template <MemoryFigure figure>
void getMemory(ChassisGet& get)
{
    get.value(get.memory[figure]);
}

constexpr PropertyRule<ChassisGet> rules[] = {
    {CHASSIS_TAG, [](ChassisGet& get) { get.value(wwnText(get.chassis.wwn)); }},
    {CHASSIS_CREATIONCLASSNAME, [](ChassisGet& get) { get.value("Zorvant_Chassis"); }},
    {CHASSIS_ELEMENTNAME, getName},
    {CHASSIS_CHASSISWWN, restOnly<getWwn>},
    {CHASSIS_CHASSISPACKAGETYPE, [](ChassisGet& get) { get.value(get.chassis.packageType); }},
    {CHASSIS_SERIALNUMBER, getSerialNumber},
    {CHASSIS_FACTORYSERIALNUMBER, restOnly<getFactorySerialNumber>},
    {CHASSIS_ENTITLEMENTSERIALNUM, restOnly<getEntitlementSerialNumber>},
    {CHASSIS_MANUFACTURER, [](ChassisGet& get) { get.value(get.isRest() ? +companyName : +formerCompanyName); }},
    {CHASSIS_REGISTEREDORGANIZATIONNAME, getRegistration<&Registration::name>},
    {CHASSIS_ORGANIZATIONREGISTRATIONDATE, getRegistration<&Registration::date>},
    {CHASSIS_MODEL, [](ChassisGet& get) { get.value(textOfField(get.chassis.model)); }},
    {CHASSIS_PARTNUMBER, getPartNumber},
    {CHASSIS_MAXNUMBEROFMODULES, [](ChassisGet& get) { get.value(get.chassis.modules); }},
    {CHASSIS_MANUFACTUREDATE, [](ChassisGet& get) { get.value(textOfField(get.chassis.manufactureDate)); }},
    {CHASSIS_VERSION, [](ChassisGet& get) { get.value(textOfField(get.chassis.version)); }},
    {CHASSIS_UPDATEDATE, [](ChassisGet& get) { get.value(get.updateDate); }},
    {CHASSIS_BEACON, [](ChassisGet& get) { showFlag(get, fchassisBeaconGet(), "chassisBeaconGet failed"); }},
    {CHASSIS_ISVFENABLED, getVfEnabled},
    {CHASSIS_VFENABLED, restOnly<getVfEnabled>},
    {CHASSIS_ISVFSUPPORTED, getVfSupported},
    {CHASSIS_VFSUPPORTED, restOnly<getVfSupported>},
    {CHASSIS_FCRENABLED, getFcrEnabled},
    {CHASSIS_FCRSUPPORTED, getFcrSupported},
    {CHASSIS_MAXLOGICALSWITCHES, [](ChassisGet& get) { get.value(get_max_switches()); }},
    {CHASSIS_MAXNUMOFBLADES, restOnly<getSlots>},
    {CHASSIS_VENDORVERSION, getVendorText<&EmSupplierData::vendorRevision>},
    {CHASSIS_VENDORPARTNUMBER, getVendorText<&EmSupplierData::vendorPartNumber>},
    {CHASSIS_VENDORSERIALNUMBER, getVendorText<&EmSupplierData::vendorSerialNumber>},
    {CHASSIS_MODELNUMBER, restOnly<getProductName>},
    {CHASSIS_CHASSISENABLED, getEnabled},
    {CHASSIS_SUPPORTSAVESTATUSLEFT, getSupportSaveFiles<&SupportSaveProgress::remaining>},
    {CHASSIS_SUPPORTSAVESTATUSUPLOADED, getSupportSaveFiles<&SupportSaveProgress::uploaded>},
    {CHASSIS_SUPPORTSAVEINPROGRESS, [](ChassisGet& get) { get.value(get.supportSave() != nullptr); }},
    {CHASSIS_FRAMELOGOPCODE, [](ChassisGet& get) { get.value(UINT32_MAX); }}, // this setting cannot be read
    {CHASSIS_PELKENABLED, [](ChassisGet& get) { get.value(is_pelk_enabled() != 0); }},
    {CHASSIS_ISCHASSISENABLED, restOnly<getEnabled>},
    {CHASSIS_STATSCLEAR, [](ChassisGet& get) { get.value(noStatistics); }},
    {CHASSIS_SHELLTIMEOUT, getTimeout<&IdleTimeouts::shell>},
    {CHASSIS_SSHSESSIONTIMEOUT, getTimeout<&IdleTimeouts::session>},
    {CHASSIS_MESSAGEOFTHEDAY, getMessageOfTheDay},
    {CHASSIS_DATE, restOnly<getDate>},
    {CHASSIS_USBDEVICEENABLED, [](ChassisGet& get) { showFlag(get, usbstorage_status(), "failed to get usb status"); }},
    {CHASSIS_USBAVAILABLESPACE, getUsbSpace},
    {CHASSIS_TCPTIMEOUTLEVEL, restOnly<getTcpTimeoutLevel>},
    {CHASSIS_SYSTEMUPTIME, restOnly<getUpTime>},
    {CHASSIS_USERSESSIONS, restOnly<getUsers>},
    {CHASSIS_ONEMINUTELOADAVERAGE, restOnly<getLoad<0>>},
    {CHASSIS_FIVEMINUTESLOADAVERAGE, restOnly<getLoad<1>>},
    {CHASSIS_FIFTEENMINUTESLOADAVERAGE, restOnly<getLoad<2>>},
    {CHASSIS_TOTALMEM, restOnly<getMemory<TOTAL_MEMORY>>},
    {CHASSIS_USEDMEM, restOnly<getMemory<USED_MEMORY>>},
    {CHASSIS_FREEMEM, restOnly<getMemory<FREE_MEMORY>>},
    {CHASSIS_SHAREDMEM, restOnly<getMemory<SHARED_MEMORY>>},
    {CHASSIS_BUFFCACHEMEM, restOnly<getMemory<CACHE_MEMORY>>},
    {CHASSIS_AVAILMEM, restOnly<getMemory<AVAILABLE_MEMORY>>},
    {CHASSIS_BACKPLANEREVISIONNUMBER, restOnly<getBackplaneRevision>},
};

} // namespace

int32_t get_ron()
{
    try {
        return refreshRegistration().status;
    } catch (...) {
        return -1;
    }
}

MOX_Result mox::mox_GetChassisInstance(MOX_Session* session, const uint8_t*, MOX_Instance* instance)
{
    ChassisGet get(session, *instance);
    return getProperties(get, rules);
}
