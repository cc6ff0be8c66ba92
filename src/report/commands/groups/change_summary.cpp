#include "report/commands/groups/change_summary.h"

#include "report/commands/formats/new_field_object.h"
#include "report/commands/placement.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/summary_field.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"
#include "report/formats/system_formats.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/paragraph_array.h"
#include "text_ids.h"

namespace vr {
namespace {

// Answers the object itself, and within a cross-tab all that show the same summary.
std::vector<RDFieldObject*> objectsThatFollow(RDFieldObject& object) {
  const auto* grid = dynamic_cast<const GridContents*>(object.GetOwningGridObject());
  if (!grid) return {&object};
  std::vector<RDFieldObject*> objects;
  grid->ForEachObject([&](RDReportObject& each) {
    if (each.IsFieldObject() && each.GetFieldDefinition() == object.GetFieldDefinition())
      objects.push_back(static_cast<RDFieldObject*>(&each));
  });
  return objects;
}

// Answers 0 if it cannot be told. In a grid it is the width of a new cell.
int32_t widthForValues(const RDFieldObject& object) {
  if (object.GetOwningGridObject()) return object.GetNaturalSize().value_or(Size()).cx;
  const RDFieldDefinition& field = *object.GetFieldDefinition();
  Size size;
  if (!object.GetFont() ||
      measureSample(sampleOf(field), *object.GetFont(), *object.GetObjectFormat()->values(),
                    *object.GetFieldFormat()->values(), size))
    return 0;
  return size.cx;
}

}  // namespace

ChangeSummaryCommand::ChangeSummaryCommand(RDReportDocument& report, const RDReportObject& object,
                                           const SummaryChoice& choice)
    : ObjectCommand(report, textId::changeSummary, object), choice_(GetReportDefinition(), choice) {}

ErrorCode ChangeSummaryCommand::Do() {
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const auto* before = dynamic_cast<const RDSummaryFieldDefinition*>(object->GetFieldDefinition());
  RDFieldDefinition* field = before ? before->GetSummarizedField() : nullptr;
  // A percentage is one of a summary, whose field is meant.
  if (const auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(field))
    field = part->GetSummarizedField();
  if (!field) return QMSetError(error::notSupported);
  FieldReference summary;
  if (auto e = choice_.findSummaryLike(*before, *field, summary)) return e;
  if (auto e = keep(*object)) return e;
  const int32_t neededBefore = widthForValues(*object);

  RDFieldFormat format = *object->GetFieldFormat();
  if (choice_.isPercentage()) {
    // Whole numbers have no decimals, but percentages of them do.
    if (format.common->useSystemDefaults && !before->IsPercentage())
      RDDefaultFieldFormats::GetInstance().CopyDefaultInto(format, formatTypeOf(*summary));
    showPercentSign(format);
  } else if (before->IsPercentage()) {  // The percent sign goes.
    for (FieldType type : {FieldType::Number, FieldType::Currency})
      RDDefaultFieldFormats::GetInstance().CopyDefaultInto(format, type);
  }
  if (auto e = object->SetFieldFormat(format)) return e;
  if (summary.get() != before) {
    showField(*object, *summary);
    object->SetToolTipText({});
    widen(*object, neededBefore);
  }
  GetReportDefinition().Changed(ChangeGroups);
  return 0;
}

// Digits take the room beside them first at the left, since they end at the right, and all else at the right.
static Rect rectForWidth(const RDFieldObject& object, int32_t needed) {
  Rect rect = object.GetContentRect();
  if (object.GetOwningGridObject()) return {rect.left, rect.top, rect.left + needed, rect.bottom};
  const RoomBeside room(object);
  const int32_t first = std::min(room.left, rect.left), last = std::max(room.right, rect.right);
  if (!object.GetFieldDefinition()->IsNumeric()) rect.right = std::min(rect.left + needed, last);
  rect.left = std::max(rect.right - needed, first);
  rect.right = std::min(rect.left + needed, last);
  return rect;
}

// A sum or a date is longer than the count that stood there. Where the values need no more room than before,
// an object stays as narrow as it was.
void ChangeSummaryCommand::widen(RDFieldObject& object, int32_t neededBefore) {
  widenings_.clear();
  const int32_t needed = widthForValues(object);
  if (isTurned((*object.GetObjectFormat())->rotation)) return;
  for (const RDFieldObject* each : objectsThatFollow(object)) {
    if (needed <= std::max(neededBefore, each->GetWidth())) continue;
    widenings_.push_back(std::make_unique<MoveResizeCommand>(
        GetDocument(), *each, MoveResizeRequest{.rect = rectForWidth(*each, needed)}));
    if (widenings_.back()->Do()) widenings_.pop_back();  // It shows #### then.
  }
}

ErrorCode ChangeSummaryCommand::keep(RDFieldObject& object) {
  if (auto e = oldSummary_.keep(object)) return e;
  oldToolTip_ = (*object.GetObjectFormat())->toolTipText;
  oldLooks_.clear();
  for (const RDFieldObject* each : objectsThatFollow(object)) {
    OldLook& old = oldLooks_.emplace_back();
    old.highlighting = each->GetHighlightingConditions();
    if (auto e = old.format.write(GetReportDefinition(), [&](QMArchive& archive) {
          return each->GetFieldFormat()->WriteArchive(archive);
        }))
      return e;
  }
  return 0;
}

ErrorCode ChangeSummaryCommand::Undo() {
  RDReportDefinition& report = GetReportDefinition();
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  for (; !widenings_.empty(); widenings_.pop_back())
    if (auto e = widenings_.back()->Undo()) return e;
  if (auto e = oldSummary_.restore(*object)) return e;
  const std::vector<RDFieldObject*> objects = objectsThatFollow(*object);
  if (objects.size() != oldLooks_.size()) return QMSetError(error::notSupported);
  for (size_t i = 0; i < objects.size(); ++i) {
    RDFieldFormat format;
    if (auto e = oldLooks_[i].format.read(
            report, [&](QMArchive& archive) { return format.ReadArchive(archive, report); }))
      return e;
    if (auto e = objects[i]->SetFieldFormat(format)) return e;
    if (auto e = objects[i]->SetHighlightingConditions(oldLooks_[i].highlighting)) return e;
  }
  object->SetToolTipText(oldToolTip_);
  report.Changed(ChangeGroups);
  return 0;
}

}  // namespace vr
