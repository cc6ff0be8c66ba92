/*
 * Checks the settings of the report expert without any of its pages: when they are complete, which
 * tables they rest on, how grand totals are gathered and what becomes of a report that the expert
 * made itself. Apart from that last test, the settings lie over the document of a TestReport, and
 * a test fills in just the part that it asks about.
 */
#include "designer/experts/report_expert_info.h"

#include "charts/chart/chart_style.h"
#include "report/text/text_object.h"
#include "support/test_report.h"

namespace vr {
namespace {

// asTotal only marks the summary. The settings' own list of grand totals is filled later, by
// CollectGrandTotals.
void addSummary(GroupWizardInfo& group, RDFieldDefinition& field, VRSummaryType operation, bool asTotal) {
  group.summaries.Add(std::make_unique<GroupWizardSortItem>(SummaryOperands{&field, operation},
                                                            SummaryUses{.grandTotal = asTotal}));
}

}  // namespace

TEST_CASE("Each expert can finish as soon as it has what its report is made of") {
  // Each part is one bit, so a case can combine them: Fields | Label is 5, and All is 1 + 2 + 4 +
  // 8 + 16 = 31.
  enum Has : unsigned { Nothing, Fields = 1, Chart = 2, Label = 4, Text = 8, Grid = 16, All = 31 };
  struct {
    ExpertKind kind;
    unsigned has;
    bool complete;
  } const cases[] = {
      {ExpertKind::Standard, Nothing, false},
      {ExpertKind::Standard, Fields, true},
      {ExpertKind::CrossTab, Fields, false},
      {ExpertKind::CrossTab, Grid, true},
      {ExpertKind::MailingLabels, Fields, false},
      {ExpertKind::MailingLabels, Label, false},
      {ExpertKind::MailingLabels, Fields | Label, true},
      {ExpertKind::Graph, Fields, false},
      {ExpertKind::Graph, Fields | Chart, true},
      {ExpertKind::FormLetter, Nothing, false},
      {ExpertKind::FormLetter, Text, true},
      {ExpertKind::Form, Fields, true},
      {ExpertKind::Olap, All, false},  // It has no grid of its own.
      {ExpertKind::ImportTool, All, false},
  };
  TestReport report;
  for (const auto& c : cases) {
    CAPTURE(int(c.kind));
    CAPTURE(c.has);
    // Fresh settings for every case, since the parts are only ever added and would pile up
    // otherwise.
    ReportExpertInfo settings(&report.document());
    settings.expertKind = c.kind;
    RDFieldDefinition& amount = report.field("Orders.Amount");
    if (c.has & Fields) settings.AddField(amount);
    if (c.has & Chart) settings.chart.style = makeRef<RDChartStyle>(report.definition());
    // A width and a height of 1 are enough to count as a label here.
    if (c.has & Label) settings.labelLayout = {.width = 1, .height = 1};
    if (c.has & Text) must(settings.detailContent.CreateTextObject(report.details())->SetText("Dear"));
    if (c.has & Grid) {
      // The grid gets a summary and a group on one axis, the columns; the rows stay empty and the
      // cross-tab is complete all the same.
      settings.crossTab.summaries.emplace_back(&amount, vrSTSum);
      settings.crossTab.groups[Axis::Columns].push_back({RDGroupOptions(&amount)});
    }
    CHECK(settings.IsComplete() == c.complete);
  }
  ReportExpertInfo changing(&report.document());  // a page that is about to change its part
  // These settings have no fields. The second argument makes the answer count that part as
  // present, so a page can ask before it stores anything.
  CHECK(changing.IsPageComplete(ReportExpertInfo::Fields, true));
}

TEST_CASE("A table is in use as soon as anything rests on it") {
  TestReport report;
  RDFieldDefinition &name = report.field("Customers.Name"), &amount = report.field("Orders.Amount"),
                    &twice = report.addFormula("Twice", "{Orders.Amount} * 2");
  FieldReference compiled(nullptr, &twice);
  struct {
    const char* what;
    std::function<void(ReportExpertInfo&)> choose;
  } const cases[] = {
      {"a field",
       [&](auto& settings) {
         settings.AddField(amount);
       }},
      {"a formula over its field",
       [&](auto& settings) {
         settings.AddField(twice);
       }},
      {"a group",
       [&](auto& settings) {
         settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&amount)));
       }},
      {"a summary that is no grand total",
       [&](auto& settings) {
         // The group is on Customers, so it is the summary alone that brings in Orders, although
         // it is not marked as a grand total.
         addSummary(settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&name))), amount,
                    vrSTSum, false);
       }},
      {"the second field of a summary",
       [&](auto& settings) {
         // The group and the first operand come from Customers. Only the weight, the last operand,
         // lies in Orders.
         settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&name)))
             .summaries.Add(std::make_unique<GroupWizardSortItem>(
                 SummaryOperands{&report.field("Customers.Id"), vrSTDWeightedAvg, &amount}));
       }},
  };
  for (const auto& c : cases) {
    CAPTURE(c.what);
    ReportExpertInfo settings(&report.document());
    // Checked before the choice too, so that the later answer can come only from what the case has
    // added. Table names are compared with regard to case, as the lower-case name shows.
    CHECK(!settings.UsesTable("Orders"));
    c.choose(settings);
    CHECK(settings.UsesTable("Orders"));
    CHECK(!settings.UsesTable("orders"));
  }
}

TEST_CASE("Two groups with the same summary give one grand total") {
  TestReport report;
  ReportExpertInfo settings(&report.document());
  RDFieldDefinition& amount = report.field("Orders.Amount");
  // Both groups mark the same sum as a total and leave the count unmarked. Equal operands are
  // merged, so four summaries give one total.
  for (const char* field : {"Customers.Country", "Customers.Name"}) {
    auto& group =
        settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field(field))));
    addSummary(group, amount, vrSTSum, true);
    addSummary(group, amount, vrSTCount, false);
  }
  settings.CollectGrandTotals();
  REQUIRE(settings.grandTotals.GetSize() == 1);
  CHECK(settings.HasGrandTotal({&amount, vrSTSum}));
}

TEST_CASE("An expert makes its report itself, and ends it unless somebody takes it") {
  ReportExpertInfo settings;
  settings.expertKind = ExpertKind::MailingLabels;
  REQUIRE(settings.CreateDocument() == 0);
  // The kind of expert has to be set before CreateDocument, which derives the kind of report from
  // it: labels are printed in multiple columns.
  CHECK(settings.GetReportDefinition().settings.kind == ReportKind::MultipleColumns);
  settings.DropDocument();
  CHECK(settings.document == nullptr);

  TestReport container;
  // With an owner the new report becomes a subreport of it instead of a document by itself, and
  // DropDocument has to take it out of the owner again.
  settings.ownerDocument = &container.document();
  REQUIRE(settings.CreateDocument() == 0);
  CHECK(settings.document == container.document().GetSubreport(0));
  CHECK(settings.GetReportDefinition().GetPageAreaPair() != nullptr);
  settings.DropDocument();
  CHECK(container.document().GetSubreportCount() == 0);
}

}  // namespace vr
