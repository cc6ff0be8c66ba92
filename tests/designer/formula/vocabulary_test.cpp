/*
 * Asks the tree sources behind the formula editor what they offer, and holds that against the
 * formula language itself. A source is told its context, syntax or options, is refreshed, and
 * hands out a flat list of items in which a level number stands for the nesting. The helpers turn
 * those items into plain strings: the inserted text with a mark for the caret, the texts below a
 * heading, or a call with its places filled in. The tests then compare such strings, or give them
 * to the compiler, the parsers and the table of functions. One test puts the operators into a real
 * tree control.
 */
#include "designer/formula/vocabulary.h"

#include <map>
#include <set>

#include "engine/grids/object/cross_tab_object.h"
#include "formula/parse/basic.h"
#include "formula/parse/names.h"
#include "formula/parse/vantrel.h"
#include "report/definition/report_alert.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "report/objects/group_options.h"
#include "support/cross_tab.h"
#include "support/formula_host.h"
#include "support/stage.h"
#include "support/test_report.h"

using namespace vr;

namespace {

using Items = std::deque<VFormulaTreeItem>;

// Gives the report an alert whose condition is a formula of its own, kept in the same report. A
// failure to add it ends the test, as later checks would otherwise miss a name for the wrong
// reason.
void addAlert(TestReport& report, std::string name) {
  const auto alert = makeRef<RDReportAlert>(&report.definition());
  alert->SetName(std::move(name));
  alert->SetConditionFormula(&report.addFormula("", "{Orders.Amount} > 18", {FLFormulaKind::AlertCondition}));
  REQUIRE(report.definition().AddReportAlert(alert));
}

// Refreshes on each call, so that a syntax, context or options set just before are seen in the
// items. The result refers to what the source holds: do not keep it over another call for the same
// source.
const Items& itemsOf(VFormulaTreeSource& source) {
  REQUIRE(source.Refresh() == 0);
  return source.GetItems();
}

// With a "!" where the caret then stands.
std::string insertionOf(const VFormulaTreeItem& item) {
  // The caret is an index into the inserted text: "Round (, )" with the caret at 7 becomes "Round
  // (!, )". An index beyond the end makes insert() throw, so a caret outside its text fails the
  // test.
  return std::string(item.GetInsertionText()).insert(item.caret, "!");
}

// Finds the item by the text that the tree shows. Items that insert nothing, such as headings, are
// passed over, so a heading of the same name does not hide the item. The answer "none" means that
// the present syntax does not offer it.
std::string insertionOf(VFormulaTreeSource& source, std::string_view text) {
  for (const VFormulaTreeItem& item : itemsOf(source))
    if (item.GetText() == text && !item.GetInsertionText().empty()) return insertionOf(item);
  return "none";
}

// What stands below a heading, with blanks between.
std::string below(VFormulaTreeSource& source, std::string_view heading) {
  std::string texts;
  // Below zero until the heading has been met. A heading that is missing therefore gives the same
  // empty string as one with nothing below it.
  int level = -1;
  for (const VFormulaTreeItem& item : itemsOf(source)) {
    // The items come in depth-first order, so the first one that is not deeper than the heading
    // ends its part of the tree. With a heading at level 1, items at levels 2 and 3 are taken and
    // the next one at level 1 stops the loop. The test stands before the level is set, which keeps
    // the heading itself out of the result.
    if (level >= 0 && item.level <= level) break;
    if (level >= 0) addWord(texts, item.GetText());
    if (item.GetText() == heading) level = item.level;
  }
  return texts;
}

// Splits what stands between the first "(" and the last ")" at its commas and drops leading
// blanks. "Round (x, #places)" gives "x" and "#places"; a text without "(" gives nothing. Commas
// inside nested brackets would split too.
std::vector<std::string> argumentsIn(const std::string& call) {
  std::vector<std::string> arguments;
  const size_t begin = call.find('('), end = call.rfind(')');
  if (begin == call.npos) return arguments;
  // An empty last argument has to count as well, hence "<=". In "Round (, )" the bracket closes at
  // 9: the first round takes the empty text at 7, the second the blank at 8, and the start then
  // moves to 10 and ends the loop, with two empty arguments found.
  for (size_t start = begin + 1; start <= end;) {
    const size_t next = std::min(call.find(',', start), end);
    const std::string argument = call.substr(start, next - start);
    // An argument of nothing but blanks has no first other character. The minimum turns that npos
    // into the length, since substr() would throw for a start beyond the end.
    arguments.push_back(argument.substr(std::min(argument.find_first_not_of(' '), argument.size())));
    start = next + 1;
  }
  return arguments;
}

// By the name of the argument. All others are numbers.
const std::map<std::string, std::string> kArguments = {
    {"condFld", "{Customers.Country}"},
    {"innerCondFld", "{Customers.Country}"},
    {"outerCondFld", "{Customers.Country}"},
    {"amounts", "a"},
    {"array", "a"},
    {"strings", "s"},
    {"condition", "True"},
    {"expr1", "True"},
    {"expr2", "True"},
    {"include", "True"},
    {"abbreviate", "True"},
    {"date", "CurrentDate"},
    {"time", "CurrentTime"},
    {"dateTime", "CurrentDateTime"},
    {"dateTime1", "CurrentDateTime"},
    {"dateTime2", "CurrentDateTime"},
    {"interval", "\"d\""},
    {"alertName", "\"Late\""},
};
// Arguments of these names are given the text "x".
constexpr std::string_view kTexts[] = {"str",         "str1",      "str2",      "part",
                                       "replacement", "delimiter", "separator", "decimalPoint",
                                       "format",      "am",        "pm",        "numberFormat"};

// The order of the tests counts. An inserted pair of quotes is the place for a group's condition,
// whatever the argument is called, and a leading "#" asks for a constant rather than a field.
// After these the name decides, and a name that is in neither table gets a numeric field.
std::string valueFor(const std::string& argument, const std::string& inserted) {
  if (inserted == "\"\"") return "\"monthly\"";
  if (argument.starts_with('#')) return "1";
  if (std::ranges::find(kTexts, argument) != std::end(kTexts)) return "\"x\"";
  const auto found = kArguments.find(argument);
  return found == kArguments.end() ? "{Orders.Quantity}" : found->second;
}

// The inserted text, filled with as many arguments as it has places.
std::string filled(const VFormulaTreeItem& item) {
  const std::string& inserted = item.GetInsertionText();
  const std::vector<std::string> shown = argumentsIn(item.GetText()), places = argumentsIn(inserted);
  // A text that ends in "..." shows more arguments than it inserts places: "Choose (index,
  // choice1,  ...)" shows three and inserts two. Without the dots both numbers must be equal. The
  // loop below relies on this when it uses one index for both lists.
  const bool goesOn = !shown.empty() && shown.back() == "...";
  CHECK_MESSAGE((goesOn ? places.size() < shown.size() : places.size() == shown.size()), item.GetText());
  // The inserted text has a blank before its bracket, which is left out here; a constant without a
  // blank is taken whole.
  std::string call = inserted.substr(0, inserted.find(' '));
  for (size_t i = 0; i < places.size(); ++i) {
    std::string value = valueFor(shown[i], places[i]);
    // The place before a pair of quotes is the field to which the condition applies. It must be a
    // date to suit "monthly", so "Sum (, , \"\")" becomes Sum({Orders.Quantity}, {Orders.Date},
    // "monthly").
    const bool hasCondition = i + 1 < places.size() && places[i + 1] == "\"\"";
    if (hasCondition) value = "{Orders.Date}";
    call += (i ? ", " : "(") + value;
  }
  return places.empty() ? call : call + ")";
}

}  // namespace

TEST_CASE("Each function that is offered compiles with the arguments that it shows") {
  TestReport report;
  addAlert(report, "Late");
  // The calls that are built below name these two fields as conditions, the date with "monthly",
  // so the report gets groups on just these.
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Orders.Date"), *LookupGroupConditionName("monthly", FieldType::Date));
  RDFormulaFieldDefinition& formula = report.addFormula("Tried", "");

  // The text before a call declares the arrays a and s, which the table of arguments uses. The
  // text after it makes 1 the formula's result, so the type that a call returns does not matter to
  // the formula.
  struct Case {
    FLSyntax syntax;
    std::string before, after;
  };
  for (const auto& [syntax, before, after] :
       {Case{FLSyntax::Vantrel, "local numberVar array a := [1, 2]; local stringVar array s := [\"x\"]; ",
             "; 1"},
        Case{FLSyntax::Basic, "Dim a, s, r\na = Array(1, 2)\ns = Array(\"x\")\nr = ", "\nformula = 1"}}) {
    VFunctionTreeSource functions;
    functions.SetContext(&report.definition());
    functions.SetSyntax(syntax);
    for (const VFormulaTreeItem& item : itemsOf(functions)) {
      if (item.GetText() == "Additional Functions") break;  // The libraries answer for theirs.
      // Headings insert nothing, and the alert's name is inserted as a quoted text, which is no
      // function to look up.
      if (item.GetInsertionText().empty() || item.GetText() == "Late") continue;
      const std::string call = filled(item);
      // Looks up the bare name first, so that an unknown name is told apart from arguments that do
      // not fit.
      CHECK_MESSAGE(FLLookupFunction(call.substr(0, call.find('(')), syntax), call);
      formula.SetFormulaTextAndSyntax(before + call + after, syntax);
      CHECK_MESSAGE(formula.Compile() == 0, call);
    }
  }
}

TEST_CASE("Each operator that is offered with an example can be read") {
  VOperatorTreeSource operators;
  TestHost host;
  // The two parsers are of different types, so the caller passes a function that makes one. Each
  // example gets a new parser, and the declarations of x and y in front of it.
  const auto check = [&](auto makeParser, const std::string& before) {
    for (const VFormulaTreeItem& item : itemsOf(operators)) {
      const std::string& text = item.GetText();
      const size_t start = text.find("( ");
      // Entries without an example in brackets are passed over, as are those whose example is
      // shortened with dots and so cannot be parsed.
      if (start == text.npos || text.ends_with("...] )")) continue;
      // Cuts off "( " in front and " )" behind. In "Add ( x + y )", 13 characters long, the
      // bracket is at 4, so the example starts at 6 and has 13 - 4 - 4 = 5 characters: "x + y".
      const std::string example = text.substr(start + 2, text.size() - start - 4);
      FLNodePtr tree;
      CHECK_MESSAGE(makeParser().Parse(before + example, nullptr, tree) == 0, example);
    }
  };
  // No syntax has been set yet, so this run also expects a new source to start with Vantrel.
  check([&] { return FLVantrelSyntaxParser(host); }, "numberVar x; numberVar y; ");
  operators.SetSyntax(FLSyntax::Basic);
  check([&] { return FLBasicSyntaxParser(host); }, "Dim x, y\nformula = ");
}

TEST_CASE("What is inserted, and where the caret then stands") {
  TestReport report;
  VFunctionTreeSource functions;
  functions.SetContext(&report.definition());
  VOperatorTreeSource operators, ofSQL(true);
  struct Case {
    const char *text, *vantrel, *basic;
  };
  // Asks the same source in both syntaxes in turn. A "none" in a column is a check too: the entry
  // must be missing there.
  const auto check = [](auto& source, std::initializer_list<Case> cases) {
    for (const auto& [text, vantrel, basic] : cases) {
      CAPTURE(text);
      source.SetSyntax(FLSyntax::Vantrel);
      CHECK(insertionOf(source, text) == vantrel);
      source.SetSyntax(FLSyntax::Basic);
      CHECK(insertionOf(source, text) == basic);
    }
  };
  // A call puts the caret at its first argument, and a constant leaves it behind the name. The
  // name that is inserted can differ from the one that is shown, as vrPi does for Pi.
  check(functions, {
                       {"Round (x, #places)", "Round (!, )", "Round (!, )"},
                       {"Sum (fld, condFld, cond)", "Sum (!, , \"\")", "Sum (!, , \"\")"},
                       {"Pi", "vrPi!", "vrPi!"},
                       {"Rnd", "Rnd!", "Rnd!"},
                       {"Choose (index, choice1,  ...)", "Choose (!, )", "Choose (!, )"},
                       {"Switch (expr1, value1, expr2, value2, ...)", "Switch (!, )", "Switch (!, )"},
                       {"Sunday", "vrSunday!", "vrSunday!"},
                       {"LastFullMonth", "LastFullMonth!", "LastFullMonth!"},
                       {"Length (str)", "Length (!)", "none"},
                       {"Len (str)", "none", "Len (!)"},
                       {"Date (x)", "Date (!)", "none"},
                   });
  // Operators between two operands bring blanks along, and those before an operand do not. In
  // declarations the caret goes to the place of the name where that is left out, otherwise to the
  // end.
  check(operators, {
                       {"Add ( x + y )", " + !", " + !"},
                       {"Modulus ( x mod y )", " mod !", "none"},
                       {"Modulus ( x Mod y )", "none", " Mod !"},
                       {"Negate ( -x )", "-!", "-!"},
                       {"To currency ( $x )", "$!", "none"},
                       {"Up to ( upTo x )", "upTo !", "none"},
                       {"Starts with ( x startsWith y )", " startswith !", "none"},
                       {"Date-time literal (#...#)", "# ! #", "# ! #"},
                       {"NumberVar x := y;", "numberVar ! := ;", "none"},
                       {"DateTimeVar range array x := [a to c, y to z, ...];",
                        "dateTimeVar range array ! := [ to , to ];", "none"},
                       {"Dim x () As Number Range", "none", "Dim x() As Number Range!"},
                       {"Do ... Loop Until", "none", "Do \nLoop Until !"},
                       {"formula", "none", "formula !"},
                   });
  // The source for SQL is left with arithmetic and the joining of strings. The headings Arithmetic
  // and Strings are in the list because they stand below "Operators" themselves.
  CHECK(below(ofSQL, "Operators") ==
        "Arithmetic Add ( x + y ) Subtract ( x - y ) Multiply ( x * y ) Divide ( x / y ) Per cent ( x % y ) "
        "Negate ( -x ) Strings Concatenate ( x + y )");
}

TEST_CASE("A format's formula is offered what its attribute takes") {
  TestReport report;
  VFunctionTreeSource functions;
  functions.SetContext(&report.definition());
  // Without options for a format there is nothing below this heading.
  CHECK(below(functions, "Formatting Functions") == "");

  // Derives the options from a conditional formula, as for one that is being edited, instead of
  // setting them by hand.
  const auto offer = [&](int32_t attribute, RDFieldDefinition* shown) {
    functions.SetOptions(FunctionTreeOptions::For(*report.conditional(attribute, "", shown)));
  };
  offer(1, &report.field("Orders.Amount"));
  CHECK(below(functions, "Formatting Functions") == "CurrentFieldValue DefaultAttribute");
  CHECK(below(functions, "Color Constants").starts_with("Color (red, green, blue) Black"));
  CHECK(below(functions, "Color Constants").ends_with("Aqua White"));
  // Basic has RGB where Vantrel has Color. The source keeps this syntax for the rest of the test,
  // which is why the last loop looks the constants up in Basic.
  functions.SetSyntax(FLSyntax::Basic);
  CHECK(insertionOf(functions, "RGB (red, green, blue)") == "RGB (!, , )");

  offer(2, &report.field("Orders.Notes"));
  CHECK(below(functions, "Formatting Functions") == "DefaultAttribute");
  CHECK(below(functions, "Color Constants").ends_with("White NoColor"));
  CHECK(insertionOf(functions, "NoColor") == "vrNoColor!");

  offer(35, nullptr);
  // A font is inserted as a quoted text with the caret behind it, not as a constant that begins
  // with "vr".
  CHECK(insertionOf(functions, "DejaVu Sans") == "\"DejaVu Sans\"!");

  for (int32_t attribute = 1; attribute < 35; ++attribute) {  // The language knows all constants.
    offer(attribute, nullptr);
    for (const VFormulaTreeItem& item : itemsOf(functions))
      if (item.GetInsertionText().starts_with("vr"))
        CHECK_MESSAGE(FLLookupFunction(item.GetInsertionText(), FLSyntax::Basic), item.GetText());
  }
}

// Constants and alerts are offered apart from the table of functions.
TEST_CASE("Each function is offered where it can be used") {
  // These functions have a name in the language but no entry in the tree. They are in the order of
  // their ids, as the loop at the end meets them. A new function that is not offered makes the
  // comparison fail until it gets an entry or is added here.
  constexpr std::string_view kNotOffered =
      "Today NextNBusinessDays IsBusinessDay vrNoLeadingDay vrShortLeadingDay vrLongLeadingDay GroupName";
  TestReport report;
  VFunctionTreeSource functions;
  functions.SetContext(&report.definition());
  std::set<FLFunctionId> offered;
  for (int32_t attribute = 0; attribute <= 35; ++attribute) {
    // What is offered depends on the attribute, so the ids are gathered over all of them. The
    // current field value and a grid's name are switched on, as the functions that need them would
    // be missing otherwise.
    functions.SetOptions(
        {.formatAttribute = attribute, .hasCurrentFieldValue = true, .gridNames = {"Country"}});
    for (const VFormulaTreeItem& item : itemsOf(functions)) {
      const std::string& call = item.GetInsertionText();
      // The name ends at the first blank. Texts that are no function, such as operators of a
      // heading or quoted names, find nothing and are left out.
      if (const auto function = FLLookupFunction(call.substr(0, call.find(' ')), FLSyntax::Vantrel))
        offered.insert(function->id);
    }
  }
  std::string notOffered;
  for (int id = 0; id < kFLFunctionIds; ++id)
    if (const char* name = FLFunctionNameFromId(FLFunctionId(id));
        name && !offered.contains(FLFunctionId(id)))
      addWord(notOffered, name);
  CHECK(notOffered == kNotOffered);
}

TEST_CASE("In a grid, a cell's formula can ask for all rows and columns, a heading's for those around it") {
  TestReport report;
  RDCrossTabObject& grid = addCrossTab(report.details(), {.rows = {"Customers.Country", "Customers.Name"},
                                                          .columns = {"Orders.Shipped"},
                                                          .summaries = {"Orders.Amount"}});
  // Makes a new conditional formula and hangs it on the given object. The owner must be set before
  // the options are derived, as the names depend on where in the grid the formula belongs.
  const auto namesFor = [&](RDReportObject* object) {
    RDFormulaFieldDefinition& formula = *report.conditional(1, "", &report.field("Orders.Amount"));
    REQUIRE(object);
    REQUIRE(!formula.SetOwnerObject(object));
    VFunctionTreeSource functions;
    functions.SetContext(&report.definition());
    functions.SetOptions(FunctionTreeOptions::For(formula));
    return below(functions, "Row or Column Names");
  };
  const RDCrossTabDefinition& definition = grid.GetDefinition();
  RDGridGroup *country = definition.GetGroup(Axis::Rows, 0), *name = definition.GetGroup(Axis::Rows, 1),
              *shipped = definition.GetGroup(Axis::Columns, 0);
  // The names that are offered are these aliases, not the names of the fields.
  country->SetAlias("Land");
  name->SetAlias("Name");
  shipped->SetAlias("Shipped");
  // A cell lies within both rows and one column, and gets the rows first. A heading gets its own
  // name and those of the groups outside it on the same axis, so the inner row has "Land Name" and
  // the outer one just "Land".
  CHECK(namesFor(definition.GetCellAt(0)->GetObjectAt(0)) == "Land Name Shipped");
  CHECK(namesFor(country->GetLabel()) == "Land");
  CHECK(namesFor(name->GetLabel()) == "Land Name");
  CHECK(namesFor(shipped->GetLabel()) == "Shipped");
}

TEST_CASE("Alerts are inserted by their names, in order") {
  TestReport report;
  VFunctionTreeSource functions;
  CHECK(functions.Refresh() == error::notSupported);  // without a report
  functions.SetContext(&report.definition());
  CHECK(below(functions, "Alerts") ==
        "IsAlertEnabled (alertName) IsAlertTriggered (alertName) AlertMessage (alertName)");

  addAlert(report, "Very \"late\"!");
  addAlert(report, "Late");
  functions.SetContext(&report.definition());
  // Sorted by name: "Late" was added last and comes first.
  CHECK(below(functions, "Alert Names") == "Late Very \"late\"!");
  // Quotes within the name are doubled in the inserted text. The first "!" belongs to the name,
  // the last one is the caret.
  CHECK(insertionOf(functions, "Very \"late\"!") == "\"Very \"\"late\"\"!\"!");
}

TEST_CASE("The functions of a server") {
  TestReport report;
  const FieldType arguments[] = {FieldType::String, FieldType::Number};
  using F = DBScalarFunction;
  auto& functions = report.database().server().functions;
  // The escaped function is inserted within {fn ...}, while the tree shows it without. Its two
  // arguments become two empty places, with the caret in the first.
  functions[F::String] = {{"left", 1, FieldType::String, arguments, 2, SQLFunction::kEscaped}};
  functions[F::DateTime] = {{"now", 2, FieldType::DateTime, nullptr, 0},
                            {"today", 3, FieldType::Date, nullptr, 0, SQLFunction::kWithoutParentheses}};
  VSQLFunctionTreeSource source(report.definition().GetDatabaseDefinition());
  CHECK(below(source, "Functions") == "String LEFT( , ) Date/Time NOW() TODAY");
  CHECK(insertionOf(source, "LEFT( , )") == "{fn LEFT(!, )}");
  CHECK(insertionOf(source, "NOW()") == "NOW()!");
  // The list has the bare names, each with a blank before it, without brackets or places.
  CHECK(source.GetWordList() == " LEFT NOW TODAY");
}

TEST_CASE("A tree shows the items with pictures, sorted if wished") {
  // Must outlive the tree, whose nodes point to the items of this source.
  VOperatorTreeSource operators(true);
  Stage stage("tree 100 100x100");
  stage.open();
  VSimpleTree tree(operators);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE, {0, 0, 200, 200}, &stage, 5));
  // Writes a node as the number of its picture and the first three letters of its text, in
  // depth-first order. Headings have picture 1 and operators picture 2.
  const auto lines = [&] {
    std::string all;
    for (HTREEITEM node = tree.GetRootItem(); node; node = nextItemInDepth(tree, node))
      addWord(all, std::to_string(tree.GetItemCheck(node)) + tree.GetItemText(node).substr(0, 3));
    return all;
  };
  CHECK(lines() == "1Ope 1Ari 2Add 2Sub 2Mul 2Div 2Per 2Neg 1Str 2Con");
  REQUIRE(!operators.FillTree(tree, true));
  // Sorting leaves the operators below their headings: Divide moves from the fourth place under
  // Arithmetic to the second.
  CHECK(lines() == "1Ope 1Ari 2Add 2Div 2Mul 2Neg 2Per 2Sub 1Str 2Con");
  // The data of a node is the address of its item, from which the text to insert is taken.
  const auto* item =
      reinterpret_cast<const VFormulaTreeItem*>(tree.GetItemData(tree.FindItemByText("Divide", false)));
  CHECK(insertionOf(*item) == " / !");
}
