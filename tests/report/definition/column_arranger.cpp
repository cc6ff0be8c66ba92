/*
 * Builds small reports in memory, has them arranged into columns and checks where the objects end
 * up. A test places fields, texts or lines through ArrangedReport, calls arrange() and then
 * compares positions and widths through the references it got when placing them, so the arranger
 * has to move objects in place. Two distances recur: neighbouring columns stand 120 apart, and
 * half of that, 60, lies before the first column and between a column and a line drawn at its
 * edge.
 */
#include "report/definition/column_arranger.h"

#include "report/bands/rulers.h"
#include "report/commands/objects/commands_report.h"

using namespace vr;

namespace {

constexpr int32_t kTop = 40;

// Objects from addTo() and addText() share one top and a height of 220, so those of one section
// form a line. Tests rely on this, since two objects of a line can't take the same column.
struct ArrangedReport : CommandsReport {
  RDReportObject& addTo(RDSection& section, int32_t left, int32_t width, const char* name = "Orders.Amount") {
    RDReportObject& object =
        section.AddObject(std::make_unique<RDFieldObject>(&section, &field(name), font()));
    object.SetRect({left, kTop, left + width, kTop + 220});
    return object;
  }
  RDReportObject& addText(RDSection& section, int32_t left, int32_t width, std::string_view text) {
    RDReportObject& object = section.AddObject(RDTextObject::CreateWithText(&section, text, font()));
    object.SetRect({left, kTop, left + width, kTop + 220});
    return object;
  }
  RDLineObject& addLine(Point start, Point end) {
    // The end goes into the span and into the rectangle, so both must be given the same points;
    // the test of lines checks that they still agree after arranging.
    auto& line =
        add(std::make_unique<RDLineObject>(DrawingSpan{&details(), start, &details(), end}, DrawingPen{}));
    line.SetRect({start.x, start.y, end.x, end.y});
    return line;
  }
  bool arrange(ArrangeOptions options = {.columnPlacement = 1}) {
    // Attaching comes first, so the arranger meets objects that may already have connections. The
    // counts of guidelines and connections in the first test hold after both steps.
    for (RDSection* section : definition().GetSections()) section->AttachObjectsToGuidelines({});
    return ColumnArranger(document()).Run(options);
  }
  // One gap is taken off the section's width. Tests use the result as the limit for the last right
  // edge and as the whole for widths in percent.
  int32_t available() const { return details().GetWidth() - 120; }
};

int32_t leftOf(const RDReportObject& object) {
  return object.GetPosition().x;
}
int32_t rightOf(const RDReportObject& object) {
  return object.GetContentRect().right;
}

}  // namespace

TEST_CASE("Columns are as wide as their objects, but fill most of the page and fit on it") {
  // Three fields of 10 percent cover only 30 and are stretched to about 80, three of 29 cover 87
  // and about keep it, and three of 50 would need 150 and are squeezed into the page. The middle
  // row adds three gaps of 120, 360 in all, for a page of roughly 10000.
  const struct {
    int32_t width;  // of each of three fields, in parts of the page
    double filled;  // of the page, with the gaps
  } kCases[] = {{10, 0.8}, {29, 0.87 + 360.0 / 10000}, {50, 1}};
  for (auto& [width, filled] : kCases) {
    CAPTURE(width);
    ArrangedReport report;
    const int32_t page = report.available();
    RDReportObject* objects[3];
    for (int i = 0; i < 3; ++i)
      objects[i] = &report.addTo(report.details(), i * page / 3, page * width / 100);
    REQUIRE(report.arrange());
    CHECK(leftOf(*objects[0]) == 60);
    CHECK(leftOf(*objects[1]) == rightOf(*objects[0]) + 120);
    CHECK(leftOf(*objects[2]) == rightOf(*objects[1]) + 120);
    CHECK(objects[0]->GetWidth() == objects[2]->GetWidth());
    const double used = double(rightOf(*objects[2]) + 60) / page;
    // doctest multiplies epsilon by 1 plus the larger value, so near 0.8 the tolerance is about
    // 0.054, not 0.024.
    CHECK(used == doctest::Approx(filled).epsilon(0.03));
    CHECK(report.definition().GetRuler()->GetGuidelines().GetSize() == 3);
    CHECK(objects[1]->GetConnections().GetSize() == 2);  // its line and its column
  }
}

TEST_CASE("Objects join the nearest column that has no other of their line, and keep their order") {
  ArrangedReport report;
  RDSection &heading = report.section(AreaKind::Page, true), &total = report.section(AreaKind::Report, false);
  const RDReportObject& first = report.addTo(report.details(), 0, 3000);
  const RDReportObject& second = report.addTo(report.details(), 5000, 3000);
  const RDReportObject& title = report.addText(heading, 4500, 900, "Amount");
  const RDReportObject& sum = report.addTo(total, 5100, 900);
  // At 4900 it is nearest the second column, which begins at 5000, but the sum at 5100 belongs
  // there too. The label stands left of the sum, so it gets the first column and the order holds.
  const RDReportObject& label = report.addText(total, 4900, 900, "Sum");
  report.addText(heading, 100, 900, "Price");
  // Price takes the first column and Amount the second, so this text keeps its place and its
  // width.
  const RDReportObject& third = report.addText(heading, 7000, 700, "left over");
  REQUIRE(report.arrange());
  CHECK(leftOf(title) == leftOf(second));
  CHECK(leftOf(label) == leftOf(first));
  CHECK(leftOf(sum) == leftOf(second));
  CHECK(title.GetWidth() == second.GetWidth());
  CHECK((leftOf(third) == 7000 && third.GetWidth() == 700));  // No column is free.
}

TEST_CASE("A long text stands where it begins, over all columns that are free") {
  ArrangedReport report;
  const RDReportObject* columns[3];
  // The columns begin at 100, 2600 and 5100. A text of 7000 from 100 ends with the third column at
  // 7100; one of 4900 from 2600 would run to 7500, across the sum.
  for (int i = 0; i < 3; ++i) columns[i] = &report.addTo(report.details(), 100 + i * 2500, 2000);
  RDSection &group = report.section(AreaKind::Page, true), &total = report.section(AreaKind::Report, false);
  const RDReportObject& name = report.addText(group, 100, 7000, "Brasil");
  const RDReportObject& label = report.addText(total, 2600, 4900, "Sum");
  const RDReportObject& sum = report.addTo(total, 5100, 2000);
  REQUIRE(report.arrange());
  CHECK(leftOf(name) == leftOf(*columns[0]));
  CHECK(name.GetWidth() == 7000);
  CHECK(leftOf(label) == leftOf(*columns[1]));
  // The sum occupies the third column, so the label ends one gap before it instead of keeping its
  // 4900.
  CHECK(rightOf(label) == leftOf(sum) - 120);
  CHECK(leftOf(sum) == leftOf(*columns[2]));
}

TEST_CASE("A column has room for its totals and the words of its heading, also if others have to give more") {
  // In the second pass, sharing the page by drawn width would leave the amount 300 parts of 15300,
  // far less than its total or its heading needs.
  for (const int32_t widthOfName : {2000, 15000}) {
    CAPTURE(widthOfName);
    ArrangedReport report;
    RDSection &heading = report.section(AreaKind::Page, true),
              &total = report.section(AreaKind::Report, false);
    const RDReportObject& name = report.addTo(report.details(), 0, widthOfName, "Customers.Name");
    const RDReportObject& amount = report.addTo(report.details(), widthOfName, 300);
    const RDReportObject& sum = report.addTo(total, widthOfName, 1000);
    const RDReportObject& text = report.addText(heading, widthOfName, 300, "Consultations");
    REQUIRE(report.arrange());
    const int32_t widest = std::min(sum.GetNaturalSize()->cx, 1000);
    CHECK(sum.GetWidth() >= widest);
    CHECK(amount.GetWidth() == sum.GetWidth());  // They stand below each other.
    CHECK(text.GetWidth() >= text.GetFont()->GetAdvances().width("Consultations"));
    CHECK(rightOf(amount) <= report.available());
    CHECK(name.GetWidth() > 1500);
  }
}

TEST_CASE("Each heading keeps its word whole where another column can give the room") {
  ArrangedReport report;
  RDSection& heading = report.section(AreaKind::Page, true);
  const RDReportObject* columns[3];
  int32_t widthsOfWords[3];
  for (int i = 0; i < 3; ++i) {
    // The words need about 86 percent of the page together, so they fit if the columns become
    // unequal; with equal thirds the first would be broken. The fields are drawn equally wide, so
    // only the headings tell the columns apart.
    constexpr int kPercentOfPage[] = {60, 25, 1};
    columns[i] = &report.addTo(report.details(), i * 20000, 19000, "Customers.Name");
    const auto& letters = columns[i]->GetFont()->GetAdvances();
    const std::string word(report.available() * kPercentOfPage[i] / 100 / letters.width("n"), 'n');
    report.addText(heading, i * 20000, 19000, word);
    widthsOfWords[i] = letters.width(word);
  }
  REQUIRE(report.arrange());
  for (int i = 0; i < 3; ++i) CHECK(columns[i]->GetWidth() >= widthsOfWords[i]);
  CHECK(rightOf(*columns[2]) <= report.available());
}

TEST_CASE("Where not even numbers have enough room, texts give more") {
  constexpr int kNumbers = 15;
  ArrangedReport report;
  const RDReportObject* amounts[kNumbers];
  // Fifteen numbers of 900 and a text of 9000 ask for 22500 before any gap. The text starts ten
  // times as wide as a number and still has to end up the narrowest.
  for (int i = 0; i < kNumbers; ++i) amounts[i] = &report.addTo(report.details(), i * 1000, 900);
  const RDReportObject& name = report.addTo(report.details(), kNumbers * 1000, 9000, "Customers.Name");
  REQUIRE(report.arrange());
  for (const RDReportObject* amount : amounts) CHECK(amount->GetWidth() > name.GetWidth());
  CHECK(rightOf(name) <= report.available());
}

TEST_CASE("Crowded names and addresses get alike what only long numbers need, and long headings of numbers") {
  ArrangedReport report;
  RDSection& heading = report.section(AreaKind::Page, true);
  std::vector<const RDReportObject*> names, amounts;
  // Columns 0, 6 and 12 hold amounts, the other ten names. Names are drawn 3900 wide at odd places
  // and 1300 at even ones, yet have to come out within 30 of the first.
  for (int i = 0; i < 13; ++i) {
    const int32_t left = i * 4000;
    const bool isAmount = i % 6 == 0;
    RDReportObject& object = report.addTo(report.details(), left,
                                          isAmount ? 1500
                                          : i % 2  ? 3900
                                                   : 1300,
                                          isAmount ? "Orders.Amount" : "Customers.Name");
    report.addText(heading, left, 1300, isAmount ? "SupportRepresentative" : i == 1 ? "Fax" : "Name");
    (isAmount ? amounts : names).push_back(&object);
    RDFieldFormat format = *object.GetFieldFormat();
    format.currency.edit().allowFieldClipping = false;
    // The cast holds because addTo() makes nothing but RDFieldObjects.
    must(static_cast<RDFieldObject&>(object).SetFieldFormat(format));
  }
  REQUIRE(report.arrange());
  for (const RDReportObject* name : names) CHECK(std::abs(name->GetWidth() - names[0]->GetWidth()) < 30);
  for (const RDReportObject* amount : amounts) {
    CHECK(amount->GetWidth() >= amount->GetFont()->GetAdvances().width("-55,555.55"));
    // The two bounds leave room for five digits before the point but not for eight, so amounts
    // don't take from the names what only rare numbers would fill.
    CHECK(amount->GetWidth() < amount->GetFont()->GetAdvances().width("-88,888,888.88"));
  }
}

TEST_CASE("Where nothing else fits, dates are whole: unlike numbers, they don't say that they were cut") {
  ArrangedReport report;
  std::vector<const RDReportObject*> dates;
  for (int i = 0; i < 8; ++i) {
    dates.push_back(&report.addTo(report.details(), i * 3000, 920, "Orders.Date"));
    report.addTo(report.details(), i * 3000 + 1000, 1900);
  }
  REQUIRE(report.arrange());
  for (const RDReportObject* date : dates)
    CHECK(date->GetWidth() >= date->GetFont()->GetAdvances().width("12/29/1999"));
}

TEST_CASE("However full the page is, a text without a heading has room for some letters") {
  // Tries 65 mixes of at most ten dates and amounts together, beginning with the name alone on its
  // line.
  for (int dates = 0; dates < 10; ++dates)
    for (int amounts = 0; dates + amounts <= 10; ++amounts) {
      CAPTURE(dates);
      CAPTURE(amounts);
      ArrangedReport report;
      int32_t left = 0;
      for (int i = 0; i < dates + amounts; ++i, left += 2000)
        report.addTo(report.details(), left, 1900, i < dates ? "Orders.Date" : "Orders.Amount");
      const RDReportObject& name = report.addTo(report.details(), left, 3000, "Customers.Name");
      REQUIRE(report.arrange());
      CHECK(name.GetWidth() >= 200);
    }
}

TEST_CASE("A column has room for a total that is longer than its records, below their heading") {
  ArrangedReport report;
  const RDReportObject& name = report.addTo(report.details(), 0, 6000, "Customers.Name");
  const RDReportObject& amount = report.addTo(report.details(), 6100, 1500);
  RDReportObject& heading = report.addText(report.section(AreaKind::Page, true), 6100, 1500, "Amount");
  static_cast<RDTextObject&>(heading).SetHorAlignment(vrRightAlign);
  RDSection& footer = report.section(AreaKind::Report, false);
  RDReportObject& sum = footer.AddObject(std::make_unique<RDFieldObject>(
      &footer, &report.summary(report.field("Orders.Amount")), report.font()));
  // The total reaches to 8200, 600 beyond the amount above it. The column has to take over this
  // width of 2100 without narrowing the name.
  sum.SetRect({6100, kTop, 8200, kTop + 220});
  REQUIRE(report.arrange());
  CHECK(name.GetWidth() >= 6000);
  CHECK(sum.GetWidth() >= 2100);
  // Right edges are compared because the heading is right-aligned. The cast gives both pointers
  // one type, without which the type of the list could not be deduced.
  for (const RDReportObject* other : {&amount, static_cast<const RDReportObject*>(&heading)})
    CHECK(rightOf(*other) == rightOf(sum));
}

TEST_CASE("Where columns are narrow, a total reaches over the free ones at its left") {
  ArrangedReport report;
  for (int i = 0; i < 15; ++i) report.addTo(report.details(), i * 1000, 900);
  RDSection& footer = report.section(AreaKind::Report, false);
  const RDReportObject& label = report.addText(footer, 0, 900, "All");
  RDReportObject* sums[2];
  for (int i = 0; i < 2; ++i) {
    sums[i] = &footer.AddObject(std::make_unique<RDFieldObject>(
        &footer, &report.summary(report.field("Orders.Amount")), report.font()));
    // The totals overlap at first, 9000 to 11000 and 10000 to 12000, over fields only 900 wide.
    // The first has to keep its 2000 and the second to begin one gap after it, so the room comes
    // from free columns at the left, up to the label.
    sums[i]->SetRect({9000 + i * 1000, kTop, 11000 + i * 1000, kTop + 220});
  }
  REQUIRE(report.arrange());
  CHECK(sums[0]->GetWidth() == 2000);
  CHECK(leftOf(*sums[1]) == rightOf(*sums[0]) + 120);
  CHECK(rightOf(label) < leftOf(*sums[0]));
}

TEST_CASE("A long word of a heading is broken before digits are cut off") {
  ArrangedReport report;
  std::vector<const RDReportObject*> dates;
  for (int i = 0; i < 12; ++i) dates.push_back(&report.addTo(report.details(), i * 1000, 900, "Orders.Date"));
  report.addTo(report.details(), 12000, 900);
  report.addText(report.section(AreaKind::Page, true), 12000, 900,
                 "AverageCommissionPercentageOfTheWholeOfLastYear");
  REQUIRE(report.arrange());
  for (const RDReportObject* date : dates)
    CHECK(date->GetWidth() >= date->GetFont()->GetAdvances().width("12/29/99"));
}

TEST_CASE("Totals have columns of their own where they are more than the fields of a record") {
  ArrangedReport report;
  RDSection& total = report.section(AreaKind::Report, false);
  for (const int32_t left : {0, 3000}) report.addTo(report.details(), left, 2000);
  std::vector<const RDReportObject*> sums;
  // Five totals stand over two record columns: those at 0 and 100 would compete for one, those
  // from 3000 to 3200 for the other.
  for (const int32_t left : {0, 100, 3000, 3100, 3200}) sums.push_back(&report.addTo(total, left, 2000));
  REQUIRE(report.arrange());
  // The empty braces keep the default comparison, and the lambda sorts by left edge, so the check
  // of gaps holds whichever order the totals took.
  std::ranges::sort(sums, {}, [](auto* sum) { return leftOf(*sum); });
  for (size_t i = 1; i < sums.size(); ++i) CHECK(leftOf(*sums[i]) == rightOf(*sums[i - 1]) + 120);
  CHECK(rightOf(*sums.back()) <= report.available());
}

TEST_CASE("A text may be wider than its column where the next one is free") {
  ArrangedReport report;
  RDSection& total = report.section(AreaKind::Report, false);
  // The columns are 400, 2900 and 400 wide. The label of 1000 is too wide for the first, but its
  // line has nothing in the second, so it may run on into that one.
  for (const int32_t left : {0, 500, 3500}) report.addTo(report.details(), left, left == 500 ? 2900 : 400);
  const RDReportObject& label = report.addText(total, 0, 1000, "Sum of all");
  report.addTo(total, 3500, 400);
  REQUIRE(report.arrange());
  CHECK(label.GetWidth() == 1000);
}

TEST_CASE("Narrow columns have room for any date") {
  ArrangedReport report;
  const RDReportObject& date = report.addTo(report.details(), 0, 1500, "Orders.Date");
  report.addTo(report.details(), 1600, 25000, "Customers.Name");
  REQUIRE(report.arrange());
  CHECK(date.GetWidth() >= date.GetFont()->GetAdvances().width("12/29/99"));
}

TEST_CASE("A heading that runs up the page needs a narrow column only") {
  ArrangedReport report;
  const RDReportObject& name = report.addTo(report.details(), 0, 700, "Customers.Name");
  report.addTo(report.details(), 1200, 20000);
  RDReportObject& text = report.addText(report.section(AreaKind::Page, true), 0, 300, "Internationalization");
  // Turned by 90 degrees, the word runs along the height of the object, so its length must not
  // count as a width the column needs.
  report.editFormat(text, [](RDReportObjectFormat& format) { format.edit().rotation = 90; });
  REQUIRE(report.arrange());
  CHECK(name.GetWidth() < text.GetFont()->GetAdvances().width("Internationalization") / 2);
}

TEST_CASE("Lines and boxes keep to the edges of columns") {
  ArrangedReport report;
  const RDReportObject& first = report.addTo(report.details(), 500, 3000);
  const RDReportObject& last = report.addTo(report.details(), 5000, 3000);
  // This line reaches beyond the columns on both sides and is pulled in to 60 outside them. The
  // upright one at 4000 is 500 from the first column and 1000 from the last, so it goes with the
  // first.
  const RDLineObject& below = report.addLine({0, 300}, {9000, 300});
  const RDLineObject& upright = report.addLine({4000, 0}, {4000, 300});
  const RDLineObject& small = report.addLine({600, 300}, {900, 300});
  REQUIRE(report.arrange());
  CHECK(leftOf(below) == leftOf(first) - 60);
  CHECK(below.endPoint.x == rightOf(last) + 60);
  CHECK(below.GetWidth() == below.endPoint.x - leftOf(below));
  CHECK(leftOf(upright) == rightOf(first) + 60);
  CHECK(upright.endPoint.x == leftOf(upright));
  CHECK((leftOf(small) == 600 && small.endPoint.x == 900));  // It would have no length.
}

TEST_CASE("A field that is alone on its line of the page's header or footer is aligned with all columns") {
  for (int32_t alignment = 0; alignment < 4; ++alignment) {
    CAPTURE(alignment);
    ArrangedReport report;
    const RDReportObject& column = report.addTo(report.details(), 0, 8000);
    const RDReportObject& header = report.addTo(report.section(AreaKind::Page, true), 3000, 1000);
    const RDReportObject& footer = report.addTo(report.section(AreaKind::Page, false), 3000, 20000);
    REQUIRE(report.arrange({alignment, alignment, 1}));
    const int32_t room = column.GetWidth() - 1000;
    // Indexed by alignment: 0 leaves the field at 3000, the others put it at the left, middle or
    // right of all columns. With a column 8000 wide, room is 7000 and the places are 3000, 60,
    // 3560 and 7060.
    const int32_t expected[] = {3000, 60, 60 + room / 2, 60 + room};
    CHECK(leftOf(header) == expected[alignment]);
    // The footer is wider than the columns and has no room to shift, so each alignment but 0
    // starts it at 60.
    CHECK(leftOf(footer) == (alignment ? 60 : 3000));
    CHECK(header.GetWidth() == 1000);
  }
}

TEST_CASE("Without a line of fields in groups or details, nothing is arranged") {
  ArrangedReport report;
  const RDReportObject& title = report.addText(report.section(AreaKind::Page, true), 700, 900, "Title");
  // Run's result is passed on by arrange(). No ruler may exist afterwards, although the objects
  // were attached first.
  CHECK(!report.arrange());
  CHECK(leftOf(title) == 700);
  CHECK(!report.definition().GetRuler());
}
