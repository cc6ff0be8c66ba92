/*
 * Checks that a page looks the same when drawn directly and when drawn from its saved stream. Both
 * drawings go to a target that records marks instead of painting, and the two lists are then
 * matched mark by mark, regardless of order. The first mark without a partner is reported.
 */
#include "support/stream_look.h"

#include "framework/files/memory_file.h"
#include "framework/print/printer.h"
#include "output/content/page_content_stream.h"
#include "output/content/page_reader_api.h"
#include "platform/draw/target.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "support/test_report.h"

namespace vr {
namespace {

// Notes each letter with its place, font and colour, and the box around each shape.
struct Drawn : DrawTarget {
  struct Mark {
    int32_t y, x;
    std::string what;
  };
  const DeviceInfo& device() const override { return info; }
  // No clip means that the whole area of 20000 by 20000 is visible.
  void setClip(const Clip* clip) override {
    seen = clip ? clip->boxes : std::vector{Rect{0, 0, 20000, 20000}};
  }
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void stroke(const Path& path, const Stroke& stroke) override { shape("stroke", path, stroke.color); }
  void fill(const Path& path, const Fill& fill) override { shape("fill", path, fill.color); }
  void text(const GlyphRun& run) override {
    for (size_t i = 0; i < run.characters.size(); ++i) {
      const PointF at = run.placeOf(i);
      // A letter is taken to reach from 0.8 of its size above its point to one size below. With
      // size 200 at y = 1000 that is 840 to 1200, and it is noted if this touches a visible box.
      const double top = at.y - 0.8 * run.size;
      const bool isSeen = std::ranges::any_of(seen, [&](const Rect& box) {
        return at.x >= box.left && at.x < box.right && top < box.bottom && at.y + run.size > box.top;
      });
      if (run.characters[i] != ' ' && isSeen)
        marks.push_back({int32_t(std::lround(at.y)), int32_t(std::lround(at.x)),
                         std::string(1, char(run.characters[i])) + (run.rightToLeft ? " backwards " : " ") +
                             run.face->family + " " + std::to_string(std::lround(run.size)) + " " +
                             std::to_string(uint32_t(run.color))});
    }
  }
  void shape(const char* kind, const Path& path, Color colour) {
    const RectF box = path.bounds();
    // Only the two ends are noted, without the kind, so a line that is stroked in one drawing and
    // filled in the other still matches.
    if (std::min(box.right - box.left, box.bottom - box.top) < 2) {  // A thin line may also be filled.
      marks.push_back({int32_t(box.top), int32_t(box.left), "from " + std::to_string(uint32_t(colour))});
      marks.push_back({int32_t(box.bottom), int32_t(box.right), "to " + std::to_string(uint32_t(colour))});
      return;
    }
    // Right and bottom edges become part of the text and must agree exactly once rounded, while
    // left and top get the tolerance of the comparison. A fill from 100, 200 to 300, 400 in colour
    // 0 reads "fill300 400 0".
    marks.push_back({int32_t(box.top), int32_t(box.left),
                     kind + std::to_string(std::lround(box.right)) + " " +
                         std::to_string(std::lround(box.bottom)) + " " + std::to_string(uint32_t(colour))});
  }

  // At this resolution one unit is one twip, which makes the tolerance below a matter of twips.
  DeviceInfo info{.dpiX = kTwipsPerInch, .dpiY = kTwipsPerInch, .size = {20000, 20000}};
  std::vector<Rect> seen{{0, 0, 20000, 20000}};
  std::vector<Mark> marks;
};

template <class Draw>
std::vector<Drawn::Mark> drawn(Draw draw) {
  // Shared with the device context, so the marks can still be read after drawing.
  const auto target = std::make_shared<Drawn>();
  CDC dc(target);
  draw(dc);
  return target->marks;
}

}  // namespace

std::string streamOf(PFFormattedPage& page, uint32_t valueFormats) {
  QMMemFile file;
  PFPageContentStream stream(&file);
  // The option has to be set before the page is saved, and the stream flushed before the bytes are
  // taken.
  stream.SetOption(PageOption::ValueFormats, valueFormats);
  must(page.Save(stream));
  must(stream.Flush());
  return std::string(file.GetBytes());
}

std::string differenceOfStream(PFFormattedPage& page, uint32_t valueFormats) {
  PageContent content;
  must(readPage(streamOf(page, valueFormats), content));
  std::vector<Drawn::Mark> again = drawn([&](CDC& dc) { drawPage(content, dc); });
  auto describe = [](const Drawn::Mark& mark) {
    return mark.what + " at " + std::to_string(mark.x) + ", " + std::to_string(mark.y);
  };
  for (const Drawn::Mark& mark : drawn([&](CDC& dc) {
         QMDrawContext context(dc);
         context.SetReferenceContext(
             &page.GetFormattedReport().GetDefinition().GetPrinter()->GetDrawContext());
         dc.SetBkOpaque(false);
         page.Draw(context);
       })) {
    const auto same = std::ranges::find_if(again, [&](const Drawn::Mark& other) {
      return mark.what == other.what && std::abs(mark.x - other.x) <= 2 && std::abs(mark.y - other.y) <= 2;
    });
    if (same == again.end()) return "missing: " + describe(mark);
    // Each mark may serve as a partner only once. If a letter is drawn twice on the page but once
    // from the stream, the second finds none and is reported as missing; what is left over at the
    // end is reported as more.
    again.erase(same);
  }
  return again.empty() ? "" : "more: " + describe(again.front());
}

}  // namespace vr
