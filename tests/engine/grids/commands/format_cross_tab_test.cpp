/*
 * Checks the commands that reformat or insert a whole cross-tab from a description of its groups,
 * summaries and formats. Formatted::format() has the cross-tab describe itself, lets the test
 * change that description and submits it as one command. The tests then look at the totals, labels
 * and cell objects through the definition, where index 0 of an axis is the grand total and the
 * groups follow from 1. Where undo or redo matters, they compare the stored text of the report
 * before and after.
 */
#include "engine/grids/commands/format_cross_tab.h"

#include "database/drivers/whole_numbers_api.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "framework/draw/font_manager.h"
#include "platform/window/script.h"
#include "report/commands/formats/font_commands.h"
#include "report/fields/constant_fields.h"
#include "report/fields/formula_field.h"
#include "report/fields/stored_fields.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/edits/edited_report.h"
#include "support/page_words.h"

using namespace vr;

namespace {

constexpr Color kColours[] = {rgb(255, 0, 0), rgb(0, 255, 0), rgb(0, 0, 255)};

ObjectInGridFmtOptions filledWith(Color colour) {
  ObjectInGridFmtOptions look;
  look.border.backColour = colour;
  return look;
}

// r, g, b for the colours above, and - for none
char letterOf(const RDReportObject& object) {
  const Color colour = (*object.GetAdornment())->backColour;
  const auto found = std::ranges::find(kColours, colour);
  return found == std::end(kColours) ? '-' : "rgb"[found - kColours];
}

// The order of the members matters: crossTab is made from shape, so shape has to be declared
// before it. The base class is complete by then, so details() can be used.
struct Formatted : EditedReport {
  Formatted() : EditedReport(EditedKind::New) {}
  const CrossTabShape shape{.rows = {"Customers.Country", "Customers.Name", "Orders.Date", "Orders.Id"},
                            .columns = {"Orders.Shipped"},
                            .summaries = {"Orders.Amount"}};
  RDCrossTabObject& crossTab = addCrossTab(details(), shape, {300, 200});

  // The description starts from what the cross-tab is now, so a test names only what it changes.
  // The result is 0 on success.
  ErrorCode format(const std::function<void(VCrossTabDescription&)>& change) {
    VCrossTabDescription description;
    crossTab.GetDefinition().Describe(description);
    change(description);
    // Leaves in changes just what this one command reports, so that a test can count it.
    changes.clear();
    return document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(document(), crossTab, description));
  }
  // One letter for each row: for its total, or for its label.
  std::string headings(bool totals) const {
    std::string letters;
    // GetAt() gives null past the last group, which ends the loop. Four row groups and the grand
    // total make five letters.
    for (size_t i = 0; const RDGridGroup* row = crossTab.GetDefinition().GetAt(Axis::Rows, i); ++i) {
      // The cast gives both branches one pointer type. A missing object becomes '.', one without a
      // colour '-'; the grand total has no label, so label strings start with '.'.
      const RDReportObject* object = totals ? static_cast<RDReportObject*>(row->GetTotal()) : row->GetLabel();
      letters += object ? letterOf(*object) : '.';
    }
    return letters;
  }
  std::string cells() const {  // row by row
    std::string letters;
    const RDCrossTabDefinition& definition = crossTab.GetDefinition();
    // The blank is added after each row, the last one too, so expected texts end in a blank.
    for (size_t row = 0; row < definition.GetCount(Axis::Rows); ++row, letters += ' ')
      for (size_t column = 0; column < definition.GetCount(Axis::Columns); ++column)
        letters += letterOf(
            *definition
                 .FindCell(*definition.GetAt(Axis::Rows, row), *definition.GetAt(Axis::Columns, column))
                 ->GetObjectAt(0));
    return letters;
  }
};

}  // namespace

// Entry 0 is for the grand total, entry 1 for the outermost group and entry 2 for all groups
// further in. Three entries therefore give r, g, b, b for the totals. With two, the groups from
// the second on have no entry and stay without a colour.
TEST_CASE("Rows take the look of their class, up to the first class without one") {
  const struct {
    size_t entries;
    bool totals, labels;
    const char *totalColours, *labelColours;
  } cases[] = {
      {3, true, true, "rgbb-", ".gbbb"},  // The innermost group's total has no room.
      {2, true, true, "rg---", ".g---"},  {3, true, false, "rgbb-", ".----"},
      {3, false, true, "-----", ".gbbb"}, {0, true, true, "-----", ".----"},
  };
  for (auto& c : cases) {
    CAPTURE(c.totalColours);
    CAPTURE(c.labelColours);
    Formatted report;
    CHECK(report.format([&](VCrossTabDescription& description) {
      for (size_t i = 0; i < c.entries; ++i)
        description.formats.headings.rows.push_back(
            {c.totals, c.labels, filledWith(kColours[i]), filledWith(kColours[i])});
    }) == 0);
    CHECK(report.headings(true) == c.totalColours);
    CHECK(report.headings(false) == c.labelColours);
  }
}

// The entries form a table of three row classes by three column classes, row by row. Row 1 takes
// entries 3 and 4, which are r and g again as the colours repeat after three. With five entries,
// the rows from 2 on would need 6 and 7 and stay plain.
TEST_CASE("Cells take the look of their row's and their column's class") {
  Formatted report;
  auto style = [&](size_t count) {
    return report.format([&](VCrossTabDescription& description) {
      // The expected letters rely on a description that starts without cell formats. If the five
      // of the earlier call were still there, entries 6 and 7 would be g and b instead of r and g.
      for (size_t i = 0; i < count; ++i) description.formats.cells.push_back(filledWith(kColours[i % 3]));
    });
  };
  CHECK(style(0) == 0);
  CHECK(report.cells() == "-- -- -- -- -- ");
  CHECK(style(5) == 0);
  CHECK(report.cells() == "rg rg -- -- -- ");
  CHECK(style(9) == 0);
  CHECK(report.cells() == "rg rg rg rg rg ");

  // What looks so already is left alone, and the grid is laid out only once.
  CHECK(style(9) == 0);
  // format() has emptied the list of changes, so the one move counted here comes from the last
  // call.
  CHECK(std::ranges::count(report.changes, ChangeObjectMoved) == 1);
}

// On both axes the grand total's heading and the first group's label get the small font. Each cell
// is then compared with the height that the first one had before.
TEST_CASE("A smaller font of a heading leaves the values beside it their height") {
  Formatted report;
  const RDCrossTabDefinition& grid = report.crossTab.GetDefinition();
  const int32_t height = grid.GetCellAt(0)->GetObjectAt(0)->GetHeight();
  for (Axis axis : kAxes)
    for (const RDReportObject* heading :
         {static_cast<const RDReportObject*>(grid.GetAt(axis, 0)->GetTotal()),
          static_cast<const RDReportObject*>(grid.GetAt(axis, 1)->GetLabel())})
      CHECK(report.document().SubmitCommand(std::make_unique<ChangeFontCommand>(
                report.document(), *heading, FontCharFormat{.mask = CFM_SIZE, .size = 100}, std::nullopt)) ==
            0);
  for (size_t i = 0; i < grid.GetCellCount(); ++i)
    CHECK(grid.GetCellAt(i)->GetObjectAt(0)->GetHeight() == height);
}

// Without a column group there is one cell for each row, so the cell index is also the row index:
// 0 for the grand total, 1 for the country.
TEST_CASE("A smaller font of the values leaves the headings beside them their height") {
  EditedReport report(EditedKind::New);
  const RDCrossTabObject& list = addCrossTab(
      report.details(), {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}}, {300, 200});
  const RDCrossTabDefinition& grid = list.GetDefinition();
  for (size_t row = 0; row < 2; ++row) {
    const RDReportObject& value = *grid.GetCellAt(row)->GetObjectAt(0);
    const int32_t height = value.GetHeight();
    CHECK(report.document().SubmitCommand(std::make_unique<ChangeFontCommand>(
              report.document(), value, FontCharFormat{.mask = CFM_SIZE, .size = 100}, std::nullopt)) == 0);
    // The heading of the row still has its larger font, so the row keeps its height and the value
    // keeps it too.
    CHECK(value.GetHeight() == height);
  }
}

TEST_CASE("A group's total in a heading is still that group's when a change of the cross-tab is undone") {
  Formatted report;
  report.addGroup(report.field("Customers.Country"));
  // Looks the heading up on each call, so that after the undo it is the one which the definition
  // holds then.
  const auto heading = [&]() -> RDTextObject& {
    return dynamic_cast<RDTextObject&>(*report.crossTab.GetDefinition().GetAt(Axis::Rows, 0)->GetTotal());
  };
  // The summary for group level 1 is put in directly and not by a command, so the undo below takes
  // back the formatting alone.
  heading().GetParagraphs()[0]->AddElement(
      makeRef<RDFieldElement>(report.summary(report.field("Orders.Amount"), 1), report.font()));
  CHECK(report.format([](VCrossTabDescription& description) {
    description.formats.cells.push_back(filledWith(kColours[0]));
  }) == 0);
  must(report.document().Undo());
  // The next line reads element 0, so the test has to stop here if the summary has gone.
  REQUIRE(heading().GetFieldElementCount() == 1);
  CHECK(groupLevelOf(*heading().GetFieldElement(0)->GetFieldDefinition()) == 1);
}

TEST_CASE("A heading that is being edited takes the look of its class too") {
  Formatted report;
  auto& total =
      dynamic_cast<RDTextObject&>(*report.crossTab.GetDefinition().GetAt(Axis::Rows, 0)->GetTotal());
  // The colour the heading has before the edit is also the one asked for later. A command that
  // looked only at the object would find nothing to change, and the red from the editor would come
  // in when the edit ends.
  const Color wanted = total.GetTextColourAt(0);
  CWnd window;
  must(total.BeginInPlaceEdit(window));
  RDRichTextDocument& editor = *total.GetEngineDocument();
  editor.SelectAll();
  editor.SetTextColor(kColours[0]);
  CHECK(report.format([&](VCrossTabDescription& description) {
    // One entry covers the grand total alone, and it sets nothing but the colour of the text.
    description.formats.headings.rows = {{.hasTotal = true, .total = {.fontColour = wanted}}};
  }) == 0);
  total.EndInPlaceEdit();
  CHECK(total.GetTextColourAt(0) == wanted);
}

TEST_CASE("Formatting is undone in one step") {
  Formatted report;
  const std::string before = report.stored();
  CHECK(report.format([&](VCrossTabDescription& description) {
    // Country, Name, Date, Id become Date, Name, Country, Id, and then lose the Id. Groups,
    // summaries, options and formats all change in this one command.
    std::swap(description.groups.rows[0], description.groups.rows[2]);
    description.groups.rows.pop_back();
    description.groups.columns.push_back({.options = RDGroupOptions(&report.field("Customers.Country"))});
    description.summaries.emplace_back(&report.field("Orders.Quantity"), vrSTMaximum);
    description.options.indentRowLabels = true;
    ObjectInGridFmtOptions large;
    // The large font makes the grid grow, so the section has to grow with it to pass the check of
    // its height below.
    large.font = {.mask = CFM_SIZE, .size = 600};
    large.alignment = vrHorCenterAlign;
    description.formats.cells.assign(9, large);
  }) == 0);
  const RDCrossTabDefinition& definition = report.crossTab.GetDefinition();
  // GetGroupOptions() counts the groups without the grand total, so index 0 is the first group
  // here. GetCount() includes the total: two column groups make 3.
  CHECK(definition.GetGroupOptions(Axis::Rows, 0)->GetConditionField() == &report.field("Orders.Date"));
  CHECK(definition.GetCount(Axis::Columns) == 3);
  CHECK(report.crossTab.GetFullRect().bottom <= report.details().GetHeight());
  const std::string after = report.stored();
  CHECK(report.document().Undo() == 0);
  CHECK(report.stored() == before);
  CHECK(report.document().Redo() == 0);
  CHECK(report.stored() == after);
}

TEST_CASE("Nothing is stored of groups that pages have shown before they were undone") {
  Formatted report;
  PageWords words;
  // Counts just the formula fields that would be stored with the report. Others may exist without
  // being counted.
  const auto storedFormulas = [&] {
    return std::ranges::count_if(report.fields().GetFields(FieldKind::Formula),
                                 [](const RDFieldDefinition* field) { return IsStoredField(*field); });
  };
  // The answer has to be ready before the first pages are made, since making them brings up this
  // message.
  DialogScript::answer("from the file \"Customers\" cannot be linked", IDOK);  // They have no link.
  words.ofReport(report.document());
  CHECK(DialogScript::failures() == "");
  // Taken after the first pages, so that whatever making pages may leave in the report is in both
  // texts.
  const std::string before = report.stored();
  const auto formulas = storedFormulas();
  CHECK(report.format([&](VCrossTabDescription& description) {
    description.groups.rows.push_back({.options = RDGroupOptions(&report.field("Orders.Amount"))});
    description.groups.columns.push_back({.options = RDGroupOptions(&report.field("Customers.Country"))});
  }) == 0);
  // Each of the two new groups brings one stored formula with it.
  CHECK(storedFormulas() == formulas + 2);
  // Pages are made while the new groups exist, so that the undo also meets what showing them has
  // created.
  words.ofReport(report.document());
  CHECK(report.document().Undo() == 0);
  CHECK(storedFormulas() == formulas);
  // Pages are made once more without the groups, and this must not bring anything of them back
  // into the stored text.
  words.ofReport(report.document());
  CHECK(report.stored() == before);
}

TEST_CASE("Summaries that become equal are one field, and stay so after undo and redo") {
  Formatted report;
  CHECK(report.format([&](VCrossTabDescription& description) {
    description.summaries.emplace_back(&report.field("Orders.Amount"), vrSTMaximum);
  }) == 0);
  // Turns the sum into a second maximum of the same field. Both places in the list remain, so the
  // count stays 2, but they now share one field definition.
  CHECK(report.format([](VCrossTabDescription& description) {
    description.summaries[0].operation = vrSTMaximum;
  }) == 0);
  const RDCrossTabDefinition& definition = report.crossTab.GetDefinition();
  CHECK(definition.GetSummaryCount() == 2);
  CHECK(definition.GetSummaryField(0) == definition.GetSummaryField(1));
  const std::string after = report.stored();
  CHECK(report.document().Undo() == 0);
  CHECK(report.document().Redo() == 0);
  CHECK(report.stored() == after);
}

TEST_CASE("Of two equal summaries one changes alone, and keeps its objects") {
  Formatted report;
  CHECK(report.format([](VCrossTabDescription& description) {
    description.summaries.push_back(description.summaries[0]);
  }) == 0);
  const RDCrossTabDefinition& definition = report.crossTab.GetDefinition();
  // Objects in a cell stand in the order of the summaries, so index 1 belongs to the second one.
  // The pointer is kept to show later that the object was changed and not replaced.
  const RDReportObject* second = definition.GetCellAt(0)->GetObjectAt(1);
  const std::string before = report.stored();
  CHECK(report.format([](VCrossTabDescription& description) {
    // Both entries share a field until now. The change must give the second one a field of its own
    // and leave the first a sum.
    description.summaries[1].operation = vrSTMaximum;
  }) == 0);
  CHECK(definition.GetSummaryField(0)->GetDescriptiveName() == "Sum of Orders.Amount");
  CHECK(definition.GetSummaryField(1)->GetDescriptiveName() == "Max of Orders.Amount");
  CHECK(definition.GetCellAt(0)->GetObjectAt(1) == second);
  CHECK(report.document().Undo() == 0);
  CHECK(report.stored() == before);
}

// The new entries go in front and use the same fields as the old ones. Matching by field alone
// would hand them the existing objects, so the test follows the pointers: the sum moves from index
// 0 to 1 and the country's label from 1 to 2.
TEST_CASE("A new group or summary leaves the objects of another one of its field alone") {
  Formatted report;
  const RDCrossTabDefinition& definition = report.crossTab.GetDefinition();
  const RDReportObject *sum = definition.GetCellAt(0)->GetObjectAt(0),
                       *country = definition.GetAt(Axis::Rows, 1)->GetLabel();
  CHECK(report.format([&](VCrossTabDescription& description) {
    description.summaries.emplace(description.summaries.begin(), &report.field("Orders.Amount"), vrSTCount);
    auto& rows = description.groups.rows;
    rows.insert(rows.begin(),
                {.options = RDGroupOptions(&report.field("Customers.Country"), 0, vrAscendingOrder),
                 .alias = "Region"});
  }) == 0);
  CHECK(definition.GetCellAt(0)->GetObjectAt(1) == sum);
  CHECK(definition.GetAt(Axis::Rows, 2)->GetLabel() == country);
}

TEST_CASE("A sum has its room also where a count stood") {
  Formatted report;
  const auto width = [&] {
    return report.crossTab.GetDefinition().GetCellAt(0)->GetObjectAt(0)->GetWidth();
  };
  const int32_t ofSum = width();
  // The sum is removed by a command of its own, so that the count comes in as a new summary with
  // its own width and not as a change of the sum.
  CHECK(report.format([](VCrossTabDescription& description) { description.summaries.clear(); }) == 0);
  CHECK(report.format([&](VCrossTabDescription& description) {
    description.summaries.emplace_back(&report.field("Orders.Amount"), vrSTCount);
  }) == 0);
  CHECK(width() < ofSum);
  const std::string before = report.stored();
  CHECK(report.format(
            [](VCrossTabDescription& description) { description.summaries[0].operation = vrSTSum; }) == 0);
  // The object was made for the narrower count and has to widen again when its operation changes.
  CHECK(width() == ofSum);
  CHECK(report.document().Undo() == 0);
  CHECK(report.stored() == before);
}

TEST_CASE("Values have the decimals that their new summary needs") {
  const struct {
    const char* what;
    VRSummaryType before, now;
    bool standsTwice;  // Then it leaves the field that it shared.
    int16_t decimals;
  } cases[] = {
      {"a count of amounts", vrSTMaximum, vrSTCount, true, 0},
      {"an average of whole numbers", vrSTSum, vrSTAverage, false, 2},
      {"a sum of whole numbers", vrSTAverage, vrSTSum, false, 0},
  };
  for (const auto& [what, before, now, standsTwice, decimals] : cases) {
    CAPTURE(what);
    Formatted report;
    // Marks the discount as a column of whole numbers before any summary uses it, as the expected
    // decimals depend on that.
    report.database().changeColumn(
        "Orders.Discount", [](FieldDescription& column) { column.driverWord2 = kColumnOfWholeNumbers; });
    RDFieldDefinition& field = report.field(standsTwice ? "Orders.Amount" : "Orders.Discount");
    CHECK(report.format([&](VCrossTabDescription& description) {
      // Two equal summaries share one field. As only the last is changed below, the shared field
      // must not simply be altered.
      description.summaries.assign(standsTwice ? 2 : 1, {&field, before});
    }) == 0);
    CHECK(report.format(
              [&](VCrossTabDescription& description) { description.summaries.back().operation = now; }) == 0);
    const RDCrossTabDefinition& definition = report.crossTab.GetDefinition();
    for (size_t i = 0; i < definition.GetCellCount(); ++i) {
      const RDGridCell& cell = *definition.GetCellAt(i);
      // The last object of a cell belongs to the last summary, the one that was changed, whether
      // there are one or two.
      const RDFieldObject& shown = *cell.GetObjectAt(cell.GetObjectCount() - 1);
      CHECK(shown.GetFieldFormat()->number->decimalPlaces == decimals);
    }
  }
}

TEST_CASE("Formulas follow a group's new name, and get the old one back") {
  Formatted report;
  const auto value = [&] {
    return report.crossTab.GetDefinition().GetCellAt(0)->GetObjectAt(0);
  };
  const auto rename = [&](const char* alias) {
    return report.format(
        [&](VCrossTabDescription& description) { description.groups.rows[0].alias = alias; });
  };
  // Reads the formula through the object each time, since a renaming may put another formula in
  // the place of the first.
  const auto text = [&] {
    return value()->GetObjectFormat()->GetFormula(ObjectAttribute::Suppress)->GetFormulaText();
  };
  // The group gets its name first, because the formula below refers to it by that name.
  CHECK(rename("Land") == 0);
  {
    // The format is copied, changed and set again. This goes past the commands, so the undos below
    // do not take the formula away.
    RDReportObjectFormat format = *value()->GetObjectFormat();
    format.SetFormula(
        ObjectAttribute::Suppress,
        &report.addFormula(std::string(kUnnamedFormula), "GridRowColumnValue (\"Land\") = \"x\"",
                           {.kind = FLFormulaKind::Format,
                            .formatAttribute = kFlagAttribute,
                            .currentFieldValue = value()->GetFieldDefinition(),
                            .ownerObject = value()}));
    must(value()->SetObjectFormat(format));
  }
  CHECK(report.format([&](VCrossTabDescription& description) {
    description.formats.cells.assign(9, {.alignment = vrHorCenterAlign});
  }) == 0);
  const std::string before = report.stored();
  // The second name starts again from "Land" after an undo, so a renaming has to work on formulas
  // that have been through one before.
  for (const char* name :
       {"Staat", "Heimat"}) {  // The formulas of the first renaming have lost their object.
    CHECK(rename(name) == 0);
    CHECK(text() == "GridRowColumnValue (\"" + std::string(name) + "\") = \"x\"");
    CHECK(report.document().Undo() == 0);
    CHECK(text() == "GridRowColumnValue (\"Land\") = \"x\"");
  }
  CHECK(report.stored() == before);
}

TEST_CASE("A new cross-tab is as large as its parts, and comes back after undo") {
  EditedReport report(EditedKind::New);
  VCrossTabDescription description;
  description.groups.rows.push_back({.options = RDGroupOptions(&report.field("Customers.Country"))});
  description.summaries.emplace_back(&report.field("Orders.Amount"), vrSTSum);
  description.formats.headings.rows.assign(3, {true, true, filledWith(kColours[0]), filledWith(kColours[1])});
  // Takes the description by reference, so the last call sees the summary that is added further
  // down. The rectangle is only 10 by 10: its corner gives the position, while the size has to
  // come from the parts.
  auto insert = [&] {
    return report.document().SubmitCommand(std::make_unique<InsertCrossTabCommand>(
        report.document(), description, report.details(), Rect{100, 50, 110, 60}));
  };
  CHECK(insert() == 0);
  const auto& crossTab = dynamic_cast<RDCrossTabObject&>(*report.details().GetObjects()[0]);
  CHECK(crossTab.GetPosition() == Point{100, 50});
  CHECK(crossTab.GetWidth() > 1000);
  // The three heading classes are alike, with red for totals and green for labels, so the letter
  // tells which of the two looks was used.
  CHECK(letterOf(*crossTab.GetDefinition().GetAt(Axis::Rows, 0)->GetTotal()) == 'r');
  CHECK(letterOf(*crossTab.GetDefinition().GetAt(Axis::Rows, 1)->GetLabel()) == 'g');
  const std::string inserted = report.stored();
  CHECK(report.document().Undo() == 0);
  CHECK(report.details().GetObjects().IsEmpty());
  CHECK(report.document().Redo() == 0);
  CHECK(report.stored() == inserted);

  // An entry without a field makes the command fail, and the section must then hold just the
  // cross-tab that the redo brought back.
  description.summaries.emplace_back();  // It summarises nothing.
  CHECK(insert() != 0);
  CHECK(report.details().GetObjects().GetSize() == 1);
}

TEST_CASE("The rows of a new cross-tab have room for their headings") {
  EditedReport report(EditedKind::New);
  VCrossTabDescription description;
  description.groups.rows.push_back({.options = RDGroupOptions(&report.field("Customers.Country"))});
  description.summaries.emplace_back(&report.field("Orders.Amount"), vrSTSum);
  // The two flags say that the entry has a look for the total and one for the label. Both get the
  // same large font.
  GridStyleEntry large{true, true};
  large.total.font = large.label.font = FontKey{.face = "Arial", .size = 600}.toCharFormat();
  description.formats.headings.rows.assign(3, large);
  // The next line takes the first object of the section, which exists only if the insertion went
  // well. The empty rectangle gives no height, so it has to come from the font.
  REQUIRE(report.document().SubmitCommand(std::make_unique<InsertCrossTabCommand>(
              report.document(), description, report.details(), Rect{})) == 0);
  const auto& crossTab = dynamic_cast<RDCrossTabObject&>(*report.details().GetObjects()[0]);
  const RDCrossTabDefinition& definition = crossTab.GetDefinition();
  CHECK(definition.GetAt(Axis::Rows, 0)->GetTotal()->GetHeight() >= 600);
  CHECK(definition.GetAt(Axis::Rows, 1)->GetLabel()->GetHeight() >= 600);
}
