// What each of the other experts makes, and that it makes the same when it runs again.
#include "designer/experts/build/expert_report.h"
#include "framework/draw/font_manager.h"
#include "platform/draw/bitmap.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/objects/ole_object.h"
#include "report/text/text_object.h"

using namespace vr;

namespace {

// Gives the bytes of an empty picture, measured in pixels. Builds turn pixels into report units at
// 15 to one, so the 60 pixels of a later test become an object 900 wide.
Block pictureOf(int width, int height) {
  return makeBlock(writeDib(Bitmap(width, height)));
}

// Shared by the drill-down and the top-N samples. The group is sorted by its own sum in descending
// order, which is why both queries order by sum(quantity) and not by country. With the details
// hidden, only the names and sums of the groups may lie next to each other in the text.
void chooseTotals(ExpertReport& report) {
  report.choose({"Orders.Product", "Orders.Quantity"});
  report.addGroup("Customers.Country", {{"Orders.Quantity", vrSTSum, vrDescendingOrder}});
  report.settings().detailShown = false;
  report.settings().logoPicture = pictureOf(80, 80);
}

// A macro and not a constant, because adjacent string literals are joined only when they are
// literals. The space at its end keeps it apart from the ORDER BY, WHERE or GROUP BY that follows.
#define JOINED "FROM orders JOIN customers ON customers.id = customer "

// One row for each kind of report. The lambdas capture nothing, so they convert to plain function
// pointers and the table can be constexpr. The last field is a query and not the text itself: it
// runs on the report's own database, so the expected text follows the data.
constexpr struct Sample {
  const char* name;
  ExpertKind kind;
  void (*choose)(ExpertReport&);
  const char* printed;  // what must stand there, as SQL tells it
} kSamples[] = {
    {"a letter to each customer, below the chosen fields", ExpertKind::FormLetter,
     [](ExpertReport& report) {
       report.choose({"Customers.Name", "Customers.Country"});
       // The text object belongs to the detail section and is filled before the build. Its line
       // break appears in the query as char(10), as does the step from the line of fields to the
       // letter.
       RDTextObject* text =
           report.settings().detailContent.CreateTextObject(report.section(AreaKind::Detail));
       must(text->SetText("Thank you\nfor your order."));
     },
     "SELECT name || ' ' || country || char(10) || 'Thank you' || char(10) || 'for your order.' "
     "FROM customers ORDER BY id"},
    {"a form over a picture, of two lines", ExpertKind::Form,
     [](ExpertReport& report) {
       report.choose({"Customers.Name", "Customers.Country", "Orders.Product"});
       report.settings().detailContent.picture = pictureOf(200, 40);
     },
     "SELECT name || ' ' || country || char(10) || product " JOINED "ORDER BY orders.id"},
    {"a cross-tab", ExpertKind::CrossTab,
     [](ExpertReport& report) {
       // Products make the rows and countries the columns. In the query a comparison yields 1 or
       // 0, so quantity * (country = 'France') adds up only the French orders. The last sum has no
       // such factor and is the row's total. Only the row of one product is looked for.
       VCrossTabDescription& crossTab = report.settings().crossTab;
       crossTab.groups[Axis::Rows].push_back({RDGroupOptions(&report.field("Orders.Product"))});
       crossTab.groups[Axis::Columns].push_back({RDGroupOptions(&report.field("Customers.Country"))});
       crossTab.summaries.emplace_back(&report.field("Orders.Quantity"), vrSTSum);
     },
     "SELECT product || printf(' %d %d %d %d', sum(quantity * (country = 'Brasil')), "
     "sum(quantity * (country = 'France')), sum(quantity * (country = 'Italia')), sum(quantity)) " JOINED
     "WHERE product = 'Lock'"},
    {"totals without their details, the largest first", ExpertKind::DrillDown, chooseTotals,
     "SELECT country || char(10) || country || printf(' %d', sum(quantity)) " JOINED
     "GROUP BY country ORDER BY sum(quantity) DESC"},
    {"the largest totals", ExpertKind::TopN,
     [](ExpertReport& report) {
       // This must come first, since it adds the group that the next line addresses as groups[0].
       chooseTotals(report);
       // The 2 corresponds to LIMIT 2 in the query. The order by descending sum comes from
       // chooseTotals.
       report.settings().groups[0]->options.SetTopOrBottomN(2, true);
     },
     "SELECT country || char(10) || country || printf(' %d', sum(quantity)) " JOINED
     "GROUP BY country ORDER BY sum(quantity) DESC LIMIT 2"},
};

}  // namespace

// The formula gives 30 times 7 characters and then 'truly', 215 in all. As 'truly' is the very
// end, finding it in print shows that nothing was cut off.
TEST_CASE("A letter has room for whatever its fields hold") {
  ExpertReport report(ExpertKind::FormLetter);
  report.choose({"Customers.Name"});
  RDTextObject& letter = *report.settings().detailContent.CreateTextObject(report.section(AreaKind::Detail));
  RDFormulaFieldDefinition* thanks = nullptr;
  must(report.definition().GetFieldManager().AddFormulaField("Thanks", {}, thanks));
  thanks->SetFormulaText("ReplicateString ('thanks ', 30) + 'truly'");
  // The text is set first because the field element below borrows its font from the first element
  // of the first paragraph, which this call provides.
  must(letter.SetText("Many "));
  RDParagraph& paragraph = *letter.GetParagraphs()[0];
  paragraph.AddElement(
      makeRef<RDFieldElement>(*thanks, paragraph.GetElements()[0]->GetFontColour().GetFont()));
  // The element went straight into the paragraph and not through the text object, so the object's
  // index of fields is rebuilt before the report is made.
  letter.RebuildFieldIndex();
  report.build();
  CHECK(report.print().find("truly") != std::string::npos);
}

// Three builds of one report: without a text, with one, and with the text taken back. The first
// layout is kept and the third must equal it.
TEST_CASE("A letter whose text is taken back leaves no gap below the fields") {
  ExpertReport report(ExpertKind::FormLetter);
  const auto write = [&](const char* text) {
    must(report.settings().detailContent.CreateTextObject(report.section(AreaKind::Detail))->SetText(text));
  };
  report.choose({"Customers.Name"});
  report.build();
  const std::string without = report.layout();
  report.enterAgain();
  write("Thank you");
  report.build();
  // Guards the last check: if the text had not changed the layout, the final comparison would hold
  // without having tried anything.
  CHECK(report.layout() != without);
  report.enterAgain();
  write("");
  report.build();
  CHECK(report.layout() == without);
}

TEST_CASE("A text that is longer than its field is wide goes on in further lines") {
  // The label size is set for all three kinds, so that one body serves them. The note of 215
  // characters is far wider than a label of 4000, and its last word is printed only if the field
  // grows downwards.
  for (const ExpertKind kind : {ExpertKind::Standard, ExpertKind::Form, ExpertKind::MailingLabels}) {
    CAPTURE(int(kind));
    ExpertReport report(kind);
    RDFormulaFieldDefinition* note = nullptr;
    must(report.definition().GetFieldManager().AddFormulaField("Note", {}, note));
    note->SetFormulaText("ReplicateString ('thanks ', 30) + 'truly'");
    report.choose({"Customers.Name"});
    report.settings().AddField(*note);
    report.settings().labelLayout = {.width = 4000, .height = 2000};
    report.build();
    CHECK(report.print().find("truly") != std::string::npos);
  }
}

TEST_CASE("The other experts make their reports, and leave them as they are when they run again") {
  // Each sample gets a fresh report, so no choice carries over from one kind to the next.
  for (const Sample& sample : kSamples) {
    CAPTURE(std::string(sample.name));
    ExpertReport report(sample.kind);
    sample.choose(report);
    report.build();
    // Printed before the second build, so the text compared is that of the first run. The expected
    // text has to occur in one piece, but titles, dates or page numbers may stand around it.
    const std::string printed = report.print(), expected = report.select(sample.printed);
    CHECK_MESSAGE(printed.find(expected) != std::string::npos, printed, "has no ", expected);
    report.checkSameWhenBuiltAgain();
  }
}

TEST_CASE("A note that the user has added to letters or labels stays as it is") {
  for (const ExpertKind kind : {ExpertKind::FormLetter, ExpertKind::MailingLabels}) {
    CAPTURE(int(kind));
    ExpertReport report(kind);
    report.choose({"Customers.Name"});
    report.settings().labelLayout = {.width = 4000, .height = 1000};
    report.build();
    RDSection& footer = report.section(AreaKind::Report, false);
    // The command toggles, so it may run only when the footer is suppressed; otherwise it would
    // hide a visible one. The footer must be visible for the note to be printed.
    if (footer.GetSectionOptions()->suppress) ToggleSectionSuppress(report.definition(), footer);
    LogicalFont* font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 180});
    // The note is inserted after the build, straight into the report and not through the expert's
    // settings. The next run therefore meets an object that its settings don't mention.
    InsertObject(report.definition(), RDTextObject::CreateWithText(&footer, "Note", font), footer,
                 {300, 100, 2300, 700});
    report.checkSameWhenBuiltAgain();
    // Looks for the note itself after the second build, besides the comparison of the two runs
    // above.
    CHECK(report.print().find("Note") != std::string::npos);
  }
}

TEST_CASE("The picture of a form lies below the fields") {
  ExpertReport report(ExpertKind::Form);
  report.choose({"Customers.Name"});
  report.settings().detailContent.picture = pictureOf(200, 40);
  report.build();
  const auto& sections = report.definition().GetDetailArea()->GetHeaderArea().GetSections();
  // Stops the test here if the count differs, as the lines below index both sections.
  REQUIRE(sections.GetSize() == 2);
  CHECK(sections[0]->GetObjects()[0]->IsOleObject());
  // An underlay section is printed beneath the sections that follow it, so the picture in the
  // first section ends up behind the fields in the second.
  CHECK(sections[0]->GetSectionOptions()->underlaySection);
  CHECK(sections[1]->FindFieldObject(report.field("Customers.Name")));
}

TEST_CASE("Labels stand on their sheet, and share lines where their fields do not fit one below the other") {
  // The margins, the width and the gap are the same in both cases; only the height changes. The
  // expected places are computed from these values.
  constexpr int32_t kWidth = 5000, kGap = 200, kLeft = 400, kTop = 800;
  // Labels run down the sheet before they go across. At a height of 2000 a column holds 7, so
  // label 8 lies to the right of label 1; at 500 it holds 30, so 40 lies to the right of 10. Three
  // fields need three lines, but the low label has just two, and two fields must share one.
  const struct {
    int32_t height, lines;
    const char *label, *rightOfIt;
  } kCases[] = {{2000, 3, "1", "8"}, {500, 2, "10", "40"}};
  for (auto& [height, lines, label, rightOfIt] : kCases) {
    CAPTURE(height);
    ExpertReport report(ExpertKind::MailingLabels);
    report.choose({"Orders.Id", "Orders.Product", "Customers.Country"});
    report.settings().labelMargins = {kLeft, kLeft, kTop, kTop};
    report.settings().labelLayout = {.width = kWidth, .height = height, .horizontalGap = kGap};
    report.build();
    CHECK(report.definition().GetDetailArea()->GetHeaderArea().GetSections().GetSize() == lines);
    // Maps a printed text to its place. The map can't be const because operator[] inserts a text
    // that it doesn't find.
    std::map<std::string, Point> places = report.printedPlaces();
    CHECK(places["France"].x == kLeft);
    CHECK(places["1"].y == kTop);
    // Only a horizontal gap is given, so the second label follows directly: at a height of 2000 it
    // starts at 800 + 2000 = 2800.
    CHECK(places["2"].y == kTop + height);
    // The next column starts one width and one gap further, 5200 to the right, at the same height
    // on the sheet.
    CHECK(places[rightOfIt] == Point{places[label].x + kWidth + kGap, places[label].y});
    const std::string layout = report.layout();
    report.enterAgain();
    report.build();
    CHECK(report.layout() == layout);
  }
}

TEST_CASE("Labels that reach the paper's edges keep clear of them, and a long text has a line of its own") {
  // With all margins at zero, the fields themselves keep this distance from both sides of the
  // label.
  constexpr int32_t kClear = 360, kWidth = 4000;
  ExpertReport report(ExpertKind::MailingLabels);
  report.choose({"Orders.Id", "Customers.Country", "Customers.Name"});
  report.settings().labelMargins = {0, 0, 0, 0};
  report.settings().labelLayout = {.width = kWidth, .height = 800};
  report.build();
  const auto& lines = report.definition().GetDetailArea()->GetHeaderArea().GetSections();
  REQUIRE(lines.GetSize() == 2);
  const Point first = lines[0]->GetObjects()[0]->GetPosition();
  CHECK(first.x == kClear);
  CHECK(first.y >= 200);
  // The name has the second line to itself, while the number and the country share the first. Its
  // width is what both clear edges leave: 4000 - 2 * 360 = 3280.
  CHECK(lines[1]->GetObjects().GetSize() == 1);
  CHECK(lines[1]->GetObjects()[0]->GetWidth() == kWidth - 2 * kClear);
}

TEST_CASE("Another picture is taken, and a group removed") {
  for (const ExpertKind kind : {ExpertKind::Standard, ExpertKind::Form}) {
    CAPTURE(int(kind));
    ExpertReport report(kind);
    report.choose({"Orders.Product"});
    report.addGroup("Customers.Country", {{"Orders.Quantity"}});
    // The conditional yields one of two members as an lvalue, so the assignment goes to the
    // detail's picture in a form and to the logo in a standard report.
    const auto takePicture = [&](int width) {
      (kind == ExpertKind::Form ? report.settings().detailContent.picture : report.settings().logoPicture) =
          pictureOf(width, 40);
    };
    takePicture(80);
    report.build();
    report.enterAgain();
    takePicture(60);
    report.settings().groups.DeleteAt(0);
    report.build();
    // Collects the widths of the pictures in all sections. One entry of 900, from 60 pixels, means
    // that the new picture is there and the first, which would be 1200 wide, is gone.
    std::vector<int32_t> widths;
    for (const RDSection* section : report.definition().GetSections())
      for (auto& object : section->GetObjects())
        if (dynamic_cast<const RDOleObject*>(object.get())) widths.push_back(object->GetWidth());
    CHECK(widths == std::vector<int32_t>{900});
  }
}

TEST_CASE("Many fields share a low and narrow label without leaving it") {
  ExpertReport report(ExpertKind::MailingLabels);
  // The same two columns are chosen again and again, so that there are more fields than lines in a
  // label of this height.
  for (int i = 0; i < 5; ++i) report.choose({"Orders.Product", "Customers.Country"});
  report.settings().labelLayout = {.width = 2000, .height = 400};
  report.build();
  for (auto& section : report.definition().GetDetailArea()->GetHeaderArea().GetSections())
    for (int32_t right = 0; auto& object : section->GetObjects()) {
      // The right edge starts at 0 in each section and moves along with the objects. Each must
      // begin where the one before it ended or later, have some width, and end within the label.
      // This relies on the section keeping its objects from left to right.
      const Rect rect = object->GetContentRect();
      CHECK(rect.left >= right);
      CHECK(rect.right > rect.left);
      right = rect.right;
      CHECK(right <= 2000);
    }
}
