// What stands below a line "dialog ...", "menu ..." or "accelerators ...", that line included.
#pragma once
#include "platform/res/resource.h"
#include "platform/res/script.h"

namespace vr {

void read(Lines&, DialogTemplate&);
void read(Lines&, MenuTemplate&);
void read(Lines&, std::vector<Accelerator>&);

}  // namespace vr
