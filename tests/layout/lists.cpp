#include "tests/layout/statements.h"

#include "tarix/list.h"

SIZE(List, 36);
SIZE(ListNode, 8);
AT(ListNode, previous, 4);
