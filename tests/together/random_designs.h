// What a person does to a report in the designer, with the same commands.
#pragma once
#include <cstdint>

#include "client/Report.h"

namespace vr {

// One edit, or Undo or Redo. Answers its name. What the report refuses leaves it as it is.
std::string designRandomly(const client::Report&, uint32_t seed);

}  // namespace vr
