// A condition that is made of any functions and operators on the columns of a random shop.
#pragma once
#include <string>

#include "chance.h"

namespace vr {

// A null stops it, and so does a date beyond the year 9999. It may not compile, such as "not a = b".
std::string randomCondition(Chance&, int depth);

}  // namespace vr
