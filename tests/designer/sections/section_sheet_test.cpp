// The Section Expert: its list, its pages, and what they make of a report.
#include "designer/sections/section_sheet.h"

#include "dialogs/section-expert.h"
#include "platform/base/enum_size.h"
#include "platform/window/script_steps.h"
#include "report/commands/sections/sections_report.h"
#include "support/change_controls.h"
#include "support/dialog_look.h"
#include "support/field_uses.h"
#include "support/format_pages.h"
#include "support/measured_in.h"
#include "support/test_pch.h"
#include "text_ids.h"

using namespace vr;

namespace {

// The order matters: the strings of x and - in the tests below have one character for each of
// these boxes, in this sequence.
constexpr uint16_t kChecks[] = {sectionPage::kHideForDrillDown,    sectionPage::kSuppress,
                                sectionPage::kPrintAtBottomOfPage, sectionPage::kNewPageBefore,
                                sectionPage::kNewPageAfter,        sectionPage::kResetPageNumberAfter,
                                sectionPage::kKeepTogether,        sectionPage::kSuppressIfBlank,
                                sectionPage::kUnderlaySection,     sectionPage::kMinimumFooter};
constexpr size_t kNoChecks = 3;  // AreaValue and FreeFormPlacement are not offered; BackColor is on Color.
// Ten boxes and three others make up the options. A new SectionOption does not compile until it
// gets a box here or is counted above.
static_assert(std::size(kChecks) + kNoChecks == enumSize<SectionOption>());

using List = SectionListPanel;

// What a person sees of a line: its text, and the boxes that are checked on Common.
std::vector<std::string> linesOf(CDialog& sheet) {
  std::vector<std::string> lines;
  CDialog* panel = nullptr;
  CDialog* page = nullptr;
  // The list and the Common page are both child dialogs of the sheet and are told apart by their
  // template.
  for (CWnd* child : sheet.children()) {
    auto* dialog = dynamic_cast<CDialog*>(child);
    if (dialog && dialog->templateId() == List::kTemplate) panel = dialog;
    if (dialog && dialog->templateId() == sectionPage::kTemplate) page = dialog;
  }
  auto& list = *panel->item<CListBox>(List::kList);
  for (int i = 0; i < list.GetCount(); ++i) {
    // Selecting a line makes the page show that line's options, which is why the boxes are read
    // inside this loop. The last line stays selected at the end.
    DialogScript(List::kTemplate).select(List::kList, i).run(*panel);
    std::string line = list.GetText(i) + " ";
    for (uint16_t check : kChecks) line += page->GetDlgItem(check)->SendMessage(BM_GETCHECK) ? 'x' : '-';
    lines.push_back(line);
  }
  return lines;
}

// Runs the Section Expert on a report with scripted steps. It refers to the report and does not
// own it, so the report must outlive it.
struct Sheet {
  explicit Sheet(SectionsReport& report) : report(report) {}

  // Plays the steps, and gives the report what they have made.
  void play(const std::vector<DialogScript>& steps, int button = IDOK) {
    DialogScript script{uint16_t(textId::sectionExpert)};
    // Each part is meant for one page or for the list, and onPage leads it from the sheet to its
    // place.
    for (const DialogScript& one : steps) script.step("part", onPage(one));
    // The lines are taken after all steps and just before the button is pressed, while the sheet
    // still has its windows.
    script.expect([this](CDialog& sheet) {
      lines = linesOf(sheet);
      return true;
    });
    // The whole script has to be queued before DoModal, which returns only when the sheet is
    // closed.
    script.press(uint16_t(button)).queue();
    VFormatSectionSheet sheet(nullptr, report.definition(), &report.section(0));
    // Only OK makes a command and submits it; after Cancel the edits are dropped together with the
    // sheet.
    if (sheet.DoModal() == IDOK) CHECK(report.document().ConfirmAndSubmitCommand(sheet.MakeCommand()) == 0);
    CHECK(DialogScript::failures() == "");
  }

  SectionsReport& report;
  std::vector<std::string> lines;  // as the list showed them last
};

DialogScript list(std::string line) {
  return DialogScript(List::kTemplate).select(List::kList, std::move(line));
}

}  // namespace

TEST_CASE("the report becomes what the Section Expert's list shows, and one undo takes it back") {
  using enum sectionPage::Id;
  const DialogScript common(kTemplate);
  // Steps name a line by its letter, and the letter goes by place, not by section. In the case
  // with four sections, A moves down twice and gives BCAD; "Details d" is then still D, which
  // moves up to BCDA.
  const struct {
    std::string what;
    // The number of detail sections at the start. With one, "Details" stands for area and section
    // together, and Insert puts the new section below it. With more, "Details" is a heading, and
    // the new section becomes the first.
    int32_t sections;
    // Merge joins the current section with the one below it and keeps the name of the upper: with
    // A, B and C, merging at b leaves AB, and merging at a leaves AC.
    std::vector<DialogScript> steps;
    std::string order;  // the sections of the details; new ones have no letter of their own
  } cases[] = {
      {"insert below a line for area and section", 1, {list("Details").press(List::kInsert)}, "A*"},
      {"insert on a heading", 2, {list("Details").press(List::kInsert)}, "*AB"},
      {"insert below a section", 2, {list("    Details a").press(List::kInsert)}, "A*B"},
      {"move down, and the other one up",
       4,
       {list("    Details a").press(List::kMoveDown).press(List::kMoveDown),
        list("    Details d").press(List::kMoveUp)},
       "BCDA"},
      {"merge", 3, {list("    Details b").press(List::kMerge)}, "AB"},
      {"merge until one is left",
       3,
       {list("    Details b").press(List::kMerge), list("    Details a").press(List::kMerge)},
       "A"},
      {"delete", 3, {list("    Details b").press(List::kDelete)}, "AC"},
      {"delete until one is left, and insert again",
       2,
       {list("    Details a").press(List::kDelete), list("Details").press(List::kInsert)},
       "B*"},
      {"options on the new section, which then goes up",
       1,
       {list("Details").press(List::kInsert),
        DialogScript(kTemplate).check(kUnderlaySection).check(kNewPageAfter),
        list("    Details b").press(List::kMoveUp)},
       "*A"},
      {"options of the area before it gets a second section",
       1,
       {list("Details"),
        DialogScript(kTemplate).check(kSuppressIfBlank).check(kNewPageAfter).check(kHideForDrillDown),
        list("Details").press(List::kInsert)},
       "A*"},
      {"a section's page break stays when it is left alone",
       2,
       {list("    Details b"), DialogScript(kTemplate).check(kNewPageAfter),
        list("    Details a").press(List::kDelete)},
       "B"},
      {"a section that is merged keeps the breaks of the lower one",
       3,
       {list("    Details b"), DialogScript(kTemplate).check(kNewPageAfter).check(kResetPageNumberAfter),
        list("    Details a").press(List::kMerge)},
       "AC"},
      {"in other areas",
       2,
       {list("Page Footer").press(List::kInsert), list("Page Footer").press(List::kInsert),
        list("Report Header").press(List::kInsert), DialogScript(kTemplate).check(kSuppress)},
       "AB"},
  };
  for (const auto& one : cases) {
    INFO(one.what);
    SectionsReport report(one.sections);
    const std::string before = report.save();
    Sheet sheet(report);
    sheet.play(one.steps);
    // Copied, because the second run below overwrites the lines.
    const std::vector<std::string> wanted = sheet.lines;
    std::string order;
    // The sections built with the report have names of one letter, so any other length marks a
    // section that was inserted.
    for (const auto& section : report.area().GetSections())
      order += section->GetName().size() == 1 ? section->GetName() : "*";
    CHECK(order == one.order);
    // However many steps were played, they reach the report as one command, and a single undo must
    // suffice.
    CHECK(report.undoNames() == Names{"Format Sections"});

    // Opens the sheet again on the changed report and presses OK at once. It must show the same
    // lines and add no second command.
    sheet.play({});
    CHECK(sheet.lines == wanted);
    CHECK(report.undoNames().size() == 1);
    must(report.document().Undo());
    CHECK(report.save() == before);
  }
}

TEST_CASE("the list has a line for each area and section, named with its group and its letter") {
  SectionsReport report(1);
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  // Groups are counted from 0, so this is the header of the second group, Customers.Name.
  RDArea& names = report.definition().GetGroupAreaPair(1)->GetHeaderArea();
  // The new section goes in at index 1, which makes it the one handed to the list below.
  must(report.submit<InsertSectionCommand>(names, 1));
  EditedSections sections(report.definition(), names.GetSections()[1]);
  // An area with one section takes a single line. With two it has a heading and an indented line
  // for each section, lettered a and b, as the second group's header shows.
  CHECK(sections.GetLineTexts() ==
        std::vector<std::string>{
            "Report Header", "Page Header", "Group Header #1: Customers.Country - A",
            "Group Header #2: Customers.Name - A", "    Group Header #2a: Customers.Name - A",
            "    Group Header #2b: Customers.Name - A", "Details", "Group Footer #2: Customers.Name - A",
            "Group Footer #1: Customers.Country - A", "Page Footer", "Report Footer"});
  // Counted from 0, the sixth line is Group Header #2b, the section that was passed in.
  CHECK(sections.GetCurrentLine() == 5);
}

TEST_CASE("each line offers what applies to it") {
  const struct {
    std::string line;
    // Read by position: "-x---x-xxx" for the Page Footer means that Suppress, Reset Page Number
    // After, Suppress If Blank, Underlay and the minimum footer can be used, and the rest are
    // greyed.
    std::string enabled;  // of kChecks
    std::string tabs;
  } cases[] = {
      {"Report Header", "xxx-xxxxx-", "Common Color"},
      {"Page Header", "-x---x-xx-", "Common Color"},
      {"Details", "xxxxxxx---", "Common"},
      {"    Details a", "-xxxxxxxx-", "Common Color"},
      {"Page Footer", "-x---x-xxx", "Common Color"},
      {"Report Footer", "xxxx-xxxx-", "Common Color"},
  };
  // Two sections, so that "Details" is the line of the area alone and "Details a" that of a
  // section; each offers different boxes and tabs.
  SectionsReport report(2);
  DialogScript script{uint16_t(textId::sectionExpert)};
  // The checks run later, inside DoModal, and refer to the case by reference; the table must
  // therefore live until the sheet is closed.
  for (const auto& one : cases)
    script.step("line", onPage(list(one.line))).expect([&one](CDialog& dialog) {
      INFO(one.line);
      auto& sheet = dynamic_cast<CPropertySheet&>(dialog);
      std::string enabled, tabs;
      for (uint16_t check : kChecks)
        enabled += sheet.GetPage(0)->GetDlgItem(check)->IsWindowEnabled() ? 'x' : '-';
      for (int i = 0; i < sheet.GetPageCount(); ++i) tabs += (i ? " " : "") + sheet.GetPage(i)->GetCaption();
      CHECK(enabled == one.enabled);
      CHECK(tabs == one.tabs);
      // This box is hidden on other lines, not only disabled, so its style is checked and not
      // whether it is enabled.
      CHECK(bool(sheet.GetPage(0)->GetDlgItem(sectionPage::kMultipleColumns)->GetStyle() & WS_VISIBLE) ==
            (one.line == "Details"));
      return true;
    });
  script.press(IDCANCEL).queue();
  VFormatSectionSheet(nullptr, report.definition(), nullptr).DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("OK without a change, and Cancel after changes, leave the report as it was") {
  using enum sectionPage::Id;
  SectionsReport report(2);
  ReportSettings& settings = report.definition().settings;
  settings.kind = ReportKind::Labels;
  // The width of 2555 twips is not a whole number of hundredths of an inch. Writing back what an
  // edit shows would change it, and the comparison would notice.
  settings.layout = {
      .labelName = "5160", .width = 2555, .height = 1333, .horizontalGap = 7, .printingDirection = 5};
  report.area().GetOptions().edit().suppress = true;  // which the lines of its sections do not show
  // No page offers this option, so a sheet that rebuilt the options from its boxes would lose it.
  report.section(1).GetDesignOptions().edit().freeFormPlacement = false;
  report.section(1).GetDesignOptions().edit().backColor = Color{0x123456};
  report.section(1).GetDesignOptions().SetFormula(
      SectionOption::Suppress, report.conditional(kFlagAttribute, "{Orders.Amount} > 100"));
  // Here area and section share a line, but only the area is suppressed; the two must not be made
  // equal.
  report.definition().GetReportAreaPair()->GetHeaderArea().GetOptions().edit().suppress = true;
  // The uses of the fields are compared as well as the saved text, because the sheet handles
  // formulas that refer to fields.
  const std::string before = report.save(), uses = usesOf(report.fields());

  // Sizes are rounded differently in each unit, so both are tried.
  for (MeasurementSystem one : {MeasurementSystem::Inches, MeasurementSystem::Centimetres}) {
    const MeasuredIn unit(one);
    // Goes through the pages without touching a control: showing a page must not count as a
    // change.
    Sheet(report).play({list("    Details b"), DialogScript(sectionColourPage::kTemplate), list("Details"),
                        DialogScript(sectionColumnsPage::kTemplate)});
    CHECK(report.save() == before);
    CHECK(report.undoNames().empty());
  }

  std::vector<DialogScript> changes = {
      list("    Details b"),
      DialogScript(sectionColourPage::kTemplate).check(sectionColourPage::kHasColour, false),
      DialogScript(kTemplate).step("formula", writesFormula(kSuppressFormula, "RecordNumber > 1"))};
  // press toggles a box whatever its state, whereas check sets it to a given one.
  for (uint16_t check : {kSuppress, kNewPageBefore, kNewPageAfter, kUnderlaySection})
    changes.push_back(DialogScript(kTemplate).press(check));
  changes.push_back(DialogScript(sectionColourPage::kTemplate).step("all", changesEverything()));
  // The buttons come after the options, so lines with changed options and formulas are moved,
  // merged and deleted before Cancel.
  for (uint16_t button :
       std::initializer_list<uint16_t>{List::kMoveUp, List::kMerge, List::kInsert, List::kDelete})
    changes.push_back(DialogScript(List::kTemplate).press(button));
  // The columns belong to the line of the details area, so this line has to be current before
  // their page is used.
  changes.push_back(list("Details"));
  for (uint16_t page : std::initializer_list<uint16_t>{sectionColumnsPage::kTemplate, kTemplate})
    changes.push_back(DialogScript(page).step("all", changesEverything()));
  Sheet(report).play(changes, IDCANCEL);
  CHECK(report.save() == before);
  // Formulas made or removed in the sheet must leave no trace: the fields have the same uses as
  // before it was opened.
  CHECK(usesOf(report.fields()) == uses);
}

TEST_CASE("colours and formulas reach the section, and what was not touched stays") {
  SectionsReport report(2);
  report.section(1).GetDesignOptions().edit().freeFormPlacement = false;
  Sheet(report).play(
      {list("    Details b"),
       DialogScript(sectionColourPage::kTemplate)
           .check(sectionColourPage::kHasColour)
           .select(sectionColourPage::kColour, "Red"),
       DialogScript(sectionPage::kTemplate)
           .step("formula", writesFormula(sectionPage::kSuppressFormula, "RecordNumber > 1"))});
  const RDSectionOptions& options = report.section(1).GetDesignOptions();
  // "Red" gives 0x0000FF, so red is the lowest byte of a Color.
  CHECK(options->backColor == Color{0x0000FF});
  CHECK(options.GetFormula(SectionOption::Suppress)->GetFormulaText() == "RecordNumber > 1");
  CHECK_FALSE(options->freeFormPlacement);
  // The formula was written on line b, and the section above it must not get one.
  CHECK_FALSE(report.section(0).GetSectionOptions().HasFormulas());
}

TEST_CASE("details are laid out in columns") {
  using enum sectionColumnsPage::Id;
  using enum ReportKind;
  using enum MeasurementSystem;
  const DialogScript on = DialogScript(sectionPage::kTemplate).check(sectionPage::kMultipleColumns),
                     off = DialogScript(sectionPage::kTemplate).check(sectionPage::kMultipleColumns, false);
  // The template here is that of the columns page, from the using enum above; the Common page is
  // always named with its scope.
  const auto layout = [] {
    return DialogScript(kTemplate);
  };
  const SectionLayoutRecord labels{.labelName = "5160", .width = 250, .height = 300, .horizontalGap = 360};
  // A changed layout no longer matches the named label, so its name is expected to be gone. Where
  // a case expects the plain labels record, the name has survived.
  const auto with = [&](SectionLayoutRecord changed) {
    changed.labelName = "";
    return changed;
  };
  // Sizes are in twips, 1440 to an inch: 3.5 inches give 5040. A gap of 360 is shown as 0.63 cm,
  // which would read back as about 357; typing 1 and then 0.63 again must still leave 360 and the
  // label's name.
  const struct {
    ReportKind before;
    MeasurementSystem unit;
    std::vector<DialogScript> steps;
    ReportKind after;
    SectionLayoutRecord layout;
  } cases[] = {
      {Columnar, Inches, {on}, MultipleColumns, labels},
      {Columnar, Inches, {on, off}, Columnar, labels},
      {MultipleColumns, Inches, {off}, Columnar, labels},
      {Columnar,
       Inches,
       {on, layout().check(kFormatGroups), off, on},
       MultipleColumns,
       with({.width = 250, .height = 300, .horizontalGap = 360, .formatGroups = true})},
      // Only what is typed is rounded to what the edits show.
      {Columnar,
       Inches,
       {on, layout().setText(kWidth, "3.5")},
       MultipleColumns,
       with({.width = 5040, .height = 300, .horizontalGap = 360})},
      {MultipleColumns,
       Centimetres,
       {layout().setText(kWidth, "5.25").check(kAcross)},
       MultipleColumns,
       with({.width = 2977, .height = 300, .horizontalGap = 360, .printingDirection = 0})},
      {MultipleColumns,
       Centimetres,
       {layout().setText(kGap, "1").setText(kGap, "0.63")},
       MultipleColumns,
       labels},
      // A letter is not taken.
      {Labels,
       Inches,
       {layout()
            .setText(kHeight, "2")
            .setText(kHeight, "2x")
            .setText(kWidth, "")
            .setText(kWidth, "1")
            .check(kAcross)
            .check(kDown)},
       Labels,
       with({.width = 1440, .height = 2880, .horizontalGap = 360})},
  };
  for (const auto& one : cases) {
    // The cases have no names, so a failure is told by the index in the table.
    INFO(int(&one - cases));
    const MeasuredIn unit(one.unit);
    SectionsReport report(1);
    ReportSettings& settings = report.definition().settings;
    settings.kind = one.before;
    // All cases start from this layout, the columnar ones too. That is why switching columns on
    // gives these sizes at once.
    settings.layout = labels;
    const std::string contents = report.save();
    std::vector<DialogScript> steps = one.steps;
    // The box for multiple columns is only there on the line of the details, so each case begins
    // by selecting it.
    steps.insert(steps.begin(), list("Details"));
    Sheet(report).play(steps);
    CHECK(settings.kind == one.after);
    CHECK(settings.layout == one.layout);
    // Some cases end where they began and submit nothing. An undo is due only when there is a
    // command to take back.
    if (report.undoNames().size() == 1) must(report.document().Undo());
    CHECK(report.save() == contents);
  }
}

TEST_CASE("labels need a size, and the Layout page counts them") {
  using enum sectionColumnsPage::Id;
  SectionsReport report(1);
  // The layout is left without a width or height, so the sheet opens in a state that OK must
  // refuse.
  report.definition().settings.kind = ReportKind::Labels;
  const auto ok = [](bool enabled) {
    // The inner function is called long after ok has returned and therefore keeps the flag by
    // value.
    return [enabled](CDialog& sheet) {
      return sheet.GetDlgItem(IDOK)->IsWindowEnabled() == enabled;
    };
  };
  DialogScript(uint16_t(textId::sectionExpert))
      .step("details", onPage(list("Details")))
      .step("no size", ok(false))
      .step("width", onPage(DialogScript(kTemplate).setText(kWidth, "2")))
      .step("no height", ok(false))
      .step("height", onPage(DialogScript(kTemplate).setText(kHeight, "1")))
      .step("both", ok(true))
      .step("look", looksRight("section-expert-labels"))
      .press(IDCANCEL)
      .queue();
  // OK is only looked at and never pressed, and the sheet is closed by Cancel.
  VFormatSectionSheet(nullptr, report.definition(), nullptr).DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the Section Expert's pages look right") {
  SectionsReport report(2);
  report.definition().settings.kind = ReportKind::MultipleColumns;
  const auto look = [](std::string name) {
    return looksRight("section-expert-" + name);
  };
  // The pictures depend on the selected line: "Details" is needed for the Layout page and the Page
  // Footer for Color, which the details area does not offer.
  DialogScript(uint16_t(textId::sectionExpert))
      .step("common", look("common"))
      .step("details", onPage(list("Details")))
      .step("details", look("details"))
      .step("layout", onPage(DialogScript(sectionColumnsPage::kTemplate)))
      .step("layout", look("layout"))
      .step("footer", onPage(list("Page Footer")))
      .step("color", onPage(DialogScript(sectionColourPage::kTemplate).check(sectionColourPage::kHasColour)))
      .step("color", look("color"))
      .press(IDOK)
      .queue();
  // Opens on the second section of the details, so the first picture shows the Common page for a
  // section and not for an area.
  VFormatSectionSheet(nullptr, report.definition(), &report.section(1)).DoModal();
  CHECK(DialogScript::failures() == "");
}
