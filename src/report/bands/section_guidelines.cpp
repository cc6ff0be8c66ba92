// A section's guidelines, and making room between them. "Below" is a greater position.
#include "report/bands/layout_edits.h"
#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"

namespace vr {
namespace {

// The lower bound that FitToContents keeps for a section, even one without objects.
constexpr int32_t kLeastFittedHeight = 220;  // twips
constexpr int32_t kLeastFilledGap = 80;      // a smaller one gets no guideline

bool isText(const RDReportObject& object) {
  return object.IsFieldObject() || object.IsTextObject();
}

int32_t baselineOf(const RDReportObject& object) {
  return object.GetPosition().y + object.GetBaselineOrHeight();
}

// Gives zero for a section without objects, so callers can compare the result with heights and
// positions directly.
int32_t lowestBottom(const QMOwnerArray<RDReportObject>& objects) {
  int32_t bottom = 0;
  for (auto& object : objects) bottom = std::max(bottom, RDSection::GetObjectBottom(*object));
  return bottom;
}

// A drawing object has a second end that must follow. If it ends in the section where it starts,
// the end point moves by the same distance and the shape keeps its size. Otherwise the end lies in
// another section, and the span is worked out again from the new position.
void moveDown(RDReportObject& object, int32_t dy) {
  object.SetTop(object.GetPosition().y + dy);
  if (!object.IsDrawingObject()) return;
  auto& drawing = static_cast<RDDrawingObject&>(object);
  if (drawing.GetEndSection() == drawing.GetSection())
    drawing.endPoint.y += dy;
  else
    drawing.RecomputeSpan(drawing.GetSection(), drawing.GetPosition());
}

}  // namespace

// ---- Finding them

int32_t RDSection::GetGuidelineCount() const {
  return ruler_ ? ruler_->GetGuidelines().GetSize() : 0;
}

int32_t RDSection::IndexOfGuideline(const RDGuideline* guideline) const {
  return ruler_ ? ruler_->GetGuidelines().Find(guideline) : kNotFound;
}

RDGuideline* RDSection::GetGuideline(int32_t index) const {
  return ruler_ ? ruler_->GetGuideline(index) : nullptr;
}

// The search starts from zero connections, so a guideline without objects is not returned, and
// null means that none is connected. On a tie the lower index wins: counts of 0, 3 and 3 give
// index 1.
RDGuideline* RDSection::GetGuidelineWithMostObjects() const {
  RDGuideline* best = nullptr;
  for (int32_t i = 0; i < GetGuidelineCount(); ++i)
    if (GetGuideline(i)->GetConnections().GetSize() > (best ? best->GetConnections().GetSize() : 0))
      best = GetGuideline(i);
  return best;
}

RDGuideline* RDSection::GetFirstGuideline() const {
  return ruler_ ? ruler_->GetFirstGuideline() : nullptr;
}

RDGuideline* RDSection::GetLastGuideline() const {
  return ruler_ ? ruler_->GetLastGuideline() : nullptr;
}

RDGuideline* RDSection::GetGuidelineByOrder(int32_t n) const {
  return ruler_ ? ruler_->GetGuidelineByOrder(n) : nullptr;
}

// ---- Editing them

RDVerticalRulerDefinition& RDSection::needRuler() {
  // The ruler is made on first need, and DeleteGuideline drops it again with the last guideline.
  // The getters above therefore treat a section without a ruler as one without guidelines.
  if (!ruler_) ruler_ = std::make_unique<RDVerticalRulerDefinition>(this);
  return *ruler_;
}

void RDSection::tellGuidelinesChanged() {
  if (RDReportDefinition* report = GetReportDefinition()) report->Changed(ChangeGuidelines);
}

void RDSection::requestHeight(int32_t height) {
  if (RDReportDefinition* report = GetReportDefinition()) SetSectionHeight(*report, *this, height);
}

RDHorizontalGuideline& RDSection::InsertGuideline(int32_t order) {
  RDHorizontalGuideline& guideline = needRuler().InsertGuideline(order);
  tellGuidelinesChanged();
  return guideline;
}

// Does not call tellGuidelinesChanged, unlike InsertGuideline. AttachObjectsToGuidelines adds many
// this way and tells of them once at its end.
RDHorizontalGuideline& RDSection::AddGuideline(int32_t position, bool attach) {
  return needRuler().AddGuideline(position, attach);
}

bool RDSection::DeleteGuideline(RDGuideline& guideline) {
  if (!ruler_ || !ruler_->DeleteGuideline(&guideline)) return false;
  // This can destroy the ruler, so a reference from needRuler must not be kept across a deletion.
  if (GetGuidelineCount() == 0) ruler_.reset();
  tellGuidelinesChanged();
  return true;
}

void RDSection::MoveGuideline(RDGuideline& guideline, int32_t position) {
  guideline.SetPosition(position);
  tellGuidelinesChanged();
}

// With all set, the ruler goes as a whole, including guidelines that still have objects. Otherwise
// only unconnected ones go, and only in a section with free-form placement.
void RDSection::RemoveUnusedGuidelines(bool all) {
  if (all) return ruler_.reset();
  if (!GetSectionOptions()->freeFormPlacement) return;
  // Runs backwards, because each deletion shifts the indexes behind it.
  for (int32_t i = GetGuidelineCount(); i--;)
    if (RDGuideline* guideline = GetGuideline(i); guideline && guideline->GetConnections().IsEmpty())
      DeleteGuideline(*guideline);
}

// ---- Making room

void RDSection::MoveObjectsBelow(int32_t y, int32_t dy, bool byBaseline, bool connectedOnly,
                                 const RDReportObject* changing, int32_t itsBaseline) {
  // An object's top is compared with y, or a text's baseline if byBaseline is set, and an object
  // exactly at y stays. With y at 300, a text whose top is 280 and whose baseline lies 40 lower
  // counts as 320: it moves by baseline but stays by top.
  for (auto& object : objects_) {
    if (connectedOnly && !(isText(*object) && object->FindGuidelineConnection())) continue;
    int32_t position = object->GetPosition().y;
    // For the object that is being changed, the caller's distance from top to baseline counts
    // instead of the one the object reports.
    if (byBaseline && isText(*object))
      position = object.get() == changing ? position + itsBaseline : baselineOf(*object);
    if (position > y) moveDown(*object, dy);
  }
  // The height is only ever raised here; moving objects up does not shrink the section.
  if (const int32_t bottom = lowestBottom(objects_); bottom > GetHeight()) requestHeight(bottom);
}

// False means that there is no ruler. The result is true even if no guideline lay below y.
bool RDSection::MoveGuidelinesBelow(int32_t y, int32_t dy) {
  if (!ruler_) return false;
  for (auto& guideline : ruler_->GetGuidelines())
    if (guideline->GetPosition() > y) guideline->SetPosition(guideline->GetPosition() + dy);
  if (const RDGuideline* last = GetLastGuideline(); last && last->GetPosition() > GetHeight())
    requestHeight(last->GetPosition());
  return true;
}

// The removed guidelines come back with their old indexes and positions in ascending order, the
// order in which they can be put back one by one at those indexes.
std::vector<RDSection::RemovedGuideline> RDSection::FitToContents(bool keepGuidelines) {
  const int32_t bottom = lowestBottom(objects_);
  std::vector<RemovedGuideline> removed;
  for (int32_t i = GetGuidelineCount(); !keepGuidelines && i--;) {
    RDGuideline* guideline = GetGuideline(i);
    if (!guideline || guideline->GetPosition() <= bottom) continue;
    removed.insert(removed.begin(), {i, guideline->GetPosition()});
    DeleteGuideline(*guideline);
  }
  // With the lowest object ending at 150 and a smaller minimum height, this gives 220. A last
  // guideline at 200 with 60 below it then raises that to 260; a negative space below counts as
  // zero.
  int32_t height = std::max({bottom, kLeastFittedHeight, GetMinimumHeight()});
  if (const RDGuideline* last = GetLastGuideline())
    height = std::max(height, last->GetPosition() + std::max(last->GetSpaceBelow(), 0));
  if (height == GetHeight())
    tellGuidelinesChanged();
  else
    requestHeight(height);
  return removed;
}

// ---- Filling

// One line of text below the position, but not beyond the limit. Null when that is no step forward.
RDGuideline* RDSection::addGuidelineBelow(int32_t position, int32_t limit) {
  // The guideline has to exist before its place is known, because the step is asked of the
  // guideline itself. The sum is made in 64 bits, since a position near the limit could overflow
  // 32.
  RDGuideline& guideline = AddGuideline(position + 1, false);
  const int64_t wanted = std::min<int64_t>(limit, int64_t(position) + guideline.AddOffset());
  if (wanted <= position) {
    // Goes to the ruler directly, so that the ruler stays even if it is now empty and no notice is
    // sent.
    ruler_->DeleteGuideline(&guideline);
    return nullptr;
  }
  guideline.SetPosition(int32_t(wanted));
  return &guideline;
}

void RDSection::FillWithGuidelines(int32_t y, bool refit) {
  // Refitting starts at this index, which relies on new guidelines being listed behind those
  // already there.
  const int32_t firstNew = needRuler().GetGuidelines().GetSize();
  // In a section 1000 high, filling goes on from 900 but stops at 930, where no more than 80 is
  // left.
  while (int64_t(y) + kLeastFilledGap < GetHeight()) {
    const RDGuideline* added = addGuidelineBelow(y, GetHeight());
    if (!added) break;
    y = added->GetPosition();
  }
  for (int32_t i = firstNew; refit && i < GetGuidelineCount(); ++i) GetGuideline(i)->EnsureSpacing();
}

void RDSection::fillGap(const RDGuideline& upper, const RDGuideline& lower) {
  const int32_t spacing = lower.GetMinimumSpacing();
  int32_t top = upper.GetPosition() + upper.GetSpaceBelow();
  // Only whole lines are filled in: a gap of 600 with a spacing of 240 gets two guidelines and
  // leaves 120. A spacing of zero or less would never use up the gap, so it adds none.
  for (int32_t gap = lower.GetPosition() - lower.GetSpaceAbove() - top; spacing > 0 && gap >= spacing;
       gap -= spacing) {
    RDGuideline& added = AddGuideline(top, false);
    added.SetPosition(top + added.GetSpaceAbove());
    top = added.GetPosition() + added.GetSpaceBelow();
  }
}

// Above the highest text, and below the guideline of the last.
void RDSection::fillAroundTexts(const RDGuideline* last) {
  // Without texts the top stays above the bottom's zero, which skips the loop that fills the space
  // above them.
  Rect texts{.top = INT32_MAX};
  for (auto& object : objects_) {
    if (!isText(*object)) continue;
    texts.top = std::min(texts.top, object->GetFullRect().top);
    texts.bottom = std::max(texts.bottom, object->GetFullRect().bottom);
  }
  for (int32_t y = 0; texts.top < texts.bottom && int64_t(y) + kLeastFilledGap < texts.top;) {
    const RDGuideline* added = addGuidelineBelow(y, INT32_MAX);
    if (!added) break;
    y = added->GetPosition();
  }
  FillWithGuidelines(last ? last->GetPosition() : texts.bottom, false);
}

void RDSection::AttachObjectsToGuidelines(GuidelineFilling how) {
  // A new ruler replaces the old one, so all earlier guidelines are lost. Texts in cross-tabs are
  // not attached to the new ones.
  ruler_ = std::make_unique<RDVerticalRulerDefinition>(this);
  std::vector<RDReportObject*> waiting;
  for (auto& object : objects_)
    if (isText(*object) && !object->IsFieldObjectInCrossTab() && !object->IsTextObjectInCrossTab())
      waiting.push_back(object.get());

  const RDGuideline* last = nullptr;
  while (!waiting.empty()) {
    // The text whose middle is highest gives a guideline its baseline. Texts with no lower baseline hang on
    // it too.
    const RDReportObject* highest = std::ranges::min(
        waiting, {}, [](const RDReportObject* o) { return o->GetPosition().y + o->GetHeight() / 2; });
    RDHorizontalGuideline& guideline = AddGuideline(baselineOf(*highest), false);
    std::erase_if(waiting, [&](RDReportObject* object) {
      // The chosen text has this very baseline, so each round takes at least one text off the list
      // and the loop ends. A text with a lower middle but a baseline at or above this one joins
      // the same guideline.
      if (baselineOf(*object) > guideline.GetPosition()) return false;
      guideline.AlignObject(*object, false);
      return true;
    });
    if (how.fill && last) fillGap(*last, guideline);
    last = &guideline;
  }
  if (how.fill) fillAroundTexts(last);
  // Refits the guidelines of the texts as well as the filled ones, which is why fillAroundTexts
  // asks for no refit of its own.
  for (int32_t i = 0; how.fill && how.refit && i < GetGuidelineCount(); ++i) GetGuideline(i)->EnsureSpacing();
  tellGuidelinesChanged();
}

}  // namespace vr
