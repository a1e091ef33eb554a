/*
 * Puts a copy of each ClassRights object, once its members are filled, into the list of registered
 * entries.
 */
#include "tarix/standin/rights.h"

#include "tarix/standin/registry.h"

namespace tarix {

ClassRights::ClassRights(std::vector<std::string> classes, Context context, std::map<std::string, Access> byRole)
    : classes(std::move(classes)), context(context), byRole(std::move(byRole))
{
    registered<ClassRights>().push_back(*this);
}

} // namespace tarix
