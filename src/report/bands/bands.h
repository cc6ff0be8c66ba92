// What differs between the seven kinds of sections, and the order in which they print.
#pragma once
#include <algorithm>
#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "report/bands/band_place.h"

namespace vr {

class RDAreaPair;
class RDReportDefinition;
class RDSection;
class RDXmlTag;

struct BandRow {
  AreaKind kind;
  bool header;
  uint16_t start, end;          // tags of its records
  uint32_t name, abbreviation;  // ids of texts
  uint32_t areaName;            // The id of the name of an area that has several such sections.
  int32_t height;               // A new section is this high, in twips.
};
extern const std::array<BandRow, 7> kBands;
const BandRow* bandRow(AreaKind, bool header);  // null where there is no such band

// Report header, page header, group headers inwards, details, group footers outwards, report footer, page
// footer. The groups come in the order of the pairs.
std::vector<RDSection*> SectionsInPrintOrder(std::span<RDAreaPair* const>);

// Formulas name a group by its field, and mean the outermost of several. Call it when that may be another
// one.
void BindRepeatedGroups(const RDReportDefinition&);

// Answers -1 if it is not there.
template <class T>
int32_t indexIn(const std::vector<T*>& list, const std::type_identity_t<T>* item) {
  const auto found = std::ranges::find(list, item);
  return found == list.end() ? -1 : int32_t(found - list.begin());
}

// Enters the tag's name among the report's. A tag that has none gets one first, from the description or the
// fixed name as the report prefers, and only then is marked as suppressed.
const std::string& nameXmlTag(RDXmlTag&, RDReportDefinition*, std::string_view description,
                              std::string_view fixedName, bool suppressed);

// Makes pairs, areas, sections and rulers known to archives. Called once, at start.
void registerBandClasses();

}  // namespace vr
