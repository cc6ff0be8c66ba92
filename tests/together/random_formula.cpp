/*
 * Builds a random true-or-false formula by filling the places in text patterns. A pattern is drawn
 * from a table by the kind of value it yields, and each of its places is filled by the same
 * routine with a pattern of the kind that the place asks for. The depth falls by one at each
 * level, and at zero only patterns without places are left, which ends the recursion.
 */
#include "random_formula.h"

#include <cctype>
#include <vector>

namespace vr {
namespace random_formula {

// The letters are those that follow "#" in the forms, so a kind is read straight from the text. A
// new one has to be an upper case letter too, or nextPlace passes it by.
enum Kind : char { Number = 'N', Text = 'T', Day = 'D', Moment = 'M', Truth = 'B' };

// "#N" stands for any number. The forms without one end the formula.
struct Form {
  Kind kind;
  const char* text;
};
// Each kind needs at least one row without a place, or there is nothing to draw from at depth 0. A
// draw is an index into the rows of one kind, so a new or moved row changes what the same draw
// gives.
constexpr Form kForms[] = {
    {Number, "{sales.pieces}"},
    {Number, "{sales.price}"},
    {Number, "{sales.stock}"},
    {Number, "7.25"},
    {Number, "-2"},
    {Number, "(#N + #N)"},
    {Number, "(#N - #N)"},
    {Number, "Round (#N, -1)"},
    {Number, "Truncate (#N)"},
    {Number, "Length (#T)"},
    {Number, "InStr (#T, \"a\")"},
    {Number, "Month (#D)"},
    {Number, "(#D - #D)"},
    {Number, "DatePart (\"ww\", #M)"},
    {Number, "DateDiff (\"m\", #D, #M)"},
    {Number, "Maximum ([#N, #N])"},
    {Number, "Choose (#N, #N, #N)"},
    {Number, "IIf (#B, #N, #N)"},
    {Number, "(select #N case 1 to 3: #N default: #N)"},
    {Number, "Remainder (#N, 3)"},
    {Number, "(#N mod 4)"},
    {Number, "(#N \\ 2)"},
    {Number, "Abs (#N)"},
    {Number, "Sgn (#N)"},
    {Number, "Int (#N)"},
    {Number, "Sqr (Abs (#N))"},
    {Number, "Round (#N / 7, 1)"},
    {Number, "Val (#T)"},
    {Number, "StrCmp (#T, #T, 1)"},
    {Number, "InStrRev (#T, #T)"},
    {Number, "Asc (#T)"},
    {Number, "DayOfWeek (#D, vrMonday)"},
    {Number, "DatePart (\"ww\", #M, vrMonday, vrFirstFourDays)"},
    {Number, "DatePart (\"n\", #M)"},
    {Number, "DateDiff (\"ww\", #M, #D)"},
    {Number, "DateDiff (\"h\", #M, #M)"},
    {Number, "Average ([#N, #N, 3])"},
    {Number, "PopulationStdDev ([#N, #N])"},
    {Number, "DistinctCount ([#T, #T, \"Bo\"])"},
    {Number, "Count (#D to #D)"},
    {Number, "UBound (Split (#T, \"e\"))"},
    {Number, "ToNumber (ToText (#N))"},
    {Number, "Switch (#B, #N, #B, #N)"},
    {Number, "PPmt (0.01, 3, 12, #N)"},
    {Number, "SLN (#N, #N, 5)"},
    {Number, "ToNumber (#B)"},
    {Text, "{sales.name}"},
    {Text, "{sales.country}"},
    {Text, "\"peru\""},
    {Text, "\"\""},
    {Text, "UpperCase (#T)"},
    {Text, "Left (#T, 2)"},
    {Text, "(#T + #T)"},
    {Text, "ToText (#N, 0, \"\")"},
    {Text, "(if #B then #T)"},
    {Text, "Trim (#T)"},
    {Text, "Right (#T, 3)"},
    {Text, "Mid (#T, 2, 3)"},
    {Text, "Replace (#T, \"o\", #T)"},
    {Text, "Replace (#T, \"E\", \"--\", 1, 1, 1)"},
    {Text, "StrReverse (#T)"},
    {Text, "MonthName (Month (#D))"},
    {Text, "WeekdayName (DayOfWeek (#D), true)"},
    {Text, "Choose (#N, #T, #T)"},
    {Text, "Join (Split (#T, \"e\"), \"/\")"},
    {Text, "Join (Filter ([#T, #T, \"Bo\"], \"o\"), \"\")"},
    {Text, "ToText (#D, \"dd.MM.yyyy\")"},
    {Text, "ToText (#M, \"HH:mm\")"},
    {Text, "ToText (#N, \"#,##0.00\")"},
    {Text, "ToText (#B)"},
    {Text, "(#N & #D)"},
    {Text, "ToWords (Abs (#N), 0)"},
    {Text, "ReplicateString (Left (#T, 1), {sales.pieces})"},
    {Text, "Maximum ([#T, #T])"},
    {Text, "Switch (#B, #T, true, #T)"},
    {Text, "LowerCase (#T)"},
    {Day, "{sales.day}"},
    {Day, "{sales.due}"},
    {Day, "PrintDate"},
    {Day, "Date (2024, 5, 3)"},
    {Day, "(#D + {sales.pieces})"},
    {Day, "DateSerial (2024, {sales.pieces}, 0)"},
    {Day, "CDate (#M)"},
    {Moment, "{sales.sent}"},
    {Moment, "#2024-07-11 12:30:00#"},
    {Moment, "DateAdd (\"m\", -1, #D)"},
    {Moment, "DateAdd (\"h\", 36, #M)"},
    {Truth, "{sales.paid}"},
    {Truth, "IsNull ({sales.country})"},
    {Truth, "({%Twice} > 9)"},
    {Truth, "({sales.pieces} > #N)"},
    {Truth, "({sales.name} = #T)"},
    {Truth, "({sales.day} <= #D)"},
    {Truth, "({sales.sent} > #M)"},
    {Truth, "(#N < #N)"},
    {Truth, "(#T >= #T)"},
    {Truth, "(#M <> #M)"},
    {Truth, "(#N in {sales.pieces} to_ 9)"},
    {Truth, "({sales.sent} in #D to #D)"},
    {Truth, "(#D in MonthToDate)"},
    {Truth, "(#T in [#T, \"Bo\"])"},
    {Truth, "(#T like \"*o*\")"},
    {Truth, "(#T startswith #T)"},
    {Truth, "(CTime (#M) < Time (12, 0, 0))"},
    {Truth, "(not (#B))"},
    {Truth, "(#B and #B)"},
    {Truth, "(#B or #B)"},
    {Truth, "(#B xor #B)"},
    {Truth, "(if #B then #B else #B)"},
    {Truth, "IsNumeric (#T)"},
    {Truth, "CBool (#N)"},
    {Truth, "IsDate (#T)"},
    {Truth, "(#T = #T)"},
    {Truth, "(#N = #N)"},
    {Truth, "(#D = #D)"},
};

// Dates have the sign before a digit.
static size_t nextPlace(const std::string& text, size_t from = 0) {
  // In "ToText (#N, "#,##0.00")" only the first "#" is a place: those in the number format come
  // before ",", "#" and "0". A "#" that ends the text has nothing after it to look at.
  for (size_t at = from; (at = text.find('#', at)) != text.npos; ++at)
    if (at + 1 < text.size() && std::isupper(text[at + 1])) return at;
  return text.npos;
}

static std::string make(Chance& chance, char kind, int depth) {
  std::vector<std::string> forms;
  // Any depth but 0 lets in all forms of the kind, so the first call has to pass zero or more.
  for (const Form& form : kForms)
    if (form.kind == kind && (depth || nextPlace(form.text) == std::string::npos)) forms.push_back(form.text);
  std::string text = forms[chance.below(forms.size())];
  for (size_t at = nextPlace(text); at != text.npos;) {
    // No form has more than four places, so depth 3 leads to at most 4 * 4 * 4 = 64 innermost
    // forms.
    const std::string inner = make(chance, text[at + 1], depth - 1);
    text.replace(at, 2, inner);
    // The search goes on behind the inserted text, whose own places are filled already. With
    // "7.25" put into "(#N + #N)" at 1, it starts again at 5 and finds the second place at 8.
    at = nextPlace(text, at + inner.size());
  }
  return text;
}

}  // namespace random_formula

// The outermost form is a Truth, so the whole text is a condition. Depth 0 leaves three answers:
// the paid column, the null test of the country, and the comparison of {%Twice}.
std::string randomCondition(Chance& chance, int depth) {
  return random_formula::make(chance, random_formula::Truth, depth);
}

}  // namespace vr
