// The secret arguments of the commands for operations and diagnostics, and the rights for the classes behind them.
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

// These methods replace settings that the lesser roles may not change one by one. The functions behind them check the
// chassis role.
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

// Every role that may change something may use transactions, since the rights for their steps are checked too, and may
// abort its own requests.
const ClassRights ownWork({"Zorvant_Txn", "Zorvant_AbortOperation"}, Context::LogicalSwitch,
                          {{"zoneadmin", Access::Modify}, {"securityadmin", Access::Modify}});

} // namespace
} // namespace tarix
