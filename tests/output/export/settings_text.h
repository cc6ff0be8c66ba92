#pragma once
#include <string>

#include "output/export/options.h"

// All settings that are not as in new options, "lines=60", but for types and the names of libraries.
std::string changesIn(const vr::ExportOptions&);
