// Conditional formulas of objects, on pages.
#include "engine/grids/cross_tab_definition.h"
#include "engine/grids/grid_cell.h"
#include "output/formatting/book.h"
#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/objects/formatted_field.h"
#include "output/formatting/objects/formatted_text.h"
#include "report/formats/font_colour.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"

using namespace vr;

// Each case is checked twice: first all pages read in order, then the last page alone after
// everything formatted was thrown away. A condition that ran twice for a record, or not at all on
// a page that nobody read, would shift n and hide other records.
TEST_CASE("A condition that counts does so once for each record, also behind a page that was only passed") {
  // The designs below are plain function pointers, so their lambdas can capture nothing. Static
  // storage is what lets them use this text and hideWhen.
  static const std::string kCount = "WhilePrintingRecords; NumberVar n; n := n + 1; ";
  static constexpr auto hideWhen = [](Book& b, std::string formula) {
    RDReportObject& item = *b.details().GetObjects()[0];
    RDReportObjectFormat format = *item.GetObjectFormat();
    format.SetFormula(ObjectAttribute::Suppress, b.report.conditional(kFlagAttribute, std::move(formula)));
    must(item.SetObjectFormat(format));
  };
  const struct {
    void (*design)(Book&);
    const char* pages;
  } cases[] = {
      {[](Book& b) { hideWhen(b, kCount + "n > 4"); }, "A a1 a2 a3 | /A B b1 | /B C | /C"},
      {[](Book& b) {
         // Here the condition counts through another formula. The records a1 to c1 get the numbers
         // 1 to 8, so a2, b1, b3 and c1 are hidden, while their sections still take a line of the
         // page.
         b.report.addFormula("Count", kCount + "n");
         hideWhen(b, "{@Count} mod 2 = 0");
       },
       "A a1 a3 | /A B b2 | b4 /B C | /C"},
      {[](Book& b) {
         auto& item = static_cast<RDFieldObject&>(*b.details().GetObjects()[0]);
         RDFontColour look = *item.GetFontColour();
         // The colour is 0 whatever n is; the formula is here for its counting.
         look.SetFormula(FontAttribute::Colour, b.report.conditional(kNumberAttribute, kCount + "0"));
         must(item.SetFontColour(look));
         // Suppression is decided before the colour, so it sees the count of the records before:
         // a2 meets n = 1, b2 meets 4 and c1 meets 7. The colour formula has to run for a hidden
         // object too, or n would stay at 1 and hide all that follows.
         hideWhen(b, "WhilePrintingRecords; NumberVar n; n mod 3 = 1");
       },
       "A a1 a3 | /A B b1 | b3 b4 /B C | /C"},
      {[](Book& b) {  // The text of the second record goes on at the next page.
         b.showNotes(b.details(), false);
         // The second record, a2, is number 2 and hidden, while its text fills one page and leaves
         // the 5 for the next. Counting again for that rest would make a3 number 4 and hide it.
         hideWhen(b, kCount + "n mod 2 = 0");
       },
       "A a1 | 1 2 3 4 | 5 a3 /A B | b2 b4 | /B C /C"},
      {[](Book& b) {  // Each cell of a cross-tab counts.
         b.paper.cy = 10 * Book::kLine;
         RDSection& first = b.section(AreaKind::Report, true);
         RDCrossTabDefinition& grid =
             addCrossTab(first, {.rows = {"T.Group"}, .summaries = {{"T.Amount"}}}).GetDefinition();
         // Only the cell of the three groups gets the formula, not the one of the grand total, so
         // each footer behind the grid shows 3.
         auto& cell = static_cast<RDFieldObject&>(*grid.GetInnermostCell()->GetObjectAt(0));
         RDFontColour look = *cell.GetFontColour();
         look.SetFormula(FontAttribute::Colour, b.report.conditional(kNumberAttribute, kCount + "0"));
         must(look.SetOwnerObject(&cell));
         must(cell.SetFontColour(look));
         b.show(b.footer(), "WhilePrintingRecords; NumberVar n; ToText (n, 0)");
       },
       "6 22 8 36 Total C B A Total A | a1 a2 a3 /A 3 B b1 b2 b3 b4 /B 3 | C c1 /C 3"},
  };
  for (auto& c : cases) {
    Book book({"a1", "a2", "a3", "b1", "b2", "b3", "b4", "c1"}, "1\r\n2\r\n3\r\n4\r\n5");
    // Set before the design runs, so that a case can still choose another height, as the one with
    // the cross-tab does.
    book.paper.cy = 4 * Book::kLine;
    c.design(book);
    const std::string pages = book.read();
    CHECK(pages == c.pages);
    // With the states gone as well, the count has to be built up again from the first page.
    book.report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
    // A number past the end gives the last page, and the pages before it are passed without being
    // read.
    CHECK(pages.ends_with("| " + book.wordsOf(*book.page(99))));
  }
}

TEST_CASE("Conditions that ask for a value follow it when it gets another type") {
  // The amount is only the day of the month, so the year is 2024 both for this date with a time
  // and for the plain date that replaces it below.
  Book book({"a1"});
  book.paper = {9000, 40 * Book::kLine};
  RDFormulaFieldDefinition& when = book.report.addFormula("When", "CDateTime (2024, 1, {T.Amount}, 3, 4, 5)");
  const FontRef font =
      book.report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  // The last argument of conditional is the field that CurrentFieldValue stands for. The number
  // 255 is pure red, since the lowest byte of a colour holds its red part.
  const auto redIf = [&](std::string condition, RDFieldDefinition& shown) {
    RDFontColour look(font.get());
    look.SetFormula(
        FontAttribute::Colour,
        book.report.conditional(kNumberAttribute, "If " + condition + " Then 255 Else 0", &shown));
    return look;
  };

  RDFieldObject& alone = book.show(book.footer(), when);
  must(alone.SetFontColour(redIf("Year (CurrentFieldValue) = 2024", when)));
  auto text = std::make_unique<RDTextObject>(&book.footer());
  const auto element = makeRef<RDFieldElement>(when, font);
  element->SetFont(redIf("Year (CurrentFieldValue) = 2024", when));
  text->AddParagraph(std::make_unique<RDParagraph>(text.get())).AddElement(element);
  text->RebuildFieldIndex();
  text->SetRect({5000, 0, 8000, Book::kLine});
  book.footer().AddObject(std::move(text));
  RDCrossTabDefinition& grid =
      addCrossTab(book.section(AreaKind::Report, false), {.rows = {"@When"}, .summaries = {{"T.Amount"}}})
          .GetDefinition();
  // The condition of the cell finds the row group by this alias.
  grid.GetGroup(Axis::Rows, 0)->SetAlias("row");
  auto& cell = static_cast<RDFieldObject&>(*grid.GetInnermostCell()->GetObjectAt(0));
  // The cell itself shows a sum; its colour depends on the date that heads its row.
  RDFontColour look = redIf("Year (GridRowColumnValue (\"row\")) = 2024", *cell.GetFieldDefinition());
  must(look.SetOwnerObject(&cell));
  must(cell.SetFontColour(look));

  const auto isRed = [](const PFFormattedObject& object) {
    return static_cast<const PFFormattedFieldObject&>(object).GetFontColour()->colour == rgb(255, 0, 0);
  };
  for (const char* value : {"CDateTime (2024, 1, {T.Amount}, 3, 4, 5)", "CDate (2024, 1, {T.Amount})"}) {
    // Only the text of the formula changes. The three conditions made above stay as they are and
    // have to work with the new type.
    when.SetFormulaText(value);
    book.followDesign();
    const Ref<PFFormattedPage> page = book.page(1);
    // Counts the checks that ran, since loops that met none of the three places would pass as
    // well.
    int found = 0;
    for (auto& section : page->GetSections())
      for (auto& object : section->GetObjects()) {
        if (&object->GetReportObject() == &alone) CHECK((++found, isRed(*object)));
        if (auto* shown = dynamic_cast<const PFFormattedTextObject*>(object.get()))
          for (auto& part : shown->GetParagraphs()->GetAt(0)->GetElements())
            CHECK((++found, part->GetFontColour().GetColour() == rgb(255, 0, 0)));
        if (auto* shown = dynamic_cast<const PFFormattedGridObject*>(object.get()))
          CHECK((++found, isRed(*shown->GetCells().front()->objects.front())));
      }
    CHECK(found == 3);
  }

  // A group in specified order has names in place of dates.
  auto& rows = static_cast<RDCrossTabGroup&>(*grid.GetGroup(Axis::Rows, 0));
  RDGroupOptions named = rows.GetGroupOptions();
  // The only record is dated before 1 February 2024 and so falls into Old. Year then gets that
  // name instead of a date, which has to end in an error and not in some colour.
  const RDValueRangeList old{{{"Old", "{@When} < Date (2024, 2, 1)"}}, OthersMode::Discarded};
  named.SetSpecifiedGroups(&old);
  named.SetSortDirection(vrSpecifiedOrder);
  rows.SetGroupOptions(named);
  // Page 1 was already formatted in the loop; it has to be made anew for the condition to meet the
  // changed group.
  book.report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
  CHECK_THROWS(book.page(1));
}

// A condition is dropped when it reads the changed value, directly or through another formula, and
// its text no longer suits the new type. One that reads something else, or still suits, is kept.
TEST_CASE("Conditions of a format go with the type whose values they read") {
  using Format = RDFieldFormat;
  using Condition = RDFormulaFieldDefinition;
  const auto hide = [](Format& f, Condition* c) {
    f.common.SetFormula(CommonAttribute::SuppressIfDuplicated, c);
  };
  const auto hideZero = [](Format& f, Condition* c) {
    f.number.SetFormula(NumericAttribute::SuppressIfZero, c);
  };
  const auto limitLines = [](Format& f, Condition* c) {
    f.string.SetFormula(StringAttribute::MaxNumberOfLines, c);
  };
  const struct {
    std::string before, after;
    void (*put)(Format&, Condition*);
    int32_t attribute;
    std::string condition;
    // From number to currency, CurrentFieldValue > 0 stays; from number to text it goes.
    // {T.Amount} > 0 stays because it does not read the value. Hour goes with a change to a plain
    // date, which has no time.
    bool stays;
  } cases[] = {
      {"1", "'a'", hide, kFlagAttribute, "CurrentFieldValue > 0", false},
      {"1", "'a'", hide, kFlagAttribute, "{@Value} > 0", false},
      {"1", "'a'", hide, kFlagAttribute, "{T.Amount} > 0", true},
      {"1", "'a'", hideZero, kFlagAttribute, "{@Other} > 0", false},
      {"1", "$1", hide, kFlagAttribute, "CurrentFieldValue > 0", true},
      {"1", "'a'", hideZero, kFlagAttribute, "CurrentFieldValue > 0", false},
      {"'a'", "1", hide, kFlagAttribute, "Length (CurrentFieldValue) > 3", false},
      {"'a'", "1", limitLines, kNumberAttribute, "Length (CurrentFieldValue)", false},
      {"CDateTime (2024, 1, 2, 3, 4, 5)", "CDate (2024, 1, 2)", hide, kFlagAttribute,
       "Hour (CurrentFieldValue) > 3", false},
      {"CDate (2024, 1, 2)", "CDateTime (2024, 1, 2, 3, 4, 5)", hide, kFlagAttribute,
       "CurrentFieldValue > CDate (2024, 1, 1)", true},
  };
  for (const auto& c : cases) {
    CAPTURE(c.after);
    CAPTURE(c.condition);
    Book book({"a1"});
    RDFormulaFieldDefinition& value = book.report.addFormula("Value", c.before);
    RDFieldObject& shown = book.show(book.footer(), value);
    // Reads the value at one remove. It is added before the condition is made, as that may name
    // it.
    book.report.addFormula("Other", "{@Value}");
    {
      RDFieldFormat format = *shown.GetFieldFormat();
      c.put(format, book.report.conditional(c.attribute, c.condition, &value));
      must(shown.SetFieldFormat(format));
    }
    // Shows that the condition fits the first type, so that a loss further down comes from the
    // change alone.
    CHECK_NOTHROW(book.page(1));
    value.SetFormulaText(c.after);
    must(value.Compile());
    CHECK_NOTHROW(book.followDesign());
    CHECK_NOTHROW(book.page(1));
    // Each case puts in a single condition, so this answers for exactly that one.
    CHECK(shown.GetFieldFormat()->HasFormulas() == c.stays);
  }
}
