// How the pages of a firm's reports are filled and counted.
#pragma once
#include <string>
#include <vector>

#include "output/content/page_reader_api.h"

namespace vr {

// Sections lie within the page, and none upon another. This and the next answer "", or what is wrong.
std::string faultOfLayout(const PageContent&);

struct PageRules {
  bool breaks = false;         // Pages also end elsewhere than where they are full.
  bool countsAnew = false;     // Each outermost group begins with page 1.
  int32_t pitch = 0, gap = 0;  // of labels, and between lines of several columns

  // A page ends only where the next section has no room, and labels stand at equal distances.
  std::string faultOfFilling(const std::vector<PageContent>&) const;
  std::string numbersOf(const std::vector<PageContent>&) const;  // "Page 1 of 2; Page 2 of 2; "
};

}  // namespace vr
