// Runs tables of formulas: formula_cases FILE... Shows each failure, and ends with "N passed, N failed".
//
//   # a field without a value ends the evaluation
//   syntax vantrel                        or basic
//   field {orders.net} currency 1250.5    any number of them; a name that begins with ? is a parameter
//   field {orders.shipped} null date
//   formula if {orders.shipped} > CurrentDate then 0 else {orders.net} * 2
//   null                                  a value, or: error ID at BYTE; "result" may stand before it
//
// In a formula \n ends a line, and two backslashes are one. Blank lines split the cases. Values are written
//
//   number 1.5   currency 1.5   boolean true   string the rest of the line   null
//   date 2001-03-15   time 14:05:30   datetime 2001-03-15 14:05:30           a null date or time is -
//   range 1 to_ 5     array ["a", "b"]                                       in the Vantrel syntax
//
// Numbers are equal when 12 digits agree. BYTE is 0 for an error without a place. The region is English (US),
// letter case counts, and the report prints on 2001-03-15 at 14:05:30.
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "formula/error.h"
#include "framework/base/decimal.h"
#include "framework/base/number_text.h"
#include "support/formula_outcome.h"

using namespace vr;

namespace {

using Fault = std::runtime_error;  // a mistake in the table itself

// Cuts the first word and the one space after it from the line: "currency 1250.5" returns
// "currency" and leaves "1250.5". Without a space the whole line is the word and nothing is left,
// which the min() keeps in bounds.
std::string_view takeWord(std::string_view& line) {
  const std::string_view word = line.substr(0, line.find(' '));
  line.remove_prefix(std::min(word.size() + 1, line.size()));
  return word;
}

// The whole text has to be the number. from_chars() ignores the locale and accepts neither leading
// blanks nor a plus sign, and anything left over is a fault.
template <class Number>
Number numberOf(std::string_view text) {
  Number number{};
  const auto [end, failure] = std::from_chars(text.begin(), text.end(), number);
  if (failure != std::errc() || end != text.end()) throw Fault("not a number: " + std::string(text));
  return number;
}

// Goes through the text once, so two backslashes followed by n give a backslash and the letter n,
// not a line end. A backslash before any other character, or at the end, stays as it is.
std::string unescaped(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool escape = text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == 'n' || text[i + 1] == '\\');
    // The second character of an escape is consumed by the ++i, which runs only when there is an
    // escape.
    result += !escape ? text[i] : text[++i] == 'n' ? '\n' : '\\';
  }
  return result;
}

// ---- Reading values

int32_t threeParts(std::string_view text, char separator, int32_t (*join)(int, int, int)) {
  // Answered before the parts are joined, because the same value coming from join means that the
  // date or time does not exist.
  if (text == "-") return kNoDate;
  // The search starts at 1 so that a leading minus sign is not taken for a separator. In
  // 2001-03-15 the separators are at 4 and 7. With more than two of them the middle part keeps one
  // and fails as a number.
  const size_t first = text.find(separator, 1), last = text.rfind(separator);
  if (first == text.npos || first == last) throw Fault("not a date or time: " + std::string(text));
  const int32_t joined =
      join(numberOf<int>(text.substr(0, first)), numberOf<int>(text.substr(first + 1, last - first - 1)),
           numberOf<int>(text.substr(last + 1)));
  if (joined == kNoDate) throw Fault("no such date or time: " + std::string(text));
  return joined;
}
int32_t dayOf(std::string_view text) {
  return threeParts(text, '-', QMDateToDayNumber);
}
int32_t secondsOf(std::string_view text) {
  return threeParts(text, ':', QMTimeToSeconds);
}

// Reads a value as the table writes it. The plain word null gives an empty value, which has no
// type; addField() depends on that. Text that fits no type ends in the fault at the bottom.
FLRunValue valueOf(std::string_view text) {
  const std::string_view type = takeWord(text);
  if (type == "null") return {};
  if (type == "number") return FLRunValue::Number(toHundredths(numberOf<double>(text)));
  if (type == "currency") return FLRunValue::Currency(toHundredths(numberOf<double>(text)));
  if (type == "boolean" && (text == "true" || text == "false")) return FLRunValue::Boolean(text == "true");
  if (type == "string") return FLRunValue::String(text);
  if (type == "date") return FLRunValue::Date(dayOf(text));
  if (type == "time") return FLRunValue::Time(secondsOf(text));
  if (type == "datetime") {
    // The date is taken off first, in a statement of its own, because takeWord() shortens the text
    // to the time that the next line reads.
    const int32_t day = dayOf(takeWord(text));
    return FLRunValue::DateTime({day, secondsOf(text)});
  }
  // Ranges and arrays are written as formulas, so they are run as such in a host without fields.
  // The kind of the result is checked, so an array after the word range is a fault.
  TestHost host;
  FLRunValue value;
  if ((type != "range" && type != "array") || runExpression(host.addFormula(std::string(text)), value) ||
      !value.is(type == "range" ? FLRunKind::Range : FLRunKind::Array))
    throw Fault("not a value: " + std::string(type) + " " + std::string(text));
  return value;
}

void addField(TestHost& host, std::string_view line) {
  constexpr std::pair<std::string_view, FieldType> kNulls[] = {
      {"null number", FieldType::Number},     {"null currency", FieldType::Currency},
      {"null boolean", FieldType::Boolean},   {"null string", FieldType::String},
      {"null date", FieldType::Date},         {"null time", FieldType::Time},
      {"null datetime", FieldType::DateTime},
  };
  // In "{orders.net} currency 1250.5" this finds 11, so the name is the 10 characters from 1 on,
  // and the value starts two past the brace.
  const size_t brace = line.find("} ");
  if (!line.starts_with('{') || brace == line.npos) throw Fault("not a field: " + std::string(line));
  const std::string name(line.substr(1, brace - 1));
  line.remove_prefix(brace + 2);
  // Nulls are matched with their type before valueOf() is tried, since an empty value cannot tell
  // what type the field should have. A bare null gets past this loop and is refused below.
  for (auto [words, type] : kNulls)
    if (line == words) return static_cast<void>(host.addField(name, type));
  const FLRunValue value = valueOf(line);
  if (!value) throw Fault("a null field needs a type");
  host.addField(name, value);
}

// ---- Comparing and showing values

bool agree(const FLRunValue& a, const FLRunValue& b) {
  // The type counts as well as the amount: number 1 and currency 1 do not agree.
  if (FLTypeOfValue(a) != FLTypeOfValue(b)) return false;
  if (a.isNumeric()) {
    const double size = std::max(std::abs(a.amount()), std::abs(b.amount()));
    // Half a unit of the twelfth digit of the larger amount. For 1250.5 the logarithm rounds down
    // to 3, and 3 - 11 gives 10 to the -8, so amounts up to 0.000000005 apart agree.
    const double halfDigit = 0.5 * std::pow(10, std::floor(std::log10(size)) - 11);
    // Equality is tested first, which settles two zeros: their logarithm is minus infinity and the
    // tolerance comes out as 0.
    return a.amount() == b.amount() || std::abs(a.amount() - b.amount()) <= halfDigit;
  }
  switch (a.kind()) {
    case FLRunKind::String: return a.text() == b.text();
    // Arrays must have the same length, and their items are compared by this same function, with
    // its tolerance.
    case FLRunKind::Array: return std::ranges::equal(a.items(), b.items(), agree);
    case FLRunKind::Range:
      return a.flags() == b.flags() && (!a.hasLower() || agree(a.lower(), b.lower())) &&
             (!a.hasUpper() || agree(a.upper(), b.upper()));
    default: return a.when() == b.when();
  }
}

// Holds 63 characters and cuts the rest, which is enough for the numbers, dates and error places
// printed here but not for free text.
std::string printed(const char* format, auto... arguments) {
  char text[64];
  std::snprintf(text, sizeof text, format, arguments...);
  return text;
}
// Writes the form that dayOf() reads, with - for null.
std::string dateText(int32_t day) {
  const CalendarDate date = QMDayNumberToDate(day);
  return day == kNoDate ? "-" : printed("%04d-%02d-%02d", date.year, date.month, date.day);
}
std::string timeText(int32_t seconds) {
  const TimeOfDay time = QMSecondsToTime(seconds);
  return seconds == kNoTime ? "-" : printed("%02d:%02d:%02d", time.hour, time.minute, time.second);
}

// Writes simple values as the table does, so the output can be compared with the expected line by
// eye. Items and range ends carry their types too: range 1 to_ 5 is shown as "range number 1 to_
// number 5".
std::string shown(const FLRunValue& value) {
  switch (value.kind()) {
    case FLRunKind::Integer:
    // Two digits more than agree() compares, so that a difference it rejects can be seen.
    case FLRunKind::Number: return printed("number %.14g", value.amount());
    case FLRunKind::Currency: return printed("currency %.14g", value.amount());
    case FLRunKind::Boolean: return value.boolean() ? "boolean true" : "boolean false";
    case FLRunKind::String: return "string " + std::string(value.text());
    case FLRunKind::Date: return "date " + dateText(value.day());
    case FLRunKind::Time: return "time " + timeText(value.seconds());
    case FLRunKind::DateTime: return "datetime " + dateText(value.day()) + " " + timeText(value.seconds());
    case FLRunKind::Range:
      return "range " + (value.hasLower() ? shown(value.lower()) : "anything") +
             (value.flags() & RangeLowerIncluded ? " to" : " _to") +
             (value.flags() & RangeUpperIncluded ? " " : "_ ") +
             (value.hasUpper() ? shown(value.upper()) : "anything");
    case FLRunKind::Array: {
      std::string text;
      for (const FLRunValue& item : value.items()) text += (text.empty() ? "" : ", ") + shown(item);
      return "array [" + text + "]";
    }
    default: return "null";
  }
}

// Takes the place from the current error, so it must run before anything else sets or clears that.
// The outermost error is preferred when it has a place; otherwise the one found further down the
// chain is used, and without any the place is 0.
std::string shown(ErrorCode code) {
  const QMErrorInfoPtr chain = QMGetCurrentError();
  const FLFormulaErrorInfo* place = FLFormulaErrorInfo::FindInChain(chain);
  if (auto* outermost = dynamic_cast<const FLFormulaErrorInfo*>(chain.get())) place = outermost;
  return printed("error %u at %u", code.value, place ? place->position() : 0);
}

// ---- Cases

struct Case {
  // Where the case begins in its file, for the failure message.
  int line;
  // The last one is the expected result. There is at least one, as casesOf() starts a case only
  // with a line to put in it.
  std::vector<std::string> lines;
};

// What came out in place of what the case expects; nothing when it passes.
std::optional<std::string> run(const Case& test) {
  TestHost host;
  // These stay empty until their line is read, so a case that lacks one is told apart from one
  // with an empty formula.
  std::optional<FLSyntax> syntax;
  std::optional<std::string> text;
  // Fields are added as they are met, but the formula only after the loop, so the order of these
  // lines is free. A second formula line is a fault.
  for (std::string_view line : std::span(test.lines).first(test.lines.size() - 1)) {
    const std::string_view word = takeWord(line);
    if (word == "syntax" && (line == "vantrel" || line == "basic"))
      syntax = line == "basic" ? FLSyntax::Basic : FLSyntax::Vantrel;
    else if (word == "field")
      addField(host, line);
    else if (word == "formula" && !text)
      text = unescaped(line);
    else
      throw Fault("not understood: " + std::string(word) + " " + std::string(line));
  }
  if (!syntax || !text) throw Fault("a case needs a syntax, a formula and a result");

  std::string_view expected = test.lines.back();
  if (expected.starts_with("result ")) takeWord(expected);
  TestFormula& formula = host.addFormula(*text, *syntax);
  // Making the fields can run formulas of its own. An error left from that would give shown() a
  // wrong place.
  QMClearError();
  FLRunValue value;
  ErrorCode failure;
  // A range or array is run through runExpression(), the way valueOf() obtains the expected one,
  // so both sides are made alike.
  if (expected.starts_with("range ") || expected.starts_with("array ")) {
    failure = runExpression(formula, value);
  } else {
    failure = formula.Compile();
    if (!failure) failure = formula.evaluate();
    value = formula.GetResult();
  }
  // Put into words before valueOf() reads the expected value, because that may run a formula and
  // replace the current error.
  const std::string got = failure ? shown(failure) : shown(value);
  // Errors are compared as text, and so is a value that came out where an error was expected; that
  // never matches. Only when both sides are values does agree() decide, with its tolerance.
  if (failure || expected.starts_with("error ") ? got == expected : agree(value, valueOf(expected)))
    return {};
  return got;
}

// Splits the file at blank lines, and several in a row split only once. Every line is counted,
// even skipped ones, so the numbers fit the file.
std::vector<Case> casesOf(std::istream& file) {
  std::vector<Case> cases;
  bool inCase = false;
  int number = 0;
  for (std::string line; std::getline(file, line);) {
    ++number;
    // Files with Windows line ends would otherwise keep a carriage return in each value.
    if (line.ends_with('\r')) line.pop_back();
    // Skipped before inCase is touched, so a comment within a case does not split it. Only a # in
    // the first column starts one.
    if (line.starts_with('#')) continue;
    const bool isBlank = line.find_first_not_of(" \t") == line.npos;
    if (!isBlank && !inCase) cases.push_back({number});
    if (!isBlank) cases.back().lines.push_back(line);
    inCase = !isBlank;
  }
  return cases;
}

// A fault in the table, or another standard exception, fails just this case and takes the place of
// the result in the message; the cases after it still run.
bool passes(const char* path, const Case& test) {
  std::optional<std::string> got;
  try {
    got = run(test);
  } catch (const std::exception& fault) {
    got = fault.what();
  }
  if (!got) return true;
  std::printf("%s:%d:\n", path, test.line);
  for (const std::string& line : test.lines) std::printf("       %.300s\n", line.c_str());
  std::printf("  got: %.300s\n", got->c_str());
  // Written out at once, so that the failure is not lost if a later case crashes the program.
  std::fflush(stdout);
  return false;
}

}  // namespace

int main(int count, char** arguments) {
  char home[] = "/tmp/vr-cases-XXXXXX";  // so that nobody's settings count
  // The count is tested first, so a call without files leaves no directory behind. mkdtemp()
  // writes the final name into the array, which is why it is not a pointer to a literal.
  if (count < 2 || !mkdtemp(home)) {
    std::fputs("formula_cases FILE...\n", stderr);
    return 2;
  }
  // The environment has to be set before the first case builds a host. The first two replace what
  // is there, while a platform already chosen for Qt is kept.
  setenv("XDG_CONFIG_HOME", home, 1);
  setenv("LC_ALL", "en_US.UTF-8", 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);

  int passed = 0, failed = 0;
  for (const char* path : std::span(arguments + 1, size_t(count - 1))) {
    std::ifstream file(path);
    if (!file) {
      std::printf("%s: cannot be read\n", path);
      // An unreadable file counts as one failure, so the exit code shows it. The loop below then
      // gets no cases from it.
      ++failed;
    }
    for (const Case& test : casesOf(file)) ++(passes(path, test) ? passed : failed);
  }
  std::printf("%d passed, %d failed\n", passed, failed);
  // With an error code remove_all() reports a failure there instead of throwing, so a failed
  // cleanup cannot change the exit code, which is 1 for any failure and 0 for none.
  std::error_code ignored;
  std::filesystem::remove_all(home, ignored);
  return failed ? 1 : 0;
}
