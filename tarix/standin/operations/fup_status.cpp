/*
 * Answers questions about the progress of a firmware upgrade and of a supportsave. Upgrade state
 * is read again from the command's status file on each question and stored in the model, which
 * also serves when there is no file. The supportsave state comes from the model alone.
 */
#include "tarix/fup_status.h"

#include <cstdio>
#include <iomanip>
#include <sstream>

#include "tarix/standin/call.h"
#include "tarix/standin/operations/files.h"
#include "tarix/standin/operations/progress.h"

using namespace tarix;

namespace {

// Reads the lines "step CODE TIME PROCESS TEXT", "error TEXT" and "outcome NUMBER".
FirmwareUpgrade upgradeIn(const std::string& text)
{
    FirmwareUpgrade told;
    // Drops a last line that has no newline yet, as it may still be being written. With no newline
    // at all, rfind gives npos, and npos + 1 is 0, so the text is empty.
    std::istringstream lines(text.substr(0, text.rfind('\n') + 1));
    for (std::string kind, rest; lines >> kind >> std::ws && std::getline(lines, rest);) {
        if (kind == "step") {
            auto& step = told.steps.emplace_back();
            std::istringstream fields(rest);
            // Base 0 lets the code be written as hexadecimal with "0x". The time needs std::dec
            // again, or a leading zero would make it octal.
            fields >> std::setbase(0) >> step.message >> std::dec >> step.time >> step.process >> std::ws;
            std::getline(fields, step.text);
        } else if (kind == "error") {
            // Several error lines become one text, separated by newlines.
            told.error += (told.error.empty() ? "" : "\n") + rest;
        } else {
            told.outcome = atoi(rest.c_str());
        }
    }
    // An outcome of 0 means that the upgrade has not ended.
    told.running = told.outcome == 0;
    return told;
}

// Returns the state of the upgrade. Once a firmware command has run, this is what the command has written.
const FirmwareUpgrade& upgrade()
{
    auto& known = model().part<Progress>().upgrade;
    if (const auto text = contentOf("/run/tarix/upgrade"))
        known = upgradeIn(*text);
    return known;
}

} // namespace

int check_fwdl_status()
{
    const Call call(__func__);
    // Gives 1 when no upgrade is running and 0 while one is.
    return call.fails ? call.code : !upgrade().running;
}

int fup_status_final()
{
    const Call call(__func__);
    return call.fails ? call.code : upgrade().outcome;
}

int fup_status_count(int32_t* count)
{
    const Call call(__func__);
    *count = static_cast<int32_t>(upgrade().steps.size());
    return call.code;
}

int fup_status_get(int step, int32_t* time, char name[64], int32_t* message, char detail[8])
{
    const Call call(__func__);
    // Takes the steps once, so that the range check and the values read after it use the same
    // state. Steps are numbered from 1.
    const auto& steps = upgrade().steps;
    if (call.fails || step < 1 || step > static_cast<int>(steps.size()))
        return call.fails ? call.code : -1;
    *time = steps[step - 1].time;
    snprintf(name, 64, "%s", steps[step - 1].process.c_str());
    detail[0] = '\0';
    *message = steps[step - 1].message;
    return 0;
}

int fup_status_msg(int32_t message, char text[512])
{
    const Call call(__func__);
    text[0] = '\0';
    // If several steps have the same code, the text of the last one remains; an unknown code
    // leaves the text empty.
    for (const auto& step : upgrade().steps)
        if (step.message == message)
            snprintf(text, 512, "%s", step.text.c_str());
    return call.code;
}

int qev_fup_sanity_status_get(char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "%s", upgrade().error.c_str());
    return call.code;
}

int qev_fwdl_sanity_warn_get(char* text, int size)
{
    const Call call(__func__);
    snprintf(text, size, "%s", upgrade().warning.c_str());
    return call.code;
}

int ss_get_progress(SupportSaveProgress* out)
{
    const Call call(__func__);
    const auto& running = model().part<Progress>().supportSave;
    // Without a supportsave in the model there is nothing to copy, and the result is -1.
    if (call.fails || !running)
        return call.fails ? call.code : -1;
    *out = *running;
    return 0;
}

int ss_error_string(int status, char* text, int size)
{
    const Call call(__func__);
    constexpr struct {
        int exitCode;
        const char* text;
    } errors[] = {
        {2, "Another supportsave is running"},
        {3, "The remote host cannot be reached"},
        {4, "The remote host has refused the login or the directory"},
    };
    for (const auto& error : errors) {
        // The status has the form that wait() gives, with the exit code in the second byte: exit
        // code 3 arrives as 768. A match returns the length of the text; any other status leaves
        // the buffer untouched.
        if (!call.fails && status == error.exitCode << 8)
            return snprintf(text, size, "%s", error.text);
    }
    return call.code;
}
