// How the steps put objects into sections.
#include "designer/experts/build/build_steps.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/commands/objects/insert_object.h"
#include "report/commands/sections/section_visibility.h"
#include "report/definition/report_definition.h"
#include "report/fields/special_fields.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// An object without a field, or with a field of another class, makes the cast null and so counts
// as no page number.
bool showsPageNumber(const RDReportObject& object) {
  const auto* field = dynamic_cast<const RDSpecialVarFieldDefinition*>(object.GetFieldDefinition());
  return field && field->GetSpecialType() == vrSVTPageNumber;
}

}  // namespace

// The comparisons are strict, so rectangles that merely touch do not overlap: one that ends at 100
// and one that begins at 100 can stand side by side.
bool Overlap(const Rect& a, const Rect& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

ErrorCode ShowSection(ExpertBuild& build, const RDSection& section) {
  if (!section.GetSectionOptions()->suppress) return 0;
  return ReportExpertInfo::RunCommand(std::make_unique<ShowHideSectionCommand>(build.document, section));
}

// The caller keeps the command. The new object is looked up by the command's location, which is
// why that happens after Do. If Check or Do fails, the caller's pointer stays as it was.
ErrorCode InsertObject(ExpertBuild& build, InsertObjectCommand&& insert, RDReportObject*& object) {
  if (auto e = insert.Check()) return e;
  if (auto e = insert.Do()) return e;
  object = GetObjectAtLocation(build.report, insert.GetLocation());
  return object ? 0 : QMSetError(error::notSupported);
}

// Gives 0 for a section without objects that count. Page numbers do not count here.
int32_t LowestObjectBottom(const RDSection& section, const RDReportObject* skipped) {
  int32_t lowest = 0;
  for (auto& object : section.GetObjects())
    if (object.get() != skipped && !showsPageNumber(*object))
      lowest = std::max(lowest, object->GetContentRect().bottom);
  return lowest;
}

// The place moves straight down and keeps its left edge. With a wanted top of 100 and a lowest
// bottom of 500 the shift is 400 plus kGap, so the new top is 500 plus kGap. An object that is
// being moved is passed as moved, so that it does not stand in its own way.
Rect FindFreePlace(const RDSection& section, const Rect& wanted, const RDReportObject* moved) {
  const bool isFree = std::ranges::none_of(section.GetObjects(), [&](auto& object) {
    return object.get() != moved && Overlap(object->GetContentRect(), wanted);
  });
  if (isFree) return wanted;
  return wanted.moved({0, LowestObjectBottom(section, moved) + ExpertBuild::kGap - wanted.top});
}

}  // namespace vr
