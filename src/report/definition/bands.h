// What differs between the seven kinds of sections, and the order in which they print.
#pragma once
#include <array>
#include <span>
#include <vector>

#include "report/definition/band_place.h"

namespace vr {

class RDAreaPair;
class RDSection;

struct BandRow {
  AreaKind kind;
  bool header;
  uint16_t start, end;          // tags of its records
  uint32_t name, abbreviation;  // ids of texts
  int32_t height;               // of a new one
};
extern const std::array<BandRow, 7> kBands;
const BandRow* bandRow(AreaKind, bool header);  // null where there is no such band

// Report header, page header, group headers inwards, details, group footers outwards, report footer, page
// footer. The groups come in the order of the pairs.
std::vector<RDSection*> SectionsInPrintOrder(std::span<RDAreaPair* const>);

void registerBandClasses();  // pairs, areas, sections and rulers, for archives, at start

}  // namespace vr
