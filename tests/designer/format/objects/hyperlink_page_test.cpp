/*
 * Checks the page that gives an object a hyperlink, both for a field and in the sheet that asks
 * for a report file. LinkedField puts a starting link on a field, edit plays a script on the page
 * and submits the resulting commands after OK, and link reads back what the field has then. A link
 * consists of a text and an optional formula, so the tests follow both, as well as the uses of
 * fields, which must not change when nothing was changed or the user cancels.
 */
#include "designer/format/objects/hyperlink_page.h"

#include "designer/format/field_sheets.h"
#include "designer/format/text/played_sheet.h"
#include "dialogs/format-pages.h"
#include "framework/options/options_store.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "report/formats/highlighting.h"
#include "support/field_uses.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Both parts count when links are compared, since an object can keep a text beside its formula. An
// empty formula stands for none.
struct Link {
  std::string text, formula;
  bool operator==(const Link&) const = default;
};

DialogScript linkPage() {
  return DialogScript(hyperlinkPage::kTemplate);
}

struct LinkedField : FormatReport {
  // The format is copied, changed and set again as a whole.
  explicit LinkedField(const Link& link, std::string_view shown = "Customers.Name")
      : object(addField(shown)) {
    RDReportObjectFormat format = *object.GetObjectFormat();
    format.edit().hyperlink = link.text;
    // Stays null when the link has no formula, and setting null below leaves the attribute without
    // one.
    RDFormulaFieldDefinition* formula = nullptr;
    if (!link.formula.empty())
      must(CreateAttributeFormula(fields(), link.formula, kTextAttribute, FormulaName::Hyperlink,
                                  object.GetFieldDefinition(), formula));
    format.SetFormula(ObjectAttribute::Hyperlink, formula);
    must(object.SetObjectFormat(format));
  }
  // A missing formula is returned as empty text, so a field without any hyperlink equals Link{}.
  Link link() const {
    const RDReportObjectFormat& format = *object.GetObjectFormat();
    const auto* formula = format.GetFormula(ObjectAttribute::Hyperlink);
    return {format->hyperlink, formula ? formula->GetFormulaText() : ""};
  }
  // The sheet opens on its Hyperlink tab. Changes reach the field as commands submitted to the
  // document, and only after OK.
  void edit(const DialogScript& steps, int button = IDOK) {
    VFieldObjectPropertySheet sheet(nullptr, object, FormatTab::Hyperlink);
    playSheet(sheet, {steps}, button);
    if (button == IDOK) must(document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  }
  RDFieldObject& object;
};

// Checks that the given radio button is the chosen one and that the address edit shows the text.
std::function<bool(CDialog&)> shows(uint16_t radio, std::string text) {
  return [=](CDialog& page) {
    CHECK(page.GetDlgItem(radio)->SendMessage(BM_GETCHECK) == BST_CHECKED);
    CHECK(page.GetDlgItem(hyperlinkPage::kText)->GetWindowText() == text);
    return true;
  };
}

std::function<bool(CDialog&)> browsesFor(std::string name) {
  return [=](CDialog& page) {
    // The script for the file dialog must be queued before the click, because SendMessage returns
    // only after the click has been handled, and that includes the whole file dialog.
    DialogScript(kFileDialog).setText(CFileDialog::kName, name).press(IDOK).queue();
    page.GetDlgItem(hyperlinkPage::kBrowse)->SendMessage(BM_CLICK);
    return true;
  };
}

}  // namespace

TEST_CASE("the Hyperlink page knows each kind, and changes none that nobody touches") {
  using enum hyperlinkPage::Id;
  const struct {
    Link link;
    uint16_t kind;
    std::string address;
  } cases[] = {
      {{}, kNoHyperlink, ""},
      {{"http://www.example.com"}, kWeb, "http://www.example.com"},
      {{"https://example.org/a"}, kWeb, "https://example.org/a"},
      {{"mailto:a@example.org"}, kMail, "mailto:a@example.org"},
      {{"file:///home/a.html"}, kFile, "file:///home/a.html"},
      {{"", "\"http://\" & \"a.org\""}, kWeb, ""},
      {{"", "{Customers.Name}"}, kFieldValue, "{Customers.Name}"},
      {{"", "\"http://a.org/\" & {Customers.Name}"}, kFieldValue, "{Customers.Name}"},
  };
  for (const auto& one : cases) {
    CAPTURE(one.link.text + one.link.formula);
    LinkedField field(one.link);
    const std::string uses = usesOf(field.fields());
    field.edit(linkPage().expect(shows(one.kind, one.address)));
    CHECK(field.link() == one.link);
    // Goes through kinds that need a formula as well as those that need a text, then cancels. A
    // formula left behind would show up in the uses.
    field.edit(linkPage().press(kMail).press(kFieldValue).check(kIsMailAddress).press(kNoHyperlink),
               IDCANCEL);
    CHECK(field.link() == one.link);
    CHECK(usesOf(field.fields()) == uses);
  }
}

TEST_CASE("an object gets the hyperlink that the user chooses") {
  using enum hyperlinkPage::Id;
  const Link web{"http://www.example.com"}, name{"", "{Customers.Name}"};
  // Choosing the field's value replaces the text by a formula, and the mail box puts "mailto:" &
  // in front of it or takes it away again. Leaving that kind without typing an address drops the
  // formula, while coming back restores it. A text typed after a formula removes the formula, but
  // a formula written after a text leaves the text in place beside it.
  const struct {
    Link before;
    DialogScript steps;
    Link after;
  } cases[] = {
      {{}, linkPage().press(kWeb).setText(kText, "http://www.example.org"), {"http://www.example.org"}},
      {{}, linkPage().press(kMail).setText(kText, "mailto:b@example.org"), {"mailto:b@example.org"}},
      {web, linkPage().press(kMail), web},  // A prefix alone leads nowhere.
      {web, linkPage().press(kNoHyperlink), {}},
      {web, linkPage().press(kFieldValue), name},
      {{}, linkPage().press(kFieldValue).check(kIsMailAddress), {"", "\"mailto:\" & {Customers.Name}"}},
      {{"", "\"mailto:\" & {Customers.Name}"}, linkPage().check(kIsMailAddress, false), name},
      {name, linkPage().press(kWeb), {}},
      {name, linkPage().press(kWeb).press(kFieldValue), name},
      {{"", "\"http://a.org\""}, linkPage().setText(kText, "http://b.org"), {"http://b.org"}},
      {{},
       linkPage().press(kWeb).step("formula", writesFormula(kFormula, "\"http://a.org\"")),
       {"", "\"http://a.org\""}},
      {{},
       linkPage()
           .press(kWeb)
           .step("formula", writesFormula(kFormula, "\"http://a.org\""))
           .press(kNoHyperlink),
       {}},
      // Of a text and a formula, the later one counts.
      {{},
       linkPage()
           .press(kWeb)
           .step("formula", writesFormula(kFormula, "\"http://a.org\""))
           .setText(kText, "http://b.org"),
       {"http://b.org"}},
      {{},
       linkPage()
           .press(kWeb)
           .setText(kText, "http://b.org")
           .step("formula", writesFormula(kFormula, "\"http://a.org\"")),
       {"http://b.org", "\"http://a.org\""}},
  };
  for (const auto& one : cases) {
    CAPTURE(one.before.text + one.before.formula + " -> " + one.after.text + one.after.formula);
    LinkedField field(one.before);
    field.edit(one.steps);
    // The parts are compared one by one, so a failure tells which of them is wrong.
    CHECK(field.link().text == one.after.text);
    CHECK(field.link().formula == one.after.formula);
  }
}

TEST_CASE("only texts of the database can be hyperlinks themselves") {
  // The name is a text field and the amount a number, so the choice is enabled for the first and
  // disabled for the second.
  for (const auto& [name, expected] : {std::pair{"Customers.Name", true}, {"Orders.Amount", false}}) {
    LinkedField field({}, name);
    field.edit(linkPage().expect([&](CDialog& page) {
      return page.GetDlgItem(hyperlinkPage::kFieldValue)->IsWindowEnabled() == expected;
    }));
  }
}

TEST_CASE("files are found by browsing") {
  const TestFolder folder;
  writeFile(folder / "a.html", "");
  SetExportDirectory(folder / "a.html");
  LinkedField field({});
  field.edit(linkPage().press(hyperlinkPage::kFile).step("file", browsesFor("a.html")));
  CHECK(field.link() == Link{"file://" + folder / "a.html"});
  // The directory is set outside this test's own objects, so it is emptied again for the tests
  // that follow. A failed CHECK does not stop the test, so this line still runs.
  SetExportDirectory({});
}

TEST_CASE("a sheet asks for a report file") {
  using enum hyperlinkPage::Id;
  const TestFolder folder;
  const std::string path = folder / "a.rpt";
  writeFile(path, "");
  FormatReport report;
  // This sheet belongs to a document and not to an object, so there are no change commands to
  // submit.
  VHyperlinkSheet sheet(uint16_t(textId::formatHyperlink), report.document(), nullptr);
  playSheet(sheet,
            {linkPage()
                 .expect([](CDialog& page) {
                   // Only a report file makes sense here, so the other kinds are disabled, and so
                   // is the formula button.
                   for (uint16_t other : {kWeb, kMail, kFile, kFieldValue, kNoHyperlink, kFormula})
                     CHECK_FALSE(page.GetDlgItem(other)->IsWindowEnabled());
                   return true;
                 })
                 .step("file", browsesFor(path))
                 .expect(shows(kReport, path))
                 .step("look", looksRight("hyperlinkPage-report"))},
            IDOK, textId::formatHyperlink);
  // The sheet keeps the chosen path, and the caller reads it after OK. The file is empty, so
  // choosing one does not depend on its contents.
  CHECK(sheet.GetReportFile() == path);
}

TEST_CASE("the Hyperlink page looks right for each kind") {
  using enum hyperlinkPage::Id;
  // One page goes through the kinds in turn, starting with none because the field has no link.
  // Each look therefore also shows that the controls of the kind before have gone.
  LinkedField field({});
  field.edit(linkPage()
                 .step("look", looksRight("hyperlinkPage-none"))
                 .press(kWeb)
                 .step("look", looksRight("hyperlinkPage-web"))
                 .press(kMail)
                 .step("look", looksRight("hyperlinkPage-mail"))
                 .press(kFile)
                 .step("look", looksRight("hyperlinkPage-file"))
                 .press(kFieldValue)
                 .step("look", looksRight("hyperlinkPage-field")));
}
