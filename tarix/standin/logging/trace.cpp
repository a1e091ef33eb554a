#include "tarix/trace.h"

#include <cstring>
#include <ctime>

#include "tarix/ham.h"
#include "tarix/standin/call.h"
#include "tarix/standin/logging/logs.h"
#include "tarix/standin/mgmt/host_names.h"
#include "tarix/standin/presets.h"
#include "tarix/standin/logging/trace_dumps.h"

using namespace tarix;

namespace {

constexpr int refused = -1;

TraceDumps& dumps()
{
    return model().part<TraceDumps>();
}

TraceUpload& upload()
{
    return model().part<TraceUpload>();
}

bool hasDump(int slot)
{
    const auto found = dumps().bySlot.find(slot);
    return found != dumps().bySlot.end() && found->second.time != 0;
}

// Returns the end of the file names that trace_get_dump_file_name makes.
std::string endOfFileName(int slot)
{
    return "-S" + std::to_string(slot) + ".dmp";
}

// Finds the slot of a dump by its file name. Any other name means the dump of this processor.
int slotOfFile(std::string_view file)
{
    for (const auto& [slot, dump] : dumps().bySlot)
        if (file.ends_with(endOfFileName(slot)))
            return slot;
    return getThisCPSlot();
}

// Runs a step that returns whether it succeeded, and returns a status.
int attempt(const char* function, auto step)
{
    const Call call(function);
    return call.fails ? call.code : step() ? 0 : refused;
}

const PresetShare share(Stage::Settings, [](Preset) {
    upload() = {"192.0.2.30", "support", "Trace-Pass1", "/dumps", "scp", 0, false, 1, {}};
});

} // namespace

void trace_mgmt_init()
{
}

int trace_dump_get_status(TraceDumpStatus* slots, int count)
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    for (int slot = 0; slot < count; slot++) {
        const auto found = model().part<TraceDumps>().bySlot.find(slot);
        slots[slot] = found == model().part<TraceDumps>().bySlot.end() ? TraceDumpStatus{} : found->second;
    }
    return 0;
}

char* trace_get_dump_file_name(const char* switchName, int slot)
{
    const Call call(__func__);
    if (call.fails || !hasDump(slot))
        return nullptr;
    return strdup((switchName + endOfFileName(slot)).c_str());
}

int trace_dump_all(int slot, int, const char*, int, int)
{
    return attempt(__func__, [&] {
        dumps().bySlot[slot] = {static_cast<uint32_t>(time(nullptr)), 0};
        return true;
    });
}

int trace_dump_remove(int slot)
{
    return attempt(__func__, [&] { return hasDump(slot) && dumps().bySlot.erase(slot); });
}

int trace_ftp_get(char* host, char* user, char* password, char* directory, char* protocol, uint32_t* port)
{
    return attempt(__func__, [&] {
        const auto give = [](char* out, const std::string& text) { snprintf(out, traceTextSize, "%s", text.c_str()); };
        give(host, upload().host);
        give(user, upload().user);
        give(password, upload().password);
        give(directory, upload().directory);
        give(protocol, upload().protocol);
        *port = upload().port;
        return true;
    });
}

int trace_set_protocol(const char* host, const char* user, const char* password, const char* directory,
                       const char* protocol, uint32_t port)
{
    return attempt(__func__, [&] {
        const bool clears = !*host && !*user && !*password && !*directory;
        if (!clears && (!isHostOrAddress(host) || !*user || !*directory))
            return false;
        auto& stored = upload();
        stored.host = host;
        stored.user = user;
        stored.password = password;
        stored.directory = directory;
        stored.port = port;
        if (protocol)
            stored.protocol = protocol;
        for (char& letter : stored.protocol)
            letter = static_cast<char>(tolower(letter));
        return true;
    });
}

int trace_verify_ip(const char* host)
{
    return attempt(__func__, [&] { return isHostOrAddress(host); });
}

int trace_ftp_enable_get(int* automatic)
{
    return attempt(__func__, [&] {
        *automatic = upload().automatic;
        return true;
    });
}

int trace_ftp_enable_set(int automatic)
{
    return attempt(__func__, [&] {
        upload().automatic = automatic != 0;
        return true;
    });
}

int trace_ftp_check_get(int* interval)
{
    return attempt(__func__, [&] {
        *interval = upload().checkInterval;
        return true;
    });
}

int trace_ftp_check_set(int interval)
{
    return attempt(__func__, [&] {
        upload().checkInterval = interval;
        return true;
    });
}

int trace_ftp_dump(const char* host, const char* user, const char*, const char* file, const char* directory)
{
    return attempt(__func__, [&] {
        const int slot = slotOfFile(file);
        if (!*host || !hasDump(slot))
            return false;
        upload().uploaded.push_back(std::string(user) + '@' + host + ':' + directory + '/' + file);
        dumps().bySlot[slot] = {0, TRACE_UPLOADED};
        return true;
    });
}

int trace_trigger_get(int slot, uint32_t ids[traceTriggerLimit], int* count)
{
    return attempt(__func__, [&] {
        *count = static_cast<int>(std::ranges::copy(dumps().triggers[slot], ids).out - ids);
        return true;
    });
}

int trace_trigger_set(int slot, const char* message)
{
    return attempt(__func__, [&] {
        const auto* found = findMessage(message);
        auto& triggers = dumps().triggers[slot];
        if (!found || triggers.size() >= traceTriggerLimit)
            return false;
        triggers.insert(found->id);
        return true;
    });
}

int trace_trigger_remove(int slot, const char* message)
{
    return attempt(__func__, [&] {
        const auto* found = findMessage(message);
        return found && dumps().triggers[slot].erase(found->id);
    });
}

int trace_trigger_remove_all(int slot)
{
    return attempt(__func__, [&] {
        dumps().triggers.erase(slot);
        return true;
    });
}

int get_secure_ftp()
{
    return Call(__func__).code;
}
