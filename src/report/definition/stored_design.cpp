/*
 * Tests a design by walking from the whole to its parts: the area pairs first, then the page, then
 * each section with its objects and ruler. Every test only reads the design, and the first failure
 * ends the walk with its error. The tests for an object and for a ruler can also be called alone,
 * for one that arrives without a whole report. CanSaveInFormat is separate from these: it asks the
 * fields, formulas, areas and database in turn whether the older format can hold them.
 */
#include "report/definition/stored_design.h"

#include "database/definition/database_definition.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/rulers.h"
#include "report/definition/report_definition.h"
#include "report/document/formats.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/objects/container_ref.h"
#include "report/objects/drawing_object.h"

namespace vr {
namespace {

// A length is possible if limitedLength gives it back unchanged. One that it would have to alter
// fails the whole list.
ErrorCode checkLengths(std::initializer_list<int32_t> lengths) {
  const bool possible = std::ranges::all_of(lengths, [](int32_t one) { return one == limitedLength(one); });
  return possible ? 0 : QMSetError(error::notSupported);
}

ErrorCode checkPageLengths(const RDReportDefinition& report) {
  // A margin that is not set holds a marker and no length, so it skips the test.
  const PageMargins& margins = report.GetOwnPageMargins();
  for (int32_t margin : {margins.left, margins.right, margins.top, margins.bottom})
    if (auto e = margin == PageMargins::kNotSet ? 0 : checkLengths({margin})) return e;
  const SectionLayoutRecord& columns = report.settings.layout;
  return checkLengths({columns.width, columns.height, columns.horizontalGap, columns.verticalGap});
}

// A group's number is its place among the groups: pages and totals use it as an index.
ErrorCode checkPairs(const RDReportDefinition& report) {
  const QMOwnerArray<RDAreaPair>& pairs = report.GetAreaPairs();
  auto countOf = [&](AreaKind kind) {
    return std::ranges::count_if(pairs, [&](auto& pair) { return pair->GetKind() == kind; });
  };
  // The order of these conditions matters: one report pair and one detail pair must have been
  // counted before the last pair is looked up, which an empty list does not have.
  const bool whole = countOf(AreaKind::Page) <= 1 && countOf(AreaKind::Report) == 1 &&
                     countOf(AreaKind::Detail) == 1 &&
                     pairs[pairs.GetSize() - 1]->GetKind() == AreaKind::Detail;
  if (!whole) return QMSetError(error::notSupported);

  // Counts group pairs only, as the && skips the comparison and its increment for the others.
  // Groups numbered 0, 1, 2 pass; with 0, 2 the second fails, because 1 was expected.
  uint32_t groups = 0;
  for (auto& pair : pairs)
    if (pair->IsGroupPair() && pair->GetIdentifier().groupNumber != groups++)
      return QMSetError(error::notSupported);
  return 0;
}

ErrorCode checkSection(const RDSection& section) {
  // A height below zero has a test of its own, since checkLengths asks only whether limitedLength
  // would alter the value.
  if (section.GetHeight() < 0) return QMSetError(error::notSupported);
  if (auto e = checkLengths({section.GetHeight()})) return e;
  for (auto& object : section.GetObjects())
    if (auto e = checkStoredObject(*object)) return e;
  return checkStoredRuler(section.GetRuler());
}

}  // namespace

ErrorCode checkStoredDesign(const RDReportDefinition& report) {
  if (auto e = checkPairs(report)) return e;
  if (auto e = checkPageLengths(report)) return e;
  for (auto& pair : report.GetAreaPairs())
    for (bool header : {true, false})
      for (auto& section : pair->GetArea(header).GetSections())
        if (auto e = checkSection(*section)) return e;
  return 0;
}

ErrorCode checkStoredObject(const RDReportObject& object) {
  // The place is the offset within the object's container.
  const Point place = object.GetContainerRef()->GetOffset();
  const Rect& insets = object.contentInsets;
  if (auto e = checkLengths({place.x, place.y, object.GetWidth(), object.GetHeight(), insets.left, insets.top,
                             insets.right, insets.bottom}))
    return e;
  // Only drawing objects have an end point, so this test must stand before the cast below, which
  // checks nothing itself.
  if (!object.IsDrawingObject()) return 0;
  const Point end = static_cast<const RDDrawingObject&>(object).endPoint;
  return checkLengths({end.x, end.y});
}

ErrorCode checkStoredRuler(const RDRulerDefinition* ruler) {
  if (!ruler) return 0;
  for (auto& guideline : ruler->GetGuidelines())
    if (auto e = checkLengths({guideline->GetPosition()})) return e;
  return 0;
}

bool CanSaveInFormat(const RDReportDefinition& report, FileFormat format, std::string& message) {
  // Only the older format has limits to ask about here. For the others the message stays
  // untouched.
  if (format != FileFormat::Older) return true;
  // Each question below ends the search when it fails, so the message holds what was found up to
  // there and not every obstacle in the report.
  if (!report.GetFieldManager().CanSaveInOlderFormat(message)) return false;
  for (const RDFormulaFieldDefinition* formula :
       {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula(),
        report.GetRecordSearchFormula(), report.GetGroupSearchFormula(),
        report.GetSupplementarySelectionFormula()})
    if (formula && !formula->CheckOlderFormat(message)) return false;
  return std::ranges::all_of(report.GetAreaPairs(),
                             [&](auto& pair) { return pair->CheckSaveInOldFormat(message); }) &&
         report.GetDatabaseDefinition().CanSaveInOlderFormat(message);
}

}  // namespace vr
