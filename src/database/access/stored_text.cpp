/*
 * Converts a character value between its stored and its working bytes through one helper, which
 * gets the direction as a function.
 */
#include "database/access/stored_text.h"

#include "database/drivers/sql_blocks_api.h"

namespace vr {
namespace {

std::string convertTextValue(SQLDataType type, std::string_view value,
                             std::string (*convert)(std::string_view)) {
  using enum SQLDataType;
  if (type != Char && type != VarChar && type != LongVarChar) return std::string(value);
  const std::string_view text = value.substr(0, value.find('\0'));
  // The tail starts at the length before conversion, so a converted text of another length loses
  // no byte of it.
  return convert(text) + std::string(value.substr(text.size()));
}

}  // namespace

std::string toStoredValue(SQLDataType type, std::string_view value) {
  return convertTextValue(type, value, toStoredText);
}

std::string fromStoredValue(SQLDataType type, std::string_view bytes) {
  return convertTextValue(type, bytes, fromStoredText);
}

}  // namespace vr
