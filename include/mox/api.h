// All of the interface but the management classes, for a program that uses few of them: each family
// has its header in mox/classes/.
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
