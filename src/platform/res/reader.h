// Each reads one dialog, menu or table of accelerators from a script: its first line, such as "menu 12", and
// the lines below that are indented. A fault throws CResourceException.
#pragma once
#include "platform/res/resource.h"
#include "platform/res/script.h"

namespace vr {

void read(Lines&, DialogTemplate&);
void read(Lines&, MenuTemplate&);
void read(Lines&, std::vector<Accelerator>&);

}  // namespace vr
