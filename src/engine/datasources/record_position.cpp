/*
 * Ranks an area pair by a level number, taken from its kind.
 */
#include "engine/datasources/record_position.h"

#include "report/definition/areas.h"
#include "report/definition/formatted_report.h"

namespace vr {

uint16_t LevelOf(const RDFormattedReport& report, const RDAreaPair& pair) {
  switch (pair.GetKind()) {
    case AreaKind::Detail: return report.GetNumberOfLevels();
    // One above the details: with 3 levels, details give 3 and pages 4.
    case AreaKind::Page: return report.GetNumberOfLevels() + 1;
    default: return uint16_t(pair.GetGroupNumber());
  }
}

}  // namespace vr
