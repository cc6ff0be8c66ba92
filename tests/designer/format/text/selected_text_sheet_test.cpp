// The sheet "Text Format" for what is selected in a text, and its tab stops.
#include "designer/format/text/selected_text_sheet.h"

#include "dialogs/format-pages.h"
#include "dialogs/tabs-format.h"
#include "dialogs/text-font-format.h"
#include "played_sheet.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on

// "Total" and a field. The field and the letters before it are selected.
struct SelectedText : FormatReport {
  // The field is put behind the five letters, so {3, 7} takes in "al" and the field, while {0, 3}
  // takes in "Tot" and leaves the field out.
  explicit SelectedText(TextRange selected = {3, 7}) {
    text.SetRect({0, 0, 5760, 240});
    text.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(field("Orders.Amount"), font(), Color(0xFF)));
    // The field went straight into the paragraph, so the index of fields is rebuilt. The engine
    // document has to be there before a selection is set in it.
    text.RebuildFieldIndex();
    must(text.EnsureEngineDocument());
    editorOf(text).SetSelection(selected);
  }
  // Answers whether a change was submitted.
  bool edit(const std::vector<DialogScript>& pages) {
    // The sheet must outlive playSheet(), because its result is read and applied after it has
    // closed. With no result nothing is submitted, so there is no new step to undo.
    VTextFormatSheet sheet(nullptr, text);
    playSheet(sheet, pages, IDOK, textId::textFormat);
    if (!sheet.GetResult()) return false;
    must(document().ConfirmAndSubmitCommand(sheet.ApplyToTextObject()));
    return true;
  }
  // Writes each run as text, size and colour. Sizes are held in twentieths of a point, so 280
  // gives 14. Each run ends in a blank, and so do the expected strings.
  std::string looks() const {
    std::string all;
    for (const auto& run : text.GetParagraphs()[0]->GetElements()) {
      const RDFontColour& look = run->GetFontColour();
      all += (run->IsFieldElement() ? "[]" : run->GetText()) + " " +
             std::to_string(look.GetFont()->GetSize() / 20);
      // Red is in the low byte of a colour. A colour other than these two adds just the blank.
      all += look.GetColour() == Color(0xFF) ? " red " : look.GetColour() == Color(0xFF0000) ? " blue " : " ";
    }
    return all;
  }
  std::string tabs() const {  // each with the letter of its alignment
    std::string all;
    // The alignment's number picks the letter: 1 is L, 2 is C, 3 is R and 5 is D, so a right one
    // at 720 gives "720R ".
    for (const RDTabStop& stop : text.GetParagraphs()[0]->GetFormat().tabStops)
      all += std::to_string(stop.position) + "?LCR?D"[int(stop.alignment)] + " ";
    return all;
  }

  // The base class is built first, so addText() can be called here, and the reference is set
  // before the constructor's body uses it.
  RDTextObject& text = addText("Total");
};

// In the test cases this is an empty script for the page. Inside SelectedText the same name means
// the member that reads the tab stops.
DialogScript tabs() {
  return DialogScript(tabsPage::kTemplate);
}
// Adds one tab stop to the script it is given, so in nested calls the innermost one is played
// first. The alignment is the id of its button on the page.
DialogScript setTab(DialogScript script, std::string position, uint16_t alignment) {
  // Runs when the page is open, long after setTab() has returned, so it holds its own copy of the
  // id.
  const auto focus = [=](CDialog& page) {
    page.GetDlgItem(alignment)->SetFocus();
    return true;
  };
  return script.setText(tabsPage::kPosition, std::move(position))
      .step("focus", focus)
      .check(alignment)
      .press(tabsPage::kSet);
}

}  // namespace

TEST_CASE("what is selected gets the font, with its fields, and one undo takes it back") {
  using enum textFontPage::Id;
  // A selection that ends inside a run splits it: "Total" becomes "Tot" and "al", and only the
  // selected part changes. The field loses its red only where it is selected and a colour is
  // chosen.
  const struct {
    TextRange selected;
    DialogScript change;
    std::string looks;
  } cases[] = {
      {{3, 7}, fontPage().setText(kSize, "14"), "Tot 10 al 14 [] 14 red "},
      {{3, 7}, fontPage().select(kColour, "Blue"), "Tot 10 al 10 blue [] 10 blue "},
      {{0, 3}, fontPage().setText(kSize, "14").select(kColour, "Blue"), "Tot 14 blue al 10 [] 10 red "},
  };
  for (const auto& one : cases) {
    SelectedText report(one.selected);
    const std::string before = report.looks();
    CHECK(report.edit({one.change}));
    CHECK(report.looks() == one.looks);
    // One step back restores the letters and the field together, and "Tot" and "al" are one run
    // again.
    must(report.document().Undo());
    CHECK(report.looks() == before);
    must(report.document().Redo());
    CHECK(report.looks() == one.looks);
  }
}

TEST_CASE("the selection's paragraph and its fields change together") {
  SelectedText report;
  CHECK(report.edit({fontPage().setText(textFontPage::kSize, "14").step("look", looksRight("selected-font")),
                     paragraphPage()
                         .setText(paragraphFormatPage::kLeftIndent, "0.5")
                         .select(paragraphFormatPage::kAlignment, "Right")
                         .step("look", looksRight("selected-paragraph"))}));
  const auto format = [&] {
    return report.text.GetParagraphs()[0]->GetFormat();
  };
  // Half an inch is 720, at 1440 to the inch.
  CHECK(format().leftIndent == 720);
  CHECK(format().alignment == vrRightAlign);
  CHECK(report.looks() == "Tot 10 al 14 [] 14 red ");
  // Both pages were applied with one OK as one command, so a single undo takes back the font and
  // the indent.
  must(report.document().Undo());
  CHECK(format().leftIndent == 0);
  CHECK(report.looks() == "Total 10 [] 10 red ");
}

TEST_CASE("all selected paragraphs take the alignment of the first one, if the user chooses it") {
  FormatReport report;
  RDTextObject& text = report.addText("One");
  text.AddParagraph(std::make_unique<RDParagraph>(&text, ParagraphFormat{.alignment = vrRightAlign}))
      .AddElement(makeRef<RDTextElement>("Other", report.font(), Color{}));
  must(text.EnsureEngineDocument());
  // The range reaches from the first paragraph into the second, which starts out aligned to the
  // right.
  editorOf(text).SetSelection({0, 9});
  VTextFormatSheet sheet(nullptr, text);
  playSheet(sheet, {paragraphPage().select(paragraphFormatPage::kAlignment, "Left")}, IDOK,
            textId::textFormat);
  CHECK(sheet.GetResult());
  must(report.document().ConfirmAndSubmitCommand(sheet.ApplyToTextObject()));
  // The test stops here if the count is wrong, since the next line reads the second paragraph.
  REQUIRE(text.GetParagraphs().GetSize() == 2);
  CHECK(text.GetParagraphs()[1]->GetFormat().alignment == vrLeftAlign);
}

TEST_CASE("an unchanged selection gives no command") {
  SelectedText report;
  const std::string before = report.save();
  CHECK(!report.edit({fontPage(), paragraphPage(), tabs()}));
  CHECK(report.save() == before);
}

TEST_CASE("a text that no report has yet is formatted without a command") {
  SelectedText report;
  VTextFormatSheet sheet(nullptr, report.text);
  playSheet(sheet, {fontPage().setText(textFontPage::kSize, "14")}, IDOK, textId::textFormat);
  // This formats the selection in the engine's document. looks() reads the paragraphs, so they are
  // synchronised before the check.
  must(sheet.ApplyToSelection());
  must(report.text.SyncParagraphsFromEngine());
  CHECK(report.looks() == "Tot 10 al 14 [] 14 red ");
  std::string name;
  CHECK(!report.document().GetUndoName(name));
}

TEST_CASE("tab stops stand in the order of their positions, and each position has one") {
  using enum tabsPage::Id;
  // Positions are inches times 1440: 1.25 gives 1800. "1.15" and "1.150" are both 1656, so the
  // second replaces the first. A position that is typed but not set is still taken on OK, unless
  // Delete was pressed after it.
  const struct {
    DialogScript change;
    std::string tabs;
  } cases[] = {
      {setTab(setTab(setTab(tabs(), "2", kLeft), "0.5", kRight), "1.25", kDecimal), "720R 1800D 2880L "},
      {setTab(setTab(tabs(), "1.25", kLeft), "1", kRight), "1440R 1800L "},
      {setTab(setTab(tabs(), "1.15", kLeft), "1.150", kRight), "1656R "},
      {setTab(setTab(tabs(), "1", kLeft), "2", kLeft).select(kPosition, "1.00").press(kDelete), "2880L "},
      {setTab(setTab(tabs(), "1", kLeft), "2", kLeft).press(kDeleteAll), ""},
      {setTab(tabs(), "2", kLeft).setText(kPosition, "1.5").check(kRight), "2160R 2880L "},  // without "Set"
      {setTab(tabs(), "2", kLeft).setText(kPosition, "1.5").press(kDelete), "2880L "},
  };
  for (const auto& one : cases) {
    SelectedText report;
    // The texts start without tab stops, so a list that ends empty is no change, and edit()
    // answers false.
    CHECK(report.edit(
              {DialogScript(one.change).step("look", looksRight(one.tabs.empty() ? "no-tabs" : "tabs"))}) ==
          !one.tabs.empty());
    CHECK(report.tabs() == one.tabs);
    if (one.tabs.empty()) continue;
    must(report.document().Undo());
    CHECK(report.tabs() == "");
  }
}

TEST_CASE("a tab stop that is there gets the alignment that is chosen when its position is typed") {
  using enum tabsPage::Id;
  const auto enter = [](uint16_t control) {
    return [=](CDialog& page) {
      page.GetDlgItem(control)->SetFocus();
      return true;
    };
  };
  SelectedText report;
  // The stop at 1.25 was set as Right. Decimal is chosen before its position is typed again, and
  // must survive the typing and the move to Set: 1800D, not 1800R.
  CHECK(report.edit({setTab(setTab(tabs(), "1.25", kRight), "2", kLeft)
                         .check(kDecimal)
                         .step("go to the position", enter(kPosition))
                         .keys("{Ctrl+A}1.25")
                         .step("go to Set", enter(kSet))
                         .press(kSet)}));
  CHECK(report.tabs() == "1800D 2880L ");
}

TEST_CASE("a position that no tab stop can have is refused, and waits to be corrected") {
  for (const std::string typed : {"0", "600", "-1", "0.004", "x", "1e300"}) {
    SelectedText report;
    DialogScript::answer("This is not a valid tab stop.", IDOK);
    // The refused page stays open with the focus in the position box. Once the box is emptied OK
    // goes through, and there is nothing to apply.
    CHECK(!report.edit({setTab(tabs(), typed, tabsPage::kLeft)
                            .expect([](CDialog& page) {
                              // The focus may be in a child window of the position control, so
                              // that counts too.
                              const CWnd *focus = CWnd::GetFocus(),
                                         *position = page.GetDlgItem(tabsPage::kPosition);
                              return focus && (focus == position || position->IsChild(focus));
                            })
                            .setText(tabsPage::kPosition, "")}));
  }
}

TEST_CASE("a tab stop keeps its place where the page shows it rounded") {
  SelectedText report;
  // 250 is 0.1736 inches, shown as 0.17. Typed afresh, 0.17 would be about 245, so the check for
  // 250 proves that the stop was found and not moved.
  report.text.GetParagraphs()[0]->EditFormat().tabStops = {{.position = 250}};
  must(report.text.OnParagraphsChanged());
  editorOf(report.text).SelectAll();
  CHECK(report.edit({setTab(tabs(), "0.17", tabsPage::kRight)}));
  CHECK(report.tabs() == "250R ");
}
