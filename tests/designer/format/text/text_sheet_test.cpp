// The Format Editor for texts: their fonts and paragraphs.
#include "designer/format/text/text_sheet.h"

#include "designer/format/field_sheets.h"
#include "dialogs/common-format.h"
#include "dialogs/format-pages.h"
#include "dialogs/text-font-format.h"
#include "framework/draw/font_manager.h"
#include "played_sheet.h"
#include "report/formats/default_formats.h"

using namespace vr;

namespace {

// "Total", and "due" in bold, red Arial of 12 points.
struct TwoLooks : FormatReport {
  // "Total" keeps the report's own font, so the two runs differ in face, size, weight and colour.
  // A change that reaches both can be told from one that overwrites the rest.
  TwoLooks() {
    text.SetRect({0, 0, 5760, 240});
    LogicalFont* bold = definition().GetFontManager()->GetFont({.face = "Arial", .size = 240, .weight = 700});
    text.GetParagraphs()[0]->AddElement(makeRef<RDTextElement>("due", bold, Color(0xFF)));
  }
  // The commands are asked for after the sheet has closed with OK, and they are submitted
  // together. After another button the changes in the sheet are dropped with it.
  void edit(const std::vector<DialogScript>& pages, int button = IDOK) {
    VTextPropertySheet sheet(nullptr, text);
    playSheet(sheet, pages, button);
    if (button == IDOK) must(document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  }
  // Gives one line for each run. The words come in the fixed order of the list below, whatever
  // order the user made the changes in, and the expected strings follow it.
  std::string looks() const {
    std::string all;
    for (const auto& run : text.GetParagraphs()[0]->GetElements()) {
      const FontKey font = run->GetFontColour().GetFont()->GetKey();
      all += run->GetText() + ": " + font.face + " " + std::to_string(font.size / 20);
      // A weight above 400 counts as bold. The spacing is held in twentieths of a point, so 30 is
      // the 1.5 that is typed on the page.
      for (const auto& [isOn, word] : {std::pair{font.weight > 400, " bold"},
                                       {font.italic, " italic"},
                                       {font.underline, " underlined"},
                                       {font.strikeout, " struck out"},
                                       {run->GetFontColour().GetColour() == Color(0xFF), " red"},
                                       {run->GetCharacterSpacing() == 30, " spaced"}})
        if (isOn) all += word;
      all += "\n";
    }
    return all;
  }

  // Set before the constructor's body runs, which already adds the second run to it.
  RDTextObject& text = addText("Total");
};

}  // namespace

TEST_CASE("a text gets what was changed of its font, and keeps the rest") {
  using enum textFontPage::Id;
  // The page shows the look of the first run, but a choice is applied to both. Italic adds to the
  // bold of "due", as it differs from the first run's style in the slant alone, while Regular
  // takes the bold away. A typed face gets the spelling of the known one, and an unknown face is
  // kept as typed.
  const struct {
    DialogScript change;
    std::string looks;
  } cases[] = {
      {fontPage(), "Total: Times New Roman 10\ndue: Arial 12 bold red\n"},
      {fontPage().setText(kSize, "14"), "Total: Times New Roman 14\ndue: Arial 14 bold red\n"},
      {fontPage().select(kFace, "Courier New (Western)"),
       "Total: Courier New 10\ndue: Courier New 12 bold red\n"},
      {fontPage().setText(kFace, "Courier New"), "Total: Courier New 10\ndue: Courier New 12 bold red\n"},
      {fontPage().setText(kFace, "courier new"), "Total: Courier New 10\ndue: Courier New 12 bold red\n"},
      {fontPage().setText(kFace, "Elsewhere"), "Total: Elsewhere 10\ndue: Elsewhere 12 bold red\n"},
      {fontPage().select(kStyle, "Italic"),
       "Total: Times New Roman 10 italic\ndue: Arial 12 bold italic red\n"},
      {fontPage().check(kUnderline).check(kStrikeout),
       "Total: Times New Roman 10 underlined struck out\ndue: Arial 12 bold underlined struck out red\n"},
      // What the beginning has already is meant for the rest.
      {fontPage().select(kStyle, "Regular"), "Total: Times New Roman 10\ndue: Arial 12 red\n"},
      {fontPage().select(kColour, "Black").setText(kSize, "10"),
       "Total: Times New Roman 10\ndue: Arial 10 bold\n"},
      {fontPage().select(kColour, "Red"), "Total: Times New Roman 10 red\ndue: Arial 12 bold red\n"},
      {fontPage().setText(kCharacterSpacing, "1.5"),
       "Total: Times New Roman 10 spaced\ndue: Arial 12 bold red spaced\n"},
  };
  for (const auto& one : cases) {
    TwoLooks report;
    report.edit({one.change});
    CHECK(report.looks() == one.looks);
  }
}

TEST_CASE("a font's size is refused where no font can have it") {
  // The size is held in twentieths of a point: 1638 gives 32760, and 1638.05 would give 32761, one
  // step over the limit. An empty box is refused as no number, not as a size out of range.
  const struct {
    std::string typed, message;
  } cases[] = {{"abc", "This is not a valid number."},
               {"", "This is not a valid number."},
               {"0.5", "The number must be between 1 and 1638."},
               {"1638.05", "The number must be between 1 and 1638."}};
  for (const auto& one : cases) {
    CAPTURE(one.typed);
    TwoLooks report;
    // The answer has to be waiting before the sheet opens, because the message comes up while
    // DoModal() runs.
    DialogScript::answer(one.message, IDOK);
    VTextPropertySheet sheet(nullptr, report.text, FormatTab::Font);
    // The script is written out here because OK is pressed twice. The first is refused and leaves
    // the focus in the edit box inside the size control, hence the look at the parent's id. The
    // second closes the sheet with the corrected size.
    DialogScript(textId::formatEditor)
        .step("type", onPage(fontPage().setText(textFontPage::kSize, one.typed)))
        .press(IDOK)
        .expect([](CDialog&) { return CWnd::GetFocus()->GetParent()->GetDlgCtrlID() == textFontPage::kSize; })
        .step("type", onPage(fontPage().setText(textFontPage::kSize, "1638")))
        .press(IDOK)
        .queue();
    CHECK(sheet.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
    // The sample is read from the closed sheet, without submitting a command.
    CHECK(sheet.GetSample().fontColour.GetFont()->GetSize() == 32760);
  }
}

TEST_CASE("indents and line spacing reach all paragraphs") {
  using enum paragraphFormatPage::Id;
  TwoLooks report;
  // The paragraph is made without a text and gets one in AddParagraph(). Its right indent of 100
  // differs from the first paragraph's, which shows whether an untouched value is carried over.
  auto second =
      std::make_unique<RDParagraph>(nullptr, ParagraphFormat{.leftIndent = 300, .rightIndent = 100});
  second->AddElement(makeRef<RDTextElement>("More", report.font(), Color{}));
  report.text.AddParagraph(std::move(second));
  // The spacing type is chosen before the number, so that 13.5 is read in points and becomes 270.
  // The indents are in inches: -0.25 gives -360, and 1.15 gives 1656.
  report.edit(
      {paragraphPage()
           .setText(kFirstLineIndent, "-0.25")
           .setText(kLeftIndent, "1.15")
           .select(kSpacingType, "Exact")
           .setText(kSpacing, "13.5")
           .expect([](CDialog& page) { return page.GetDlgItem(kSpacingUnit)->GetWindowText() == "pts"; })
           .step("look", looksRight("text-paragraph"))});
  // The value also picks the paragraph: 0 belongs to the first and 100 to the second. The right
  // indent was not touched, so each keeps its own.
  for (const int32_t right : {0, 100}) {
    const ParagraphFormat& format = report.text.GetParagraphs()[right ? 1 : 0]->GetFormat();
    CHECK(format.firstLineIndent == -360);
    CHECK(format.leftIndent == 1656);
    CHECK(format.rightIndent == right);
    CHECK(format.lineSpacing == 270);
    CHECK(format.lineSpacingType == vrExactSpacing);
  }
}

TEST_CASE("the alignment of the first paragraph can be chosen for all") {
  TwoLooks report;
  auto second = std::make_unique<RDParagraph>(nullptr, ParagraphFormat{.alignment = vrRightAlign});
  second->AddElement(makeRef<RDTextElement>("More", report.font(), Color{}));
  // The reference is used after both edits, so the paragraph must be changed in place and not
  // replaced by another.
  const RDParagraph& right = report.text.AddParagraph(std::move(second));
  // Opening the page and pressing OK is no choice, so the second paragraph stays on the right.
  report.edit({DialogScript(commonPage::kTemplate)});
  CHECK(right.GetFormat().alignment == vrRightAlign);
  // Choosing "Left" counts as a choice for the whole text, so now the second paragraph follows.
  report.edit({DialogScript(commonPage::kTemplate).select(commonPage::kAlignment, "Left")});
  CHECK(right.GetFormat().alignment == vrLeftAlign);
}

TEST_CASE("indents leave room for the text") {  // It is 4 inches wide.
  // The first line may hang out as far as the left indent, and 0.01 inches must remain for text.
  // With left 1 and right 0 that is -1 to 4 - 1 - 0.01 = 2.99. With right 1, the left indent may
  // be 0 to 2.99. The messages are given in part, by their limits.
  const struct {
    std::string first, left, right, message;
  } cases[] = {{"-1", "1", "0", ""},           {"2.99", "1", "0", ""},
               {"3", "1", "0", "-1 and 2.99"}, {"-1.01", "1", "0", "-1 and 2.99"},
               {"0", "3", "1", "0 and 2.99"},  {"0", "-1", "0", "0 and 3.99"},
               {"0", "x", "0", "number"}};
  for (const auto& one : cases) {
    CAPTURE(one.message);
    TwoLooks report;
    // An answer is queued only where a message is due, as an input that is accepted brings up
    // none.
    if (!one.message.empty()) DialogScript::answer(one.message, IDOK);
    const DialogScript typed = paragraphPage()
                                   .setText(paragraphFormatPage::kFirstLineIndent, one.first)
                                   .setText(paragraphFormatPage::kLeftIndent, one.left)
                                   .setText(paragraphFormatPage::kRightIndent, one.right);
    DialogScript script(textId::formatEditor);
    script.step("type", onPage(typed)).press(IDOK);
    // A refused page keeps the sheet open, so Cancel has to close it, and DoModal() then gives
    // IDCANCEL.
    if (!one.message.empty()) script.press(IDCANCEL);
    script.queue();
    VTextPropertySheet sheet(nullptr, report.text, FormatTab::Paragraph);
    CHECK(sheet.DoModal() == (one.message.empty() ? IDOK : IDCANCEL));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("the editor of a text changes nothing that the user did not change") {
  using enum textFontPage::Id;
  TwoLooks report;
  ParagraphFormat& odd = report.text.GetParagraphs()[0]->EditFormat();
  // None of these fit the page. 7000 is wider than the text, which is 5760, and would be refused
  // if typed. 251 and 33 are no whole hundredths of an inch. They must pass OK as they are,
  // because they were not touched.
  odd = {.leftIndent = 7000, .rightIndent = 251, .firstLineIndent = 33, .lineSpacing = 75367};
  odd.alignment = vrJustified;
  must(report.text.SetCharacterSpacing(31));
  // Each unit rounds the odd values differently, so both are tried on the same text.
  for (const MeasurementSystem unit : {MeasurementSystem::Inches, MeasurementSystem::Centimetres}) {
    RDDefaultFieldFormats::GetInstance().measurementSystem = unit;
    const std::string before = report.save();
    // Building the text may have marked the document as changed, so the mark is cleared to see
    // what the sheet does.
    report.document().SetModified(false);
    // The font page comes up twice, so that leaving a page and coming back is covered too.
    report.edit({fontPage(), paragraphPage(), fontPage()});
    CHECK(report.save() == before);
    CHECK(!report.document().IsModified());
    // The changes are spread over two pages, and Cancel must drop those of the page that is no
    // longer in front as well.
    report.edit({fontPage()
                     .select(kFace, "Arial (Western)")
                     .setText(kSize, "30")
                     .select(kColour, "Blue")
                     .setText(kCharacterSpacing, "4"),
                 paragraphPage()
                     .setText(paragraphFormatPage::kLeftIndent, "0.5")
                     .select(paragraphFormatPage::kSpacingType, "Exact")},
                IDCANCEL);
    CHECK(report.save() == before);
  }
  // The unit belongs to an object that the whole program shares, so it is put back for the tests
  // that follow.
  RDDefaultFieldFormats::GetInstance().measurementSystem = MeasurementSystem::Inches;
}

TEST_CASE("a text's pages have no formulas, and leave the alignment to the Common page") {
  TwoLooks report;
  // Gives a step that passes if none of the controls is visible. It keeps its own copy of the ids,
  // because it runs later, when the page is open. The controls must exist, since each is looked up
  // and asked.
  const auto hidden = [](std::vector<uint16_t> ids) {
    return [=](CDialog& page) {
      return std::ranges::none_of(ids, [&](uint16_t id) { return page.GetDlgItem(id)->IsWindowVisible(); });
    };
  };
  report.edit({DialogScript(commonPage::kTemplate).select(commonPage::kAlignment, "Right"),
               fontPage()
                   .expect(hidden({commonPage::kSuppressDuplicatesFormula, textFontPage::kStyleFormula,
                                   textFontPage::kSizeFormula, textFontPage::kStrikeoutFormula,
                                   textFontPage::kUnderlineFormula, textFontPage::kColourFormula}))
                   .step("look", looksRight("text-font")),
               paragraphPage()
                   .expect(hidden({paragraphFormatPage::kAlignment, paragraphFormatPage::kInterpretation}))
                   .setText(paragraphFormatPage::kLeftIndent, "0.5")});
  // The alignment from the Common page holds, although the paragraph page was shown and changed
  // after it.
  CHECK(report.text.GetHorAlignment() == vrRightAlign);
}

TEST_CASE("a field's font and the way its text is read can follow formulas") {
  FormatReport report;
  RDFieldObject& name = report.addField("Customers.Name");
  // The field is 2 inches wide, which leaves room for the indent of 0.5 typed below.
  name.SetRect({0, 0, 2880, 240});
  // The table is used twice, to write the formulas through the buttons and to look them up by
  // attribute afterwards. A formula stored under the wrong attribute would be noticed.
  const struct {
    FontAttribute attribute;
    uint16_t button;
    std::string formula;
  } formulas[] = {
      {FontAttribute::Face, textFontPage::kFaceFormula, "\"Arial\""},
      {FontAttribute::Style, textFontPage::kStyleFormula, "1"},
      {FontAttribute::Size, textFontPage::kSizeFormula, "12"},
      {FontAttribute::Strikeout, textFontPage::kStrikeoutFormula, "True"},
      {FontAttribute::Underline, textFontPage::kUnderlineFormula, "False"},
      {FontAttribute::Colour, textFontPage::kColourFormula, "255"},
  };
  DialogScript font = fontPage();
  // The six steps are collected in one script, so the formulas are written in a single visit to
  // the page.
  for (const auto& one : formulas) font.step("formula", writesFormula(one.button, one.formula));
  VFieldObjectPropertySheet sheet(nullptr, name, FormatTab::Font);
  playSheet(sheet, {font.step("look", looksRight("field-font")),
                    paragraphPage()
                        .setText(paragraphFormatPage::kLeftIndent, "0.5")
                        .select(paragraphFormatPage::kInterpretation, "RTF Text")
                        .step("formula", writesFormula(paragraphFormatPage::kInterpretationFormula, "2"))
                        .step("look", looksRight("field-paragraph"))});
  must(report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  for (const auto& one : formulas) {
    // Stops the test if the formula is missing, since the next line reads its text through the
    // pointer.
    REQUIRE(name.GetFontColour()->HasFormula(one.attribute));
    CHECK(name.GetFontColour()->GetFormula(one.attribute)->GetFormulaText() == one.formula);
  }
  const auto& string = name.GetFieldFormat()->string;
  CHECK(string->leftIndent == 720);
  // The chosen value and the formula are kept side by side, so RTF Text is still there under the
  // formula.
  CHECK(string->textFormat == vrRTFText);
  REQUIRE(string.GetFormula(StringAttribute::TextFormat));
  CHECK(string.GetFormula(StringAttribute::TextFormat)->GetFormulaText() == "2");
}
