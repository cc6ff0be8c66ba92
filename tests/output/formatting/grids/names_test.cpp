// Names and numbers that need more room than the design gives them.
#include "made_cross_tab.h"
#include "output/formatting/grids/room_for_names.h"
#include "values/value_order.h"

using namespace vr;

namespace {

// Finds the first heading on the axis that begins with the text, and throws if there is none, so a
// test fails at once. The answer belongs to the piece, which has to outlive it.
const PFGridHeading& headingOf(const PFFormattedGridObject& piece, Axis axis, const char* beginning) {
  for (auto& heading : piece.GetHeadings())
    if (heading->GetAxis() == axis && heading->object && textOf(*heading).starts_with(beginning))
      return *heading;
  throw std::out_of_range(beginning);
}

}  // namespace

// Runs each name through both axes, with and without indented labels. A short name keeps the
// designed width, a longer one widens its column or the labels, and one that is too long even for
// that ends in an ellipsis. The word of 60 letters has no place where a line could break.
TEST_CASE("a column, or the labels of rows, are as wide as their names need") {
  const std::string letter(60, 'm');
  const struct {
    std::string name, shown;
    bool isWider;
  } cases[] = {
      {"Lyon", "Lyon", false},
      {"Touring frames of steel", "Touring frames of steel", true},
      {"Touring frames of steel for tall riders who travel far", "Touring frames of steel for tall ri…",
       true},
      {letter, "mmmmmmmmmmmmmmmmm…", true},
  };
  for (auto& c : cases)
    for (Axis axis : kAxes)
      for (const bool indented : {false, true}) {
        CAPTURE(c.name);
        CAPTURE(int(axis));
        CAPTURE(indented);
        MadeCrossTab grid;
        grid.options().indentRowLabels = indented;
        if (axis == Axis::Rows)
          grid.fill({"France/" + c.name, "France/Paris", "France", ""}, {"2024", "2025", ""});
        else
          grid.fill({"France/Paris", "France", ""}, {c.name, "2025", ""});
        grid.object->Layout();
        const auto piece = grid.format();
        // The first four letters are enough to find the heading, also when the rest of the name is
        // cut off.
        const PFGridHeading& heading = headingOf(*piece, axis, c.shown.substr(0, 4).c_str());
        CHECK(textOf(heading) == c.shown);
        const int32_t designed = heading.node.GetGroup().GetLabelSize().cx;
        // Indented labels of all levels share one column, so their width says nothing about that
        // of a single group.
        if (!indented) CHECK((heading.rect.width() > designed) == c.isWider);
        CHECK(heading.rect.width() < kWidestName + 1000);

        // All that stands beside each other still does.
        const std::vector<PFGridBand>& columns = piece->GetBands(Axis::Columns);
        for (auto& cell : piece->GetCells()) {
          const Rect& column = columns[cell->place.columns].rect;
          // A column that grows has to take its cells along, and the numbers in them must still
          // reach close to its right edge.
          CHECK(cell->rect.width() == column.width());
          CHECK(cell->objects[0]->GetRect().right > column.right - 200);
        }
        if (axis == Axis::Rows) CHECK(heading.rect.right <= columns[0].rect.left);
        CHECK(piece->GetRect().right >= columns.back().rect.right);
      }
}

// Two numbers are made longer, in different columns: 44,444 still fits the design, the other does
// not. The columns start out equally wide, so the width of one serves to compare both.
TEST_CASE_FIXTURE(MadeCrossTab, "a column is as wide as its longest number") {
  const int32_t before = format()->GetBands(Axis::Columns)[1].rect.width();
  // Close to the least value of 32 bits, so with its sign and separators it is about the longest
  // that a cell can have.
  cell(1, 1).value = -2'111'222'333;
  cell(3, 0).value = 44'444;
  const auto piece = format();
  const std::vector<PFGridBand>& columns = piece->GetBands(Axis::Columns);
  CHECK(columns[0].rect.width() == before);
  CHECK(columns[1].rect.width() > before);
  // The cells are in order of columns and then rows. With six rows, 6 + 1 is the second row of the
  // second column, the one changed above.
  const PFFormattedObject& number = *piece->GetCells()[piece->GetBands(Axis::Rows).size() + 1]->objects[0];
  CHECK(number.GetSize().cx >= number.GetReportObject().GetFont()->GetAdvances().width("-2,111,222,333"));
}

TEST_CASE_FIXTURE(MadeCrossTab, "a column is as wide as its date and time, which stand on one line") {
  RDFieldDefinition& stamp = report.field("Orders.Stamp");
  static_cast<RDCrossTabGroup&>(*definition().GetGroup(Axis::Columns, 0))
      .SetGroupOptions(RDGroupOptions(&stamp, vrGCByHour));
  const DateTime moment{QMDateToDayNumber(2024, 12, 10), QMTimeToSeconds(10, 0, 0)};
  // The value made by fill() is the text "2024", so it is replaced by a moment that suits the new
  // field of the group.
  values->GetNode(Axis::Columns, 0).values = {makeRef<DSCachedDataValue>(&stamp, &moment)};
  CHECK(textOf(headingOf(*format(), Axis::Columns, "12/10")) == "12/10/2024  10:00:00AM");
  RDGridGroup& column = *definition().GetGroup(Axis::Columns, 0);
  // A heading three times as high would have room to break the text after the date, but date and
  // time still have to stand on one line.
  column.SetHeaderSize({column.GetHeaderSize().cx, 3 * column.GetHeaderSize().cy});
  object->Layout();
  CHECK(textOf(headingOf(*format(), Axis::Columns, "12/10")) == "12/10/2024  10:00:00AM");
}

// The outer group is on a day and the inner one on a second within it. The inner label must not
// leave out the date because the outer one shows it.
TEST_CASE_FIXTURE(MadeCrossTab, "a moment within its day has its whole date and time") {
  report.database().add("Orders", "Day", FieldType::Date, {}, 4);
  fill({"France/Lyon", "France", ""}, {"2024", ""});
  const int32_t day = QMDateToDayNumber(2024, 12, 10);
  const DateTime moment{day, QMTimeToSeconds(10, 0, 0)};
  const auto groupRow = [&](size_t level, const char* field, int32_t condition, const auto* value) {
    RDFieldDefinition& grouped = report.field(field);
    static_cast<RDCrossTabGroup&>(*definition().GetGroup(Axis::Rows, level))
        .SetGroupOptions(RDGroupOptions(&grouped, condition));
    // The nodes are in the order city, country, total, so level 0 is at 1 and level 1 at 0.
    values->GetNode(Axis::Rows, uint32_t(1 - level)).values = {makeRef<DSCachedDataValue>(&grouped, value)};
  };
  groupRow(0, "Orders.Day", 0, &day);
  groupRow(1, "Orders.Stamp", kDateTimeBySecond, &moment);
  // The space at the end passes over the heading of the day, which has the same date but nothing
  // after it.
  CHECK(textOf(headingOf(*format(), Axis::Rows, "12/10/2024 ")) == "12/10/2024  10:00:00AM");
}

// After the pivot the countries and cities are on the columns, so fill() must come after it to
// find the second level there. The name stands over two columns, Lyon and the total, and both grow
// by the same amount.
TEST_CASE_FIXTURE(MadeCrossTab, "the columns of a group share what its name needs") {
  const auto piece = format();
  const int32_t before = piece->GetBands(Axis::Columns)[0].rect.width();
  must(object->Pivot());
  fill({"2024", ""}, {"Northern and southern France/Lyon", "Northern and southern France", ""});
  object->Layout();
  const auto turned = format();
  const std::vector<PFGridBand>& columns = turned->GetBands(Axis::Columns);
  CHECK(textOf(headingOf(*turned, Axis::Columns, "North")) == "Northern and southern France");
  CHECK(columns[0].rect.width() > before);
  // An odd width cannot be halved evenly, so one of the two may be wider by 1.
  CHECK(std::abs(columns[0].rect.width() - columns[1].rect.width()) <= 1);
}

// The group is on a number, but the label is text. If it has no room, it has to be cut at the end
// like any name, and not be treated as a number that does not fit.
TEST_CASE_FIXTURE(MadeCrossTab, "names that the user gave to groups on a number keep their beginning") {
  for (const auto& [name, shown] :
       {std::pair{"Matt Sports 1 and others", "Matt Sports 1 and others"},
        {"Matt Sports 1 and all others that sell bicycles", "Matt Sports 1 and all others that…"}}) {
    RDGroupOptions options(&report.field("Orders.Id"), 0, vrAscendingOrder);
    options.SetTopNOthersName(name);
    static_cast<RDCrossTabGroup&>(*definition().GetGroup(Axis::Rows, 1)).SetGroupOptions(options);
    // Marks the first city as the others, which makes the label take the name from the options.
    values->GetNode(Axis::Rows, 0).isOthers = true;
    const auto piece = format();
    CHECK(textOf(headingOf(*piece, Axis::Rows, "Matt")) == std::string(shown));
  }
}

// The title of the total is longer than the years. Written across, it makes the last column wider
// than the first; turned by 90 or 270 degrees, its length runs along the height, and both columns
// stay alike.
TEST_CASE_FIXTURE(MadeCrossTab, "the title of a total that runs up the page needs no wide column") {
  RDTextObject& title = *definition().GetAt(Axis::Columns, 0)->GetTotal();
  must(title.SetText("Total of all the years"));
  RDReportObjectFormat turned = *title.GetObjectFormat();
  for (const uint16_t rotation : {0, 90, 270}) {
    turned.edit().rotation = rotation;
    must(title.SetObjectFormat(turned));
    const auto piece = format();
    const std::vector<PFGridBand>& columns = piece->GetBands(Axis::Columns);
    CHECK((columns.back().rect.width() > columns.front().rect.width()) == !rotation);
  }
}
