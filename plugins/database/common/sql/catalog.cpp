#include "plugins/database/common/sql/catalog.h"

#include <algorithm>
#include <functional>

#include "database/drivers/whole_numbers_api.h"
#include "framework/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/interruption.h"
#include "plugins/database/common/sql/select.h"

namespace vr::sql {
namespace {

// The length of the field for a column that declares none: 255 bytes and a zero.
constexpr uint16_t kLengthOfUnboundedString = 256;
constexpr uint16_t kLengthOfTimestampString = sizeof "2024-02-29 13:05:00.123456";
constexpr int kRowsOfSample = 10'000, kRowsOfLengths = 1'000'000;

// ---- Locations

// The pattern is one of LIKE; the empty one takes every name.
bool isLike(std::string_view name, std::string_view pattern) {
  std::string wildcards;
  for (size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] == '%') {
      wildcards += '*';
    } else if (pattern[i] == '_') {
      wildcards += '?';
    } else {
      if (pattern[i] == '\\' && i + 1 < pattern.size()) ++i;
      if (std::string_view("*?\\").find(pattern[i]) != pattern.npos) wildcards += '\\';
      wildcards += pattern[i];
    }
  }
  return pattern.empty() || QMMatchWildcard(name, wildcards, /*caseSensitive=*/false);
}

// Of the items to which `nameOf` gives this name, the one with the same letter case, or else the first.
template <class Item, class NameOf>
const Item* findByName(const std::vector<Item>& items, const std::string& name, NameOf nameOf) {
  auto found = std::ranges::find(items, name, nameOf);
  if (found == items.end())
    found = std::ranges::find(items, lowerText(name),
                              [&](const Item& item) { return lowerText(std::invoke(nameOf, item)); });
  return found == items.end() ? nullptr : &*found;
}

// A name alone means the table that a statement would reach by it, or else the only one of that name.
std::optional<Table> findWithoutSchema(std::vector<Table> tables, const std::string& name) {
  std::erase_if(tables,
                [name = lowerText(name)](const Table& table) { return lowerText(table.name) != name; });
  if (tables.size() > 1) std::erase_if(tables, [](const Table& table) { return table.needsSchema; });
  const Table* table = findByName(tables, name, &Table::name);
  return table ? std::optional(*table) : std::nullopt;
}

// Names may hold dots, so schema "a" with table "b.c", and schema "a.b" with table "c", lie at one location.
// The name by which a report has known its table tells which one it means. Without it, neither is read.
const Table* findAtWholeLocation(const Connection& connection, const std::vector<Table>& tables,
                                 const std::string& location, const std::string& knownName) {
  const auto locate = [&](const Table& table) {
    return locationOf(connection, table);
  };
  if (std::ranges::count(tables, location, locate) < 2) return findByName(tables, location, locate);
  const auto known = std::ranges::find_if(
      tables, [&](const Table& table) { return table.name == knownName && locate(table) == location; });
  if (known == tables.end()) throw Failure(DriverCode::ServerError, textId::sqlBadRequest, {location});
  return &*known;
}

// Whether the table that a report has known by this name is gone, and this is another one, whose name differs
// in letter case only. Servers with schemas tell such names apart.
bool isOtherTable(const Table& table, const std::string& location, const std::string& knownName) {
  return !table.schema.empty() && !knownName.empty() && table.name != knownName &&
         location.ends_with('.' + knownName);
}

std::optional<Table> findAtLocation(Connection& connection, const std::vector<Table>& tables,
                                    const std::string& location, const std::string& knownName) {
  std::string qualifier;  // The last one that was dropped.
  for (std::string rest = location;; rest.erase(0, qualifier.size() + 1)) {
    if (const Table* table = findAtWholeLocation(connection, tables, rest, knownName))
      return isOtherTable(*table, rest, knownName) ? std::nullopt : std::optional(*table);
    // Behind the name of a schema, a table of another schema does not count.
    if (auto table = findWithoutSchema(tables, rest);
        table && (qualifier.empty() || !connection.isSchema(qualifier)))
      return table;
    if (rest.find('.') == rest.npos) return {};
    qualifier = rest.substr(0, rest.find('.'));
  }
}

// A report has known a procedure by its name alone, and others have got the same name since. It means the one
// that was there before them. `argumentsFor` refuses it if its parameters are others.
std::optional<Table> findOldestNamesake(Connection& connection, const std::string& location,
                                        const std::string& knownName) {
  for (Table& table : connection.procedures(location)) {
    if (!table.isOldestNamesake || table.function != knownName) continue;
    table.name = table.function;
    if (location == knownName ? !table.needsSchema : location == locationOf(connection, table)) return table;
  }
  return {};
}

// ---- Types

// Texts that nobody has seen get all the room that a string has.
constexpr Sample kUnseen{.mostBytesLater = kLengthOfUnboundedString};

// The length that the report's field has when it is a string.
uint16_t lengthOfTexts(const Column& column) {
  return column.characters ? uint16_t(column.characters * kMostBytesOfCharacter + 1)
                           : kLengthOfUnboundedString;
}

// A column without a length that has a long text among the first rows is a memo, and needs no other look.
bool isLongAtOnce(const Column& column, const Sample& sample) {
  return column.characters == 0 && sample.mostBytes >= kLengthOfUnboundedString;
}

bool mayGetLonger(const Column& column, const Sample& sample) {
  const bool holdsTexts =
      column.kind == ColumnKind::Text || sample.first == CellKind::Text || sample.first == CellKind::Null;
  return holdsTexts && !isLongAtOnce(column, sample);
}

// How long the look at a table's values may take: 10 seconds, but only 2 until the first thousand rows have
// come. A view can work long on each of its rows, and then few must do.
class SampleTime {
 public:
  std::chrono::milliseconds left(int rowCount = kRowsOfSample) const {
    const std::chrono::seconds most(rowCount < kRowsOfSample / 10 ? 2 : 10);
    const auto taken = std::chrono::steady_clock::now() - begun_;
    return std::max(std::chrono::ceil<std::chrono::milliseconds>(most - taken), std::chrono::milliseconds(0));
  }

 private:
  const std::chrono::steady_clock::time_point begun_ = std::chrono::steady_clock::now();
};

// The first rows tell what kind of values a column has, and mostly whether it holds long texts. Whether long
// ones come only further down, the database finds out by itself, in a third of a second for a million rows.
// Where the time runs out, the samples hold what was seen until then, and the transaction must end next: its
// connection may still be at work.
std::vector<Sample> sampleColumns(Connection& connection, const std::string& source,
                                  const std::vector<Column>& columns, LookForLongTexts look) {
  std::vector<Sample> samples(columns.size());
  // Where the user may read none, the look fails, and tells it.
  const bool mayReadSome = std::ranges::any_of(columns, &Column::mayBeRead);
  std::vector<size_t> selected;
  std::vector<std::string> names, values;
  for (size_t i = 0; i < columns.size(); ++i) {
    if (!needsSample(columns[i])) continue;
    if (mayReadSome && !columns[i].mayBeRead) {
      samples[i] = kUnseen;
      continue;
    }
    selected.push_back(i);
    names.push_back(readableValue(columns[i], quoteName(columns[i].name)));
    values.push_back(columns[i].kind == ColumnKind::Text ? connection.bytesOf(names.back()) : names.back());
  }
  if (selected.empty()) return samples;

  const SampleTime time;
  int rowCount = 0;
  const auto rows = connection.stream("SELECT " + joined(values, ", ") + " FROM " + source + " LIMIT " +
                                      std::to_string(kRowsOfSample));
  rows->workElsewhere();
  for (;; ++rowCount) {
    if (!rows->isThereWithin(time.left(rowCount))) return samples;
    const Cell* cell = rows->next();
    if (!cell) break;
    for (const size_t i : selected)
      columns[i].kind == ColumnKind::Text ? samples[i].addLength(*cell++) : samples[i].addValue(*cell++);
  }
  if (rowCount < kRowsOfSample || look == LookForLongTexts::InFirstRows) return samples;

  std::vector<std::string> lengths, longest;
  std::vector<Sample*> measured;
  for (size_t i = 0; i < selected.size(); ++i) {
    Sample& sample = samples[selected[i]];
    if (!mayGetLonger(columns[selected[i]], sample)) continue;
    const std::string alias = 'c' + std::to_string(i);
    lengths.push_back(connection.bytesOf(names[i]) + " AS " + alias);
    longest.push_back("max(" + alias + ')');
    measured.push_back(&sample);
  }
  if (measured.empty()) return samples;
  const std::string limit =
      look == LookForLongTexts::InAllRows ? "" : " LIMIT " + std::to_string(kRowsOfLengths);
  const auto answer = connection.prepare("SELECT " + joined(longest, ", ") + " FROM (SELECT " +
                                         joined(lengths, ", ") + " FROM " + source + limit + ") AS lengths");
  const auto isOver = [&] {
    return look != LookForLongTexts::InAllRows && time.left().count() == 0;
  };
  const Cell* cell = nullptr;
  try {
    cell = runUnlessStopped(connection, isOver, [&] {
      answer->run({});
      return answer->next();
    });
  } catch (const Failure& failure) {
    if (failure.code != DriverCode::UserCancelled) throw;
    return samples;
  }
  for (Sample* sample : measured) {
    if (cell->kind != CellKind::Null) sample->mostBytesLater = size_t(cell->integer);
    ++cell;
  }
  return samples;
}

FieldType fieldTypeOf(const Column& column, const Sample& sample, FieldType timestamps) {
  switch (column.kind) {
    case ColumnKind::Int16: return FieldType::Int16s;
    case ColumnKind::Int32: return FieldType::Int32s;
    case ColumnKind::Int64:
    case ColumnKind::Decimal:
    case ColumnKind::Real: return FieldType::Number;
    case ColumnKind::Money: return FieldType::Currency;
    case ColumnKind::Boolean: return FieldType::Boolean;
    case ColumnKind::Date: return FieldType::Date;
    case ColumnKind::Time: return FieldType::Time;
    case ColumnKind::Timestamp: return timestamps;
    case ColumnKind::Bytes: return FieldType::Blob;
    case ColumnKind::Untyped:
      if (sample.first == CellKind::Decimal || sample.first == CellKind::Real) return FieldType::Number;
      if (sample.first == CellKind::Bytes) return FieldType::Blob;
      break;
    case ColumnKind::Text: break;
  }
  const bool isLong = column.characters ? column.characters > kMostCharactersOfString
                                        : sample.mostBytes >= kLengthOfUnboundedString;
  return isLong ? FieldType::PersistentMemo : FieldType::String;
}

uint16_t fieldLengthOf(const Column& column, FieldType type) {
  if (IsMemoType(type) || IsBinaryType(type)) return sizeof(MemoReference);
  if (type != FieldType::String) return FixedSizeOf(type);
  if (column.kind == ColumnKind::Timestamp) return kLengthOfTimestampString;
  return lengthOfTexts(column);
}

FieldDescription fieldOfColumn(Column column, const Sample& sample, FieldType timestamps) {
  // Texts that are longer than declared, or long only further down, give the longest string: reports may have
  // such a field already, and lose it where it becomes a memo. Only texts for which that has no room add the
  // one character that makes a memo.
  const size_t most = std::max(sample.mostBytes, sample.mostBytesLater);
  if (needsSample(column) && !isLongAtOnce(column, sample) && most >= lengthOfTexts(column))
    column.characters = kMostCharactersOfString + (most > kMostCharactersOfString * kMostBytesOfCharacter);
  FieldDescription field{.name = column.name, .type = fieldTypeOf(column, sample, timestamps)};
  field.length = fieldLengthOf(column, field.type);
  field.keyLength = field.length;
  field.description = column.comment;
  // driverWord1 tells reports how many characters to expect (report/fields/sample_length.cpp). A declaration
  // that the texts exceed does not tell that.
  if (field.type == FieldType::String && most <= column.characters)
    field.driverWord1 = uint16_t(column.characters);
  if (column.kind == ColumnKind::Int64 || column.isWhole) field.driverWord2 = kColumnOfWholeNumbers;
  return field;
}

// ---- Indexes

// Answers nothing when the description lacks one of the index's columns.
std::optional<IndexDescription> describeIndex(std::span<const IndexColumn> keys,
                                              const std::vector<Column>& columns,
                                              const TableDescription& description) {
  IndexDescription index{.unique = keys[0].isUnique, .ascending = !keys[0].isDescending};
  for (const IndexColumn& key : keys) {
    const FieldDescription* field = findByName(description.fields, key.column, &FieldDescription::name);
    const Column* column = findColumn(columns, key.column);
    if (!field || !column) return {};
    index.keyFields.push_back(uint16_t(field - description.fields.data()));
    // Values that differ within a second are the same key to a report.
    if (column->kind == ColumnKind::Time || column->kind == ColumnKind::Timestamp) index.unique = false;
  }
  return index;
}

// Calls `visit` with each run of items that have the same name.
template <class Item, class Visit>
void forEachRun(const std::vector<Item>& items, std::string Item::*name, Visit visit) {
  for (auto first = items.begin(); first != items.end();) {
    const auto end =
        std::find_if(first, items.end(), [&](const Item& item) { return item.*name != *first.*name; });
    visit(std::span(first, end));
    first = end;
  }
}

std::vector<ForeignKey> keysOf(const std::vector<ForeignKeyColumn>& columns) {
  std::vector<ForeignKey> keys;
  forEachRun(columns, &ForeignKeyColumn::key, [&](std::span<const ForeignKeyColumn> pairs) {
    keys.push_back({.fromTable = pairs[0].fromTable, .toTable = pairs[0].toTable});
    for (const ForeignKeyColumn& pair : pairs) {
      keys.back().from.push_back(pair.from);
      keys.back().to.push_back(pair.to);
    }
  });
  return keys;
}

}  // namespace

std::string locationOf(const Connection& connection, const Table& table) {
  return connection.hasSchemas() ? table.schema + '.' + table.name : table.name;
}

std::vector<Table> listTables(Connection& connection, const SQLFetchOptions& options) {
  std::vector<Table> tables = connection.tables();
  if (options.includeStoredProcedure) std::ranges::move(connection.procedures(), std::back_inserter(tables));
  std::erase_if(tables, [&](const Table& table) {
    const bool isIncluded = table.isSystem        ? options.includeSystemTable
                            : table.isProcedure() ? options.includeStoredProcedure
                            : table.isView        ? options.includeView
                                                  : options.includeBaseTable;
    return !isIncluded || !isLike(table.name, options.tableNameLike) ||
           (connection.hasSchemas() && !isLike(table.schema, options.ownerNameLike));
  });
  return tables;
}

std::optional<Table> findTable(Connection& connection, const std::string& location, TableKind kind,
                               const std::string& knownName) {
  const bool wantsProcedure = kind == TableKind::StoredProcedure;
  for (const bool amongProcedures : {wantsProcedure, !wantsProcedure})
    if (auto found = findAtLocation(
            connection, amongProcedures ? connection.procedures(location) : connection.tables(location),
            location, knownName))
      return found;
  if (wantsProcedure && !knownName.empty()) return findOldestNamesake(connection, location, knownName);
  return {};
}

const Column* findColumn(const std::vector<Column>& columns, const std::string& name) {
  return findByName(columns, name, &Column::name);
}

std::string readableValue(const Column& column, const std::string& quotedName) {
  return column.castTo.empty() ? quotedName : "CAST(" + quotedName + " AS " + column.castTo + ")";
}

std::string numberOfSingle(const std::string& value) {
  return "CAST(CAST(" + value + " AS text) AS float8)";
}

bool needsSample(const Column& column) {
  if (column.kind == ColumnKind::Untyped) return true;
  return column.kind == ColumnKind::Text &&
         (column.characters == 0 || (column.mayBeLonger && column.characters <= kMostCharactersOfString));
}

TableDescription describeFields(Connection& connection, const Table& table, std::vector<Column> columns,
                                FieldType timestamps, LookForLongTexts look, const TableDescription* known) {
  connection.describeColumns(table, columns);
  const std::vector<Sample> samples =
      table.isProcedure() ? std::vector(columns.size(), kUnseen)
                          : sampleColumns(connection, sourceOf(table) + " AS sampled", columns, look);
  TableDescription description{
      .kind = table.isProcedure() ? TableKind::StoredProcedure : TableKind::Recurring, .name = table.name};
  for (size_t i = 0; i < columns.size(); ++i)
    description.fields.push_back(fieldOfColumn(columns[i], samples[i], timestamps));
  for (size_t i = 0; known && i < columns.size(); ++i) {
    FieldDescription& field = description.fields[i];
    const FieldDescription* before = findByName(known->fields, field.name, &FieldDescription::name);
    if (!before) continue;
    const bool hasUnseenTexts =
        !columns[i].mayBeRead && before->type == FieldType::String && field.type == FieldType::String;
    keepKind(field, *before, hasUnseenTexts || samples[i].lacksTypeOf(columns[i]));
  }
  return description;
}

void keepKind(FieldDescription& field, const FieldDescription& before, bool isUnseen) {
  if (isUnseen) {
    field.length = before.length;  // by somebody who has seen the values
    field.driverWord1 = before.driverWord1;
  } else if (before.type == FieldType::String && field.type == FieldType::PersistentMemo) {
    field.length = kLengthOfLongestString;
    field.driverWord1 = kMostCharactersOfString;
  } else if (before.type == FieldType::PersistentMemo && field.type == FieldType::String) {
    field.length = sizeof(MemoReference);
    field.driverWord1 = 0;
  } else {
    return;
  }
  field.type = before.type;
  field.keyLength = field.length;
}

FieldDescription describeResult(Connection& connection, const std::string& query, const Column& column) {
  // Only SQLite has untyped columns, and it wants no alias for the query in brackets.
  if (column.kind != ColumnKind::Untyped) return describeColumn(column);
  return describeColumn(
      column, sampleColumns(connection, '(' + query + ')', {column}, LookForLongTexts::InFirstRows)[0]);
}

FieldDescription describeColumn(const Column& column, const Sample& sample) {
  return fieldOfColumn(column, sample, FieldType::DateTime);
}

TableIndexes indexesOfFields(Connection& connection, const Table& table, const std::vector<Column>& columns,
                             const TableDescription& description) {
  std::vector<IndexDescription> indexes;
  for (size_t field = 0; field < description.fields.size(); ++field)
    indexes.push_back({.keyFields = {uint16_t(field)}});

  if (table.isProcedure() || table.isQuery()) return {.indexes = std::move(indexes)};
  forEachRun(connection.indexColumns(table), &IndexColumn::index, [&](std::span<const IndexColumn> keys) {
    const auto index = describeIndex(keys, columns, description);
    if (!index) return;
    if (const auto same = std::ranges::find(indexes, index->keyFields, &IndexDescription::keyFields);
        same != indexes.end())
      same->unique |= index->unique;
    else
      indexes.push_back(*index);
  });
  return {.indexes = std::move(indexes)};
}

std::vector<ForeignKey> foreignKeys(Connection& connection, const Table& from, const Table& to) {
  if (from.isProcedure() || to.isProcedure()) return {};
  return keysOf(connection.foreignKeyColumns(&from, &to));
}

std::vector<ForeignKey> allForeignKeys(Connection& connection) {
  return keysOf(connection.foreignKeyColumns(nullptr, nullptr));
}

}  // namespace vr::sql
