/*
 * Changes and reads back the configuration of ports, and turns result codes into text. A setting
 * lives either as bits in the configuration words of a port or as a field of its PortSettings, and
 * some functions write both. Most functions hand a lambda to configure, which supplies the port,
 * and the lambda's result says how it went. Setters either merge the results of their single
 * changes with anyChange or return 0 whether or not something changed. Where a setting bears on
 * the link, updateLink follows once the bits are in place.
 */
#include "tarix/port_config.h"

#include <cstdio>

#include "platform/text/words.h"
#include "tarix/standin/ports/configure.h"

using namespace tarix;
using namespace tarix::ports;

namespace {

// Codes without a text of their own are told apart by sign: below zero nothing was changed,
// otherwise the setting is waiting to take effect.
const char* textOf(int code)
{
    constexpr mox::Word<> texts[] = {
        {"The port does not exist", noSuchPort},
        {"The value is not valid", invalidValue},
        {"This port does not support the setting", notSupported},
        {"These settings cannot be given together", notTogether},
    };
    return mox::wordOfValue(texts, code,
                            code < 0 ? "The port configuration was not changed" : "The setting is not in effect yet");
}

// Ties a speed code to its rate and to the capability a port needs for it. The code is not the
// rate: code 5 means 8 Gbit/s and code 17 means 32.
struct Speed {
    int code;
    int gigabits;
    PortBits capability;
};

constexpr Speed speeds[] = {
    {1, 1, PortCapability::speed1},    {2, 2, PortCapability::speed2},    {3, 3, PortCapability::speed3},
    {4, 4, PortCapability::speed4},    {5, 8, PortCapability::speed8},    {6, 10, PortCapability::speed10},
    {7, 16, PortCapability::speed16},  {17, 32, PortCapability::speed32}, {20, 40, PortCapability::speed40},
    {22, 53, PortCapability::speed50}, {23, 64, PortCapability::speed64}, {6, 10, PortCapability::speed10InOctet}};

// The speed in Gbit/s for a code, or 0 if the port does not have this speed.
int gigabitsOf(const Port& port, int speedCode)
{
    // A code may have more than one row. For code 6 a port without speed10 falls through to the
    // last row, where speed10InOctet gives 10 as well. Stopping at the first matching code would
    // lose that case.
    for (const auto& [code, gigabits, capability] : speeds)
        if (code == speedCode && can(port, capability))
            return gigabits;
    return 0;
}

} // namespace

void portCfgFailureMsg(int code, int, char* text, int size)
{
    const Call call(__func__);
    // The text is written whether or not the call fails. It is cut to fit the size, including its
    // end mark.
    snprintf(text, size, "%s", textOf(code));
}

void portCfgGetReturnStr(int, int, int code, PortConfigText* out, int)
{
    const Call call(__func__);
    // The code is handed back even when the call fails, and then the text is empty.
    out->code = code;
    snprintf(out->text, sizeof out->text, "%s", call.fails ? "" : textOf(code));
}

int convertCliErrToRestErr(int code)
{
    // Three codes are translated and the others pass through, so 0 stays 0.
    switch (code) {
    case -161:
        return -227;
    case -185:
        return -229;
    case -201:
        return -228;
    default:
        return code;
    }
}

int portCfgCalcBufferInfo(int port, int distance, int speed, int, PortBufferNeeds* out, int)
{
    constexpr int longest = 10'000;
    constexpr int fastest = 64;
    // A negative distance or speed means "take the port's own value". The upper limits are tested
    // on the arguments, before such values are filled in.
    return configure(__func__, port, [&](const Port& found) {
        if (distance > longest || speed > fastest)
            return notTogether;
        // At 1 Gbit/s a frame of 2 kB is about 4 km long. Its credit has to come back, so 2 km take one buffer.
        const int km = distance < 0 ? found.part<PortSettings>().distance : distance;
        // For 10 km at 16 Gbit/s this gives 10 * 16 / 2 + 6 = 86 buffers, and 4096 - 86 = 4010
        // remain. At 10,000 km and 64 Gbit/s the need is 320,006, so the remainder is held at 0
        // instead of going negative.
        const int buffers = km * (speed < 0 ? found.speed : speed) / 2 + 6;
        *out = {buffers, std::max(4096 - buffers, 0)};
        return 0;
    });
}

int portCfgReadDisableReason(int port, char text[256])
{
    return configure(__func__, port, [&](const Port& found) {
        // The buffer takes 255 characters and the end mark, and longer reasons are cut.
        snprintf(text, 256, "%s", found.part<PortSettings>().disableReason.c_str());
        return 0;
    });
}

int portCfgWriteDisableReason(int port, const char* text)
{
    return configure(__func__, port, [&](Port& found) {
        // Stores the words alone. The reason code in the port's record stays as it is, unlike in
        // portSetDisableReason.
        found.part<PortSettings>().disableReason = text;
        return 0;
    });
}

int portCfgMirrorPort(int port, int mirror, int analytics)
{
    return configure(__func__, port, [&](Port& found) {
        // Both bits are set as arguments of one call, so the second is written even when the first
        // has already changed.
        return anyChange(setBits(found, PortConfig::mirror, mirror != 0),
                         setBits(found, PortConfig::analytics, analytics != 0));
    });
}

int portCfgIsAnyPortAnalyticsPort()
{
    const Call call(__func__);
    if (call.fails)
        return call.code;
    constexpr auto analytics = PortConfig::analytics;
    // Looks at the ports of the whole model, whichever switch owns them, and stops at the first
    // hit.
    for (const auto& [number, port] : model().ports)
        if (port.configuration[analytics.word] & analytics.mask)
            return 1;
    return 0;
}

int portCfgSetEport(int port, int value, int)
{
    return configure(__func__, port, [&](Port& found) {
        // The value packs two switches: bit 0 disables the E_Port role and bit 1 locks it, so 3
        // does both and 0 clears both. The link is updated last, so that it is worked out from the
        // new bits.
        setBits(found, PortConfig::eportDisabled, (value & 1) != 0);
        setBits(found, PortConfig::eportLocked, (value & 2) != 0);
        updateLink(port);
        return 0;
    });
}

int portCfgLport(int port, int lock, int option, int mode)
{
    return configure(__func__, port, [&](Port& found) {
        setBits(found, PortConfig::loopLocked, lock != 0);
        setBits(found, PortConfig::loopOption, option != 0);
        // Two bits hold the mode: 1 sets both, 2 just the low one, 99 just the high one, and other
        // values clear both.
        setBits(found, PortConfig::loopModeLow, mode == 1 || mode == 2);
        setBits(found, PortConfig::loopModeHigh, mode == 1 || mode == 99);
        return 0;
    });
}

int portCfgGportAudit(int port, int lock)
{
    return configure(__func__, port, [&](Port& found) {
        setBits(found, PortConfig::gportLocked, lock != 0);
        return 0;
    });
}

int portCfgDelayFlogi(int port, int value)
{
    return configure(__func__, port, [&](Port& found) {
        setBits(found, PortConfig::delayedLogin, value != 0);
        return 0;
    });
}

int portCfgSpeedAudit(int port, int speedCode, int level, PortConfigText*)
{
    return configure(__func__, port, [&](Port& found) {
        // With a negotiated code at level 0 the port runs at the speed of the chassis. Otherwise
        // the code must be one the port is capable of, so code 5 gives 8 on a port with speed8.
        const bool isFree = level == 0 && isNegotiated(speedCode, level);
        const int gigabits = isFree ? model().chassis.speed : gigabitsOf(found, speedCode);
        if (gigabits == 0)
            return notSupported;
        // A refused speed has returned by now, so it leaves the old settings whole. The result
        // below depends on the code and level, not on this rate.
        found.speed = gigabits;
        return anyChange(store(found.part<PortSettings>().speedCode, speedCode),
                         store(found.part<PortSettings>().speedLevel, level));
    });
}

int portCfgFillWord(int port, int fillWord, PortConfigText*, int)
{
    return configure(__func__, port, [&](Port& found) {
        found.part<PortSettings>().fillWord = fillWord;
        return 0;
    });
}

int portCfgFwdErrCorrectionAudit(int port, int mode, int*, int flags, int*, int)
{
    constexpr int negotiation = ERROR_CORRECTION_NEGOTIATION;
    return configure(__func__, port, [&](Port& found) {
        const bool on = mode & 1;
        // The flags choose what the mode applies to. Without the negotiation flag just error
        // correction changes, with that flag alone just the training signal, and with further
        // flags both. The correction bit is stored inverted, so switching it on clears
        // noErrorCorrection.
        return anyChange(flags & negotiation ? setBits(found, PortConfig::trainingSignal, on) : unchanged,
                         flags == negotiation ? unchanged : setBits(found, PortConfig::noErrorCorrection, !on));
    });
}

int portCfgBuffersUpdate(int enable, int port, int buffers, PortConfigText*)
{
    return configure(__func__, port, [&](Port& found) {
        // Disabling stores 0, and a negative number keeps what is stored. With 20 stored, enabling
        // with -1 leaves 20, but after disabling, the same call finds 0.
        const int wanted = !enable ? 0 : buffers < 0 ? found.part<PortSettings>().buffers : buffers;
        return anyChange(setBits(found, PortConfig::buffers, enable != 0),
                         store(found.part<PortSettings>().buffers, wanted));
    });
}

int fportGetFportBuffers(SwitchHandle, int port, int* buffers)
{
    return readBack(__func__, port, &PortSettings::buffers, buffers);
}

int portCfgCreditsUpdate(int enable, int port, int credits, PortConfigText*)
{
    return configure(__func__, port, [&](Port& found) {
        // Unlike the buffers above, the credits are stored as given even when the feature is being
        // disabled.
        return anyChange(setBits(found, PortConfig::eportCredits, enable != 0),
                         store(found.part<PortSettings>().eportCredits, credits));
    });
}

int fportGetEportCredits(SwitchHandle, int port, int* credits)
{
    return readBack(__func__, port, &PortSettings::eportCredits, credits);
}

int portCfgCreditShare(int port, int enable, PortConfigText*)
{
    return configure(__func__, port, [&](Port& found) {
        found.part<PortSettings>().sharesCredits = enable != 0;
        return 0;
    });
}

int fportCreditSharing(SwitchHandle, int port)
{
    return configure(__func__, port, [](const Port& found) { return int(found.part<PortSettings>().sharesCredits); });
}

int fportDistance(SwitchHandle, int port)
{
    return configure(__func__, port, [](const Port& found) {
        // The mode sits in word 0 from bit 11 up, so masked bits of 0x1800 come out as 3. The
        // shift has to follow the mask if that ever moves.
        return int((found.configuration[0] & PortConfig::distanceMode.mask) >> 11);
    });
}

int fportVcxltLinit(SwitchHandle, int port)
{
    return configure(__func__, port, [](const Port& found) { return int(found.part<PortSettings>().vcLinkInit); });
}

int fportGetDistance(SwitchHandle, int port, int* distance, int* frameSize)
{
    return configure(__func__, port, [&](const Port& found) {
        *distance = found.part<PortSettings>().distance;
        *frameSize = found.part<PortSettings>().frameSize;
        return 0;
    });
}

int portCfgIsLongDistanceAllowed(int port, PortConfigText*)
{
    // The lambda accepts whatever port it is given, so a refusal can come just from configure.
    return configure(__func__, port, [](const Port&) { return 0; });
}

int portCfgIsLongDistanceCapable(int port, int mode, PortConfigText*)
{
    constexpr int highestMode = 6;
    // Judges the mode alone: 6 passes and 7 is not supported, whatever the port can do.
    return configure(__func__, port, [&](const Port&) { return mode <= highestMode ? 0 : notSupported; });
}

int portCfgLongDistanceAudit(int port, int mode, int vcLinkInit, PortConfigText*, int kind, int value, int frameSize)
{
    return configure(__func__, port, [&](Port& found) {
        // The mode is written here, and the result is kept because the test below needs to know
        // whether it differed from before.
        const bool isNewMode = setNumber(found, PortConfig::distanceMode, mode) != unchanged;
        auto& settings = found.part<PortSettings>();
        settings.vcLinkInit = vcLinkInit;
        settings.frameSize = frameSize;
        // Without a value, the same mode keeps the distance and credits stored earlier. A new mode
        // goes on and clears both, since they belonged to the old one.
        if (kind == NO_DISTANCE_VALUE && !isNewMode)
            return 0;
        // Distance and credits exclude each other. DISTANCE_KM with 50 stores a distance of 50 and
        // 0 credits, and portCfgCalcBufferInfo later uses that distance when it is given a
        // negative one.
        settings.distance = kind == DISTANCE_KM ? value : 0;
        settings.distanceCredits = kind == DISTANCE_CREDITS ? value : 0;
        return 0;
    });
}

int portCfgDport(int port, int enable, int dwdm, int)
{
    return configure(__func__, port, [&](Port& found) {
        return anyChange(setBits(found, PortConfig::dport, enable != 0),
                         setBits(found, PortConfig::dportDwdm, dwdm != 0));
    });
}

int dport_enable_disable(const DportRequest* request, DportReply*)
{
    return configure(__func__, request->port, [&](const Port&) {
        // Acts through setDport, while portCfgDport above writes the configuration bits. The reply
        // is left untouched.
        setDport(request->port, request->enable != 0);
        return 0;
    });
}
