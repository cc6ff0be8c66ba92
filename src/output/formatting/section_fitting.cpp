/*
 * Places the objects of one section on a page above a given line and decides which stay, are split
 * or go to the next page. tryAbove formats them by way of fit, format and keepAbove; sumUp gathers
 * the outcome, and moveBelowGrowth pushes down what stands below growth, which may call for
 * another try. The entries of objects_ match the layout's objects by index and keep state,
 * distance and piece between tries, so that a later line reuses what still fits. finish comes
 * last, since it moves the pieces into the section and writes the moves for the next page.
 */
#include "output/formatting/section_fitting.h"

#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/objects/split_state.h"
#include "report/formats/border.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"
#include "report/sources/record_reader.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr int kMostTries = 16;  // Moved objects settle within a few.

// An empty piece still counts if its border gives it a back colour or makes its outer rectangle
// differ from its own. What shows nothing is left out by listParts, so it neither pushes others
// down nor is pushed.
bool showsAnything(const PFFormattedObject& piece) {
  if (!piece.IsVisible()) return false;
  const RDAdornmentTypeInstance* border = piece.GetBorderInstance();
  return !piece.HasEmptyContent() ||
         (border && (border->backColour != kNoColour || piece.GetOuterRect() != piece.GetRect()));
}

// A wide grid goes on at further sheets.
int32_t rightOnSheet(const PFFormattedObject& piece) {
  if (!piece.IsGrid()) return piece.GetOuterRect().right;
  // The last band gives the right edge on this sheet. The sum is made in 64 bits before toTwips,
  // as position and band together may exceed 32. Without columns, 0 leaves the maximum in
  // keepAbove as it was.
  const auto& columns = static_cast<const PFFormattedGridObject&>(piece).GetBands(Axis::Columns);
  return columns.empty() ? 0 : toTwips(int64_t(piece.GetPosition().x) + columns.back().rect.right);
}

}  // namespace

SectionFormatPass::Fitting::Fitting(SectionFormatPass& pass, const SectionRequest& request,
                                    const PFSectionLayout& layout, int32_t offset)
    : pass_(pass), request_(request), layout_(layout), offset_(offset), objects_(layout.GetObjects().size()) {
  if (!request.began) return;
  // One pass with a single iterator is enough only because finish writes the moves in layout
  // order, with lines and boxes after all objects. An object without an entry keeps its initial
  // distance. `least` keeps the earlier distance as the lower limit for listParts.
  auto move = request.began->moves.begin();  // in the same order
  for (size_t i = 0; i < objects_.size() && move != request.began->moves.end(); ++i)
    if (move->object == layout.GetObjects()[i].object)
      objects_[i].distance = objects_[i].least = (move++)->top;
}

// With Overflow::Cut nothing is carried on, so Format, Split and Withdraw get null instead of a
// state to write to.
FLVariableSnapshot* SectionFormatPass::Fitting::nextPage() const {
  return request_.overflow == Overflow::Cut ? nullptr : pass_.spare_.get();
}

// With suppressIfBlank the contents matter even when only the size is asked for, since sumUp must
// find out whether the section is blank.
bool SectionFormatPass::Fitting::needsOnlySize() const {
  return request_.mode == FormatMode::SizeOnly && !request_.options->suppressIfBlank;
}

// Turns design coordinates into those of this page. An object designed at 900 and moved down by
// 100 stands at 400 if earlier pages took 600. A negative top means that it began on an earlier
// page.
Rect SectionFormatPass::Fitting::placeOf(size_t i) const {
  return layout_.GetObjects()[i].fullRect.moved({0, objects_[i].distance - offset_});
}

// Looks for objects that may grow, begin within `height` and end beyond `available` even as
// designed. With height 200 and available 1000, one from 150 to 1200 gives 500, half the page; one
// from 250 to 1200 does not count, as it begins below 200.
int32_t SectionFormatPass::Fitting::raisedSplitHeight(int32_t height, int32_t available) const {
  for (size_t i = 0; i < objects_.size(); ++i) {
    const Rect place = placeOf(i);
    if (!layout_.GetObjects()[i].mayGrow || place.top < 0 || place.top > height || place.bottom <= available)
      continue;
    height = std::min(std::max(height, place.bottom), available / 2);
    if (height == available / 2) break;
  }
  return height;
}

ErrorCode SectionFormatPass::Fitting::tryAbove(Line line) {
  // Without an earlier line there are no pieces to reuse, so the first try formats everything.
  const bool isFirst = line_ == kNoLimit;
  line_ = line.y;
  movedFrom_ = line.movedFrom;
  // A try in which nothing has grown returns before takeDrawings, and would otherwise leave the
  // drawings of the previous line.
  drawings_.clear();
  isProvisional = false;
  for (int tries = 0; tries < kMostTries; ++tries) {
    if (auto e = formatObjects(isFirst && tries == 0)) return e;
    // Without a limit nothing can be pushed over the line, so the sizes alone are the result.
    if (!hasGrown_ || line_ == kNoLimit) return 0;
    bool again = false;
    if (auto e = moveBelowGrowth(again)) return e;
    if (!again) return 0;
  }
  // When the tries are used up, the outcome of the last one stands and no error is raised.
  return 0;
}

// ---- One try

ErrorCode SectionFormatPass::Fitting::formatObjects(bool all) {
  if (auto e = restoreVariables()) return e;
  if (!pass_.spare_ || !pass_.spare_->GetSubreports().empty())  // An earlier try has left split states there.
    pass_.spare_ = makeRef<PFPageState>(PFPageState::After{}, *pass_.page_);
  lacksRoom = false;
  // The variables have just been put back, so every object must act on them again, in order, even
  // one whose piece could have stayed.
  all |= layout_.ChangesVariables();
  for (size_t i = 0; i < objects_.size(); ++i)
    if (all || !staysAsItIs(objects_[i]))
      if (auto e = fit(i)) return e;
  sumUp();
  return 0;
}

// What subreports and counting formulas have done to variables is taken back before each try.
ErrorCode SectionFormatPass::Fitting::restoreVariables() {
  if (!layout_.ChangesVariables()) return 0;
  // The first try notes the values in before_; each later one starts from them again.
  return before_ ? request_.reader.RestoreVariables(before_.get())
                 : request_.reader.EvaluateVariables(before_, FLValueSetKind::Printing);
}

// When the line moves up, most objects still end above it.
bool SectionFormatPass::Fitting::staysAsItIs(const Object& one) const {
  // A piece that is cut, continued or forced to stay was made for the old line and cannot be
  // reused. The state is tested first because only Object::Here guarantees a piece.
  return one.state == Object::Here && !one.isCut && !one.mustStay && !one.piece->IsContinued() &&
         one.piece->GetOuterRect().bottom <= line_;
}

ErrorCode SectionFormatPass::Fitting::fit(size_t i, bool alsoAsDesigned) {
  const PFObjectLayout& layout = layout_.GetObjects()[i];
  // Only a section that goes on from an earlier page can have split states. An object that has one
  // is always formatted here, even if it was set to wait.
  const PFSplitState* split = offset_ ? findSplitState(request_.began, *layout.object) : nullptr;
  const Rect place = placeOf(i);
  Object& one = objects_[i];
  one.piece = nullptr;
  one.isCut = false;
  // An object that must stay is formatted with noRetry and split by force. With Overflow::Forced
  // this holds for what goes on from before or begins near the top; anything lower may still go to
  // the next page.
  one.mustStay = request_.overflow == Overflow::Cut ||
                 (request_.overflow == Overflow::Forced && (split || place.top <= pass_.minimumSplitHeight_));
  one.state = split       ? Object::Here
              : one.waits ? Object::NextPage
                          : stateByDesign(layout, place, alsoAsDesigned);
  if (one.state != Object::Here) return 0;
  if (!layout.changesVariables) return format(one, layout, split);

  // What goes on from the page before has the same formats here, and does not count twice.
  Ref<FLVariableValueSet> reached;
  if (split && split->variables) {
    // The piece must see the values with which the object began, while the section has already
    // reached others. Those are noted in `reached` and put back after formatting, so that the rest
    // of the object does not count again.
    one.variables = split->variables;
    if (auto e = request_.reader.EvaluateVariables(reached, FLValueSetKind::Printing)) return e;
    if (auto e = request_.reader.RestoreVariables(one.variables.get())) return e;
  } else if (auto e = request_.reader.EvaluateVariables(one.variables, FLValueSetKind::Printing)) {
    return e;
  }
  if (auto e = format(one, layout, split)) return e;
  return reached ? request_.reader.RestoreVariables(reached.get()) : ErrorCode();
}

// Whether the place of an object that no earlier page has begun says enough, so that it is not formatted.
SectionFormatPass::Fitting::Object::State SectionFormatPass::Fitting::stateByDesign(
    const PFObjectLayout& layout, const Rect& place, bool alsoAsDesigned) const {
  // It began on an earlier page and has no split state, so nothing of it is left for this one.
  if (offset_ && place.top < 0) return Object::Elsewhere;
  if (place.top >= movedFrom_) return Object::NextPage;
  // What may grow is cut only if it begins near the top. Else all of it goes to the next page.
  const bool movesWhole = layout.mayGrow && place.bottom > line_ && place.top > pass_.minimumSplitHeight_;
  // With a minimum split height of 300 and the line at 1000, a growing object from 400 to 1200
  // goes on whole, while one from 200 to 1200 is formatted and then cut in keepAbove.
  if (movesWhole && request_.overflow != Overflow::Cut) return Object::NextPage;
  // Adding offset_ measures from the start of the section again. An object pushed beyond the
  // designed height must be formatted, because sumUp does not count AsDesigned objects towards
  // `bottom`.
  const bool fits = place.bottom <= line_ && place.bottom + offset_ <= request_.section.GetHeight();
  return needsOnlySize() && !alsoAsDesigned && !layout.VariesPerRecord() && fits ? Object::AsDesigned
                                                                                 : Object::Here;
}

ErrorCode SectionFormatPass::Fitting::format(Object& one, const PFObjectLayout& layout,
                                             const PFSplitState* split) {
  // Remains so if no piece is created or formatting is cancelled; keepAbove and moveOn set the
  // other outcomes.
  one.state = Object::Elsewhere;
  std::unique_ptr<PFFormattedObject> piece;
  if (auto e = layout.object->CreateFormattedObject(piece, request_.reader)) return e;
  if (!piece) return 0;
  // What is only asked whether it is blank may be too long to format. The conditions of a grid's cells may
  // count, also on a page that is only passed.
  piece->noContent = (needsOnlySize() && !layout.changesVariables) || (line_ == kNoLimit && piece->IsGrid());
  if (split) piece->Resume(*split);
  // How far the object stands above its place in the design: with an offset of 600 and a distance
  // of 100 it is 500, so a piece designed at 900 is put at 400 below.
  const int32_t above = offset_ - one.distance;
  bool dropped = false;
  const FormatRequest how{.reader = request_.reader,
                          .measuring = pass_.measuring_,
                          .bottomLimit = line_,
                          .rightLimit = pass_.sheetWidth_,
                          .sectionLeft = request_.columnLeft + request_.indent,
                          .furtherSheets = pass_.furtherSheets_,
                          .sectionOffset = above,
                          .pageStateIn = request_.began,
                          .pageStateOut = nextPage(),
                          .noRetry = one.mustStay,
                          .placeholder = pass_.placeholdersAllowed,
                          .pageCountIsKnown = pass_.pageCountIsKnown,
                          .formatter = &pass_.formatter_,
                          .page = request_.page};
  if (auto e = piece->Format(dropped, how)) {
    // Must be read before QMClearError. Lack of room for a subreport is no failure if the page is
    // cut anyway, or if the line is the full available height and the object ends below it even as
    // designed: it then moves on.
    const auto errors = QMGetCurrentError();  // also those of a subreport
    const bool isSubreport = errors->HasCode(error::noRoomForBody);
    // It begins too close to the end. One that cannot grow would not be cut at the page's end anyway.
    const bool endsOnNextPage = !one.mustStay && line_ == request_.available &&
                                layout.fullRect.bottom + one.distance - offset_ > line_;
    if (isSubreport && (request_.overflow == Overflow::Cut || endsOnNextPage)) {
      QMClearError();
      moveOn(one, *piece);
      return 0;
    }
    // Sets errors for want of room apart from all others, which would come again on any page.
    lacksRoom = isSubreport || errors->HasCode(error::gridDoesNotFit);
    return QMSetError(error::objectNotFormatted, e);
  }
  if (dropped) {
    if (!request_.reader.CheckCancel()) moveOn(one, *piece);
    return 0;
  }
  // A new piece is formatted in design coordinates and is moved to its place on the page only now.
  // A resumed one stays where it is.
  if (above && !split) piece->SetPosition({piece->GetPosition().x, piece->GetPosition().y - above});
  return keepAbove(one, std::move(piece));
}

// Takes a formatted object, or as much of it as stays above the line.
ErrorCode SectionFormatPass::Fitting::keepAbove(Object& one, std::unique_ptr<PFFormattedObject> piece) {
  if (piece->IsVisible()) {
    // A piece that goes on at the next page may begin here only if it can be split or must stay.
    // One that crosses the line stays only if Split says so; with Overflow::Move it is not even
    // tried.
    bool stays = !piece->IsContinued() || one.mustStay || piece->CanSplit();
    if (piece->GetOuterRect().bottom > line_) {
      crossesLine = one.isCut = true;
      SplitRequest cut{line_, request_.began, nextPage(), one.mustStay};
      stays = false;
      if (request_.overflow != Overflow::Move && (one.mustStay || piece->CanSplit()))
        if (auto e = piece->Split(stays, cut)) return QMSetError(error::objectNotFormatted, e);
    }
    if (!stays) {
      moveOn(one, *piece);
      return 0;
    }
  }
  one.state = Object::Here;
  // Keeps the widest reach of all tries, which listParts uses as the object's right edge.
  one.right = std::max(one.right, rightOnSheet(*piece));
  one.piece = std::move(piece);
  return 0;
}

void SectionFormatPass::Fitting::moveOn(Object& one, const PFFormattedObject& piece) {
  one.state = Object::NextPage;
  // `waits` lasts for the later tries, in which fit sends the object on without formatting it.
  // isProvisional is set only when an object newly begins to wait.
  if (movesSingly && !one.waits) one.waits = isProvisional = true;
  piece.Withdraw(request_.began, nextPage());
}

void SectionFormatPass::Fitting::sumUp() {
  bottom = 0;
  // Unless something goes on, the line may stay where it is. Otherwise it becomes the highest
  // place at which an object goes on, with that object's top as the limit from which others
  // follow. With movesSingly the others stay, so the line is not raised.
  highestLine = {line_, line_};
  carriesOver = false;
  hasGrown_ = request_.began && !request_.began->moves.empty();
  blank = true;
  std::optional<size_t> firstToMove;
  for (size_t i = 0; i < objects_.size(); ++i) {
    const Object& one = objects_[i];
    hasGrown_ |= one.distance != 0;
    if (one.state == Object::AsDesigned) blank = false;
    if (one.state == Object::NextPage) {
      carriesOver = true;
      hasGrown_ |= leavesGap(i);
      if (!firstToMove || placeOf(i).top < placeOf(*firstToMove).top) firstToMove = i;
    }
    if (one.state != Object::Here || !one.piece->IsVisible()) continue;
    const int32_t end = one.piece->GetOuterRect().bottom;
    bottom = std::max(bottom, end);
    blank = blank && one.piece->IsBlank();
    carriesOver |= one.piece->IsContinued();
    // A piece counts as grown only if it ends more than kUnseen below its designed end, so that
    // tiny differences do not start the moving of other objects.
    hasGrown_ |= one.piece->IsContinued() || end > placeOf(i).bottom + SectionPart::kUnseen;
  }
  if (firstToMove && request_.overflow != Overflow::Cut && !movesSingly)
    highestLine = {std::clamp(lineAbove(*firstToMove), 0, line_), placeOf(*firstToMove).top};
}

bool SectionFormatPass::Fitting::tearsObject() const {
  if (request_.overflow != Overflow::Forced) return false;
  // Asks whether a cut at highestLine would go through something that is to be kept whole. With
  // the line at 500 and a minimum split height of 300, an unsplittable object from 200 to 700 is
  // torn, but one from 350 to 700 is not, as it goes on.
  for (size_t i = 0; i < objects_.size(); ++i) {
    const Object& one = objects_[i];
    const Rect place = placeOf(i);
    int32_t end = place.bottom;
    bool isKept = false;
    if (one.state == Object::AsDesigned) {
      // There is no piece to ask, so the object's format decides.
      isKept = (*layout_.GetObjects()[i].object->GetObjectFormat())->keepTogether;
    } else if (one.state == Object::Here && one.piece->IsVisible()) {
      isKept = !one.piece->CanSplit();
      end = one.piece->GetOuterRect().bottom;
    }
    // What begins further down goes to the next page whole, with what stands beside it.
    const bool wouldStay = place.top <= pass_.minimumSplitHeight_;
    if (isKept && wouldStay && place.top < highestLine.y && end > highestLine.y) return true;
  }
  return false;
}

// Whether the object goes to the next page though it begins above the line.
bool SectionFormatPass::Fitting::leavesGap(size_t i) const {
  return movesSingly && objects_[i].state == Object::NextPage && placeOf(i).top < line_;
}

// Where the section can be cut above an object. What ends a little lower, as closely set lines do, stays
// whole, shown or not: a pass for sizes only does not ask.
int32_t SectionFormatPass::Fitting::lineAbove(size_t object) const {
  const int32_t top = placeOf(object).top, design = layout_.GetObjects()[object].fullRect.top;
  int32_t line = top;
  for (size_t i = 0; i < objects_.size(); ++i) {
    const Object& one = objects_[i];
    const Rect& above = layout_.GetObjects()[i].fullRect;
    // If the object is designed at 500 and the one above ends at 510, the overlap is 10. With the
    // object now at 300, the line may go down to 310 if SlackBelow allows that much, but no
    // further, even if the upper one has grown to 400.
    const int32_t overlap = above.bottom - design;
    if (overlap <= 0 || overlap > SlackBelow(above)) continue;
    if (one.state != Object::AsDesigned && one.state != Object::Here) continue;
    const bool isShown = one.piece && one.piece->IsVisible();
    const int32_t end = isShown ? one.piece->GetOuterRect().bottom : placeOf(i).bottom;
    line = std::max(line, std::min(end, top + overlap));
  }
  return line;
}

// ---- What stands below an object that has grown

// Sets `again` if some of it must be formatted again.
ErrorCode SectionFormatPass::Fitting::moveBelowGrowth(bool& again) {
  std::vector<SectionPart> parts = listParts();
  MoveBelowGrowth(parts);
  if (std::ranges::any_of(parts, [](const SectionPart& part) { return part.movedBy != nullptr; })) {
    // Of the objects that keep their size, some may not be shown.
    for (size_t i = 0; i < objects_.size(); ++i)
      if (objects_[i].state == Object::AsDesigned)
        if (auto e = fit(i, /*alsoAsDesigned=*/true)) return e;
    parts = listParts();
    MoveBelowGrowth(parts);
  }
  if (request_.overflow == Overflow::Cut)
    if (auto e = cutGrowth(parts)) return e;

  // moveTo is called for every part that counts, even once `again` is set, since each distance
  // must be up to date before the next try.
  for (size_t i = 0; i < objects_.size(); ++i)
    if (parts[i].kind != SectionPart::None) again |= !moveTo(i, parts[i].top);
  sumUp();
  // With Overflow::Move no further try is made: that something no longer fits is answer enough.
  if (again && request_.overflow == Overflow::Move) {
    again = false;
    carriesOver = true;
  }
  if (!again) {
    // Only settled places count here. The drawings follow the objects in `parts`, hence the
    // subspan.
    takeDrawings(std::span(parts).subspan(objects_.size()));
    keepRoomAtEnd(parts);
  }
  return 0;
}

std::vector<SectionPart> SectionFormatPass::Fitting::listParts() const {
  // The first entries match objects_ by index and the drawings come after them; moveBelowGrowth
  // and cutGrowth rely on this.
  std::vector<SectionPart> parts(objects_.size());
  for (size_t i = 0; i < objects_.size(); ++i) {
    const Object& one = objects_[i];
    const PFObjectLayout& layout = layout_.GetObjects()[i];
    SectionPart& part = parts[i];
    part.place = layout.fullRect;
    part.leastTop = one.least;
    if (one.state == Object::Elsewhere || (one.state == Object::Here && !showsAnything(*one.piece))) continue;
    part.kind = layout.isCaption ? SectionPart::Caption : SectionPart::Object;
    part.place.right = std::max(part.place.right, one.right);
    const bool isHere = one.state == Object::Here;
    // Objects that keep their size, or go on without leaving a gap, take part without growth.
    if (!isHere && !leavesGap(i)) continue;
    part.hasTop = !isHere || !one.piece->IsResumed();
    // What goes on at the next page leaves nothing below it on this one.
    const int32_t end = !isHere || one.piece->IsContinued()
                            ? line_ + SlackBelow(layout.fullRect) + SectionPart::kUnseen + 1
                            : one.piece->GetOuterRect().bottom;
    // Growth is measured from the place already moved: an object designed to end at 400, moved by
    // 100 and now ending at 650, has grown by 150. A formatted piece may also have shrunk, which
    // gives a negative value; a gap never does.
    part.growth = std::max(end - placeOf(i).bottom, isHere ? INT32_MIN : 0);
  }

  const RDSection& section = request_.section;
  for (auto& object : section.GetObjects())
    if (object->IsDrawingObject())
      describe(static_cast<const RDDrawingObject&>(*object), parts.emplace_back());
  for (const RDDrawingObject* object : section.GetSpanningObjects())
    if (object->GetSection() != &section) describe(*object, parts.emplace_back());
  return parts;
}

void SectionFormatPass::Fitting::describe(const RDDrawingObject& object, SectionPart& part) const {
  const bool beginsHere = object.GetSection() == &request_.section;
  const bool endsHere = object.GetEndSection() == &request_.section;
  const PFMove before = request_.began ? FindMove(request_.began->moves, object) : PFMove{};
  part.object = &object;
  part.leastTop = before.top;
  part.leastBottom = before.bottom;
  // Only the stretch within this section counts: from its top if the drawing began in another, to
  // its designed height if it ends in another.
  part.place = {object.GetPosition().x, beginsHere ? object.GetPosition().y : 0, object.endPoint.x,
                endsHere ? object.endPoint.y : request_.section.GetHeight()};
  const int32_t start = part.place.top + before.top, end = part.place.bottom + before.bottom;
  part.hasTop = beginsHere && start >= offset_;
  // An edge exactly at the offset belongs to the earlier page, unless the top is on this one too.
  // With an offset of 600, a level line at 600 has both edges here, a box from 400 to 600 neither.
  part.hasBottom =
      endsHere && !object.extendToBottomOfSection && (end > offset_ || (end == offset_ && part.hasTop));
  if ((*object.GetObjectFormat())->shown && (part.hasTop || part.hasBottom))
    part.kind = object.IsLineObject() ? SectionPart::Line : SectionPart::Box;
}

// Where nothing goes on at another page, texts are cut so that what stands below them is not lost.
ErrorCode SectionFormatPass::Fitting::cutGrowth(std::vector<SectionPart>& parts) {
  std::vector<int32_t> wanted;
  for (const SectionPart& part : parts) wanted.push_back(part.growth);
  LimitGrowth(parts, line_);
  for (size_t i = 0; i < objects_.size(); ++i) {
    if (parts[i].growth == wanted[i]) continue;
    PFFormattedObject& piece = *objects_[i].piece;
    // The piece must stand at its new place before it is split, because the break line is reckoned
    // from there. With Overflow::Cut, moveTo merely shifts a piece, so its answer does not matter.
    static_cast<void>(moveTo(i, parts[i].top));
    bool kept = false;
    SplitRequest cut{.breakLine = parts[i].place.bottom + parts[i].bottom, .force = !piece.IsGrid()};
    if (auto e = piece.Split(kept, cut)) return QMSetError(error::objectNotFormatted, e);
    crossesLine = true;
  }
  return 0;
}

// Answers false if the object must be formatted again there.
bool SectionFormatPass::Fitting::moveTo(size_t i, int32_t distance) {
  Object& one = objects_[i];
  const int32_t further = distance - one.distance;
  if (!further) return true;
  const bool hadNoRoom = placeOf(i).top < movedFrom_;
  one.distance = distance;
  // An object that went on because of its top may stay there while its top is still beyond
  // movedFrom_. One that went on for lack of room must be tried again at the new place.
  if (one.state == Object::NextPage) return !hadNoRoom && placeOf(i).top >= movedFrom_;
  if (one.state != Object::Here) return true;
  // A whole piece that still ends above the line is only shifted. Any other was formatted for its
  // old place; as Elsewhere it fails staysAsItIs and is formatted again in the next try.
  const bool fits =
      !one.isCut && !one.piece->IsContinued() && one.piece->GetOuterRect().bottom + further <= line_;
  if (fits || request_.overflow == Overflow::Cut)
    one.piece->SetPosition(one.piece->GetPosition() + Point{0, further});
  else
    one.state = Object::Elsewhere;
  return one.state == Object::Here;
}

void SectionFormatPass::Fitting::takeDrawings(std::span<const SectionPart> parts) {
  drawings_.clear();
  for (const SectionPart& part : parts) {
    PFMove move{part.object, part.top, part.bottom};
    // `y` is the designed edge, measured from the start of the section, hence line_ + offset_. If
    // nothing else goes on, an edge at 900 that should move by 300 with the line at 1000 moves by
    // only 100. An edge that ends up above the line also extends the section.
    const auto place = [&](int32_t y, int32_t& distance) {
      if (!distance) return;
      // No page follows for an edge alone.
      if (!carriesOver) distance = std::clamp(line_ + offset_ - y, 0, distance);
      if (y + distance <= line_ + offset_) bottom = std::max(bottom, y + distance - offset_);
    };
    place(part.place.top, move.top);
    place(part.place.bottom, move.bottom);
    if (move.top || move.bottom) drawings_.push_back(move);
  }
}

// Below what has moved, the section ends as far down as in the design.
void SectionFormatPass::Fitting::keepRoomAtEnd(std::span<const SectionPart> parts) {
  const int32_t height = request_.section.GetHeight();
  // With a designed height of 1000, an object that ended at 950 and moved by 100 now ends at 1050.
  // The section then ends at 1100, which keeps the 50 below the object, but never beyond the line.
  for (const SectionPart& part : parts)
    if (const int32_t moved = part.isDrawing() ? part.bottom : part.top;
        moved && part.place.bottom + part.bottom > height)
      bottom = std::max(bottom, std::min(height + moved - offset_, line_));
}

void SectionFormatPass::Fitting::finish(PFFormattedSection& section, PFPageState* next) {
  const auto add = [&](std::unique_ptr<PFFormattedObject> piece) {
    if (request_.mode == FormatMode::Output) piece->FitToContent(pass_.measuring_);
    piece->UpdateBounds();
    section.AddObject(std::move(piece));
  };
  // Subreports beside each other go on one after the other, each on sheets where nothing else stands. There
  // they begin at the left of their column.
  std::vector<std::vector<std::unique_ptr<PFFormattedObject>>> frames;
  for (size_t i = 0; i < objects_.size(); ++i) {
    Object& one = objects_[i];
    const RDReportObject& object = *layout_.GetObjects()[i].object;
    // An object that began above the line is moved by the rest of the way as well: at 800 with a
    // distance of 50 and the line at 1000, it gets 250 and so begins where this page ends. Zero
    // distances are left out, as a missing entry means the same.
    if (next && one.state == Object::NextPage)
      if (const int32_t distance = one.distance + std::max(line_ - placeOf(i).top, 0))
        next->moves.push_back({&object, distance, 0});
    if (!one.piece) continue;
    // fit on the next page starts the rest of the object from these values, so that its formats
    // stay the same.
    if (next && one.variables)
      if (auto* rest = static_cast<PFSplitState*>(next->FindSubreport(&object)))
        rest->variables = one.variables;
    auto further = one.piece->TakeFurtherPieces();
    // The further pieces of a subreport are held back until everything else is in the section,
    // because their free sheets are found by testing against it. The exchange leaves `further`
    // empty, so the loop below adds none of them.
    if (!one.piece->IsNotSubreport()) frames.push_back(std::exchange(further, {}));
    add(std::move(one.piece));
    for (auto& piece : further) add(std::move(piece));
  }
  for (auto& pieces : frames) {
    int32_t distance = -request_.indent;
    for (auto& piece : pieces) {
      const Point place = piece->GetPosition();
      const auto isTaken = [&](auto& other) {
        return !other->GetBounds().intersected(piece->GetOuterRect()).empty();
      };
      piece->SetPosition({place.x + distance, place.y});
      // Moves on by whole sheets until nothing is in the way. `distance` is kept for the next
      // pieces of the same subreport, which therefore stay in sequence.
      while (std::ranges::any_of(section.GetObjects(), isTaken))
        piece->SetPosition({place.x + (distance += pass_.sheetWidth_), place.y});
    }
    // Added only once all of them are placed, so that they are tested against other objects and
    // not against each other.
    for (auto& piece : pieces) add(std::move(piece));
  }
  // The drawings come after the objects, the order on which the constructor relies. They are
  // copied here before the section takes the list over.
  if (next) next->moves.insert(next->moves.end(), drawings_.begin(), drawings_.end());
  section.movedDrawings = std::move(drawings_);
}

}  // namespace vr
