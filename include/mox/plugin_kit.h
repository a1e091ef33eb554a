// What the classes of plug-in modules may ask of the switch, beside the operations on other classes.
//
// Unless a function says otherwise, 0 is success and -1 failure, a test answers 1 or 0, and the texts and
// lists that it hands out come from malloc and are the caller's.
#pragma once

#include <mox/plugin_kit/admin_domains.h>
#include <mox/plugin_kit/extension.h>
#include <mox/plugin_kit/ports.h>
#include <mox/plugin_kit/switch.h>
#include <mox/plugin_kit/values.h>
