#pragma once
#include <deque>

#include "output/content/page_reader_api.h"

namespace vr {

// The pictures of pages as PNG or JPEG files. Pages often repeat one: it is packed once.
class PictureFiles {
 public:
  std::string Of(const PageContent&, const PageObject&);  // Its picture; empty if it has none.

 private:
  struct Packed {
    size_t length, hash;  // of the bitmap
    std::string png;
  };
  std::deque<Packed> packed_;  // the latest first
};

bool isJpeg(std::string_view file);

}  // namespace vr
