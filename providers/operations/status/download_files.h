// The files in which downloads of firmware and configuration say how far they have got, for the status objects
// of other processes.
#pragma once

#include <unistd.h>

#include "platform/system/paths.h"

namespace mox {

constexpr char firmwareCheckRunning[] = "/tmp/rest_preinst_progress"; // the platform's
constexpr char firmwareCheckLocked[] = "/tmp/rest_preinst_locked";    // a request was turned away meanwhile
constexpr char firmwareRefusal[] = "/tmp/rest_fwdl_validation_err";   // why the last request started nothing

constexpr char configDownloadRunning[] = "/tmp/configdownload_tmp.txt";
constexpr char configDownloadStatus[] = "/var/log/configdownload_rest_status.log"; // the platform's code
constexpr char configDownloadMessages[] = "/var/log/configdownload_rest.log";      // lines, then this name

// What the files say from now on is about the request that this thread is running.
void takeOverDownloadFiles();

inline bool isThere(const char* file)
{
    return access(path(file).c_str(), R_OK) == 0;
}

} // namespace mox
