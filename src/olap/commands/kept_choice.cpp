/*
 * Takes a choice apart into copies, names and an archive of its slices, and puts it together
 * again. Restore reads the slices before the heading, because it finds the heading's fields
 * through them. It leaves what is kept unchanged, so it can run any number of times after one
 * successful Keep.
 */
#include "olap/commands/kept_choice.h"

#include "olap/cubes/slice_condition.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// The grid's own selections, or the expert's, may change later.
PerAxis<RDOlapSelectionList> copySelections(const PerAxis<RDOlapSelectionList>& selections) {
  PerAxis<RDOlapSelectionList> copies;
  for (Axis axis : kAxes)
    for (const auto& selection : selections[axis]) copies[axis].push_back(CopySelection(*selection));
  return copies;
}

void copyPlacement(const OLAPItemEntry& from, OLAPItemEntry& to) {
  to.placement = from.placement;
  to.verticalSpacing = from.verticalSpacing;
  to.horizontalSpacing = from.horizontalSpacing;
}

}  // namespace

// The first heading field that is no dimension ends this before the slices are written. What is
// kept is then incomplete, so Restore may only follow an answer of 0.
ErrorCode KeptOlapChoice::Keep(const RDReportDefinition& report, const OlapGridChoice& choice) {
  dimensions_ = copySelections(choice.dimensions);
  options_ = choice.options;
  copyPlacement(choice.heading, heading_);
  shownInHeading_.clear();
  for (const FieldReference& field : choice.heading.dimensions) {
    const auto* dimension = dynamic_cast<const RDOlapDimensionFieldDefinition*>(field.get());
    if (!dimension) return QMSetError(error::notSupported);
    shownInHeading_.push_back(dimension->GetDimensionName());
  }
  // The archive gets the slices one after another without a count, so Restore needs this number to
  // know when to stop.
  sliceCount_ = choice.slices.size();
  return slices_.write(report, [&](QMArchive& archive) -> ErrorCode {
    for (const auto& slice : choice.slices)
      if (auto e = slice->StoreToArchive(archive)) return e;
    return 0;
  });
}

// Old slices and heading fields in `choice` are dropped first. After an error it may be partly
// filled, and the caller should not apply it.
ErrorCode KeptOlapChoice::Restore(const RDReportDefinition& report, OlapGridChoice& choice) const {
  choice.dimensions = copySelections(dimensions_);
  choice.options = options_;
  copyPlacement(heading_, choice.heading);
  choice.slices.clear();
  choice.heading.dimensions.clear();
  if (auto e = slices_.read(report, [&](QMArchive& archive) -> ErrorCode {
        for (size_t i = 0; i < sliceCount_; ++i) {
          auto slice = std::make_unique<RDOlapGridQualifyDimCondition>();
          if (auto e = slice->LoadFromArchive(archive, report.GetFieldManager())) return e;
          choice.slices.push_back(std::move(slice));
        }
        return 0;
      }))
    return e;
  // A heading dimension must also have a slice: if "Year" is in the heading but only "Region" is
  // sliced, this fails, although Keep accepted it. The order of the names is kept.
  for (const std::string& name : shownInHeading_) {
    const RDOlapGridQualifyDimCondition* slice = FindSlice(choice.slices, name);
    if (!slice) return QMSetError(error::notSupported);
    choice.heading.dimensions.emplace_back(nullptr, slice->GetDimensionField());
  }
  return 0;
}

}  // namespace vr
