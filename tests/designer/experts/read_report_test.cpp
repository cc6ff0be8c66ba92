/*
 * Builds reports in memory, reads them back through ReportExpertInfo, and checks that
 * EnteredReport undoes what happens while it is alive. The reading tests first place fields,
 * groups, summaries and sorting through EnteredCase, because InitFromReport takes its settings
 * from what the report holds at that moment. The tests of EnteredReport save the report as text
 * before and after a scope and compare the two, so anything that is saved counts as a difference.
 */
#include "designer/experts/entered_report.h"
#include "designer/experts/report_expert_info.h"
#include "report/bands/layout_edits.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/sort_field.h"
#include "support/format_pages.h"

namespace vr {
namespace {

struct EnteredCase : FormatReport {
  // The horizontal position is the point of this helper, since the expert lists fields by where
  // they stand and not by when they were added.
  RDReportObject& show(RDSection& section, RDFieldDefinition& shown, int32_t x = 0) {
    auto& object = section.AddObject(std::make_unique<RDFieldObject>(&section, &shown, font()));
    object.SetPosition({x, 0});
    return object;
  }
  // With groups true the key orders the groups by a summary, otherwise the records by a field.
  // Each call passes a list of just one key.
  void sortBy(VRSortDirection direction, RDFieldDefinition& by, bool groups) {
    const RDSortField key(&by, direction);
    const RDSortField* const keys[] = {&key};
    groups ? definition().SetGroupSortFields(keys) : definition().SetRecordSortFields(keys);
  }
};

// A bar follows every name, so one comparison covers the names, their number and their order.
std::string namesOf(const std::vector<FieldReference>& fields) {
  std::string names;
  for (const FieldReference& field : fields) names += field->GetFormulaName() + "|";
  return names;
}

}  // namespace

TEST_CASE("An expert that is run again shows what the report holds") {
  EnteredCase report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDGroupAreaPair& countries = report.addGroup(report.field("Customers.Country"));
  RDSection& footer = *countries.GetFooterArea().GetSections()[0];
  report.show(footer, report.summary(amount, 1, vrSTCount));
  RDFieldDefinition& sum = report.summary(amount, 1);
  report.show(footer, sum);
  // The same sum in the report footer is what makes the group's sum count as a grand total further
  // down. The count has no such partner there.
  report.show(*report.definition().GetSection(AreaKind::Report, 0, 0, false), report.summary(amount));
  // Added before the amount but placed to its right, at 2000 against 100, so the amount has to
  // come first in the list.
  report.show(report.details(), report.field("Customers.Name"), 2000);
  report.show(report.details(), amount, 100);
  report.sortBy(vrDescendingOrder, sum, true);
  report.sortBy(vrDescendingOrder, report.field("Orders.Id"), false);
  ToggleAreaHideForDrillDown(report.definition(), report.definition().GetDetailArea()->GetHeaderArea());
  // The stored kind is Standard, but the groups are sorted by a summary, so the expert comes back
  // as TopN.
  report.definition().settings.dataKind = int32_t(ExpertKind::Standard);

  ReportExpertInfo settings(&report.document());
  REQUIRE(settings.InitFromReport() == 0);
  CHECK(settings.expertKind == ExpertKind::TopN);
  CHECK(namesOf(settings.fields) == "Orders.Amount|Customers.Name|");  // from left to right
  CHECK(!settings.detailShown);

  // The report has one group. The second entry comes from the record sorting by Orders.Id, so it
  // is not marked as existing in the report.
  REQUIRE(settings.groups.GetSize() == 2);
  const GroupWizardInfo &group = *settings.groups[0], &sort = *settings.groups[1];
  CHECK(group.existing);
  CHECK(group.shown);
  REQUIRE(group.summaries.GetSize() == 2);
  // The sum was placed after the count but is listed before it; it is the one that the groups are
  // sorted by.
  CHECK(group.summaries[0]->GetSummary() == SummaryOperands{&amount, vrSTSum});
  CHECK(group.summaries[0]->sortDirection == vrDescendingOrder);
  CHECK(group.summaries[0]->uses.grandTotal);
  CHECK(!group.summaries[1]->IsSorted());
  CHECK(!group.summaries[1]->uses.grandTotal);
  CHECK(settings.grandTotals.GetSize() == 1);

  CHECK(sort.options.GetConditionField() == &report.field("Orders.Id"));
  CHECK(sort.options.GetSortDirection() == vrDescendingOrder);
  CHECK(!sort.existing);
  CHECK(settings.snapshot->groups.GetSize() == 2);
  CHECK(settings.UsesTable("Customers"));  // A report that exists keeps its tables.
}

TEST_CASE("Sorted groups make a top N report, but for those with a layout of their own") {
  // Each stored number is tried twice, first with unsorted groups and then with sorted ones. Kinds
  // outside the known range give AnyReport, and sorting turns just that and Standard into TopN.
  const struct {
    int32_t stored;
    ExpertKind plain, sorted;
  } cases[] = {
      {int32_t(ExpertKind::Standard), ExpertKind::Standard, ExpertKind::TopN},
      {int32_t(ExpertKind::CustomCrossTab), ExpertKind::CrossTab, ExpertKind::CrossTab},
      {int32_t(ExpertKind::CrossTab), ExpertKind::CrossTab, ExpertKind::CrossTab},
      {int32_t(ExpertKind::MailingLabels), ExpertKind::MailingLabels, ExpertKind::MailingLabels},
      {int32_t(ExpertKind::FormLetter), ExpertKind::FormLetter, ExpertKind::FormLetter},
      {int32_t(ExpertKind::Form), ExpertKind::Form, ExpertKind::Form},
      {-1, ExpertKind::AnyReport, ExpertKind::TopN},  // damaged
      {40, ExpertKind::AnyReport, ExpertKind::TopN},
  };
  EnteredCase report;
  report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition& sum = report.summary(report.field("Orders.Amount"), 1);
  const ReportExpertInfo settings(&report.document());
  // The settings are made once and the report is changed under them, so GetKindForReport has to
  // look at the report on each call.
  const auto kindOf = [&](int32_t stored) {
    report.definition().settings.dataKind = stored;
    return settings.GetKindForReport();
  };
  for (const auto& c : cases) CHECK(kindOf(c.stored) == c.plain);
  report.sortBy(vrDescendingOrder, sum, true);
  for (const auto& c : cases) CHECK(kindOf(c.stored) == c.sorted);
}

TEST_CASE("A percentage is listed as the summary that it is made from") {
  EnteredCase report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDGroupAreaPair& countries = report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition &sum = report.summary(amount, 1), &whole = report.summary(amount);
  RDSummaryFieldDefinition* percentage = nullptr;
  // The operands are the group's sum, the operation and the total that it is divided by. The
  // percentage is the only one of the three summaries that is placed in the report.
  must(report.fields().GetGroupSummaryField(&countries, {&sum, vrSTDPercentage, &whole}, percentage));
  report.show(*countries.GetFooterArea().GetSections()[0], *percentage);

  ReportExpertInfo settings(&report.document());
  REQUIRE(settings.InitFromReport() == 0);
  REQUIRE(settings.groups[0]->summaries.GetSize() == 1);  // The sum is not shown by itself.
  const GroupWizardSortItem& item = *settings.groups[0]->summaries[0];
  CHECK(item.GetSummary() == SummaryOperands{&amount, vrSTSum});
  CHECK(item.uses.isPercentage);
  CHECK(item.uses.percentageBase == 0);
  // The total serves only as the base of the percentage and is not shown, so it is no grand total.
  CHECK(settings.grandTotals.IsEmpty());
}

TEST_CASE("A form letter's texts are edited as copies") {
  EnteredCase report;
  report.definition().settings.dataKind = int32_t(ExpertKind::FormLetter);
  // Two texts stand in the section, 100 and 5000 wide, and the expert has to take the wide one as
  // the letter.
  report.addText("P.S.").SetWidth(100);
  RDTextObject& letter = report.addText("Dear ");
  letter.SetWidth(5000);
  letter.AddParagraph(std::make_unique<RDParagraph>())
      .AddElement(makeRef<RDFieldElement>(report.field("Customers.Name"), report.font()));
  // The field was added straight to the paragraph, past the text object, so the index of its
  // fields is brought up to date by hand.
  letter.RebuildFieldIndex();

  ReportExpertInfo settings(&report.document());
  REQUIRE(settings.InitFromReport() == 0);
  const ExpertSectionContent& content = settings.detailContent;
  CHECK(content.object == &letter);
  REQUIRE(content.text);
  CHECK(content.text->GetText() == letter.GetText());
  CHECK(content.text->GetFieldElementCount() == 1);
  // Replacing the copy's text drops its field, while the letter still has one. Only CopyText
  // carries the edit over.
  must(content.text->SetText("To whom it may concern"));
  CHECK(letter.GetFieldElementCount() == 1);
  REQUIRE(CopyText(*content.text, letter) == 0);
  CHECK(letter.GetText() == "To whom it may concern");
}

TEST_CASE("What an expert has changed at once is put back") {
  EnteredCase report;
  FieldReference shown(nullptr, &report.field("Customers.Name"));
  const std::string before = report.save();
  {
    // The constructor notes the state and the end of the block puts it back. The reference to the
    // new formula is declared later, so it is released before that happens.
    const EnteredReport entered(report.definition());
    shown->SetColumnHeading("Who");
    FieldReference formula(nullptr, &report.addFormula("New", "{Orders.Amount}"));
    report.database().add("Payments", "Sum", FieldType::Number, {});
    report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().links.clear();
    // Without a visible change here, the comparison after the block would prove nothing.
    CHECK(report.save() != before);
  }
  CHECK(report.save() == before);
  CHECK(report.definition().GetDatabaseDefinition().GetTableCount() == 2);
}

TEST_CASE("Formulas that were renamed, edited, deleted and made within an expert are put back") {
  EnteredCase report;
  RDFormulaFieldDefinition& edited = report.addFormula("Edited", "{Orders.Amount}");
  report.addFormula("Deleted", "{@Edited} + 1").SetColumnHeading("As it was");
  RDReportDocument& document = report.document();
  const std::string before = report.save();
  std::string undone;
  {
    const EnteredReport entered(report.definition());
    report.field("@Deleted").SetColumnHeading("Other");
    // The order counts: the formula that reads Edited goes before Edited is renamed, and New
    // exists before the last command writes a text that refers to it.
    must(document.SubmitCommand(std::make_unique<DeleteFormulaCommand>(document, "Deleted")));
    must(document.SubmitCommand(std::make_unique<RenameFormulaCommand>(document, "Edited", "Renamed")));
    must(document.SubmitCommand(std::make_unique<NewFormulaCommand>(document, "New", FormulaText{"1"})));
    must(document.SubmitCommand(
        std::make_unique<EditFormulaCommand>(document, edited, FormulaText{"{@New} * 2"})));
  }
  CHECK(report.save() == before);
  // The commands above went through the document's undo history, and none of them may stay there,
  // since they refer to a state that is gone.
  CHECK_FALSE(document.GetUndoName(undone));
  CHECK_FALSE(document.GetRedoName(undone));
}

}  // namespace vr
