#include "plugins/database/common/sql/sqlite_dialect.h"

#include "plugins/database/common/sql/select.h"

namespace vr::sql {
namespace {

// A column that is declared so keeps as a text only what is no number.
bool keepsNumbers(ColumnKind kind) {
  return kind <= ColumnKind::Money;
}

class SqliteDialect final : public Dialect {
 public:
  SqliteDialect(Connection& connection, LetterCase letterCase)
      : connection_(connection), ignoresCase_(letterCase == LetterCase::Ignored) {}

  std::optional<ValueForms> formsOf(const ReportValue& value) override {
    const ColumnKind kind = value.column.kind;
    const bool holdsDays = kind == ColumnKind::Date || kind == ColumnKind::Timestamp;
    if (IsNumericType(value.type)) {
      ValueForms forms = value.column.isRowNumber ? ValueForms{.exact = value.sql,
                                                               .compared = value.sql,
                                                               .key = value.sql,
                                                               .groupName = value.sql,
                                                               .ranked = value.sql}
                                                  : converted("as_number", value, keepsNumbers(kind));
      forms.holdsDoubles = kind >= ColumnKind::Decimal;  // as expressions and columns of views may, too
      forms.addend = "as_hundredths" + argumentsOf(value);
      // A report holds 28.94 and 28.939999999999998 alike.
      if (!value.column.isRowNumber) forms.key = forms.addend;
      forms.addendScale = " / 100";
      if (forms.holdsDoubles) forms.held = "as_held_number" + argumentsOf(value);
      return forms;
    }
    switch (value.type) {
      case FieldType::Boolean: return converted("as_boolean", value, /*comparesItself=*/false);
      case FieldType::Date: return converted("as_date", value, holdsDays);
      case FieldType::Time: return converted("as_time", value, /*comparesItself=*/false);
      case FieldType::DateTime: {
        ValueForms forms = converted("as_datetime", value, /*comparesItself=*/false);
        if (holdsDays) forms.day = value.sql;
        return forms;
      }
      case FieldType::String: return textForms(value);
      // The column's own collation could take different texts for equal.
      default: return ValueForms{.exact = value.sql + " COLLATE BINARY"};
    }
  }

  std::string literal(const Cell& cell) override {
    if (cell.kind == CellKind::Boolean) return cell.integer ? "1" : "0";
    CellTextRoom room;
    return connection_.quoteValue(textOf(cell, room));
  }

  // SQLite's own LIKE knows the cases of 26 letters only.
  std::string matches(const ValueForms& forms, PatternKind kind, std::string_view pattern) override {
    return (kind == PatternKind::Like ? "QMMatchWildcard(" : "QMStrStartsWith(") + forms.exact + ", " +
           connection_.quoteValue(pattern) + (ignoresCase_ ? ", 0)" : ", 1)");
  }

 private:
  // An expression has no name.
  std::string argumentsOf(const ReportValue& value) const {
    const std::string& name = value.column.name;
    return '(' + value.sql + (name.empty() ? "" : ", " + connection_.quoteValue(name)) + ')';
  }

  // With `comparesItself`, bounds are put on the column itself: its values are in the report's order.
  ValueForms converted(const std::string& function, const ReportValue& value, bool comparesItself) const {
    const std::string exact = function + argumentsOf(value);
    return {.exact = exact,
            .compared = comparesItself ? value.sql : exact,
            .guard = comparesItself ? exact + " IS NOT NULL" : "",
            .key = exact,
            .groupName = exact,
            .ranked = exact};
  }

  // To sort by keys is several times faster than to call a collation for each comparison.
  ValueForms textForms(const ReportValue& value) const {
    const std::string arguments = '(' + value.sql + ", " + std::to_string(value.length) + ')';
    const std::string exact = "as_text" + arguments;
    const std::string collation = ignoresCase_ ? " COLLATE QMStrCmpI" : " COLLATE QMStrCmp";
    std::vector<std::string> codes;
    for (const int code : kWhiteSpaceCodes) codes.push_back(std::to_string(code));
    return {.exact = exact,
            .compared = "rtrim(" + exact + ", char(" + joined(codes, ", ") + "))" + collation,
            .key = (ignoresCase_ ? "QMStrKeyI" : "QMStrKey") + arguments,
            .groupName = value.sql,  // SQLite takes it from one row of the group.
            .ranked = exact + collation};
  }

  Connection& connection_;
  const bool ignoresCase_;
};

}  // namespace

std::unique_ptr<Dialect> sqliteDialect(Connection& connection, LetterCase letterCase) {
  return std::make_unique<SqliteDialect>(connection, letterCase);
}

}  // namespace vr::sql
