// The files in which downloads of firmware and configuration report their progress. Status objects read them, also in
// other processes.
#pragma once

#include <unistd.h>

#include "platform/system/paths.h"

namespace mox {

constexpr char firmwareCheckRunning[] = "/tmp/rest_preinst_progress"; // written by the platform
constexpr char firmwareCheckLocked[] = "/tmp/rest_preinst_locked";    // a request was refused during the check
constexpr char firmwareRefusal[] = "/tmp/rest_fwdl_validation_err";   // why the last request started nothing

constexpr char configDownloadRunning[] = "/tmp/configdownload_tmp.txt";
constexpr char configDownloadStatus[] = "/var/log/configdownload_rest_status.log"; // the platform's result code
constexpr char configDownloadMessages[] = "/var/log/configdownload_rest.log";      // messages, then this file's name

// Declares that the files now report on the request that this thread is running.
void takeOverDownloadFiles();

inline bool isThere(const char* file)
{
    return access(path(file).c_str(), R_OK) == 0;
}

} // namespace mox
