/*
 * Holds what the tables of both databases share: `add` turns a row's values into text or bytes for
 * the derived class to send, and `tableDefinition` builds the statement that makes the table from
 * that database's type names.
 */
#include "plugins/export/k7modbc/new_table.h"

#include "plugins/database/common/sql/connection.h"
#include "plugins/export/common/plain_text.h"

namespace vr {

void NewTable::add(const ExportValue& value) {
  // The list grows only until it holds as many values as are ever waiting at once. After that the
  // old places are filled again.
  if (used == values.size()) values.emplace_back();
  Value& taken = values[used++];
  taken.type = value.type;
  // A time without a date fits into no column of dates with times, and becomes null.
  const bool isTimeAlone = value.type == ExportValueType::DateTime && !value.month;
  taken.isNull = value.isNull || isTimeAlone;
  // The pointer decides, not the type: with it the text is a raw copy of `length` bytes, which may
  // contain zeros.
  taken.isBytes = value.bytes != nullptr;
  taken.text.clear();
  if (taken.isBytes)
    taken.text.assign(static_cast<const char*>(value.bytes), value.length);
  else
    appendPlain(taken.text, value);
}

const char* ColumnTypes::of(const NewColumn& column) const {
  // Asked first, because a picture's column is one of bytes whatever its type says.
  if (column.isPicture) return bytes;
  switch (column.type) {
    case ExportValueType::Number: return number;
    case ExportValueType::Currency: return currency;
    case ExportValueType::Boolean: return boolean;
    case ExportValueType::Date: return date;
    case ExportValueType::Time: return time;
    case ExportValueType::DateTime: return dateTime;
    case ExportValueType::Text:
    case ExportValueType::Memo: return text;
    // Types without a case of their own are declared as whole numbers.
    default: return whole;
  }
}

std::string tableDefinition(const std::string& name, const std::vector<NewColumn>& columns,
                            const ColumnTypes& types) {
  std::string statement = "CREATE TABLE " + sql::quoteName(name) + " (";
  for (size_t i = 0; i < columns.size(); ++i)
    statement += (i ? ", " : "") + sql::quoteName(columns[i].name) + ' ' + types.of(columns[i]);
  return statement + ')';
}

}  // namespace vr
