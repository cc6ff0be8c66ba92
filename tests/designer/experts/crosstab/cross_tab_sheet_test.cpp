// Format Cross-Tab, as a user works with it.
#include "designer/experts/crosstab/cross_tab_sheet.h"

#include "designer/controls/simple_tree.h"
#include "designer/experts/crosstab/expert_ids.h"
#include "designer/fields/field_list_item.h"
#include "designer/formula/editor_frame.h"
#include "designer/grids/grid_styles.h"
#include "designer/sorting/summary_choices.h"
#include "dialogs/cross-tab.h"
#include "dialogs/enter-field-name.h"
#include "dialogs/grouping.h"
#include "dialogs/sort-order.h"
#include "engine/grids/grid_condition.h"
#include "platform/window/script_steps.h"
#include "platform/window/tab.h"
#include "support/cross_tab.h"
#include "support/dialog_look.h"
#include "support/field_uses.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "text_ids.h"

namespace vr::cross_tab_expert {
namespace {

// "Customers.Country Orders.Id | Orders.Date | Sum of Orders.Amount": rows, columns, summaries. An alias that
// is not the field's name stands in brackets.
std::string textOf(const VCrossTabDescription& grid) {
  std::string text;
  // Rows come before columns, and the bar is written even for an axis without groups, so an empty
  // axis still shows.
  for (Axis axis : kAxes) {
    for (const VCrossTabGroupDescription& group : grid.groups[axis]) {
      const std::string name = group.options.GetConditionField()->GetFormulaName();
      // A second use of Customers.Country under the alias Customers.Country1 reads
      // "Customers.Country(Customers.Country1) ".
      text += name + (group.alias == name ? " " : "(" + group.alias + ") ");
    }
    text += "| ";
  }
  for (const VCrossTabSummarizedField& summary : grid.summaries)
    text += DescribeSummary(
                {summary.field.get(), summary.operation, summary.secondField.get(), summary.parameter}) +
            " ";
  return text;
}

// A report with one cross-tab, and the description of it that the expert starts from. Nothing here
// applies the chosen result to the report, so the tests look at what the expert returns.
struct EditedCrossTab : TestReport {
  VCrossTabDescription grid;
  EditedCrossTab() {
    addCrossTab(details(), {.rows = {"Customers.Country", "Customers.Name"},
                            .columns = {"Orders.Date"},
                            .summaries = {"Orders.Amount"}})
        .GetDefinition()
        .Describe(grid);
    // Groups start with their field's name as alias, so textOf shows brackets only where the
    // expert had to find another name.
    for (Axis axis : kAxes)
      for (VCrossTabGroupDescription& group : grid.groups[axis])
        group.alias = group.options.GetConditionField()->GetFormulaName();
  }

  // grid is passed on but not moved from, so several runs in one test start from the same groups
  // and summaries. Formulas made during a run do stay in the report.
  std::optional<VCrossTabDescription> run(DialogScript script, uint16_t button = IDOK,
                                          CrossTabOrigin origin = CrossTabOrigin::Existing) {
    // The closing button comes last, and the script is queued before the modal expert opens,
    // because the call returns only after the dialog has closed.
    script.press(button).queue();
    auto chosen = RunCrossTabExpert(nullptr, definition(), grid, origin);
    CHECK(DialogScript::failures() == "");
    return chosen;
  }
  std::string runFields(DialogScript page) {
    const auto chosen = run(DialogScript(crossTabSheet::kTemplate).step("fields", onPage(std::move(page))));
    return chosen ? textOf(*chosen) : "cancelled";
  }
};

DialogScript fieldsPage() {
  return DialogScript(crossTabFieldsPage::kTemplate);
}
DialogScript stylePage() {
  return DialogScript(crossTabStylePage::kTemplate);
}

}  // namespace

TEST_CASE("Fields become rows, columns and summaries") {
  using enum crossTabFieldsPage::Id;
  // Each case gets a fresh report and compares the entire description, so a step that disturbs
  // another list fails too.
  const struct {
    const char* name;
    std::function<void(DialogScript&)> steps;
    const char* result;
  } cases[] = {
      {"nothing", [](DialogScript&) {},
       "Customers.Country Customers.Name | Orders.Date | Sum of Orders.Amount "},
      {"by buttons",
       [](DialogScript& page) {
         // The three additions leave the field in the tree. Its plain name is taken as an alias,
         // so the copies get 1 and 2 behind it, counted across rows and columns together. A text
         // cannot be summed, so its summary is a count.
         page.click(kTree, "Customers.Country").press(kAddRow).press(kAddColumn).press(kAddSummary);
       },
       "Customers.Country Customers.Name Customers.Country(Customers.Country1) | Orders.Date "
       "Customers.Country(Customers.Country2) | Sum of Orders.Amount Count of Customers.Country "},
      {"the plain name is free again",
       [](DialogScript& page) {
         // The added row becomes Customers.Country1 while the first one is still there. Removing
         // that one at place 0 frees the plain name for the new column; the row keeps the alias it
         // got.
         page.click(kTree, "Customers.Country").press(kAddRow).select(kRows, 0).press(kRemove);
         page.click(kTree, "Customers.Country").press(kAddColumn);
       },
       "Customers.Name Customers.Country(Customers.Country1) | Orders.Date Customers.Country | Sum of "
       "Orders.Amount "},
      {"a row moves to the columns", [](DialogScript& page) { page.select(kRows, 0).press(kAddColumn); },
       "Customers.Name | Orders.Date Customers.Country | Sum of Orders.Amount "},
      {"a row is summarized", [](DialogScript& page) { page.select(kRows, 1).press(kAddSummary); },
       "Customers.Country | Orders.Date | Sum of Orders.Amount Count of Customers.Name "},
      {"from the tree to a list",
       [](DialogScript& page) {
         // From the tree a field is copied: the row stays, and the new column needs an alias of
         // its own.
         page.step("drag", drag({kTree, "Customers.Country"}, {kColumns, "Orders.Date"}));
       },
       "Customers.Country Customers.Name | Orders.Date Customers.Country(Customers.Country1) | Sum of "
       "Orders.Amount "},
      {"from list to list, behind the row there",
       [](DialogScript& page) {
         // Between lists a group moves: the columns end up empty, and the date goes behind the row
         // it was dropped on, not to the end.
         page.step("drag", drag({kColumns, "Orders.Date"}, {kRows, "Customers.Country"}));
       },
       "Customers.Country Orders.Date Customers.Name | | Sum of Orders.Amount "},
      {"down in its list",
       [](DialogScript& page) {
         // Dragged down, a row lands behind its target.
         page.step("drag", drag({kRows, "Customers.Country"}, {kRows, "Customers.Name"}));
       },
       "Customers.Name Customers.Country | Orders.Date | Sum of Orders.Amount "},
      {"up in its list",
       [](DialogScript& page) {
         // Dragged up, it lands before its target. In both directions it takes the target's place,
         // so the two cases end in the same order.
         page.step("drag", drag({kRows, "Customers.Name"}, {kRows, "Customers.Country"}));
       },
       "Customers.Name Customers.Country | Orders.Date | Sum of Orders.Amount "},
      {"back to the tree",
       [](DialogScript& page) {
         // Dropping an entry on the tree takes it out of the cross-tab.
         page.step("drag", drag({kRows, "Customers.Country"}, {kTree, "Customers.Country"}));
       },
       "Customers.Name | Orders.Date | Sum of Orders.Amount "},
      {"given up by Escape",
       [](DialogScript& page) {
         // The key is pressed during the drag and must leave both lists alone.
         page.step("drag", drag({kColumns, "Orders.Date"}, {kRows, "Customers.Country"}, "{Escape}"));
       },
       "Customers.Country Customers.Name | Orders.Date | Sum of Orders.Amount "},
      {"elsewhere",
       [](DialogScript& page) {
         // The Remove button is no target for a drop, so the row stays although it is released
         // there.
         page.step("drag", drag({kRows, "Customers.Country"}, {kRemove, ""}));
       },
       "Customers.Country Customers.Name | Orders.Date | Sum of Orders.Amount "},
  };
  for (const auto& c : cases) {
    CAPTURE(c.name);
    EditedCrossTab report;
    DialogScript page = fieldsPage();
    c.steps(page);
    CHECK(report.runFields(page) == c.result);
  }
}

TEST_CASE("A cross-tab needs a summary") {
  EditedCrossTab report;
  // The returned step runs after this call has ended, so it holds the flag by value.
  const auto hasOk = [](bool enabled) {
    return [enabled](CDialog& sheet) {
      return sheet.GetDlgItem(IDOK)->IsWindowEnabled() == enabled;
    };
  };
  // The run ends with OK and must return a result, so the button has to work again once a summary
  // is added. It belongs to the sheet, which is why the checks are steps of the sheet and not of
  // the page.
  CHECK(report.run(
      DialogScript(crossTabSheet::kTemplate)
          .step("look", looksRight())
          .step(
              "remove",
              onPage(
                  fieldsPage().select(crossTabFieldsPage::kSummaries, 0).press(crossTabFieldsPage::kRemove)))
          .step("no OK", hasOk(false))
          .step("add", onPage(fieldsPage().click(kTree, "Amount").press(crossTabFieldsPage::kAddSummary)))
          .step("OK", hasOk(true))));
}

TEST_CASE("Who looks at all pages and confirms, or changes all and cancels, leaves everything as it was") {
  using enum crossTabSheet::Id;
  EditedCrossTab report;
  CrossTabDescription before, after;
  must(report.grid.ApplyTo(before));
  // The saved report together with the uses of its fields, so a reference that the expert leaves
  // behind shows even if the saved data are the same.
  const std::string stored = report.save() + usesOf(report.fields());
  // The way back to the first tab makes the sheet leave all three pages before OK.
  auto seen = report.run(DialogScript(kTemplate).select(kTabs, 1).select(kTabs, 2).select(kTabs, 0));
  REQUIRE(seen);
  must(seen->ApplyTo(after));
  CHECK(after == before);
  seen.reset();  // It counted its fields.

  // This script grows from one call of givesUp to the next, and run gets a copy of it, so later
  // rounds repeat the earlier changes and add to them.
  DialogScript changes(kTemplate);
  const auto givesUp = [&] {
    CHECK_FALSE(report.run(changes, IDCANCEL));
    CHECK(report.save() + usesOf(report.fields()) == stored);
  };
  givesUp();
  changes.step("fields", onPage(fieldsPage()
                                    .click(kTree, "Orders.Amount")
                                    .press(crossTabFieldsPage::kAddRow)
                                    .select(crossTabFieldsPage::kSummaries, 0)));
  givesUp();
  changes.select(kTabs, 1).step(
      "gallery", onPage(DialogScript(gridFormatPage::kTemplate).select(gridFormatPage::kStyles, "Sepia")));
  givesUp();
  changes.select(kTabs, 2).step(
      "style",
      onPage(stylePage().select(crossTabStylePage::kRows, 0).setText(crossTabStylePage::kAlias, "Land")));
  DialogScript::answer("lose any customized changes", IDYES);
  givesUp();
}

TEST_CASE("A summary and a group get other options") {
  using enum crossTabFieldsPage::Id;
  EditedCrossTab report;
  // The page is played from within a step, so that both inner dialogs have their scripts waiting.
  // They are queued in the order in which the buttons open them: group options first, then the
  // summary.
  const auto chosen = report.run(DialogScript(crossTabSheet::kTemplate).step("options", [](CDialog& sheet) {
    DialogScript(textId::crossTabGroupOptions)
        .step("order", onPage(DialogScript(crossTabGroupPage::kTemplate)
                                  .select(crossTabGroupPage::kOrder, "in descending order.")))
        .press(IDOK)
        .queue();
    DialogScript(textId::changeSummary)
        .step("average",
              onPage(DialogScript(grandTotalPage::kTemplate).select(grandTotalPage::kOperation, "average")))
        .press(IDOK)
        .queue();
    return onPage(
        fieldsPage().select(kRows, 1).press(kGroupOptions).select(kSummaries, 0).press(kChangeSummary))(
        sheet);
  }));
  REQUIRE(chosen);
  // Place 1 in the rows is Customers.Name, the group that the script selected.
  CHECK(chosen->groups.rows[1].options.GetSortDirection() == vrDescendingOrder);
  CHECK(chosen->summaries[0].operation == vrSTAverage);
}

TEST_CASE("The first rows are chosen by a summary, and follow it to another place") {
  using enum crossTabFieldsPage::Id;
  // Ranks the outer rows by the second summary, lets steps change the summaries, and returns the
  // place of the summary that the ranking uses afterwards.
  const auto rankingAfter = [&](const std::function<void(DialogScript&)>& steps) {
    EditedCrossTab report;
    // The count goes behind the sum, to place 1. kTopN is pressed before the steps are added, so
    // the ranking exists when the summaries change.
    DialogScript page = fieldsPage().click(kTree, "Customers.Name").press(kAddSummary).press(kTopN);
    steps(page);
    // The script of the ranking dialog must be queued before the page is played, because the page
    // presses kTopN.
    const auto chosen = report.run(DialogScript(crossTabSheet::kTemplate).step("rank", [=](CDialog& sheet) {
      DialogScript(crossTabSortExpert::kTemplate)
          .select(crossTabSortExpert::kType, "Top N")
          .select(crossTabSortExpert::kSummary, "Count of Customers.Name")
          .setText(crossTabSortExpert::kNumber, "2")
          .press(IDOK)
          .queue();
      return onPage(page)(sheet);
    }));
    REQUIRE(chosen);
    const RDGroupOptions& rows = chosen->groups.rows[0].options;
    // 2 is the number typed into the dialog; 0 for the inner group means that it is not ranked.
    CHECK(rows.GetTopOrBottomN() == 2);
    CHECK(chosen->groups.rows[1].options.GetTopOrBottomN() == 0);
    return rows.rankingSummary;
  };
  const char *const first = "Sum of Orders.Amount", *const second = "Count of Customers.Name";
  CHECK(rankingAfter([](DialogScript&) {}) == 1);
  // With the sum gone the count moves from 1 to 0, and the ranking must follow it.
  CHECK(rankingAfter([&](DialogScript& page) { page.select(kSummaries, first).press(kRemove); }) == 0);
  // Here the ranking loses its own summary and falls back to the one that is left, the sum at 0.
  CHECK(rankingAfter([&](DialogScript& page) { page.select(kSummaries, second).press(kRemove); }) == 0);
  // The count is dropped on the sum from below and takes its place.
  CHECK(rankingAfter([&](DialogScript& page) {
          page.step("up", drag({kSummaries, second}, {kSummaries, first}));
        }) == 0);
  // The sum goes behind the count, which moves up to 0 without being dragged itself.
  CHECK(rankingAfter([&](DialogScript& page) {
          page.step("down", drag({kSummaries, first}, {kSummaries, second}));
        }) == 0);
}

TEST_CASE("Only rows can be ranked") {
  using enum crossTabFieldsPage::Id;
  const auto isEnabled = [](uint16_t control, bool enabled) {
    return [=](CDialog& page) {
      return page.GetDlgItem(control)->IsWindowEnabled() == enabled;
    };
  };
  // Queues a script for the dialog that the next press opens. Two tabs for two rows and one column
  // show that the column gets none. This step itself returns true in any case; a failed
  // expectation in the dialog reaches the test through DialogScript::failures.
  const auto hasTwoTabs = [](CDialog&) {
    DialogScript(crossTabSortExpert::kTemplate)
        .expect([](CDialog& expert) {
          return expert.item<CTabCtrl>(crossTabSortExpert::kTabs)->GetItemCount() == 2;
        })
        .press(IDCANCEL)
        .queue();
    return true;
  };
  EditedCrossTab report;
  // Both removals take place 0, because the second row has moved up by then. One row is enough for
  // a ranking; with a column alone the button must be disabled.
  CHECK(report.runFields(fieldsPage()
                             .step("two rows", hasTwoTabs)
                             .press(kTopN)
                             .select(kRows, 0)
                             .press(kRemove)
                             .step("one row", isEnabled(kTopN, true))
                             .select(kRows, 0)
                             .press(kRemove)
                             .step("only a column", isEnabled(kTopN, false))) ==
        "| Orders.Date | Sum of Orders.Amount ");
}

TEST_CASE("A style stays what it is until the look of the grid is changed") {
  using enum crossTabStylePage::Id;
  // staysStyle is false where the steps change how the grid is drawn. Aliases and page breaks are
  // not part of a style, colours and indents are.
  const struct {
    const char* name;
    DialogScript steps;
    bool staysStyle;
  } cases[] = {
      {"nothing", stylePage(), true},
      {"alias", stylePage().select(kRows, 0).setText(kAlias, "Land"), true},
      {"pages", stylePage().check(kKeepTogether, false), true},
      {"colour", stylePage().select(kColumns, "Grand Total").select(kColour, "Red"), false},
      {"indent", stylePage().check(kIndent).setText(kIndentWidth, "2"), false},
  };
  for (const auto& c : cases) {
    CAPTURE(c.name);
    EditedCrossTab report;
    std::string style;
    // The change is made on the style tab first and the gallery is visited afterwards, since its
    // selection tells whether the style has survived.
    report.run(DialogScript(crossTabSheet::kTemplate)
                   .select(crossTabSheet::kTabs, 2)
                   .step("change", onPage(c.steps))
                   .select(crossTabSheet::kTabs, 1)
                   .step("style", onPage(DialogScript(gridFormatPage::kTemplate)
                                             .step("which",
                                                   [&](CDialog& page) {
                                                     const auto& styles = dynamic_cast<CListBox&>(
                                                         *page.GetDlgItem(gridFormatPage::kStyles));
                                                     // This needs a selected entry, because GetCurSel
                                                     // gives -1 for a list without one.
                                                     style = styles.GetText(styles.GetCurSel());
                                                     return true;
                                                   }))),
               IDOK, CrossTabOrigin::New);
    // A cross-tab that is passed as new starts with grid style 0. The alias "Land" leaves it
    // there; a red grand total turns it into the custom style.
    CHECK(style == nameOfGridStyle(c.staysStyle ? 0 : kCustomGridStyle));
  }
}

TEST_CASE("Only an outer group can lose its subtotal, and then its label") {
  using enum crossTabStylePage::Id;
  const auto isEnabled = [](uint16_t control, bool enabled) {
    return [=](CDialog& page) {
      return page.GetDlgItem(control)->IsWindowEnabled() == enabled;
    };
  };
  EditedCrossTab report;
  // Place 1 is the innermost group, which has no subtotal to suppress. For place 0 the label box
  // opens only after the subtotal is suppressed, so the two checks must come in this order.
  // Indenting closes the box again, because the label then goes by itself.
  const auto chosen =
      report.run(DialogScript(crossTabSheet::kTemplate)
                     .select(crossTabSheet::kTabs, 2)
                     .step("suppress", onPage(stylePage()
                                                  .select(kRows, 1)
                                                  .step("innermost", isEnabled(kSuppressSubtotal, false))
                                                  .select(kRows, 0)
                                                  .step("no label yet", isEnabled(kSuppressLabel, false))
                                                  .check(kSuppressSubtotal)
                                                  .check(kSuppressLabel)
                                                  .select(kColour, "Yellow")
                                                  .step("look", looksRight())
                                                  .check(kIndent)
                                                  .step("by itself", isEnabled(kSuppressLabel, false)))));
  REQUIRE(chosen);
  const auto& flags = chosen->groups.rows[0].options.groupFlags;
  CHECK(flags[kSuppressSubtotalFlag]);
  CHECK(flags[kSuppressLabelFlag]);
  // The colour was picked while row 0 was selected, so it lands in that group.
  CHECK(chosen->groups.rows[0].colour == rgb(255, 255, 0));
}

TEST_CASE("Indented labels go with the subtotals that were suppressed before") {
  using enum crossTabStylePage::Id;
  // Plays the steps on the style tab of a fresh report and returns the flags of the outer row
  // group, or default flags if the run gave no result.
  const auto flagsAfter = [](DialogScript page) {
    EditedCrossTab report;
    const auto chosen = report.run(DialogScript(crossTabSheet::kTemplate)
                                       .select(crossTabSheet::kTabs, 2)
                                       .step("suppress", onPage(std::move(page))));
    return chosen ? chosen->groups.rows[0].options.groupFlags : decltype(RDGroupOptions::groupFlags){};
  };
  // Steps are added to a script in place, so the checks below that go further copy this common
  // start.
  const DialogScript suppressed = stylePage().select(kRows, 0).check(kSuppressSubtotal);
  CHECK_FALSE(flagsAfter(suppressed)[kSuppressLabelFlag]);
  // The label goes with the indent although nobody ticked its own box.
  CHECK(flagsAfter(DialogScript(suppressed).check(kIndent))[kSuppressLabelFlag]);
  // Taking the indent back brings the label back, too.
  CHECK_FALSE(flagsAfter(DialogScript(suppressed).check(kIndent).check(kIndent, false))[kSuppressLabelFlag]);
  // Without a suppressed subtotal the indent leaves the label alone.
  CHECK_FALSE(flagsAfter(stylePage().check(kIndent))[kSuppressLabelFlag]);
}

TEST_CASE("An alias is the only one, and an indent has its limits") {
  using enum crossTabStylePage::Id;
  // wrong is played first and must bring up a text that contains message; right then corrects the
  // same page, so that the run can end with OK. In the third case the group takes its own name in
  // other letters, which is no clash with itself.
  const struct {
    DialogScript wrong;
    const char* message;
    DialogScript right;
  } cases[] = {
      {stylePage().select(kRows, 0).setText(kAlias, ""), "cannot be empty", stylePage().setText(kAlias, "A")},
      {stylePage().select(kRows, 0).setText(kAlias, "Orders.Date"), "already used",
       stylePage().setText(kAlias, "A")},
      {stylePage().select(kRows, 0).setText(kAlias, "orders.DATE"), "already used",
       stylePage().setText(kAlias, "customers.COUNTRY")},  // Formulas know names in any letter case.
      {stylePage().check(kIndent).setText(kIndentWidth, "99"), "between",
       stylePage().setText(kIndentWidth, "1")},
  };
  for (const auto& c : cases) {
    CAPTURE(c.message);
    EditedCrossTab report;
    // Two answers, because the sheet is asked twice to leave the page: once by OK and once by the
    // change of tab.
    DialogScript::answer(c.message, IDOK);
    DialogScript::answer(c.message, IDOK);
    CHECK(report.run(
        DialogScript(crossTabSheet::kTemplate)
            .select(crossTabSheet::kTabs, 2)
            .step("wrong", onPage(c.wrong))
            .press(IDOK)
            .select(crossTabSheet::kTabs, 0)
            .step("still there",
                  [](CDialog& sheet) {
                    // Tab 0 was selected, but the wrong value must hold the sheet on tab 2.
                    return dynamic_cast<CTabCtrl&>(*sheet.GetDlgItem(crossTabSheet::kTabs)).GetCurSel() == 2;
                  })
            .step("right", onPage(c.right))));
  }
}

TEST_CASE("Formulas can be made and changed on the way") {
  using enum crossTabFieldsPage::Id;
  EditedCrossTab report;
  // Queues what the next formula button opens: a name dialog if newName is not empty, and the
  // editor after it. Only the pointers are copied, so the texts must outlive the step, as literals
  // do.
  const auto edits = [](const char* newName, const char* text) {
    return [=](CDialog&) {
      if (*newName)
        DialogScript(fieldNameDialog::kTemplate).setText(fieldNameDialog::kName, newName).press(IDOK).queue();
      DialogScript(FormulaEditorFrame::kFrame)
          .step("write",
                [text](CDialog& editor) {
                  auto& pane = *editor.item<FormulaEditCtrl>(FormulaEditorFrame::kPane);
                  // From 0 to -1 is the whole text, so nothing of the old formula is left after
                  // the replacement.
                  pane.SetSel(0, -1);
                  pane.ReplaceSel(text, true);
                  return true;
                })
          .keys("{Ctrl+S}")
          .queue();
      return true;
    };
  };
  // The formula is made with / 3 and changed to / 2 on the way, so the text read below proves that
  // the second edit arrived.
  CHECK(report.runFields(fieldsPage()
                             .step("new", edits("Half", "{Orders.Amount} / 3"))
                             .press(kNewFormula)
                             .click(kTree, "@Half")
                             .press(kAddSummary)
                             .select(kSummaries, 1)
                             .step("edit", edits("", "{Orders.Amount} / 2"))
                             .press(kEditFormula)) ==
        "Customers.Country Customers.Name | Orders.Date | Sum of Orders.Amount Sum of @Half ");
  // The formula is stored in the report and not in the chosen grid, so it is found although the
  // result was not applied.
  const RDFormulaFieldDefinition* half = report.fields().FindFormulaFieldByName("Half");
  REQUIRE(half);
  CHECK(half->GetFormulaText() == "{Orders.Amount} / 2");
  // This run starts from a grid without the formula but finds @Half in the tree. Once the formula
  // gives a text, its sum is no longer possible and becomes a count.
  CHECK(report.runFields(fieldsPage()
                             .click(kTree, "@Half")
                             .press(kAddSummary)
                             .select(kSummaries, 1)
                             .step("a text now", edits("", "{Customers.Country}"))
                             .press(kEditFormula)) ==
        "Customers.Country Customers.Name | Orders.Date | Sum of Orders.Amount Count of @Half ");

  const auto weighs = [](CDialog&) {
    DialogScript(textId::changeSummary)
        .step("weights", onPage(DialogScript(grandTotalPage::kTemplate)
                                    .select(grandTotalPage::kOperation, "weighted average")
                                    .select(grandTotalPage::kSecond, "@Weight")))
        .press(IDOK)
        .queue();
    return true;
  };
  // Compiled before the run, so that the type of its value is known when the dialog offers fields
  // for the weights.
  must(report.addFormula("Weight", "{Orders.Id}").Compile());
  // Once @Weight is a text it cannot weigh anything, so the weighted average of Orders.Amount must
  // fall back to a plain sum, though the amount itself has not changed.
  CHECK(report.runFields(fieldsPage()
                             .select(kSummaries, 0)
                             .step("weigh", weighs)
                             .press(kChangeSummary)
                             .click(kTree, "@Weight")
                             .step("a text now", edits("", "{Customers.Country}"))
                             .press(kEditFormula)) ==
        "Customers.Country Customers.Name | Orders.Date | Sum of Orders.Amount ");
}

}  // namespace vr::cross_tab_expert
