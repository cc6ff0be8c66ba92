#include "report/commands/fields/field_followers.h"

#include <unordered_map>

#include "framework/objects/archive.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/running_total.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"

namespace vr {
namespace {

class RestsOn {
 public:
  explicit RestsOn(const RDFieldDefinition& field) : field_(field) {}
  bool operator()(RDFieldDefinition& other) {
    const auto [known, isNew] = known_.try_emplace(&other, false);
    if (!isNew) return known->second;
    FieldCollector fields;
    other.EnumerateFields(fields, kAllFields);
    return known->second = fields.Contains(&field_);
  }

 private:
  const RDFieldDefinition& field_;
  std::unordered_map<const RDFieldDefinition*, bool> known_;
};

}  // namespace

ErrorCode FieldFollowers::keepDuring(const RDFieldDefinition& field,
                                     const std::function<ErrorCode()>& change) {
  const RDReportDefinition& report = *field.GetReportDefinition();
  std::vector<std::pair<FieldReferenceTo<RDSummaryFieldDefinitionBase>, Total>> totals;
  std::vector<Shown> shown;
  RestsOn restsOn(field);
  for (FieldKind kind : {FieldKind::Summary, FieldKind::RunningTotal})
    for (RDFieldDefinition* one : report.GetFieldManager().GetFields(kind)) {
      auto& total = static_cast<RDSummaryFieldDefinitionBase&>(*one);
      if (!restsOn(total)) continue;
      Total& kept =
          totals.emplace_back(FieldReferenceTo(nullptr, &total, CountedAs::Nothing), Total()).second;
      kept.operation = total.GetSummaryOperation();
      kept.parameter = total.GetOperationParameter();
      if (const RDFieldDefinition* second = total.GetSecondarySummarizedField())
        if (auto e = SnapshotField(report, *second, kept.second.emplace())) return e;
    }
  for (const RDSection* section : report.GetSections())
    for (auto& one : section->GetObjects()) {
      const auto* object = dynamic_cast<const RDFieldObject*>(one.get());
      if (!object || !object->GetFieldDefinition() || !restsOn(*object->GetFieldDefinition())) continue;
      Shown& kept = shown.emplace_back();
      kept.location = report.GetObjectLocation(*object);
      kept.type = object->GetFieldDefinition()->GetValueType();
      kept.toolTip = (*object->GetObjectFormat())->toolTipText;
      kept.highlighting = object->GetHighlightingConditions();
      if (auto e = kept.format.write(
              report, [&](QMArchive& archive) { return object->GetFieldFormat()->WriteArchive(archive); }))
        return e;
    }
  if (auto e = change()) return e;

  totals_.clear();
  for (auto& [total, kept] : totals) {
    if (!total || total->GetSummaryOperation() == kept.operation) continue;
    if (auto e = SnapshotField(report, *total, kept.changed)) return e;
    totals_.push_back(std::move(kept));
  }
  std::erase_if(shown, [&](const Shown& kept) {
    const RDReportObject* object = report.GetObjectAtLocation(kept.location);
    const RDFieldDefinition* now = object ? object->GetFieldDefinition() : nullptr;
    return !now ||
           (now->GetValueType() == kept.type && (*object->GetObjectFormat())->toolTipText == kept.toolTip);
  });
  shown_ = std::move(shown);
  return 0;
}

ErrorCode FieldFollowers::restore(RDReportDefinition& report) const {
  for (const Total& kept : totals_) {
    FieldReference field(nullptr, CountedAs::Hold), second(nullptr, CountedAs::Hold);
    if (auto e = RestoreField(report, kept.changed, field)) return e;
    if (kept.second)
      if (auto e = RestoreField(report, *kept.second, second)) return e;
    auto& total = static_cast<RDSummaryFieldDefinitionBase&>(*field);
    total.SetOperationParameter(kept.parameter);
    total.SetSecondarySummarizedField(second.get());
    total.SetSummaryOperation(kept.operation, false);
    total.UpdateValueTypeAndNotify();
  }
  for (const Shown& kept : shown_) {
    auto* object = dynamic_cast<RDFieldObject*>(report.GetObjectAtLocation(kept.location));
    if (!object) return QMSetError(error::notSupported);
    RDFieldFormat format;
    if (auto e =
            kept.format.read(report, [&](QMArchive& archive) { return format.ReadArchive(archive, report); }))
      return e;
    if (auto e = report.SetFieldObjectValue(*object, format)) return e;
    if (auto e = object->SetHighlightingConditions(kept.highlighting)) return e;
    object->SetToolTipText(kept.toolTip);
  }
  return 0;
}

}  // namespace vr
