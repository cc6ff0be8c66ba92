/*
 * Turns the text of a catalogue into a list of table names and full paths. The start of the file
 * decides whether it is a catalogue at all; after that, anything malformed is damage and not a
 * foreign format. The lines are then cut off one by one from a view of the text, which must
 * outlive it.
 */
#include "plugins/database/x2ctxbse/catalogue.h"

#include <set>

#include "framework/base/path.h"
#include "platform/base/text.h"
#include "platform/system/names.h"

namespace vr::xbase {
namespace {

constexpr std::string_view kFirstLine = "[xBase tables]";
constexpr size_t kMostCatalogueBytes = 1 << 20, kMostTables = UINT16_MAX;

// The text without blanks, and without what else ends lines on some systems.
std::string_view trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  const size_t first = text.find_first_not_of(kBlanks);
  // For " Orders " the first letter is at 1 and the last at 6, which gives 6 + 1 - 1 = 6 letters.
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

std::string_view takeLine(std::string_view& text) {
  const std::string_view line = text.substr(0, text.find('\n'));
  // The last line may lack its line end; the minimum then keeps the cut within the text.
  text.remove_prefix(std::min(text.size(), line.size() + 1));
  return trimmed(line);
}

}  // namespace

std::optional<std::vector<ListedTable>> readCatalogue(SourceFile& file) {
  const std::string head = file.readUpTo(0, kByteOrderMark.size() + kFirstLine.size());
  const size_t start = head.starts_with(kByteOrderMark) ? kByteOrderMark.size() : 0;
  if (!std::string_view(head).substr(start).starts_with(kFirstLine)) return {};
  if (file.size() > kMostCatalogueBytes) file.failAsDamaged();

  const std::string text = file.read(0, size_t(file.size()));
  std::string_view rest = std::string_view(text).substr(start + kFirstLine.size());
  // Nothing but blanks may follow the heading on its line.
  if (!isValidText(text) || !takeLine(rest).empty()) file.failAsDamaged();
  std::vector<ListedTable> tables;
  std::set<std::string> names;
  while (!rest.empty()) {
    const std::string_view line = takeLine(rest);
    if (line.empty()) continue;
    // The first "=" divides the line, so a path can contain one but a name cannot.
    const size_t equals = line.find('=');
    if (equals == line.npos) file.failAsDamaged();
    const std::string name(trimmed(line.substr(0, equals)));
    const std::string path(trimmed(line.substr(equals + 1)));
    // "Orders" and "ORDERS" count as the same name.
    const bool isKnown = !names.insert(lowerName(name)).second;
    if (name.empty() || path.empty() || isKnown) file.failAsDamaged();
    // A path that begins with "/" stays as it is; others are put behind the catalogue's folder.
    tables.push_back({name, path.starts_with('/') ? path : folderOf(file.path()) + path});
  }
  if (tables.empty() || tables.size() > kMostTables) file.failAsDamaged();
  return tables;
}

}  // namespace vr::xbase
