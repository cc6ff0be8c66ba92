// Texts and arrays of texts. Positions count characters from 1. So do all limits, never bytes. Where several
// arguments are wrong, the error is that of the last.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/builtins/numbers.h"
#include "formula/compile/calls.h"
#include "formula/compile/text_length.h"
#include "framework/base/decimal.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// kAll stands for no limit in limitArgument and for the end of the text in inStrRev.
constexpr int32_t kAll = -1, kMostPieces = 65535;
constexpr int32_t kLastByte = 255, kLastCode = 65535, kFirstSurrogate = 0xD800, kLastSurrogate = 0xDFFF;
constexpr size_t npos = std::string_view::npos;

// ---- Arguments that may be left out

enum CompareMode { Exactly, IgnoringCase };

// An argument left out means Exactly. No value means that the argument was refused, which the
// caller must report.
std::optional<int32_t> compareModeArgument(FLCall& call, int index) {
  return FLWholeArgument(call, index, Exactly, Exactly, IgnoringCase);
}

std::optional<int32_t> limitArgument(FLCall& call, int index) {
  const auto limit = FLWholeArgument(call, index, kAll, kAll);
  // A refused argument is not equal to kAll and so passes through without a value, for the caller
  // to report. A limit of 0 passes through as 0.
  return limit == kAll ? kMostPieces : limit;
}

std::string_view delimiterArgument(FLCall& call) {
  // Only a delimiter that is left out becomes a blank. One given as an empty text stays empty, and
  // cutAt then cuts nothing.
  return call.count > 1 ? call[1].text() : " ";
}

// ---- Changing a text

template <void (*change)(std::string&)>
bool changed(FLCall& call) {
  std::string text(call[0].text());
  change(text);
  return call.ReturnString(text);
}

// Most texts are short and plain ASCII, and need neither tables nor the heap.
template <void (*change)(std::string&), char (*changeLetter)(char)>
bool inCase(FLCall& call) {
  const std::string_view text = call[0].text();
  char letters[kFLMaxTextLength];
  // In an ASCII text each byte is a character and can be changed alone, in the buffer on the
  // stack. Other texts, and those longer than the buffer, take the way over a std::string.
  if (!call[0].isAscii() || text.size() > sizeof letters) return changed<change>(call);
  return call.ReturnString({letters, std::ranges::transform(text, letters, changeLetter).out});
}

// The bytes of each character are turned twice, and so keep their order.
void reverse(std::string& text) {
  // Each character is first reversed in itself, then the whole text. "aé" is 61 C3 A9: the loop
  // makes it 61 A9 C3, and the last reversal C3 A9 61, which is "éa".
  for (size_t start = 0, end = 0; end < text.size(); start = end) {
    nextCharacter(text, end);
    std::reverse(&text[start], &text[end]);
  }
  std::ranges::reverse(text);
}

// ---- Cutting

// Returns characters of the first argument, counted from 0. What lies behind its end is left out.
bool returnCharacters(FLCall& call, int32_t start, int32_t count) {
  const std::string_view text = call[0].text();
  if (!call[0].isAscii()) return call.ReturnString(QMString::Mid(text, start, count));
  // In ASCII, positions of characters are positions of bytes. The start is held to the size
  // because substr throws beyond it, while a count that is too large is simply cut off.
  return call.ReturnString(text.substr(std::min(size_t(start), text.size()), size_t(count)));
}

bool left(FLCall& call) {
  const auto count = FLWholeNumber(call[1], 0);
  return count ? returnCharacters(call, 0, *count) : call.Fail(error::badStringLength);
}

bool right(FLCall& call) {
  const auto count = FLWholeNumber(call[1], 0);
  if (!count) return call.Fail(error::badStringLength);
  // A count beyond the length gives the whole text: 5 of 3 characters would start at -2, which
  // becomes 0.
  return returnCharacters(call, std::max(int32_t(call[0].length()) - *count, 0), *count);
}

bool mid(FLCall& call) {
  // A count left out is INT32_MAX, which reaches beyond the end and so takes all the rest.
  const auto start = FLWholeNumber(call[1], 1), count = FLWholeArgument(call, 2, INT32_MAX, 1);
  if (!count) return call.Fail(error::badStringLength);
  if (!start) return call.Fail(error::badStartPosition);
  return returnCharacters(call, *start - 1, *count);
}

// ---- Searching

// The text in which a search looks. Each character keeps its place, though not always its bytes.
std::string searchable(std::string_view text, int32_t mode) {
  return mode == IgnoringCase ? lowerText(text) : std::string(text);
}

bool inStr(FLCall& call) {
  // The start is the first argument, but only when there are three. With two, the search starts at
  // the first character.
  const auto start = call.count == 3 ? FLWholeNumber(call[0], 1) : 1;
  if (!start) return call.Fail(error::badStartPosition);
  // Counted from the end, so that both forms fit: arguments 0 and 1 of two, 1 and 2 of three.
  const FLRunValue &text = call[call.count - 2], &sought = call[call.count - 1];
  // A start behind the last character finds nothing, not even an empty text. The cast cannot turn
  // a negative number into a large one, since the start is at least 1 here.
  if (uint32_t(*start) > text.length()) return call.ReturnNumber(0);
  const int32_t found = QMString::FindFrom(text.text(), sought.text(), *start - 1);
  return call.ReturnNumber(found == kNotFound ? 0 : found + 1);
}

// Only the characters up to the start are searched.
bool inStrRev(FLCall& call) {
  const auto start = FLWholeArgument(call, 2, kAll, kAll), mode = compareModeArgument(call, 3);
  if (!mode) return call.Fail(error::badCompareCondition);
  // The lower bound of -1 lets 0 through, though it is no position, so it is refused here.
  if (!start || start == 0) return call.ReportArgumentOutOfRange("InStrRev", 3);
  const int32_t length = int32_t(call[0].length()), last = start == kAll ? length : *start;
  if (last > length) return call.ReturnNumber(0);
  // Answered ahead of the search, because rfind finds an empty text behind the last byte of the
  // head, which would give last + 1.
  if (call[1].text().empty()) return call.ReturnNumber(last);
  const std::string head = searchable(QMString::Left(call[0].text(), last), *mode);
  const size_t found = head.rfind(searchable(call[1].text(), *mode));
  // rfind answers in bytes, so the characters before the match are counted. For "b" in "aéb" it
  // finds byte 3; the two characters before it make the position 3.
  return call.ReturnNumber(found == npos ? 0 : QMString::GetLength({head.data(), found}) + 1);
}

bool strCmp(FLCall& call) {
  const auto mode = compareModeArgument(call, 2);
  if (!mode) return call.Fail(error::badCompareCondition);
  const int order = (mode == IgnoringCase ? QMStrCmpI : QMStrCmp)(call[0].text(), call[1].text());
  // Reduces an order of any size to -1, 0 or 1.
  return call.ReturnNumber((order > 0) - (order < 0));
}

bool filter(FLCall& call) {
  const auto mode = compareModeArgument(call, 3);
  if (!mode) return call.Fail(error::badCompareCondition);
  const bool include = call.count < 3 || call[2].boolean();
  const std::string sought = searchable(call[1].text(), *mode);
  std::vector<FLRunValue> kept;
  // Only the comparison uses lowered copies; the elements kept are the original ones. An empty
  // sought text is found in every element, so it keeps all of them when including and none when
  // excluding.
  for (const FLRunValue& element : call[0].items())
    if ((searchable(element.text(), *mode).find(sought) != npos) == include) kept.push_back(element);
  return kept.empty() ? call.Return(FLDefaultValue(FLValueType::StringArray)) : call.ReturnArray(kept);
}

// ---- Taking apart and putting together

using Pieces = std::vector<std::string_view>;

// What lies before, between and behind the first separators. An empty one is never found.
Pieces cutAt(std::string_view text, std::string_view separator, int32_t mostCuts, int32_t mode) {
  // The search runs in copies that may be lowered, but the pieces are cut from the text itself and
  // keep its case. They are views into it, so the caller's text must outlive them.
  const std::string searched = searchable(text, mode), sought = searchable(separator, mode);
  size_t inText = 0, inSearched = 0;
  // Moves both positions on, one character at a time, until the one in the searched copy reaches
  // the given byte. A byte found in the copy cannot be used in the text directly, since a lowered
  // letter may take another number of bytes.
  const auto passTo = [&](size_t byteOfSearched) {  // answers what of the text it passed
    const size_t from = inText;
    for (; inSearched < byteOfSearched; nextCharacter(text, inText)) nextCharacter(searched, inSearched);
    return text.substr(from, inText - from);
  };
  Pieces pieces;
  // The number of pieces so far is the number of cuts made. With one cut allowed, "a,b,c" gives
  // "a" and "b,c"; with none, or a negative number, the whole text is one piece.
  while (!sought.empty() && std::ssize(pieces) < mostCuts) {
    const size_t found = searched.find(sought, inSearched);
    if (found == npos) break;
    pieces.push_back(passTo(found));
    // Passes the separator and drops it, so that the next search starts behind it.
    passTo(found + sought.size());
  }
  // The rest is added even if it is empty, so there is at least one piece, which returnJoined
  // takes as its first. "a," gives "a" and an empty text.
  pieces.push_back(text.substr(inText));
  return pieces;
}

bool returnJoined(FLCall& call, const Pieces& pieces, std::string_view between) {
  // The length is worked out in characters before anything is joined, so a result that is too long
  // is never built. Three pieces need two texts between them.
  size_t length = (pieces.size() - 1) * characterCount(between);
  for (std::string_view piece : pieces) length += characterCount(piece);
  if (length > kFLMaxTextLength) return call.Fail(error::stringResultTooLong);
  std::string joined(pieces[0]);
  for (std::string_view piece : std::span(pieces).subspan(1)) joined.append(between).append(piece);
  return call.ReturnString(joined);
}

// The characters before the start are dropped.
bool replace(FLCall& call) {
  const auto start = FLWholeArgument(call, 3, 1, 1), count = limitArgument(call, 4);
  const auto mode = compareModeArgument(call, 5);
  if (!mode) return call.Fail(error::badCompareCondition);
  if (!count) return call.ReportArgumentOutOfRange("Replace", 5);
  if (!start) return call.ReportArgumentOutOfRange("Replace", 4);
  // A copy with a name, because the pieces point into it until returnJoined is done.
  const std::string text = QMString::MidToEnd(call[0].text(), *start - 1);
  // Replacing is cutting at the sought text and joining with the new one. For "a-b-c" with a count
  // of 1, "-" and "+", the pieces "a" and "b-c" become "a+b-c". An empty sought text makes no cut
  // and leaves the text as it is.
  return returnJoined(call, cutAt(text, call[1].text(), *count, *mode), call[2].text());
}

bool split(FLCall& call) {
  const auto limit = limitArgument(call, 2), mode = compareModeArgument(call, 3);
  if (!mode) return call.Fail(error::badCompareCondition);
  if (!limit) return call.ReportArgumentOutOfRange("Split", 3);
  std::vector<FLRunValue> elements;
  // The limit counts pieces, cutAt counts cuts, of which there is one fewer. Limits of 0 and 1
  // both give the whole text as the only element.
  for (std::string_view piece : cutAt(call[0].text(), delimiterArgument(call), *limit - 1, *mode))
    elements.push_back(FLRunValue::String(piece));
  return call.ReturnArray(elements);
}

bool join(FLCall& call) {
  Pieces pieces;
  for (const FLRunValue& element : call[0].items()) pieces.push_back(element.text());
  return returnJoined(call, pieces, delimiterArgument(call));
}

bool returnCopies(FLCall& call, std::string_view text, const FLRunValue& number) {
  // The bound on the copies also matters for an empty text: its product with any number is 0 and
  // passes the next test, and the loop would run as often as the number says.
  const auto copies = FLWholeNumber(number, 0, kFLMaxTextLength);
  if (!copies || size_t(*copies) * characterCount(text) > kFLMaxTextLength)
    return call.Fail(error::badStringCopies);
  std::string result;
  for (int copy = 0; copy < *copies; ++copy) result += text;
  return call.ReturnString(result);
}

bool space(FLCall& call) {
  return returnCopies(call, " ", call[0]);
}

bool replicateString(FLCall& call) {
  return returnCopies(call, call[0].text(), call[1]);
}

// ---- Numbers of texts

bool length(FLCall& call) {
  return call.ReturnNumber(call[0].length());
}

bool upperBound(FLCall& call) {
  return call.ReturnNumber(double(call[0].items().size()));
}

// Reads on over blanks and one point. A minus sign may stand before the digits or behind them; between
// digits, as in a date or a postal code, it ends the number.
bool val(FLCall& call) {
  // The leading 0 makes a text without digits 0. It also lets the size tell whether a digit or
  // point has been read: it is above 1 from then on.
  std::string text(call[0].text()), digits = "0";
  QMString::Trim(text);
  bool negative = false, isComplete = false, hasPoint = false;
  for (char c : text) {
    if (c == ' ') continue;
    // Only the first minus sign gets in here. A second one falls through to the test below and
    // ends the number, so "-5-3" is -5.
    if (c == '-' && !std::exchange(negative, true)) {
      isComplete = digits.size() > 1;
      continue;
    }
    if (!isAsciiDigit(c) && (c != '.' || std::exchange(hasPoint, true))) break;
    // A digit or point behind a closing minus sign shows that it was no sign but a dash. "12-" is
    // -12, but "12-5" is 12.
    if (isComplete) {
      negative = false;
      break;
    }
    digits += c;
  }
  // A failed conversion counts as infinite, so that it ends in the same error as a number that is
  // too large.
  const double scaled = parseHundredths(digits).value_or(INFINITY);
  if (!std::isfinite(scaled)) return call.Fail(error::numericOverflow);
  return call.Return(FLRunValue::Number(negative ? 0 - scaled : scaled));  // 0 - scaled: never -0
}

// Codes up to 255 are those of code page 1252, higher ones code points.
bool chr(FLCall& call) {
  const auto code = FLWholeNumber(call[0], 0, kLastCode);
  // Surrogates are halves of a UTF-16 pair and no characters by themselves.
  if (!code || (code >= kFirstSurrogate && code <= kLastSurrogate)) return call.Fail(error::numericOverflow);
  // Code 0 fits neither branch below and returns this empty text.
  std::string text;
  if (code > kLastByte)
    appendCharacter(text, char32_t(*code));
  else if (code > 0)
    text = fromCodePage(std::string(1, char(*code)));
  return call.ReturnString(text);
}

bool asc(FLCall& call) {
  const std::string first = QMString::Left(call[0].text(), 1), byte = toCodePage(first);
  // A character that survives the way to the code page and back has a byte there, and that is its
  // code: "€" gives 128, not 8364. Any other gives its code point, as chr expects it.
  return call.ReturnNumber(fromCodePage(byte) == first ? uint8_t(byte[0]) : QMString::CharAt(first, 0));
}

// Only InStr and StrCmp set it, though others here compare texts too. Reports store it with their formulas:
// leave it so.
constexpr FLBuiltin comparing(FLBuiltin row) {
  row.sets = &FLProperties::ComparesStrings;
  return row;
}

using Id = FLFunctionId;
using Type = FLValueType;
namespace estimate = textLength;

// The words in each row are checked when a formula is compiled, and the functions above rely on
// them: they read call[0] and the other required arguments without looking at the count or type.
// Change a row and its function together. InStr has a check of its own, because its optional start
// comes first, which the words cannot express.
constexpr FLBuiltin kStringsFunctions[] = {
    FLPureFunction(Id::Length, "S!", Type::Number, length),
    FLPureFunction(Id::TrimLeft, "S", Type::String, changed<QMString::TrimLeftSpaces>,
                   estimate::firstArgument),
    FLPureFunction(Id::TrimRight, "S", Type::String, changed<QMString::TrimRightSpaces>,
                   estimate::firstArgument),
    FLPureFunction(Id::Trim, "S", Type::String, changed<QMString::Trim>, estimate::firstArgument),
    FLPureFunction(Id::UpperCase, "S", Type::String, inCase<QMString::MakeUpper, upperLetter>,
                   estimate::firstArgument),
    FLPureFunction(Id::LowerCase, "S", Type::String, inCase<QMString::MakeLower, lowerLetter>,
                   estimate::firstArgument),
    FLPureFunction(Id::StrReverse, "S", Type::String, changed<reverse>, estimate::firstArgument),
    FLPureFunction(Id::Left, "S N", Type::String, left, estimate::leftOrRight),
    FLPureFunction(Id::Right, "S N", Type::String, right, estimate::leftOrRight),
    FLPureFunction(Id::Mid, "S N [N]", Type::String, mid, estimate::mid),
    comparing({.id = Id::InStr, .result = Type::Number, .check = check::inStr, .folds = true, .run = inStr}),
    FLPureFunction(Id::InStrRev, "S S [N] [N]", Type::Number, inStrRev),
    comparing(FLPureFunction(Id::StrCmp, "S S [N]", Type::Number, strCmp)),
    FLPureFunction(Id::Filter, "SA S [B] [N]", Type::StringArray, filter, estimate::firstArgument),
    FLPureFunction(Id::Replace, "S S S [N] [N] [N]", Type::String, replace, estimate::replace),
    FLPureFunction(Id::Split, "S [S] [N] [N]", Type::StringArray, split, estimate::firstArgument),
    FLPureFunction(Id::Join, "SA [S]", Type::String, join, estimate::any),
    FLPureFunction(Id::Space, "N", Type::String, space, estimate::space),
    FLPureFunction(Id::ReplicateString, "S Ni", Type::String, replicateString, estimate::replicateString),
    FLPureFunction(Id::UBound, "A", Type::Number, upperBound),
    FLPureFunction(Id::Val, "S", Type::Number, val),
    FLPureFunction(Id::Chr, "N", Type::String, chr, estimate::character),
    FLPureFunction(Id::Asc, "S", Type::Number, asc),
};

}  // namespace

// The span points to a constant table that lasts as long as the program.
std::span<const FLBuiltin> FLStringFunctions() {
  return kStringsFunctions;
}

}  // namespace vr
