#include "output/formatting/section_pass.h"

#include "formula/host.h"
#include "output/formatting/objects/formatted_field.h"
#include "output/formatting/section_fitting.h"
#include "report/objects/report_object.h"
#include "report/sources/record_reader.h"
#include "report/sources/shown_value.h"

namespace vr {

void SectionFormatPass::BeginPage(const PFPageState& page, int32_t sheetWidth,
                                  const std::optional<FurtherSheets>& further) {
  page_ = &page;
  sheetWidth_ = sheetWidth;
  furtherSheets_ = further;
  spare_ = nullptr;
  minimumSplitHeight_ = kMinimumSplitHeight;
}

ErrorCode SectionFormatPass::Run(const SectionRequest& request, SectionResult& result) {
  result = {};
  RDSection& section = request.section;
  std::optional<PFSectionLayout> afterEvent;  // if a client has changed the layout for this record
  const PFSectionLayout& layout =
      section.HasEventLayout() ? afterEvent.emplace(section) : lists_.GetSectionLayout(section);
  const int32_t offset = request.began ? request.began->resumeOffset : 0;
  const int32_t height = std::max(section.GetHeight() - offset, 0), available = request.available;
  const bool mayVanish = request.options->suppressIfBlank && !layout.GetObjects().empty();
  const bool cut = request.overflow == Overflow::Cut;

  auto made = makeRef<PFFormattedSection>(section, request.reader.GetDataSource(), request.record);
  made->SetOptions(request.options);
  made->position.x = request.columnLeft + request.indent;
  made->columnLeft = request.columnLeft;
  made->groupIndents = request.groupIndents;
  made->size = {section.GetWidth(), std::min(height, available)};
  made->resumed = offset != 0;
  made->resumeOffset = offset;
  Fitting fitting(*this, request, layout, offset);

  // What is left out anyway needs no room.
  if (mayVanish && !offset && !cut && (height > available || available == 0)) {
    if (auto e = fitting.tryAbove({Fitting::kNoLimit})) return QMSetError(error::sectionNotFormatted, e);
    // A subreport with page breaks has no end even here.
    if (fitting.blank && !fitting.carriesOver) {
      result.section = std::move(made);
      return 0;
    }
  }
  if (height > available && !cut && (request.overflow == Overflow::Move || available == 0)) return 0;
  if (request.overflow == Overflow::Split || request.overflow == Overflow::Forced)
    minimumSplitHeight_ = fitting.raisedSplitHeight(minimumSplitHeight_, available);

  Fitting::Line line{available};
  int32_t firstCause = 0;             // where it goes from the end of the page
  std::optional<int32_t> firstMoved;  // where the line stood after its first move
  for (;; line = fitting.highestLine) {
    if (auto e = fitting.tryAbove(line)) {
      if (!fitting.lacksRoom || line.y >= available) return QMSetError(error::sectionNotFormatted, e);
      int32_t cause = line.y;
      if (cause <= minimumSplitHeight_) {
        if (request.overflow == Overflow::Split) return 0;  // The next page has more room.
        cause = firstCause;
        if (cause <= minimumSplitHeight_) return QMSetError(error::sectionNotFormatted, e);
      }
      // The page has the room: what moved the line up is cut instead, and if that stays here already, what
      // moved it before.
      minimumSplitHeight_ = cause;
      fitting.highestLine = {available};
      continue;
    }
    if (line.y == available) firstCause = fitting.highestLine.y;
    if (fitting.carriesOver && !cut && (request.overflow == Overflow::Move || fitting.highestLine.y == 0))
      return 0;
    if (fitting.isProvisional) continue;
    if (fitting.highestLine.y == line.y && fitting.highestLine.movedFrom >= line.movedFrom) break;
    // Where objects beside each other end at different heights, each may move the line above the next one, up
    // to the top of a page that stays white.
    const bool leavesWhite = firstMoved && fitting.highestLine.y < *firstMoved / 2;
    if (!firstMoved) firstMoved = fitting.highestLine.y;
    if (!cut && !fitting.movesSingly && (leavesWhite || fitting.tearsObject())) {
      fitting.movesSingly = true;
      fitting.highestLine = {available};
    }
  }

  const bool goesOn = !cut && (fitting.carriesOver || height > available);
  fitting.finish(*made, goesOn ? spare_.get() : nullptr);
  made->continued = goesOn;
  made->blank = fitting.blank && !made->continued && !made->resumed;
  made->size.cy = made->continued ? line.y : std::min(std::max(height, fitting.bottom), available);
  result.cutOff = cut && (fitting.crossesLine || fitting.carriesOver || height > available);
  if (made->continued) {
    result.rest = std::move(spare_);
    result.rest->resumeOffset = offset + line.y;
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
