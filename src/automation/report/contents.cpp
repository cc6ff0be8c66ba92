// What a report consists of: the ways to its parts, its groups and its selections.
#include "automation/alerts/alerts.h"
#include "automation/fields/field_collections.h"
#include "automation/parameters/parameter_fields.h"
#include "automation/report/job.h"
#include "automation/report/report.h"
#include "automation/report/sort_fields.h"
#include "automation/structure/areas.h"
#include "automation/structure/group_conditions.h"
#include "automation/structure/sections.h"
#include "database/definition/database_definition.h"
#include "framework/document/running_command.h"
#include "platform/base/enum_value.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/format_styles.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/objects/field_object.h"

namespace vr {
namespace {

// The field of the records that a total or a group's name stands for; null for other fields.
const RDFieldDefinition* representedField(const RDFieldDefinition* field) {
  // A total is settled here even when it gives no summarized field. Only other fields are then
  // tried as a group's name.
  if (auto* summary = dynamic_cast<const RDSummaryFieldDefinitionBase*>(field))
    return summary->GetSummarizedField();
  auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(field);
  return name ? name->GetConditionField() : nullptr;
}

// Tells whether `rect` would overlap the content of another field or text object in the same
// section. Objects of other kinds do not count, and an empty intersection means that there is no
// overlap.
bool wouldCoverAnother(const RDReportObject& object, const Rect& rect) {
  return std::ranges::any_of(object.GetSection()->GetObjects(), [&](auto& other) {
    return other.get() != &object && (other->IsFieldObject() || other->IsTextObject()) &&
           rect.intersected(other->GetContentRect()) != Rect{};
  });
}

// Totals and names of groups get the place and the width of the details that they stand for, but only one of
// several totals of the same field.
ErrorCode lineUpWithDetails(RDReportDefinition& report) {
  const RDSection* details = report.GetSection(AreaKind::Detail);
  if (!details) return 0;
  for (const RDSection* section : report.GetSections()) {
    // Headers and footers of groups are lined up, but of the report's own sections only the
    // footer.
    const bool isReportFooter = section->GetAreaKind() == AreaKind::Report && !section->IsHeader();
    if (section->GetAreaKind() != AreaKind::Group && !isReportFooter) continue;
    // Runs from the last object down to index 0, so the last of several totals at the same height
    // is tried first. Once it stands in the column, wouldCoverAnother refuses the others.
    for (int32_t i = section->GetObjects().GetSize(); i--;) {
      RDReportObject& object = *section->GetObjects()[i];
      const RDFieldDefinition* field =
          object.IsFieldObject() ? representedField(object.GetFieldDefinition()) : nullptr;
      const RDFieldObject* detail = field ? details->FindFieldObject(*field) : nullptr;
      if (!detail) continue;
      const Rect column = detail->GetContentRect(), rect = object.GetContentRect();
      // Left and right come from the detail, top and bottom from the object itself. A detail from
      // 1000 to 2500 and a total from 300 to 520 down the section give {1000, 300, 2500, 520}.
      const Rect below{column.left, rect.top, column.right, rect.bottom};
      if (wouldCoverAnother(object, below)) continue;
      // A failure ends the work at once, and objects moved before it are not put back here.
      if (auto e = MoveObject(report, object, below, /*flags=*/1)) return e;
    }
  }
  return 0;
}

}  // namespace

// ---- The parts

Kept<CCmdTarget> CMReport::Areas() const {
  // Like the other collections below, this is a new object on each call, bound to this document.
  return makeKept<CMAreas>(*document());
}
Kept<CCmdTarget> CMReport::Sections() const {
  return makeKept<CMSections>(*document());
}
Kept<CCmdTarget> CMReport::FormulaFields() const {
  return makeKept<CMFormulaFieldDefinitions>(*document());
}
Kept<CCmdTarget> CMReport::ParameterFields() const {
  return makeKept<CMParameterFieldDefinitions>(*document());
}
Kept<CCmdTarget> CMReport::GroupNameFields() const {
  return makeKept<CMGroupNameFieldDefinitions>(*document());
}
Kept<CCmdTarget> CMReport::SummaryFields() const {
  return makeKept<CMSummaryFieldDefinitions>(*document());
}
Kept<CCmdTarget> CMReport::RunningTotalFields() const {
  return makeKept<CMRunningTotalFieldDefinitions>(*document());
}
Kept<CCmdTarget> CMReport::SQLExpressionFields() const {
  return makeKept<CMSQLExpressionFieldDefinitions>(*document());
}
Kept<CCmdTarget> CMReport::RecordSortFields() const {
  // One class serves both kinds of sorting, and the second argument chooses between records and
  // groups.
  return makeKept<CMSortFields>(*document(), CMSortFields::OfRecords);
}
Kept<CCmdTarget> CMReport::GroupSortFields() const {
  return makeKept<CMSortFields>(*document(), CMSortFields::OfGroups);
}

Kept<CCmdTarget> CMReport::ReportAlerts() const {
  return makeKept<CMReportAlerts>(*document());
}

QMObjectWithProxy* CMReport::Database() const {
  return &definition().GetDatabaseDefinition();
}

RDReportDocument* CMReport::Parent() const {
  return document()->IsSubreport() ? &document()->GetMainReport() : nullptr;
}

Result<RDReportDocument*> CMReport::OpenSubreport(const std::string& name) const {
  // The loop ends at the null that GetSubreport gives past the last index. The name must match
  // exactly, case included, unlike in GetItemByName of the parameter collection.
  for (int32_t i = 0; RDReportDocument* subreport = document()->GetSubreport(i); ++i)
    if (subreport->GetReportName() == name) return subreport;
  return QMSetError(error::invalidSubreportName);
}

VRReportKind CMReport::Kind() const {
  return VRReportKind(int32_t(definition().settings.kind) + vrColumnarReport);  // The engine counts from 0.
}

VRReportFormatStyle CMReport::ReportFormatStyle(Idle) const {
  return VRReportFormatStyle(definition().settings.formatStyle);
}

Status CMReport::SetReportFormatStyle(Ready, VRReportFormatStyle style) {
  // Checked before RecordChange, so an unknown style leaves the report unmarked and unchanged.
  if (!isKnownValue(style)) return E_INVALIDARG;
  RecordChange();
  const RunningCommand running(*document());
  ChangeReportFormatStyle(definition(), style);
  // Must follow the change of style, because it measures the details where the style has left
  // them.
  if (auto e = lineUpWithDetails(definition())) return e;
  definition().Changed(ChangeReportProperties);
  return {};
}

// ---- Selections, always in the Vantrel syntax

std::string CMReport::RecordSelectionFormula() const {
  // Reading has a side effect on the document: it notes Vantrel as the syntax last used, and so
  // does the reader of the group selection.
  document()->lastFormulaSyntax = FLSyntax::Vantrel;
  return definition().GetRecordSelectionFormula()->GetFormulaText();
}

std::string CMReport::GroupSelectionFormula() const {
  document()->lastFormulaSyntax = FLSyntax::Vantrel;
  return definition().GetGroupSelectionFormula()->GetFormulaText();
}

Status CMReport::SetRecordSelectionFormula(Ready, std::string text) {
  const Status status = setSelection(*definition().GetRecordSelectionFormula(), std::move(text));
  // A Status is true when it holds an error, so the job keeps the selection only after success.
  // That includes a text equal to the former one.
  if (!status) jobOf(*this).KeepSelection();
  return status;
}

Status CMReport::SetGroupSelectionFormula(Ready, std::string text) {
  return setSelection(*definition().GetGroupSelectionFormula(), std::move(text));
}

// A text that does not compile is refused, and the former one stays in force.
Status CMReport::setSelection(RDFormulaFieldDefinition& formula, std::string text) {
  // The same text again succeeds before any check. It records no change and leaves the saved data
  // current, even while the document is set to another syntax.
  if (text == formula.GetFormulaText()) return {};
  if (document()->formulaSyntax != FLSyntax::Vantrel) return QMSetError(error::basicSyntaxInSelection);
  // Has to come before the next two steps, so that a refused text neither marks the report as
  // changed nor makes its saved data stale.
  if (auto e = CheckFormulaText(formula, {text, FLSyntax::Vantrel})) return e;
  RecordChange();
  document()->MarkSavedDataStale();
  return definition().SetSelectionFormula(formula, std::move(text), FLSyntax::Vantrel);
}

// ---- Groups

int32_t CMReport::NumberOfGroup() const {
  return definition().GetNumberOfGroups();
}

// Adds a group at position `number`, counted from 0 for the outermost, where -1 means innermost.
// The new group goes in as the innermost and is moved to its place afterwards. All arguments are
// checked before RecordChange, so a refused call changes nothing.
Status CMReport::AddGroup(Ready, int32_t number, const FieldArgument& field, VRGroupCondition condition,
                          VRSortDirection direction) {
  RDReportDefinition& report = definition();
  const uint16_t groups = report.GetNumberOfGroups();
  if (direction < vrAscendingOrder || direction > vrOriginalOrder)
    return QMSetError(error::invalidSortDirection);
  if (!field->CanBeGrouped()) return E_INVALIDARG;
  const Result<int32_t> formed = numberOfGroupCondition(field->GetValueType(), condition);
  if (formed.status) return formed.status;
  // Replaced before the range check. A number equal to the count of groups is valid, as it is the
  // position just after the present innermost group.
  if (number == -1) number = groups;
  if (number < 0 || number > groups) return QMSetError(error::invalidGroupNumber);

  auto made = std::make_unique<RDGroupAreaPair>(groups, &report);
  // The 0 only fills the place: the condition checked above, in `formed`, goes in through
  // takeCondition on the next line.
  RDGroupOptions options(field.get(), /*condition=*/0, direction);
  takeCondition(options, formed.value);
  made->SetGroupCondition(options);
  RecordChange();
  RDGroupAreaPair& added = report.InsertGroupAreaPair(std::move(made));
  // Only the address of `added` is used here, since the group itself may be gone by now.
  if (report.GetAreaPairIndex(&added) == kNotFound)
    return E_POINTER;               // A host that heard of it has deleted it.
  if (number == groups) return {};  // It is the innermost already.
  // With groups A, B, C and number 1, the new X stands last at first. The loop collects A, B, C
  // without it, and the insertion makes A, X, B, C.
  std::vector<RDGroupAreaPair*> order;
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    if (group != &added) order.push_back(group);
  // A handler may have removed groups during the insertion, so the position is limited to the
  // present length. Without that, begin() + number could pass the end.
  order.insert(order.begin() + std::min<ptrdiff_t>(number, std::ssize(order)), &added);
  report.ReorderGroups(order);
  return {};
}

Status CMReport::DeleteGroup(Ready, int32_t number) {
  RDReportDefinition& report = definition();
  // Groups count from 1 here, though AddGroup counts from 0: number 1 deletes the outermost, which
  // is area pair 0.
  if (number < 1 || number > report.GetNumberOfGroups()) return E_INVALIDARG;
  RecordChange();
  report.DeleteGroupAreaPair(*report.GetGroupAreaPair(uint16_t(number - 1)), /*deleteIt=*/true);
  return {};
}

}  // namespace vr
