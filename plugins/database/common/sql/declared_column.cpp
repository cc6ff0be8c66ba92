#include "plugins/database/common/sql/declared_column.h"

#include <algorithm>
#include <charconv>

#include "framework/base/text.h"

namespace vr::sql {
namespace {

// A declared type has the kind of the first row whose word it contains. A type with none of them, like no
// type at all, leaves it to the values.
struct DeclaredType {
  std::string_view word;
  ColumnKind kind;
};
constexpr DeclaredType kDeclaredTypes[] = {
    {"POINT", ColumnKind::Untyped},  // These three only contain INT or NUM.
    {"ENUM", ColumnKind::Untyped},       {"INTERVAL", ColumnKind::Untyped},
    {"INTEGER", ColumnKind::Int64},      {"BIG", ColumnKind::Int64},
    {"INT8", ColumnKind::Int64},         {"INT64", ColumnKind::Int64},
    {"UNSIGNED", ColumnKind::Int64},     {"SMALLINT", ColumnKind::Int16},
    {"TINYINT", ColumnKind::Int16},      {"INT2", ColumnKind::Int16},
    {"INT", ColumnKind::Int32},          {"CHAR", ColumnKind::Text},
    {"CLOB", ColumnKind::Text},          {"TEXT", ColumnKind::Text},
    {"BLOB", ColumnKind::Bytes},         {"REAL", ColumnKind::Real},
    {"FLOA", ColumnKind::Real},          {"DOUB", ColumnKind::Real},
    {"NUM", ColumnKind::Decimal},        {"DEC", ColumnKind::Decimal},
    {"MONEY", ColumnKind::Money},        {"BOOL", ColumnKind::Boolean},
    {"DATETIME", ColumnKind::Timestamp}, {"TIMESTAMP", ColumnKind::Timestamp},
    {"DATE", ColumnKind::Date},          {"TIME", ColumnKind::Time},
};

}  // namespace

Column declaredColumn(std::string name, std::string_view declaration) {
  const std::string type = upperText(declaration);
  const auto* row = std::ranges::find_if(
      kDeclaredTypes, [&](const DeclaredType& row) { return type.find(row.word) != type.npos; });
  Column column{.name = std::move(name),
                .kind = row == std::end(kDeclaredTypes) ? ColumnKind::Untyped : row->kind};
  if (const size_t open = type.find('('); column.kind == ColumnKind::Text && open != type.npos) {
    const std::string_view length = withoutBlanks(std::string_view(type).substr(open + 1));
    std::from_chars(length.begin(), length.end(), column.characters);
    // SQLite does not enforce the length.
    column.mayBeLonger = true;
  }
  return column;
}

}  // namespace vr::sql
