/*
 * Queues the drawing of each page on `drawing_` and passes finished bytes on to the output. The
 * writer's bytes gather in `written_`, which the drawing and the caller share under `mutex_`.
 * `page` and `finish` fetch them from there, so the output is written only from these two calls.
 */
#include "plugins/export/k7mpdf/pdf_job.h"

#include "platform/base/units.h"
#include "platform/draw/dc.h"
#include "plugins/export/common/safe_link.h"

namespace vr {

PdfJob::PdfJob(const FormatJobRequest& request)
    : ranges_(pageRangesOf(request.options.as<ExportPageRangeOptions>())), title_(titleOf(request.report)) {}

void PdfJob::start() {
  PageJob::start();
  writer_.emplace([this](std::string_view bytes) {
    std::lock_guard lock(mutex_);
    written_ += bytes;
  });
}

void PdfJob::page(uint32_t number, bool isLast, std::string_view content) {
  // The content is copied because the view may be gone by the time the page is drawn.
  drawing_.Add([=, this, content = std::string(content)] { PageJob::page(number, isLast, content); });
  handOver();
}

void PdfJob::handOver() {
  std::string bytes;
  {
    std::lock_guard lock(mutex_);
    // Swapped out under the lock and written after it, so a slow output does not hold up the
    // drawing.
    bytes.swap(written_);
  }
  output().write(bytes);
}

void PdfJob::choosePaper(const PageContent& page) {
  const Size paper{page.leftMargin + page.printable.cx + page.rightMargin,
                   page.topMargin + page.printable.cy + page.bottomMargin};
  // Pages of one size share a target. A new size gets a new one on the same writer, so all sheets
  // still go into one document.
  if (target_ && target_->device().paper == paper) return;
  target_ = std::make_shared<PdfTarget>(*writer_, DeviceInfo{.technology = DeviceInfo::Printer,
                                                             .dpiX = kTwipsPerInch,
                                                             .dpiY = kTwipsPerInch,
                                                             .size = paper,
                                                             .paper = paper,
                                                             .bitsPerPixel = 24});
}

// Makes places on the sheet that open the objects' links. The page's own places count from `origin`.
void PdfJob::link(const PageSheet& sheet, const Rect& visible, Point origin) {
  for (const PageSection& section : sheet.sections)
    for (const PageObject& object : section.objects) {
      const Rect place = object.rect.moved(origin).intersected(visible);
      // An object that is not shown is passed over together with its subreports.
      if (place == Rect{} || !object.shown) continue;
      if (const std::string_view address = safeLink(object.link); !address.empty())
        target_->link(place, address);
      for (const PageSheet& subreport : object.subreport) link(subreport, place, origin);
    }
}

// What is too wide for one sheet goes on at the left edge of the next.
void PdfJob::write(const PageContent& page) {
  // Without a width, `left` below would never grow and the loop would not end.
  if (page.printable.cx <= 0 || page.printable.cy <= 0)  // The margins meet.
    throw ExportFailure(uint32_t(error::noRoomForBody.value), {});
  choosePaper(page);
  int64_t left = 0;
  // A page 25,000 wide on a printable width of 10,000 takes three sheets, with `left` at 0, 10,000
  // and 20,000. Even a page of no width gets one.
  do {
    CDC dc(target_);
    target_->beginPage();
    const Rect visible =
        Rect{0, 0, page.printable.cx, page.printable.cy}.moved({page.leftMargin, page.topMargin});
    const Point origin{int32_t(page.leftMargin - left), page.topMargin};
    // Set before the origin moves, because `visible` is measured on the sheet. Afterwards it would
    // shift to the left along with the page.
    dc.IntersectClipRect(visible);
    dc.SetViewportOrg(origin);
    drawPage(page, dc);
    link(page, visible, origin);
    target_->endPage();
    left += page.printable.cx;
  } while (left < page.width);
}

void PdfJob::finish() {
  // The order matters: all pages must be drawn before the writer ends the document, and its last
  // bytes must be handed over before the base class finishes.
  drawing_.Finish();
  if (writer_->finish(title_)) throw ExportFailure(kExportNoMemory);
  handOver();
  PageJob::finish();
}

}  // namespace vr
