/*
 * Checks how many labels fit on a page, across and down, using the paper size of the test report's
 * printer. The margins are worked out backwards from the room that a case wants, so the expected
 * counts hold for any paper. The second test takes the heights of other sections off that room.
 */
#include "designer/controls/label_count.h"

#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("how many labels fit between the margins") {
  TestReport report;
  const Size paper = report.definition().GetPrinter()->GetPaperSize();
  // n labels need n * label + (n - 1) * gap: 3 * 3000 + 2 * 100 is just 9200. A label of size 0
  // counts as one, and a gap that cancels the label's size gives 0.
  const struct {
    int32_t room, label, gap, count;
  } cases[] = {
      {9000, 3000, 0, 3},   {9000, 3000, 1, 2}, {9200, 3000, 100, 3},  // There is no gap behind the last one.
      {-500, 3000, 100, 0}, {-500, 0, 100, 1},  {9000, 100, -100, 0},
  };
  for (auto& c : cases) {
    CAPTURE(c.room);
    const PageMargins margins{
        .left = 100, .right = paper.cx - 100 - c.room, .top = paper.cy - c.room, .bottom = 0};
    const SectionLayoutRecord across{.width = c.label, .horizontalGap = c.gap};
    const SectionLayoutRecord down{.height = c.label, .verticalGap = c.gap};
    CHECK(CountLabelsAcross(report.definition(), margins, across) == c.count);
    CHECK(CountLabelsDown(report.definition(), margins, down, true) == c.count);
  }
}

TEST_CASE("printed sections other than the details take room from the labels") {
  TestReport report;
  RDReportDefinition& definition = report.definition();
  for (RDSection* section : definition.GetSections()) section->SetHeight(1000);
  CHECK(PageSectionsHeight(definition) == 4000);

  RDSection& header = *definition.GetSection(AreaKind::Page);
  RDSectionOptions suppressed = header.GetSectionOptions();
  suppressed.edit().suppress = true;
  header.SetSectionOptions(suppressed);
  CHECK(PageSectionsHeight(definition) == 3000);

  // The margins leave 9000. The three sections still printed take 3000, and 6000 holds three
  // labels of 2000.
  const PageMargins margins{0, 0, definition.GetPrinter()->GetPaperSize().cy - 9000, 0};
  CHECK(CountLabelsDown(definition, margins, {.height = 2000}, false) == 3);
}
