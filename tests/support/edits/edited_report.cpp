#include "support/edits/edited_report.h"

#include "report/bands/rulers.h"
#include "report/fields/special_fields.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/full_report.h"

namespace vr {
namespace {

// A new group of objects, with summaries of all levels where they can stand.
void addSummaries(EditedReport& report) {
  RDFieldDefinition& amount = report.field("Orders.Amount");
  const uint16_t groups = report.definition().GetNumberOfGroups();
  for (RDSection* section : report.definition().GetSections()) {
    if (!section->CanInsertSummaryField() || section->IsHeader()) continue;
    for (uint16_t level = 0; level <= groups; ++level) {
      auto object = std::make_unique<RDFieldObject>(section, &report.summary(amount, level), report.font());
      object->SetRect({level * 1500, 0, level * 1500 + 1400, 220});
      section->AddObject(std::move(object));
    }
  }
}

void addGuidelines(EditedReport& report) {
  RDGuideline& left = report.definition().AddGuideline(100);
  report.definition().AddGuideline(1700);
  RDGuideline& top = report.details().AddGuideline(0, false);
  for (auto& object : report.details().GetObjects()) {
    object->AttachToGuidelines(left);
    object->AttachToGuidelines(top);
  }
}

// Named formulas do; those of formats and the like come and go with their uses.
bool keepsPlace(const RDFieldDefinition& field) {
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  return formula && !isAnonymousFormulaKind(formula->GetFormulaKind());
}

void addObjectsIn(const RDGridObjectDefinition& grid, std::vector<RDReportObject*>& all) {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < grid.GetCount(axis); ++i) {
      if (RDReportObject* label = grid.GetAt(axis, i)->GetLabel()) all.push_back(label);
      all.push_back(grid.GetAt(axis, i)->GetTotal());
    }
  for (size_t i = 0; i < grid.GetCellCount(); ++i)
    for (size_t k = 0; k < grid.GetSummaryCount(); ++k) all.push_back(grid.GetCellAt(i)->GetObjectAt(k));
}

void placeOnGuidelines(RDSection& section) {
  section.AttachObjectsToGuidelines({.fill = true, .refit = true});
  section.GetDesignOptions().edit().freeFormPlacement = false;
}

// The editor joins runs of the same look, and rounds sizes. What has been there once stays the same.
void passThroughEditor(RDTextObject& text) {
  must(text.EnsureEngineDocumentLoaded());
  must(text.SyncParagraphsFromEngine());
}

}  // namespace

EditedReport::EditedReport(EditedKind kind) {
  if (kind == EditedKind::New) return;
  if (kind == EditedKind::Full) {
    fillReport(*this);
  } else {
    addGroup(field("Customers.Country"));
    addGroup(field("Customers.Id"));
  }
  fill();
  addSummaries(*this);
  addGuidelines(*this);
  if (kind == EditedKind::Labels)
    definition().settings = {.kind = ReportKind::Labels, .layout = {.width = 4000, .horizontalGap = 200}};
  if (kind == EditedKind::Subreport) addLinkedSubreport();
  if (kind == EditedKind::CrossTabs)
    for (bool header : {true, false})
      addCrossTab(*definition().GetSection(AreaKind::Report, 0, 0, header),
                  {.rows = {"Customers.Country", {"Orders.Date", 4}},
                   .columns = {"Orders.Shipped"},
                   .summaries = {"Orders.Amount", {"Orders.Quantity", vrSTMaximum}}});
  if (kind == EditedKind::Guided)
    for (RDSection* section : definition().GetSections()) placeOnGuidelines(*section);
  for (RDReportObject* object : objectsAndCells())
    if (auto* text = dynamic_cast<RDTextObject*>(object)) passThroughEditor(*text);
}

std::vector<RDReportObject*> EditedReport::objects() const {
  std::vector<RDReportObject*> all;
  for (const RDSection* section : definition().GetSections())
    for (auto& object : section->GetObjects()) all.push_back(object.get());
  return all;
}

std::vector<RDReportObject*> EditedReport::objectsAndCells() const {
  std::vector<RDReportObject*> all = objects();
  for (const RDReportObject* object : objects())
    if (const auto* grid = dynamic_cast<const RDGridObject*>(object))
      addObjectsIn(grid->GetDefinition(), all);
  return all;
}

RDFieldDefinition& EditedReport::anyValue(Choices& choices, std::span<const char* const> columns,
                                          Values values) const {
  std::vector<RDFieldDefinition*> computed;
  const auto offer = [&](RDFieldDefinition& one) {
    if (values == Values::Any || one.IsNumeric()) computed.push_back(&one);
  };
  if (choices.oneIn(4)) {
    for (RDFieldDefinition* field : fields().GetFields(FieldKind::Formula)) {
      auto* formula = static_cast<RDFormulaFieldDefinition*>(field);
      if (keepsPlace(*formula) && formula->IsCompiled() && formula->IsEvaluatedWhileReadingRecords())
        offer(*formula);
    }
    for (RDFieldDefinition* expression : fields().GetFields(FieldKind::SQLExpression)) offer(*expression);
  }
  return computed.empty() ? field(choices.from(columns)) : *choices.from(computed);
}

RDReportObject* EditedReport::anyObject(Choices& choices) const {
  const std::vector<RDReportObject*> all = objectsAndCells();
  return all.empty() ? nullptr : choices.from(all);
}

RDSection& EditedReport::anySection(Choices& choices) const {
  return *choices.from(definition().GetSections());
}

Point EditedReport::anyPoint(Choices& choices) {
  if (choices.oneIn(20)) return {choices.between(-40000, 40000), choices.between(-40000, 40000)};
  // Round ones meet guidelines and each other.
  return {choices.between(0, 60) * 100, choices.between(0, 30) * 20};
}

Rect EditedReport::anyRect(Choices& choices) {
  const Size size =
      choices.oneIn(10) ? Size{} : Size{choices.between(1, 40) * 50, choices.between(1, 20) * 20};
  return Rect{0, 0, size.cx, size.cy}.moved(anyPoint(choices));
}

std::pair<RDSection*, Point> EditedReport::anyEnd(Choices& choices, const RDSection& start,
                                                  Point from) const {
  const std::vector<RDSection*>& sections = definition().GetSections();
  const int32_t first = definition().GetSectionIndex(&start);
  const int32_t end = choices.oneIn(2) ? first : choices.between(first, int32_t(sections.size()) - 1);
  const Point point = anyPoint(choices);
  return {sections[end], end == first ? Point{from.x + point.x, from.y + point.y} : point};
}

std::string EditedReport::stored() const {
  definition().PurgeUnusedFields();
  // A report keeps the measure of its OLAP grids for the next one.
  if (const auto& measures = fields().GetFields(FieldKind::OlapGridSummary);
      !measures.empty() && !measures.front()->IsUsedOrHeld())
    fields().RemoveField(*measures.front());
  // Saving would ask the window of an edited text whether it is simple.
  for (RDReportObject* object : objectsAndCells())
    if (auto* text = dynamic_cast<RDTextObject*>(object);
        text && text->simpleText && text->IsInEditHighlight()) {
      text->EndInPlaceEdit();
      text->simpleText = true;
    }
  FieldCollector used;
  for (const auto& pair : definition().GetAreaPairs()) pair->VisitUsedFields(used, kAllFields, true);
  for (const Ref<RDReportAlert>& alert : definition().GetReportAlerts())
    alert->VisitUsedFields(used, kAllFields);
  for (RDFormulaFieldDefinition* selection :
       {definition().GetRecordSelectionFormula(), definition().GetGroupSelectionFormula()})
    selection->EnumerateFields(used, kAllFields);
  for (FieldKind kind : {FieldKind::RunningTotal, FieldKind::Formula})
    for (RDFieldDefinition* field : fields().GetFields(kind))
      if (kind == FieldKind::RunningTotal || keepsPlace(*field)) field->EnumerateFields(used, kAllFields);
  const auto place = [&](RDFieldDefinition* field) {
    return keepsPlace(*field) ? used.end() : std::ranges::find(used.fields(), field);
  };

  // The order is changed only while the report is saved.
  std::vector<std::pair<std::vector<RDFieldDefinition*>&, std::vector<RDFieldDefinition*>>> orders;
  const auto sort = [&](FieldKind kind, auto key) {
    auto& list = const_cast<std::vector<RDFieldDefinition*>&>(fields().GetFields(kind));
    orders.emplace_back(list, list);
    std::ranges::stable_sort(list, {}, key);
  };
  for (FieldKind kind : {FieldKind::Database, FieldKind::Summary, FieldKind::GroupName, FieldKind::Formula})
    sort(kind, place);
  // An OLAP grid's generations use their dimensions, so the walk does not meet all of these.
  for (FieldKind kind : {FieldKind::OlapDimension, FieldKind::OlapGeneration})
    sort(kind, &RDFieldDefinition::GetDescriptiveName);
  // Each change of the report takes back a print date that is not fixed.
  const std::string date = document().IsPrintDateFixed() ? std::to_string(document().GetPrintDate()) : "";
  const std::string bytes = save() + date;
  for (auto& [list, before] : orders) list = before;
  return bytes;
}

}  // namespace vr
