/*
 * Turns the texts and VARIANTs by which clients name a view into group paths, subreport places and
 * levels, and a path back into an array. The text parsers split at a separator, read the numbers
 * leniently and answer with a status. The argument types refuse bad input in their constructors,
 * so one that exists holds a usable value.
 */
#include "automation/pages/view_text.h"

#include <charconv>
#include <ranges>

#include "automation/served/arguments.h"
#include "output/print/print_export_job.h"

namespace vr {
namespace {

// Empty parts are kept: "2--1" gives "2", "" and "1", and an empty text gives one empty part.
// Callers may therefore count parts by position. The views point into `text`, which must outlive
// them.
std::vector<std::string_view> partsOf(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (size_t end = 0; end != std::string_view::npos; text.remove_prefix(end + 1)) {
    end = text.find(separator);
    parts.push_back(text.substr(0, end));
    if (end == std::string_view::npos) break;
  }
  return parts;
}

template <class T>
Status takeNumber(std::string_view text, T& number) {
  // from_chars leaves the number untouched when it finds no digits, so it must be 0 beforehand.
  // "12x" reads as 12 and "x" as 0; only a number too large for T is an error.
  number = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
  return read.ec == std::errc::result_out_of_range ? E_INVALIDARG : S_OK;
}

}  // namespace

Result<GroupPath> GroupPathFrom(std::string_view text) {
  GroupPath path;
  for (const std::string_view part : partsOf(text, '-')) {
    if (part.empty()) continue;
    // Checked before the entry is written, so `count` cannot pass the end of the array. Skipped
    // empty parts do not count towards the limit.
    if (path.count == GroupPath::kMostLevels) return E_INVALIDARG;
    if (auto s = takeNumber(part, path.entry[path.count++])) return s;
  }
  return path;
}

Status TakeSubreportView(std::string_view text, ViewContext& view) {
  if (text.empty()) return {};
  const std::vector<std::string_view> parts = partsOf(text, ':');
  if (parts.size() < 4) return E_INVALIDARG;
  // ":NAME:2-1:3:1440-720" splits into five parts, the first one empty, and the page is part 3.
  // Without the path there are four, and the page is part 2. The offsets follow the page in both
  // cases.
  const size_t page = parts.size() > 4 ? 3 : 2;  // which part is the page: the path before it may be missing
  const std::vector<std::string_view> offsets = partsOf(parts[page + 1], '-');
  if (offsets.size() < 2 || offsets[0].empty() || offsets[1].empty()) return E_INVALIDARG;

  // Works on a copy, so an error in a later part leaves the caller's view unchanged.
  ViewContext read = view;
  read.reportName = parts[1];
  read.containingGroupPath = {};
  if (page == 3) {
    const Result<GroupPath> around = GroupPathFrom(parts[2]);
    if (around.status) return around.status;
    read.containingGroupPath = around.value;
  }
  if (auto s = takeNumber(parts[page], read.containingPage)) return s;
  if (auto s = takeNumber(offsets[0], read.x.emplace())) return s;
  if (auto s = takeNumber(offsets[1], read.y.emplace())) return s;
  view = std::move(read);
  return {};
}

Variant GroupPathArray(const GroupPath& path) {
  QMArray<int32_t> numbers;
  for (uint16_t level = 0; level < path.count; ++level) numbers.Add(int32_t(path.entry[level]));
  Variant array;
  refuse(MakeSafeArray(numbers, &array));
  return array;
}

GroupPathArgument::GroupPathArgument(ServedBody&, const VARIANT& argument) : given(argument) {
  refuse(PrintExportJob::ParseGroupPath(given, path, /*missingAllowed=*/false));
}

DrillDownLevelArgument::DrillDownLevelArgument(ServedBody&, const VARIANT& given) {
  // A missing argument passes this test and must be sorted out before VariantToLong, which leaves
  // the level at 0.
  if (!IsVariantInteger(given, /*allowMissing=*/true)) refuse(DISP_E_TYPEMISMATCH);
  if (isMissing(given)) return;
  const int32_t number = VariantToLong(given);
  // The round trip shows whether the number fits: 40000 would come back as -25536 and is refused.
  if (number != int16_t(number)) refuse(E_INVALIDARG);
  level = int16_t(number);
}

}  // namespace vr
