/*
 * Turns a subreport object into a piece of the page around it, by running a formatter of its own
 * over the subreport's data. Format evaluates the object's formats, builds the data source and has
 * formatPage lay out one page into the room that is left; what does not fit is noted as a split
 * state, from which the piece on the next page goes on. The laid out page stays in page_, which
 * drawing, listing and loading of values read, and which is null whenever there is nothing to
 * show. Columns that run onto further sheets wait in further_ until TakeFurtherPieces makes pieces
 * of them.
 */
#include "output/formatting/subreport/formatted_subreport.h"

#include "formula/host.h"
#include "output/formatting/clip_scope.h"
#include "output/formatting/objects/split_state.h"
#include "output/formatting/subreport/subreport_builder.h"
#include "report/bands/areas.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "report/sources/record_reader.h"
#include "report/sources/subreport_source.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

// By so much a subreport that is to move to the next page overhangs this one.
constexpr int32_t kOverhang = 10;

int32_t verticalInsetsOf(const RDReportObject& object) {
  return toTwips(int64_t(object.contentInsets.top) + object.contentInsets.bottom);
}

// How many pages a subreport takes that begins on this one. Once all pages have been formatted, the state of
// the next one tells where it goes on.
int32_t pagesFrom(const FormatRequest& request, const RDReportObject& object) {
  // Until the state list is final the answer is a provisional 1.
  if (!request.pageStateOut || !request.formatter->IsStateListFinal()) return 1;
  const uint32_t next = request.pageStateOut->GetPageNumber();
  const PFPageState& known = request.formatter->FindPageState(next);
  // The same object is printed for many records. Only if the next page starts with this very
  // record does the split state found there belong to this instance.
  const bool isSameRecord =
      known.start.record && known.start.record->GetNumber() == request.reader.GetRecordNumber();
  const PFSplitState* rest = findSplitState(&known, object);
  if (known.GetPageNumber() != next || !isSameRecord || !rest || !rest->snapshot) return 1;
  const FLVariableSnapshot& second = *rest->snapshot;
  // The second page's total includes the first page only if the numbering has not begun anew
  // there. Page 2 that is also number 2 in a numbering of 3 gives 3; with a restart on page 2 this
  // page stands alone and the answer is 1.
  return second.GetPageNumber() == 2 && second.pageInNumbering == 2 ? second.pagesInNumbering : 1;
}

bool isShown(const RDReportObject& object) {
  return (*object.GetObjectFormat())->shown;
}

// The column width counts only in an area with several columns and when it is positive; it never
// exceeds the page width.
int32_t widthOfColumn(const RDSection& section, int32_t pageWidth) {
  const int32_t column = section.GetReportDefinition()->settings.layout.width;
  return section.GetArea()->IsMultiColumn() && column > 0 ? std::min(pageWidth, column) : pageWidth;
}

// A section that begins to the left of the sheet ends so much before it does.
int32_t endOfSheet(const FormatRequest& request) {
  // With a right limit of 12000, a section at 500 has 11500. One at -500 gets 12000 and not 12500.
  return request.rightLimit - std::max(request.sectionLeft, 0);
}

// Where the next thing begins to the right of the object, or else the page ends.
int32_t endOfRoomBeside(const RDReportObject& object, int32_t pageWidth) {
  const Rect own = object.GetFullRect();
  const int32_t right = object.GetContentRect().right;  // Borders may overlap.
  const RDSection& section = *object.GetSection();
  int32_t end = widthOfColumn(section, pageWidth);
  for (auto& other : section.GetObjects()) {
    const Rect place = other->GetFullRect();
    // Objects that merely touch the upper or lower edge are not beside it and do not limit the
    // room.
    if (!isShown(*other) || place.top >= own.bottom || place.bottom <= own.top) continue;
    // What begins at or past the content's right edge ends the room with its own border. A box
    // that reaches at least as far right as the object ends it at the box's right edge, so that
    // the subreport does not grow out of its frame.
    if (other->GetContentRect().left >= right)
      end = std::min(end, place.left);
    else if (other->IsBoxObject() && place.right >= own.right)
      end = std::min(end, place.right);
  }
  // This may lie left of the object's own right edge, for instance when it overhangs the page;
  // mostWidth makes up for that.
  return end;
}

int32_t endOfDesign(const RDSection& section) {
  int32_t right = 0;
  for (auto& object : section.GetObjects())
    if (isShown(*object)) right = std::max(right, object->GetFullRect().right);
  return right;
}

// This width is the same whether the page is formatted for output or only for its size.
int32_t widthOfContent(const PFFormattedPage& page) {
  // The design's right edge is kept from one section to the next and worked out again only when
  // the design changes, since thousands of records may share it.
  int32_t width = 0, rightOfDesign = 0;
  const RDSection* design = nullptr;
  for (auto& section : page.GetSections()) {
    if (section->IsTransient()) continue;
    if (&section->GetSection() != design) {  // Records repeat their section.
      design = &section->GetSection();
      rightOfDesign = endOfDesign(*design);
    }
    // Starting from the design makes a section count as wide as designed, even if its visible
    // objects end earlier on this page.
    int32_t right = rightOfDesign;
    for (auto& object : section->GetObjects())
      if (object->IsVisible()) right = std::max(right, object->GetOuterRect().right);
    width = std::max(width, toTwips(int64_t(section->position.x) + right));
  }
  return width;
}

template <class Formatted>
std::unique_ptr<PFFormattedObject> makeFormatted(RDSubreportObject& object, bool hidden) {
  auto formatted = std::make_unique<Formatted>(object);
  if (hidden) formatted->Hide();
  return formatted;
}

}  // namespace

// Without a definition the result stays null and the call still succeeds, so callers must check
// the pointer. An object that lacks its record does get a piece, but a hidden one.
ErrorCode RDSubreportObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                                   DSRecordReader& reader) {
  result = nullptr;
  if (!GetSubreportDefinition()) return 0;
  const bool lacksRecord = LacksRecord(reader);
  return guarded([&] {
    result = IsOnDemand() ? makeFormatted<PFFormattedSubreportCaption>(*this, lacksRecord)
                          : makeFormatted<PFFormattedSubreportObject>(*this, lacksRecord);
  });
}

PFFormattedSubreportObject::PFFormattedSubreportObject(RDSubreportObject& object, PFFormattedSection* section)
    : OfSubreport(object, section) {}

// The cast holds because the constructor takes nothing but an RDSubreportObject.
RDSubreportObject& PFFormattedSubreportObject::subreport() const {
  return static_cast<RDSubreportObject&>(GetReportObject());
}

RDReportDefinition& PFFormattedSubreportObject::GetSubreportOnPage() const {
  return *subreport().GetSubreportDefinition();
}

// ---- Formatting

ErrorCode PFFormattedSubreportObject::Format(bool&, const FormatRequest& request) {
  // An early return below, for a hidden object or a cancelled read, must not leave the page of an
  // earlier call to be drawn.
  continued_ = unsplittable_ = false;
  page_ = nullptr;
  further_.clear();
  const ErrorCode failure = guarded([&] { return format(request); });
  return withCause(error::subreportNotFormatted, failure);
}

ErrorCode PFFormattedSubreportObject::format(const FormatRequest& request) {
  const FormulaContext context{&request.reader};
  if (auto e = ResolveFormats(context)) return e;
  if (auto e = subreport().GetFontColour()->Evaluate(context, fontColour_)) return e;
  takeDesignBounds();
  // A hidden subreport stops here, before its parameters are worked out or any data is read.
  if (!IsVisible()) return 0;
  if (auto e = evaluateTabCaption(subreport(), context, tabCaption_)) return e;
  if (!request.formatter || !request.formatter->GetParameters()) return QMSetError(error::notSupported);

  // Lasts until the method returns, so the parameters, the source and the page are all worked out
  // within it.
  const RDReportFormulaInterface::WithinReport within(
      *subreport().GetSubreportDocument()->GetFormulaInterface(), request.reader);
  DSDataSourceBase& around = *request.reader.GetDataSource();
  const bool keep = request.formatter->KeepsSubreports();
  DSDataSourceBase* source = nullptr;
  // Must come before the source is built, which takes its parameter values from linked_.
  if (auto e = UpdateSubreportParameters(subreport(), *request.formatter->GetParameters(), request.reader,
                                         linked_))
    return QMSetError(error::subreportDataNotRead, e);
  const ErrorCode failure = BuildSubreportSource(
      subreport(), *linked_, request.reader, {.readMissing = !around.IsCancelled(), .keep = keep}, source);
  // Cancelling is no failure: the source around it is marked as cancelled, and this piece stays
  // without a page.
  if (QMIsUserCancelled(failure)) {
    around.SetCancelled(true, CancelScope::OnlyThis);
    return 0;
  }
  if (failure || !source) return failure;
  if (!keep) request.formatter->HoldLatest(*source);
  const DataSourceUse formatted(source);
  const ErrorCode e = formatPage(request, *source);
  // There may be thousands of instances. One that goes on at the next page is read on at once.
  if (formatted && !continued_) formatted->ReleaseCaches();
  return e;
}

// The height left for content. A piece that goes on from the page before already has its position
// on this page; otherwise the part of the section on earlier pages is taken off. With a limit of
// 10000, y 3000, offset 1000, a border of 20 and insets of 100, it is 10000 - 2000 - 20 - 100 =
// 7880. If the object cannot grow and is 1500 high, it is 1400. The result may be negative;
// formatPage raises it.
int32_t PFFormattedSubreportObject::roomOnPage(const FormatRequest& request) const {
  const int64_t top =
      resumed_ ? position_.y : std::max<int64_t>(int64_t(position_.y) - request.sectionOffset, 0);
  int64_t room = request.bottomLimit - top - GetBottomBorderExtent();
  if (!format_->canGrow) room = std::min<int64_t>(room, size_.cy);
  return toTwips(room - verticalInsetsOf(GetReportObject()));
}

// The border at the right comes off too: up to 9000, from x 1000 with a border of 20, there are
// 7980 twips.
int32_t PFFormattedSubreportObject::roomUpTo(int32_t end) const {
  const int64_t border = int64_t(GetOuterRect().right) - GetRect().right;
  return std::max(toTwips(end - border - position_.x), 0);
}

// A subreport that has become wider than its object takes the room beside it.
int32_t PFFormattedSubreportObject::mostWidth(const FormatRequest& request) const {
  // Never less than the object's present width, even if a neighbour overlaps it. The clamp in
  // formatPage depends on this, as its upper bound must not lie below its lower one.
  return std::max(size_.cx, roomUpTo(endOfRoomBeside(GetReportObject(), endOfSheet(request))));
}

FurtherSheets PFFormattedSubreportObject::roomOnFurtherSheets(const FormatRequest& request) const {
  const Rect& insets = GetReportObject().contentInsets;
  // The distance between sheets is taken over from the request if it has one, so that nested
  // content breaks at the same places. Otherwise the right limit serves as the distance.
  const int32_t distance = request.furtherSheets ? request.furtherSheets->distance : request.rightLimit;
  const int32_t borders = GetOuterRect().width() - GetRect().width();
  return {.width = toTwips(int64_t(widthOfColumn(*GetReportObject().GetSection(), distance)) - borders -
                           insets.left - insets.right),
          .distance = distance};
}

ErrorCode PFFormattedSubreportObject::formatPage(const FormatRequest& request, DSDataSourceBase& source) {
  source_.Set(&source);
  PFReportFormatter formatter(*subreport().GetSubreportDocument(), source,
                              request.formatter->GetParameters());
  PFSubreportPageBuilder builder(formatter, *request.formatter, request.measuring);

  const PFSplitState* before = resumedFrom(request.pageStateIn);
  Ref<FLVariableValueSet> shared;
  if (auto e = request.reader.EvaluateVariables(shared, FLValueSetKind::SharedOnly)) return e;
  // The shared variables as they were when the subreport began. Later pages take them from the
  // split state and not from the reader, so all its pieces carry the same values; null stands for
  // no values.
  sharedAtStart_ = before ? before->sharedAtStart : shared->HasNoValues() ? nullptr : shared;
  Ref<PFPageState> start;
  if (before && before->snapshot) {
    // The snapshot is the next state that the builder gave for the page before, stored further
    // down in this method.
    start = Ref(static_cast<PFPageState*>(before->snapshot.get()));
  } else {
    start = makeRef<PFPageState>();
    start->pagesInNumbering = pagesFrom(request, GetReportObject());
  }
  // An object that cannot grow never goes on at the next page, so this page is its last chance as
  // well. It then gets at least 1 twip of room, where others may get 0.
  const bool lastChance = request.noRetry || !format_->canGrow;
  const int32_t room = std::max(roomOnPage(request), lastChance ? 1 : 0);
  const int32_t most = mostWidth(request);
  const FurtherSheets further = roomOnFurtherSheets(request);
  // The width of its object says how many columns stand beside each other.
  const bool inColumns = GetSubreportOnPage().settings.kind != ReportKind::Columnar;
  DSDataSourceBase& around = *request.reader.GetDataSource();
  source.needsAllValues = around.needsAllValues;
  // The largest width may reach past the sheet if the object itself does; the content is laid out
  // only as wide as the sheet allows.
  const Rect& insets = GetReportObject().contentInsets;
  // The design may be wider than the page.
  const int32_t onSheet = std::min(most, roomUpTo(endOfSheet(request)));
  const int32_t width = std::max(toTwips(int64_t(onSheet) - insets.left - insets.right), 0);
  if (auto e =
          builder.FormatSubreportPage(*start, {.size = {inColumns ? size_.cx : width, room},
                                               .further = further,
                                               .lastChance = lastChance,
                                               .mode = noContent ? FormatMode::SizeOnly : FormatMode::Output,
                                               .placeholders = request.placeholder,
                                               .afterCancel = around.IsCancelled(),
                                               .shared = shared}))
    return e;
  // Tells the source around it that values were missing, and resets the mark so that the next page
  // reports only its own.
  if (std::exchange(source.pagesLackValues, false)) around.pagesLackValues = true;
  // A subreport whose own source was cancelled while all values are needed would show incomplete
  // results, so it counts as cancelled too.
  const bool lacksValues = source.needsAllValues && source.IsCancelled() && !around.IsCancelled();
  if (builder.WasCancelled() || lacksValues) {
    around.SetCancelled(true, CancelScope::OnlyThis);
    return 0;
  }

  const Ref<PFFormattedPage> page = builder.GetPage();
  const int32_t shown =
      page ? toTwips(int64_t(page->GetContentHeight()) + verticalInsetsOf(GetReportObject())) : 0;
  // If the object cannot grow, what is left over is not carried to the next page.
  continued_ = builder.GetNextState() && format_->canGrow;
  // A subreport that is complete on one page keeps at least its designed height: with 2000 in the
  // design, content of 1200 leaves 2000 and content of 3000 gives 3000. One that goes on, or comes
  // from the page before, is just as high as its content.
  if (page && (resumed_ || continued_ || shown > size_.cy)) size_.cy = shown;
  // Noted before the height is changed below, since the offset must grow by what really stands
  // here: 4000 from earlier pages and 3000 on this one make 7000.
  if (continued_ && request.pageStateOut) {
    PFSplitState rest(&GetReportObject(), toTwips(int64_t(resumeOffset_) + size_.cy));
    rest.snapshot = builder.GetNextState();
    rest.sharedAtStart = sharedAtStart_;
    addSplitState(*request.pageStateOut, rest);
  }
  // Makes the piece reach past the end of the page, so that it is seen to have no room and moves
  // on whole. Without a retry this must not happen, as it could not be placed anywhere.
  if (continued_ && !request.noRetry && (format_->keepTogether || !page->FirstBodySection())) {
    unsplittable_ = true;
    size_.cy = toTwips(int64_t(request.bottomLimit) + kOverhang);
  }
  if (!page) return 0;
  if (further.distance > 0) further_ = page->TakeFurtherSheets(further.distance);
  // The object never gets narrower than it was, nor wider than its room: from 4000, with content
  // and insets of 5300 and at most 5000, it becomes 5000. If columns go on at further sheets it
  // also ends with this sheet, at 4800 if that is all there is.
  size_.cx = std::clamp(toTwips(int64_t(widthOfContent(*page)) + insets.left + insets.right), size_.cx, most);
  if (!further_.empty() && onSheet) size_.cx = std::min(size_.cx, onSheet);
  // When only the size is wanted, page_ stays null and the methods for showing the subreport find
  // nothing to do.
  if (noContent) return 0;
  page->GetContentWidth(size_.cx);  // The subreport's sections become as wide.
  page->BuildCrossSectionObjects();
  page_ = page;
  return 0;
}

// The subreport's content fits already. What crosses the end of the page is the rest of the design's box.
ErrorCode PFFormattedSubreportObject::Split(bool& kept, SplitRequest& request) {
  // Without force the piece is refused and stays as it is. With force only the box is shortened,
  // to at least 1 twip: a break at 9000, y 2000 and a border of 20 leave 6980. The laid out page
  // is not touched.
  if (!IsVisible()) return PFFormattedObject::Split(kept, request);
  kept = request.force;
  if (kept)
    size_.cy = std::max(toTwips(int64_t(request.breakLine) - position_.y - GetBottomBorderExtent()), 1);
  return 0;
}

std::vector<std::unique_ptr<PFFormattedObject>> PFFormattedSubreportObject::TakeFurtherPieces() {
  std::vector<std::unique_ptr<PFFormattedObject>> pieces;
  const Rect& insets = GetReportObject().contentInsets;
  const int32_t border = position_.x - GetOuterRect().left;
  // Emptied as it is read, so a second call yields no pieces.
  for (auto& [left, page] : std::exchange(further_, {})) {
    auto piece = std::make_unique<PFFormattedSubreportObject>(subreport(), GetSection());
    // Formats already evaluated are copied, so that no formula runs again for a further sheet.
    piece->format_ = format_;
    piece->border_ = border_;
    piece->fontColour_ = fontColour_;
    piece->tabCaption_ = tabCaption_;
    piece->sharedAtStart_ = sharedAtStart_;
    piece->source_.Set(source_.get());
    piece->resumed_ = resumed_;
    piece->continued_ = continued_;
    piece->isFurther_ = true;
    // The left edge given is that of the border, while a position lies inside it: 12240 with a
    // border of 20 gives 12260.
    piece->position_ = {toTwips(int64_t(left) + border), position_.y};
    piece->size_ = {toTwips(int64_t(page->GetContentWidth()) + insets.left + insets.right), size_.cy};
    piece->page_ = page;
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

// ---- Showing it

void PFFormattedSubreportObject::DrawContent(QMDrawContext& context, const Rect& clip, Point offset) {
  if (!IsVisible() || !page_) return;
  const Rect box = GetRect().moved(offset), &insets = GetReportObject().contentInsets;
  Rect inner{toTwips(int64_t(box.left) + insets.left), toTwips(int64_t(box.top) + insets.top),
             toTwips(int64_t(box.right) - insets.right), toTwips(int64_t(box.bottom) - insets.bottom)};
  // Runs before the clipping is set up, because the adjusted rectangle is both the clip and the
  // origin of the page's content.
  AdjustContentRect(inner, offset);
  const ClipScope scope(context, inner);
  if (!scope.IsVisible()) return;                                         // It stands on another sheet.
  static_cast<void>(page_->DrawClipped(context, clip, inner.topLeft()));  // the page around it goes on
}

// The pointers belong to page_ and are valid only as long as it is.
std::vector<const PFFormattedObject*> PFFormattedSubreportObject::ListObjectsWithin() const {
  std::vector<const PFFormattedObject*> all;
  if (page_)
    for (const auto& section : page_->GetSections())
      for (const auto& object : section->GetObjects()) all.push_back(object.get());
  return all;
}

bool PFFormattedSubreportObject::IsDeferred() const {
  return page_ && page_->HasDeferredObjects();
}

bool PFFormattedSubreportObject::CanUsePlaceholder() const {
  return IsVisible() && !noContent && !resumed_;
}

// Objects within the page may need a placeholder even where the subreport itself cannot be one, as
// on a later page.
bool PFFormattedSubreportObject::WritesAsPlaceholder() const {
  return CanUsePlaceholder() || (page_ && page_->HasPlaceHolderObjects());
}

// Stops at the first failure and leaves loaded what came before it; UnloadValue goes through all
// objects regardless.
ErrorCode PFFormattedSubreportObject::LoadValue() {
  if (!page_) return 0;
  for (auto& section : page_->GetSections())
    for (auto& object : section->GetObjects())
      if (auto e = object->LoadValue()) return e;
  return 0;
}

void PFFormattedSubreportObject::UnloadValue() {
  if (!page_) return;
  for (auto& section : page_->GetSections())
    for (auto& object : section->GetObjects()) object->UnloadValue();
}

}  // namespace vr
