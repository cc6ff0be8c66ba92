// Values as programs read them, whatever the report's formats are.
#pragma once
#include <string>
#include <string_view>

#include "output/export/export_api.h"

namespace vr {

inline bool isNumber(ExportValueType type) {
  return type <= ExportValueType::Currency;
}
inline bool isMoment(ExportValueType type) {
  return type == ExportValueType::Date || type == ExportValueType::Time || type == ExportValueType::DateTime;
}
inline bool isText(ExportValueType type) {
  return type == ExportValueType::Text || type == ExportValueType::Memo;
}

// Numbers with a point, booleans as 1 and 0, dates as "2026-01-31", moments as "2026-01-31 08:30:00" with the
// separator given. Null and pictures append nothing.
void appendPlain(std::string&, const ExportValue&, char dateTimeSeparator = ' ');
void appendNumber(std::string&, double);

// No XML file may have control characters, for instance. Each of these becomes "\uFFFD".
constexpr char32_t characterForXml(char32_t c) {
  const bool isAllowed = c == '\t' || c == '\n' || c == '\r' || (c >= 0x20 && c < 0xD800) ||
                         (c >= 0xE000 && c < 0xFFFE) || c >= 0x10000;
  return isAllowed ? c : U'\uFFFD';
}

// A text in one line, for formats whose texts have no more: each line break becomes a blank.
std::string inOneLine(std::string_view);

}  // namespace vr
