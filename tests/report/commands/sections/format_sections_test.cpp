/*
 * Submits FormatSectionsCommand with lists of actions, option items or a column layout, and checks
 * the report after the command and after Undo. Actions run in the order given, and each place
 * counts from what the earlier ones left. The whole list is one entry in the history, and an
 * action that fails takes back those before it. SectionsReport names the sections A, B and so on,
 * so an order reads as a string.
 */
#include "report/commands/sections/format_sections.h"

#include "report/commands/sections/sections_report.h"
#include "report/definition/change.h"

namespace vr {

using enum SectionAction::Kind;

TEST_CASE("actions on sections follow each other, and are one step of the history") {
  struct Action {
    SectionAction::Kind kind;
    int32_t place;
  };
  const struct {
    const char* what;
    std::vector<Action> actions;
    std::string order;
    int32_t moves;  // Moves of one section the same way are joined.
  } cases[] = {
      {"nothing", {}, "ABCD", 0},
      {"one section up", {{MoveUp, 3}, {MoveUp, 2}, {MoveUp, 1}}, "DABC", 1},
      {"one section down", {{MoveDown, 0}, {MoveDown, 1}}, "BCAD", 1},
      {"up and down again", {{MoveUp, 3}, {MoveDown, 2}}, "ABCD", 2},
      {"two sections", {{MoveUp, 3}, {MoveUp, 1}}, "BADC", 2},
      {"after others went", {{Delete, 0}, {MergeBelow, 1}, {MoveUp, 1}}, "CB", 3},
  };
  for (const auto& one : cases) {
    INFO(std::string(one.what));
    SectionsReport report(4);
    SectionFormatting wanted;
    // Places are not adjusted here: ABCD with {Delete, 0} is BCD, {MergeBelow, 1} joins D to C,
    // and {MoveUp, 1} then lifts C to give CB.
    for (auto [kind, place] : one.actions) wanted.actions.push_back({kind, &report.area(), place});
    must(report.submit<FormatSectionsCommand>(std::move(wanted)));
    CHECK(report.order() == one.order);
    // A deletion and a merge send this code as well, so the last case counts 3 with its one move.
    // In "one section up" D goes from place 3 to 0 in three actions, but is taken out once.
    CHECK(std::ranges::count(report.changes, int32_t(ChangeSectionRemoved)) == one.moves);
    CHECK(report.changes.back() == ChangeSections);
    CHECK(report.undoNames() == Names{"Format Sections"});
    must(report.document().Undo());
    CHECK(report.order() == "ABCD");
    must(report.document().Redo());
    CHECK(report.order() == one.order);
  }
}

TEST_CASE("moves in two areas are not joined") {
  SectionsReport report(3);
  RDArea& footers = report.definition().GetReportAreaPair()->GetFooterArea();
  for (int32_t i : {1, 2}) must(report.submit<InsertSectionCommand>(footers, i));
  const RDSection* second = footers.GetSections()[1];
  SectionFormatting wanted;
  // After the first action C stands at place 1 of the details, and the second action also says
  // MoveUp from 1. Only the area tells the two apart.
  wanted.actions = {{MoveUp, &report.area(), 2}, {MoveUp, &footers, 1}};
  must(report.submit<FormatSectionsCommand>(std::move(wanted)));
  CHECK(report.order() == "ACB");
  CHECK(footers.GetSections()[0] == second);
}

TEST_CASE("after an action that fails all is as before") {
  SectionsReport report(2);
  for (SectionAction::Kind kind : {SectionAction::Kind(5), MoveUp, Delete}) {
    SectionFormatting wanted;
    // The insertion succeeds first, so there is something to take back. It leaves three sections,
    // so place 3 is one past the end for Delete, and MoveUp has nowhere to go from 0.
    wanted.actions = {{InsertBelow, &report.area(), 0}, {kind, &report.area(), kind == Delete ? 3 : 0}};
    CHECK(report.submit<FormatSectionsCommand>(std::move(wanted)) == error::notSupported);
    CHECK(report.order() == "AB");
    CHECK(report.undoNames().empty());
  }
}

TEST_CASE("options reach the area, the section, or both") {
  SectionsReport report(1);
  RDSection& section = report.section(0);
  report.addField(report.field("Orders.Id"));
  auto both =
      std::make_unique<RDCombinedSectionOptions>(report.area().GetOptions(), section.GetDesignOptions());
  // With one section in the area, the page break is stored with the area, while the other two
  // options go to the section.
  both->edit().newPageAfter = both->edit().suppressIfBlank = true;
  both->edit().freeFormPlacement = false;
  SectionFormatting wanted;
  wanted.items.push_back({&report.area(), 0, std::move(both), true});
  must(report.submit<FormatSectionsCommand>(std::move(wanted)));
  CHECK(report.area().GetOptions()->newPageAfter);
  CHECK_FALSE(section.GetSectionOptions()->newPageAfter);
  CHECK(section.GetSectionOptions()->suppressIfBlank);
  CHECK_FALSE(section.GetSectionOptions()->freeFormPlacement);
  CHECK(section.GetGuidelineCount() > 0);
  must(report.document().Undo());
  CHECK_FALSE(report.area().GetOptions()->newPageAfter);
  CHECK(section.GetGuidelineCount() == 0);
}

TEST_CASE("details are laid out in columns") {
  using enum ReportKind;
  const SectionLayoutRecord narrow{.width = 3000};
  const struct {
    ReportKind before;
    bool columns;
    ReportKind after;
    int32_t width;
  } cases[] = {{Columnar, false, Columnar, 0},
               {Columnar, true, MultipleColumns, 3000},
               {MultipleColumns, true, MultipleColumns, 3000},
               {MultipleColumns, false, Columnar, 0},
               {Labels, true, Labels, 3000}};
  // The layout is passed in each case but kept only where columns are wanted; without them the
  // width stays or becomes 0. Labels keep their kind and just take the width.
  for (const auto& one : cases) {
    SectionsReport report(1);
    ReportSettings& settings = report.definition().settings;
    settings.kind = one.before;
    must(report.submit<FormatSectionsCommand>(
        SectionFormatting{.multipleColumns = one.columns, .layout = narrow}));
    CHECK(settings.kind == one.after);
    CHECK(settings.layout.width == one.width);
    must(report.document().Undo());
    CHECK(settings.kind == one.before);
    CHECK(settings.layout.width == 0);
  }
}

}  // namespace vr
