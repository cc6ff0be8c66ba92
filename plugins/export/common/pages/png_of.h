#pragma once
#include "output/content/page_reader_api.h"

namespace vr {

std::string pngOf(const PageContent&, const PageObject&);  // Its picture; empty if it has none.

}  // namespace vr
