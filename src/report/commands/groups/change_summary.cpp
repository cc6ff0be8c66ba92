#include "report/commands/groups/change_summary.h"

#include "report/commands/formats/new_field_object.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/summary_field.h"
#include "report/formats/default_formats.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "text_ids.h"

namespace vr {

ChangeSummaryCommand::ChangeSummaryCommand(RDReportDocument& report, const RDReportObject& object,
                                           const SummaryChoice& choice)
    : ObjectCommand(report, textId::changeSummary, object), choice_(GetReportDefinition(), choice) {}

ErrorCode ChangeSummaryCommand::Do() {
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const auto* before = dynamic_cast<const RDSummaryFieldDefinition*>(object->GetFieldDefinition());
  RDFieldDefinition* field = before ? before->GetSummarizedField() : nullptr;
  if (const auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(field))
    field = part->GetSummarizedField();
  if (!field) return QMSetError(error::notSupported);
  FieldReference summary;
  if (auto e = choice_.findSummaryLike(*before, *field, summary)) return e;
  if (auto e = keep(*object)) return e;

  RDFieldFormat format = *object->GetFieldFormat();
  if (choice_.isPercentage()) {
    showPercentSign(format);
  } else if (before->IsPercentage()) {
    for (FieldType type : {FieldType::Number, FieldType::Currency})
      RDDefaultFieldFormats::GetInstance().CopyDefaultInto(format, type);
  }
  if (auto e = object->SetFieldFormat(format)) return e;
  if (summary.get() != before) {
    showField(*object, *summary);
    object->SetToolTipText({});
  }
  GetReportDefinition().Changed(ChangeGroups);
  return 0;
}

ErrorCode ChangeSummaryCommand::keep(const RDFieldObject& object) {
  if (auto e = oldSummary_.keep(object)) return e;
  oldToolTip_ = (*object.GetObjectFormat())->toolTipText;
  oldHighlighting_ = object.GetHighlightingConditions();
  return oldFormat_.write(GetReportDefinition(),
                          [&](QMArchive& archive) { return object.GetFieldFormat()->WriteArchive(archive); });
}

ErrorCode ChangeSummaryCommand::Undo() {
  RDReportDefinition& report = GetReportDefinition();
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  if (auto e = oldSummary_.restore(*object)) return e;
  RDFieldFormat format;
  if (auto e =
          oldFormat_.read(report, [&](QMArchive& archive) { return format.ReadArchive(archive, report); }))
    return e;
  if (auto e = object->SetFieldFormat(format)) return e;
  if (auto e = object->SetHighlightingConditions(oldHighlighting_)) return e;
  object->SetToolTipText(oldToolTip_);
  report.Changed(ChangeGroups);
  return 0;
}

}  // namespace vr
