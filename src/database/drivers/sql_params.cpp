/*
 * Converts the values of stored procedure parameters between three forms: readable text, the bytes
 * that a driver takes for an SQL type, and the bytes of a report value. One table gives each
 * supported SQL type its report kind, its size and a pair of functions to parse and format. The
 * methods of DBParamDesc look up the row for their sqlType and work through those functions, so
 * numbers pass through text on their way between driver and report. A value that does not fit, or
 * a type without a row, gives an empty result instead of an error code.
 */
#include "database/drivers/sql_params.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "framework/base/date.h"
#include "framework/base/number_text.h"
#include "platform/base/text.h"

namespace vr {
namespace {

using Bytes = std::optional<std::string>;

// The size of the whole array is used, so the closing zero is part of the comparison.
constexpr std::string_view kNullValueBytes(kSQLNullValueText, sizeof kSQLNullValueText);
constexpr size_t kMostParamCharacters = 254;

// These are the raw bytes of the object in memory, which valueAs reads back. T must therefore be a
// plain type without pointers.
template <class T>
std::string paramBytes(const T& value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

// The zero counts in the size of the string: "abc" becomes four bytes.
std::string terminated(std::string_view text) {
  return std::string(text) + '\0';
}

std::string_view beforeTerminator(std::string_view bytes) {
  return bytes.substr(0, bytes.find('\0'));
}

// ---- Numbers

std::string_view withoutBlanksAround(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  return text;
}

// Blanks around the number and a plus sign are allowed; anything else beside it is not.
template <class T>
std::optional<T> wholeTextAs(std::string_view text) {
  text = withoutBlanksAround(text);
  // from_chars knows no plus sign, so it is removed here. In "+-5" it stays and makes the text
  // fail, where removing it would let -5 through.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  T value{};
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
  // from_chars stops at the first character it cannot use, so the end is compared too: "12.5" is
  // no integer. It also reads "inf" and "nan", which the last test refuses.
  if (failure != std::errc() || end != text.data() + text.size() || !std::isfinite(double(value))) return {};
  return value;
}

template <class T>
Bytes parseNumberParam(const DBParamDesc&, std::string_view text) {
  const auto value = wholeTextAs<T>(text);
  return value ? Bytes(paramBytes(*value)) : Bytes();
}

// The shortest text that reads back as the same value.
template <class T>
std::string formatNumberParam(std::string_view bytes) {
  // The shortest form of a double takes at most 24 characters. The size of `bytes` is not checked
  // here, so callers compare it with the size of the type first.
  char text[32];
  return {text, std::to_chars(text, std::end(text), valueAs<T>(bytes.data())).ptr};
}

bool isDigits(std::string_view text) {
  return text.find_first_not_of("0123456789") == text.npos;
}

Bytes parseDecimalParam(const DBParamDesc& param, std::string_view text) {
  text = withoutBlanksAround(text);
  // isDigits is true for an empty text, which lets ".5" and "5." through. This test refuses a text
  // with no digit at all, such as "." or "-".
  if (text.find_first_of("0123456789") == text.npos) return {};
  const size_t point = text.find('.');
  std::string_view whole = text.substr(0, point);
  if (whole.starts_with('+') || whole.starts_with('-')) whole.remove_prefix(1);
  const std::string_view fraction = point == text.npos ? "" : text.substr(point + 1);
  if (!isDigits(whole) || !isDigits(fraction)) return {};

  // A NUMERIC is held to its sizes only where it has both decimal digits and a point.
  const bool isSplit = param.decimalDigits && point != text.npos;
  if (param.sqlType == SQLDataType::Numeric && !isSplit) return terminated(text);
  // With decimalDigits 2, "123.45" passes and "123.456" does not. With decimalDigits 0, a DECIMAL
  // refuses even "12.".
  if (point != text.npos && (!isSplit || fraction.size() > param.decimalDigits)) return {};
  return whole.size() <= param.columnSize ? Bytes(terminated(text)) : Bytes();
}

// The number with its decimal point moved to the right, or by negative places to the left. The text is
// changed before it is read, so that nothing is rounded: by two places, "0.29" becomes exactly 29.
std::optional<double> withPointMoved(std::string_view text, int places) {
  const size_t mark = text.find_first_of("eE");
  // An exponent already in the text is added to the move: "1.5e+2" by two places is read as
  // "1.5e4". The sum is an int, so it cannot overflow an int16_t.
  const auto exponent = mark == text.npos ? 0 : wholeTextAs<int16_t>(text.substr(mark + 1));
  if (!exponent) return {};
  return wholeTextAs<double>(std::string(text.substr(0, mark)) + 'e' + std::to_string(*exponent + places));
}

// The amount of a numeric value of the report, in units and without an exponent.
Bytes amountText(std::string_view value, FieldType kind) {
  if (value.size() < FixedSizeOf(kind)) return {};
  // The integer kinds hold whole units, so their text is the answer. Only Number and Currency go
  // on to the scaling below.
  switch (kind) {
    case FieldType::Int8s: return formatNumberParam<int8_t>(value);
    case FieldType::Int8u: return formatNumberParam<uint8_t>(value);
    case FieldType::Int16s: return formatNumberParam<int16_t>(value);
    case FieldType::Int16u: return formatNumberParam<uint16_t>(value);
    case FieldType::Int32s: return formatNumberParam<int32_t>(value);
    case FieldType::Int32u: return formatNumberParam<uint32_t>(value);
    case FieldType::Boolean: return valueAs<uint16_t>(value.data()) ? "1" : "0";
    case FieldType::Number:
    case FieldType::Currency: break;
    default: return {};
  }
  // A number is held times 100, which may have changed its last bits. Rounding to fifteen digits takes that
  // back. Longer numbers would lose digits by it, and get their point moved instead. They are written with
  // an exponent, as 1.04598510447987e17: without one, the changed bits show too, as 104598510447987008.
  constexpr double kFirstLonger = 1e17;
  const double hundredths = valueAs<double>(value.data());
  // In fixed notation the largest double has 309 digits and the smallest ones a long run of zeros.
  // The 348 characters hold either with its sign.
  char text[std::numeric_limits<double>::max_exponent10 + 40];
  const auto fewestDigits = [&] {
    return std::string_view(
        text, std::to_chars(text, std::end(text), hundredths, std::chars_format::scientific).ptr);
  };
  // Below the limit, 1234 becomes 12.34. Above it, the text 1.04598510447987e+17 is read again
  // with the exponent 15 and gives 1045985104479870. The view from fewestDigits lies in `text`, so
  // it must be used up before the last line writes there again.
  const auto units = std::abs(hundredths) < kFirstLonger
                         ? wholeTextAs<double>(formatNumber(hundredths / kNumberScale, 15, /*fixed=*/false))
                         : withPointMoved(fewestDigits(), -2);
  if (!units || !std::isfinite(*units)) return {};
  // An exponent would break the callers: parseDecimalParam refuses the letter, and FromReportValue
  // cuts the fraction off at the point.
  return std::string(text, std::to_chars(text, std::end(text), *units, std::chars_format::fixed).ptr);
}

// ---- Texts

Bytes parseTextParam(const DBParamDesc&, std::string_view text) {
  return terminated(text);
}

Bytes parseShortTextParam(const DBParamDesc&, std::string_view text) {
  // The limit counts characters, not bytes, and the closing zero is not among them: 254 pass, 255
  // do not.
  return !text.empty() && characterCount(text) <= kMostParamCharacters ? Bytes(terminated(text)) : Bytes();
}

Bytes parseBigIntParam(const DBParamDesc&, std::string_view text) {
  // Two attempts cover both signed and unsigned columns, from -9223372036854775808 to
  // 18446744073709551615. The text is stored as given, with its blanks or plus sign.
  return wholeTextAs<int64_t>(text) || wholeTextAs<uint64_t>(text) ? Bytes(terminated(text)) : Bytes();
}

std::string formatTextParam(std::string_view bytes) {
  return std::string(beforeTerminator(bytes));
}

// ---- Dates and times

// The numbers of a text that has digits where the pattern has '0', and its other characters as they are.
std::optional<std::vector<uint16_t>> numbersByPattern(std::string_view text, std::string_view pattern) {
  if (text.size() != pattern.size()) return {};
  // The list starts with one number, and each separator begins the next. "2024-03-05" gives 2024,
  // 3 and 5, so the pattern alone decides how many numbers callers may index.
  std::vector<uint16_t> numbers(1);
  for (size_t i = 0; i < text.size(); ++i) {
    if (pattern[i] != '0' ? text[i] != pattern[i] : text[i] < '0' || text[i] > '9') return {};
    if (pattern[i] == '0')
      numbers.back() = uint16_t(numbers.back() * 10 + (text[i] - '0'));
    else
      numbers.push_back(0);
  }
  return numbers;
}

Bytes parseDateParam(const DBParamDesc&, std::string_view text) {
  const auto n = numbersByPattern(text, "0000-00-00");
  return n ? Bytes(paramBytes(SQLDate{int16_t((*n)[0]), (*n)[1], (*n)[2]})) : Bytes();
}

Bytes parseTimeParam(const DBParamDesc&, std::string_view text) {
  const auto n = numbersByPattern(text, "00:00:00");
  return n ? Bytes(paramBytes(SQLTime{(*n)[0], (*n)[1], (*n)[2]})) : Bytes();
}

Bytes parseTimestampParam(const DBParamDesc&, std::string_view text) {
  const auto found = numbersByPattern(text, "0000-00-00 00:00:00.000");
  if (!found) return {};
  const auto& n = *found;
  return paramBytes(SQLTimestamp{{int16_t(n[0]), n[1], n[2]}, {n[3], n[4], n[5]}, n[6]});
}

std::string formatDateParam(std::string_view bytes) {
  const auto date = valueAs<SQLDate>(bytes.data());
  return isoDate({date.year, date.month, date.day});
}

std::string formatTimeParam(std::string_view bytes) {
  const auto time = valueAs<SQLTime>(bytes.data());
  return isoTime({time.hour, time.minute, time.second});
}

std::string formatTimestampParam(std::string_view bytes) {
  // This relies on a timestamp beginning with its date, directly followed by its time. The
  // fraction is padded to three digits, 5 as "005", because parseTimestampParam accepts only a
  // text of full length.
  return formatDateParam(bytes) + ' ' + formatTimeParam(bytes.substr(sizeof(SQLDate))) + '.' +
         formatPadded(valueAs<SQLTimestamp>(bytes.data()).fraction, /*zeros=*/true, 3);
}

int32_t dayNumberOf(const SQLDate& date) {
  return QMDateToDayNumber(date.year, date.month, date.day);
}

int32_t secondsOf(const SQLTime& time) {
  return QMTimeToSeconds(time.hour, time.minute, time.second);
}

// A date-time gives its parts to a date or a time; a date is the start of its day.
Bytes momentFromReport(std::string_view value, FieldType kind, SQLDataType type) {
  if (value.size() < FixedSizeOf(kind)) return {};
  DateTime moment;
  if (kind == FieldType::DateTime) moment = valueAs<DateTime>(value.data());
  if (kind == FieldType::Date) moment = {valueAs<int32_t>(value.data()), 0};
  if (kind == FieldType::Time) moment.seconds = valueAs<int32_t>(value.data());

  // Negative seconds are raised to 0, so a timestamp made from them gets midnight.
  const TimeOfDay clock = QMSecondsToTime(std::max(moment.seconds, 0));
  const SQLTime time{clock.hour, clock.minute, clock.second};
  // A time needs no day, so it is answered before the day is tested.
  if (type == SQLDataType::Time) return moment.seconds == kNoTime ? Bytes() : Bytes(paramBytes(time));
  if (moment.day == kNoDate) return {};
  const CalendarDate day = QMDayNumberToDate(moment.day);
  const SQLDate date{day.year, day.month, day.day};
  return type == SQLDataType::Date ? paramBytes(date) : paramBytes(SQLTimestamp{date, time});
}

// ---- The types

struct ParamType {
  // One row of the table below. A value held as text has no fixed size, so the size tests let it
  // through whatever its length.
  SQLDataType type;
  FieldType kind;
  size_t size;  // 0 for a value that is held as a text
  Bytes (*parse)(const DBParamDesc&, std::string_view text);
  // Reads `size` bytes without checking that they are there; the caller must have done so.
  std::string (*format)(std::string_view bytes);
};

template <class T>
constexpr ParamType numberParamType(SQLDataType type, FieldType kind = FieldType::Number) {
  return {type, kind, sizeof(T), parseNumberParam<T>, formatNumberParam<T>};
}

// BigInt counts as String, so its digits reach the report without passing through a double. Size 0
// together with the kind Number marks Numeric and Decimal, and FromReportValue relies on that
// pair.
constexpr ParamType kParamTypes[] = {
    numberParamType<uint8_t>(SQLDataType::Bit, FieldType::Boolean),
    numberParamType<int8_t>(SQLDataType::TinyInt),
    numberParamType<int16_t>(SQLDataType::SmallInt),
    numberParamType<int32_t>(SQLDataType::Integer),
    numberParamType<float>(SQLDataType::Real),
    numberParamType<double>(SQLDataType::Float),
    numberParamType<double>(SQLDataType::Double),
    {SQLDataType::Numeric, FieldType::Number, 0, parseDecimalParam, formatTextParam},
    {SQLDataType::Decimal, FieldType::Number, 0, parseDecimalParam, formatTextParam},
    {SQLDataType::BigInt, FieldType::String, 0, parseBigIntParam, formatTextParam},
    {SQLDataType::Char, FieldType::String, 0, parseShortTextParam, formatTextParam},
    {SQLDataType::VarChar, FieldType::String, 0, parseShortTextParam, formatTextParam},
    {SQLDataType::LongVarChar, FieldType::String, 0, parseTextParam, formatTextParam},
    {SQLDataType::Date, FieldType::Date, sizeof(SQLDate), parseDateParam, formatDateParam},
    {SQLDataType::Time, FieldType::Time, sizeof(SQLTime), parseTimeParam, formatTimeParam},
    {SQLDataType::Timestamp, FieldType::DateTime, sizeof(SQLTimestamp), parseTimestampParam,
     formatTimestampParam},
};

const ParamType* findParamType(SQLDataType type) {
  const auto* found = std::ranges::find(kParamTypes, type, &ParamType::type);
  return found == std::end(kParamTypes) ? nullptr : found;
}

}  // namespace

bool IsNullValueText(std::string_view bytes) {
  return bytes == kNullValueBytes;
}

// Has to run again whenever sqlType changes, since the kind is stored and not derived on each use.
void DBParamDesc::SetValueKind() {
  const ParamType* type = findParamType(sqlType);
  valueKind = type ? type->kind : kUnsupportedValueKind;
}

void DBParamDesc::SetNull(Null how) {
  if (how == Null::Force) nullAllowed = true;
  // Where null is not allowed, the call leaves the old values in place.
  if (!nullAllowed) return;
  values.clear();
  isNull = true;
}

bool DBParamDesc::HasDefaultFlags() const {
  // Only zero or not zero counts, so flags of 1 and 5 are equal.
  return std::ranges::equal(flags, kDefaultFlags, [](uint16_t a, uint16_t b) { return !a == !b; });
}

void DBParamDesc::SetValues(std::string_view bytes) {
  // Where null is not allowed, the same bytes are stored as an ordinary value.
  if (nullAllowed && IsNullValueText(bytes)) return SetNull();
  values = {PhysDbParamValue{.value = std::string(bytes)}};
  isNull = false;
}

bool DBParamDesc::SetValuesFromList(std::span<const PhysDbParamValue> reportValues, FieldType kind) {
  // The values are collected apart, so that one failed conversion leaves the parameter as it was.
  std::vector<PhysDbParamValue> converted;
  for (const PhysDbParamValue& value : reportValues) {
    auto entry = CopyValueEntry(value, kind);
    if (!entry) return false;
    converted.push_back(std::move(*entry));
  }
  values = std::move(converted);
  // An empty list for a parameter that does not allow null leaves it without values and not null.
  isNull = values.empty() && nullAllowed;
  return true;
}

bool DBParamDesc::ParseValueText(std::string_view text, Parse what) {
  const ParamType* type = findParamType(sqlType);
  // A failed parse keeps the old values. Any `what` other than Store only tests the text.
  Bytes bytes = type ? type->parse(*this, text) : Bytes();
  if (bytes && what == Parse::Store) {
    values = {PhysDbParamValue{.value = std::move(*bytes)}};
    isNull = false;
  }
  return bytes.has_value();
}

std::optional<std::string> DBParamDesc::FormatValueText() const {
  if (IsNull()) return kSQLNullValueText;
  const ParamType* type = findParamType(sqlType);
  if (!type || values.empty()) return {};
  // Only the first value is shown, and of a range only its start.
  const std::string& bytes = values.front().value;
  if (sqlType == SQLDataType::Real && bytes.empty()) return "0.0";  // Reports may store such a REAL for zero.
  return bytes.size() < type->size ? Bytes() : Bytes(type->format(bytes));
}

std::optional<std::string> DBParamDesc::ToReportValue(std::string_view bytes) const {
  const ParamType* type = findParamType(sqlType);
  if (!type || bytes.size() < type->size) return {};
  switch (type->kind) {
    case FieldType::Number: {
      // Going through the shortest text keeps a REAL of 0.1 at exactly 10 hundredths; multiplying
      // the float itself would give about 10.00000015.
      const auto hundredths = withPointMoved(type->format(bytes), 2);
      return hundredths ? Bytes(paramBytes(*hundredths)) : Bytes();
    }
    case FieldType::Boolean: return paramBytes(uint16_t(bytes[0] != 0));
    case FieldType::Date: return paramBytes(dayNumberOf(valueAs<SQLDate>(bytes.data())));
    case FieldType::Time: return paramBytes(secondsOf(valueAs<SQLTime>(bytes.data())));
    case FieldType::DateTime: {
      // The report value has room for whole seconds only, so the fraction is dropped.
      const auto moment = valueAs<SQLTimestamp>(bytes.data());
      return paramBytes(DateTime{dayNumberOf(moment.date), secondsOf(moment.time)});
    }
    default: return terminated(beforeTerminator(bytes));
  }
}

std::optional<std::string> DBParamDesc::FromReportValue(std::string_view reportValue, FieldType kind) const {
  const ParamType* type = findParamType(sqlType);
  if (!type) return {};
  if (IsStringOrMemoType(kind)) {
    const std::string_view text = beforeTerminator(reportValue);
    // Types of kind String take the text as it is, without the checks of their parse function.
    return type->kind == FieldType::String ? Bytes(terminated(text)) : type->parse(*this, text);
  }
  if (type->kind != FieldType::String && type->kind != FieldType::Number && type->kind != FieldType::Boolean)
    return momentFromReport(reportValue, kind, sqlType);

  const Bytes amount = amountText(reportValue, kind);
  if (!amount) return {};
  if (!type->size && type->kind == FieldType::Number) {
    // A whole DECIMAL goes through parse, which refuses "12.5" and more than columnSize digits.
    // Other amounts are stored as they are.
    const bool isWhole = sqlType == SQLDataType::Decimal && columnSize && !decimalDigits;
    return isWhole ? type->parse(*this, *amount) : terminated(*amount);
  }
  // For an INTEGER, "12.75" fails here because ".75" is left over, and the second attempt stores
  // 12. For a TINYINT, 300 fails both times and gives no value.
  if (Bytes exact = type->parse(*this, *amount)) return exact;
  // An integer type drops the fraction.
  return type->parse(*this, amount->substr(0, amount->find('.')));
}

std::optional<PhysDbParamValue> DBParamDesc::CopyValueEntry(const PhysDbParamValue& reportValue,
                                                            FieldType kind) const {
  // Starting from a copy keeps isRange and the inclusion; only the two bounds are converted.
  PhysDbParamValue copy = reportValue;
  for (std::string* bound : {&copy.value, &copy.end}) {
    if (bound->empty()) continue;  // an open end
    Bytes converted = FromReportValue(*bound, kind);
    if (!converted) return {};
    *bound = std::move(*converted);
  }
  return copy;
}

bool DBParamDesc::ValuesEqual(std::string_view a, std::string_view b, SQLDataType sqlType) {
  const ParamType* type = findParamType(sqlType);
  if (!type) return false;
  // Texts are compared as written, so the decimals "1.0" and "1.00" differ.
  if (!type->size) return beforeTerminator(a) == beforeTerminator(b);
  // Values that are too short to be read as their type are equal only byte for byte.
  if (a.size() < type->size || b.size() < type->size) return a == b;
  // Compared as numbers, 0.0 and -0.0 are equal although their bytes differ.
  if (sqlType == SQLDataType::Real) return valueAs<float>(a.data()) == valueAs<float>(b.data());
  if (sqlType == SQLDataType::Float || sqlType == SQLDataType::Double)
    return valueAs<double>(a.data()) == valueAs<double>(b.data());
  return a.substr(0, type->size) == b.substr(0, type->size);
}

bool DBParamDesc::Equals(const DBParamDesc& other) const {
  auto sameBound = [&](const std::string& a, const std::string& b) {
    // Two empty bounds are equal without asking ValuesEqual, which answers false for a type that
    // has no row.
    return a.size() == b.size() && (a.empty() || ValuesEqual(a, b, sqlType));
  };
  auto sameValue = [&](const PhysDbParamValue& a, const PhysDbParamValue& b) {
    return a.isRange == b.isRange && a.inclusion == b.inclusion && sameBound(a.value, b.value) &&
           sameBound(a.end, b.end);
  };
  // The name and `extra` take no part in the comparison.
  return sqlType == other.sqlType && columnSize == other.columnSize && decimalDigits == other.decimalDigits &&
         valueKind == other.valueKind && nullAllowed == other.nullAllowed && isNull == other.isNull &&
         flags == other.flags && std::ranges::equal(values, other.values, sameValue);
}

bool DBParamList::Equals(const DBParamList& other) const {
  // Order and length count: the same parameters in another order are not equal.
  return std::ranges::equal(*this, other, &DBParamDesc::Equals);
}

void DBParamList::SetFlagAll(uint32_t extra) {
  // This sets `extra` and leaves the `flags` array alone.
  for (DBParamDesc& param : *this) param.extra = extra;
}

}  // namespace vr
