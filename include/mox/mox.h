// libmox: the management access layer of the switch.
//
// A program initialises a session (MOX_Initialize), then either hands in request documents
// (mox_xmlHandler, mox_jsonHandler) or builds instances of the management classes and calls the
// operations on them (MOX_GetInstance and its siblings).
#pragma once

#include <mox/ag_vf.h>
#include <mox/api.h>
#include <mox/app_registry.h>
#include <mox/chassis.h>
#include <mox/classes.h>
#include <mox/crypto.h>
#include <mox/ethernet.h>
#include <mox/fabric.h>
#include <mox/fcr.h>
#include <mox/ficon.h>
#include <mox/identity.h>
#include <mox/logging.h>
#include <mox/maintenance.h>
#include <mox/metadata.h>
#include <mox/monitoring.h>
#include <mox/plugin_kit.h>
#include <mox/port_texts.h>
#include <mox/ports.h>
#include <mox/security_policies.h>
#include <mox/snmp.h>
#include <mox/statistics.h>
#include <mox/support_upload.h>
#include <mox/web_front_end.h>
