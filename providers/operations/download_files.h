// The files that downloads of firmware and configuration leave behind. Status objects read them, also in other
// processes: status/async_response.cpp for clients that poll a request, firmware/status.cpp for Zorvant_Status.
//
// A firmware download (firmware/download.cpp) takes these steps:
// 1. It removes `firmwareRefusal`, in which the request before it may have left the reason why it started nothing.
// 2. If another download is running, it leaves `firmwareCheckLocked` and ends. The next request that finds none running
//    removes that file.
// 3. If its parameters are wrong or its tool cannot be started, it leaves a new `firmwareRefusal` and ends.
// 4. It starts the tool, which runs on after the reply, and writes `firmwareTool`. Until the tool reports something,
//    the platform's status is still that of the download before. So firmware/silent_tool.cpp compares the status with
//    that in the file, and removes the file once they differ or the switch has restarted.
// 5. The tool checks the new firmware. Meanwhile the platform keeps `firmwareCheckRunning`. What the check finds is a
//    text of the platform (firmwareFault).
// 6. From then on, the platform's steps (firmware/status.h) tell how far the download has got.
//
// A configuration download (configuration/download.cpp) writes `configDownloadRunning` first and removes it last. In
// between, it replaces the other two files, which stay until the next download. One that never reaches the platform
// leaves messages only.
//
// For a request that was never carried out, mox_reportLostDownload leaves the reason.
#pragma once

#include <unistd.h>

#include "platform/system/paths.h"

namespace mox {

constexpr char firmwareCheckRunning[] = "/tmp/rest_preinst_progress"; // written by the platform
constexpr char firmwareCheckLocked[] = "/tmp/rest_preinst_locked";    // a request was refused during the check
constexpr char firmwareRefusal[] = "/tmp/rest_fwdl_validation_err";   // why the last request started nothing
constexpr char firmwareTool[] = "/tmp/rest_fwdl_tool"; // the tool's process, and the status when it was started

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
