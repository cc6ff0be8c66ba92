// Every command of the menus, in a report that has something of each kind.
#include "designer/commands.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <regex>
#include <set>
#include <sstream>

#include "client/CrossTabObject.h"
#include "client/DSection.h"
#include "client/FieldObject.h"
#include "client/GraphObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "designer/formula/editor_frame.h"
#include "designer_user.h"
#include "dialogs/alerts.h"
#include "dialogs/chart-engine.h"
#include "dialogs/chart-expert.h"
#include "dialogs/choose-field.h"
#include "dialogs/common-dialogs.h"
#include "dialogs/convert-database-driver.h"
#include "dialogs/create-data-source.h"
#include "dialogs/cross-tab.h"
#include "dialogs/data-environment.h"
#include "dialogs/data-explorer.h"
#include "dialogs/database-file.h"
#include "dialogs/database-location.h"
#include "dialogs/date-time-format.h"
#include "dialogs/enter-field-name.h"
#include "dialogs/export-mail-folder.h"
#include "dialogs/export-mail.h"
#include "dialogs/export-pages.h"
#include "dialogs/export-progress.h"
#include "dialogs/export-records.h"
#include "dialogs/export.h"
#include "dialogs/files.h"
#include "dialogs/find-in-formula.h"
#include "dialogs/find.h"
#include "dialogs/form-letter.h"
#include "dialogs/grouping.h"
#include "dialogs/groups.h"
#include "dialogs/highlighting.h"
#include "dialogs/input.h"
#include "dialogs/insert-subreport.h"
#include "dialogs/link-tables.h"
#include "dialogs/list-choice.h"
#include "dialogs/mailing-labels.h"
#include "dialogs/map-fields.h"
#include "dialogs/olap-cube.h"
#include "dialogs/olap-expert.h"
#include "dialogs/olap-grid-expert.h"
#include "dialogs/olap-members.h"
#include "dialogs/other-programs.h"
#include "dialogs/page-setup.h"
#include "dialogs/parameters.h"
#include "dialogs/picture-format.h"
#include "dialogs/print-date.h"
#include "dialogs/print-progress.h"
#include "dialogs/print.h"
#include "dialogs/query-text.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-fields.h"
#include "dialogs/report-gallery.h"
#include "dialogs/report-options.h"
#include "dialogs/running-total.h"
#include "dialogs/section-expert.h"
#include "dialogs/select-expert.h"
#include "dialogs/selection-formula.h"
#include "dialogs/sort-order.h"
#include "dialogs/sql-log-on.h"
#include "dialogs/sql-servers.h"
#include "dialogs/subreport-links.h"
#include "dialogs/tabs-format.h"
#include "dialogs/time-format.h"
#include "dialogs/top-n.h"
#include "dialogs/visual-linking.h"
#include "framework/dialogs/dialog_base.h"
#include "platform/window/standard_dialogs.h"
#include "text_ids.h"
#include "varied_report.h"

using namespace vr;

namespace {

// What the user has done before he opens the menu.
struct State {
  // The rows below refer to a state by this name, and the second test looks the state up by it, so
  // the spellings must agree.
  const char* name;
  std::function<void(DesignWindow&)> enter;
};

// Collects in the order of the sections and of the objects within them, and callers rely on it:
// front() is the first object of the kind, back() the last. They do not check for an empty result,
// so the varied report must hold at least one object of each kind that a state uses.
std::vector<client::ReportObject> objectsOf(DesignWindow& window, VRObjectKind kind) {
  std::vector<client::ReportObject> found;
  for (const client::Section& section : window.report().Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto one = object.as<client::ReportObject>(); one.Kind() == kind) found.push_back(one);
  return found;
}
// Gives back a function, not a selection, since the objects belong to a report that is opened anew
// for each attempt; the search has to run in the window as it is then.
std::function<void(DesignWindow&)> selects(VRObjectKind kind) {
  return [kind](DesignWindow& w) {
    w.surface()->selection.set({objectsOf(w, kind).front()});
  };
}
// Clicks just inside the left edge of the section's description, at half its height. If no such
// description is found, value() throws. Only the pointer is captured, so the text must outlive the
// function; the callers pass literals.
std::function<void(DesignWindow&)> clicks(const char* section) {
  return [section](DesignWindow& w) {
    const Rect description = w.surface()->find(section).value();
    clickMouse(*w.surface(), {description.left + 5, (description.top + description.bottom) / 2});
  };
}
void insertSection(DesignWindow& w) {
  w.surface()->section().as<client::DSection>().insertSectionBelow();
}
Point startOfText(DesignWindow& w) {  // in pixels
  const Rect area = w.surface()->pixelsOf(w.surface()->bands().contentOf(objectsOf(w, vrTextObject).front()));
  return {area.left + 1, area.top + 8};
}
void editText(DesignWindow& w) {
  w.surface()->editText(objectsOf(w, vrTextObject).front(), startOfText(w));
}

// The order matters: the first test takes the first state in which a command can run. Commands
// that need nothing thus stop at "nothing is selected", and Send to Back is listed for a text
// because neither the field nor the summary before it offers the command. A state put in between
// can change the rows of commands that were first offered further down.
const State kStates[] = {
    {"nothing is selected",
     [](DesignWindow&) {
     }},
    {"a field", selects(vrFieldObject)},
    {"a summary",
     [](DesignWindow& w) {
       // Relies on the last field object of the report being a summary; "a field" above takes the
       // first one.
       w.surface()->selection.set({objectsOf(w, vrFieldObject).back()});
     }},
    {"a text", selects(vrTextObject)},
    {"a cross-tab", selects(vrCrossTabObject)},
    {"a chart", selects(vrGraphObject)},
    {"a 3D chart",
     [](DesignWindow& w) {
       // The type is changed before the chart is selected. Viewing Angle is first offered in this
       // state, not for the chart as it was saved.
       objectsOf(w, vrGraphObject).at(0).as<client::GraphObject>().setGraphType(vr3DBarGraph);
       selects(vrGraphObject)(w);
     }},
    {"a subreport", selects(vrSubreportObject)},
    {"a group's section", clicks("Group Header #1: customers.country - A")},
    {"a section was inserted", insertSection},
    {"an insertion was undone",
     [](DesignWindow& w) {
       // Both steps are needed: only an insertion that was taken back leaves something to redo.
       insertSection(w);
       w.design().performUndo();
     }},
    {"a subreport is open",
     [](DesignWindow& w) {
       w.openSubreport(objectsOf(w, vrSubreportObject).at(0).as<client::SubreportObject>());
     }},
    {"a server was asked",
     [](DesignWindow& w) {
       // The text of the query is dropped. Asking for it is what counts, as Log Off Server is
       // first offered in this state.
       w.report().SQLQueryString();
     }},
    {"a text is edited", editText},
    {"a field in a text",
     [](DesignWindow& w) {
       // The order builds the case: the edit begins at the start of the text, the field goes in, a
       // character is typed after it, and the click four pixels further on then meets the field.
       editText(w);
       w.surface()->text->insert({.special = vrSVTPageNumber});
       w.surface()->SendMessage(WM_CHAR, '!');
       clickMouse(*w.surface(), startOfText(w) + Point{4, 0});
     }},
};

// "Insert|Text Object"
std::string pathOf(const Menu& menu, const Command& command) {
  // Joins menu and command as the rows spell them and drops every ampersand, which marks an access
  // key: "&File" and "&New..." become "File|New...".
  std::string path = std::string(menu.text) + '|' + command.text;
  std::erase(path, '&');
  return path;
}

// The user cancels every dialog and every question.
std::string outcomeOf(DesignWindow& w, uint16_t id) {
  const auto history = [&] {
    bool can = false;
    std::string name;
    w.file().report().as<client::DReport>().canUndo(can, name);
    return name;
  };
  // What the command may alter is noted first. SendMessage returns only when the command has been
  // handled, so the outcome can be told by comparing before and after.
  const std::string done = history();
  const bool wasChanged = w.file().isChanged();
  const size_t selected = w.surface()->selection.all().size();
  const Surface* const surface = w.surface();
  const int zoom = surface->zoom();
  std::string opened;
  // One command may open several dialogs, so their numbers are gathered. Two would read "opens 12
  // 34" and fail against a row that names one.
  DialogScript::whenUnexpected([&](CDialog& d) { opened += " " + std::to_string(d.templateId()); });
  w.SendMessage(WM_COMMAND, id);
  const std::string asked = DialogScript::failures();
  // This has to stay empty after a cancelled dialog or question. Otherwise it is added to the
  // outcome, and no row matches, as none speaks of a change.
  const std::string changed = w.file().isChanged() != wasChanged ? ", changes the report" : "";
  if (!opened.empty()) return "opens" + opened + changed;
  if (!asked.empty()) return "asks" + changed;
  // Has to come before the checks that follow: they use the noted surface, which may be gone once
  // another tab is shown.
  if (w.surface() != surface) return "shows another tab";
  // Undo and redo change the history as well, so this covers both. An empty name means that
  // nothing is left to undo, as after taking back a single insertion; otherwise the name is that
  // of the latest step.
  if (history() != done) return history().empty() ? "undone" : "does " + history();
  if (surface->isDragging()) return "waits for a click";
  if (surface->zoom() != zoom) return "zooms";
  if (surface->selection.all().size() != selected) return "selects";
  // A change that shows in none of the checks above is still told. An empty outcome means that
  // nothing was seen to happen, as the rows for Save and Copy expect.
  return changed.empty() ? "" : "changes the report";
}

struct Row {
  std::string command, state, outcome;
  // Compares all three texts, so a command that is first offered in another state fails just like
  // one that does something else.
  bool operator==(const Row&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Row& row) {
  return out << row.command << ": " << row.state << ": " << row.outcome;
}

// Has to give the very text that outcomeOf builds for a command that opens exactly one dialog and
// changes nothing.
std::string opens(uint32_t dialog) {
  return "opens " + std::to_string(dialog);
}

// For each command the first state in which the menu offers it, and what it then does. Orders have no stored
// procedures, and only subreports that were inserted by their dialog follow a file.
const std::vector<Row> kRows = {
    {"File|New...", "nothing is selected", opens(reportGallery::kTemplate)},
    {"File|Open...", "nothing is selected", opens(fileDialog::kTemplate)},
    {"File|Save", "nothing is selected", ""},
    {"File|Save As...", "nothing is selected", opens(fileDialog::kTemplate)},
    {"File|Save a Copy...", "nothing is selected", opens(fileDialog::kTemplate)},
    {"File|Page Setup...", "nothing is selected", opens(pageSetupDialog::kTemplate)},
    {"File|Printer Setup...", "nothing is selected", opens(printSetupDialog::kTemplate)},
    {"File|Print...", "nothing is selected", opens(printDialog::kTemplate)},
    {"File|Export...", "nothing is selected", opens(exportDialog::kTemplate)},
    {"File|Document Properties...", "nothing is selected", opens(textId::documentProperties)},
    {"File|Report Options...", "nothing is selected", opens(reportOptionsDialog::kTemplate)},
    {"File|Options...", "nothing is selected", opens(textId::defaultSettings)},
    {"Edit|Undo", "a section was inserted", "undone"},
    {"Edit|Redo", "an insertion was undone", "does Insert Section"},
    {"Edit|Undo All", "a section was inserted", "undone"},
    {"Edit|Redo All", "an insertion was undone", "does Insert Section"},
    {"Edit|Cut", "a field", "does Clear Objects"},
    {"Edit|Copy", "a field", ""},
    {"Edit|Paste", "nothing is selected", "does Insert Object"},
    {"Edit|Delete", "a field", "does Clear Objects"},
    {"Edit|Select All", "nothing is selected", "selects"},
    {"Edit|Find...", "nothing is selected", opens(findDialog::kTemplate)},
    {"Edit|Browse Data...", "a field", opens(fieldDataList::kTemplate)},
    {"View|Preview", "nothing is selected", "shows another tab"},
    {"View|Refresh Data", "nothing is selected", "shows another tab"},
    {"View|Close Subreport", "a subreport is open", "shows another tab"},
    {"View|Fields", "nothing is selected", ""},
    {"View|Zoom In", "nothing is selected", "zooms"},
    {"View|Zoom Out", "nothing is selected", "zooms"},
    {"View|Actual Size", "nothing is selected", ""},
    {"Insert|Text Object", "nothing is selected", "waits for a click"},
    {"Insert|Text from File...", "a text is edited", opens(fileDialog::kTemplate)},
    {"Insert|Unbound Field|Text", "nothing is selected", "waits for a click"},
    {"Insert|Unbound Field|Number", "nothing is selected", "waits for a click"},
    {"Insert|Unbound Field|Currency", "nothing is selected", "waits for a click"},
    {"Insert|Unbound Field|Boolean", "nothing is selected", "waits for a click"},
    {"Insert|Unbound Field|Date", "nothing is selected", "waits for a click"},
    {"Insert|Unbound Field|Time", "nothing is selected", "waits for a click"},
    {"Insert|Unbound Field|Date and Time", "nothing is selected", "waits for a click"},
    {"Insert|Formula Field...", "nothing is selected", opens(fieldNameDialog::kTemplate)},
    {"Insert|Parameter Field...", "nothing is selected", opens(parameterDialog::kTemplate)},
    {"Insert|SQL Expression Field...", "nothing is selected", opens(fieldNameDialog::kTemplate)},
    {"Insert|Running Total Field...", "nothing is selected", opens(runningTotalExpert::kTemplate)},
    {"Insert|Group...", "nothing is selected", opens(textId::insertGroupCaption)},
    {"Insert|Subtotal...", "nothing is selected", opens(textId::insertSubtotalCaption)},
    {"Insert|Grand Total...", "nothing is selected", opens(textId::insertGrandTotalCaption)},
    {"Insert|Summary...", "nothing is selected", opens(textId::insertSummaryCaption)},
    {"Insert|Cross-Tab...", "nothing is selected", "waits for a click"},
    {"Insert|Chart...", "nothing is selected", opens(textId::chartExpert)},
    {"Insert|Subreport...", "nothing is selected", "waits for a click"},
    {"Insert|Line", "nothing is selected", "waits for a click"},
    {"Insert|Box", "nothing is selected", "waits for a click"},
    {"Insert|Picture...", "nothing is selected", opens(fileDialog::kTemplate)},
    {"Insert|Object...", "nothing is selected", opens(insertObjectDialog::kTemplate)},
    {"Insert|Hyperlink...", "nothing is selected", "waits for a click"},
    {"Format|Format...", "a field", opens(textId::formatEditor)},
    {"Format|Font...", "a field", opens(kFontDialog)},
    {"Format|Bold", "a field", "does Change Font"},
    {"Format|Italic", "a field", "does Change Font"},
    {"Format|Underline", "a field", "does Change Font"},
    {"Format|Alignment|Left", "a field", "does Change Format"},
    {"Format|Alignment|Center", "a field", "does Change Format"},
    {"Format|Alignment|Right", "a field", "does Change Format"},
    {"Format|Alignment|Justified", "a field", "does Change Format"},
    {"Format|Field in Text|Format...", "a field in a text", opens(textId::formatEditor)},
    {"Format|Field in Text|Wider", "a field in a text", "does Insert Field in Text Object"},
    {"Format|Field in Text|Narrower", "a field in a text", "does Insert Field in Text Object"},
    {"Format|Field in Text|Fit to Content", "a field in a text", "does Insert Field in Text Object"},
    {"Format|Highlighting...", "a field", opens(highlightingExpert::kTemplate)},
    {"Format|Summary Operation...", "a summary", opens(textId::changeSummary)},
    {"Format|Chart|Expert...", "a chart", opens(textId::chartExpert)},
    {"Format|Chart|Type...", "a chart", opens(chartOptions::kTemplate)},
    {"Format|Chart|Options...", "a chart", opens(chartOptions::kTemplate)},
    {"Format|Chart|Grid Lines...", "a chart", opens(chartOptions::kTemplate)},
    {"Format|Chart|Viewing Angle...", "a 3D chart", opens(chartOptions::kTemplate)},
    {"Format|Chart|Titles...", "a chart", opens(chartOptions::kTemplate)},
    {"Format|Cross-Tab...", "a cross-tab", opens(crossTabSheet::kTemplate)},
    {"Format|Subreport|Open", "a subreport", "shows another tab"},
    {"Format|Subreport|Links...", "a subreport", opens(subreportLinksDialog::kTemplate)},
    {"Format|Subreport|Reimport", "", ""},
    {"Format|Order|Bring to Front", "a field", "does Bring To Front"},
    {"Format|Order|Send to Back", "a text", "does Send To Back"},
    {"Format|Order|Bring Forward", "a field", "does Bring Forward"},
    {"Format|Order|Send Backward", "a text", "does Send Backward"},
    {"Format|Section|Format...", "nothing is selected", opens(textId::sectionExpert)},
    {"Format|Section|Suppress (No Drill-Down)", "nothing is selected", "does Show/Hide Section"},
    {"Format|Section|Hide Area (Drill-Down OK)", "nothing is selected", "does Hide Sections"},
    {"Format|Section|Insert Below", "nothing is selected", "does Insert Section"},
    {"Format|Section|Merge with Next", "a section was inserted", "does Merge Section"},
    {"Format|Section|Delete", "a section was inserted", "does Delete Section"},
    {"Format|Section|Delete Group", "a group's section", "asks"},
    {"Database|Add Tables...", "nothing is selected", opens(dataExplorer::kTemplate)},
    {"Database|Remove Tables...", "nothing is selected", opens(removeDatabaseDialog::kTemplate)},
    {"Database|Set Location...", "nothing is selected", opens(setLocationDialog::kTemplate)},
    {"Database|Set Alias...", "nothing is selected", opens(setAliasDialog::kTemplate)},
    {"Database|Links...", "nothing is selected", opens(linkingExpert::kTemplate)},
    {"Database|Verify Database", "nothing is selected", "asks"},
    {"Database|Convert Database Driver...", "nothing is selected", opens(convertDriverDialog::kTemplate)},
    {"Database|Show SQL Query...", "nothing is selected", opens(showQueryDialog::kTemplate)},
    {"Database|Stored Procedure Parameters...", "", ""},
    {"Database|Log On Server...", "nothing is selected", opens(dataExplorer::kTemplate)},
    {"Database|Log Off Server...", "a server was asked", opens(listChoice::kTemplate)},
    {"Report|Select Records...", "nothing is selected", opens(chooseFieldDialog::kTemplate)},
    {"Report|Selection Formula|Records...", "nothing is selected", opens(FormulaEditorFrame::kFrame)},
    {"Report|Selection Formula|Groups...", "nothing is selected", opens(FormulaEditorFrame::kFrame)},
    {"Report|Group Expert...", "nothing is selected", opens(changeGroupDialog::kTemplate)},
    {"Report|Delete Group...", "nothing is selected", opens(deleteGroupDialog::kTemplate)},
    {"Report|Sort Records...", "nothing is selected", opens(sortOrderDialog::kTemplate)},
    {"Report|Sort Groups...", "nothing is selected", opens(groupSortExpert::kTemplate)},
    {"Report|Hierarchical Grouping...", "nothing is selected", opens(hierarchyDialog::kTemplate)},
    {"Report|Report Expert...", "nothing is selected", "asks"},
    {"Report|Style Expert...", "nothing is selected", "asks"},
    {"Report|Alerts...", "nothing is selected", opens(alertList::kTemplate)},
    {"Report|Set Print Date...", "nothing is selected", opens(printDateDialog::kTemplate)},
};

}  // namespace

// Walks the menus and kRows side by side, so the rows must stand in the order of the menus. For
// each command the report is opened afresh in one state after another until the command can run;
// then the outcome is compared with the next row. A missing or surplus row therefore also upsets
// the comparisons after it.
TEST_CASE(
    "Every command opens its dialog or does its work, and cancelled dialogs leave the report as it is") {
  // Declared before the window so that it is destroyed after it, when the window no longer needs
  // the file.
  const TestFolder folder;
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  auto expected = kRows.begin();
  sit(window, steps().step("walk", [&](CDialog&) {
    uint16_t id = kFirstCommand;
    for (const Menu& menu : menus())
      for (const Command& command : menu.commands) {
        // Ids are handed out by position, from kFirstCommand on. The count goes up before anything
        // is skipped, since entries that do not run take an id as well, and so does Exit, which
        // would close the window during the walk.
        const uint16_t one = id++;
        if (!command.run || pathOf(menu, command) == "File|Exit") continue;
        // Both stay empty if no state lets the command run, which is what the rows for Reimport
        // and Stored Procedure Parameters expect.
        std::string state, outcome;
        // Each attempt starts from the saved report, so what an earlier state or command did to it
        // cannot make this command available.
        for (const State& tried : kStates) {
          window.open(window.newFile());  // The file is free again.
          window.open(window.newFile(folder / "varied.rpt"));
          tried.enter(window);
          if (!canRun(window, command)) continue;
          state = tried.name;
          outcome = outcomeOf(window, one);
          break;
        }
        // Once the rows are used up, an empty Row is compared, so a surplus command fails instead
        // of reading past the end.
        CHECK(Row{pathOf(menu, command), state, outcome} == (expected == kRows.end() ? Row{} : *expected++));
      }
    CHECK(expected == kRows.end());
    return closeWindow(window);
  }));
}

namespace {

// Visits all that a dialog leads to: its pages, and what its buttons open. Each template's buttons are
// pressed once.
class Explorer {
 public:
  std::set<int> seen;

  // Called for each dialog that opens without a script, also for one that a pressed button opens
  // while press is still at work on the dialog before. The recursion runs through the handler that
  // the test sets, not through a direct call.
  void visit(CDialog& d) {
    look(d);  // Whoever has pressed buttons may be kept on a page.
    press(d);
  }

 private:
  void look(CDialog& d) {
    seen.insert(d.templateId());
    forEachPage(d, &Explorer::look);
  }
  void press(CDialog& d) {
    forEachPage(d, &Explorer::press);
    // This dialog leads to other programs, so it is looked at but its buttons are left alone.
    const bool startsPrograms = d.templateId() == insertObjectDialog::kTemplate;
    // insert tells false for a template whose buttons were pressed before. That ends the recursion
    // when a button leads back to a dialog of the same kind. The pages have been visited by then,
    // as they come first.
    if (startsPrograms || !pressed_.insert(d.templateId()).second) return;
    // The ids are gathered before the first press, because a press may replace the child windows.
    // Each button is then looked up again by its id and skipped if it is gone, hidden or disabled
    // by now.
    std::vector<uint16_t> buttons;
    for (CWnd* child : d.children())
      if (dynamic_cast<CButton*>(child)) buttons.push_back(child->GetDlgCtrlID());
    for (const uint16_t id : buttons) {
      CWnd* const button = d.GetDlgItem(id);
      // OK and Cancel would close the dialog while other buttons still wait to be pressed.
      if (id == IDOK || id == IDCANCEL || id == ID_HELP || !button) continue;
      if (!button->IsWindowEnabled() || !button->IsWindowVisible()) continue;
      DialogScript(0).press(id).run(d);
      // A press may have brought up another page, which would be missed otherwise.
      forEachPage(d, &Explorer::look);
    }
  }

  // Tabs are gathered first, as pairs of control id and tab index, and then selected one by one.
  // Two tab controls with three and two tabs thus get five selections, not all six combinations.
  // In a dialog without tabs the pages that are visible now are visited.
  void forEachPage(CDialog& d, void (Explorer::*work)(CDialog&)) {
    std::vector<std::pair<uint16_t, int>> tabs;
    for (CWnd* child : d.children())
      if (auto* one = dynamic_cast<CTabCtrl*>(child))
        for (int i = 0; i < one->GetItemCount(); ++i) tabs.emplace_back(one->GetDlgCtrlID(), i);
    const auto shown = [&] {
      for (size_t i = 0; i < d.children().size(); ++i)  // A page may replace the others.
        if (auto* page = dynamic_cast<CDialog*>(d.children()[i]); page && page->IsWindowVisible())
          (this->*work)(*page);
    };
    if (tabs.empty()) shown();
    for (const auto& [id, tab] : tabs) {
      DialogScript(0).select(id, tab).run(d);
      shown();
    }
  }

  // Lasts for the whole walk: a template's buttons are pressed where it first comes up, and not
  // again when another command or state opens it.
  std::set<int> pressed_;
};

// What no click on a menu, a tab or a button opens in this report.
const std::vector<std::pair<const char*, std::vector<int>>> kElsewhere = {
    {"experts_test.cpp and sitting_test.cpp open it",
     {formLetterTextPage::kTemplate, formLetterPicturePage::kTemplate, labelPage::kTemplate,
      subreportSourceStep::kTemplate, subreportLinksPage::kTemplate, insertSubreportPage::kTemplate,
      expertDrillPage::kTemplate, enterValuesDialog::kTemplate}},
    {"cubes/cubes_test.cpp opens it", {topMembersDialog::kTemplate, changeCubeDialog::kTemplate}},
    {"a cube's",
     {cubeLogOnDialog::kTemplate, topMembersPage::kTemplate, rowsColumnsPage::kTemplate, cubePage::kTemplate,
      slicePage::kTemplate, olapExpert::kTemplate, cubeTypeDialog::kTemplate, dimensionDialog::kTemplate,
      selectMembersDialog::kTemplate, olapStylePage::kTemplate, browseMembersDialog::kTemplate,
      memberArgumentDialog::kTemplate, olapLabelsPage::kTemplate, expertChartPage::kTemplate,
      memberFunctionsDialog::kTemplate, groupFieldsDialog::kTemplate}},
    {"of the format that an export has",
     {numbersAndDatesDialog::kTemplate, separatorsDialog::kTemplate, spreadsheetDialog::kTemplate,
      databaseTableDialog::kTemplate, xmlDialog::kTemplate, valueLinesDialog::kTemplate,
      pageRangeDialog::kTemplate, linesPerPageDialog::kTemplate, htmlDialog::kTemplate,
      mailDialog::kTemplate}},
    {"of a mail server", {mailFolderDialog::kTemplate}},
    {"while a run lasts", {exportProgressDialog::kTemplate, printProgressDialog::kTemplate}},
    {"while links to other programs are updated", {updateLinksDialog::kTemplate}},
    {"of pictures, which the report lacks", {pictureFormatPage::kTemplate}},
    {"of charts with other data",
     {chartOlapPanel::kTemplate, chartDataTypeDialog::kTemplate, chartLayoutPage::kTemplate,
      chartSeriesPage::kTemplate, chartSecondAxisPage::kTemplate, chartAxesPage::kTemplate,
      chartTextPage::kTemplate}},
    {"after a row, a field or an entry was chosen",
     {timePage::kTemplate, dateTimePage::kTemplate, tabsPage::kTemplate, othersPage::kTemplate,
      specifiedOrderPage::kTemplate, namedGroupDialog::kTemplate, locateTableDialog::kTemplate,
      tableDescriptionDialog::kTemplate, linkOptionsDialog::kTemplate, linkTablesPrompt::kTemplate,
      pasteDataList::kTemplate, crossTabGroupPage::kTemplate, descriptionDialog::kTemplate,
      dataSourceProperties::kTemplate, chartOrderPage::kTemplate}},
    {"of an expert whose report has totals or a selection",
     {groupSortPage::kTemplate, expertSelectionPage::kTemplate, groupOthersDialog::kTemplate}},
    {"of details in several columns", {sectionColumnsPage::kTemplate}},
    {"where both selections have formulas", {selectionFormulaDialog::kTemplate}},
    {"of the formula editor, which is another frame", {formulaFindDialog::kTemplate}},
    {"of databases of other kinds, or that have changed",
     {driverTextDialog::kTemplate, dataEnvironmentDialog::kTemplate, serverTablesDialog::kTemplate,
      textPrompt::kTemplate, mapFieldsDialog::kTemplate, logOnDialog::kTemplate,
      createDataSourceDialog::kTemplate}},
    {"of a project's data sources", {logOnServerDialog::kTemplate}},
    {"part of another dialog",
     {databaseFileType::kTemplate, sheetButtons::kTemplate, filePlaces::kTemplate, linkTableBox::kTemplate}},
    {"for hosts: nothing here asks for it",
     {printerProperties::kTemplate, membersDialog::kTemplate, crossTabSortPage::kTemplate}},
};

std::set<int> allTemplates() {
  std::set<int> templates;
  for (const auto& file : std::filesystem::directory_iterator(sourceFolder() + "/res/dialogs")) {
    std::istringstream lines(readFile(file.path()));
    // Takes the number at the start of a dialog's line, with or without a name before it: "dialog
    // name=120" and "dialog 120" both give 120. Other lines are passed over, and a number that
    // occurs twice counts once.
    for (std::string line; std::getline(lines, line);)
      if (std::smatch found; std::regex_search(line, found, std::regex("^dialog (?:\\w+=)?(\\d+)")))
        templates.insert(std::stoi(found[1]));
  }
  return templates;
}

}  // namespace

// Each template in the resource files has to be either seen on the walk or listed in kElsewhere,
// and not both. The walk runs the rows whose outcome may lead to a dialog, then formats the
// objects of the report one by one, as different kinds may bring up different pages.
TEST_CASE("Every dialog can be reached from the menus, or is known to wait for more than a click") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  Explorer explorer;
  // Numbers the commands as the first test does, giving an id to those that cannot run as well. A
  // path that no command has sends nothing and raises no error here, so a misspelt one shows only
  // in dialogs that were not seen.
  const auto choose = [&](const std::string& path) {
    uint16_t id = kFirstCommand;
    for (const Menu& menu : menus())
      for (const Command& command : menu.commands) {
        if (command.run && pathOf(menu, command) == path) window.SendMessage(WM_COMMAND, id);
        ++id;
      }
  };
  sit(window, steps().step("explore", [&](CDialog&) {
    // What earlier commands left unanswered is no matter for this test and is dropped. The handler
    // sends dialogs to the explorer, and the answer Yes lets a command that warns first go on to
    // what follows.
    const auto reopen = [&] {
      DialogScript::failures();
      window.open(window.newFile());  // The file is free again.
      window.open(window.newFile(folder / "varied.rpt"));
      DialogScript::whenUnexpected([&](CDialog& d) { explorer.visit(d); });
      DialogScript::answer("Warning", IDYES);
    };
    // A copy, because the rows added below serve this walk alone; the first test would take them
    // for commands of the menus.
    std::vector<Row> rows = kRows;
    for (const char* state : {"a chart", "a 3D chart"})
      for (const char* command : {"Format|Chart|Expert...", "Format|Chart|Options..."})
        rows.push_back({command, state, "opens"});
    // What is selected can change where a command leads. With nothing selected, Select Records
    // opens the choice of a field.
    rows.push_back({"Report|Select Records...", "a field", "opens"});
    rows.push_back({"Insert|Chart...", "a cross-tab", "opens"});
    for (const Row& row : rows) {
      const auto state = std::ranges::find(kStates, row.state, &State::name);
      // "waits" counts too, since a command that waits for a click may open its dialog only when
      // the click on Details below has placed the object.
      const bool opens = std::ranges::any_of(std::array{"opens", "asks", "waits"}, [&](const char* start) {
        return row.outcome.starts_with(start);
      });
      // Also guards the use of state: for a row without one, find gives the end of kStates, which
      // must not be dereferenced. Such rows have an empty outcome too, so they stop here.
      if (!opens) continue;
      reopen();
      state->enter(window);
      choose(row.command);
      if (window.surface() && window.surface()->isDragging()) clicks("Details")(window);
    }
    for (const VRObjectKind kind : {vrFieldObject, vrTextObject, vrLineObject, vrBoxObject, vrSubreportObject,
                                    vrGraphObject, vrCrossTabObject})
      for (size_t i = 0; i < objectsOf(window, kind).size(); ++i) {
        // Opening the report again leaves the objects found before behind, so they are looked up
        // anew and told apart by their index.
        reopen();
        window.surface()->selection.set({objectsOf(window, kind)[i]});
        choose("Format|Format...");
      }
    DialogScript::failures();
    return closeWindow(window);
  }));

  std::set<int> unseen = allTemplates();
  for (const int id : explorer.seen) unseen.erase(id);
  for (const auto& [reason, templates] : kElsewhere)
    for (const int id : templates) {
      CAPTURE(reason);
      CAPTURE(id);
      // Fails if the walk has seen the template after all, if it is listed twice or if no resource
      // file has it, so the list cannot go stale unnoticed.
      CHECK(unseen.erase(id) == 1);
    }
  // What is left was neither seen nor explained. FAIL_CHECK does not stop the test, so one run
  // names all of them.
  for (const int id : unseen) FAIL_CHECK("dialog " << id << " never opens");
}
