// What the commands of operations and diagnostics must not give away, and whose business their classes are.
#include "tarix/standin/commands.h"
#include "tarix/standin/rights.h"

namespace tarix {
namespace {

const SecretArguments supportSave("supportsave", {"-p"});
const SecretArguments firmwareDownload("firmwaredownload", {",,,"});
const SecretArguments cleanInstall("firmwarecleaninstall", {",,,"});

const ClassRights ofChassis({"Zorvant_Status", "Zorvant_FirmwareHistory", "Zorvant_DynamicFeature",
                             "Zorvant_DynfeatureWyr", "Zorvant_Certificate", "Zorvant_USBDevice", "Zorvant_USBElement",
                             "Zorvant_USBFile", "Zorvant_Activate"},
                            Context::Chassis);

} // namespace
} // namespace tarix
