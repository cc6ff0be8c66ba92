// The functions and collations that sqlite_dialect.h lists.
#include <cmath>
#include <span>
#include <utility>

#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "platform/system/locale.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/sql/known_texts.h"
#include "plugins/database/common/sql/sqlite_dialect.h"
#include "plugins/database/common/sql/sqlite_values.h"

namespace vr::sql {
namespace {

using SqliteFunction = void (*)(sqlite3_context*, int, sqlite3_value**);
using Arguments = std::span<sqlite3_value* const>;

// No exception may pass through SQLite.
template <void (*body)(sqlite3_context*, Arguments)>
void unlessNull(sqlite3_context* context, int count, sqlite3_value** arguments) noexcept {
  try {
    if (sqlite3_value_type(arguments[0]) != SQLITE_NULL) body(context, {arguments, size_t(count)});
  } catch (const std::bad_alloc&) {
    sqlite3_result_error_nomem(context);
  } catch (const std::exception& failure) {
    sqlite3_result_error(context, failure.what(), -1);
  }
}

Cell argumentCell(sqlite3_value* value) {
  Cell cell;
  readSqliteValue(value, cell);
  return cell;
}

void answerText(sqlite3_context* context, std::string_view text) {
  sqlite3_result_text64(context, text.empty() ? "" : text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
}

// ---- Conversions

// Answers false when the field becomes null. Only who writes the statement knows the name of the value's
// column, and can give it along as a second argument.
template <FieldType type>
bool writeAsField(Arguments arguments, const Cell& cell, char* slot) {
  static const FieldWriter write = fieldWriter(type, FixedSizeOf(type));
  const Written written = write(cell, slot, FixedSizeOf(type));
  if (written == Written::Misfit) {
    CellTextRoom room;
    failOnMisfit(arguments.size() > 1 ? std::string(textOf(argumentCell(arguments[1]), room)) : "?", cell);
  }
  return written != Written::Null;
}

// The value goes into a field and comes out again.
template <FieldType type>
void convertAsField(sqlite3_context* context, Arguments arguments) {
  const Cell given = argumentCell(arguments[0]);
  if (type == FieldType::Number && given.kind == CellKind::Decimal)
    return sqlite3_result_int64(context, given.integer);
  if (type == FieldType::Number && given.kind == CellKind::Real)
    return sqlite3_result_double(context, given.real);

  char slot[FixedSizeOf(type)];
  if (!writeAsField<type>(arguments, given, slot)) return;
  const Cell value = fieldValue(type, slot, sizeof slot);
  CellTextRoom room;
  if (type == FieldType::Number)
    sqlite3_result_double(context, value.real);
  else if (type == FieldType::Boolean)
    sqlite3_result_int64(context, value.integer);
  else
    answerText(context, textOf(value, room));
}

void convertToHundredths(sqlite3_context* context, Arguments arguments) {
  const Cell given = argumentCell(arguments[0]);
  char slot[FixedSizeOf(FieldType::Number)];
  if (writeAsField<FieldType::Number>(arguments, given, slot))
    sqlite3_result_double(context, valueAs<double>(slot));
}

// Numbers that a report holds alike become one, which it holds as it does them.
void convertToHeldNumber(sqlite3_context* context, Arguments arguments) {
  char slot[FixedSizeOf(FieldType::Number)];
  if (writeAsField<FieldType::Number>(arguments, argumentCell(arguments[0]), slot))
    sqlite3_result_double(context, vr::movePoint(valueAs<double>(slot), -2));
}

// The text of the first argument in a field that is as long as the second says.
std::string_view fieldText(Arguments arguments, CellTextRoom& room) {
  std::string_view text = textOf(argumentCell(arguments[0]), room);
  const auto length = size_t(sqlite3_value_int(arguments[1]));
  if (length > 0 && text.size() >= length) text = cutText(text, length - 1);
  return text.substr(0, text.find('\0'));
}

void answerSize(sqlite3_context* context, Arguments arguments) {
  sqlite3_result_int64(context, sqlite3_value_bytes(arguments[0]));
}

void convertToText(sqlite3_context* context, Arguments arguments) {
  CellTextRoom room;
  answerText(context, fieldText(arguments, room));
}

// ---- The order of texts

template <int (*compare)(std::string_view, std::string_view)>
int collate(void*, int sizeOfA, const void* a, int sizeOfB, const void* b) noexcept {
  return compare({static_cast<const char*>(a), size_t(sizeOfA)},
                 {static_cast<const char*>(b), size_t(sizeOfB)});
}

// SQLite sorts texts faster than blobs, but leaves their bytes alone only in a database that is in UTF-8.
enum class KeyForm { Text, Blob };

// Texts by which a report groups come again and again. Their keys hang on the constant second argument, and
// so live while the statement runs.
template <uint32_t flags, KeyForm form>
void makeSortKey(sqlite3_context* context, Arguments arguments) {
  constexpr int kConstantArgument = 1;
  std::unique_ptr<KnownTexts> made;
  auto* keys = static_cast<KnownTexts*>(sqlite3_get_auxdata(context, kConstantArgument));
  if (!keys) {
    made = std::make_unique<KnownTexts>();
    keys = made.get();
  }
  CellTextRoom room;
  const std::string_view text = fieldText(arguments, room);
  std::string newKey;
  std::optional<std::string_view> key = keys->find(text);
  if (!key) {
    key = newKey = sortKey(LOCALE_USER_DEFAULT, flags, text);
    if (!keys->add(text, newKey)) {
      *keys = {};
      keys->add(text, newKey);
    }
  }
  if (form == KeyForm::Text)
    answerText(context, *key);
  else
    sqlite3_result_blob64(context, key->data(), key->size(), SQLITE_TRANSIENT);
  if (made)  // Only now, since SQLite may free them at once.
    sqlite3_set_auxdata(context, kConstantArgument, made.release(), [](void* owned) {
      std::default_delete<KnownTexts>()(static_cast<KnownTexts*>(owned));
    });
}

template <bool (*test)(std::string_view, std::string_view, bool)>
void testTexts(sqlite3_context* context, Arguments arguments) {
  CellTextRoom first, second;
  sqlite3_result_int(
      context, test(textOf(argumentCell(arguments[0]), first), textOf(argumentCell(arguments[1]), second),
                    sqlite3_value_int(arguments[2])));
}

// ---- Variances

// What a variance is made of. It is brought up to date value by value, so that small differences between
// large values are not lost.
struct RunningSpread {
  double count, mean, squaresAboutMean;
};

void addToSpread(sqlite3_context* context, Arguments arguments) {
  auto* spread = static_cast<RunningSpread*>(sqlite3_aggregate_context(context, sizeof(RunningSpread)));
  if (!spread) throw std::bad_alloc();
  const double value = sqlite3_value_double(arguments[0]), distance = value - spread->mean;
  spread->count += 1;
  spread->mean += distance / spread->count;
  spread->squaresAboutMean += distance * (value - spread->mean);
}

struct SpreadKind {
  const char* name;
  int lostFreedom;  // by how much the divisor is less than the count
  bool isRoot;
};
constexpr SpreadKind kSpreadKinds[] = {
    {"var_samp", 1, false}, {"var_pop", 0, false}, {"stddev_samp", 1, true}, {"stddev_pop", 0, true}};

void answerSpread(sqlite3_context* context) {
  const auto& kind = *static_cast<const SpreadKind*>(sqlite3_user_data(context));
  const auto* spread = static_cast<RunningSpread*>(sqlite3_aggregate_context(context, 0));
  if (!spread || spread->count <= kind.lostFreedom) return;
  const double variance = spread->squaresAboutMean / (spread->count - kind.lostFreedom);
  sqlite3_result_double(context, kind.isRoot ? std::sqrt(variance) : variance);
}

struct ReportFunction {
  const char* name;
  int fewestArguments, mostArguments;
  SqliteFunction call;
  int encoding = SQLITE_UTF8;  // Of several with one name, SQLite takes the nearest to the database's.
};
constexpr ReportFunction kReportFunctions[] = {
    {"as_number", 1, 2, unlessNull<convertAsField<FieldType::Number>>},
    {"as_boolean", 1, 2, unlessNull<convertAsField<FieldType::Boolean>>},
    {"as_date", 1, 2, unlessNull<convertAsField<FieldType::Date>>},
    {"as_time", 1, 2, unlessNull<convertAsField<FieldType::Time>>},
    {"as_datetime", 1, 2, unlessNull<convertAsField<FieldType::DateTime>>},
    {"as_hundredths", 1, 2, unlessNull<convertToHundredths>},
    {"as_held_number", 1, 2, unlessNull<convertToHeldNumber>},
    {"as_text", 2, 2, unlessNull<convertToText>},
    {"octet_length", 1, 1, unlessNull<answerSize>},
    {"QMStrKey", 2, 2, unlessNull<makeSortKey<0, KeyForm::Text>>},
    {"QMStrKey", 2, 2, unlessNull<makeSortKey<0, KeyForm::Blob>>, SQLITE_UTF16},
    {"QMStrKeyI", 2, 2, unlessNull<makeSortKey<NORM_IGNORECASE, KeyForm::Text>>},
    {"QMStrKeyI", 2, 2, unlessNull<makeSortKey<NORM_IGNORECASE, KeyForm::Blob>>, SQLITE_UTF16},
    {"QMMatchWildcard", 3, 3, unlessNull<testTexts<QMMatchWildcard>>},
    {"QMStrStartsWith", 3, 3, unlessNull<testTexts<QMStrStartsWith>>},
};

}  // namespace

int addReportFunctions(sqlite3* database) {
  for (const auto& [name, fewest, most, call, encoding] : kReportFunctions)
    for (int count = fewest; count <= most; ++count)
      if (const int result = sqlite3_create_function(database, name, count, encoding | SQLITE_DETERMINISTIC,
                                                     nullptr, call, nullptr, nullptr))
        return result;
  for (const SpreadKind& kind : kSpreadKinds)
    if (const int result = sqlite3_create_function(database, kind.name, 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC,
                                                   const_cast<SpreadKind*>(&kind), nullptr,
                                                   unlessNull<addToSpread>, answerSpread))
      return result;
  if (const int result =
          sqlite3_create_collation(database, "QMStrCmp", SQLITE_UTF8, nullptr, collate<QMStrCmp>))
    return result;
  return sqlite3_create_collation(database, "QMStrCmpI", SQLITE_UTF8, nullptr, collate<QMStrCmpI>);
}

}  // namespace vr::sql
