#include "output/formatting/section_pass.h"

#include "formula/host.h"
#include "output/formatting/objects/formatted_field.h"
#include "output/formatting/objects/split_state.h"
#include "report/objects/report_object.h"
#include "report/sources/record_reader.h"
#include "report/sources/shown_value.h"

namespace vr {
namespace {

constexpr int32_t kNoLimit = INT32_MAX / 2;

}  // namespace

// One try to put a section's objects above a line. One that cannot be cut there moves the line up to its top,
// and all is tried again, so that nothing is cut twice.
class SectionFormatPass::Fitting {
 public:
  Fitting(SectionFormatPass& pass, const SectionRequest& request, int32_t offset)
      : pass_(pass), request_(request), offset_(offset) {}

  ErrorCode tryAbove(const PFSectionLayout& layout, int32_t line) {
    if (auto e = restoreVariables(layout)) return e;
    pieces.clear();
    if (!pass_.spare_ || !pass_.spare_->GetSubreports().empty())
      pass_.spare_ = makeRef<PFPageState>(PFPageState::After{}, *pass_.page_);
    line_ = highestLine = line;
    bottom = 0;
    carriesOver = lacksRoom = false;
    blank = true;
    for (const PFObjectLayout& object : layout.GetObjects())
      if (auto e = fit(object)) return e;
    return 0;
  }

  std::vector<std::unique_ptr<PFFormattedObject>> pieces;
  int32_t bottom = 0, highestLine = 0;
  bool carriesOver = false, blank = true;
  bool crossesLine = false;  // An object reached below the line in one of the tries.
  bool lacksRoom = false;    // The try failed because a grid has no room for its first row.

 private:
  FLVariableSnapshot* nextPage() const {
    return request_.overflow == Overflow::Cut ? nullptr : pass_.spare_.get();
  }

  // Subreports change shared variables each time that they are formatted.
  ErrorCode restoreVariables(const PFSectionLayout& layout) {
    if (layout.GetSubreportObjects().empty()) return 0;
    return before_ ? request_.reader.RestoreVariables(before_.get())
                   : request_.reader.EvaluateVariables(before_, FLValueSetKind::Printing);
  }

  ErrorCode fit(const PFObjectLayout& layout) {
    const PFSplitState* split = offset_ ? findSplitState(request_.began, *layout.object) : nullptr;
    const Rect design = layout.fullRect.moved({0, -offset_});
    if (!split && isSettledByDesign(layout, design)) return 0;

    const bool mustStay =
        request_.overflow == Overflow::Cut ||
        (request_.overflow == Overflow::Forced && (split || design.top <= pass_.minimumSplitHeight_));
    std::unique_ptr<PFFormattedObject> piece;
    if (auto e = layout.object->CreateFormattedObject(piece, request_.reader)) return e;
    if (!piece) return 0;
    // What is only asked whether it is blank may be too long to format.
    piece->noContent = needsOnlySize() || (line_ == kNoLimit && piece->IsGrid());
    if (split) piece->Resume(*split);
    bool dropped = false;
    const FormatRequest how{.reader = request_.reader,
                            .measuring = pass_.measuring_,
                            .bottomLimit = line_,
                            .rightLimit = pass_.sheetWidth_,
                            .sectionOffset = offset_,
                            .pageStateIn = request_.began,
                            .pageStateOut = nextPage(),
                            .noRetry = mustStay,
                            .placeholder = pass_.placeholdersAllowed,
                            .pageCountIsKnown = pass_.pageCountIsKnown,
                            .formatter = &pass_.formatter_};
    if (auto e = piece->Format(dropped, how)) {
      lacksRoom = e == error::gridDoesNotFit;
      return QMSetError(error::objectNotFormatted, e);
    }
    if (dropped) {
      if (!request_.reader.CheckCancel()) moveOn(*piece, design.top);
      return 0;
    }
    if (offset_ && !split) piece->SetPosition({piece->GetPosition().x, piece->GetPosition().y - offset_});
    return keepAbove(std::move(piece), design.top, mustStay);
  }

  // Whether the place of an object that no earlier page has begun says enough, so that it is not formatted.
  bool isSettledByDesign(const PFObjectLayout& layout, const Rect& design) {
    if (offset_ && design.top < 0) return true;  // An earlier page has printed it.
    if (design.top >= line_) {
      carriesOver = true;
      return true;
    }
    // What may grow is cut only if it begins near the top. Else all of it goes to the next page.
    const bool movesWhole = layout.mayGrow && design.bottom > line_ && design.top > pass_.minimumSplitHeight_;
    if (movesWhole && request_.overflow != Overflow::Cut) {
      carriesOver = true;
      highestLine = std::min(highestLine, design.top);
      return true;
    }
    if (needsOnlySize() && !layout.VariesPerRecord() && design.bottom <= line_ &&
        layout.fullRect.bottom <= request_.section.GetHeight()) {
      blank = false;
      return true;
    }
    return false;
  }

  bool needsOnlySize() const {
    return request_.mode == FormatMode::SizeOnly && !request_.options->suppressIfBlank;
  }

  // Takes a formatted object, or as much of it as stays above the line.
  ErrorCode keepAbove(std::unique_ptr<PFFormattedObject> piece, int32_t top, bool mustStay) {
    if (piece->IsVisible()) {
      bool stays = !piece->IsContinued() || mustStay || piece->CanSplit();
      if (piece->GetOuterRect().bottom > line_) {
        crossesLine = true;
        SplitRequest cut{line_, request_.began, nextPage(), mustStay};
        stays = false;
        if (request_.overflow != Overflow::Move && (mustStay || piece->CanSplit()))
          if (auto e = piece->Split(stays, cut)) return QMSetError(error::objectNotFormatted, e);
      }
      carriesOver |= piece->IsContinued();
      blank &= piece->IsBlank();
      if (!stays) {
        moveOn(*piece, top);
        return 0;
      }
      bottom = std::max(bottom, piece->GetOuterRect().bottom);
    }
    auto further = piece->TakeFurtherPieces();
    pieces.push_back(std::move(piece));
    std::ranges::move(further, std::back_inserter(pieces));
    return 0;
  }

  void moveOn(const PFFormattedObject& piece, int32_t top) {
    carriesOver = true;
    piece.Withdraw(request_.began, nextPage());
    if (request_.overflow != Overflow::Cut) highestLine = std::min(highestLine, std::max(top, 0));
  }

  SectionFormatPass& pass_;
  const SectionRequest& request_;
  const int32_t offset_;
  int32_t line_ = 0;
  Ref<FLVariableValueSet> before_;
};

namespace {

// What begins beside the first lines of a growing object is cut with it.
int32_t raisedSplitHeight(int32_t height, const PFSectionLayout& layout, int32_t offset, int32_t available) {
  for (const PFObjectLayout& object : layout.GetObjects()) {
    const Rect rect = object.fullRect.moved({0, -offset});
    if (!object.mayGrow || rect.top < 0 || rect.top > height || rect.bottom <= available) continue;
    height = std::min(std::max(height, rect.bottom), available / 2);
    if (height == available / 2) break;
  }
  return height;
}

}  // namespace

void SectionFormatPass::BeginPage(const PFPageState& page, int32_t sheetWidth) {
  page_ = &page;
  sheetWidth_ = sheetWidth;
  spare_ = nullptr;
  minimumSplitHeight_ = kMinimumSplitHeight;
}

ErrorCode SectionFormatPass::Run(const SectionRequest& request, SectionResult& result) {
  result = {};
  RDSection& section = request.section;
  std::optional<PFSectionLayout> afterEvent;
  const PFSectionLayout& layout =
      section.HasEventLayout() ? afterEvent.emplace(section) : lists_.GetSectionLayout(section);
  const int32_t offset = request.began ? request.began->resumeOffset : 0;
  const int32_t height = std::max(section.GetHeight() - offset, 0), available = request.available;
  const bool mayVanish = request.options->suppressIfBlank && !layout.GetObjects().empty();
  const bool cut = request.overflow == Overflow::Cut;

  auto made = makeRef<PFFormattedSection>(section, request.reader.GetDataSource(), request.record);
  made->SetOptions(request.options);
  made->size = {section.GetWidth(), std::min(height, available)};
  made->resumed = offset != 0;
  made->resumeOffset = offset;
  Fitting fitting(*this, request, offset);

  // What is left out anyway needs no room.
  if (mayVanish && !offset && !cut && (height > available || available == 0)) {
    if (auto e = fitting.tryAbove(layout, kNoLimit)) return QMSetError(error::sectionNotFormatted, e);
    if (fitting.blank) {
      result.section = std::move(made);
      return 0;
    }
  }
  if (height > available && !cut && (request.overflow == Overflow::Move || available == 0)) return 0;
  if (request.overflow == Overflow::Split || request.overflow == Overflow::Forced)
    minimumSplitHeight_ = raisedSplitHeight(minimumSplitHeight_, layout, offset, available);

  int32_t line = available;
  for (;; line = fitting.highestLine) {
    if (auto e = fitting.tryAbove(layout, line)) {
      if (!fitting.lacksRoom || line >= available || line <= minimumSplitHeight_)
        return QMSetError(error::sectionNotFormatted, e);
      // The page has the room: what moved the line up is cut instead.
      minimumSplitHeight_ = line;
      fitting.highestLine = available;
      continue;
    }
    if (fitting.carriesOver && !cut && (request.overflow == Overflow::Move || fitting.highestLine == 0))
      return 0;
    if (fitting.highestLine == line) break;
  }

  for (auto& piece : fitting.pieces) {
    if (request.mode == FormatMode::Output) piece->FitToContent(measuring_);
    piece->UpdateBounds();
    made->AddObject(std::move(piece));
  }
  made->continued = !cut && (fitting.carriesOver || height > available);
  made->blank = fitting.blank && !made->continued && !made->resumed;
  made->size.cy = made->continued ? line : std::min(std::max(height, fitting.bottom), available);
  result.cutOff = cut && (fitting.crossesLine || fitting.carriesOver || height > available);
  if (made->continued) {
    result.rest = std::move(spare_);
    result.rest->resumeOffset = offset + line;
  }
  result.section = std::move(made);
  return 0;
}

ErrorCode FindWhetherBlank(const RDSection& section, DSRecordReader& reader, bool& blank) {
  blank = false;
  bool hasMoreThanLines = false;
  for (auto& object : section.GetObjects()) {
    if (object->IsDrawingObject()) continue;
    hasMoreThanLines = true;
    std::unique_ptr<PFFormattedObject> piece;
    if (auto e = object->CreateFormattedObject(piece, reader)) return e;
    if (!piece) continue;
    FormulaContext context{&reader};
    auto* field = dynamic_cast<PFFormattedFieldObject*>(piece.get());
    if (field) context.currentFieldValue = ValueForFormats(field->GetValue());
    if (auto e = piece->ResolveFormats(context)) return e;
    if (field)
      if (auto e = field->ResolveFontColour(context)) return e;
    if (!piece->IsBlank()) return 0;
  }
  blank = hasMoreThanLines;
  return 0;
}

}  // namespace vr
