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
                             "Zorvant_USBFile"},
                            Context::Chassis);

// These replace settings that the lesser roles may not change one by one. Their methods ask for the chassis role.
const std::map<std::string, Access> notForLesserRoles = {{"operator", Access::Observe},
                                                         {"basicswitchadmin", Access::Observe}};
const ClassRights replacing({"Zorvant_ConfigDownload", "Zorvant_ConfigParams", "Zorvant_FwdlParams"},
                            Context::LogicalSwitch, notForLesserRoles);
const ClassRights activating({"Zorvant_Activate"}, Context::Chassis, notForLesserRoles);
const ClassRights erasing({"Zorvant_FactoryReset"}, Context::LogicalSwitch,
                          {{"switchadmin", Access::Observe},
                           {"operator", Access::Observe},
                           {"fabricadmin", Access::Observe},
                           {"basicswitchadmin", Access::Observe}});

// Who may change anything may do so in a transaction, whose steps are checked by their own classes, and may abort
// his own requests.
const ClassRights ownWork({"Zorvant_Txn", "Zorvant_AbortOperation"}, Context::LogicalSwitch,
                          {{"zoneadmin", Access::Modify}, {"securityadmin", Access::Modify}});

} // namespace
} // namespace tarix
