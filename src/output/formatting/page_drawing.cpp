// How large a finished page is, and how it is drawn: backgrounds, boxes, lines, and on top the objects.
#include "output/formatting/clip_scope.h"
#include "output/formatting/formatted_page.h"
#include "output/formatting/grids/formatted_grid.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// Measures a finished page, splits off what lies on further sheets, and draws it. Widths start
// from the sections: FitWidth lets one grow with its objects, while GetContentWidth and
// WidenToGrids gather the results into values the page keeps. TakeFurtherSheets moves objects out
// into new pages, so the page has fewer objects afterwards. Draw and DrawClipped differ in their
// clip and in which sections they want, and share drawSections for the painting.
void standAlone(PFFormattedObject& object) {
  if (object.IsGrid()) static_cast<PFFormattedGridObject&>(object).StandAlone();
}

}  // namespace

// ---- A section

void PFFormattedSection::DrawBackground(QMDrawContext& context, Point offset) const {
  if (!options_ || options_->backColor == kNoColour) return;
  const Brush brush{BrushStyle::Solid, options_->backColor};
  context.FillRect(GetRect().moved(offset), &brush);
}

void PFFormattedSection::Draw(QMDrawContext& context, const Rect& clip, Point offset) const {
  // Bounds are relative to the section, so they are compared with its size and not with its place
  // on the page.
  auto reachesOut = [&](const std::unique_ptr<PFFormattedObject>& object) {
    const Rect& bounds = object->GetBounds();
    return bounds.left < 0 || bounds.top < 0 || bounds.right > size.cx || bounds.bottom > size.cy;
  };
  std::optional<ClipScope> scope;  // objects keep to their bounds, and a clip is dear on a printer
  // The scope is declared outside this block so that the clip lasts until the objects are drawn.
  // If nothing of the section is visible, they are skipped altogether.
  if (std::ranges::any_of(objects_, reachesOut)) {
    if (!scope.emplace(context, GetRect().moved(offset)).IsVisible()) return;
  }
  // Objects that begin beyond the right edge are skipped, and so are lines and boxes, which the
  // page draws from its own lists.
  for (auto& object : objects_)
    if (object->GetPosition().x < size.cx && !object->GetReportObject().IsDrawingObject())
      object->Draw(context, clip, position + offset);
}

// What was designed to fit and has grown widens it. What was designed beyond the edge is cut off there, and
// so is a frame that only a condition draws.
void PFFormattedSection::FitWidth(int32_t least) {
  // With a least width of 10000, an object designed to end at 9500 that now ends at 12000, or
  // 12100 with its frame, makes the section 12100 wide. One designed to end at 10500 leaves it at
  // 10000.
  size.cx = least;
  for (auto& object : objects_)
    if (object->GetRect().right > least && object->GetReportObject().GetFullRect().right <= least)
      size.cx = std::max(size.cx, object->GetOuterRect().right);
}

// ---- A page

int32_t PFFormattedPage::GetContentWidth(int32_t width) {
  // The first positive result is kept, so a width passed in later no longer changes the sections.
  // A width of 0 measures them as they are.
  if (contentWidth_ > 0) return contentWidth_;
  for (auto& section : sections_) {
    if (section->IsTransient()) continue;
    if (width) section->FitWidth(width);
    contentWidth_ = std::max(contentWidth_, section->GetRect().right);
  }
  return contentWidth_;
}

int32_t PFFormattedPage::GetContentHeight() const {
  int32_t height = 0;
  for (auto& section : sections_)
    if (!section->IsTransient()) height = std::max(height, section->GetRect().bottom);
  return height;
}

int32_t PFFormattedPage::WidenToGrids() {
  for (auto& section : sections_) {
    // Simple objects do not make a section wider here, so a section with nothing else is passed
    // over.
    if (std::ranges::all_of(section->GetObjects(), &PFFormattedObject::IsSimpleObject)) continue;
    const int32_t designed = section->size.cx;
    section->FitWidth(designed);
    // Zero means that nothing has grown. With a designed width of 10000 and a grid reaching to
    // 25000, the section at x = 0 becomes 25000 wide, and so does the answer if the page is
    // narrower.
    int32_t right = section->size.cx > designed ? section->size.cx : 0;
    for (auto& object : section->GetObjects())
      if (object->WidensPage()) right = std::max(right, object->GetOuterRect().right);
    section->size.cx = std::max(section->size.cx, right);
    if (right) widestExtent_ = std::max(widestExtent_, section->position.x + right);
  }
  return std::max(size_.cx, widestExtent_);
}

std::map<int32_t, Ref<PFFormattedPage>> PFFormattedPage::TakeFurtherSheets(int32_t distance) {
  std::map<int32_t, Ref<PFFormattedPage>> sheets;
  for (auto& section : sections_) {
    std::map<int32_t, std::vector<std::unique_ptr<PFFormattedObject>>> further;
    // The key is the left edge of the sheet: with a distance of 10000, an object at 12000 in a
    // section at 500 stands at 12500 and goes to sheet 10000. The distance must not be 0.
    for (auto& object : section->objects_)
      if (const int32_t left = (section->position.x + object->GetPosition().x) / distance * distance;
          left > 0 && object->WidensPage())
        further[left].push_back(std::move(object));
    if (further.empty()) continue;
    // Moving the objects out left null pointers behind, which must go before the next loop looks
    // into them.
    std::erase(section->objects_, nullptr);
    for (auto& object : section->objects_) standAlone(*object);
    for (auto& [left, objects] : further) {
      Ref<PFFormattedPage>& page = sheets[left];
      // Sections with objects on the same sheet share one page, which keeps the number of this
      // one.
      if (!page) page = makeRef<PFFormattedPage>(number_, size_, formatter_, *report_);
      auto part = makeRef<PFFormattedSection>(section->section_, section->source_, section->record_);
      part->SetOptions(section->options_);
      part->position.y = section->position.y;
      part->size.cy = section->size.cy;
      part->blank = false;
      for (auto& object : objects) {
        standAlone(*object);
        // The part does not take over the section's x, so the object takes it in: 12000 + 500 -
        // 10000 = 2500. The bounds are updated before the width of the part is taken from them.
        object->SetPosition(object->GetPosition() + Point{section->position.x - left, 0});
        object->UpdateBounds();
        part->size.cx = std::max(part->size.cx, object->GetBounds().right);
        part->AddObject(std::move(object));
      }
      page->sections_.push_back(std::move(part));
    }
  }
  // Sections on a sheet all end at the same right edge, that of the widest. It is measured once,
  // before the sizes change.
  for (auto& [left, page] : sheets)
    for (const int32_t right = page->GetContentWidth(); auto& section : page->sections_)
      section->size.cx = right - section->position.x;
  return sheets;
}

void PFFormattedPage::Draw(QMDrawContext& context, Point origin) const {
  Rect visible;
  context.GetClipBoxTwips(visible);
  drawSections(context, visible, origin, [](const PFFormattedSection&) { return true; });
}

ErrorCode PFFormattedPage::DrawClipped(QMDrawContext& context, const Rect& clip, Point origin) const {
  // Only the height is compared, and touching is not enough: with a clip from 1000 to 2000, a
  // section ending at 1000 is left out.
  auto meetsClip = [&](const PFFormattedSection& section) {
    const Rect rect = section.GetRect().moved(origin);
    return rect.top < clip.bottom && rect.bottom > clip.top;
  };
  const ErrorCode failure = guarded([&] { drawSections(context, clip, origin, meetsClip); });
  return withCause(error::pageNotDrawn, failure);
}

void PFFormattedPage::drawSections(QMDrawContext& context, const Rect& clip, Point origin,
                                   const std::function<bool(const PFFormattedSection&)>& wanted) const {
  // All backgrounds come before anything else, so that one section's background cannot cover the
  // boxes, lines or objects of another.
  for (auto& section : sections_)
    if (!section->IsTransient() && wanted(*section)) section->DrawBackground(context, origin);
  // Boxes and lines belong to the page and are drawn whichever sections are wanted.
  for (auto* list : {&boxes_, &lines_})
    for (auto& object : *list) object->Draw(context, origin);
  for (auto& section : sections_)
    if (!section->IsTransient() && wanted(*section)) section->Draw(context, clip, origin);
}

}  // namespace vr
