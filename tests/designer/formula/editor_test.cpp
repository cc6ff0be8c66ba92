// The formula editor over the orders of a SQLite database.
#include "designer/formula/editor_expressions.h"
#include "dialogs/enter-field-name.h"
#include "dialogs/list-choice.h"
#include "edited_orders.h"
#include "framework/app/module_app.h"
#include "framework/controls/tree_walk.h"
#include "framework/options/options_store.h"
#include "platform/system/registry.h"
#include "report/fields/special_fields.h"
#include "support/folder.h"
#include "support/orders_report.h"

using namespace vr;

// The answers and the script are queued before the editor is opened, because the call comes back
// only when the script's last keys have closed the window. What the editor did is then checked in
// the document.
TEST_CASE("a formula is made of the trees, checked, saved and printed, and one undo takes it back") {
  EditedOrders orders;
  RDFormulaFieldDefinition& draft = orders.formula("Gross");
  DialogScript::answer("No errors found.", IDOK);
  // A double click writes at the caret. Abs leaves it between its parentheses, so quantity, the
  // operator and price come to stand inside them, and no key is needed between the clicks.
  EditorScript()
      .titled("Formula Editor:@Gross")
      .opens(kFunctionTree, "Math")
      .doubleClick(kFunctionTree, "Abs (x)")
      .opens(kFieldTree, "Orders")
      .doubleClick(kFieldTree, "quantity")
      .opens(kOperatorTree, "Arithmetic")
      .doubleClick(kOperatorTree, "Multiply ( x * y )")
      .doubleClick(kFieldTree, "price")
      .keys("{Alt+C}{Shift+Home}")
      .tool("Toggle Bookmark")
      .step("look", looksRight("formula-editor"))
      .keys("{Ctrl+S}")
      .queue();
  CHECK(EditNamedFormula(nullptr, draft, true));
  CHECK(DialogScript::failures() == "");

  // The formula is looked up by its name again instead of through the draft, which shows that the
  // document has it after the save.
  RDFormulaFieldDefinition* gross = orders.find("Gross");
  REQUIRE(gross);
  CHECK(gross->GetFormulaText() == "Abs ({Orders.quantity} * {Orders.price})");
  // The database works out the same product itself, with two decimals as in print, so the expected
  // text does not depend on the formula code.
  CHECK(orders.print(*gross) == orders.select("printf('%.2f', quantity * price)"));

  must(orders.document().Undo());  // the object
  // The second undo takes back the formula together with its text; a single redo is then enough to
  // bring it back.
  must(orders.document().Undo());
  CHECK(!orders.find("Gross"));
  must(orders.document().Redo());
  CHECK(orders.find("Gross"));
}

TEST_CASE("an error gets the caret, and a faulty text is saved only if the user wants that") {
  EditedOrders orders;
  RDFormulaFieldDefinition& size = orders.formula("Size", "1\n+\n2");
  const FieldReference used(nullptr, &size);
  // Making the formula may count as a change. The flag is cleared here so that the check after the
  // cancelled edit speaks for that edit alone.
  orders.document().SetModified(false);
  const std::string before = orders.stored();
  // The letters ö and ß take two bytes each in UTF-8, so "Größe" has five characters but seven
  // bytes. The caret reaches "big" only if the error's byte offset is turned into a place in the
  // text.
  const std::string faulty = "1 +\n2 +\nLength (\"Größe\") + big";
  const std::string caretOnIt = "1 +\n2 +\nLength (\"Größe\") + |big";
  const char* const missing = "is expected here.";

  // The answers are in the order of the questions. Check reports the error; Save asks whether to
  // keep the faulty text, and No leads to the same report and leaves the window open; Escape then
  // asks about the changes, and No drops them.
  DialogScript::answer(missing, IDOK);
  DialogScript::answer("There is an error in this formula.", IDNO);
  DialogScript::answer(missing, IDOK);
  DialogScript::answer("Do you want to save your changes?", IDNO);
  EditorScript()
      .writes(faulty)
      .tool("Check (Alt+C)")
      .shows(caretOnIt)
      .writes(faulty)
      .tool("Save")
      .shows(caretOnIt)
      .keys("{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, size));
  CHECK(DialogScript::failures() == "");
  CHECK(orders.stored() == before);
  CHECK(!orders.document().IsModified());

  // With Yes the faulty text is saved as it is. No report of the error follows, so one answer is
  // enough, and Ctrl+S closes the window.
  DialogScript::answer("There is an error in this formula.", IDYES);
  EditorScript().writes(faulty).keys("{Ctrl+S}").queue();
  CHECK(EditNamedFormula(nullptr, size));
  CHECK(DialogScript::failures() == "");
  CHECK(size.GetFormulaText() == "1 +\n2 +\nLength (\"Größe\") + big");  // with the line ends that it had
  // The save is one step for undo: after it the stored document equals the one from before the
  // first edit.
  must(orders.document().Undo());
  CHECK(orders.stored() == before);
}

TEST_CASE("the user goes from formula to formula, and a new one stays only if it is saved") {
  EditedOrders orders;
  RDFormulaFieldDefinition& net = orders.formula("Net", "{Orders.price}");
  orders.formula("Tax", "formula = 0.2", FLSyntax::Basic);
  // Going to another formula brings up this question when the text has unsaved changes or the
  // formula is new.
  const auto saveCurrent = [](int answer) {
    DialogScript::answer("Do you want to save the current formula?", answer);
  };

  EditorScript script;
  // The same choice is made twice. Cancel stays with Net and its changed text, so that the second
  // try asks again; No drops the text and goes on to Tax.
  script.titled("Formula Editor:@Net").writes("{Orders.price} * 2").select(kEditorName, "Tax");
  saveCurrent(IDCANCEL);
  script.titled("Formula Editor:@Net").select(kEditorName, "Tax");
  saveCurrent(IDNO);
  // The old text of Net shows that the change was dropped, and the box of syntaxes follows the
  // formula that is now open, since Tax was made in Basic.
  script.titled("Formula Editor:@Tax").shows("|formula = 0.2").expect([&](CDialog& d) {
    return net.GetFormulaText() == "{Orders.price}" &&
           d.GetDlgItem(kTools)->item<CComboBox>(kEditorSyntax)->GetWindowText() == "Basic Syntax";
  });
  // New from the tool bar, and by a name that nobody has yet.
  script.tool("New (Ctrl+N)").titled("Formula Editor:@Gross").shows("|");
  // Sum is not a formula yet, so the editor first asks whether to create it and then whether to
  // save the current one. That is Gross, still unsaved: after No it is gone from the document, as
  // the next step checks.
  script.setText(kEditorName, "Sum").keys("{Enter}");
  DialogScript::answer("Do you want to create a new formula?", IDYES);
  saveCurrent(IDNO);
  script.titled("Formula Editor:@Sum").expect([&](CDialog&) { return !orders.find("Gross"); });
  // The Save button leaves the window open, unlike Ctrl+S. With Sum saved, the way back to Net and
  // out with Escape raises no further question.
  script.writes("1 + 1")
      .tool("Save")
      .select(kEditorName, "Net")
      .titled("Formula Editor:@Net")
      .keys("{Escape}");
  script.queue();
  // This script is for the dialog that asks for a name, which New opens while the editor is still
  // up. It therefore has to be queued beside the editor's script, before the call.
  DialogScript(fieldNameDialog::kTemplate).setText(fieldNameDialog::kName, "Gross").press(IDOK).queue();
  // The result is false because the editor was left with Escape on an unchanged formula, although
  // Sum was saved on the way.
  CHECK(!EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
  REQUIRE(orders.find("Sum"));
  CHECK(orders.find("Sum")->GetFormulaText() == "1 + 1");
}

TEST_CASE("the editor that is open shows the error of another formula") {
  EditedOrders orders;
  RDFormulaFieldDefinition &net = orders.formula("Net", "1"), &wrong = orders.formula("Wrong", "1 + nothing");
  DialogScript::answer("is expected here.", IDOK);
  // The step runs inside the open editor and asks for a second one. That call returns false at
  // once, and the open editor takes over the formula and the error; the messages are pumped so
  // that this is done before the title and the caret are looked at.
  EditorScript()
      .step("another editor",
            [&](CDialog&) {
              const ErrorCode e = wrong.Compile();
              const bool opened = EditFormulaOfObject(nullptr, wrong, QMMakeCurrentError(e));
              PumpMessages();
              return e && !opened;
            })
      .titled("Formula Editor:@Wrong")
      .shows("1 + |nothing")
      .keys("{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a new formula goes again if another editor is open") {
  EditedOrders orders;
  RDFormulaFieldDefinition& net = orders.formula("Net", "1");
  // The inner call is made while the outer editor is open. It is the left side of the condition,
  // so the search for Gross runs after the refusal and shows that the draft, passed as new, was
  // taken out again.
  EditorScript()
      .expect([&](CDialog&) {
        return !EditNamedFormula(nullptr, orders.formula("Gross"), true) && !orders.find("Gross");
      })
      .keys("{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("sorting the trees sorts the columns of opened tables") {
  EditedOrders orders;
  RDFormulaFieldDefinition& net = orders.formula("Net", "1");
  // Makes a check for a script step: it walks the tree in depth to the table "Orders" and compares
  // the order of its columns with the wanted one.
  const auto columnsAreSorted = [](bool wanted) {
    return [=](CDialog& d) {
      const auto& tree = *d.GetDlgItem(kFieldTree)->item<QMTreeCtrl>(kFieldTree);
      HTREEITEM table = tree.GetRootItem();
      while (table && tree.GetItemText(table) != "Orders") table = nextItemInDepth(tree, table);
      std::vector<std::string> columns;
      for (HTREEITEM column = tree.GetChildItem(table); column; column = tree.GetNextSiblingItem(column))
        columns.push_back(tree.GetItemText(column));
      // Lists of no or one column count as sorted, so more than two are required; otherwise a
      // table that was not filled would pass.
      return columns.size() > 2 && std::ranges::is_sorted(columns) == wanted;
    };
  };
  // Opening the table before the sorting matters, since columns already in the tree have to be put
  // in order too. The last Ctrl+O turns sorting off again, because the setting is kept for the
  // next editor.
  EditorScript()
      .opens(kFieldTree, "Orders")
      .expect(columnsAreSorted(false))
      .keys("{Ctrl+O}")
      .expect(columnsAreSorted(true))
      .keys("{Ctrl+O}{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the formula of a format comes with its text, and goes with it") {
  EditedOrders orders;
  // The role says what the formula is for; there is no named formula to start with, only a slot
  // that may be empty.
  const FormulaRole hides{.formatAttribute = kFlagAttribute, .attributeName = FormulaName::ObjectVisibility};
  // Runs one edit of the slot to its end and tells what the slot holds afterwards. When not
  // confirming, Alt+S must have no effect, so Escape still finds unsaved changes and asks about
  // them.
  const auto edit = [&](FormulaReference& slot, const char* text, bool confirm) {
    EditorScript script;
    script.writes(text);
    if (!confirm) DialogScript::answer("Do you want to save your changes?", IDNO);
    script.keys(confirm ? "{Ctrl+S}" : "{Alt+S}{Escape}").queue();  // It cannot be saved before the end.
    const bool confirmed = EditConditionalFormula(nullptr, slot, &orders.fields(), hides);
    CHECK(DialogScript::failures() == "");
    CHECK(confirmed == confirm);
    return slot ? slot->GetFormulaText() : "none";
  };
  const size_t before = orders.fields().GetFields(FieldKind::Formula).size();
  FormulaReference slot;
  // Without field definitions there is nowhere to make the formula. The call refuses before a
  // window opens, so no script is queued for it.
  CHECK(!EditConditionalFormula(nullptr, slot, nullptr, hides));
  // Cancelling on an empty slot must leave nothing behind: the slot stays empty and the number of
  // formulas is the same as before.
  CHECK(edit(slot, "True", false) == "none");
  CHECK(orders.fields().GetFields(FieldKind::Formula).size() == before);
  CHECK(edit(slot, "True", true) == "True");
  CHECK(edit(slot, "False", false) == "True");
  // One use is that of the slot itself; the cancelled edit has not left another one behind.
  CHECK(slot->GetUseCount() == 1);
  // Confirming an empty text empties the slot, and the formula then goes from the fields as well,
  // so the count is back where it began.
  CHECK(edit(slot, "", true) == "none");
  CHECK(orders.fields().GetFields(FieldKind::Formula).size() == before);
}

TEST_CASE("a selection is edited in the syntax that it has") {
  EditedOrders orders;
  RDFormulaFieldDefinition& selection = *orders.definition().GetRecordSelectionFormula();
  selection.SetFormulaTextAndSyntax("formula = {Orders.id} > 5", FLSyntax::Basic);
  // A selection formula has no name to choose and its syntax is fixed, so the box of names must be
  // missing and the box of syntaxes disabled, besides showing the right name.
  const auto syntaxIs = [](const char* name) {
    return [=](CDialog& d) {
      const CWnd& tools = *d.GetDlgItem(kTools);
      const CWnd& syntaxes = *tools.GetDlgItem(kEditorSyntax);
      return syntaxes.GetWindowText() == name && !syntaxes.IsWindowEnabled() &&
             !tools.GetDlgItem(kEditorName);
    };
  };
  EditorScript()
      .titled("Record Selection Formula Editor")
      .expect(syntaxIs("Basic Syntax"))
      .writes("formula = {Orders.id} > 7")
      .keys("{Ctrl+S}")
      .queue();
  // Zero means that no error occurred, not that something was saved: the cancelled edit below
  // gives zero as well. The text of the selection tells the two apart.
  CHECK(EditSelectionFormulaInEditor(nullptr, orders.definition(), selection) == 0);
  CHECK(DialogScript::failures() == "");
  CHECK(selection.GetFormulaText() == "formula = {Orders.id} > 7");
  CHECK(selection.GetSyntax() == FLSyntax::Basic);

  // A blank text is opened as Vantrel although Basic is stored with it. Escape must not write that
  // choice back, which the last check makes sure of.
  selection.SetFormulaTextAndSyntax(" ", FLSyntax::Basic);
  EditorScript().expect(syntaxIs("Vantrel Syntax")).keys("{Escape}").queue();
  CHECK(EditSelectionFormulaInEditor(nullptr, orders.definition(), selection) == 0);
  CHECK(DialogScript::failures() == "");
  CHECK(selection.GetSyntax() == FLSyntax::Basic);
}

TEST_CASE("keys in the box of names edit the name, not the formula") {
  EditedOrders orders;
  RDFormulaFieldDefinition& net = orders.formula("Net", "1 + 1");
  // The first Ctrl+A selects the formula, and Ctrl+M goes to the box of names. The second Ctrl+A,
  // Delete and the x must then act there: the formula keeps its text and its selection while the
  // box holds "x".
  EditorScript()
      .keys("{Ctrl+A}{Ctrl+M}{Ctrl+A}{Delete}x")
      .shows("[1 + 1]")
      .expect(
          [](CDialog& d) { return d.GetDlgItem(kTools)->GetDlgItem(kEditorName)->GetWindowText() == "x"; })
      .keys("{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
  CHECK(net.GetFormulaText() == "1 + 1");
}

TEST_CASE("an SQL expression is made of the trees, checked, saved and printed") {
  EditedOrders orders;
  RDSQLExpressionFieldDefinition* draft = nullptr;
  must(orders.fields().GetSQLExpressionField("Twice", draft));
  DialogScript::answer("No errors found.", IDOK);
  // In SQL the trees write the table and the column as quoted names. The expression is checked
  // before the save, and the caret is expected behind the last name.
  EditorScript()
      .titled("SQL Expression Editor: Twice")
      .opens(kFieldTree, "Orders")
      .doubleClick(kFieldTree, "quantity")
      .opens(kOperatorTree, "Arithmetic")
      .doubleClick(kOperatorTree, "Add ( x + y )")
      .doubleClick(kFieldTree, "id")
      .shows("\"Orders\".\"quantity\" + \"Orders\".\"id\"|")
      .tool("Check (Alt+C)")
      .step("look", looksRight("sql-expression-editor"))
      .keys("{Ctrl+S}")
      .queue();
  CHECK(EditSQLExpression(nullptr, *draft, true));
  CHECK(DialogScript::failures() == "");

  // As with a formula, the saved expression is found by name before it is printed and compared
  // with what the database itself makes of quantity + id.
  RDSQLExpressionFieldDefinition* twice = orders.fields().FindSQLExpressionFieldByName("Twice");
  REQUIRE(twice);
  CHECK(orders.print(*twice) == orders.select("printf('%.2f', quantity + id)"));
}

TEST_CASE("an error in an SQL expression gets the caret, also if another one was open") {
  EditedOrders orders;
  RDSQLExpressionFieldDefinition *fine = nullptr, *wrong = nullptr;
  must(orders.fields().GetSQLExpressionField("Fine", fine));
  must(orders.fields().GetSQLExpressionField("Wrong", wrong));
  fine->SetExpressionText("1 + 1");
  wrong->SetExpressionText("1 + nothing");
  const char* const refused = "Error in compiling SQL Expression";
  // The first refusal comes from Check, the question from the change to the other expression, and
  // the last refusal from the error that is handed over with it.
  DialogScript::answer(refused, IDOK);
  DialogScript::answer("Do you want to save the current SQL expression?", IDNO);
  DialogScript::answer(refused, IDOK);
  EditorScript()
      .writes("'Größe' || nothing")
      .tool("Check (Alt+C)")
      .shows("'Größe' || |nothing")
      .step("another editor",
            [&](CDialog&) {
              // The check fails on "nothing", and its error goes along with the request. The open
              // editor shows it, while the call itself returns false without opening a window.
              const ErrorCode e = wrong->Check();
              const bool opened = EditSQLExpression(nullptr, *wrong, false, QMMakeCurrentError(e));
              PumpMessages();
              return e && !opened;
            })
      .titled("SQL Expression Editor: Wrong")
      .shows("1 + |nothing")
      .keys("{Escape}")
      .queue();
  CHECK(!EditSQLExpression(nullptr, *fine));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("quotes within names are part of them in SQL") {
  EditedOrders orders;
  // Within a quoted SQL name a quote is written twice, so the table is called The "odd" one and
  // its column a"b. The trees show these plain names, and the editor has to double the quotes
  // again.
  orders.database().execute(
      R"(CREATE TABLE "The ""odd"" one" ("a""b" INTEGER); INSERT INTO "The ""odd"" one" VALUES (7), (9))");
  // The table was created after the orders were set up, so it has to be added to the report by
  // hand, from the same database file.
  const std::string path = orders.database().query("SELECT file FROM pragma_database_list")[0][0];
  addOrdersTables(orders.definition().GetDatabaseDefinition(), {path}, {"The \"odd\" one"});
  RDSQLExpressionFieldDefinition* odd = nullptr;
  must(orders.fields().GetSQLExpressionField("Odd", odd));
  EditorScript()
      .opens(kFieldTree, "The \"odd\" one")
      .doubleClick(kFieldTree, "a\"b")
      .shows(R"("The ""odd"" one"."a""b"|)")
      .keys("{Ctrl+S}")
      .queue();
  CHECK(EditSQLExpression(nullptr, *odd, true));
  CHECK(DialogScript::failures() == "");
  odd = orders.fields().FindSQLExpressionFieldByName("Odd");
  REQUIRE(odd);
  CHECK(orders.print(*odd) == "7.00\n9.00\n");
}

TEST_CASE("the trees are hidden, sorted and searched, and the window comes back as it was left") {
  TestFolder settings;
  QMModuleApp app;
  app.registryKey = "Maker";
  app.profileName = "Designer";
  // The settings go to files in a test folder, so that the window's place and options are not
  // written to the real registry. This has to be done before the first editor opens; the last line
  // of the test ends it.
  useRegistryFiles(settings / "user", settings / "machine");
  EditedOrders orders;
  RDFormulaFieldDefinition& tax = orders.formula(
      "Tax", "' What the state gets\nDim rate\nrate = 0.2\nformula = {Orders.price} * rate", FLSyntax::Basic);
  // The tool bar is brought up to date when the dialog is idle, so the message for that is sent
  // before the state is read.
  const auto toolState = [](uint16_t command, int wanted) {
    return [=](CDialog& d) {
      d.SendMessage(WM_KICKIDLE);
      CHECK(d.item<CToolBarCtrl>(kTools)->GetState(command) == wanted);
      return true;
    };
  };
  // Zero stands for the text pane; other values are the id of a tree, which its surrounding pane
  // has too.
  const auto focusIsIn = [](uint16_t tree) {
    return [=](CDialog& d) {
      return CWnd::GetFocus() == (tree ? d.GetDlgItem(tree)->GetDlgItem(tree)
                                       : static_cast<CWnd*>(d.GetDlgItem(FormulaEditorFrame::kPane)));
    };
  };
  // Ctrl+Tab goes from the text to the tree of fields; backwards twice leads over the text to the
  // operators. Enter writes the chosen operator and returns to the text. Both insertions are
  // undone, so Escape raises no question. With the fields hidden by Alt+F, Ctrl+Tab goes to the
  // functions instead.
  EditorScript()
      .expect(toolState(kEditorUndo, 0))
      .keys("x")
      .expect(toolState(kEditorUndo, TBSTATE_ENABLED))
      .keys("{Ctrl+Z}{Ctrl+Tab}")
      .expect(focusIsIn(kFieldTree))
      .keys("{Shift+Ctrl+Tab}{Shift+Ctrl+Tab}")
      .expect(focusIsIn(kOperatorTree))
      .keys("{Down}{Down}{Down}{Enter}")
      .settles()
      .expect(focusIsIn(0))
      .keys("{Ctrl+Z}{Down}{Shift+Down}")
      .tool("Toggle Bookmark")
      .step("look", looksRight("formula-editor-basic"))
      .keys("{Alt+F}{Ctrl+Tab}")
      .expect(focusIsIn(kFunctionTree))
      .keys("{Ctrl+O}")
      .expect(toolState(kEditorFieldTree, TBSTATE_ENABLED))
      .expect(toolState(kEditorSortTrees, TBSTATE_ENABLED | TBSTATE_CHECKED))
      .step("move it",
            [](CDialog& d) {
              d.MoveWindow({50, 60, 850, 560});
              return true;
            })
      .keys("{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, tax));
  CHECK(DialogScript::failures() == "");

  // A second editor must start with the fields hidden, the trees sorted and the window where it
  // was moved to. Alt+F and Ctrl+O then put both options back.
  EditorScript()
      .expect(toolState(kEditorFieldTree, TBSTATE_ENABLED))
      .expect(toolState(kEditorSortTrees, TBSTATE_ENABLED | TBSTATE_CHECKED))
      .expect([](CDialog& d) {
        return d.GetWindowRect() == Rect{50, 60, 850, 560};
      })
      .keys("{Alt+F}{Ctrl+O}{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, tax));
  CHECK(DialogScript::failures() == "");
  useRegistryFiles("", "");
}

TEST_CASE("a value of the chosen field is written as the language has it") {
  EditedOrders orders;
  // The name gets both kinds of quote, as each language doubles a different one. All customers
  // have it, so it does not matter which of them the first value in the list comes from.
  orders.database().execute("UPDATE Customers SET name = 'O''Brien \"!\"'");
  RDFormulaFieldDefinition& formula = orders.formula("Who");
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(orders.fields().GetSQLExpressionField("Whom", expression));
  // Alt+B opens a list of the field's values over the editor, so a second script is queued that
  // picks the first one. The value changes the text, which is why Escape asks about saving.
  const auto script = [](const std::string& literal) {
    DialogScript::answer("Do you want to save your changes?", IDNO);
    EditorScript()
        .opens(kFieldTree, "Customers")
        .select(kFieldTree, "name")
        .keys("{Alt+B}")
        .settles()
        .shows(literal + "|")
        .keys("{Escape}")
        .queue();
    DialogScript(pasteDataList::kTemplate).select(pasteDataList::kList, 0).press(IDOK).queue();
  };
  // The formula language doubles the double quotes and leaves the single one; SQL, below, does the
  // reverse.
  script("\"O'Brien \"\"!\"\"\"");
  CHECK(!EditNamedFormula(nullptr, formula));
  CHECK(DialogScript::failures() == "");
  script("'O''Brien \"!\"'");
  CHECK(!EditSQLExpression(nullptr, *expression));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("values of every type have their form in SQL") {
  EditedOrders orders;
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(orders.fields().GetSQLExpressionField("Any", expression));
  // The literal is written by the subject itself, so no window and no script are needed.
  const EditedSQLExpression subject(*expression, false);
  const struct {
    FieldType type;
    ValueBytes value;
    const char* literal;
  } cases[] = {
      {FieldType::Int16s, ValueBytes::Of(int16_t(-7)), "-7"},
      {FieldType::Int32s, ValueBytes::Of(int32_t(70000)), "70000"},
      {FieldType::Number, ValueBytes::Of(12.5), "0.125"},    // stored in hundredths
      {FieldType::Currency, ValueBytes::Of(12.5), "0.125"},  // stored in hundredths
      {FieldType::Boolean, ValueBytes::Of(uint16_t(1)), "True"},
  };
  for (const auto& c : cases)
    CHECK(subject.WriteLiteral(c.type, c.value, FLSyntax::Vantrel) == std::string(c.literal));
}

TEST_CASE("a name in other letters is that of the formula, which keeps its text") {
  EditedOrders orders;
  RDFormulaFieldDefinition& net = orders.formula("Net", "1");
  orders.formula("Satış", "2");
  // The capital of the dotless ı is a plain I, so the two names are equal in capitals, whereas
  // small letters would make "satiş" of the typed one. The formula must be found without an offer
  // to create it, and its own spelling stays in the title.
  EditorScript()
      .setText(kEditorName, "SATIŞ")
      .keys("{Enter}")
      .titled("Formula Editor:@Satış")
      .shows("|2")
      .keys("{Escape}")
      .queue();
  CHECK(!EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
  CHECK(orders.find("Satış"));
}

TEST_CASE("a name typed for a new formula is refused at once where no formula could have it") {
  EditedOrders orders;
  RDFormulaFieldDefinition& net = orders.formula("Net", "1");
  const char* const question = "Do you want to create a new formula?";
  DialogScript::answer(question, IDYES);
  DialogScript::answer("Invalid Name.", IDOK);
  DialogScript::answer(question, IDYES);
  // After Yes the name with braces is refused and the editor stays with Net. The second name is
  // taken without the spaces around it, so the title and the document have "Gross".
  EditorScript()
      .setText(kEditorName, "Net {1}")
      .keys("{Enter}")
      .titled("Formula Editor:@Net")
      .setText(kEditorName, " Gross ")
      .keys("{Enter}")
      .titled("Formula Editor:@Gross")
      .keys("2{Ctrl+S}")
      .queue();
  // True here means that the formula open at the end was saved; that is Gross and not Net, with
  // which the editor was opened.
  CHECK(EditNamedFormula(nullptr, net));
  CHECK(DialogScript::failures() == "");
  CHECK(orders.find("Gross"));
}
