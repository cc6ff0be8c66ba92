// The lists of areas and sections, and what clients do to a section.
#include "client/Sections.h"

#include "automation/structure/section_proxy.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/LineObject.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "framework/draw/logical_font.h"
#include "report/definition/change.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/test_report.h"
#include "support/user_in.h"
#include "values/format.h"

using namespace vr;
using client::Section;
using client::Value;

namespace {

// A report grouped by country and then by amount, held from both sides: test and the two group
// pairs are the report's own objects, while report and details are client handles to the same
// document. The members are initialised in the order in which they stand here, so both groups
// exist before the handles are taken.
struct ClientReport {
  TestReport test;
  RDGroupAreaPair& country = test.addGroup(test.field("Customers.Country"));
  RDGroupAreaPair& amount = test.addGroup(test.field("Orders.Amount"));
  client::Report report = handleOf<client::Report>(test.document());
  Section details = report.Sections()["D"];

  Value field(const char* name) const {
    // Clients pass a field to a method as an object, so the field's IDispatch is wrapped as one.
    return client::Object(ComPtr<IDispatch>(test.field(name).GetIDispatch(false)));
  }
};

// The result of a call, or how it failed.
std::string outcome(const std::function<std::string()>& call) {
  std::string result;
  // An empty failure means that the call went through. That lets a table hold either the expected
  // result or the expected failure in one column.
  const std::string failure = failureOf([&] { result = call(); });
  return failure.empty() ? result : failure;
}

}  // namespace

TEST_CASE("Areas are found by their places and short names") {
  ClientReport client;
  const client::Areas areas = client.report.Areas();
  // Report header, page header, two group headers, details, two group footers, report footer and
  // page footer.
  CHECK(areas.Count() == 9);
  const struct {
    Value index;
    int kind;
  } kFound[] = {{1, vrReportHeader}, {2, vrPageHeader},     {3, vrGroupHeader},    {5, vrDetail},
                {6, vrGroupFooter},  {8, vrReportFooter},   {9, vrPageFooter},     {"PF", vrPageFooter},
                {"D", vrDetail},     {"GH", vrGroupHeader}, {"GF2", vrGroupFooter}};
  for (auto& row : kFound) CHECK(areas[row.index].Kind() == row.kind);
  // Group footers stand in the reverse order of their headers: place 6, right after the details at
  // 5, closes group 2, and place 7 closes group 1.
  CHECK(areas[6].GroupNumber() == 2);
  CHECK(areas["GF2"] == areas[6]);
  // Places run from 1 to 9, so 0 and 10 lie just outside. Short names must have the right case,
  // there is no group 0 or 3, and PFa fails because a section letter does not belong in the name
  // of an area.
  for (const Value& index : {Value(0), Value(10), Value("GH0"), Value("GHx"), Value("GH-1"), Value("GH3"),
                             Value("gh1"), Value("PFa"), Value("")})
    CHECK(failureOf([&] { areas[index]; }) == "DISP_E_BADINDEX");

  RDReportDefinition& subreport = addSubreport(client.test.document());
  const auto ofSubreport = handleOf<client::Report>(*subreport.GetDocument()).Areas();
  // Without page areas there remain the report header, the details and the report footer.
  CHECK(ofSubreport.Count() == 3);
  CHECK(ofSubreport[3].Kind() == vrReportFooter);
  CHECK(ofSubreport["RH"].Kind() == vrReportHeader);
  CHECK(failureOf([&] { ofSubreport["PH"]; }) == "DISP_E_BADINDEX");
}

TEST_CASE("An area gets sections at any place, and keeps its last") {
  ClientReport client;
  // One list spans the whole report, the other just the details area. They differ in the indexes
  // they accept, as the table below shows.
  const client::Sections all = client.report.Sections(), here = client.details.Parent().Sections();
  const auto namesHere = [&] {
    std::string names;
    for (const Section& section : here) names += section.Name() + " ";
    return names;
  };
  client.details.setName("First");
  // Without a place the new section goes last, 0 puts it in front, and a name puts it right behind
  // the section that bears it, in whatever case the name is written. So First, Second becomes
  // Zeroth, First, Second and then Zeroth, First, Between, Second.
  here.Add().setName("Second");
  here.Add(0).setName("Zeroth");
  here.Add("first").setName("Between");
  CHECK(namesHere() == "Zeroth First Between Second ");
  CHECK(client.test.sent(ChangeSections));

  const auto add = [](const client::Sections& to, Value at) {
    return failureOf([&] { to.Add(at); });
  };
  // The area has four sections by now, so 5 lies beyond its end. The list of the whole report
  // refuses an Add that names no place.
  CHECK(add(here, 5) == "E_INVALIDARG");
  CHECK(add(all, {}) == "E_INVALIDARG");

  // The area's list takes a bare letter, and names in any case. The report's list refuses b and
  // FIRST but finds First and Dc. With four sections in the area, e would be a fifth and finds
  // nothing in either list.
  const struct {
    Value index;
    const char *inArea, *inReport;
  } kFound[] = {{2, "First", nullptr},  // in the report that is the page header
                {"b", "First", "DISP_E_BADINDEX"},
                {"FIRST", "First", "DISP_E_BADINDEX"},
                {"First", "First", "First"},
                {"Dc", "Between", "Between"},
                {"e", "DISP_E_BADINDEX", "DISP_E_BADINDEX"},
                {"RH", "DISP_E_BADINDEX", nullptr},
                {"", "DISP_E_BADINDEX", "DISP_E_BADINDEX"}};
  for (auto& row : kFound) {
    CHECK(outcome([&] { return here[row.index].Name(); }) == row.inArea);
    // A null inReport leaves the row out of this second check.
    if (row.inReport) CHECK(outcome([&] { return all[row.index].Name(); }) == row.inReport);
  }

  // Each index counts what is left, so the order matters: Zeroth goes first, then the second of
  // First, Between, Second, which is Between, and then Db, which by now is Second.
  here.Delete("Zeroth");
  here.Delete(2);
  all.Delete("Db");
  CHECK(namesHere() == "First ");
  CHECK(failureOf([&] { all.Delete("D"); }) == "Invalid section.");
  // Deleting by an unknown name fails with E_INVALIDARG, while looking up an unknown index above
  // gave DISP_E_BADINDEX.
  CHECK(failureOf([&] { here.Delete("Zeroth"); }) == "E_INVALIDARG");
}

TEST_CASE("A section is as high as its objects need, and tells when its options change") {
  ClientReport client;
  client.details.AddTextObject("Total", 0, 500);
  // The text begins at 500, so the section must reach further down than that to hold it.
  const int32_t lowest = client.details.MinimumHeight();
  CHECK(lowest > 500);
  // A height that is too small is raised to the minimum without a failure. One above 1 << 20,
  // which is 1048576, is refused and leaves the height as it was.
  client.details.setHeight(100);
  CHECK(client.details.Height() == lowest);
  CHECK(failureOf([&] { client.details.setHeight((1 << 20) + 1); }) == "E_INVALIDARG");
  CHECK(client.details.Height() == lowest);

  std::vector<int> told;
  // Keeps the value that comes with each notice about sections and passes over all other notices.
  client.test.onChange = [&](int32_t code, QMChangeData* notice) {
    if (code == ChangeSections) told.push_back(notice->value);
  };
  client.details.setSuppress(true);
  client.details.setSuppress(true);  // changes nothing
  client.details.setKeepTogether(false);
  // Three calls give two notices: 1 for the suppressing that was switched on, none for its
  // repetition, and 0 for the keeping together that was switched off.
  CHECK(told == std::vector<int>{1, 0});
  client.test.details().GetDesignOptions().SetFormula(SectionOption::Suppress,
                                                      client.test.conditional(kFlagAttribute, "1 = 2"));
  // The same value was set before, yet this call must not be skipped as a repetition: a plain
  // value takes the place of the formula.
  client.details.setSuppress(true);
  CHECK(!client.test.details().GetDesignOptions().HasFormula(SectionOption::Suppress));
}

TEST_CASE("Sections take the objects that suit them") {
  ClientReport client;
  // The details take no summaries. GH2 is the header of the inner group, by amount, and RF covers
  // the whole report, which decides whether a share of the report can stand there.
  const Section d = client.details, gh = client.report.Sections()["GH2"], rf = client.report.Sections()["RF"];
  const Value amount = client.field("Orders.Amount"), name = client.field("Customers.Name"),
              photo = client.field("Orders.Photo");
  // These are a proper field and a proper section, but of another document, and a section must
  // refuse both.
  TestReport other;
  const Value foreign = client::Object(ComPtr<IDispatch>(other.field("Orders.Amount").GetIDispatch(false)));
  const Value foreignSection = client::Object(ComPtr<IDispatch>(other.details().GetIDispatch(false)));

  // All rows work on the same report, so what one of them adds is still there for the later ones
  // and for the checks after the loop. An empty failure means that the object was added.
  const struct {
    const char* what;
    std::function<void()> add;
    const char* failure;
  } kAdded[] = {
      {"a field", [&] { d.AddFieldObject(amount, 0, 0); }, ""},
      {"one by its name", [&] { d.AddFieldObject("{Customers.Name}", 0, 0); }, ""},
      {"none", [&] { d.AddFieldObject("{Customers.Nobody}", 0, 0); }, "E_INVALIDARG"},
      {"another report's", [&] { d.AddFieldObject(foreign, 0, 0); }, "E_INVALIDARG"},
      {"a picture as a value", [&] { d.AddFieldObject(photo, 0, 0); }, "Invalid value type."},
      {"a text as a picture", [&] { d.AddBlobFieldObject(name, 0, 0); }, "Invalid value type."},
      {"the page number", [&] { d.AddSpecialVarFieldObject(vrSVTPageNumber, 0, 0); }, ""},
      {"no such number", [&] { d.AddSpecialVarFieldObject(VRSpecialVarType(18), 0, 0); }, "E_INVALIDARG"},
      {"beyond all lengths", [&] { d.AddFieldObject(amount, INT32_MAX, 0); }, "E_INVALIDARG"},

      {"a sum of details", [&] { d.AddSummaryFieldObject(amount, vrSTSum, 0, 0); }, "Invalid section."},
      {"a group's sum", [&] { gh.AddSummaryFieldObject(amount, vrSTSum, 0, 0); }, ""},
      {"a sum of texts", [&] { gh.AddSummaryFieldObject(name, vrSTSum, 0, 0); }, "Invalid summary type."},
      {"a count of texts", [&] { gh.AddSummaryFieldObject(name, vrSTCount, 0, 0); }, ""},
      {"no such summary", [&] { gh.AddSummaryFieldObject(name, VRSummaryType(127), 0, 0); },
       "Invalid summary type."},
      {"the second largest", [&] { gh.AddSummaryFieldObject(amount, vrSTDNthLargest, 0, 0, 2); }, ""},
      {"the largest but how many", [&] { gh.AddSummaryFieldObject(amount, vrSTDNthLargest, 0, 0); },
       "E_INVALIDARG"},
      {"an average by weights", [&] { gh.AddSummaryFieldObject(amount, vrSTDWeightedAvg, 0, 0, amount); },
       ""},
      {"one by texts", [&] { gh.AddSummaryFieldObject(amount, vrSTDWeightedAvg, 0, 0, name); },
       "Invalid summary type."},
      {"a count of what pages count", [&] { gh.AddSummaryFieldObject("RecordNumber", vrSTCount, 0, 0); },
       "This field cannot be summarized."},
      {"a sum of sums", [&] { gh.AddSummaryFieldObject("Sum ({Orders.Amount})", vrSTSum, 0, 0); },
       "This field cannot be summarized."},
      {"an average by page numbers",
       [&] { gh.AddSummaryFieldObject(amount, vrSTDWeightedAvg, 0, 0, "PageNumber"); },
       "This field cannot be summarized."},
      {"a share of the report",
       [&] { gh.AddSummaryFieldObject("Sum ({Orders.Amount})", vrSTDPercentage, 0, 0, 0); }, ""},
      {"the report's share",
       [&] { rf.AddSummaryFieldObject("Sum ({Orders.Amount})", vrSTDPercentage, 0, 0, 0); }, "E_INVALIDARG"},

      {"a line", [&] { d.AddLineObject(0, 10, 900, 10); }, ""},
      {"one down to the group's end", [&] { gh.AddLineObject(50, 0, 50, 20, "GF2"); }, ""},
      {"one upwards", [&] { d.AddLineObject(0, 0, 0, 0, "GH"); }, "E_INVALIDARG"},
      {"to another report", [&] { d.AddBoxObject(0, 0, 100, 100, foreignSection); }, "E_INVALIDARG"},
      {"to nowhere", [&] { d.AddBoxObject(0, 0, 100, 100, "GF7"); }, "DISP_E_BADINDEX"},
      {"a formatted number", [&] { d.AddTextObject("a", 0, 0, 7); }, "E_INVALIDARG"},
      {"a subreport without a name", [&] { d.AddSubreportObject("", 0, 0); }, "E_INVALIDARG"},
      {"a subreport of no file", [&] { d.ImportSubreport("/none.rpt", 0, 0); }, "Unable to load report."},
  };
  // Some summaries need one more argument: the rank, such as 2 for the second largest, the field
  // of the weights, or the group whose total counts as the whole. There 0 means the report, so the
  // share is accepted in a group header but refused in the report footer.
  for (auto& row : kAdded) {
    CAPTURE(row.what);
    CHECK(failureOf(row.add) == row.failure);
  }
  // The rows that tried to add subreports failed, and a failed attempt must leave no subreport
  // behind in the document.
  CHECK(client.test.document().GetSubreportCount() == 0);
  // A sum that exists already gives an empty object instead of a failure. This relies on the row
  // above that added the group's sum.
  CHECK(!gh.AddSummaryFieldObject(amount, vrSTSum, 0, 0));  // It is there already.

  // The line runs from 3000 in the header of group 2 to 20 in its footer. Its height is that of
  // the details plus 20, so no part of the header is left below its start.
  gh.AddLineObject(80, 3000, 80, 20, "GF2");
  const RDSection& header = *client.amount.GetHeaderArea().GetSections()[0];
  // A new object is the last in its section's list, which is how it is found here and in the cases
  // below.
  const auto& objects = header.GetObjects();
  CHECK(objects[objects.GetSize() - 1]->GetHeight() == client.test.details().GetHeight() + 20);
}

TEST_CASE("Who imports a report with a faulty formula hears what is wrong with it") {
  const TestFolder folder;
  const auto application = client::Application::create();
  const client::Report faulty = application.NewReport();
  const client::FormulaFieldDefinition share = faulty.FormulaFields().Add("Share", "1");
  // The field is placed while the formula is still a plain 1. Only then does the text change to a
  // field that the report does not have. Neither the change nor the saving fails, so the fault
  // first shows when the file is imported.
  faulty.Sections()["D"].AddFieldObject(share, 0, 0);
  share.setText("1 / {Gone.Total}");
  faulty.Save(folder / "faulty.rpt");
  const Section details = application.NewReport().Sections()["D"];
  CHECK(failureOf([&] { details.ImportSubreport(folder / "faulty.rpt", 0, 0); }) ==
        "Unable to load report. This field name is not known.");
}

TEST_CASE("Each new sum ends where the next one begins, unless the program has given it a width") {
  ClientReport client;
  const Section footer = client.report.Sections()["RF"];
  const auto add = [&](VRSummaryType operation, int32_t left, int32_t top = 0) {
    return footer.AddSummaryFieldObject("{Orders.Amount}", operation, left, top).as<client::FieldObject>();
  };
  // The order of adding differs from the order on the page. Sum at 0 is cut by Minimum at 600 to a
  // width of 600, and Minimum itself ends at Maximum, which gives 1000 - 600 = 400.
  const auto first = add(vrSTSum, 0), last = add(vrSTMaximum, 1000), between = add(vrSTMinimum, 600);
  // This one stands 2000 lower, outside the row of the others, so the first sum still ends at 600
  // and not at 300.
  add(vrSTCount, 300, 2000);
  CHECK(first.Width() == 600);
  CHECK(between.Width() == 400);
  CHECK(last.Width() > 1000);
  last.setWidth(1100);
  // A new neighbour at 2000 would cut the maximum to 2000 - 1000 = 1000, but the width of 1100 was
  // set by the program and stays.
  add(vrSTAverage, 2000);
  CHECK(last.Width() == 1100);
}

TEST_CASE("An object that is added above or left of its section stands at the edge") {
  ClientReport client;
  const auto text = client.details.AddTextObject("a", -15, 20);
  // Each coordinate is moved to the edge by itself. The right end stays at 60; the line is not
  // shifted as a whole, which would put it at 75.
  const auto line = client.details.AddLineObject(-15, -5, 60, -5);
  CHECK((text.Left() == 0 && text.Top() == 20));
  CHECK((line.Left() == 0 && line.Top() == 0 && line.Right() == 60));
}

TEST_CASE("Unbound fields are formulas with names of their own, whatever the syntax") {
  ClientReport client;
  // The document's own syntax is Basic here. The text of an unbound field is written in the other
  // syntax, so the formula has to carry that syntax itself to be read correctly.
  client.test.document().formulaSyntax = FLSyntax::Basic;
  for (const char* name : {"UnboundNumber1", "UnboundNumber2"}) {
    CHECK(client.details.AddUnboundFieldObject(vrNumberField, 0, 0).Name() == name);
    RDFormulaFieldDefinition* formula = client.test.fields().FindFormulaFieldByName(name);
    REQUIRE(formula);
    // The constant gives the formula its value type: 0.0 makes it a number, as the check of the
    // type below confirms.
    CHECK(formula->GetFormulaText() == "WhileReadingRecords; \n0.0");
    CHECK(formula->GetSyntax() == FLSyntax::Vantrel);
    CHECK(formula->GetValueType() == FieldType::Number);
  }
  CHECK(failureOf([&] { client.details.AddUnboundFieldObject(vrBlobField, 0, 0); }) == "E_INVALIDARG");
}

TEST_CASE("A new text is as wide as its words are on the page") {
  ClientReport client;
  for (const std::string text : {"Total", "In sub", "Übersicht der Käufe"}) {
    CAPTURE(text);
    client.details.AddTextObject(text, 0, 0);
    const auto& objects = client.test.details().GetObjects();
    auto& shown = static_cast<RDTextObject&>(*objects[objects.GetSize() - 1]);
    // Wraps the text anew at the width it has inside its object. If that were narrower than the
    // words, they would take a second line.
    shown.BreakAllParagraphs({shown.GetTextRoom().cx});
    CHECK(shown.GetTotalLineCount() == 1);
  }
}

TEST_CASE("A text has its line ends when it is added as a formatted one") {
  ClientReport client;
  // Adds the same two lines of text and counts the paragraphs. Without the last argument the line
  // end does not divide the text, with true it does.
  const auto paragraphs = [&](const Value& formatted) {
    client.details.AddTextObject("one\r\ntwo", 0, 0, formatted);
    const auto& objects = client.test.details().GetObjects();
    return static_cast<RDTextObject&>(*objects[objects.GetSize() - 1]).GetParagraphs().GetSize();
  };
  CHECK(paragraphs({}) == 1);
  CHECK(paragraphs(true) == 2);
}

TEST_CASE("Subreports are new, or come from files, each with a name of its own") {
  ClientReport client;
  const TestFolder folder;
  const std::string path = folder / "part.rpt";
  {
    // The block ends the life of this report before its file is imported below.
    TestReport part;
    must(part.document().SaveToFile(path, false));
  }
  // The proxy is called directly here, so its methods return a status, where zero means success,
  // instead of failing through the client handle.
  auto& details = static_cast<RDSectionProxy&>(*client.test.details().GetProxy());
  client.details.AddTextObject("As wide as the page", 0, 0).as<client::ReportObject>().setWidth(11000);
  CHECK(!details.AddSubreportObject(Ready(), "Empty", 0, 0).status);
  const auto& objects = client.test.details().GetObjects();
  // The subreport was placed at 0, 0 and is as wide as the text above. Both hold for the rectangle
  // with the frame, so the frame lies inside the place that was asked for.
  const Rect whole = objects[objects.GetSize() - 1]->GetFullRect();  // with its frame
  CHECK(whole.topLeft() == Point{0, 0});
  CHECK(whole.right == 11000);
  for (int copy : {1, 2}) CHECK(!details.ImportSubreport(Ready(), path, 0, copy).status);
  std::vector<std::string> names;
  // The list has ended when no subreport comes back for an index.
  for (int32_t i = 0; RDReportDocument* subreport = client.test.document().GetSubreport(i); ++i) {
    names.push_back(subreport->GetReportName());
    CHECK(!subreport->GetReportDefinition()->GetPageAreaPair());
  }
  CHECK(names == std::vector<std::string>{"Empty", "part.rpt", "part.rpt - 01"});
  // Takes the names from 02 to 99, which are 98 more subreports after the three above. The next
  // import therefore has index 101, and its number goes on with a third digit.
  for (int n = 2; n < 100; ++n)
    client.test.document().CreateSubreport()->SetReportName("part.rpt - " + std::string(n < 10 ? "0" : "") +
                                                            std::to_string(n));
  CHECK(!details.ImportSubreport(Ready(), path, 0, 3).status);
  CHECK(client.test.document().GetSubreport(101)->GetReportName() == "part.rpt - 100");

  // No report is stored more than one level deep.
  const Section inner = handleOf<client::Report>(*client.test.document().GetSubreport(0)).Sections()["D"];
  CHECK(failureOf([&] { inner.AddSubreportObject("Inner", 0, 0); }) == "Invalid section.");
  CHECK(failureOf([&] { inner.ImportSubreport(path, 0, 0); }) == "Invalid section.");
}

TEST_CASE("A new field has room for any date and time") {
  ClientReport client;
  const struct {
    const char* field;
    const char* longest;
  } kFields[] = {{"{Orders.Date}", "10/28/2024"}, {"{@Noon}", "12:58:58PM"}};
  // The formula has to exist before the loop places it by its name.
  client.test.addFormula("Noon", "Time (12, 0, 0)");
  for (auto& [field, longest] : kFields) {
    client.details.AddFieldObject(field, 0, 0);
    const RDReportObject& object =
        *client.test.details().GetObjects()[client.test.details().GetObjects().GetSize() - 1];
    // The longest text is measured in the font of the object itself, since the width that is
    // needed depends on it.
    CHECK(object.GetWidth() >= object.GetFont()->GetAdvances().width(longest));
  }
}

TEST_CASE("A new date has room for the longest names of the user's language") {
  for (const char* region : {"en_US", "de_DE", "pt_BR"}) {
    const UserIn user(region);
    RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
    // A copy of the format, not a pointer, because StoreDefault changes what the defaults hold.
    // All reports share these defaults, so the copy is put back at the end of each round.
    const RDFieldFormat before = *defaults.GetFormatForValueType(FieldType::Date);
    defaults.StoreDefault(defaults.GetSystemLongDateFormat(), FieldType::Date);
    // The report is made after the long date format became the default, so that its new field is
    // shown in that format.
    ClientReport client;
    client.details.AddFieldObject("{Orders.Date}", 0, 0);
    const auto& shown = static_cast<const RDFieldObject&>(*client.test.details().GetObjects()[0]);
    const int32_t newYear = QMDateToDayNumber(2024, 1, 1);
    // 2024 is a leap year, so 366 days cover each date from 1 January to 31 December, and with
    // them all names of months and weekdays.
    for (int32_t day = newYear; day < newYear + 366; ++day) {
      FLValueFormat text;
      must(FLValue::FormatPlain(text, FieldType::Date, &day, *shown.GetFieldFormat()->values()));
      CAPTURE(text.GetKeyText());
      CHECK(shown.GetWidth() >= shown.GetFont()->GetAdvances().width(text.GetKeyText()));
    }
    defaults.StoreDefault(before, FieldType::Date);
  }
}

TEST_CASE("Objects are deleted by place, name or themselves, and a column goes with its heading") {
  ClientReport client;
  const Section header = client.report.Sections()["PH"];
  const client::Object column = client.details.AddFieldObject("{Orders.Amount}", 0, 0);
  // This text stands in the page header at the same left edge as the column and reads like its
  // field. That makes it the heading that must go when the column is deleted.
  header.AddTextObject("Amount", 0, 0);
  const auto remove = [&](const Value& which) {
    return failureOf([&] { client.details.DeleteObject(which); });
  };
  // Places begin at 1 and there is one object, so 0 and 2 miss on either side. A bad place and an
  // unknown name fail differently.
  CHECK(remove(0) == "DISP_E_BADINDEX");
  CHECK(remove(2) == "DISP_E_BADINDEX");
  CHECK(remove("Nobody") == "E_INVALIDARG");
  CHECK(remove(client::Object(header.ReportObjects()[1])) == "E_INVALIDARG");  // stands in another section
  CHECK(remove(column) == "");
  CHECK(header.ReportObjects().Count() == 0);

  client.details.AddTextObject("a", 0, 0).setName("Note");
  client.details.AddTextObject("b", 0, 0);
  // Names are found in any case. After this the text b has moved up to place 1.
  CHECK(remove("NOTE") == "");
  CHECK(remove(1) == "");
  CHECK(client.details.ReportObjects().Count() == 0);
}
