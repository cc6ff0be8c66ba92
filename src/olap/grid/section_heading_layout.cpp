// Where the texts of a heading stand. Each has the spacing before and above it, and so have the end of a line
// and of the heading.
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "report/bands/design_limits.h"
#include "report/objects/container_ref.h"

namespace vr {
namespace {

Size fullSize(const RDReportObject& object) {
  return object.GetFullRect().size();
}

// The room that its border takes on the left and at the top.
Point borderInset(const RDReportObject& object) {
  return object.GetContentRect().topLeft() - object.GetFullRect().topLeft();
}

}  // namespace

// These are the sizes without borders. The wrap width goes along because breakLines overwrites it
// when one line is enough, so restoring the heading's size alone would not bring the old breaks
// back.
HeadingSizes RDOlapGridSectionHeadingObject::GetSizes() const {
  HeadingSizes sizes{GetSize(), wrapWidth_, {}};
  for (auto& element : elements_) sizes.texts.push_back(element.text->GetSize());
  return sizes;
}

// Neither the heading's nor the texts' SetSize is used, as both would make the grid lay out again
// in the middle of a measurement. Texts are matched by index, so elements_ must not have changed
// since GetSizes.
void RDOlapGridSectionHeadingObject::SetSizes(const HeadingSizes& sizes) {
  setOwnSize(sizes.heading);
  wrapWidth_ = sizes.wrapWidth;
  for (size_t i = 0; i < elements_.size() && i < sizes.texts.size(); ++i) {
    elements_[i].text->SetWidth(sizes.texts[i].cx);
    elements_[i].text->SetHeight(sizes.texts[i].cy);
  }
}

void RDOlapGridSectionHeadingObject::setPlacement(int32_t placement, Size spacing) {
  const bool isPlaced = placement == OLAPItemEntry::Above || placement == OLAPItemEntry::Left;
  placement_ = isPlaced ? OLAPItemEntry::Placement(placement) : OLAPItemEntry::None;
  spacing_ = {std::clamp(spacing.cx, 0, kLongestDesignLength),
              std::clamp(spacing.cy, 0, kLongestDesignLength)};
}

void RDOlapGridSectionHeadingObject::ensureWidth() {
  int32_t widest = 0;
  for (auto& element : elements_) widest = std::max(widest, fullSize(*element.text).cx);
  SetWidth(std::max(GetWidth(), widest + 2 * spacing_.cx));
}

void RDOlapGridSectionHeadingObject::LayoutLines() {
  // Goes first, since lines_ refers to elements by index and could point past the end after a
  // removal. AdjustElementSize calls breakLines directly and so loses no elements.
  removeUnslicedOnes();
  breakLines();
}

void RDOlapGridSectionHeadingObject::breakLines() {
  lines_.clear();
  if (elements_.empty() || placement_ == OLAPItemEntry::None) return setOwnSize({});
  const int32_t gap = spacing_.cx, widest = std::max(GetWidth() - 2 * gap, 0);
  const Point inset = borderInset(*this);
  int32_t y = spacing_.cy;
  RDSectHeadLine line;
  auto closeLine = [&] {
    line.size.cx += gap;
    line.place = {inset.x, limitedLength(inset.y + y)};
    lines_.push_back(line);
    y = limitedLength(y + line.size.cy + spacing_.cy);
    line = {line.first + line.count};
  };
  for (auto& element : elements_) {
    RDSectHeadText& text = *element.text;
    Size size = fullSize(text);
    if (size.cx > widest) {
      text.SetWidth(std::max(text.GetWidth() - (size.cx - widest), 0));
      size.cx = widest;
    }
    // With spacing 100 and wrap width 1000, two texts of 350 share a line: 450 + 100 + 350 is just
    // 900. Two of 400 would reach 1000, so the second starts a new line. The count test keeps a
    // text that is wider than the wrap width from leaving an empty line before it.
    if (line.count && line.size.cx + gap + size.cx > wrapWidth_ - gap) closeLine();
    line.size = {limitedLength(line.size.cx + gap + size.cx), std::max(line.size.cy, size.cy)};
    ++line.count;
  }
  closeLine();
  // With a single line, the heading is as wide as its texts.
  if (lines_.size() == 1) wrapWidth_ = lines_[0].size.cx;
  // y already contains the spacing below the last line: one line of height 300 with spacing 100
  // gives 100 + 300 + 100 = 500.
  setOwnSize({lines_.size() == 1 ? wrapWidth_ : GetWidth(), y});
}

void RDOlapGridSectionHeadingObject::PlaceLines() {
  SetPosition(borderInset(*this));
  for (const RDSectHeadLine& line : lines_) {
    int32_t x = line.place.x;
    for (size_t i = 0; i < line.count; ++i) {
      RDSectHeadText& text = *elements_[line.first + i].text;
      x += spacing_.cx;
      text.SetPosition(Point{x, line.place.y} + borderInset(text));
      x += fullSize(text).cx;
    }
  }
}

// ---- Resizing it

void RDOlapGridSectionHeadingObject::SetSize(Size size) {
  setOwnSize(size);
  if (!grid_ || inFormatEvent()) return;
  ensureWidth();
  wrapWidth_ = GetWidth();
  grid_->Layout();
}

// Lets it grow, measures it, and puts all sizes back.
Rect RDOlapGridSectionHeadingObject::AdjustElementSize(const RDReportObject& object, Size& growth) {
  const HeadingSizes before = GetSizes();
  if (const RDSectHeadElement* element = GetElementOfObject(object)) {
    RDSectHeadText& text = *element->text;
    const int32_t border = fullSize(text).cx - text.GetWidth();
    const int32_t widest = std::max(GetWidth() - 2 * spacing_.cx - border, 0);
    // With a heading of 1000, spacing 100 and a border of 20 the text may be 780 wide, so a text
    // of 700 that asks for 200 more gets 80. The height has no such limit.
    growth.cx = std::min(text.GetWidth() + growth.cx, widest) - text.GetWidth();
    text.SetWidth(text.GetWidth() + growth.cx);
    text.SetHeight(text.GetHeight() + growth.cy);
  } else if (&object == this) {
    SetWidth(GetWidth() + growth.cx);
    ensureWidth();
    wrapWidth_ = GetWidth();
    // Shrinking ends at the widest text: from 1000 by -600, with a text of 500 and spacing 100,
    // ensureWidth goes back to 700 and the growth becomes -300. The height follows from the lines.
    growth = {GetWidth() - before.heading.cx, 0};
  }
  breakLines();
  const Rect full = GetFullRect();
  SetSizes(before);
  breakLines();
  return full;
}

// ---- On the screen

RDReportObject* RDOlapGridSectionHeadingObject::HitTest(Point point) {
  if (!GetFullRect().contains(point)) return nullptr;
  for (auto& element : elements_)
    if (element.text->GetFullRect().contains(point)) return element.text.get();
  return this;
}

bool RDOlapGridSectionHeadingObject::DrawContent(QMDrawContext& context, Point offset,
                                                 std::optional<Color> colour) {
  if (placement_ == OLAPItemEntry::None) return true;
  bool drawn = true;
  // The &= does not stop at a failure, so the texts after it are still drawn.
  for (auto& element : elements_) drawn &= element.text->Draw(context, offset, colour.has_value());
  return drawn;
}

}  // namespace vr
