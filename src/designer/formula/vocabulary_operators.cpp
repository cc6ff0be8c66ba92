// The operators that a formula editor offers: a row for each, but for the declarations of variables.
#include <cstring>

#include "designer/formula/vocabulary.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"
#include "text_ids.h"

namespace vr {
namespace {

// The folders of operators, in the order of their texts.
enum class OperatorCategory : uint8_t {
  // Build adds this number to textId::operatorCategories to get the text of a folder's heading.
  // Arithmetic, 0, takes the first of these texts and Declarations, 11, the twelfth, so a folder
  // put in between needs its text at the same place.
  Arithmetic,
  Conversion,
  Comparisons,
  Strings,
  Ranges,
  Boolean,
  Arrays,
  Pattern,
  ControlStructures,
  Other,
  Scope,
  Declarations,
  Count
};
using O = OperatorCategory;

// Each language has a bit of its own, so a row can name several and Build needs a single `&` to
// test it. Both is 1 | 2 = 3 and so leaves out SQL; All is 7.
enum Language : uint8_t {
  Vantrel = 1,
  Basic = 2,
  SQL = 4,
  Both = Vantrel | Basic,
  VantrelAndSQL = Vantrel | SQL,
  All = Both | SQL
};

// Without an insertion text the example in parentheses gives it: " mod !" for "x mod y", "upTo !" for "upTo
// x". In Basic its words then get a capital. A "?" stands for each type of variables, and makes a row for
// each.
struct OperatorRow {
  Language in;
  // Rows of one folder have to stand together in the table: Build opens a heading when the
  // category differs from that of the row offered before, so a stray row would give its folder a
  // second heading.
  OperatorCategory category;
  // What the tree shows. Where no insertion is given, AddOperator cuts it out of this text, which
  // must then have its example between "( " and " )", with an operand of one letter at the end.
  const char* text;
  // A "!" marks the place of the caret. A row with a "?" in its text needs one here too, since
  // Build looks for it in the text alone.
  const char* insertion = nullptr;
};

// clang-format off
constexpr OperatorRow kOperators[] = {
    {All, O::Arithmetic, "Add ( x + y )"},
    {All, O::Arithmetic, "Subtract ( x - y )"},
    {All, O::Arithmetic, "Multiply ( x * y )"},
    {All, O::Arithmetic, "Divide ( x / y )"},
    {Both, O::Arithmetic, "Integer divide ( x \\ y )"},
    {VantrelAndSQL, O::Arithmetic, "Per cent ( x % y )"},
    {Both, O::Arithmetic, "Modulus ( x mod y )"},
    {All, O::Arithmetic, "Negate ( -x )"},
    {Both, O::Arithmetic, "Exponentiate ( x ^ y )"},

    {Vantrel, O::Conversion, "To currency ( $x )"},

    {Both, O::Comparisons, "Equal ( x = y )"},
    {Both, O::Comparisons, "Not equal ( x <> y )"},
    {Both, O::Comparisons, "Less than ( x < y )"},
    {Both, O::Comparisons, "Greater than ( x > y )"},
    {Both, O::Comparisons, "Less or equal ( x <= y )"},
    {Both, O::Comparisons, "Greater or equal ( x >= y )"},

    {All, O::Strings, "Concatenate ( x + y )"},
    {Both, O::Strings, "Concatenate ( x & y )"},
    {Vantrel, O::Strings, "Subscript ( x [y] )", " [!]"},
    {Basic, O::Strings, "Subscript ( x (y) )", " (!)"},
    {Both, O::Strings, "In string ( x in y )"},

    {Both, O::Ranges, "In range ( x in y )"},
    {Both, O::Ranges, "Make range ( x to y )"},
    {Both, O::Ranges, "Make range without its start ( x _to y )"},
    {Both, O::Ranges, "Make range without its end ( x to_ y )"},
    {Both, O::Ranges, "Make range without both ( x _to_ y )"},
    {Vantrel, O::Ranges, "Up to ( upTo x )"},
    {Vantrel, O::Ranges, "Up to, but not including ( upTo_ x )"},
    {Vantrel, O::Ranges, "Up from ( upFrom x )"},
    {Vantrel, O::Ranges, "Up from, but not including ( upFrom_ x )"},
    {Basic, O::Ranges, "Is < x", "Is < !"},
    {Basic, O::Ranges, "Is > x", "Is > !"},
    {Basic, O::Ranges, "Is <= x", "Is <= !"},
    {Basic, O::Ranges, "Is >= x", "Is >= !"},

    {Both, O::Boolean, "Not ( not x )"},
    {Both, O::Boolean, "And ( x and y )"},
    {Both, O::Boolean, "Or ( x or y )"},
    {Both, O::Boolean, "Xor ( x xor y )"},
    {Both, O::Boolean, "Eqv ( x eqv y )"},
    {Both, O::Boolean, "Imp ( x imp y )"},

    {Vantrel, O::Arrays, "Make array ( [x, ...] )", "[!, ]"},
    {Basic, O::Arrays, "Array (x, ...)", "Array (!, )"},
    {Vantrel, O::Arrays, "Subscript ( x [y] )", " [!]"},
    {Basic, O::Arrays, "Subscript ( x (y) )", " (!)"},
    {Both, O::Arrays, "In array ( x in y )"},
    {Vantrel, O::Arrays, "redim x [n]", "redim ! [ ]"},
    {Vantrel, O::Arrays, "redim preserve x [n]", "redim preserve ! [ ]"},
    {Basic, O::Arrays, "Redim x (n)", "Redim ! ( )"},
    {Basic, O::Arrays, "Redim Preserve x (n)", "Redim Preserve ! ( )"},

    {Vantrel, O::Pattern, "Starts with ( x startsWith y )", " startswith !"},
    {Basic, O::Pattern, "Starts with ( x startsWith y )"},
    {Both, O::Pattern, "Like ( x like y )"},

    {Vantrel, O::ControlStructures, "if x then y else z", "if ! then else "},
    {Vantrel, O::ControlStructures, "select x case a : y default : z", "select ! case  :  default: "},
    {Vantrel, O::ControlStructures, "for i := a to b step c do z", "for ! :=  to  step  do "},
    {Vantrel, O::ControlStructures, "exit for", "exit for"},
    {Vantrel, O::ControlStructures, "while x do y", "while ! do "},
    {Vantrel, O::ControlStructures, "do y while x", "do ! while "},
    {Vantrel, O::ControlStructures, "exit while", "exit while"},
    {Basic, O::ControlStructures, "If x Then y Else z", "If ! Then Else "},
    {Basic, O::ControlStructures, "Multi-Line If", "If ! Then \nElseIf Then \nElse \nEnd If"},
    {Basic, O::ControlStructures, "Select statement", "Select Case ! \nCase \nCase Else \nEnd Select"},
    {Basic, O::ControlStructures, "For ... Next", "For ! = To Step  \nNext"},
    {Basic, O::ControlStructures, "Exit For", "Exit For"},
    {Basic, O::ControlStructures, "While ... Wend", "While ! \nWend"},
    {Basic, O::ControlStructures, "Do While ... Loop", "Do While ! \nLoop"},
    {Basic, O::ControlStructures, "Do Until ... Loop", "Do Until ! \nLoop"},
    {Basic, O::ControlStructures, "Do ... Loop While", "Do \nLoop While !"},
    {Basic, O::ControlStructures, "Do ... Loop Until", "Do \nLoop Until !"},
    {Basic, O::ControlStructures, "Exit Do", "Exit Do"},

    {Both, O::Other, "Parentheses ( (x) )", "(!)"},
    {Vantrel, O::Other, "Assignment ( x := y )"},
    {Basic, O::Other, "Assignment ( x = y )"},
    {Basic, O::Other, "Let x = y", "Let ! = "},
    {Vantrel, O::Other, "Comment (//...)", "// !"},
    {Basic, O::Other, "Comment (Rem ...)", "Rem !"},
    {Basic, O::Other, "Comment ('...)", "' !"},
    {Both, O::Other, "Date-time literal (#...#)", "# ! #"},
    {Basic, O::Other, "Call x", "Call !"},

    {Basic, O::Scope, "Dim", "Dim !"},
    {Vantrel, O::Scope, "Local", "local !"},
    {Vantrel, O::Scope, "Global", "global !"},
    {Vantrel, O::Scope, "Shared", "shared !"},
    {Basic, O::Scope, "Local", "Local !"},
    {Basic, O::Scope, "Global", "Global !"},
    {Basic, O::Scope, "Shared", "Shared !"},

    {Vantrel, O::Declarations, "?Var x := y;", "?Var ! := ;"},
    {Vantrel, O::Declarations, "?Var range x := y to z;", "?Var range ! :=  to ;"},
    {Vantrel, O::Declarations, "?Var array x := [y, z, ...];", "?Var array ! := [, ];"},
    {Vantrel, O::Declarations, "?Var range array x := [a to c, y to z, ...];", "?Var range array ! := [ to , to ];"},
    {Basic, O::Declarations, "Dim x", "Dim x"},
    {Basic, O::Declarations, "Dim x ()", "Dim x()"},
    {Basic, O::Declarations, "Dim x As ?", "Dim x As ?"},
    {Basic, O::Declarations, "Dim x As ? Range", "Dim x As ? Range"},
    {Basic, O::Declarations, "Dim x () As ?", "Dim x() As ?"},
    {Basic, O::Declarations, "Dim x () As ? Range", "Dim x() As ? Range"},
};
// clang-format on

constexpr std::string_view kVariableTypes[] = {"Boolean", "Number",   "Currency", "Date",
                                               "Time",    "DateTime", "String"};

// Replaces the first "?" and no other: "Dim x As ?" with "Number" becomes "Dim x As Number".
// Without a "?" find gives npos, and replace throws std::out_of_range.
std::string withType(std::string text, std::string_view type) {
  return text.replace(text.find('?'), 1, type);
}

}  // namespace

VOperatorTreeSource::VOperatorTreeSource(bool ofSQL) : VFormulaTreeSource(kOperatorPictures), ofSQL_(ofSQL) {}

// Goes through the table once and adds headings and items on the way, so the tree keeps the order
// of the rows. The root is at level 0, folders are at level 1 and operators at level 2.
ErrorCode VOperatorTreeSource::Build() {
  const Language language = ofSQL_ ? SQL : GetSyntax() == FLSyntax::Basic ? Basic : Vantrel;
  AddHeading(0, textId::operatorTreeRoot);
  // Starts empty rather than with Arithmetic, so that the first row offered differs from it and
  // gets a heading as well.
  std::optional<O> category;
  for (const OperatorRow& row : kOperators) {
    // Comes before the test for a new heading, so a folder without rows in this language does not
    // appear: Basic gets no Conversion, and SQL gets just Arithmetic and Strings.
    if (!(row.in & language)) continue;
    if (std::exchange(category, row.category) != row.category)
      AddHeading(1, textId::operatorCategories + uint32_t(row.category));
    // A row without an insertion has it derived from its example, one with a "?" is repeated for
    // the types of variables, and any other is added as it stands.
    if (!row.insertion)
      AddOperator(row.text);
    else if (!std::strchr(row.text, '?'))
      AddItem(2, row.text, row.insertion);
    else
      AddDeclarations(row.text, row.insertion);
  }
  // Stands beside the folders, at level 1, and after the last of them.
  if (language == Basic) AddItem(1, "formula", "formula !");
  return 0;
}

// The example stands between "( " and " )".
void VOperatorTreeSource::AddOperator(std::string text) {
  // Skips the two characters of "( ", so `start` is the first character of the example and text[i
  // - 1] below is within the string.
  const size_t start = text.find("( ") + 2;
  // Capitalises a letter that follows a non-letter and precedes another letter. "x mod y" becomes
  // "x Mod y" and "x _to y" becomes "x _To y", while operands of one letter stay small. At the
  // last character text[i + 1] is the terminating null, which std::string allows to be read. The
  // text in the tree changes along with the insertion.
  if (GetSyntax() == FLSyntax::Basic)
    for (size_t i = start; i < text.size(); ++i)
      if (!isAsciiLetter(text[i - 1]) && isAsciiLetter(text[i]) && isAsciiLetter(text[i + 1]))
        text[i] = upperLetter(text[i]);

  // Leaves out the closing " )". "Modulus ( x mod y )" gives "x mod y", then " mod y" and at last
  // " mod !"; "Negate ( -x )" has no y, keeps its start and gives "-!".
  std::string inserted = text.substr(start, text.size() - start - 2);
  if (inserted.ends_with(" y")) inserted.erase(0, 1);  // The operand x is what stands before the caret.
  inserted.back() = '!';                               // The last operand gives its place to the caret.
  AddItem(2, std::move(text), std::move(inserted));
}

// Adds one item for each type that fits. For "Number", "?Var x := y;" is shown as "NumberVar x :=
// y;" and inserts "numberVar ! := ;".
void VOperatorTreeSource::AddDeclarations(const std::string& text, const std::string& insertion) {
  // The rows of Vantrel write "range" and those of Basic "Range", hence the comparison in small
  // letters.
  const bool ofRanges = lowerText(text).find("range") != text.npos;
  for (std::string_view type : kVariableTypes) {
    // There are no ranges of Booleans, so a row of ranges makes six items instead of seven.
    if (ofRanges && type == "Boolean") continue;
    std::string inserted(type);
    // Just the inserted type gets a small first letter, "dateTime" for "DateTime"; the tree shows
    // the capital in both syntaxes.
    if (GetSyntax() == FLSyntax::Vantrel) inserted[0] = lowerLetter(inserted[0]);
    AddItem(2, withType(text, type), withType(insertion, inserted));
  }
}

}  // namespace vr
