/*
 * Turns a report into a string of bytes that tests can compare. storedForm first tidies the report
 * itself, then walks areas, alerts, formulas and sorts to learn in which order fields are used. It
 * sorts and thins the field manager's lists by that order, saves into memory and puts the lists
 * back, so the tidying stays in the report while the list changes do not. The walks over objects
 * serve storedForm and passTextsThroughEditor alike.
 */
#include "support/edits/stored_form.h"

#include <algorithm>
#include <ranges>

#include "framework/files/memory_file.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "report/bands/areas.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/test_report.h"

namespace vr {
namespace {

// A row or column may lack a label, and a null one is left out. Totals and cell objects are added
// without such a check.
void addObjectsIn(const RDGridObjectDefinition& grid, std::vector<RDReportObject*>& all) {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < grid.GetCount(axis); ++i) {
      if (RDReportObject* label = grid.GetAt(axis, i)->GetLabel()) all.push_back(label);
      all.push_back(grid.GetAt(axis, i)->GetTotal());
    }
  for (size_t i = 0; i < grid.GetCellCount(); ++i)
    for (size_t k = 0; k < grid.GetSummaryCount(); ++k) all.push_back(grid.GetCellAt(i)->GetObjectAt(k));
}

// The records of the last run may still use the formula that orders a group which has gone.
bool isOfMissingGroup(const RDReportDefinition& report, const RDFieldDefinition& field) {
  // The name only makes the field a candidate; what decides is whether a group still points to
  // this very formula. So a formula named "Group #1 Order" counts as left over when no group has
  // it as its order formula, and the number in the name is not read.
  const std::string name = field.GetName();
  if (!field.IsFormulaField() || !name.starts_with("Group #") || !name.ends_with(" Order")) return false;
  for (uint16_t i = 0; i < report.GetNumberOfGroups(); ++i)
    if (report.GetGroupAreaPair(i)->GetGroupOptions().GetSpecifiedOrderFormula() == &field) return false;
  return true;
}

std::string recordsOf(RDReportDocument& report) {
  QMMemFile file;
  QMTSLVStream stream(&file, 0x700);
  stream.document = &report;
  stream.PrefixStrings = true;
  must(report.GetReportDefinition()->SaveTSLV(stream));
  // The closing record comes after the whole definition, and the flush before GetBytes, so that
  // nothing the stream still holds back is lacking from the result.
  must(stream.BeginRecord(QMTSLVStream::kEndOfContents, 0x700, 0));
  must(stream.EndRecord());
  must(stream.Flush());
  return file.GetBytes();
}

}  // namespace

// Fields that are no formulas fail the cast and give false, so callers may pass fields of other
// kinds too.
bool keepsPlace(const RDFieldDefinition& field) {
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  return formula && !isAnonymousFormulaKind(formula->GetFormulaKind());
}

std::vector<RDReportObject*> objectsOf(const RDReportDefinition& report) {
  std::vector<RDReportObject*> all;
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects()) all.push_back(object.get());
  return all;
}

std::vector<RDReportObject*> objectsAndCellsOf(const RDReportDefinition& report) {
  std::vector<RDReportObject*> all = objectsOf(report);
  // Walks a second list from objectsOf, because the loop appends to the first one, and growing a
  // vector while iterating over it would invalidate the iterators.
  for (const RDReportObject* object : objectsOf(report)) {
    if (const auto* grid = dynamic_cast<const RDGridObject*>(object))
      addObjectsIn(grid->GetDefinition(), all);
    const auto* cubeGrid = dynamic_cast<const RDOlapGridObject*>(object);
    // A heading without lines adds nothing, neither itself nor its elements.
    if (!cubeGrid || !cubeGrid->GetHeading() || !cubeGrid->GetHeading()->GetLineCount()) continue;
    all.push_back(cubeGrid->GetHeading());
    for (auto& element : cubeGrid->GetHeading()->GetElements()) all.push_back(element.text.get());
  }
  return all;
}

void passTextsThroughEditor(const RDReportDefinition& report) {
  for (RDReportObject* object : objectsAndCellsOf(report))
    if (auto* text = dynamic_cast<RDTextObject*>(object)) {
      // The engine must hold the document before the paragraphs can be taken back from it.
      must(text->EnsureEngineDocumentLoaded());
      must(text->SyncParagraphsFromEngine());
    }
}

std::string storedForm(RDReportDocument& document) {
  RDReportDefinition& definition = *document.GetReportDefinition();
  RDFieldManager& fields = definition.GetFieldManager();
  // Comes before the walks and sorts, so that these work on the lists as they are after the purge.
  definition.PurgeUnusedFields();
  // A report keeps the measure of its OLAP grids for the next one.
  if (const auto& measures = fields.GetFields(FieldKind::OlapGridSummary);
      !measures.empty() && !measures.front()->IsUsedOrHeld())
    fields.RemoveField(*measures.front());
  // Saving would ask the window of an edited text whether it is simple.
  for (RDReportObject* object : objectsAndCellsOf(definition))
    if (auto* text = dynamic_cast<RDTextObject*>(object);
        text && text->simpleText && text->IsInEditHighlight()) {
      // The flag is set again afterwards, so that the text is stored as simple whatever the end of
      // the edit does to it.
      text->EndInPlaceEdit();
      text->simpleText = true;
    }
  // The place at which a field is first found in this collector becomes its sort key below. So the
  // order of these walks is part of the stored form: areas first, then alerts, selection formulas,
  // running totals and named formulas, SQL columns, and sort fields last.
  FieldCollector used;
  for (const auto& pair : definition.GetAreaPairs()) pair->VisitUsedFields(used, kAllFields, true);
  for (const Ref<RDReportAlert>& alert : definition.GetReportAlerts())
    alert->VisitUsedFields(used, kAllFields);
  for (RDFormulaFieldDefinition* selection :
       {definition.GetRecordSelectionFormula(), definition.GetGroupSelectionFormula()})
    selection->EnumerateFields(used, kAllFields);
  // Formulas that come and go are not walked from here, since being in the list is no use by
  // itself. Order formulas of missing groups are passed over, or the fields they name would count
  // as used.
  for (FieldKind kind : {FieldKind::RunningTotal, FieldKind::Formula})
    for (RDFieldDefinition* field : fields.GetFields(kind))
      if ((kind == FieldKind::RunningTotal || keepsPlace(*field)) && !isOfMissingGroup(definition, *field))
        field->EnumerateFields(used, kAllFields);
  // No walk goes from an SQL expression to its columns.
  for (const RDFieldDefinition* field : fields.GetFields(FieldKind::SQLExpression))
    for (RDFieldDefinition* column :
         static_cast<const RDSQLExpressionFieldDefinition*>(field)->GetReferencedFields())
      used.Add(column);
  for (const auto* sorts : {&definition.GetRecordSortFields(), &definition.GetGroupSortFields()})
    for (const auto& sort : *sorts)
      if (sort->GetField()) sort->GetField()->EnumerateFields(used, kAllFields);
  // Named formulas, and fields that no walk met, get the end as their key. As the sort is stable,
  // they follow the used ones in the order they had. With B and then A used, a formula list of A,
  // a named N and B becomes B, A, N.
  const auto place = [&](RDFieldDefinition* field) {
    return keepsPlace(*field) ? used.end() : std::ranges::find(used.fields(), field);
  };

  // The order is changed only while the report is saved.
  std::vector<std::pair<std::vector<RDFieldDefinition*>&, std::vector<RDFieldDefinition*>>> orders;
  const auto sort = [&](FieldKind kind, auto key) {
    auto& list = const_cast<std::vector<RDFieldDefinition*>&>(fields.GetFields(kind));
    // The copy is taken before the sort, since it is what the list gets back at the end.
    orders.emplace_back(list, list);
    std::ranges::stable_sort(list, {}, key);
  };
  for (FieldKind kind : {FieldKind::Database, FieldKind::Summary, FieldKind::GroupName, FieldKind::Formula})
    sort(kind, place);
  // An OLAP grid's generations use their dimensions, so the walk does not meet all of these.
  for (FieldKind kind : {FieldKind::OlapDimension, FieldKind::OlapGeneration})
    sort(kind, &RDFieldDefinition::GetDescriptiveName);
  // The records of the last run hold fields that the report has no longer, and use their columns and the
  // names of their groups.
  for (FieldKind kind : {FieldKind::Database, FieldKind::Formula, FieldKind::Summary, FieldKind::SpecialVar,
                         FieldKind::GroupName}) {
    auto& list = const_cast<std::vector<RDFieldDefinition*>&>(fields.GetFields(kind));
    // Most of these lists are in orders already from the sorts. This second copy holds the sorted
    // list, not the first one.
    orders.emplace_back(list, list);
    // Columns, summaries and group names go when no walk has met them, whatever their use counts
    // say. Formulas and special fields go by IsUsed, except that named formulas stay even when
    // unused.
    std::erase_if(list, [&](RDFieldDefinition* field) {
      if (isOfMissingGroup(definition, *field)) return true;
      if (field->IsDatabaseField() || field->IsSummaryField() || field->IsGroupNameField())
        return !used.Contains(field);
      return !field->IsUsed() && !keepsPlace(*field);
    });
  }
  // Each change of the report takes back a print date that is not fixed.
  const std::string date = document.IsPrintDateFixed() ? std::to_string(document.GetPrintDate()) : "";
  const std::string bytes = recordsOf(document) + date;
  // Goes backwards because a list can be in orders twice. The formula list first gets back its
  // sorted state, then the one from before the sort; forwards it would end up sorted.
  for (auto& [list, before] : orders | std::views::reverse) list = before;
  return bytes;
}

}  // namespace vr
