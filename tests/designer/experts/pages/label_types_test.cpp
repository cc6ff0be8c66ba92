/*
 * Checks how the text of a label file is read into label types, and that the sheets supplied with
 * the library agree with their own names. The first two tests pass text straight to
 * ReadMailingLabelTypes, while the last loads the supplied types and works out from paper, margins
 * and gaps how many labels fit.
 */
#include "designer/experts/pages/label_types.h"

#include "platform/base/types.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

std::string namesOf(std::string_view file) {
  std::string names;
  for (const MailingLabelType& type : ReadMailingLabelTypes(file))
    names += GetLabelDisplayName(type.label) + "|";
  return names;
}

// How many labels of a length fit into the room, with a gap between them.
int32_t countWithin(int32_t room, int32_t length, int32_t gap) {
  // The last label needs no gap behind it, so one gap is added to the room: 100 with labels of 30
  // and gaps of 5 gives 105 / 35 = 3.
  return (room + gap) / (length + gap);
}

}  // namespace

TEST_CASE("A line of the label file gives names, margins, size and gaps") {
  // The numbers are points in the order top, left, bottom, right, width, height and gaps, and
  // become twentieths: 13.5 gives 270, and 72.06 gives 1441 with the fraction cut off. Words
  // outside the quotes are passed over.
  const auto types = ReadMailingLabelTypes(
      "Comment \"A\" \"B\" 1 2 3 4 5 6 7 8\n\n"
      "\"Small\" and \"21\" 36 13.5 37 14 189 72.06 9 0 \r\n");
  REQUIRE(types.size() == 1);
  CHECK(types[0].margins == PageMargins{.left = 270, .right = 280, .top = 720, .bottom = 740});
  CHECK(types[0].label == SectionLayoutRecord{.labelName = "Small",
                                              .labelText = "21",
                                              .width = 3780,
                                              .height = 1441,
                                              .horizontalGap = 180,
                                              .verticalGap = 0,
                                              .printingDirection = 1});
}

TEST_CASE("The label types before the first damaged line are offered") {
  // Every case puts its line between "First" and "Last". If "Last" is still listed, the line was
  // taken or skipped; if not, reading stopped there. Names of 80 characters and overlong lines are
  // only skipped.
  const std::string good = " 36 13.5 36 13.5 189 72 9 0\n", last = "\"Last\" \"\"" + good;
  const struct {
    std::string line, names;
  } cases[] = {
      {"# a comment\n", "First (1)|Last|"},
      {"\"No second name\" \"\"" + good, "First (1)|No second name|Last|"},
      {"\"" + std::string(79, 'n') + "\" \"\"" + good, "First (1)|" + std::string(79, 'n') + "|Last|"},
      {"\"" + std::string(80, 'n') + "\" \"\"" + good, "First (1)|Last|"},  // too long
      {"\"Long\" \"\"" + std::string(640, ' ') + good, "First (1)|Last|"},
      {"\"A quote is missing\" \"" + good, "First (1)|"},
      {"\"A number is missing\" \"\" 36 13.5 36 13.5 189 72 9\n", "First (1)|"},
      {"\"No number\" \"\" 36 13.5 36 13.5 nan 72 9 0\n", "First (1)|"},
      {"\"Below zero\" \"\" 36 13.5 36 13.5 189 72 -9 0\n", "First (1)|"},
      {"\"Beyond all paper\" \"\" 36 13.5 36 13.5 1e99 72 9 0\n", "First (1)|"},
  };
  for (auto& c : cases) {
    CAPTURE(c.line);
    CHECK(namesOf("\"First\" \"1\"" + good + c.line + last) == c.names);
  }
  CHECK(namesOf("") == "");
}

TEST_CASE("As many labels as their name says fit on the sheets that come with the library") {
  const std::vector<MailingLabelType> types = LoadMailingLabelTypes();
  CHECK(types.size() == 40);
  for (const auto& [margins, label] : types) {
    CAPTURE(GetLabelDisplayName(label));
    const bool isA4 = label.labelText.starts_with("A4, ");
    const Size paper = isA4 ? Size{11907, 16839} : Size{12240, 15840};
    // For example, a Letter sheet with side margins of 270, labels 3780 wide and gaps of 180 holds
    // (11700 + 180) / 3960 = 3 across.
    const int32_t across =
        countWithin(paper.cx - margins.left - margins.right, label.width, label.horizontalGap);
    const int32_t down =
        countWithin(paper.cy - margins.top - margins.bottom, label.height, label.verticalGap);
    const std::string count = std::to_string(across * down);
    CHECK(label.labelText == (isA4 ? "A4, " : "Letter, ") + count + (count == "1" ? " label" : " labels"));
  }
}
