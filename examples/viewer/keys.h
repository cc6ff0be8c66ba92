// Keys by the names that menus and tips show.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/res/resource.h"

// "Ctrl+Shift+F5", "PageDown", "Ctrl++". Several keys write a plus or a minus sign, and all of them count.
void addKeys(std::vector<vr::Accelerator>&, std::string_view name, uint16_t command);
