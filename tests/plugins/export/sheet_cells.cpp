/*
 * Turns a worksheet's XML into one comparable line of text, by plain searches instead of a parser.
 */
#include "sheet_cells.h"

#include "support/folder.h"

namespace vr {

std::string cellsOf(const std::string& file, const std::string& sheet) {
  const std::string xml = partOf(file, "worksheets/" + sheet);
  std::string cells;
  // A missing start gives an empty string; a missing end gives all the rest.
  const auto between = [](std::string_view text, std::string_view from, std::string_view to) {
    const size_t begin = text.find(from);
    if (begin == text.npos) return std::string();
    text.remove_prefix(begin + from.size());
    return std::string(text.substr(0, text.find(to)));
  };
  for (size_t at = 0; (at = xml.find("<c r=\"", at)) != std::string::npos; ++at) {
    // The piece ends where the next cell begins, so a cell can't take its neighbour's value.
    const std::string cell =
        xml.substr(at, xml.find_first_of('>', at) + 1 - at) + between(xml.substr(at), ">", "<c r=\"");
    const std::string formula = between(cell, "<f>", "</f>"), text = between(cell, "<t>", "</t>");
    const std::string value = between(cell, "<v>", "</v>");
    // Cells that hold only a style are dropped.
    if (formula.empty() && text.empty() && value.empty()) continue;
    cells += between(cell, "r=\"", "\"") + ' ' + (formula.empty() ? "" : '=' + formula + ' ') +
             (text.empty() ? value : '\'' + text) + '|';
  }
  return cells;
}

}  // namespace vr
