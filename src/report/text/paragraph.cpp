/*
 * Keeps the runs of a paragraph and its format, and drops the broken lines when the list of runs
 * or the format changes. Lines name their places by element index and offset, so DiscardLines
 * comes before each change of the list. Share gives a copy the same runs, which is why joining
 * makes a new run and leaves the old ones as they are.
 */
#include "report/text/paragraph.h"

#include "platform/draw/line_wrap.h"
#include "report/definition/report_definition.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

bool lookAlike(const RDParagraphElement& run, const RDParagraphElement& next) {
  const RDFontColour &look = run.GetFontColour(), &nextLook = next.GetFontColour();
  // Runs with formulas stay apart even if their values are equal now, as a formula can give them
  // different looks later.
  return run.IsTextElement() && next.IsTextElement() && *look.values() == *nextLook.values() &&
         run.GetCharacterSpacing() == next.GetCharacterSpacing() && !look.HasFormulas() &&
         !nextLook.HasFormulas();
}

}  // namespace

int32_t& ParagraphFormat::indent(Indent which) {
  return which == Indent::FirstLine ? firstLineIndent : which == Indent::Right ? rightIndent : leftIndent;
}

void ParagraphFormat::AddTabStop(RDTabStop stop) {
  tabStops.insert(std::ranges::lower_bound(tabStops, stop.position, {}, &RDTabStop::position), stop);
}

const RDTabStop* ParagraphFormat::FindTabStopAfter(int64_t x) const {
  if (tabStops.empty()) return nullptr;
  // The last stop is left out of the search, so there is a stop to answer even if x is behind all.
  // With stops at 500 and 1000, both x = 500 and x = 1200 give 1000.
  return &*std::partition_point(tabStops.begin(), tabStops.end() - 1,
                                [x](const RDTabStop& stop) { return stop.position <= x; });
}

RDTabStop ParagraphFormat::GetNextTabStop(int64_t x, int64_t limit) const {
  const RDTabStop* stop = FindTabStopAfter(x);
  // The stop found may be the last one and lie before x, as 1000 does for 1200, so its position is
  // tested again. One at the limit or beyond gives way to a default stop too.
  if (stop && stop->position > x && stop->position < limit) return *stop;
  return {toTwips(nextDefaultTab(x)), TabAlignment::Default};
}

RDParagraph::RDParagraph(RDReportObject* owner, ParagraphFormat format)
    : owner_(owner), format_(std::move(format)) {}

std::unique_ptr<RDParagraph> RDParagraph::Share() const {
  // Made in this paragraph as well, though it is const, so that both point to one LastLines.
  if (!lastLines_) lastLines_ = std::make_shared<LastLines>();
  auto copy = std::make_unique<RDParagraph>(owner_, format_);
  copy->elements_ = elements_;
  copy->lastLines_ = lastLines_;
  return copy;
}

void RDParagraph::SetOwner(RDReportObject* owner) {
  owner_ = owner;
  for (const Ref<RDParagraphElement>& element : elements_) adopt(*element);
}

void RDParagraph::adopt(RDParagraphElement& element) {
  // The field gets a null owner if the paragraph belongs to no text object, as with the value of a
  // field object.
  if (element.IsFieldElement())
    static_cast<RDFieldElement&>(element).SetOwner(dynamic_cast<RDTextObject*>(owner_));
}

RDReportDefinition* RDParagraph::GetReportDefinition() const {
  return owner_ ? owner_->GetReportDefinition() : nullptr;
}

FontManager* RDParagraph::GetFontManager() const {
  RDReportDefinition* report = GetReportDefinition();
  return report ? report->GetFontManager() : nullptr;
}

ParagraphFormat& RDParagraph::EditFormat() {
  DiscardLines();
  return format_;
}

// ---- Elements

void RDParagraph::AddElement(Ref<RDParagraphElement> element) {
  DiscardLines();
  adopt(*element);
  elements_.push_back(std::move(element));
}

void RDParagraph::RemoveFieldElement(size_t index) {
  DiscardLines();
  // Held to the end of the method, since the empty run that may take its place needs its font and
  // colour.
  const Ref<RDParagraphElement> removed = std::move(elements_[index]);
  elements_.erase(elements_.begin() + ptrdiff_t(index));
  const RDFontColour& look = removed->GetFontColour();
  if (elements_.empty()) AddElement(makeRef<RDTextElement>("", look.GetFont(), look.GetColour()));
  JoinEqualRuns();
}

void RDParagraph::JoinEqualRuns() {
  for (size_t first = 0; first < elements_.size(); ++first) {
    const RDParagraphElement& run = *elements_[first];
    std::string text = run.GetText();
    size_t end = first + 1;
    for (; end < elements_.size() && lookAlike(run, *elements_[end]); ++end) {
      const std::string& next = elements_[end]->GetText();
      // The run that would make the text too long ends this group and starts the next. If only two
      // of three runs fit together, the third stays by itself.
      if (text.size() + next.size() > RDTextElement::kLongestRun) break;
      text += next;
    }
    if (end == first + 1) continue;
    // Reached only when runs are really joined, so a call that changes nothing keeps the lines.
    DiscardLines();
    auto joined = makeRef<RDTextElement>(std::move(text), run.GetFontColour());
    joined->SetCharacterSpacing(run.GetCharacterSpacing());
    // `run` refers to the element that is replaced here, so its looks and spacing have to be read
    // before.
    elements_[first] = std::move(joined);
    elements_.erase(elements_.begin() + ptrdiff_t(first) + 1, elements_.begin() + ptrdiff_t(end));
  }
}

std::vector<Ref<RDParagraphElement>> RDParagraph::TakeElements() {
  DiscardLines();
  return std::exchange(elements_, {});
}

bool RDParagraph::HasFieldElements() const {
  return std::ranges::any_of(elements_, [](auto& element) { return element->IsFieldElement(); });
}

int32_t RDParagraph::GetTextLength() const {
  int32_t length = 0;
  for (const Ref<RDParagraphElement>& element : elements_) length += element->GetTextLength();
  return length;
}

ErrorCode RDParagraph::RebindFields(RDSection& target) {
  for (const Ref<RDParagraphElement>& element : elements_)
    if (auto e = element->RebindField(target)) return e;
  return 0;
}

}  // namespace vr
