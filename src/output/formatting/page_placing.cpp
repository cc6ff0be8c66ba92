// Where on a page the next section goes.
#include "output/formatting/formatted_page.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr int32_t kLeastRoom = 8;  // half a pixel of the screen, rounded up

bool hasMoreThanLines(const RDSection& section) {
  return std::ranges::any_of(section.GetObjects(), [](auto& object) { return !object->IsDrawingObject(); });
}

bool isPlaceholderOf(const PFFormattedSection& placed, AreaKind kind) {
  return placed.IsTransient() && placed.GetAreaKind() == kind;
}

bool anyObject(const PFFormattedPage& page, bool (PFFormattedObject::*test)() const) {
  return std::ranges::any_of(page.GetSections(),
                             [&](auto& section) { return std::ranges::any_of(section->GetObjects(), test); });
}

}  // namespace

// The slots run from the outside in: 0 for page areas, 1 for the report's, one for each group, and
// the last for the details. Two groups make five slots, with the groups at 2 and 3 and the details
// at 4.
PFFormattedPage::PFFormattedPage(uint32_t number, Size size, PFReportFormatter* formatter,
                                 RDFormattedReport& report)
    : number_(number),
      size_(size),
      formatter_(formatter),
      report_(&report),
      slots_(report.GetDefinition().GetNumberOfGroups() + 3) {}

PFFormattedPage::~PFFormattedPage() = default;

// ---- Questions

int32_t PFFormattedPage::FindSection(const PFFormattedSection* section) const {
  const auto found = std::ranges::find(sections_, section, &Ref<PFFormattedSection>::get);
  return found == sections_.end() ? -1 : int32_t(found - sections_.begin());
}

PFFormattedSection* PFFormattedPage::FirstBodySection() const {
  for (auto& section : sections_)
    if (section->IsBody()) return section.get();
  return nullptr;
}

PFFormattedSection* PFFormattedPage::LastBodySection() const {
  for (auto section = sections_.rbegin(); section != sections_.rend(); ++section)
    if ((*section)->IsBody()) return section->get();
  return nullptr;
}

int32_t PFFormattedPage::GetPageHeaderHeight() const {
  int32_t height = 0;
  for (auto& section : sections_) {
    if (section->IsHeader() && section->GetAreaKind() == AreaKind::Report) continue;
    if (!section->IsHeader() || section->GetAreaKind() != AreaKind::Page) break;
    height += section->size.cy;
  }
  return height;
}

bool PFFormattedPage::HasDeferredObjects() const {
  return anyObject(*this, &PFFormattedObject::IsDeferred);
}

bool PFFormattedPage::HasPlaceHolderObjects() const {
  return anyObject(*this, &PFFormattedObject::WritesAsPlaceholder);
}

bool PFFormattedPage::HasBodyBefore(uint32_t mark) const {
  return firstBodyMark_ < mark;
}

// ---- Sections come

size_t PFFormattedPage::slotOf(const RDSection& section) const {
  switch (section.GetAreaKind()) {
    case AreaKind::Report: return 1;
    case AreaKind::Group: return section.GetIdentifier().groupNumber + 2;
    case AreaKind::Detail: return slots_.size() - 1;
    default: return 0;
  }
}

bool PFFormattedPage::isInColumns(const RDSection& section) const {
  return report_->GetDefinition().settings.kind != ReportKind::Columnar && section.GetArea()->IsMultiColumn();
}

// An underlay lies beneath all that follows it, up to its own footer or the next section of its level.
int32_t PFFormattedPage::topFor(const RDSection& section, bool underlays, uint32_t record) const {
  const size_t slot = slotOf(section);
  // Page footers lie below the height meant for the rest. On a page of 14000 the first starts at
  // 14000, and if it is 500 high, y_ then puts the second at 14500.
  if (slot == 0 && !section.IsHeader()) return std::max(y_, size_.cy);
  const bool inColumns = isInColumns(section), inner = slot >= 2;

  // From this slot on, all sections must end above the new one, underlays too. With slots_.size() it may lie
  // over any underlay.
  size_t below = slot;
  // A step inwards to a header, or a step to a header of the page or report, leaves the underlays
  // beneath. In the same slot only another underlay, or a section of the same record as the
  // underlay just shown, may lie over them. A footer or the next record must clear its own slot
  // and those further in.
  if (slot != currentSlot_) {
    if (section.IsHeader() && (!inner || currentSlot_ < slot)) below = slots_.size();
  } else if (underlays ||
             (lastShown_ && lastShown_->IsUnderlay() && lastShown_->GetRecordNumber() == record &&
              lastShown_->IsHeader() == section.IsHeader())) {
    below = slots_.size();
  }
  if (inner) below = std::min(below, closedSlot_);

  int32_t top = inColumns ? y_ : std::max(y_, lowestY_);
  for (size_t i = below; i < slots_.size(); ++i)
    if (!inColumns || slots_[i].columnX == columnX_) top = std::max(top, slots_[i].bottom);
  // Of the underlays in columns, the slots know only those of the last one.
  if (!inColumns && below < slots_.size() && report_->GetDefinition().settings.kind != ReportKind::Columnar)
    for (auto& placed : sections_)
      if (placed->IsUnderlay() && slotOf(placed->GetSection()) >= below)
        top = std::max(top, placed->GetRect().bottom);
  return top;
}

Size PFFormattedPage::GetAvailableSpace(const RDSection& section, bool underlays, uint32_t record) const {
  const int32_t room = size_.cy - topFor(section, underlays, record);
  return {size_.cx - GetColumnLeft(section), room < kLeastRoom ? 0 : room};
}

int32_t PFFormattedPage::GetColumnLeft(const RDSection& section) const {
  return isInColumns(section) ? columnX_ : 0;
}

void PFFormattedPage::place(PFFormattedSection& placed) {
  const RDSection& section = placed.GetSection();
  const bool inColumns = isInColumns(section);
  const size_t slot = slotOf(section);
  // topFor has to come first: it reads closedSlot_, currentSlot_ and lastShown_ as the previous
  // section left them, and all three change below.
  y_ = topFor(section, placed.IsUnderlay(), placed.GetRecordNumber());
  if (!inColumns) columnX_ = 0;
  if (slot >= 2) closedSlot_ = SIZE_MAX;
  placed.position.y = y_;
  placed.suppressedLevels = std::exchange(suppressedLevels_, 0);

  const int32_t bottom = y_ + placed.size.cy;
  // Each slot keeps the lowest end, within one column, of what stands in it or further in. Take
  // one group whose underlaid header is 3000 high at 1000: slots 0 to 2 get 4000, and y_ stays at
  // 1000. A details section of 300 then starts at 1000 and sets slot 3 to 1300, while the others
  // keep 4000. The next record starts at 1300, but the group's footer at 4000.
  for (Slot& one : std::span(slots_).first(slot + 1))
    one = {one.columnX == columnX_ ? std::max(one.bottom, bottom) : bottom, columnX_};
  if (!placed.IsUnderlay()) y_ = bottom;
  if (!inColumns) columnTop_ = labelTop_ = lowestY_ = y_;
  currentSlot_ = slot;
  lastShown_ = &placed;
}

bool PFFormattedPage::AddSection(Ref<PFFormattedSection> section) {
  if (section->IsBlank() && section->GetSuppressIfBlank() && hasMoreThanLines(section->GetSection())) {
    MarkSuppressedArea(section->GetSection());
    return false;
  }
  if (section->IsHeader() && !sections_.empty() && isPlaceholderOf(*sections_.back(), AreaKind::Detail))
    sections_.pop_back();
  sections_.push_back(section);
  section->mark_ = TakeMark();
  place(*section);
  if (section->IsBody() && !section->isSpaceAbove) firstBodyMark_ = std::min(firstBodyMark_, section->mark_);
  return true;
}

bool PFFormattedPage::ShowsValueOf(const RDReportObject& object) const {
  const auto isShownIn = [&](const Ref<PFFormattedSection>& section) {
    return &section->GetSection() == object.GetSection() && !section->IsTransient() &&
           std::ranges::any_of(section->GetObjects(), [&](const auto& shown) {
             return &shown->GetReportObject() == &object && shown->IsVisible();
           });
  };
  return std::any_of(sections_.rbegin(), sections_.rend(), isShownIn);
}

int32_t PFFormattedPage::GetSpaceAbove() const {
  int32_t height = 0;
  for (auto& section : sections_)
    if (section->isSpaceAbove && !section->IsUnderlay()) height += section->size.cy;
  return height;
}

// Cuts from the top down, and no more than GetSpaceAbove() counts. To cut 500 from spaces of 300
// and 400, the first shrinks to 0, the second moves up 300 and shrinks to 200, and all below moves
// up 500. The stored places and slots must follow, or the next section would leave a gap.
void PFFormattedPage::CutSpaceAbove(int32_t by) {
  int32_t cut = 0;
  for (auto& section : sections_) {
    section->position.y -= cut;
    if (!section->isSpaceAbove || section->IsUnderlay()) continue;
    const int32_t own = std::clamp(by - cut, 0, section->size.cy);
    section->size.cy -= own;
    cut += own;
  }
  for (int32_t* place : {&y_, &columnTop_, &labelTop_, &lowestY_}) *place -= cut;
  for (Slot& slot : slots_) slot.bottom -= cut;
}

// However many records print nothing, only a few placeholders stay.
void PFFormattedPage::AddPlaceholder(Ref<PFFormattedSection> placeholder) {
  // Placeholders take no room, since they bypass place() and y_ stays. When a footer follows the
  // placeholders of its header and details, the loop drops the details and the test after it drops
  // the header of the same area pair. The next header in turn replaces the footer.
  auto lastIs = [&](AreaKind kind, bool header) {
    return !sections_.empty() && isPlaceholderOf(*sections_.back(), kind) &&
           sections_.back()->IsHeader() == header;
  };
  if (lastIs(AreaKind::Detail, true) && placeholder->GetAreaKind() == AreaKind::Detail) return;
  while (lastIs(AreaKind::Detail, true) || lastIs(AreaKind::Group, false)) sections_.pop_back();
  if (lastIs(AreaKind::Group, true) && &sections_.back()->GetAreaPair() == &placeholder->GetAreaPair())
    sections_.pop_back();
  placeholder->position = {columnX_, y_};
  placeholder->mark_ = TakeMark();
  sections_.push_back(std::move(placeholder));
}

void PFFormattedPage::MarkSuppressedArea(const RDSection& section) {
  suppressedLevels_ |= levelSetOf(LevelOf(*section.GetAreaPair()));
}

// Remembers that a group has ended even if its footer is never placed. Otherwise a header further
// in could lie over the ended group's underlays, since topFor would see only a step inwards. Of
// several groups the outermost counts, until a group or details section is placed.
void PFFormattedPage::NoteSectionLevel(const RDSection& section) {
  if (section.GetAreaKind() == AreaKind::Group && !section.IsHeader())
    closedSlot_ = std::min(closedSlot_, slotOf(section));
}

void PFFormattedPage::AdvanceY(int32_t distance) {
  y_ = std::min(y_ + distance, size_.cy);
}

// The sections keep their distances and move down until the lowest ends at the page height, but
// never up. If the given one is not on the page, all of them move.
void PFFormattedPage::PushSectionsToBottom(const PFFormattedSection& from) {
  const auto moved = std::span(sections_).subspan(size_t(std::max(FindSection(&from), 0)));
  int32_t bottom = 0;
  for (auto& section : moved) bottom = std::max(bottom, section->GetRect().bottom);
  for (auto& section : moved) section->position.y += std::max(size_.cy - bottom, 0);
  y_ = size_.cy;
  if (!isInColumns(from.GetSection())) columnTop_ = labelTop_ = lowestY_ = y_;
}

// ---- Sections go

void PFFormattedPage::RemoveSectionsFrom(uint32_t mark) {
  // Relies on marks rising along the list. y_ ends at the top of the earliest removed section that
  // is no placeholder, and lastShown_ is cleared because it may point at a section that is gone.
  for (; !sections_.empty() && sections_.back()->mark_ >= mark; sections_.pop_back())
    if (!sections_.back()->IsTransient()) {
      y_ = sections_.back()->position.y;
      lastShown_ = nullptr;
    }
  // This is the smallest mark of the body sections, so once it is removed none of them is left.
  if (firstBodyMark_ >= mark) firstBodyMark_ = UINT32_MAX;
}

// The sections that stay are placed again in order. Everything topFor reads must be cleared before
// that, or they would be set below their own old places, and lastShown_ might point at a section
// just erased.
void PFFormattedPage::Reset() {
  std::erase_if(sections_, [](auto& section) { return section->repeating; });
  y_ = columnX_ = columnTop_ = labelTop_ = lowestY_ = 0;
  std::ranges::fill(slots_, Slot{});
  currentSlot_ = 0;
  closedSlot_ = SIZE_MAX;
  lastShown_ = nullptr;
  for (auto& section : sections_)
    if (!section->IsTransient()) place(*section);
}

// ---- Columns and labels

int32_t PFFormattedPage::columnWidth() const {
  const int32_t width = report_->GetDefinition().settings.layout.width;
  return width > 0 ? width : size_.cx;
}

// With labels 2000 high, one begun at 4000 and y_ at 4600, 1400 is left. On a page of 5000 the
// label does not fit, so the room is 0, or 400 if it may be cut.
int32_t PFFormattedPage::GetRoomInLabel(bool mayBeCut) const {
  const int32_t height = report_->GetDefinition().settings.layout.height, left = size_.cy - labelTop_;
  if (y_ >= size_.cy || (left < height && !mayBeCut)) return 0;
  return std::max(labelTop_ + std::min(height, left) - y_, 0);
}

bool PFFormattedPage::CanStartNewColumn() const {
  const ReportSettings& settings = report_->GetDefinition().settings;
  if (settings.kind == ReportKind::Columnar) return false;
  if (settings.kind == ReportKind::Labels && size_.cy - columnTop_ < settings.layout.height) return false;
  // The present column and a whole further one must both fit. On a page of 11000 with columns of
  // 3500 and gaps of 200 they start at 0, 3700 and 7400, where the sum turns negative. A layout
  // width of 0 gives a single column.
  return int64_t(size_.cx) - columnX_ - std::max(settings.layout.horizontalGap, 0) - columnWidth() >=
         columnWidth();
}

void PFFormattedPage::StartNewColumn() {
  columnX_ += std::max(report_->GetDefinition().settings.layout.horizontalGap, 0) + columnWidth();
  // Keeps the end of the longest column, so that a section across the page starts below all of
  // them.
  lowestY_ = std::max(lowestY_, y_);
  y_ = labelTop_ = columnTop_;
}

bool PFFormattedPage::HasBodyAboveColumns() const {
  return std::ranges::any_of(sections_, [this](auto& placed) {
    return placed->IsBody() && placed->size.cy > 0 && !placed->IsUnderlay() &&
           !isInColumns(placed->GetSection());
  });
}

void PFFormattedPage::setFull() {
  columnX_ = size_.cx;
  y_ = columnTop_ = labelTop_ = lowestY_ = size_.cy;
}

void PFFormattedPage::NextColumn() {
  const ReportSettings& settings = report_->GetDefinition().settings;
  const SectionLayoutRecord& layout = settings.layout;
  const bool labels = settings.kind == ReportKind::Labels;
  const int64_t leastRoom = labels ? std::max(layout.height, 1) : 1;
  // A label takes its full height even when filled less, and more if its sections run over. Begun
  // at 4000 with a height of 2000 and filled to 5500, it ends at 6000, and a vertical gap of 100
  // puts the next at 6100.
  const int64_t end = labels ? std::max<int64_t>(int64_t(labelTop_) + layout.height, y_) : y_;
  y_ = int32_t(std::clamp<int64_t>(end + layout.verticalGap, 0, size_.cy));
  lowestY_ = std::max(lowestY_, y_);

  if (layout.printingDirection == SectionLayoutRecord::kDownThenAcross) {
    labelTop_ = y_;
    if (size_.cy - y_ < leastRoom) CanStartNewColumn() ? StartNewColumn() : setFull();
    return;
  }
  // An underlay does not move y_, so its end is taken from the section itself. The next row has to
  // start below it too.
  if (lastShown_) lowestY_ = std::max(lowestY_, std::min(lastShown_->GetRect().bottom, size_.cy));
  if (CanStartNewColumn()) return StartNewColumn();
  columnX_ = 0;
  y_ = columnTop_ = labelTop_ = lowestY_;
  if (size_.cy - y_ < leastRoom) setFull();
}

}  // namespace vr
