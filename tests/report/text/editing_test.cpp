// A text and the editor's copy of it.
#include "framework/options/options_store.h"
#include "platform/ole/ole.h"
#include "platform/window/window.h"
#include "report/text/editor/rich_text_editor.h"
#include "text_tools.h"

using namespace vr;
using namespace vr::textTest;

namespace {

// Each test case gets a new one, so no edit or change of a report reaches the next case. The
// window goes before the report, as members are destroyed in reverse order.
struct Editing {
  TextReport report;
  CWnd window;
};

// Makes the editor's document on first use and returns the same one later. The reference is good
// only as long as the text keeps that document.
RDRichTextDocument& editorOf(RDTextObject& text) {
  must(text.EnsureEngineDocument());
  return *text.GetEngineDocument();
}

// Inserts at an empty selection, so nothing is replaced. The document is changed behind the text
// object's back, and the flag is set here by hand so that the end of the edit finds something to
// bring back.
void type(RDTextObject& text, int32_t place, std::string_view typed) {
  RDRichTextDocument& editor = editorOf(text);
  editor.SetSelection({place, place});
  must(editor.Insert(typed));
  editor.changed = true;
}

void readAsHtml(RDFieldElement& field) {
  changeFieldFormat(field, [](auto& f) { f.string.edit().textFormat = vrHTMLText; });
}

}  // namespace

TEST_CASE_FIXTURE(Editing, "An edit comes back, and what it left alone keeps its twips") {
  // None of these lengths is a multiple of 15 or 20, so a way through whole pixels or points and
  // back would show in the comparison.
  const ParagraphFormat odd{
      101, 52, -37, vrDefaultAlign, 251, vrExactSpacing, {{1001, TabAlignment::Decimal}}};
  RDTextObject& text = report.addText("Dear |{Customers.Name}|\r¶Bye", odd, 123);
  // Kept to show below that the very same element returns from the editor, not a copy of it.
  RDFieldElement* name = text.GetFieldElement(0);
  must(text.BeginInPlaceEdit(window));
  type(text, 0, "First\r");
  // With "First\r" in front, "Dear " begins at 6, the field takes the two places 11 and 12, and
  // "Bye" begins at 14. Place 15 is thus in the last paragraph, and only that one gets the indent.
  editorOf(text).SetSelection({15, 15});
  editorOf(text).SetIndent(Indent::Left, 300);
  text.EndInPlaceEdit();

  REQUIRE(text.GetText() == "First\rDear []\rBye");
  ParagraphFormat moved = odd;
  moved.leftIndent = 300;
  CHECK(text.GetParagraphs()[0]->GetFormat() == odd);
  CHECK(text.GetParagraphs()[1]->GetFormat() == odd);
  CHECK(text.GetParagraphs()[2]->GetFormat() == moved);
  CHECK(text.GetCharacterSpacing() == 123);
  CHECK((text.GetFieldElement(0) == name && name->GetOwner() == &text));
}

TEST_CASE_FIXTURE(Editing, "Only the outermost end of an edit brings it back, and only if there was one") {
  RDTextObject& text = report.addText("abc");
  // The address tells whether the paragraphs were built anew: an edit without a change must leave
  // the same object in place.
  const RDParagraph* untouched = text.GetParagraphs()[0];
  must(text.BeginInPlaceEdit(window));
  text.EndInPlaceEdit();
  CHECK(text.GetParagraphs()[0] == untouched);

  must(text.BeginInPlaceEdit(window));
  type(text, 3, "d");
  // Edits nest. The inner end leaves "d" in the editor, and only the end that matches the first
  // beginning brings it back.
  must(text.BeginInPlaceEdit(window));
  text.EndInPlaceEdit();
  CHECK(text.GetText() == "abc");
  text.EndInPlaceEdit();
  CHECK(text.GetText() == "abcd");

  must(text.BeginInPlaceEdit(window));
  type(text, 4, "e");
  // The edit is still open here, so what was typed has to be taken from the editor when the report
  // is written.
  CHECK(report.reread()->details().FindTextObjectByText("abcde"));
}

TEST_CASE_FIXTURE(Editing, "Setters change the editor's text too") {
  RDTextObject& text = report.addText("old |{Orders.Id}| |{Orders.Date}");
  ParagraphFormat theirs;
  // The editor has to exist before the setters run, or there would be no second copy to keep in
  // step.
  editorOf(text);
  text.SetLineSpacing(240, vrExactSpacing);
  REQUIRE_FALSE(editorOf(text).GetParagraphFormat(1, theirs));
  CHECK(theirs.lineSpacing == 240);

  REQUIRE_FALSE(text.SetCharacterSpacing(130));
  CHECK(text.ApplyCharFormat(report.font(300)->GetCharFormat()));
  text.SetTextColour(Color(5));
  // "old " takes 0 to 3, the first field 4 and 5, the space 6, and the second field 7 and 8. The
  // selection therefore holds a space and one field, and only the field may take size 400 and
  // colour 6.
  text.SetEngineSelection({6, 9});
  CHECK(text.ApplyCharFormatToSelectedFields({.mask = CFM_SIZE, .size = 400}, Color(6)));
  // Takes the paragraphs from the editor, so a setter that had changed only the text object's side
  // would lose its effect here.
  REQUIRE_FALSE(text.SyncParagraphsFromEngine());
  for (auto& element : text.GetParagraphs()[0]->GetElements()) {
    const bool selected = element.get() == text.GetFieldElement(1);
    CHECK(*element->GetFontColour().values() ==
          RDFontColourInstance{report.font(selected ? 400 : 300), Color(selected ? 6 : 5)});
    CHECK(element->GetCharacterSpacing() == 130);
  }

  text.DeleteFieldElement(0);
  REQUIRE_FALSE(text.SyncParagraphsFromEngine());
  // The two spaces around the deleted field both stay.
  CHECK(text.GetText() == "old  []");
  REQUIRE_FALSE(text.SetText("new"));
  REQUIRE_FALSE(text.SyncParagraphsFromEngine());
  CHECK(text.GetText() == "new");
}

// One letter lies across two elements here: a base with its accent, a conjunct, or an emoji with
// its skin tone. It must come back neither doubled nor lost, with the second element's colour
// still in place.
TEST_CASE_FIXTURE(Editing, "A letter whose parts look different comes back from the editor once") {
  for (const char* written : {"e|\u0301", "स्|म", "👍|🏽"}) {
    RDTextObject& text = report.addText(written);
    const std::string before = text.GetText();
    text.GetParagraphs()[0]->GetElements()[1]->SetColour(Color(9));
    editorOf(text);
    must(text.SyncParagraphsFromEngine());
    CHECK(text.GetText() == before);
    CHECK(text.GetParagraphs()[0]->GetElements()[1]->GetFontColour().GetColour() == Color(9));
  }
}

TEST_CASE_FIXTURE(Editing, "A text that is set anew has the same formats in the editor") {
  RDTextObject& text = report.addText(
      "old", {.leftIndent = 300, .lineSpacing = 0x20000, .tabStops = {{900, TabAlignment::Right}}});
  editorOf(text);
  must(text.SetText("new"));
  // Read before the sync, so it is the text object's own view. Equality afterwards means that the
  // editor had been given the same format, tab stops included.
  const ParagraphFormat format = text.GetParagraphs()[0]->GetFormat();
  must(text.SyncParagraphsFromEngine());
  CHECK((text.GetText() == "new" && text.GetParagraphs()[0]->GetFormat() == format));
}

TEST_CASE_FIXTURE(
    Editing, "A field that changes or goes while a window shows it is measured anew, or goes there too") {
  RDTextObject& text = report.addText("on |{Orders.Discount}| z");
  must(text.BeginInPlaceEdit(window));
  type(text, 2, "e");
  auto& editor = static_cast<RDRichTextEditor&>(editorOf(text));
  const auto widthOfField = [&] {
    // The text is now "one [] z", so the field has places 4 and 5.
    editor.SetSelection({4, 6});
    return editor.GetEmbedBounds().width();
  };
  // With the option off, the width of the field follows its number format, which the next steps
  // change. The layout is thrown away by hand, since neither the option nor the format is expected
  // to do so.
  GetNewReportOptions().ShowFields = false;
  text.InvalidateLayout();
  const int32_t before = widthOfField();
  changeFieldFormat(*text.GetFieldElement(0), [](auto& f) { f.number.edit().decimalPlaces = 9; });
  text.InvalidateLayout();
  const int32_t widened = widthOfField();
  CHECK(widened > before);
  // No InvalidateLayout follows this change: the narrower type of the column has to reach the open
  // editor by itself.
  report.database().changeColumn("Orders.Discount", [](FieldDescription& c) {
    c.type = FieldType::Int32s;
    c.length = 4;
  });
  CHECK(widthOfField() < widened);
  GetNewReportOptions().ShowFields = true;
  CHECK(text.GetText() == "one [] z");

  // The selection surrounds the field. Deleting its two places moves the end from 7 to 5 and
  // leaves the beginning alone.
  editor.SetSelection({1, 7});
  text.DeleteFieldElement(0);
  CHECK(editor.GetSelection() == TextRange{1, 5});
  text.EndInPlaceEdit();
  CHECK(text.GetText() == "one  z");
}

// The document exists already when the second width is set, so the new width must reach it and not
// only a document made later.
TEST_CASE_FIXTURE(Editing, "The editor breaks its lines at the width that a grid gives the text") {
  RDTextObject& text = report.addText("three short words");
  text.SetWidth(5000);
  CHECK(editorOf(text).GetNumLines() == 1);
  text.SetWidth(500);
  CHECK(editorOf(text).GetNumLines() == 3);
}

TEST_CASE_FIXTURE(Editing, "Only a plain run lets the editor's document go") {
  for (const bool plain : {true, false}) {
    RDTextObject& text = report.addText(plain ? "abc" : "a\tc");
    REQUIRE_FALSE(text.EnsureEngineDocumentLoaded());
    text.ReleaseEngineDocument();
    // Both parts must agree with plain: "abc" is simple and its document is gone, while the tab
    // makes the other text not simple and its document stays.
    CHECK((text.simpleText == plain && !text.GetEngineDocument() == plain));
  }
}

TEST_CASE_FIXTURE(Editing, "A field of another report becomes one of the text's own report") {
  TestReport other;
  RDTextObject& text = report.addText("{Orders.Date}");
  // Place 1 lies within the two places of the first field. The new field still goes behind it and
  // gets index 1.
  editorOf(text).SetSelection({1, 1});
  REQUIRE_FALSE(
      text.InsertFieldAtSelection(*makeRef<RDFieldElement>(other.field("Orders.Id"), report.font())));
  REQUIRE_FALSE(text.SyncParagraphsFromEngine());
  CHECK(text.GetFieldElement(1)->GetFieldDefinition() == &report.field("Orders.Id"));
}

TEST_CASE_FIXTURE(Editing, "Copying takes the selection, and leaves its fields with the text") {
  RDTextObject& text = report.addText("Dear |{Customers.Name}|, hello");
  // Places 3 and 4 are "r" and the space, and 5 and 6 the field, which plain text shows as "[]".
  editorOf(text).SetSelection({3, 7});
  COleDataSource data;
  REQUIRE_FALSE(text.CopyToDataSource(data));
  CHECK(data.data(CF_TEXT) == "r []");
  // The copied field must be a new element; if the text's own were handed over, its owner would
  // change.
  CHECK(text.GetFieldElement(0)->GetOwner() == &text);
  RDTextObject pasted(&report.details());
  REQUIRE_FALSE(pasted.PasteFromDataObject(data));
  CHECK(pasted.GetFieldElement(0)->GetFieldDefinition() == &report.field("Customers.Name"));
}

TEST_CASE_FIXTURE(Editing, "Pasting takes the best format, or the one that is asked for") {
  const ClipFormat own = RDTextObject::GetOwnClipboardFormat(), html = RegisterClipboardFormat("HTML Format"),
                   rtf = RegisterClipboardFormat("Rich Text Format");
  COleDataSource copied;
  // The content of the text's own format is taken from a real copy, as a test could not write it
  // by hand.
  REQUIRE_FALSE(report.addText("own").CopyToDataSource(copied));
  const std::map<ClipFormat, std::string> blocks{
      {own, *copied.data(own)}, {html, "web"}, {rtf, "{\\rtf1 rich}"}, {CF_TEXT, "plain"}};
  // The order in which formats are offered does not count: own comes before HTML, HTML before RTF,
  // and plain text last. A format that is asked for beats a better one, and 0 asks for none. With
  // nothing offered, pasting succeeds and gives an empty text.
  const struct {
    std::vector<ClipFormat> offered;
    ClipFormat wanted;
    const char* text;
  } cases[] = {
      {{CF_TEXT, rtf, html, own}, 0, "own"}, {{CF_TEXT, rtf, html}, 0, "web"},
      {{CF_TEXT, rtf}, 0, "rich"},           {{CF_TEXT}, 0, "plain"},
      {{CF_TEXT, own}, CF_TEXT, "plain"},    {{}, 0, ""},
  };
  for (const auto& c : cases) {
    COleDataSource data;
    for (ClipFormat format : c.offered) data.CacheGlobalData(format, blocks.at(format));
    RDTextObject pasted(&report.details());
    CHECK_FALSE(pasted.PasteFromDataObject(data, c.wanted));
    CHECK(pasted.GetText() == c.text);
    CHECK(pasted.simpleText == (pasted.GetText() == "plain"));
  }
}

TEST_CASE_FIXTURE(Editing, "The paragraphs of a rich value become paragraphs of the text") {
  // A slash parts the lines. The text before the field joins the value's first paragraph and the
  // text behind it the last, as in "(a" and "c)". A <p> at the end opens no empty paragraph, while
  // each <br> begins a new one.
  const struct {
    const char *text, *value, *lines;
    int32_t paragraphs;
  } cases[] = {
      {"(|{Orders.Notes}|)", "a<p>b<p>c", "(a/b/c)", 3},
      {"(|{Orders.Notes}", "a<p>", "(a", 1},
      {"{Orders.Notes}¶next", "a<br><br>b", "a//b/next", 4},
      {"(|{Orders.Notes}|)", "", "()", 1},
  };
  for (const auto& c : cases) {
    RDTextObject& text = report.addText(c.text, {.leftIndent = 77});
    readAsHtml(*text.GetFieldElement(0));
    text.GetFieldElement(0)->SetColour(Color(9));
    report.database().column("Orders.Notes").rows[0] = ValueBytes::OfText(c.value);
    const Ref<RDParagraphArray> shown = report.formatted(text);
    CHECK(linesOf(*shown) == c.lines);
    CHECK(shown->GetSize() == c.paragraphs);
    CHECK(shown->Last().GetFormat().leftIndent == 77);
    // The first paragraph ends with a piece of the value, which has the field's colour. An empty
    // value leaves no element, so there the last one is ")" with colour 0.
    CHECK((*shown)[0]->GetElements().back()->GetFontColour().GetColour() == Color(*c.value ? 9 : 0));
  }
  CHECK(report.addText("a").ImportText("b", vrStandardText) == error::notImplemented);
}

TEST_CASE_FIXTURE(Editing,
                  "A rich value formats the paragraphs that it begins, and the text those that it does not") {
  // What stands first in a paragraph decides its format. In the third case "(" keeps the first one
  // right-aligned, while b begins the second and centres it together with ")". In the fourth, the
  // second field's a joins the centred b of the first.
  const struct {
    const char *text, *value;
    std::vector<int32_t> alignments;
  } cases[] = {
      {"{Orders.Notes}", "<center>a</center>b", {vrHorCenterAlign, vrRightAlign}},
      {"{Orders.Notes}|!", "<p align=center>a", {vrHorCenterAlign}},
      {"(|{Orders.Notes}|)", "<center>a<p>b</center>", {vrRightAlign, vrHorCenterAlign}},
      {"{Orders.Notes}|{Orders.Notes}",
       "a<p align=center>b",
       {vrRightAlign, vrHorCenterAlign, vrHorCenterAlign}},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    RDTextObject& text = report.addText(c.text, {.leftIndent = 77, .alignment = vrRightAlign});
    for (RDFieldElement* field : text.GetFieldElements()) readAsHtml(*field);
    report.database().column("Orders.Notes").rows[0] = ValueBytes::OfText(c.value);
    std::vector<int32_t> alignments;
    const Ref<RDParagraphArray> shown = report.formatted(text);
    for (auto& paragraph : *shown) {
      alignments.push_back(paragraph->GetFormat().alignment);
      CHECK(paragraph->GetFormat().leftIndent == 77);
    }
    CHECK(alignments == c.alignments);
  }
}

TEST_CASE("An editor that does not start fails rich values and edits, and nothing else") {
  const auto failing = [](Ref<RDRichTextDocument>&) {
    return QMSetError(error::textEngineFailed);
  };
  // The factory is static, so the old one is kept and put back at the end; otherwise later tests
  // would get no editor.
  const RDRichTextDocument::Factory before = RDRichTextDocument::SetFactory(failing);
  TextReport report;
  std::unique_ptr<RDTextObject> empty;
  CHECK_FALSE(RDTextObject::CreateForSection(empty, &report.details()));

  RDTextObject& text = report.addText("{Orders.Notes}");
  readAsHtml(*text.GetFieldElement(0));
  Ref<RDParagraphArray> shown;
  // The format call reports the field that failed, and the root of the current error still tells
  // why.
  CHECK(report.format(text, *report.reader(), shown) == error::embeddedFieldNotFormatted);
  CHECK(QMGetCurrentError()->GetRootCode() == error::textEngineFailed);

  CWnd window;
  CHECK(text.BeginInPlaceEdit(window) == error::textEngineFailed);
  // A beginning that fails must leave no trace of an edit.
  CHECK_FALSE(text.IsInEditHighlight());
  RDRichTextDocument::SetFactory(before);
}
