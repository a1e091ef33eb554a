// Keeps the name under which these classes were declared before, for the programs that include it.
#pragma once

#include <mox/classes/identity_fcsp.h>
#include <mox/classes/identity_roles.h>
#include <mox/classes/security_acl.h>
