// libmox: the management access layer of the switch.
//
// A program initialises a session (MOX_Initialize), then either hands in request documents
// (mox_xmlHandler, mox_jsonHandler) or builds instances of the management classes and calls the
// operations on them (MOX_GetInstance and its siblings).
#pragma once

#include <mox/result.h>
#include <mox/property.h>
#include <mox/session.h>
#include <mox/class.h>
#include <mox/instance.h>
#include <mox/operation.h>
#include <mox/keys.h>
#include <mox/request.h>
#include <mox/platform.h>
#include <mox/async.h>
#include <mox/cache.h>
#include <mox/records.h>
#include <mox/agents.h>
#include <mox/classes.h>
