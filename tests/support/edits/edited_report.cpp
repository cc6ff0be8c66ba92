/*
 * Sets up the report that the edits work on and draws parts of it for them. The constructor builds
 * one of several kinds, from an empty report to one with cross-tabs or a subreport, each later
 * step relying on the groups and objects of the earlier ones. The `any...` methods then turn a
 * `Choices` into values, objects, sections, points and rectangles of that report.
 */
#include "support/edits/edited_report.h"

#include "report/bands/rulers.h"
#include "report/fields/special_fields.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/edits/stored_form.h"
#include "support/full_report.h"

namespace vr {
namespace {

// A new group of objects, with summaries of all levels where they can stand.
void addSummaries(EditedReport& report) {
  // Level 0 totals the whole report and level n the nth group. Each level has its own column, 1400
  // wide with a gap of 100: level 2 spans 3000 to 4400.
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

// Every object of the details hangs on the same left and top guidelines, so moving one of these
// concerns them all. The guideline at 1700 gets no object here.
void addGuidelines(EditedReport& report) {
  RDGuideline& left = report.definition().AddGuideline(100);
  report.definition().AddGuideline(1700);
  RDGuideline& top = report.details().AddGuideline(0, false);
  for (auto& object : report.details().GetObjects()) {
    object->AttachToGuidelines(left);
    object->AttachToGuidelines(top);
  }
}

void placeOnGuidelines(RDSection& section) {
  section.AttachObjectsToGuidelines({.fill = true, .refit = true});
  section.GetDesignOptions().edit().freeFormPlacement = false;
}

}  // namespace

// The order matters: groups come before `addSummaries`, which makes a column for each level, and
// objects before the guidelines they are attached to. A new report returns at once and stays
// empty.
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
  // One cross-tab goes into the report header and an equal one into the report footer.
  if (kind == EditedKind::CrossTabs)
    for (bool header : {true, false})
      addCrossTab(*definition().GetSection(AreaKind::Report, 0, 0, header),
                  {.rows = {"Customers.Country", {"Orders.Date", 4}},
                   .columns = {"Orders.Shipped"},
                   .summaries = {"Orders.Amount", {"Orders.Quantity", vrSTMaximum}}});
  // Runs after all objects are added, so that the guidelines cover those too.
  if (kind == EditedKind::Guided)
    for (RDSection* section : definition().GetSections()) placeOnGuidelines(*section);
  // Stands last so that texts from every step above have been through the editor.
  passTextsThroughEditor(definition());
}

std::vector<RDReportObject*> EditedReport::objects() const {
  return objectsOf(definition());
}

std::vector<RDReportObject*> EditedReport::objectsAndCells() const {
  return objectsAndCellsOf(definition());
}

// Three times in four this is a plain column. Otherwise it draws among the formulas and SQL
// expressions that qualify, and falls back to a column when none does.
RDFieldDefinition& EditedReport::anyValue(Choices& choices, std::span<const char* const> columns,
                                          Values values) const {
  std::vector<RDFieldDefinition*> computed;
  const auto offer = [&](RDFieldDefinition& one) {
    if (values == Values::Any || one.IsNumeric()) computed.push_back(&one);
  };
  if (choices.oneIn(4)) {
    for (RDFieldDefinition* field : fields().GetFields(FieldKind::Formula)) {
      auto* formula = static_cast<RDFormulaFieldDefinition*>(field);
      // Only compiled formulas that are evaluated while records are read are offered; one computed
      // later has no value yet when records are grouped or summed.
      if (keepsPlace(*formula) && formula->IsCompiled() && formula->IsEvaluatedWhileReadingRecords())
        offer(*formula);
    }
    for (RDFieldDefinition* expression : fields().GetFields(FieldKind::SQLExpression)) offer(*expression);
  }
  // `values` filters only the computed fields. A caller that asks for numbers must pass numeric
  // columns itself.
  return computed.empty() ? field(choices.from(columns)) : *choices.from(computed);
}

// Cells of grids count as well. Null when the report has no objects, as in a new one.
RDReportObject* EditedReport::anyObject(Choices& choices) const {
  const std::vector<RDReportObject*> all = objectsAndCells();
  return all.empty() ? nullptr : choices.from(all);
}

RDSection& EditedReport::anySection(Choices& choices) const {
  return *choices.from(definition().GetSections());
}

Point EditedReport::anyPoint(Choices& choices) {
  // One point in twenty lies far out, possibly at negative coordinates, to reach places beyond the
  // section.
  if (choices.oneIn(20)) return {choices.between(-40000, 40000), choices.between(-40000, 40000)};
  // Round ones meet guidelines and each other.
  return {choices.between(0, 60) * 100, choices.between(0, 30) * 20};
}

Rect EditedReport::anyRect(Choices& choices) {
  // One rectangle in ten has no size at all; the others are 50 to 2000 wide and 20 to 400 high.
  const Size size =
      choices.oneIn(10) ? Size{} : Size{choices.between(1, 40) * 50, choices.between(1, 20) * 20};
  return Rect{0, 0, size.cx, size.cy}.moved(anyPoint(choices));
}

// Where a drag from `from` in `start` ends: in the same section or a later one, never an earlier.
// `start` must be a section of this report, as its index is the lower bound.
std::pair<RDSection*, Point> EditedReport::anyEnd(Choices& choices, const RDSection& start,
                                                  Point from) const {
  const std::vector<RDSection*>& sections = definition().GetSections();
  const int32_t first = definition().GetSectionIndex(&start);
  const int32_t end = choices.oneIn(2) ? first : choices.between(first, int32_t(sections.size()) - 1);
  const Point point = anyPoint(choices);
  // In the same section the point is an offset: from 500, 40 a drawn 300, 20 ends at 800, 60. In
  // another section it is the position itself.
  return {sections[end], end == first ? Point{from.x + point.x, from.y + point.y} : point};
}

std::string EditedReport::stored() const {
  return storedForm(document());
}

}  // namespace vr
