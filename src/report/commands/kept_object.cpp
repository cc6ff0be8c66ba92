/*
 * Keeps a deleted object so that it can be rebuilt at its old place. keep copies the object as
 * data and stores beside it what has to be set again on the copy, along with faulty formulas and
 * the charts that show a grid. putBack rebuilds the object, inserts it, tells the report, and only
 * then restores the formulas and charts, which it finds through the report.
 */
#include "report/commands/kept_object.h"

#include "platform/ole/ole.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/commands/command_steps.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_walk.h"
#include "report/fields/formula_field.h"
#include "report/needs/charts.h"
#include "report/objects/blob_object.h"
#include "report/objects/formatted_fields.h"
#include "report/objects/ole_object.h"

namespace vr {

ErrorCode KeptObject::keep(RDReportObject& object) {
  const RDReportDefinition* report = object.GetReportDefinition();
  if (!report || !object.CanCopy() || object.IsSubreportObject()) return QMSetError(error::notSupported);
  // All is gathered in a local and moved over at the end, so a failure leaves what was kept
  // before.
  KeptObject kept;
  if (auto e = kept.place_.keep(object, GetObjectLocation(*report, object))) return e;
  if (kept.location().isInGrid()) return QMSetError(error::notSupported);

  auto data = std::make_shared<COleDataSource>();
  if (auto e = object.CopyToDataSource(*data, {})) return e;
  kept.data_ = std::move(data);
  kept.dispatchId_ = object.dispatchId;
  kept.shownTypes_ = shownTypesOf(object);
  if (const auto* blob = dynamic_cast<const RDBlobFieldObject*>(&object))
    kept.sample_ = Sample{blob->GetPictureData(), blob->GetStreamNumber()};
  if (const auto* ole = dynamic_cast<const RDOleObject*>(&object); ole && ole->GetItem())
    kept.item_ = ole->GetItem()->GetRecord();
  if (const auto* chart = dynamic_cast<const AnalysisContents*>(&object))
    kept.percentageLevels_ = chart->GetPercentageLevels();
  if (auto* grid = dynamic_cast<GridContents*>(&object)) {
    kept.grid_ = grid->GetIdentity();
    // Charts that show this grid are other objects of the report, so they are kept here while the
    // grid still stands.
    if (auto e = kept.charts_.keepOfGrid(object)) return e;
  }
  if (auto e = kept.keepFaultyFormulas(object)) return e;
  *this = std::move(kept);
  return 0;
}

ErrorCode KeptObject::keepFaultyFormulas(const RDReportObject& object) {
  const RDReportDefinition& report = *object.GetReportDefinition();
  FieldCollector fields;
  object.GetUsedFields(fields, {});
  for (RDFieldDefinition* field : fields) {
    // Kept are only formulas that are not compiled, yet refer to fields, and that the report finds
    // under their own name. The last condition matters because restoreOthers looks them up by
    // name.
    auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(field);
    if (!formula || formula->IsCompiled() || formula->GetReferencedFields().empty() ||
        findNamedField(report, FieldKind::Formula, formula->GetName()) != formula)
      continue;
    FaultyFormula& faulty = faulty_.emplace_back(FaultyFormula{.name = formula->GetName(), .record = {}});
    if (auto e = faulty.record.write(*formula)) return e;
  }
  return 0;
}

ErrorCode KeptObject::takeOut(RDReportObject& object) {
  // Keeping comes first: if it fails, the object is still in the report.
  if (auto e = keep(object)) return e;
  return RemoveObject(*object.GetReportDefinition(), object);
}

ErrorCode KeptObject::putBack(RDReportDefinition& report) const {
  // data_ is null if nothing was kept. The section index must exist too: in a report with four
  // sections, index 4 is refused.
  if (!data_ || location().section >= report.GetSections().size()) return QMSetError(error::notSupported);
  RDSection& section = *report.GetSections()[location().section];
  std::unique_ptr<RDReportObject> rebuilt;
  if (auto e = rebuild(section, rebuilt)) return e;
  // The definition's InsertObject would set the size again, and so round the scale of a picture anew.
  RDReportObject& object = section.InsertObject(std::move(rebuilt), location().place);
  ObjectRectNotice notice(object, &section, object.GetContentRect());
  report.Changed(ChangeObjectInserted, &notice);
  const ErrorCode failure = restoreOthers(report);
  // The object already stands in the report here, so a failure has to remove it again.
  return failure ? recoverFrom(failure, *report.GetDocument(), [&] { return RemoveObject(report, object); })
                 : 0;
}

ErrorCode KeptObject::restoreOthers(const RDReportDefinition& report) const {
  // A formula that the report no longer has is passed over, whereas a missing chart is an error.
  // For an object that is no grid, charts_ is empty and restores nothing.
  for (const FaultyFormula& faulty : faulty_)
    if (RDFieldDefinition* formula = findNamedField(report, FieldKind::Formula, faulty.name))
      if (auto e = faulty.record.read(*formula)) return e;
  return charts_.restore(report);
}

// The section is only handed to the new object here; putBack inserts it once every step has
// succeeded.
ErrorCode KeptObject::rebuild(RDSection& section, std::unique_ptr<RDReportObject>& object) const {
  if (auto e = guarded([&] { return RDReportObject::CreateFromDataObject(*data_, &section, object); }))
    return e;
  // The call can succeed and still make no object, which counts as a failure.
  if (!object) return QMSetError(error::notSupported);
  object->dispatchId = dispatchId_;
  if (auto* blob = dynamic_cast<RDBlobFieldObject*>(object.get()); blob && sample_) {
    const Size natural = *blob->GetNaturalSize();  // SetPictureData would take that of the sample.
    blob->SetPictureData(sample_->picture);
    blob->SetNaturalSize(natural);
    blob->SetStreamNumber(sample_->streamNumber);
  }
  // An embedded item must accept the kept record, otherwise the whole rebuild fails.
  if (auto* ole = dynamic_cast<RDOleObject*>(object.get()); ole && ole->GetItem())
    if (!ole->GetItem()->TakeRecord(item_)) return QMSetError(error::notSupported);
  if (auto* grid = dynamic_cast<GridContents*>(object.get())) grid->TakeIdentity(grid_);
  if (auto* chart = dynamic_cast<AnalysisContents*>(object.get()))
    chart->SetPercentageLevels(percentageLevels_);
  FitFormatsOf(*object, shownTypes_);
  return place_.apply(*object);
}

}  // namespace vr
