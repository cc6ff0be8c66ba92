// The words on the pages that a viewer gets, each page followed by " / ".
#pragma once
#include <cstdint>
#include <string>

#include "client/viewer/page_source.h"
#include "output/print/viewed.h"

namespace vr {

// Stands here, not in the library of test support: benchmarks link that without the test runner.
inline std::string wordsOnPages(client::PageSource& source, const client::ReportViewName& view = {},
                                size_t most = SIZE_MAX) {
  std::string words;
  for (size_t number = 1; number <= most; ++number) {
    const PageContent page = source.GetPage(view, int32_t(number));
    words += wordsOn(page.sections) + " / ";
    if (page.isLast) break;
  }
  return words;
}

}  // namespace vr
