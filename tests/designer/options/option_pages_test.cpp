// The pages of the sheet "Default Settings", opened as the designer opens them.
#include "designer/options/editor_page.h"
#include "designer/options/fields_page.h"
#include "designer/options/fonts_page.h"
#include "designer/options/layout_page.h"
#include "designer/options/new_report_page.h"
#include "designer/options/reporting_page.h"
#include "dialogs/boolean-format.h"
#include "dialogs/border-format.h"
#include "dialogs/common-format.h"
#include "dialogs/editor-options.h"
#include "dialogs/font.h"
#include "dialogs/format-pages.h"
#include "dialogs/layout-options.h"
#include "dialogs/new-report-options.h"
#include "dialogs/options.h"
#include "framework/app/module_app.h"
#include "output/export/installed.h"
#include "platform/system/registry.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_box.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "report/commands/formats/new_field_object.h"
#include "report/formats/default_formats.h"
#include "support/change_controls.h"
#include "support/dialog_look.h"
#include "support/measured_in.h"
#include "support/test_pch.h"
#include "text_ids.h"

using namespace vr;

namespace {

// The user's settings lie in files of the test.
struct UserSettings {
  TestFolder folder;
  QMModuleApp app;
  // Without an argument the settings begin in an empty folder of the case; with one, the user's
  // settings come from the file that another process has written.
  explicit UserSettings(const char* registry = nullptr) {
    app.registryKey = "Maker";
    app.profileName = "Designer";
    useRegistryFiles(registry ? registry : folder / "user", folder / "machine");
    // Options that were loaded earlier are dropped once the files are set, so that the next access
    // reads from these files.
    forget();
  }
  // Drops the loaded options as well as the files, or the next case would go on with the values of
  // this one.
  ~UserSettings() {
    forget();
    useRegistryFiles({}, {});
  }
  // The options and the default formats of fields are kept separately in memory, so both have to
  // be dropped, just as save() has to store both.
  static void forget() {
    FreeOptions();
    RDDefaultFieldFormats::ReleaseInstance();
  }
  static void save() {
    SaveOptions();
    RDDefaultFieldFormats::SaveIfCreated();
  }
};

// Opens the sheet with the six pages, in the designer's order.
bool play(const std::vector<DialogScript>& steps, int button = IDOK,
          const std::vector<DialogScript>& dialogsOfPages = {}) {
  // Each page's steps run as one step of the sheet, named after the page's template. The script
  // ends with the given button, so pages without steps are opened in the sheet but left alone.
  DialogScript sheet(textId::defaultSettings);
  for (const DialogScript& page : steps) sheet.step(std::to_string(page.templateId()), onPage(page));
  sheet.step("look", looksRight("default-settings")).press(uint16_t(button)).queue();
  // These answer the dialogs that the pages' buttons open. They are queued behind the sheet and
  // must stand in the order in which the buttons are pressed.
  for (DialogScript dialog : dialogsOfPages) dialog.queue();
  VLayoutOptionsPage layout;
  VNewReportOptionsPage newReport;
  VFileOptEditorPage editor;
  VReportingOptionsPage reporting;
  VFieldsOptionsPage fields;
  VFontsOptionsPage fonts;
  // True if the sheet was confirmed, false if it was cancelled. Failed steps are reported by the
  // check below, not by the result.
  const bool confirmed = ChangeOptions(nullptr, {&layout, &newReport, &editor, &reporting, &fields, &fonts});
  CHECK(DialogScript::failures() == "");
  return confirmed;
}

// A wrong text is reported by CHECK, and the step itself passes, so that the script goes on and
// the sheet still closes. The text is held as a copy because the step runs later.
std::function<bool(CDialog&)> reads(uint16_t control, std::string text) {
  return [=](CDialog& page) {
    CHECK(page.GetDlgItem(control)->GetWindowText() == text);
    return true;
  };
}
// Reports a mismatch in the same way as reads() and lets the script continue.
std::function<bool(CDialog&)> isEnabled(uint16_t control, bool on) {
  return [=](CDialog& page) {
    CHECK(page.GetDlgItem(control)->IsWindowEnabled() == on);
    return true;
  };
}

// Looks at the page and changes nothing, which makes it fit for proving that a mere visit leaves
// the options alone.
DialogScript visit(uint16_t page) {
  return DialogScript(page).step("look", looksRight());
}
std::vector<DialogScript> visitAll() {
  return {visit(layoutOptionsPage::kTemplate), visit(newReportPage::kTemplate),
          visit(editorOptionsPage::kTemplate), visit(reportingPage::kTemplate),
          visit(fieldOptionsPage::kTemplate),  visit(fontOptionsPage::kTemplate)};
}

// Changes something on each page.
bool changeAll(int button) {
  using enum layoutOptionsPage::Id;
  // Each change has its row in kChanges, so the two must be altered together: "0.5" for the grid
  // is checked there as 720, and font size "14" as 280. The two dialogs at the end belong to the
  // buttons kBoolean and kFieldHeading, in this order.
  return play(
      {DialogScript(kTemplate)
           .check(kObjectNames)
           .setText(kGridSize, "0.5")
           .check(kShowRulerInEditWin, false),
       DialogScript(newReportPage::kTemplate).check(newReportPage::kReimportSubrptsOnFileOpen),
       DialogScript(editorOptionsPage::kTemplate)
           .select(editorOptionsPage::kElements, "Keyword")
           .select(editorOptionsPage::kText, "Red")
           .setText(editorOptionsPage::kTabSize, "8"),
       DialogScript(reportingPage::kTemplate)
           .select(reportingPage::kConvertDateTimeOption, "To Date")
           .select(reportingPage::kFormulaLanguageSyntax, "Basic Syntax"),
       DialogScript(fieldOptionsPage::kTemplate).press(fieldOptionsPage::kBoolean),
       DialogScript(fontOptionsPage::kTemplate).press(fontOptionsPage::kFieldHeading)},
      button,
      {DialogScript(textId::formatEditor)
           .step("alignment",
                 onPage(DialogScript(commonPage::kTemplate).select(commonPage::kAlignment, "Centered")))
           .step("words",
                 onPage(DialogScript(booleanPage::kTemplate).select(booleanPage::kOutputType, "Yes or No")))
           .step("border", onPage(DialogScript(borderPage::kTemplate).check(borderPage::kDropShadow)))
           .step("link", onPage(DialogScript(hyperlinkPage::kTemplate)
                                    .check(hyperlinkPage::kWeb)
                                    .setText(hyperlinkPage::kText, "http://example.org")))
           .press(IDOK),
       DialogScript(fontDialog::kTemplate)
           .select(fontDialog::kFace, "Courier New (Western)")
           .setText(fontDialog::kSize, "14")
           .press(IDOK)});
}

// The dialogs for formats and fonts are confirmed and just the sheet is cancelled, so what the
// pages have already taken over from those dialogs must be dropped too.
bool changeEverythingAndCancel() {
  constexpr uint16_t kFormatButtons[] = {fieldOptionsPage::kString,   fieldOptionsPage::kNumber,
                                         fieldOptionsPage::kCurrency, fieldOptionsPage::kDate,
                                         fieldOptionsPage::kTime,     fieldOptionsPage::kDateTime,
                                         fieldOptionsPage::kBoolean},
                     kFontButtons[] = {fontOptionsPage::kField, fontOptionsPage::kText,
                                       fontOptionsPage::kSummaryField, fontOptionsPage::kGroupNameField,
                                       fontOptionsPage::kFieldHeading};
  const auto all = [](uint16_t page) {
    return DialogScript(page).step("all", changesEverything());
  };
  DialogScript fields(fieldOptionsPage::kTemplate), fonts(fontOptionsPage::kTemplate);
  std::vector<DialogScript> dialogs;
  // Each press adds its dialog in the same turn, here and in the loop for the fonts, so the twelve
  // dialogs are queued in the order in which the buttons open them.
  for (uint16_t button : kFormatButtons) {
    fields.press(button);
    dialogs.push_back(DialogScript(textId::formatEditor)
                          .step("common", onPage(all(commonPage::kTemplate)))
                          .step("border", onPage(all(borderPage::kTemplate)))
                          .press(IDOK));
  }
  for (uint16_t button : kFontButtons) {
    fonts.press(button);
    dialogs.push_back(DialogScript(fontDialog::kTemplate).setText(fontDialog::kSize, "14").press(IDOK));
  }
  // Changing everything also unticks the text compatibility on the reporting page, which brings up
  // this warning even though the sheet is cancelled later.
  DialogScript::answer("different line breaks", IDOK);
  return play({all(layoutOptionsPage::kTemplate), all(newReportPage::kTemplate),
               all(editorOptionsPage::kTemplate), all(reportingPage::kTemplate), fields, fonts},
              IDCANCEL, dialogs);
}

// The name tells which option failed, as one loop checks them all. The function reads the options
// afresh at each call, so the same table serves before and after a change and in another process.
struct ChangedOption {
  std::string name;
  bool (*isChanged)();
};
// Each row must be false for fresh settings and true after changeAll(IDOK); a value that equals
// the default would fail the check after the cancelled sheet.
const ChangedOption kChanges[] = {
    {"object names",
     [] {
       // One tick box stands for two options, so both have to be set.
       return GetNewReportOptions().ShowFields && GetNewReportOptions().ShowObjectsNames;
     }},
    {"grid",
     [] {
       // Half an inch at 1440 twips to the inch: 0.5 * 1440 = 720.
       return GetNewReportOptions().GridSize == 720;
     }},
    {"rulers",
     [] {
       return !GetNewReportOptions().ShowRulerInEditWin;
     }},
    {"subreports",
     [] {
       return GetNewObjectOptions().ReimportSubrptsOnFileOpen;
     }},
    {"keywords",
     [] {
       // Red lies in the lowest byte of a colour, so 0x0000FF is pure red.
       return GetFormulaEditorOptions().Keyword == Color{0x0000FF};
     }},
    {"tabs",
     [] {
       return GetFormulaEditorOptions().TabSize == 8;
     }},
    {"date-times",
     [] {
       // The option holds the position of the row in the list: "To String" is 0 and "To Date" is
       // 1.
       return GetDatabaseOptions().ConvertDateTimeOption == 1;
     }},
    {"language",
     [] {
       return GetFormulaEditorOptions().FormulaLanguageSyntax == 1;
     }},
    {"alignment",
     [] {
       return GetNewObjectOptions().GetFormatEntry(int(FieldType::Boolean))->HorizontalAlignment ==
              vrHorCenterAlign;
     }},
    {"shadow",
     [] {
       return GetNewObjectOptions().GetBorderEntry(int(FieldType::Boolean))->DropShadow;
     }},
    {"hyperlink",
     [] {
       // Read from the look that a new Boolean field would get, so the link has to arrive there
       // and not just in the stored options.
       return lookOfNewObject(FieldType::Boolean).format->hyperlink == "http://example.org";
     }},
    {"words",
     [] {
       // This one lies in the default formats of fields and not in the options, so it reaches the
       // next process only if both are stored.
       return RDDefaultFieldFormats::GetInstance().GetValues(FieldType::Boolean).boolean->outputType ==
              vrYesOrNo;
     }},
    {"title font",
     [] {
       // The list shows the face together with its script, "Courier New (Western)", but the name
       // alone is stored. The size is in twips, 20 to the point: 14 * 20 = 280.
       const NewObjectFont& font = *GetNewObjectOptions().GetFontSlot(int(NewObjectFontSlot::FieldHeading));
       return font.Face == "Courier New" && font.TwipSize == 280;
     }},
};
constexpr char kRegistryVariable[] = "OPTION_PAGES_REGISTRY";

}  // namespace

TEST_CASE("what the next process finds of the option pages" * doctest::skip()) {  // the case below starts it
  // The variable names the file that the first process has stored. If it is not set, getenv gives
  // null and the case begins with fresh settings, in which the changes are missing.
  const UserSettings settings(getenv(kRegistryVariable));
  for (const ChangedOption& one : kChanges) CHECK_MESSAGE(one.isChanged(), one.name);
}

TEST_CASE_FIXTURE(UserSettings, "options that are set on the pages hold at once and in the next process") {
  // The cancelled run comes first: it shows that nothing is taken over and that the changes are
  // not the defaults anyway.
  CHECK_FALSE(changeAll(IDCANCEL));
  for (const ChangedOption& one : kChanges) CHECK_MESSAGE(!one.isChanged(), one.name);
  CHECK(changeAll(IDOK));
  for (const ChangedOption& one : kChanges) CHECK_MESSAGE(one.isChanged(), one.name);

  save();
  // A child process inherits the environment, so the variable must be set before it starts, and
  // the options must be stored by then.
  setenv(kRegistryVariable, (folder / "user").c_str(), 1);
  // Starts this same test program again. The filter must match the name of the case above, and
  // --no-skip is needed because that case is marked to be skipped.
  const std::string said = outputOf({"/proc/self/exe", "--no-skip", "-tc=what the next process finds*"});
  // The space in front keeps "11 passed" from matching. A filter that finds no case gives "0
  // passed" and fails here as well.
  CHECK_MESSAGE(said.find(" 1 passed") != said.npos, said);
}

TEST_CASE_FIXTURE(UserSettings,
                  "what the user leaves alone, or cancels, stays, also if no page can show it") {
  NewReportOptions& newReport = GetNewReportOptions();
  // More than the one inch, 1440 twips, that the page accepts when it is typed. The values below
  // are likewise ones that the pages cannot show or would refuse, such as a tab size of 0 where 1
  // is the least.
  newReport.GridSize = 5003;
  // The page has one tick box for both options, so it has no way to show them apart.
  newReport.ShowFields = false;
  newReport.ShowObjectsNames = true;
  FormulaEditorOptions& editor = GetFormulaEditorOptions();
  editor.Font = "Gone Mono";
  editor.FontSize = 7;
  editor.TabSize = 0;
  editor.Text = Color{0x123456};
  editor.FormulaLanguageSyntax = 7;
  DatabaseOptionsGroup& database = GetDatabaseOptions();
  database.ConvertDateTimeOption = 5;
  database.NRecordsThreshold = -5;
  NewObjectOptions& newObjects = GetNewObjectOptions();
  for (const FieldType type : {FieldType::Number, FieldType::Currency, FieldType::Boolean, FieldType::Date,
                               FieldType::Time, FieldType::DateTime, FieldType::String}) {
    newObjects.GetFormatEntry(int(type))->HorizontalAlignment = 7;
    newObjects.GetBorderEntry(int(type))->LeftLineStyle = vrLSDoubleLine;
  }
  // 205 twips are 10.25 points, a size between the usual ones that must not be rounded by a visit.
  newObjects.GetFontSlot(int(NewObjectFontSlot::Field))->TwipSize = 205;
  GetExportOptions().MailDestDLL = "K7TGONE";

  // Creates the default formats before the first save(). Otherwise they would first come into
  // being when a page uses them, and a later file could differ from the stored one without any
  // change by the user.
  RDDefaultFieldFormats::GetInstance();

  // The tuple holds copies of the options and not references, so before keeps the state of this
  // moment while the options themselves may change.
  const auto held = [] {
    return std::tuple(GetNewReportOptions(), GetNewObjectOptions(), GetFormulaEditorOptions(),
                      GetDatabaseOptions(), GetSavedDataOptions(), GetExportOptions());
  };
  const auto before = held();
  save();
  // The file is compared as well because it also covers the default formats, which are not in the
  // tuple.
  const std::string stored = readFile(folder / "user");
  // Both units are tried, since a size that is converted for display and back could come out
  // changed although nobody touched it.
  for (const MeasurementSystem one : {MeasurementSystem::Inches, MeasurementSystem::Centimetres}) {
    const MeasuredIn unit(one);
    CHECK(play(visitAll()));
    // The second pair of parentheses hands doctest a plain bool, so that it need not take the
    // comparison apart and print the tuples.
    CHECK((held() == before));
    CHECK_FALSE(changeEverythingAndCancel());
    CHECK((held() == before));
    save();
    CHECK((readFile(folder / "user") == stored));
  }
}

TEST_CASE_FIXTURE(UserSettings, "the size of the grid is shown in the user's unit") {
  using enum layoutOptionsPage::Id;
  using enum MeasurementSystem;
  // The sizes in centimetres fit 567 twips to the centimetre, rounded to the nearest: 0.3 * 567 =
  // 170.1 gives 170 and 2.5 * 567 = 1417.5 gives 1418. When the page is opened again, the size
  // appears with three decimals.
  const struct {
    MeasurementSystem unit;
    std::string typed;
    int32_t twips;
    std::string shown;
  } cases[] = {
      {Inches, "0.01", 15, "0.010"},  // not 14, which would come back as the usual size
      {Inches, "1", 1440, "1.000"},        {Centimetres, "0.3", 170, "0.300"},
      {Centimetres, "2.5", 1418, "2.500"}, {Centimetres, "2.54", 1440, "2.540"},
  };
  for (const auto& one : cases) {
    const MeasuredIn unit(one.unit);
    // Pressing another control after typing takes the user out of the field. The text must still
    // stand as it was typed, "1" and not "1.000".
    CHECK(play({DialogScript(kTemplate)
                    .setText(kGridSize, one.typed)
                    .press(kShowRulerInEditWin)
                    .expect(reads(kGridSize, one.typed))}));
    CHECK(GetNewReportOptions().GridSize == one.twips);
    // A second visit reads the stored twips back. 1418 twips are slightly more than 2.5 cm, yet
    // the field has to show 2.500.
    play({DialogScript(kTemplate)
              .expect(reads(kGridSize, one.shown))
              .expect(reads(kGridUnit, one.unit == Inches ? "in" : "cm"))});
  }
}

TEST_CASE_FIXTURE(UserSettings, "what is no value of an option keeps the sheet open") {
  using enum editorOptionsPage::Id;
  // Each row has a text that the control refuses, a part of the message that this brings up, and a
  // good text with which the sheet can be closed afterwards.
  const struct {
    uint16_t page, control;
    std::string typed, message, good;
  } cases[] = {
      {layoutOptionsPage::kTemplate, layoutOptionsPage::kGridSize, "2", "between 0.01 and 1", "1"},
      {layoutOptionsPage::kTemplate, layoutOptionsPage::kGridSize, "wide", "number", "1"},
      {kTemplate, kSize, "abc", "This is not a valid number.", "12"},
      {kTemplate, kSize, "0.5", "between 1 and 1638", "12"},
      {kTemplate, kTabSize, "101", "between 1 and 100", "2"},
  };
  for (const auto& one : cases) {
    CAPTURE(one.typed);
    // The answer has to be ready before the sheet opens, as the message box appears while IDOK is
    // being handled.
    DialogScript::answer(one.message, IDOK);
    DialogScript(textId::defaultSettings)
        .step("typed", onPage(DialogScript(one.page).setText(one.control, one.typed)))
        .press(IDOK)
        .expect([&](CDialog& sheet) {
          // The user must be led back to the wrong value. In a combo box the focus lies in the
          // edit field inside it, so a child of the control counts too.
          const CWnd* focus = CWnd::GetFocus();
          const CWnd* control = dynamic_cast<CPropertySheet&>(sheet).GetActivePage()->GetDlgItem(one.control);
          return focus && (focus == control || control->IsChild(focus));
        })
        .step("mended", onPage(DialogScript(one.page).setText(one.control, one.good)))
        .press(IDOK)
        .queue();
    VLayoutOptionsPage layout;
    VFileOptEditorPage editor;
    VReportingOptionsPage reporting;
    // The result is true because the second IDOK, after the mended value, closes the sheet.
    CHECK(ChangeOptions(nullptr, {&layout, &editor, &reporting}));
    CHECK(DialogScript::failures() == "");
  }
  // What the good texts amount to: 1 inch is 1440 twips, and 12 points are 12 * 20 = 240. No
  // refused value has stayed behind.
  CHECK(GetNewReportOptions().GridSize == 1440);
  CHECK(GetFormulaEditorOptions().FontSize == 240);
  CHECK(GetFormulaEditorOptions().TabSize == 2);
}

TEST_CASE_FIXTURE(UserSettings, "a form for new reports may only be the startup object if there is one") {
  using enum layoutOptionsPage::Id;
  // Where the host adds no viewers, both boxes are disabled, whatever the options say.
  play({DialogScript(kTemplate)
            .expect(isEnabled(kAddViewer, false))
            .expect(isEnabled(kViewerIsStartup, false))});
  // The flag is static, so it must be set before the pages are made, and reset at the end because
  // the fixture does not do so.
  VLayoutOptionsPage::hostAddsViewers = true;
  // With viewers allowed, the box for the startup object follows the other one: once no form is
  // added, it is disabled.
  play({DialogScript(kTemplate)
            .expect(isEnabled(kViewerIsStartup, true))
            .check(kAddViewer, false)
            .expect(isEnabled(kViewerIsStartup, false))});
  VLayoutOptionsPage::hostAddsViewers = false;
}

TEST_CASE_FIXTURE(UserSettings, "plain and selected text have the system's colours or their own") {
  using enum editorOptionsPage::Id;
  // The two colour lists must be enabled or disabled together, according to whether the chosen
  // element has colours of its own.
  const auto ownColours = [](bool on) {
    return [on](CDialog& page) {
      return page.GetDlgItem(kText)->IsWindowEnabled() == on &&
             page.GetDlgItem(kBackground)->IsWindowEnabled() == on;
    };
  };
  // The list begins with an element that uses the system's colours, so the colours cannot be
  // chosen at first. A comment has its own in any case, and there the box for the system's colours
  // is disabled instead.
  play({DialogScript(kTemplate)
            .expect([](CDialog& page) { return CWnd::GetFocus() == page.GetDlgItem(kElements); })
            .expect(ownColours(false))
            .select(kElements, "Comment")
            .expect(ownColours(true))
            .expect(isEnabled(kUseSystemColours, false))
            .select(kElements, "Text")
            .check(kUseSystemColours, false)
            .expect(ownColours(true))
            .select(kText, "Yellow")
            .select(kBackground, "Navy")
            .setText(kSize, "10.5")
            .step("look", looksRight("editor-colours"))});
  // A reference to the live options, so the checks after the second sheet see its result without
  // fetching them again.
  const FormulaEditorOptions& options = GetFormulaEditorOptions();
  CHECK_FALSE(options.UseWindowsColor);
  // Yellow is red and green together, 0x00FFFF, and navy is half of blue, 0x800000, with blue in
  // the highest of the three bytes.
  CHECK(options.Text == Color{0x00FFFF});
  CHECK(options.Background == Color{0x800000});
  // Half points are kept: 10.5 * 20 = 210.
  CHECK(options.FontSize == 210);

  // Reset returns to the system's colours and to 10 points, 200 in the options. The yellow chosen
  // before stays stored but is not used while the system's colours are on.
  play({DialogScript(kTemplate).press(kReset).expect(ownColours(false)).expect(reads(kSize, "10"))});
  CHECK(options.UseWindowsColor);
  CHECK(options.Text == Color{0x00FFFF});
  CHECK(options.FontSize == 200);
}

TEST_CASE_FIXTURE(UserSettings,
                  "for what a list lacks its first row is shown, and stored once it is chosen") {
  using enum reportingPage::Id;
  FormulaEditorOptions& editor = GetFormulaEditorOptions();
  editor.Font = "Gone Mono";
  editor.FormulaLanguageSyntax = 7;
  GetDatabaseOptions().ConvertDateTimeOption = 5;
  std::string face;
  // The fonts differ between machines, so the first row is read from the list and remembered in
  // face for the checks at the end.
  const auto showsFirstFace = [&](CDialog& page) {
    face = page.item<CComboBox>(editorOptionsPage::kFace)->GetLBText(0);
    return page.GetDlgItem(editorOptionsPage::kFace)->GetWindowText() == face;
  };
  DialogScript editors(editorOptionsPage::kTemplate), reporting(kTemplate);
  editors.expect(showsFirstFace);
  reporting.expect(reads(kConvertDateTimeOption, "To String"))
      .expect(reads(kFormulaLanguageSyntax, "Vantrel Syntax"));
  play({editors, reporting});
  // The page showed another font, but the user chose nothing, so the name that is not in the list
  // stays stored.
  CHECK(editor.Font == "Gone Mono");

  // The scripts keep their earlier checks and get further steps, so this visit first proves that
  // the first rows are shown again. Choosing the row that is already shown must count as a choice.
  play({editors.select(editorOptionsPage::kFace, 0), reporting.select(kConvertDateTimeOption, "To String")
                                                         .select(kFormulaLanguageSyntax, "Vantrel Syntax")});
  // An empty face would make the next comparison say nothing.
  CHECK(face != "");
  CHECK(editor.Font == face);
  CHECK(editor.FormulaLanguageSyntax == 0);
  CHECK(GetDatabaseOptions().ConvertDateTimeOption == 0);
}

TEST_CASE_FIXTURE(UserSettings, "the user is warned that texts of older reports will break otherwise") {
  using enum reportingPage::Id;
  // Prepared in advance, because the warning comes up as soon as the box is unticked.
  DialogScript::answer("different line breaks", IDOK);
  play({DialogScript(kTemplate).check(kTextCompatibility, false).check(kDiscardSavedDataOnLoad)});
  CHECK_FALSE(GetSavedDataOptions().Use70TextCompatability);
  CHECK(GetSavedDataOptions().discardSavedDataOnLoad);  // though it is never stored
  // Ticking the box again brings no warning, so no answer is prepared.
  play({DialogScript(kTemplate).check(kTextCompatibility)});
}

TEST_CASE_FIXTURE(UserSettings, "each button of the page Fields changes the formats of its kind") {
  // Each caption in tabs is followed by a space, the last one too, because hasTabs puts the text
  // together that way. Date-times get the pages for dates and for times.
  const struct {
    uint16_t button;
    FieldType type;
    std::string tabs;
  } kinds[] = {
      {fieldOptionsPage::kString, FieldType::String, "Common Border Hyperlink "},
      {fieldOptionsPage::kNumber, FieldType::Number, "Common Number Border Hyperlink "},
      {fieldOptionsPage::kCurrency, FieldType::Currency, "Common Currency Border Hyperlink "},
      {fieldOptionsPage::kDate, FieldType::Date, "Common Date Border Hyperlink "},
      {fieldOptionsPage::kTime, FieldType::Time, "Common Time Border Hyperlink "},
      {fieldOptionsPage::kDateTime, FieldType::DateTime, "Common Date Time Border Hyperlink "},
      {fieldOptionsPage::kBoolean, FieldType::Boolean, "Common Boolean Border Hyperlink "},
  };
  // Lists the buttons whose kind is aligned to the right, in the order of the table, so it can be
  // compared with expected as that grows.
  const auto changedKinds = [&] {
    std::string changed;
    for (const auto& kind : kinds)
      if (GetNewObjectOptions().GetFormatEntry(int(kind.type))->HorizontalAlignment == vrRightAlign)
        changed += std::to_string(kind.button) + " ";
    return changed;
  };
  std::string expected;
  for (const auto& kind : kinds) {
    // Refers to kind of this turn of the loop, which is sound because play() runs the script
    // before the turn ends.
    const auto hasTabs = [&](CDialog& sheet) {
      std::string tabs;
      const auto& pages = dynamic_cast<CPropertySheet&>(sheet);
      for (int i = 0; i < pages.GetPageCount(); ++i) tabs += pages.GetPage(i)->GetCaption() + " ";
      CHECK(tabs == kind.tabs);
      return true;
    };
    play({DialogScript(fieldOptionsPage::kTemplate).press(kind.button)}, IDOK,
         {DialogScript(textId::formatEditor)
              .expect(hasTabs)
              .step("alignment",
                    onPage(DialogScript(commonPage::kTemplate).select(commonPage::kAlignment, "Right")))
              .press(IDOK)});
    expected += std::to_string(kind.button) + " ";
    // After the second turn, for example, the buttons for strings and numbers must be listed and
    // no others: a button changes its own kind and leaves the earlier ones as they are.
    CHECK(changedKinds() == expected);
  }
}

TEST_CASE_FIXTURE(UserSettings, "new fields open the web site that the default format names") {
  play({DialogScript(fieldOptionsPage::kTemplate).press(fieldOptionsPage::kBoolean)}, IDOK,
       {DialogScript(textId::formatEditor)
            .step("link", onPage(DialogScript(hyperlinkPage::kTemplate)
                                     .check(hyperlinkPage::kWeb)
                                     .setText(hyperlinkPage::kText, "http://example.org")))
            .press(IDOK)});
  CHECK(lookOfNewObject(FieldType::Boolean).format->hyperlink == "http://example.org");
  // The link belongs to the kind whose button was pressed; numbers must not get it as well.
  CHECK(lookOfNewObject(FieldType::Number).format->hyperlink == "");
}

TEST_CASE_FIXTURE(UserSettings, "whole numbers follow the format of numbers, without its decimals") {
  play({DialogScript(fieldOptionsPage::kTemplate).press(fieldOptionsPage::kNumber)}, IDOK,
       {DialogScript(textId::formatEditor)
            .step("style", onPage(DialogScript(numberStylePage::kTemplate)
                                      .select(numberStylePage::kStyles, "(1,123.00)")))
            .press(IDOK)});
  // The chosen style shows two decimals and puts negative numbers in brackets. Int32s has no
  // button of its own and takes over the brackets, but keeps 0 decimals.
  const RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  CHECK(defaults.GetValues(FieldType::Number).number->decimalPlaces == 2);
  CHECK(defaults.GetValues(FieldType::Int32s).number->decimalPlaces == 0);
  CHECK(defaults.GetValues(FieldType::Int32s).number->negativeType == vrBracketed);
}

TEST_CASE_FIXTURE(UserSettings, "each button of the page Fonts changes the font of its kind") {
  using enum NewObjectFontSlot;
  const std::pair<uint16_t, NewObjectFontSlot> buttons[] = {
      {fontOptionsPage::kField, Field},
      {fontOptionsPage::kText, Text},
      {fontOptionsPage::kSummaryField, SummaryField},
      {fontOptionsPage::kGroupNameField, GroupNameField},
      {fontOptionsPage::kFieldHeading, FieldHeading}};
  for (const auto& [button, slot] : buttons) {
    // The size is taken from the last two digits of the button's id, so that buttons get different
    // sizes and a mixed-up slot is noticed. This needs ids whose last two digits differ and are
    // not 00. An id that ends in 12 gives 12 points, stored as 12 * 20 = 240 twips.
    const int32_t points = button % 100;
    play(
        {DialogScript(fontOptionsPage::kTemplate).press(button)}, IDOK,
        {DialogScript(fontDialog::kTemplate).setText(fontDialog::kSize, std::to_string(points)).press(IDOK)});
    CHECK(GetNewObjectOptions().GetFontSlot(int(slot))->TwipSize == points * 20);
  }
}

TEST_CASE_FIXTURE(UserSettings, "exports begin in a new report directory") {
  using enum newReportPage::Id;
  SetExportDirectory("/exports/orders.pdf");
  // Another option of the page is changed here, and the directory of the last export must survive
  // that, without the file's name.
  play({DialogScript(kTemplate).check(kReimportSubrptsOnFileOpen)});
  CHECK(GetExportDirectory() == "/exports/");
  GetNewReportOptions().ReportDirectory = folder.path;
  // Lies inside the case's folder, which is the report directory at this point, so the folder
  // dialog can offer it by name.
  TestFolder reports(folder.path);
  // The button is hidden, so nobody can press it.
  const auto browse = [](CDialog& page) {
    page.SendMessage(WM_COMMAND, kBrowse);
    return true;
  };
  // The list shows bare names, so the parent's path and the slash after it are cut off: size() + 1
  // characters.
  play({DialogScript(kTemplate).step("browse", browse)}, IDOK,
       {DialogScript(kFolderDialog)
            .click(CFileDialog::kList, reports.path.substr(folder.path.size() + 1))
            .press(IDOK)});
  // The chosen folder is stored with a slash at its end, and exports take over the same directory.
  CHECK(GetNewReportOptions().ReportDirectory == reports.path + "/");
  CHECK(GetExportDirectory() == reports.path + "/");
}

TEST_CASE_FIXTURE(InstalledExports, "reports go by mail to any destination but the disk") {
  using enum newReportPage::Id;
  // Sets up one export format and two libraries of destinations, one for the disk and one with two
  // entries, which the list is then checked against.
  installFormat("k7msample.so").formats = {{.name = "Sample"}};
  installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
  installDestination("k7tsample.so").destinations = {{.name = "A Drawer", .destinationId = 5},
                                                     {.name = "A Shelf", .destinationId = 6}};
  // Libraries and options that are already loaded are dropped, so that the page finds the ones
  // just installed.
  ExportDllManager::UnloadAll();
  FreeOptions();
  // Written in capitals and without the ending, the name must still lead to k7tsample.so, where
  // type 6 is "A Shelf".
  GetExportOptions().MailDestDLL = "K7TSAMPLE";
  GetExportOptions().MailDestType = 6;
  play({DialogScript(kTemplate).expect(reads(kMailDestination, "A Shelf")).expect([](CDialog& page) {
    return page.item<CComboBox>(kMailDestination)->FindStringExact(-1, "Disk file") == CB_ERR;
  })});
  // The entry was shown but not chosen, so the name keeps its capitals.
  CHECK(GetExportOptions().MailDestDLL == "K7TSAMPLE");
  play({DialogScript(kTemplate).step("choose", [](CDialog& page) {
    auto& list = *page.item<CComboBox>(kMailDestination);  // The user cannot, while nothing goes there.
    CHECK(!list.IsWindowEnabled());
    // SetCurSel does not notify the page, so the message that a user's choice would send is sent
    // by hand, with the notification code in the upper half of the parameter.
    list.SetCurSel(list.FindStringExact(-1, "A Drawer"));
    page.SendMessage(WM_COMMAND, kMailDestination | CBN_SELCHANGE << 16);
    return true;
  })});
  // Now that an entry is chosen, the name is stored as the library's file has it, in small
  // letters, and the type is that of "A Drawer".
  CHECK(GetExportOptions().MailDestDLL == "k7tsample");
  CHECK(GetExportOptions().MailDestType == 5);
  // Drops the options so that the next case does not find this destination in them.
  FreeOptions();
}
