// The binary forms of values. All numbers begin with their most significant byte.
//
//   integers, floats  2, 4 or 8 bytes
//   boolean           1 byte
//   date              4 bytes: days since 2000-01-01, by the Gregorian calendar also before it began
//   time              8 bytes: microseconds since midnight
//   timestamp         8 bytes: microseconds since 2000-01-01
//   numeric           2 bytes each: count of groups, weight, sign, digits behind the point, then the groups.
//                     A group holds four digits; the first counts 10,000 to the power of the weight.
//   texts, bytea      as they are
#include "plugins/database/common/sql/postgres_values.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <chrono>

#include "framework/base/date.h"
#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::sql {
namespace {

constexpr int32_t kDayNumberOf2000 = 2451544, kFirstGregorianDayNumber = 2299160, kDayNumberOf10000 = 5373484;
constexpr int64_t kMicrosPerDay = kSecondsPerDay * kMicrosPerSecond;

template <class Integer>
Integer bigEndianAt(std::string_view bytes, size_t offset = 0) {
  if (bytes.size() < offset + sizeof(Integer))
    throw Failure(DriverCode::ServerError, textId::sqlUnreadableType);
  uint64_t value = 0;
#pragma GCC unroll 8
  for (size_t i = 0; i < sizeof(Integer); ++i) value = value << 8 | uint8_t(bytes[offset + i]);
  return Integer(value);
}

template <class Integer>
Cell decodeInteger(std::string_view bytes, std::string&) {
  return Cell::decimal(bigEndianAt<Integer>(bytes));
}

Cell decodeBoolean(std::string_view bytes, std::string&) {
  return Cell::boolean(bigEndianAt<uint8_t>(bytes) != 0);
}

Cell decodeDouble(std::string_view bytes, std::string&) {
  return Cell::fromReal(std::bit_cast<double>(bigEndianAt<uint64_t>(bytes)));
}

// A float means its shortest text: 0.29, not 0.28999999165.
Cell decodeFloat(std::string_view bytes, std::string&) {
  CellTextRoom text;
  double value = 0;
  const auto single = std::bit_cast<float>(bigEndianAt<uint32_t>(bytes));
  std::from_chars(text.begin(), std::to_chars(text.begin(), text.end(), single).ptr, value);
  return Cell::fromReal(value);
}

Cell decodeNumeric(std::string_view bytes, std::string& spare) {
  constexpr uint16_t kPositive = 0, kNegative = 0x4000, kNotANumber = 0xC000, kInfinity = 0xD000;
  constexpr int kDigitsOfGroup = 4, kGroupBase = 10'000, kHeaderSize = 8;
  const int count = bigEndianAt<uint16_t>(bytes, 0), weight = bigEndianAt<int16_t>(bytes, 2);
  const uint16_t sign = bigEndianAt<uint16_t>(bytes, 4);
  const int scale = bigEndianAt<uint16_t>(bytes, 6);
  if (sign == kNotANumber) return Cell::text("NaN");
  if (sign != kPositive && sign != kNegative) return Cell::text(sign == kInfinity ? "Infinity" : "-Infinity");

  auto groupOfWeight = [&](int power) -> int {
    const int index = weight - power;
    return index >= 0 && index < count ? bigEndianAt<uint16_t>(bytes, kHeaderSize + 2 * index) : 0;
  };
  const int highest = std::max(weight, 0), lowest = -((scale + kDigitsOfGroup - 1) / kDigitsOfGroup);
  const int surplusDigits = -lowest * kDigitsOfGroup - scale;

  if ((highest - lowest + 1) * kDigitsOfGroup <= kMostDecimalDigits) {
    int64_t digits = 0;
    for (int power = highest; power >= lowest; --power) digits = digits * kGroupBase + groupOfWeight(power);
    for (int i = 0; i < surplusDigits; ++i) digits /= 10;
    return Cell::decimal(sign == kNegative ? -digits : digits, scale);
  }

  spare = sign == kNegative ? "-" : "";
  spare += std::to_string(groupOfWeight(highest));
  for (int power = highest - 1; power >= lowest; --power) {
    if (power == -1) spare += '.';
    spare.append(std::to_string(kGroupBase + groupOfWeight(power)), 1, kDigitsOfGroup);
  }
  spare.resize(spare.size() - size_t(surplusDigits));
  return Cell::text(spare);
}

// An old date keeps its year, month and day in our calendar. Answers kNoDate for one that ours lacks.
int32_t dayNumberOfPostgres(int64_t daysSince2000) {
  const int64_t day = daysSince2000 + kDayNumberOf2000;
  if (day < 0 || day >= kDayNumberOf10000) return kNoDate;
  if (day >= kFirstGregorianDayNumber) return int32_t(day);
  const std::chrono::sys_days epoch = std::chrono::year(2000) / 1 / 1;
  const std::chrono::year_month_day date = epoch + std::chrono::days(daysSince2000);
  const int year = int(date.year());
  // Here the year before 1 is 0, in our calendar -1.
  return QMDateToDayNumber(year > 0 ? year : year - 1, int(unsigned(date.month())),
                           int(unsigned(date.day())));
}

// Like the infinite ones, the dates that our calendar lacks lie before or after all others.
Cell dateOutOfRange(int64_t since2000) {
  return Cell::text(since2000 < 0 ? "-infinity" : "infinity");
}

Cell decodeDate(std::string_view bytes, std::string&) {
  const auto days = bigEndianAt<int32_t>(bytes);
  const int32_t day = dayNumberOfPostgres(days);
  return day == kNoDate ? dateOutOfRange(days) : Cell::date(day);
}

Cell decodeTime(std::string_view bytes, std::string&) {
  const auto micros = bigEndianAt<int64_t>(bytes);
  // PostgreSQL also has the time 24:00:00, which no cell of that kind can hold.
  return micros >= 0 && micros < kMicrosPerDay ? Cell::time(micros) : Cell::text("24:00:00");
}

Cell decodeTimestamp(std::string_view bytes, std::string&) {
  const auto micros = bigEndianAt<int64_t>(bytes);
  const int64_t rest = micros % kMicrosPerDay;
  const int32_t day = dayNumberOfPostgres(micros / kMicrosPerDay - (rest < 0));
  return day == kNoDate ? dateOutOfRange(micros)
                        : Cell::timestamp(day, rest < 0 ? rest + kMicrosPerDay : rest);
}

Cell decodeText(std::string_view bytes, std::string&) {
  return Cell::text(bytes);
}

Cell decodeAnyText(std::string_view bytes, std::string& spare) {
  return Cell::text(isValidText(bytes) ? bytes : spare = fromCodePage(bytes));
}

Cell decodeBytes(std::string_view bytes, std::string&) {
  return Cell::blob(bytes);
}

// The server converts the values that depend on its settings: the time zone, and the digits of money.
struct PostgresType {
  uint32_t id;
  ColumnKind kind;
  PostgresDecoder decode;
  const char* castTo = "";
};
constexpr PostgresType kPostgresTypes[] = {
    {16, ColumnKind::Boolean, decodeBoolean},             // boolean
    {17, ColumnKind::Bytes, decodeBytes},                 // bytea
    {19, ColumnKind::Text, decodeText},                   // name
    {20, ColumnKind::Int64, decodeInteger<int64_t>},      // bigint
    {21, ColumnKind::Int16, decodeInteger<int16_t>},      // smallint
    {23, ColumnKind::Int32, decodeInteger<int32_t>},      // integer
    {25, ColumnKind::Text, decodeText},                   // text
    {700, ColumnKind::Real, decodeFloat},                 // real
    {701, ColumnKind::Real, decodeDouble},                // double precision
    {790, ColumnKind::Money, nullptr, "numeric"},         // money
    {1042, ColumnKind::Text, decodeText},                 // character
    {1043, ColumnKind::Text, decodeText},                 // character varying
    {1082, ColumnKind::Date, decodeDate},                 // date
    {1083, ColumnKind::Time, decodeTime},                 // time
    {1114, ColumnKind::Timestamp, decodeTimestamp},       // timestamp
    {1184, ColumnKind::Timestamp, nullptr, "timestamp"},  // timestamp with time zone
    {1266, ColumnKind::Time, nullptr, "time"},            // time with time zone
    {1700, ColumnKind::Decimal, decodeNumeric},           // numeric
};
constexpr PostgresType kAnyOtherPostgresType{0, ColumnKind::Text, nullptr, "text"};

// json and xml, and the geometric types: two of these count as equal when they have the same size.
constexpr uint32_t kTypesWithoutEquality[] = {114, 142, 600, 601, 602, 603, 604, 628, 718};

const PostgresType& postgresType(uint32_t id) {
  const auto* type = std::ranges::find(kPostgresTypes, id, &PostgresType::id);
  return type == std::end(kPostgresTypes) ? kAnyOtherPostgresType : *type;
}

}  // namespace

PostgresDecoder postgresDecoder(uint32_t typeId, TextBytes texts) {
  const PostgresDecoder decode = postgresType(typeId).decode;
  return decode == decodeText && texts == TextBytes::Any ? decodeAnyText : decode;
}

void setPostgresType(Column& column, uint32_t typeId, int32_t modifier) {
  // The modifier of a text is 4 more than its declared length. That of a numeric, less 4, has the places in
  // its lowest bits. Without a declaration it is -1.
  constexpr int32_t kModifierOfNoCharacters = 4;
  constexpr uint32_t kTypeIdOfCharacter = 1042;
  constexpr int32_t kModifierOfNoDigits = 4, kPlacesInModifier = 0x7FF;
  const PostgresType& type = postgresType(typeId);
  column.kind = type.kind;
  column.castTo = type.castTo;
  column.strictType = typeId;
  if (type.decode == decodeText && modifier > kModifierOfNoCharacters)
    column.characters = uint32_t(modifier - kModifierOfNoCharacters);
  column.isPadded = typeId == kTypeIdOfCharacter;
  column.comparesAsText = std::ranges::count(kTypesWithoutEquality, typeId) > 0;
  column.isWhole = type.decode == decodeNumeric && modifier > kModifierOfNoDigits &&
                   !((modifier - kModifierOfNoDigits) & kPlacesInModifier);
  column.isSingle = type.decode == decodeFloat;
}

}  // namespace vr::sql
