// The characters of old worksheets. Some programs take those beyond ASCII for code page 850, others for 437;
// so only what both have at the same place is written as it is. Other letters lose their accents or are
// spelled in Latin ones: "Łódź" becomes "Lódz". What cannot be spelled becomes "?", and a control character a
// blank.
#pragma once
#include <unicode/translit.h>

#include <memory>
#include <string>
#include <string_view>

namespace vr {

class SheetLetters {
 public:
  SheetLetters();

  std::string bytesOf(std::string_view text) const;

 private:
  std::unique_ptr<icu::Transliterator> speller_;
};

}  // namespace vr
