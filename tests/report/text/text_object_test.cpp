// A text, its attributes, and its fields in the design and for a record.
#include "framework/options/options_store.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/fields/constant_fields.h"
#include "text_tools.h"

using namespace vr;
using namespace vr::textTest;

// Builds small texts in a report of its own for each case, changes them, and looks at the result
// in the design or after formatting. text.GetText and the getters by position show the design;
// report.formatted gives the paragraphs for one record, and linesOf joins their lines with "/", so
// a string shows where they break. Inside a format event the setters work on a passing state,
// which has to be cleared before the design shows again. The later cases change fields, groups and
// values under a text and check that it follows.
TEST_CASE("The plain text") {
  const struct {
    const char *text, *plain, *withLineFeeds;
    int32_t characters;
    bool singleRun;
  } cases[] = {
      {"àbc", "àbc", "àbc", 3, true},
      {"a\tb", "a\tb", "a\tb", 3, false},
      {"ab|{Orders.Id}", "ab[]", "ab[]", 4, false},
      {"a\r¶b\r\nc", "a\rb\r\nc", "a\r\nb\r\nc", 6, false},
  };
  TextReport report;
  for (const auto& c : cases) {
    const RDTextObject& text = report.addText(c.text);
    CHECK(text.GetText() == c.plain);
    CHECK(text.GetText(true) == c.withLineFeeds);
    CHECK(text.GetCharacterCount() == c.characters);
    CHECK(text.IsSinglePlainRun() == c.singleRun);
  }
  // The same holds for a "\r" inside a single run, where no second paragraph begins.
  CHECK(RDTextObject::CreateWithText(&report.details(), "a\rb", report.font())->GetText(true) == "a\r\nb");
}

TEST_CASE("A field covers two positions") {
  TextReport report;
  RDTextObject& text = report.addText("ab|{Orders.Id}|c\r¶d");
  text.GetFieldElement(0)->SetColour(rgb(1, 2, 3));
  TextRange range;
  CHECK(text.GetFieldRange(0, range) == text.GetFieldElement(0));
  CHECK(range == TextRange{2, 4});
  // "ab" is 0 and 1, the field 2 and 3, "c" 4 and the break 5, so the second paragraph begins at
  // 6.
  CHECK(text.GetParagraphRange(1) == TextRange{6, 7});
  // A position between the brackets still belongs to the field, the one behind it doesn't, and one
  // far past the end answers without the field's colour.
  for (int32_t position : {0, 1, 2, 3, 4, 99})
    CHECK((text.GetTextColourAt(position) == rgb(1, 2, 3)) == (position == 2 || position == 3));
}

TEST_CASE("A new text keeps indents, alignment and the first font, and lets its fields go") {
  TextReport report;
  RDTextObject& text =
      report.addText("a|{Orders.Id}|\r¶b", {.leftIndent = 50, .alignment = vrRightAlign, .tabStops = {{9}}});
  text.SetFirstTextColour(rgb(9, 9, 9));
  REQUIRE_FALSE(text.SetText("new"));
  CHECK(text.GetText() == "new");
  // The tab stop at 9 is missing here on purpose: a new text drops the stops but keeps the indent
  // and the alignment.
  CHECK(text.GetParagraphs()[0]->GetFormat() == ParagraphFormat{.leftIndent = 50, .alignment = vrRightAlign});
  CHECK(text.GetTextColourAt(0) == rgb(9, 9, 9));
  // The replaced field element has to give up its use of the column, or the database would go on
  // counting it as used.
  CHECK(report.database().counts("Orders.Id").uses == 0);
}

TEST_CASE("Setters change all of the text, and its lines") {
  TextReport report;
  RDTextObject& text = report.addText("one two\r¶six |{Orders.Id}");
  CHECK(text.GetHorAlignment() == vrLeftAlign);
  CHECK(linesOf(*report.formatted(text)) == "one two/six 1");
  text.SetParagraphIndent(Indent::Right, 4500);
  // The indent narrows the lines until "two" no longer fits behind "one "; the space stays at the
  // end of its line.
  CHECK(linesOf(*report.formatted(text)) == "one /two/six 1");
  REQUIRE_FALSE(text.SetCharacterSpacing(200));
  // Spacing widens each character, so now single words break as well.
  CHECK(linesOf(*report.formatted(text)) == "on/e /tw/o/si/x /1");
  CHECK(text.ApplyCharFormat({.mask = CFM_ITALIC, .effects = CFE_ITALIC}));
  // The mask names italic alone, so the size stays at 200. A position past the end still gets a
  // font.
  CHECK((text.GetFontAt(99)->IsItalic() && text.GetFontAt(99)->GetSize() == 200));
  Size least{10, 10};
  text.AdjustMinimumSize(least);
  // The least width has to hold the right indent of 4500; the height has no such need and stays at
  // 10.
  CHECK(least == Size{4500, 10});
}

TEST_CASE("The highest run of the first line gives the baseline, with an editor and without") {
  TextReport report;
  const std::pair<const char*, int32_t> texts[] = {
      {"small |large|\r¶huge", 5000}, {"small |大|大¶huge", 750},  // The highest character ends the line.
  };
  for (auto [words, width] : texts) {
    CAPTURE(std::string(words));
    RDTextObject& text = report.addText(words);
    text.SetRect({0, 0, width, 2000});
    text.GetParagraphs()[0]->GetElements()[1]->SetFont(report.font(400));
    text.GetParagraphs()[1]->GetElements()[0]->SetFont(report.font(800));
    // The larger 800 font is on a later line and must not count. In the second text the narrow
    // width has to break the line behind the first 大, so the run at the line's very end still
    // counts.
    CHECK(text.GetBaseline() == report.font(400)->GetMetrics().ascent);
    // From here the text has an editor document, and the baseline must not move because another
    // way of measuring is used.
    must(text.EnsureEngineDocument());
    CHECK(text.GetBaseline() == report.font(400)->GetMetrics().ascent);
  }
}

TEST_CASE("What a format event sets shows there, and is gone afterwards") {
  TextReport report;
  RDTextObject& text = report.addText("Dear |{Customers.Name}");
  // Saved before the event, so the comparison further down shows that nothing set during the event
  // gets into the file.
  const std::string design = report.save();
  {
    const RDSection::FormatEventScope event(report.details());
    REQUIRE_FALSE(text.SetText("Hello"));
    text.SetHorAlignment(vrRightAlign);
    text.SetTextColour(rgb(255, 0, 0));
    text.SetTextFont(report.font(400));
    text.SetMaxNumberOfLines(2);
    text.SetSuppressIfDuplicated(true);
  }
  // The scope has ended, yet the changes still show: they last until ClearFormattingState, not
  // just for the event.
  CHECK(text.GetText() == "Hello");
  CHECK(text.GetHorAlignment() == vrRightAlign);
  const Ref<RDParagraphArray> shown = report.formatted(text);
  for (auto& run : (*shown)[0]->GetElements())
    CHECK(*run->GetFontColour().values() == RDFontColourInstance{report.font(400), rgb(255, 0, 0)});
  CHECK(report.save() == design);

  text.ClearFormattingState();
  // The field is back as well, so SetText during the event hid the design's paragraphs and didn't
  // replace them.
  CHECK(text.GetText() == "Dear []");
  CHECK((text.GetHorAlignment() == vrLeftAlign && text.GetFontAt(0) == report.font()));
  CHECK((!text.GetMaxNumberOfLines() && !text.GetSuppressIfDuplicated()));
}

TEST_CASE("A field that goes takes its place with it") {
  const struct {
    const char *text, *left;
    int32_t paragraphs;
  } cases[] = {
      {"{@Net}", "", 1},
      {"a|{@Net}|b|{@Net}|{Orders.Date}", "ab[]", 1},
      {"a\r¶{@Net}", "a\r", 1},
  };
  for (const auto& c : cases) {
    TextReport report;
    RDFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
    RDTextObject& text = report.addText(c.text);
    // Removes the definition, not the element: the text has to drop each element that uses it,
    // here up to two, and report the change.
    report.fields().RemoveField(net);
    CHECK(text.GetText() == c.left);
    CHECK(text.GetParagraphs().GetSize() == c.paragraphs);
    CHECK(text.GetFontAt(0) == report.font());
    CHECK(report.sent(ChangeObjectContent));
  }
}

TEST_CASE("A field of another type gets that type's format") {
  TextReport report;
  RDTextObject& text = report.addText("{Orders.Discount}");
  changeFieldFormat(*text.GetFieldElement(0), [](auto& f) { f.number.edit().decimalPlaces = 5; });
  report.database().changeColumn("Orders.Discount", [](FieldDescription& c) {
    c.type = FieldType::Int32s;
    c.length = 4;
  });
  // The 5 decimals were set for the old type. They aren't carried over; the format starts again
  // from that of a whole number, with 0.
  CHECK(text.GetFieldElement(0)->GetFieldFormat().number->decimalPlaces == 0);
  CHECK(report.sent(ChangeObjectContent));
}

TEST_CASE("A group's summary follows its text to another group; a grand total stays") {
  TextReport report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  RDTextObject& text = report.addText("", {}, 0, report.definition().GetSection(AreaKind::Group, 0, 0));
  RDFieldDefinition &amount = report.field("Orders.Amount"), &sum = report.summary(amount, 1),
                    &total = report.summary(amount);
  RDSummaryFieldDefinition* percentage = nullptr;
  // The percentage relates two other summaries, the group's sum to the grand total, so a move has
  // to adjust what it refers to and not only its own group.
  must(report.fields().GetGroupSummaryField(report.definition().GetAreaPairForLevel(1),
                                            {&sum, vrSTDPercentage, &total}, percentage));
  for (RDFieldDefinition* field : {&sum, &total, static_cast<RDFieldDefinition*>(percentage)})
    text.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(*field, report.font()));
  // Moves the text from the first group's section into the second's, which is level 2.
  REQUIRE_FALSE(MoveObjectToSection(report.definition(), text,
                                    *report.definition().GetSection(AreaKind::Group, 0, 1), {0, 0, 90, 90}));
  CHECK(groupLevelOf(*text.GetFieldElement(0)->GetFieldDefinition()) == 2);
  CHECK(groupLevelOf(*text.GetFieldElement(1)->GetFieldDefinition()) == 0);
  const auto& moved =
      dynamic_cast<const RDSummaryFieldDefinition&>(*text.GetFieldElement(2)->GetFieldDefinition());
  CHECK(moved.GetGroupNumber() == 2);
  // The percentage has to refer to the very sum that the text now shows, not to a second one like
  // it. Its other half is still the old total.
  CHECK(moved.GetSummarizedField() == text.GetFieldElement(0)->GetFieldDefinition());
  CHECK(moved.GetSecondarySummarizedField() == &total);
}

TEST_CASE("A text keeps its totals where it comes to no other group") {
  TextReport report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  const auto section = [&](AreaKind kind, bool header) -> RDSection& {
    return *report.definition().GetSection(kind, 0, kind == AreaKind::Group, header);
  };
  RDTextObject& text = report.addText("", {}, 0, &section(AreaKind::Group, true));
  for (const uint16_t level : {1, 2})
    text.GetParagraphs()[0]->AddElement(
        makeRef<RDFieldElement>(report.summary(report.field("Orders.Amount"), level), report.font()));
  for (RDSection* to :
       {&section(AreaKind::Group, false), &report.details(), &section(AreaKind::Page, true)}) {
    CAPTURE(to->GetAbbreviation());
    REQUIRE_FALSE(MoveObjectToSection(report.definition(), text, *to, {0, 0, 90, 90}));
    for (const int32_t place : {0, 1})
      CHECK(groupLevelOf(*text.GetFieldElement(place)->GetFieldDefinition()) == place + 1);
  }
}

TEST_CASE("The design view shows a field's name, or a sample of 50 characters at most") {
  TextReport report;
  RDTextObject& text = report.addText("{Orders.Notes}");
  text.BreakAllParagraphs({9000});
  CHECK(linesOf(text.GetParagraphs()) == "Notes");
  GetNewReportOptions().ShowFields = false;
  text.BreakAllParagraphs({9000});
  // The option is shared by the whole program, so it is put back before the check. The lines were
  // already made by the call above and don't change with it.
  GetNewReportOptions().ShowFields = true;
  CHECK(characterCount(linesOf(text.GetParagraphs())) == 50);
}

TEST_CASE("Each record has its own values, colours and tabs; lines without fields are shared") {
  TextReport report;
  RDTextObject& text = report.addText("Fixed\r¶{Customers.Name}|\t|{Orders.Quantity}");
  RDFontColour look(report.font());
  look.SetFormula(FontAttribute::Colour,
                  report.conditional(kNumberAttribute, "if CurrentFieldValue > 2 then 255 else 0",
                                     &report.field("Orders.Quantity")));
  // Field 1 is the quantity; the name is field 0.
  text.GetFieldElement(1)->SetFont(look);

  const Ref<RDParagraphArray> first = report.formatted(text, 0), last = report.formatted(text, 2);
  CHECK(text.GetText(true, first.get()) == "Fixed\r\nAna\t3");
  CHECK(text.GetText(true, last.get()) == "Fixed\r\nBjörn\t2");
  // Here elements are counted, not fields: name, tab, quantity. The quantity 3 is over 2 and gives
  // 255; in the other record it is 2 and gives 0.
  CHECK(first->Last().GetElement(2).GetFontColour().GetColour() == Color(255));
  CHECK(last->Last().GetElement(2).GetFontColour().GetColour() == Color(0));
  CHECK(first->Last().GetLines()->tabs == std::vector{360});
  // The longer name reaches past 360, so its tab goes on to 720. Tab positions therefore can't be
  // shared between records.
  CHECK(last->Last().GetLines()->tabs == std::vector{720});
  // Compares addresses: a paragraph without fields is broken into lines once, and both records use
  // the result.
  CHECK((*first)[0]->GetLines() == (*last)[0]->GetLines());

  // Takes the paragraphs out of the array, so "last" is of no use from here on. The new text has
  // values where the old one has fields, and the old one stays as it was.
  RDTextObject resolved(text, std::move(*last));
  CHECK(
      (resolved.GetText() == "Fixed\rBjörn\t2" && !resolved.HasFieldElements() && text.IsRecordDependent()));
}

TEST_CASE("An empty value leaves no blank line, if the text says so") {
  const struct {
    const char* text;
    size_t row;
    bool suppress;
    const char* lines;
  } cases[] = {
      {"a\r¶{Orders.Notes}|\r¶b", 0, true, "a/rush/b"},
      {"a\r¶{Orders.Notes}|\r¶b", 1, true, "a/b"},
      {"a\r¶{Orders.Notes}|\r¶b", 2, true, "a/b"},
      {"a\r¶{Orders.Notes}|\r¶b", 1, false, "a//b"},
      {"a\r|{Orders.Notes}|\r\rb", 1, true, "a//b"},
      {"a\r¶{Orders.Notes}| \r¶b", 1, true, "a/ /b"},
      {"a\r¶{Orders.Notes}", 1, true, "a"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    TextReport report;
    RDTextObject& text = report.addText(c.text, {.lineSpacing = 300, .lineSpacingType = vrExactSpacing});
    text.suppressEmbeddedFieldBlankLines = c.suppress;
    const Ref<RDParagraphArray> shown = report.formatted(text, c.row);
    CHECK(linesOf(*shown) == c.lines);
    // With exact spacing each line is 300 high, so "a//b" has to give 900 and "a/b" 600. A line
    // dropped from the text but not from the height would show here.
    CHECK(shown->GetLinesHeight() == 300 * int32_t(split(c.lines, "/").size()));
  }
}

TEST_CASE("A value that may be rich text, but is plain, is cut at 32766 characters") {
  TextReport report;
  RDTextObject& text = report.addText("{Orders.Notes}|{Orders.Id}");
  for (RDFieldElement* field : text.GetFieldElements())
    changeFieldFormat(*field, [&](auto& f) {
      // With a conditional text format it isn't known in the design whether a value will be rich
      // text. That counts for the notes; the number has no such value.
      f.string.SetFormula(StringAttribute::TextFormat, report.conditional(kNumberAttribute, "0"));
    });
  CHECK(text.GetFieldElement(0)->HasFormattedTextValue());
  CHECK_FALSE(text.GetFieldElement(1)->HasFormattedTextValue());
  std::string value;
  for (int i = 0; i < 40000; ++i) value += "é";
  report.database().column("Orders.Notes").rows[0] = ValueBytes::OfText(value);
  // The limit counts characters, not bytes: "é" takes two bytes in UTF-8, so 32766 of them are
  // 65532 bytes.
  CHECK(report.formatted(text)->Last().GetElement(0).GetText() == value.substr(0, 2 * 32766));
}

TEST_CASE("A value that cannot be had fails the text, with its cause") {
  TextReport report;
  // The first record's Id is 1, so this divides by zero there.
  report.addFormula("Ratio", "1 / ({Orders.Id} - 1)");
  Ref<RDParagraphArray> shown;
  CHECK(report.format(report.addText("{@Ratio}"), *report.reader(), shown) ==
        error::embeddedFieldNotFormatted);
  // The text answers with an error of its own and hands out no paragraphs. What went wrong in the
  // formula is kept as the cause of the current error.
  CHECK((!shown && QMGetCurrentError()->cause()));
}
