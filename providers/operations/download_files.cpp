#include "providers/operations/download_files.h"

#include <mox/async.h>
#include <mox/maintenance.h>
#include <mox/operation.h>

#include "platform/result.h"
#include "platform/system/files.h"
#include "providers/operations/configuration/parameters.h"
#include "providers/operations/firmware/parameters.h"

using namespace mox;

void mox::takeOverDownloadFiles()
{
    if (auto* forDaemon = static_cast<bool*>(mox_getNVData("asyncLeavesStatus")))
        *forDaemon = true;
}

void mox_reportLostDownload(int32_t asyncId, const char* reason)
{
    guarded([&] {
        const char* text = reason && *reason ? reason : "The request was not carried out";
        if (asyncId == mox_get_static_asyncId("configdownload")) {
            removeFile(configDownloadStatus);
            addAsyncErrortoFile(text);
            removeFile(configDownloadRunning);
        } else if (asyncId == mox_get_static_asyncId("firmwaredownload")) {
            if (!isFirmwareBusy()) // the status must stay that of a running download
                mox_add_validation_err(text);
        }
        return success();
    });
}
