// Sections that come, go, change places or are merged, and what happens to their contents.
#include "report/bands/design_limits.h"
#include "report/commands/sections/merge_sections.h"
#include "report/commands/sections/section_visibility.h"
#include "report/commands/sections/sections_report.h"
#include "report/definition/change.h"
#include "text_ids.h"

namespace vr {

// The commands are all made up front, most of them for the same section B. Each must be undone
// before the next runs, and Undo has to put back the very same object, since MoveSectionCommand
// still refers to the B that was deleted one case earlier.
TEST_CASE("section commands have names for Undo, and tell what they change") {
  SectionsReport report(3);
  RDReportDocument& document = report.document();
  RDSection& second = report.section(1);
  const struct {
    const char* name;
    std::unique_ptr<QMCommand> command;
    std::string order;
    Codes told;
  } cases[] = {
      {"Insert Section",
       std::make_unique<InsertSectionCommand>(document, report.area(), 3),
       "ABC",
       {ChangeSections}},
      {"Delete Section",
       std::make_unique<DeleteSectionCommand>(document, second),
       "AC",
       {ChangeSectionRemoved}},
      {"Move Section",
       std::make_unique<MoveSectionCommand>(document, second, 0),
       "BAC",
       {ChangeSectionRemoved, ChangeSections}},
      {"Merge Section",
       std::make_unique<MergeSectionsCommand>(document, second, SectionMerging{}),
       "AB",
       {ChangeSectionHeight, ChangeSectionRemoved}},
      {"Show/Hide Section",
       std::make_unique<ShowHideSectionCommand>(document, second),
       "ABC",
       {ChangeSectionVisibility, ChangeSections}},
      {"Hide Sections",
       std::make_unique<AreaCommand>(document, textId::hideSections, report.area()),
       "ABC",
       {ChangeAreaOptions, ChangeGroups}},
  };
  for (const auto& one : cases) {
    INFO(std::string(one.name));
    // What the setup and the Undo of the round before have told must not count here.
    report.changes.clear();
    must(document.SubmitCommand(std::move(const_cast<std::unique_ptr<QMCommand>&>(one.command))));
    CHECK(report.undoNames() == Names{one.name});
    CHECK(report.changes == one.told);
    // Only the beginning is compared, since the inserted section stands fourth and may add a name
    // of its own.
    CHECK(report.order().starts_with(one.order));
    must(document.Undo());
    CHECK(report.order() == "ABC");
  }
}

// With two sections, 2 is the last place for an insertion and 1 the last for a move. The footer
// area of the details takes no section even at place 0, and the last section has nothing below it
// to merge with. Refused commands leave no entry in the history.
TEST_CASE("places outside of the area are refused") {
  SectionsReport report(2);
  RDSection& last = report.section(1);
  CHECK(report.submit<InsertSectionCommand>(report.area(), 3) == error::notSupported);
  CHECK(report.submit<InsertSectionCommand>(report.definition().GetDetailArea()->GetFooterArea(), 0) ==
        error::notSupported);
  CHECK(report.submit<MoveSectionCommand>(last, 2) == error::notSupported);
  CHECK(report.submit<MoveSectionCommand>(last, -1) == error::notSupported);
  CHECK(report.submit<MergeSectionsCommand>(last, SectionMerging{}) == error::notSupported);
  CHECK(report.undoNames().empty());
}

// Each box goes from y 50 in one section to y 300 in the same or a later one. If the end section
// is deleted or comes to stand above the start, the box is cut at the bottom of the section where
// it starts: with a box from A to B, moving A to place 1 gives BAC, and the end becomes A 1000. If
// the end moves down, as B does in ACB, it keeps its 300 and the box spans C too.
TEST_CASE("boxes end within the sections that are left to them") {
  const struct {
    const char* what;
    int32_t from, to;        // the box, from one section to another
    int32_t section, place;  // the section that moves, and where to; -1: it is deleted
    std::string end;
  } cases[] = {
      {"its end is deleted", 0, 1, 1, -1, "A 1000"},
      {"a section between is deleted", 0, 2, 1, -1, "C 300"},
      {"it begins below its end", 0, 1, 0, 1, "A 1000"},
      {"it ends above its start", 1, 2, 2, 0, "B 1000"},
      {"it gets longer", 0, 1, 1, 2, "B 300"},
      {"it moves as a whole", 0, 0, 0, 2, "A 300"},
  };
  for (const auto& one : cases) {
    INFO(std::string(one.what));
    SectionsReport report(3);
    RDDrawingObject& box = report.draw(one.from, {100, 50}, one.to, {900, 300});
    const std::string before = report.end(box);
    RDSection& section = report.section(one.section);
    must(one.place < 0 ? report.submit<DeleteSectionCommand>(section)
                       : report.submit<MoveSectionCommand>(section, one.place));
    CHECK(report.end(box) == one.end);
    CHECK(box.GetPosition() == Point{100, 50});
    must(report.document().Undo());
    CHECK(report.end(box) == before);
  }
}

TEST_CASE("a section that moves keeps its page breaks, and the other one too") {
  SectionsReport report(2);
  report.section(0).GetDesignOptions().edit().newPageBefore = true;
  report.section(1).GetDesignOptions().edit().freeFormPlacement = false;
  // Afterwards section(0) is B with its fixed placement and section(1) is A with its page break,
  // so the checks below use the new places.
  must(report.submit<MoveSectionCommand>(report.section(0), 1));
  CHECK(report.order() == "BA");
  CHECK_FALSE(report.area().GetOptions()->newPageBefore);
  CHECK_FALSE(report.section(0).GetSectionOptions()->freeFormPlacement);
  CHECK(report.section(1).GetSectionOptions()->newPageBefore);

  // A section that is left alone hands them to the area.
  must(report.submit<DeleteSectionCommand>(report.section(0)));
  // A is the only section now. Its page break goes to the area and its own flag is cleared, so
  // that the break is not held twice; Undo must reverse both.
  CHECK(report.area().GetOptions()->newPageBefore);
  CHECK_FALSE(report.section(0).GetSectionOptions()->newPageBefore);
  must(report.document().Undo());
  CHECK_FALSE(report.area().GetOptions()->newPageBefore);
  CHECK(report.section(1).GetSectionOptions()->newPageBefore);
}

TEST_CASE("a section with a subreport is gone for good") {
  SectionsReport report(2);
  report.addLinkedSubreport();
  report.section(1).GetDesignOptions().edit().freeFormPlacement = false;
  // This puts an entry in the history first, so the empty list at the end shows that the deletion
  // drops earlier steps too, not just its own.
  must(report.submit<ShowHideSectionCommand>(report.section(1)));
  must(report.submit<DeleteSectionCommand>(report.section(0)));
  CHECK(report.order() == "B");
  CHECK_FALSE(report.section(0).GetSectionOptions()->freeFormPlacement);
  CHECK(report.undoNames().empty());
}

TEST_CASE("merged sections keep their contents below each other") {
  SectionsReport report(2);
  RDSection &upper = report.section(0), &lower = report.section(1);
  RDFieldObject& moved = report.addField(report.field("Orders.Id"));
  report.draw(0, {100, 50}, 1, {900, 300});
  RDDrawingObject& inside = report.draw(1, {0, 100}, 1, {900, 400});
  RDDrawingObject& last = report.draw<RDLineObject>(1, {0, 500}, 1, {900, 500});
  report.hang(lower, 100);
  lower.AddGuideline(200, false);
  lower.GetDesignOptions().edit().underlaySection = true;
  must(moved.SetSection(&upper));

  // The second round merges the same sections again, so it relies on Undo having restored objects,
  // guidelines and options in full.
  for (bool takesOptions : {false, true}) {
    CAPTURE(takesOptions);
    must(report.submit<MergeSectionsCommand>(upper, SectionMerging{.takeLowerOptions = takesOptions}));
    CHECK(report.order() == "A");
    CHECK(upper.GetHeight() == 2000);
    CHECK(upper.GetSectionOptions()->underlaySection == takesOptions);
    // This box ended in B at 300. The contents of B go down by the 1000 twips of A, which makes
    // 1300.
    CHECK(report.end(static_cast<RDDrawingObject&>(*upper.GetObjects()[1])) == "A 1300");
    CHECK(upper.GetObjects()[2] == &inside);  // in the same drawing order
    CHECK(upper.GetObjects()[3] == &last);
    CHECK(inside.GetContentRect() == Rect{0, 1100, 900, 1400});
    CHECK(report.end(inside) == "A 1400");
    // The guidelines of the lower section come along with their objects: those at 100 and 200 are
    // now at 1100 and 1200.
    CHECK(upper.GetGuideline(0)->GetObjects() == std::vector<RDReportObject*>{&inside});
    CHECK(upper.GetGuideline(1)->GetPosition() == 1200);

    must(report.document().Undo());
    CHECK(report.order() == "AB");
    CHECK(report.section(1).GetObjects()[0] == &inside);
    CHECK(report.end(inside) == "B 400");
    CHECK(report.section(1).GetGuideline(0)->GetObjects() == std::vector<RDReportObject*>{&inside});
    CHECK(upper.GetGuidelineCount() == 0);
  }
}

TEST_CASE("sections that would be too high together are not merged") {
  SectionsReport report(2);
  RDSection &upper = report.section(0), &lower = report.section(1);
  RDDrawingObject& last = report.draw(1, {0, 500}, 1, {900, 900});
  // Together with the 1000 of the lower section this is one twip over the limit. With 1000 taken
  // off instead, the sum is exactly the limit and is accepted, and the bottom at 900 comes to lie
  // 100 above it.
  upper.SetHeight(kLongestDesignLength - 999);
  CHECK(report.submit<MergeSectionsCommand>(upper, SectionMerging{}) == error::notSupported);
  CHECK(report.order() == "AB");
  CHECK(lower.GetObjects()[0] == &last);
  upper.SetHeight(kLongestDesignLength - 1000);
  must(report.submit<MergeSectionsCommand>(upper, SectionMerging{}));
  CHECK(last.GetContentRect().bottom == kLongestDesignLength - 100);
}

}  // namespace vr
