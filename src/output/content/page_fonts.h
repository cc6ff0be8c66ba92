// The fonts of a page that was read, measured as they were when the page was formatted.
#pragma once
#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"
#include "output/content/page_reader_api.h"

namespace vr {

class PageFonts {
 public:
  void Add(const PageFont& font) {
    FontKey key{.face = font.face,
                .charSet = font.charSet,
                .size = std::clamp(font.size, 1, kLargestFontSize),
                .italic = font.italic,
                .underline = font.underline,
                .strikeout = font.strikeout,
                .weight = font.weight};
    key.setPitchAndFamily(font.pitchAndFamily);
    fonts_.push_back(manager_.GetFont(key));
  }
  LogicalFont* operator[](uint16_t index) const {  // Answers null if there is no such font.
    return index < fonts_.size() ? fonts_[index].get() : nullptr;
  }
  int32_t GetWidth(uint16_t font, std::string_view text) const {
    return (*this)[font] ? (*this)[font]->GetAdvances().width(text) : 0;
  }
  QMDrawContext& GetMeasuringContext() { return printer_.GetDrawContext(); }

 private:
  UnPrinter printer_;
  FontManager manager_{&printer_};
  std::vector<FontRef> fonts_;
};

}  // namespace vr
