// The pages of a print job as something to draw on. What is drawn is noted, and a thread of its own draws it
// on the PDF, while the next pages come. What the thread throws, a later call throws again.
#pragma once
#include <array>

#include "platform/print/background_work.h"
#include "platform/print/page_drawings.h"
#include "platform/print/pdf_target.h"

namespace vr {

class BackgroundPages final : public DrawTarget {
 public:
  BackgroundPages(PdfWriter& to, const DeviceInfo& device) : pages_(to, device) {}
  void beginPage();
  void endPage();
  void finish();   // Draws all that is left. Then the writer is the caller's again.
  void discard();  // Drops what is left, and the open page. Never throws.
  bool isOpen() const { return isOpen_; }

  const DeviceInfo& device() const override { return pages_.device(); }
  void setClip(const Clip*) override;
  void fill(const Path&, const Fill&) override;
  void stroke(const Path&, const Stroke&) override;
  void text(const GlyphRun&) override;
  void picture(const Bitmap&, Rect from, const Transform& to, uint32_t operation) override;

 private:
  PageDrawings& noted() { return lists_[current_]; }
  void draw(PageDrawings&);
  void handOverIfMuch();

  PdfTarget pages_;
  // The lists of drawings take turns: one is being filled, while the others wait to be drawn.
  std::array<PageDrawings, BackgroundWork::kMostWaiting + 1> lists_;
  size_t current_ = 0;
  bool isOpen_ = false;
  BackgroundWork drawing_;  // The last member: its thread draws with the others until it ends.
};

}  // namespace vr
