// The pages of a job are drawn by another thread. They are the same as when they are drawn at once.
#include "platform/print/background_pages.h"

#include <doctest/doctest.h>

#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"

using namespace vr;

namespace {

constexpr DeviceInfo kDevice{DeviceInfo::Printer, 1440, 1440, {11900, 16800}, {11900, 16800}};

Bitmap checkered(int side) {
  Bitmap picture(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x)
      if ((x ^ y) & 1) picture.row(y)[x] = 0xFF000000 | uint32_t(x * y);
  return picture;
}

// Text, line and clip depend on the page number, so pages that are swapped, lost or drawn with
// another page's state change the output. Page 2, for example, starts with "row 40".
void drawEverything(CDC& dc, int page) {
  dc.SelectFont({.height = -200, .faceName = "Arial"});
  for (int32_t row = 0; row < 20; ++row)
    dc.TextOut({1000, 500 * row}, "row " + std::to_string(page * 20 + row));
  dc.TextOut({4000, 500}, "שלום 123");
  dc.SelectFont({.height = -200, .escapement = 300, .faceName = "Arial"});
  dc.TextOut({4000, 3000}, "slanted");
  dc.FillRect({100, 100, 900, 900}, {BrushStyle::Hatched, rgb(255, 0, 0), 3});
  dc.SelectPen({PenStyle::DashDot, 40, rgb(0, 0, 255)});
  dc.MoveTo({100, 2000});
  dc.LineTo({5000, 2500 + page});
  dc.Ellipse({6000, 1000, 8000, 3000});
  // The clip has to go before the page ends, or the narrower area would also cut what later pages
  // draw.
  dc.SaveDC();
  dc.IntersectClipRect({0, 0, 5000, 5000 + page});
  dc.DrawBitmap(checkered(16), {1000, 1000, 3000, 3000}, {0, 0, 16, 16});
  // Every twentieth page, page 0 included, carries 360,000 more pixels, so pages differ much in
  // the work they take.
  if (page % 20 == 0) dc.DrawBitmap(checkered(600), {3000, 3000, 6000, 6000}, {0, 0, 600, 600});
  dc.RestoreDC();
}

// Without the date and the identity.
template <class Pages>
std::string printed(int pageCount) {
  std::string pdf;
  // The writer hands its bytes to this function, which appends to pdf, so pdf is declared first
  // and outlives the writer.
  PdfWriter writer([&](std::string_view bytes) { pdf += bytes; });
  const auto pages = std::make_shared<Pages>(writer, kDevice);
  CDC dc(pages);
  for (int page = 0; page < pageCount; ++page) {
    pages->beginPage();
    drawEverything(dc, page);
    pages->endPage();
  }
  // Pages may still wait for the thread here. They have to be in the writer before it finishes the
  // file.
  if constexpr (std::is_same_v<Pages, BackgroundPages>) pages->finish();
  CHECK_FALSE(writer.finish(""));
  return pdf.substr(0, pdf.find("/CreationDate"));
}

}  // namespace

TEST_CASE("Pages that another thread draws are those that are drawn at once") {
  for (int pageCount : {1, 2, 100}) {
    const std::string atOnce = printed<PdfTarget>(pageCount);
    // Two empty results would be equal as well, so the size is checked first.
    CHECK(atOnce.size() > 1000);
    CHECK(printed<BackgroundPages>(pageCount) == atOnce);
  }
}

TEST_CASE("What fails while another thread draws comes out at a later call, and then can be dropped") {
  constexpr size_t kMost = 100'000;
  size_t written = 0;
  PdfWriter writer([&](std::string_view bytes) {
    // The count is raised before the throw and does not go back, so once the limit is passed each
    // later write fails too.
    written += bytes.size();
    if (written > kMost) throw std::runtime_error("disk full");
  });
  const auto pages = std::make_shared<BackgroundPages>(writer, kDevice);
  CDC dc(pages);
  // The exception may leave through any of these calls, whichever first notices the failure. A
  // thousand pages are far more than the limit lets through.
  auto print = [&] {
    for (int page = 0; page < 1000; ++page) {
      pages->beginPage();
      drawEverything(dc, page);
      pages->endPage();
    }
    pages->finish();
  };
  CHECK_THROWS_WITH(print(), "disk full");
  pages->discard();
  // The count has no lock of its own, so it is read after discard(), when the thread should write
  // no more. Drawing afterwards must leave it unchanged.
  const size_t before = written;
  dc.TextOut({0, 0}, "after the end");
  CHECK_FALSE(pages->isOpen());
  CHECK(written == before);
}

TEST_CASE("Clips count as memory that waits for the thread") {
  const Clip clip{.boxes = std::vector<Rect>(1000), .paths = {Path{.points = std::vector<PointF>(1000)}}};
  PageDrawings drawings;
  drawings.setClip(&clip);
  // The lower bound counts the contents of both vectors. The Clip object alone, which merely
  // points to them, would fall far short of it.
  CHECK(drawings.size() >= 1000 * (sizeof(Rect) + sizeof(PointF)));
}
