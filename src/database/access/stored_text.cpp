#include "database/access/stored_text.h"

#include <algorithm>

#include "database/drivers/sql_blocks_api.h"
#include "platform/base/text.h"

namespace vr {
namespace {

bool isSevenBitText(std::string_view text) {
  return std::ranges::all_of(text, [](unsigned char byte) { return byte < 0x80; });
}

std::string convertTextValue(SQLDataType type, std::string_view value,
                             std::string (*convert)(std::string_view)) {
  using enum SQLDataType;
  if (type != Char && type != VarChar && type != LongVarChar) return std::string(value);
  const std::string_view text = value.substr(0, value.find('\0'));
  return convert(text) + std::string(value.substr(text.size()));
}

}  // namespace

std::string toStoredText(std::string_view text) {
  if (isSevenBitText(text)) return std::string(text);
  std::string bytes = toCodePage(text);
  if (fromCodePage(bytes) == text && !bytes.starts_with(kByteOrderMark)) return bytes;
  return std::string(kByteOrderMark) + std::string(text);
}

std::string fromStoredText(std::string_view bytes) {
  if (isSevenBitText(bytes)) return std::string(bytes);
  if (bytes.starts_with(kByteOrderMark)) return std::string(bytes.substr(kByteOrderMark.size()));
  return fromCodePage(bytes);
}

std::string toStoredValue(SQLDataType type, std::string_view value) {
  return convertTextValue(type, value, toStoredText);
}

std::string fromStoredValue(SQLDataType type, std::string_view bytes) {
  return convertTextValue(type, bytes, fromStoredText);
}

}  // namespace vr
