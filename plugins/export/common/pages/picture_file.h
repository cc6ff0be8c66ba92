#pragma once
#include <deque>

#include "output/content/page_reader_api.h"

namespace vr {

// The pictures of pages as PNG or JPEG files. Pages often repeat one: it is packed once.
class PictureFiles {
 public:
  // A picture with more dots for each inch of its object is reduced to so many, unless its own file is
  // smaller. Without a limit, pictures keep all their dots.
  explicit PictureFiles(std::optional<int32_t> mostDotsPerInch = {}) : mostDotsPerInch_(mostDotsPerInch) {}

  std::string Of(const PageContent&, const PageObject&);  // The object's picture; empty if it has none.

 private:
  struct Packed {
    size_t length, hash;  // of what the page has
    Size most;
    std::string file;
  };
  Size mostPixels(const PageObject&) const;

  const std::optional<int32_t> mostDotsPerInch_;
  std::deque<Packed> packed_;  // the latest first
};

bool isJpeg(std::string_view file);

}  // namespace vr
