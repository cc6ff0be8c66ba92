/*
 * Checks the ready-made styles for grids: how they look, what they set, and that they can be
 * undone. A style is applied to a description of a cross-tab or to the options of an OLAP grid,
 * never to the report's own object. For a report, the description is filled from the existing
 * cross-tab, changed, and submitted as a command to the document. The stored form of the report is
 * then compared before and after undo and redo.
 */
#include "designer/grids/grid_styles.h"

#include "designer/grids/grid_style_sample.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "framework/options/options_store.h"
#include "platform/draw/dc.h"
#include "support/cross_tab.h"
#include "support/dialog_look.h"
#include "support/edits/edited_report.h"
#include "support/region.h"

using namespace vr;

TEST_CASE("All grid styles as one picture") {
  constexpr Size kPlace{500, 230};
  constexpr int kAcross = 3, kTitle = 24, kGap = 8;
  auto all = std::make_shared<Bitmap>(kPlace.cx * kAcross, kPlace.cy * kGridStyleCount / kAcross);
  CDC dc = CDC::onBitmap(all);
  for (int style = 0; style < kGridStyleCount; ++style) {
    // Three places to a row: style 4 is in column 1 of row 1, so its title starts at 508, 238. The
    // sample below it is 484 by 190, which is the place without its gaps and the title.
    const Point at{style % kAcross * kPlace.cx + kGap, style / kAcross * kPlace.cy + kGap};
    const Rect sample{0, 0, kPlace.cx - 2 * kGap, kPlace.cy - 2 * kGap - kTitle};
    const std::shared_ptr<Bitmap> picture = pictureOfGridStyle(style, sample.size());
    REQUIRE(picture);
    dc.TextOut(at, nameOfGridStyle(style));
    dc.DrawBitmap(*picture, sample.moved({at.x, at.y + kTitle}), sample);
  }
  writeLook(*all, "grid-styles");
  // A sample without an area gives no picture instead of an empty one.
  CHECK(!pictureOfGridStyle(0, {0, 0}));
}

TEST_CASE("A style replaces all that another one has set") {
  TestReport report;
  // Starts from a new description with three groups on each axis and applies the given styles one
  // after the other.
  const auto styled = [&](std::initializer_list<int> styles) {
    VCrossTabDescription grid;
    for (Axis axis : kAxes) grid.groups[axis].resize(3);
    grid.options.keepColumnsTogether = false;  // belongs to no style
    for (int style : styles) applyGridStyle(style, report.definition().GetFontManager(), grid);
    return grid;
  };
  const auto colours = [](const VCrossTabDescription& grid) {
    std::vector<Color> all;
    for (Axis axis : kAxes)
      for (const VCrossTabGroupDescription& group : grid.groups[axis]) all.push_back(group.colour);
    return all;
  };
  for (int style = 0; style < kGridStyleCount; ++style) {
    CAPTURE(nameOfGridStyle(style));
    // The same style is applied once on its own and once over another style, seven further on and
    // wrapped round at the end. If it left out a setting that the other one had made, the two
    // results would differ.
    const VCrossTabDescription once = styled({style}), later = styled({(style + 7) % kGridStyleCount, style});
    // The cast compares just the settings, without the groups. Their colours are therefore
    // compared on their own below.
    CHECK(static_cast<const CrossTabSettings&>(once) == later);
    CHECK(colours(once) == colours(later));
    CHECK(!once.options.keepColumnsTogether);
  }
}

TEST_CASE("An OLAP grid takes the same styles, and its outermost level the colour of the grand total") {
  TestReport report;
  for (int style = 0; style <= kCustomGridStyle; ++style) {
    CAPTURE(nameOfGridStyle(style));
    VCrossTabDescription crossTab;
    OLAPGridOptions grid;
    for (Axis axis : kAxes) {
      crossTab.groups[axis].resize(3);
      // The cross-tab has three groups, the OLAP grid four levels for the same styles: level 0
      // takes the place of the grand total.
      grid.colours[axis].assign(4, kNoColour);
      grid.SetColour(axis, 3, rgb(1, 2, 3));  // by hand
    }
    applyGridStyle(style, report.definition().GetFontManager(), crossTab);
    applyGridStyle(style, report.definition().GetFontManager(), grid);
    CHECK(grid.style == crossTab.options);
    CHECK(grid.formats == crossTab.formats);
    CHECK(grid.showCellMargins == crossTab.showCellMargins);
    // On the outermost level label and total have the same border. A style without headings has
    // nothing to compare.
    for (const auto& headings : {grid.formats.headings.rows, grid.formats.headings.columns})
      if (!headings.empty()) CHECK(headings[0].label.border == headings[0].total.border);
    for (Axis axis : kAxes) {
      // Expected are the grand total's colour and then those of the three groups, from the outside
      // inwards, which makes four.
      std::vector<Color> colours{crossTab.grandTotalColour[axis]};
      for (const VCrossTabGroupDescription& group : crossTab.groups[axis]) colours.push_back(group.colour);
      // "Custom" leaves alone what was set by hand on the innermost level; the other styles have
      // to replace it.
      if (style == kCustomGridStyle) colours.back() = rgb(1, 2, 3);
      CHECK(grid.colours[axis] == colours);
    }
  }
}

TEST_CASE("Every style can be applied, undone and redone") {
  EditedReport report(EditedKind::New);
  const RDCrossTabObject& crossTab =
      addCrossTab(report.details(), {.rows = {"Customers.Country", "Customers.Name"},
                                     .columns = {"Orders.Shipped", "Orders.Date"},
                                     .summaries = {"Orders.Amount"}});
  // The description is gone when this returns, before the report is stored again.
  const auto apply = [&](int style) {
    VCrossTabDescription grid;  // has fields of its own, which would be stored with the report
    crossTab.GetDefinition().Describe(grid);
    applyGridStyle(style, report.definition().GetFontManager(), grid);
    return report.document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, grid));
  };
  const std::string before = report.stored();
  for (int style = 0; style < kGridStyleCount; ++style) {
    CAPTURE(nameOfGridStyle(style));
    REQUIRE(apply(style) == 0);
    const std::string after = report.stored();
    // Also shows that no style equals the look of a new cross-tab, for which undo would prove
    // nothing.
    CHECK(after != before);
    REQUIRE(report.document().Undo() == 0);
    CHECK(report.stored() == before);
    REQUIRE(report.document().Redo() == 0);
    CHECK(report.stored() == after);
    // Takes the style back once more, so that the next one starts from the same report.
    REQUIRE(report.document().Undo() == 0);
  }
}

TEST_CASE("A cross-tab that was inserted, extended, turned and styled is undone and redone step by step") {
  EditedReport report(EditedKind::New);
  const auto group = [&](const char* field) {
    return VCrossTabGroupDescription{.options = RDGroupOptions(&report.field(field))};
  };
  const std::function<void(VCrossTabDescription&)> steps[] = {
      [&](VCrossTabDescription& grid) {  // a new one
        grid.groups.rows.push_back(group("Customers.Country"));
        grid.summaries.emplace_back(&report.field("Orders.Amount"), vrSTSum);
      },
      [&](VCrossTabDescription& grid) {
        grid.groups.rows.push_back(group("Customers.Name"));
        grid.groups.columns.push_back(group("Orders.Date"));
        grid.summaries.emplace_back(&report.field("Orders.Quantity"), vrSTMaximum);
      },
      [](VCrossTabDescription& grid) { std::swap(grid.groups.rows[0], grid.groups.rows[1]); },
      [](VCrossTabDescription& grid) { grid.groups.Transpose(); },
      [&](VCrossTabDescription& grid) { applyGridStyle(9, report.definition().GetFontManager(), grid); },
  };
  // The first step finds an empty section and inserts a cross-tab. Later ones describe the one
  // that is there, change the description and format the cross-tab with it. It is looked up again
  // for each step, so no reference is kept over a command.
  const auto take = [&](const auto& step) {
    VCrossTabDescription grid;  // has fields of its own, which would be stored with the report
    if (report.details().GetObjects().IsEmpty()) {
      step(grid);
      return report.document().SubmitCommand(std::make_unique<InsertCrossTabCommand>(
          report.document(), grid, report.details(), Rect{100, 50, 110, 60}));
    }
    const auto& crossTab = dynamic_cast<RDCrossTabObject&>(*report.details().GetObjects()[0]);
    crossTab.GetDefinition().Describe(grid);
    step(grid);
    return report.document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, grid));
  };
  // Holds one state more than there are steps: stored[i] is the report before step i, and stored[i
  // + 1] the one after it.
  std::vector<std::string> stored{report.stored()};
  for (const auto& step : steps) {
    REQUIRE(take(step) == 0);
    // A step that changed nothing would make the comparisons below meaningless.
    CHECK(report.stored() != stored.back());
    stored.push_back(report.stored());
  }
  // Counts down from the last step. With five steps the first undo has i = 4 and must give
  // stored[4], the state before the styling.
  for (size_t i = std::size(steps); i-- > 0;) {
    CAPTURE(i);
    REQUIRE(report.document().Undo() == 0);
    CHECK(report.stored() == stored[i]);
  }
  // Goes forward again through the same states, so redo must also work after everything has been
  // undone.
  for (size_t i = 0; i < std::size(steps); ++i) {
    CAPTURE(i);
    REQUIRE(report.document().Redo() == 0);
    CHECK(report.stored() == stored[i + 1]);
  }
}

TEST_CASE("On a Japanese system styles leave the faces alone") {
  const struct {
    const char *region, *face;
  } cases[] = {{"de_DE", "Verdana"}, {"ja_JP", GetNewObjectOptions().GetFontSlot(1)->Face.c_str()}};
  constexpr int kOldPhotograph = 10;
  TestReport report;
  for (auto& c : cases) {
    CAPTURE(c.region);
    // Lives for one round, so that each case runs under its own region.
    const UserRegion region(c.region);
    VCrossTabDescription grid;
    applyGridStyle(kOldPhotograph, report.definition().GetFontManager(), grid);
    const FontCharFormat& font = grid.formats.headings.rows.at(0).total.font;
    // On the Japanese system the face is the one that new objects have, while the size below is
    // that of the style in both cases.
    CHECK(font.faceName == c.face);
    CHECK(font.size == 280);
  }
}
