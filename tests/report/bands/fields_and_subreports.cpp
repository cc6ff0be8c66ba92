/*
 * Tests what a report knows about the fields and subreports placed in it. The helpers put real
 * field and subreport objects into sections, and the tests then search for them, change their
 * look, count alerts through them or edit their links. Where changes matter, a test empties the
 * list of change codes first and compares what has been told since.
 */
#include "bands_report.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/definition/change.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/objects/field_object.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"

using namespace vr;

namespace {

LogicalFont* fontOf(BandsReport& report) {
  return GetNewObjectFont(*report->GetFontManager(), NewObjectFontSlot::Field);
}

// The section takes ownership, and the returned reference lives as long as the object stays there.
// An unknown abbreviation throws.
RDFieldObject& show(BandsReport& report, const char* where, RDFieldDefinition& field) {
  RDSection& section = report.section(where);
  return static_cast<RDFieldObject&>(
      section.AddObject(std::make_unique<RDFieldObject>(&section, &field, fontOf(report))));
}

// Each call makes a new subreport and finishes loading it before an object is placed for it. The
// object is given the subdocument number, not a pointer to the definition.
RDSubreportObject& placeSubreport(BandsReport& report) {
  RDReportDefinition& subreport = addSubreport(report.document());
  must(subreport.FinishLoading());
  auto object = std::make_unique<RDSubreportObject>(&report.details(), fontOf(report), Color{},
                                                    subreport.GetDocument()->GetSubdocumentNumber());
  return static_cast<RDSubreportObject&>(report.details().AddObject(std::move(object)));
}

}  // namespace

TEST_CASE("Objects are found by what they show") {
  BandsReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDFieldObject& detail = show(report, "D", amount);
  RDFieldObject& largest = show(report, "GF1", report.summary(amount, 1, vrSTMaximum));
  // A share of the amount: the summary at level 1 as a percentage of the one at level 0. The
  // summaries it is built from are not placed in any section.
  RDSummaryFieldDefinition* percentage = nullptr;
  must(report.fields().GetGroupSummaryField(
      &group, {&report.summary(amount, 1), vrSTDPercentage, &report.summary(amount, 0)}, percentage));
  RDFieldObject& share = show(report, "GH1", *percentage);

  CHECK(report->FindObjectInAreas(amount) == &detail);
  CHECK(group.FindSummaryObject({&amount, vrSTMaximum}) == &largest);
  // A sum exists as the base of the percentage, but no object shows it by itself, so nothing is
  // found.
  CHECK_FALSE(group.FindSummaryObject({&amount, vrSTSum}));
  // The percentage is found through the type and group it is based on, and both have to fit:
  // asking for a maximum with the same base group gives nothing.
  CHECK(group.FindGroupSummaryObject(vrSTSum, percentage->GetPercentageBaseGroup()) == &share);
  CHECK_FALSE(group.FindGroupSummaryObject(vrSTMaximum, percentage->GetPercentageBaseGroup()));
  // Objects in the group's sections show two summaries, the maximum and the percentage. The count
  // of 3 takes in one that no object shows.
  for (auto [fromSections, count] : {std::pair(true, 2u), {false, 3}}) {
    std::vector<RDFieldDefinition*> summaries;
    group.CollectSummaries(summaries, fromSections);
    CHECK(summaries.size() == count);
  }
}

TEST_CASE("Changes of a field's look are told, but its format not during the format event") {
  BandsReport report;
  RDFieldObject& object = show(report, "D", report.field("Orders.Amount"));
  // A copy of the format the object already has. Setting it again is still told as a change.
  const RDFieldFormat format(*object.GetFieldFormat());
  RDFontColour red(*object.GetFontColour());
  red.SetColour(rgb(255, 0, 0));
  report.told();
  CHECK_FALSE(SetObjectProperty(report.definition(), object, red));
  CHECK_FALSE(SetFieldObjectValue(report.definition(), object, format));
  CHECK((*object.GetFontColour())->colour == rgb(255, 0, 0));
  CHECK(report.told() == Codes{ChangeObjectFont, ChangeFieldFormat});

  // Lasts to the end of the test. While it stands, setting the format succeeds but no code is
  // told.
  const RDSection::FormatEventScope event(report.details());
  CHECK_FALSE(SetFieldObjectValue(report.definition(), object, format));
  CHECK(report.told().empty());
}

TEST_CASE("Alerts are counted on through the subreports") {
  BandsReport report;
  addAlert(report, "a", "");
  addAlert(report, "b", "");
  // The first subreport gets no alerts, so the count has to pass over it to reach those of the
  // second.
  placeSubreport(report);
  RDReportDefinition& subreport = *placeSubreport(report).GetSubreportDefinition();
  for (const char* name : {"c", "d", "e"}) {
    const auto alert = makeRef<RDReportAlert>(&subreport);
    alert->SetName(name);
    subreport.AddReportAlert(alert);
  }
  // Two of the report's own and three of the second subreport make 5. Indexes run on in that
  // order: a and b are 0 and 1, c is 2 and d is 3.
  CHECK((report->GetReportAlertCount() == 2 && report->GetReportAlertCount(true) == 5));
  CHECK(report->GetReportAlert(3, true) == subreport.FindReportAlert("d"));
  // Without the flag the report's own two alerts are the whole range, so 3 is already past the
  // end, as 5 is with it.
  CHECK((!report->GetReportAlert(3) && !report->GetReportAlert(5, true)));
  CHECK_FALSE(NeedsRunningTotalsOrAlerts(report.definition()));
  // Alerts that merely exist need nothing. One enabled in a subreport is enough for the main
  // report.
  subreport.FindReportAlert("e")->SetEnabled(true);
  CHECK(NeedsRunningTotalsOrAlerts(report.definition()));

  RemoveAllSubreportObjects(report.definition());
  CHECK((report->GetSubreportObjects().empty() && report.details().CountSubreports() == 0));
}

TEST_CASE("A link is added, changed and removed by its parameter") {
  BandsReport report;
  RDSubreportObject& object = placeSubreport(report);
  RDFieldManager& fields = object.GetSubreportDefinition()->GetFieldManager();
  RDPromptingVarFieldDefinition* parameter = nullptr;
  RDFieldDefinition* compared = nullptr;
  must(fields.AddParameterField("Customer", FieldType::Number, {}, parameter));
  must(fields.FindFieldByName("Orders.Id", compared));

  // The parameter alone identifies a link. The second step therefore replaces the subreport field
  // and leaves one link, the third removes it though it names no subreport field, and the fourth
  // finds nothing to remove.
  const struct {
    RDFieldDefinition* subreportField;
    bool add;
    int32_t links;
  } steps[] = {{nullptr, true, 1}, {compared, true, 1}, {nullptr, false, 0}, {nullptr, false, 0}};
  for (auto& step : steps) {
    report.told();
    SetSubreportLink(report.definition(), {parameter, &report.field("Customers.Id"), step.subreportField},
                     step.add, object);
    // Told at each step, even the last, which changes nothing.
    CHECK(report.sent(ChangeSubreportLinks));
    // Looked up anew after each step. The result is used without a null check, so the subreport
    // must keep its list when the last link is gone.
    auto& links = FindSubreportLinks(report.definition(), *object.GetSubreportDocument())->GetLinks();
    REQUIRE(links.GetSize() == step.links);
    if (step.links) CHECK(links[0]->GetSubreportField() == step.subreportField);
    CHECK_FALSE(CheckSubreportLinks(report.definition()));
    CHECK(AreSubreportLinksValid(report.definition()));
  }
}
