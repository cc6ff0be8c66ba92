/*
 * Turns formatted pages into plain text by drawing them on a device that keeps the characters and
 * drops everything else. Objects draw on context_, which leads through dc_ to device_, where the
 * words gather until drawn takes them. A whole report goes from ofReport, which reads its records
 * into source_, to ofSource, which formats page after page and passes each to of. Because all of
 * them share one device, words that were drawn but not yet taken end up at the front of the next
 * result.
 */
#include "support/page_words.h"

#include "platform/draw/target.h"
#include "report/document/report_document.h"
#include "support/read_report.h"
#include "support/test_report.h"

namespace vr {
namespace {

// At 1440 twips to the inch this is about 694 inches each way. It serves both as the size of the
// device and as the rectangle in which objects are drawn.
constexpr Size kWidest{1'000'000, 1'000'000};  // Wide grids take many sheets.

}  // namespace

struct PageWords::Device : DrawTarget {
  const DeviceInfo& device() const override { return info; }
  void setClip(const Clip*) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void stroke(const Path&, const Stroke&) override {}
  void fill(const Path&, const Fill&) override {}
  void text(const GlyphRun& run) override {
    std::string word(run.characters.begin(), run.characters.end());
    // Spaces inside a run vanish, so a space in the result stands only between runs. The runs "a
    // 1", " " and "b" give "a1 b": the second is empty after this and adds nothing.
    std::erase(word, ' ');
    if (!word.empty()) words += (words.empty() ? "" : " ") + word;
  }
  // With as many dots as twips to the inch, one device unit is one twip, the unit of the page's
  // own measures.
  DeviceInfo info{.dpiX = kTwipsPerInch, .dpiY = kTwipsPerInch, .size = kWidest};
  std::string words;
};

// Each member is built from the one before it, so their order of declaration in the class must
// stay as it is: device_, dc_, context_.
PageWords::PageWords() : device_(std::make_shared<Device>()), dc_(device_), context_(dc_) {}

std::string PageWords::of(const PFFormattedPage& page) {
  // Words come in the order of sections and of the objects in them, not by their place on the
  // page. Moving an object without changing that order leaves the text the same.
  for (auto& placed : page.GetSections())
    for (auto& object : placed->GetObjects())
      object->Draw(context_, Rect{0, 0, kWidest.cx, kWidest.cy}, placed->position);
  return drawn();
}

std::string PageWords::drawn() {
  // Taking the text also empties it, so a second call with no drawing in between returns an empty
  // string.
  return std::exchange(device_->words, {});
}

std::string PageWords::ofReport(RDReportDocument& document, Size paper) {
  // The records are held by a member and not by a local variable, so they are still there for the
  // caller after this returns.
  must(readReport(document, source_));
  return ofSource(*source_, paper);
}

std::string PageWords::ofSource(DSDataSourceBase& source, Size paper) {
  PFReportFormatter* formatter = nullptr;
  must(PFReportFormatter::FindOrCreate(source, nullptr, formatter));
  std::string all;
  // Both counters start each pass with the same value: 1 and 1, then 2 and 2. The page is fetched
  // by wanted as it stands after FormatUpToPage, while number keeps counting the passes.
  for (uint32_t number = 1, wanted = 1;; wanted = ++number) {
    must(PFPageBuilder(*formatter, PageMargins{}, context_).FormatUpToPage(wanted, paper));
    const Ref<PFFormattedPage> page = formatter->GetCachedPage(wanted);
    if (!page) throw std::runtime_error("no page " + std::to_string(number));
    // The separator precedes each page but the first, even if a page has no words: "a", nothing
    // and "b" give "a |  | b".
    all += (number > 1 ? " | " : "") + of(*page);
    // This is the only way out without an exception, so the formatter has to mark a last page even
    // for a report without records.
    if (page->lastPage) return all;
  }
}

}  // namespace vr
