/*
 * Reads and writes the pick list of a parameter as text with one entry per line, a value and an
 * optional description behind a tab. Lines that start with kOptionMark carry options. Read splits
 * the lines, collects options in PickListOptions and entries through readEntry, and hands the
 * entries to Add. Write puts the options first, because Read applies them to what follows. The
 * list works on its own copy of the settings, which CopyTo writes back.
 */
#include "designer/parameters/values/pick_list.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "designer/parameters/values/value_text.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "platform/system/names.h"
#include "report/definition/report_definition.h"
#include "values/default_format.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr std::string_view kOptionMark = "%%%%", kSortOption = "Sort", kShowOption = "ShowDescOnly",
                           kDecimalOption = "Decimal";

struct SortCode {
  std::string_view code;
  VRParameterPicklistSortMethod method;
};
constexpr SortCode kSortCodes[] = {
    {"aa", vrAlphanumericAscending}, {"ad", vrAlphanumericDescending}, {"na", vrNumericAscending},
    {"nd", vrNumericDescending},     {"da", kEarliestFirst},           {"dd", kLatestFirst},
};

struct PickListLine {
  std::string_view value, description;
};

// Read cuts at the line feed, so a carriage return may be left. The value ends at the first tab
// and the description begins behind the last: of "a", "b" and "c" with tabs between them, "b" is
// dropped.
PickListLine splitLine(std::string_view line) {
  line = line.substr(0, line.find('\0'));
  if (line.ends_with('\r')) line.remove_suffix(1);
  const size_t tab = line.find('\t');
  if (tab == line.npos) return {line, {}};
  return {line.substr(0, tab), line.substr(line.rfind('\t') + 1)};
}

std::string ownDecimalSymbol() {
  const std::string& symbol = defaultAmountFormat(false).decimalSymbol;
  return symbol.empty() ? "." : symbol;
}

std::string withDecimalSymbol(std::string amount, std::string_view before, std::string_view symbol) {
  if (const size_t at = amount.find(before); at != amount.npos) amount.replace(at, before.size(), symbol);
  return amount;
}

struct PickListOptions {
  bool showDescriptionOnly = false;
  VRParameterPicklistSortMethod method = vrNoSort;
  std::string decimalSymbol = ownDecimalSymbol();

  // False: the line is no option of the list.
  bool take(const PickListLine& line) {
    // Needs a value that starts with the mark, as Read has checked. A colon and what follows it in
    // the keyword are ignored.
    std::string_view keyword = line.value.substr(kOptionMark.size());
    keyword = keyword.substr(0, keyword.find(':'));
    if (equalNames(keyword, kShowOption)) {
      // Any number but 0 means yes. What follows its digits does not count.
      const std::string_view digits = line.description;
      // A digit above 0 must come before anything that is no digit: "010" and "1 x" mean yes; "0",
      // "0x1" and an empty text mean no.
      showDescriptionOnly = digits.find_first_of("123456789") < digits.find_first_not_of("0123456789");
      return true;
    }
    // An empty symbol is ignored, since it would be found at the start of a number and the own
    // symbol put there. The line still answers false, so alone it does not make Read change the
    // order or showDescriptionOnly.
    if (equalNames(keyword, kDecimalOption) && !line.description.empty()) decimalSymbol = line.description;
    if (!equalNames(keyword, kSortOption)) return false;
    const auto code = std::ranges::find_if(
        kSortCodes, [&](const SortCode& known) { return equalNames(known.code, line.description); });
    method = code == std::end(kSortCodes) ? vrNoSort : code->method;
    return true;
  }
};

std::optional<ParameterDefault> readEntry(FieldType type, const PickListLine& line,
                                          std::string_view decimalSymbol) {
  if (line.value.empty() && line.description.empty()) return {};
  std::string text(line.value);
  // With "," in the file and "." here, "1,5" becomes "1.5" before it is read.
  if (IsNumericType(type)) text = withDecimalSymbol(std::move(text), decimalSymbol, ownDecimalSymbol());
  // An entry that is no value of the type is left out, and the rest of the list is still read.
  if (!IsValidParameterValueText(type, text)) return {};
  bool isValue = false;
  ValueBytes value = ReadParameterValueText(type, text, isValue);
  if (!isValue) return {};
  return ParameterDefault{std::move(value), std::string(line.description)};
}

std::string writtenValue(FieldType type, const ValueBytes& value) {
  if (!IsMomentType(type) && !IsNumericType(type)) return ParameterValueText(type, value);
  if (type == FieldType::Currency) type = FieldType::Number;
  std::string literal = FLValue::ToFormulaText(type, value.data(), /*display=*/false);
  // Numbers get the symbol that Write names in its Decimal line, so that the file can be read
  // where another symbol is in use.
  return IsMomentType(type) ? literal : withDecimalSymbol(std::move(literal), ".", ownDecimalSymbol());
}

// Tabs and the ends of lines separate: within a text they become blanks.
void appendText(std::string& file, std::string text) {
  for (char& c : text)
    if (c == '\t' || c == '\r' || c == '\n') c = ' ';
  file += text;
}

}  // namespace

CPickList::CPickList(const RDReportDefinition& report, const ParameterDescription& parameter)
    : CPickList({.type = parameter.type,
                 .method = parameter.settings.sortMethod,
                 .onDescription = parameter.settings.sortOnDescription,
                 .compare = report.GetStringCompare()},
                parameter.settings.showDescriptionOnly) {
  values = parameter.settings.defaults;
}

void CPickList::CopyTo(ParameterSettings& settings) const {
  settings.showDescriptionOnly = showDescriptionOnly;
  settings.sortMethod = order.method;
  settings.sortOnDescription = order.onDescription;
  settings.defaults = values;
}

// ---- The file

ErrorCode CPickList::ImportFile(const std::string& path) {
  return guarded([&]() -> ErrorCode {
    const std::optional<std::string> bytes = readWholeFile(path);
    if (!bytes) return QMSetError(error::memoryFull);
    Read(*bytes);
    return 0;
  });
}

ErrorCode CPickList::ExportFile(const std::string& path) const {
  // Write has finished before replaceFile starts, so a failure in it leaves the file alone.
  return guarded([&] { replaceFile(path, Write()); });
}

void CPickList::Read(std::string_view file) {
  const std::string text = textOfFile(file);
  // The lines are views into this text, which therefore has to outlive the loop.
  file = text;

  // Starts from the defaults, not from the list: if a file names just ShowDescOnly before its
  // values, the order becomes vrNoSort.
  PickListOptions options;
  bool haveOptionsCome = false;
  std::vector<ParameterDefault> added;
  while (!file.empty()) {
    const size_t end = std::min(file.find('\n'), file.size());
    const PickListLine line = splitLine(file.substr(0, end));
    file.remove_prefix(std::min(end + 1, file.size()));
    if (line.value.starts_with(kOptionMark)) {
      haveOptionsCome |= options.take(line);
      continue;
    }
    // A block of options takes effect once, at the next line that is no option.
    if (std::exchange(haveOptionsCome, false)) {
      showDescriptionOnly = options.showDescriptionOnly;
      // The values before the options are still ordered in the former way.
      if (order.method != options.method) Add(std::exchange(added, {}));
      order.method = options.method;
    }
    if (auto entry = readEntry(order.type, line, options.decimalSymbol)) added.push_back(std::move(*entry));
  }
  Add(std::move(added));
}

std::string CPickList::Write() const {
  std::string file;
  const auto writeOption = [&](std::string_view name, std::string_view value) {
    file.append(kOptionMark).append(name).append("\t").append(value).append("\r\n");
  };
  const auto code = std::ranges::find(kSortCodes, order.method, &SortCode::method);
  // vrNoSort has no code, so no Sort line is written; Read starts from that method anyway.
  if (code != std::end(kSortCodes)) writeOption(kSortOption, code->code);
  writeOption(kShowOption, showDescriptionOnly ? "1" : "0");
  if (IsNumericType(order.type)) writeOption(kDecimalOption, ownDecimalSymbol());
  for (const ParameterDefault& entry : values) {
    appendText(file, writtenValue(order.type, entry.value));
    if (!entry.description.empty()) {
      file += '\t';
      appendText(file, entry.description);
    }
    file += "\r\n";
  }
  return file;
}

std::string GetDisplayText(FieldType type, const ParameterDefault& entry) {
  const std::string text = ParameterValueText(type, entry.value);
  // Without a description there is no dash either.
  return entry.description.empty() ? text : text + " - " + entry.description;
}

}  // namespace vr
