// The words on the pages that a viewer gets, each page followed by " / ".
#pragma once
#include <cstdint>
#include <string>

#include "client/viewer/page_source.h"

namespace vr {

std::string wordsOnPages(client::PageSource&, const client::ReportViewName& = {}, size_t most = SIZE_MAX);

}  // namespace vr
