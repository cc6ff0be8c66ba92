// The fonts of all pages so far, each with its number, for formats that list their fonts once.
#pragma once
#include <deque>

#include "output/content/page_reader_api.h"
#include "platform/draw/dc.h"

namespace vr {

struct UsedFont {
  size_t number;
  PageFont font;
  int32_t ascent, descent, blank;  // twips
};

class FontTable {
 public:
  void TurnTo(const PageContent&);  // the page whose fonts the operator means
  const UsedFont& operator[](uint16_t fontOfPage) const;
  const std::deque<UsedFont>& all() const { return all_; }

 private:
  const UsedFont& use(const PageFont&);

  CDC measuring_ = CDC::forMeasuring(1440);  // units an inch, which are twips
  std::deque<UsedFont> all_;
  std::vector<const UsedFont*> ofPage_;
};

}  // namespace vr
