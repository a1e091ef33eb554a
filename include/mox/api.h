// Sessions, objects and their operations, and request documents: for a program that uses few management classes. Each
// family of classes has its header in mox/classes/. <mox/mox.h> has them all, and the functions of single families.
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
