#include "report/commands/fields/field_followers.h"

#include <algorithm>
#include <unordered_map>

#include "framework/objects/archive.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/commands/command_steps.h"
#include "report/commands/objects/followers.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
#include "report/objects/formatted_fields.h"
#include "report/objects/object_format.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Whether a field, or what an object shows, rests on one of the leaders: the fields that change.
class MayFollow {
 public:
  explicit MayFollow(std::vector<const RDFieldDefinition*> leaders) : leaders_(std::move(leaders)) {}
  bool operator()(RDFieldDefinition& other) {
    // The answer is "no" until it is found, so that fields which rest on each other come to an end.
    const auto [known, isNew] = known_.try_emplace(&other, false);
    bool& follows = known->second;
    if (!isNew) return follows;
    follows = restsOnLeader(other, &RDFieldDefinition::EnumerateFields);
    // A group's name has the type of what the group is formed on.
    const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&other);
    RDFieldDefinition* condition = name ? name->GetConditionField() : nullptr;
    if (condition && !follows) follows = (*this)(*condition);
    return follows;
  }
  bool operator()(const RDReportObject& object) const {
    return restsOnLeader(object, &RDReportObject::GetUsedFields);
  }

 private:
  template <class T, class Collect>
  bool restsOnLeader(T& user, Collect collect) const {
    if (leaders_.empty()) return false;
    FieldCollector fields;
    (user.*collect)(fields, kAllFields);
    const auto isNamed = [&](const RDFieldDefinition* leader) {
      return fields.Contains(leader);
    };
    return std::ranges::any_of(leaders_, isNamed);
  }

  std::vector<const RDFieldDefinition*> leaders_;
  std::unordered_map<const RDFieldDefinition*, bool> known_;
};

// Answers the groups of the report, then those of its cross-tabs.
std::vector<RDGroupOptions*> allGroups(const RDReportDefinition& report) {
  std::vector<RDGroupOptions*> groups;
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    groups.push_back(&group->GetGroupOptions());
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects())
      if (auto* crossTab = dynamic_cast<CrossTabContents*>(object.get()))
        for (size_t i = 0; i < crossTab->GetGroupCount(); ++i) groups.push_back(crossTab->GetGroup(i));
  return groups;
}

}  // namespace

ErrorCode FieldFollowers::keepDuring(const RDFieldDefinition& field,
                                     const std::function<ErrorCode()>& change) {
  return keepDuring(*field.GetReportDefinition(), {&field}, change);
}

ErrorCode FieldFollowers::keepDuringArrival(RDReportDefinition& report,
                                            const std::function<ErrorCode()>& make) {
  return keepDuring(report, {}, make);
}

// Faulty formulas may compile after the change, so what rests on them may change too: they are leaders.
ErrorCode FieldFollowers::keepDuring(RDReportDefinition& report,
                                     std::vector<const RDFieldDefinition*> leaders,
                                     const std::function<ErrorCode()>& change) {
  std::vector<std::pair<FieldReferenceTo<RDSummaryFieldDefinitionBase>, Total>> totals;
  std::vector<Shown> shown;
  std::vector<FormulaReference> faulty;
  for (RDFormulaFieldDefinition* formula : FindFaultyFormulas(report)) {
    faulty.emplace_back(nullptr, formula, CountedAs::Nothing);
    leaders.push_back(formula);
  }
  MayFollow mayFollow(std::move(leaders));
  for (FieldKind kind : {FieldKind::Summary, FieldKind::RunningTotal})
    for (RDFieldDefinition* one : report.GetFieldManager().GetFields(kind)) {
      auto& total = static_cast<RDSummaryFieldDefinitionBase&>(*one);
      if (!mayFollow(total)) continue;
      Total& kept =
          totals.emplace_back(FieldReferenceTo(nullptr, &total, CountedAs::Nothing), Total()).second;
      kept.operation = total.GetSummaryOperation();
      kept.parameter = total.GetOperationParameter();
      kept.type = total.GetValueType();
      if (const RDFieldDefinition* second = total.GetSecondarySummarizedField())
        if (auto e = SnapshotField(report, *second, kept.second.emplace())) return e;
    }
  for (const RDReportObject* object : allObjects(report)) {
    const std::vector<FormattedField> fields = formattedFields(*object);
    for (int32_t i = 0; i < std::ssize(fields); ++i) {
      if (!fields[i].field || !mayFollow(*fields[i].field)) continue;
      Shown& kept = shown.emplace_back();
      kept.location = GetObjectLocation(report, *object);
      kept.index = i;
      kept.type = fields[i].field->GetValueType();
      kept.toolTip = (*object->GetObjectFormat())->toolTipText;
      if (const auto* fieldObject = dynamic_cast<const RDFieldObject*>(object))
        kept.highlighting = fieldObject->GetHighlightingConditions();
      if (auto e = kept.format.write(
              report, [&](QMArchive& archive) { return fields[i].format->WriteArchive(archive); }))
        return e;
    }
  }
  if (auto e = charts_.keepIf(report, [&](const AnalysisContents& chart) {
        return mayFollow(dynamic_cast<const RDReportObject&>(chart));
      }))
    return e;
  groupConditions_.clear();
  for (const RDGroupOptions* group : allGroups(report)) groupConditions_.push_back(group->GetCondition());
  if (auto e = faulty_.keep(report)) return e;
  const ErrorCode failure = change();
  if (!failure)
    for (const FormulaReference& formula : faulty)
      if (formula && !formula->IsCompiled())
        static_cast<void>(formula->Compile());  // It may still be faulty.

  totals_.clear();
  for (auto& [total, kept] : totals) {
    if (!total || (total->GetSummaryOperation() == kept.operation && total->GetValueType() == kept.type))
      continue;
    if (auto e = SnapshotField(report, *total, kept.changed)) return e;
    totals_.push_back(std::move(kept));
  }
  if (failure) {
    // The field is as it was. But what follows it has changed twice, and need not have come back by itself.
    shown_ = std::move(shown);
    return recoverFrom(failure, *report.GetDocument(), [&] { return restore(report); });
  }
  // What looks the same as before needs no undo.
  std::erase_if(shown, [&](const Shown& kept) {
    const RDReportObject* object = GetObjectAtLocation(report, kept.location);
    const std::vector<FormattedField> fields =
        object ? formattedFields(*object) : std::vector<FormattedField>();
    const FormattedField now = kept.index < std::ssize(fields) ? fields[kept.index] : FormattedField();
    Snapshot format;
    return !now.field ||
           (now.field->GetValueType() == kept.type &&
            (*object->GetObjectFormat())->toolTipText == kept.toolTip &&
            !format.write(report, [&](QMArchive& archive) { return now.format->WriteArchive(archive); }) &&
            format == kept.format);
  });
  shown_ = std::move(shown);
  return 0;
}

ErrorCode FieldFollowers::restore(RDReportDefinition& report,
                                  const std::function<ErrorCode()>& takeBack) const {
  std::vector<FieldReference> restored;
  const auto giveOperationBack = [&](const Total& kept, RDFieldDefinition& field) -> ErrorCode {
    FieldReference second(nullptr, CountedAs::Hold);
    if (kept.second)
      if (auto e = RestoreField(report, *kept.second, second)) return e;
    auto& total = static_cast<RDSummaryFieldDefinitionBase&>(field);
    total.SetOperationParameter(kept.parameter);
    total.SetSecondarySummarizedField(second.get());
    total.SetSummaryOperation(kept.operation, false);  // Its type follows below.
    return 0;
  };
  for (const Total& kept : totals_) {
    FieldReference& total = restored.emplace_back(nullptr, CountedAs::Hold);
    if (auto e = RestoreField(report, kept.changed, total)) return e;
    if (auto e = giveOperationBack(kept, *total)) return e;
  }
  if (takeBack) {
    if (auto e = takeBack()) return e;
    // On its way back, the field may have had a type that does not go with the operation.
    for (size_t i = 0; i < totals_.size(); ++i)
      if (restored[i])
        if (auto e = giveOperationBack(totals_[i], *restored[i])) return e;
  }
  // The formulas come between: one of them may be all that uses a total, and another what the total sums up,
  // and takes its type from.
  if (auto e = faulty_.restore(report)) return e;
  for (const FieldReference& total : restored)
    if (total) static_cast<RDSummaryFieldDefinitionBase&>(*total).UpdateValueTypeAndNotify();
  const std::vector<RDGroupOptions*> groups = allGroups(report);
  for (size_t i = 0; i < std::min(groups.size(), groupConditions_.size()); ++i) {
    if (groups[i]->GetCondition() == groupConditions_[i]) continue;
    const RDFieldDefinition* field = groups[i]->GetConditionField();
    if (field && ConditionNeedsOriginalOrder(field->GetValueType(), groupConditions_[i]))
      groups[i]->SetSortDirection(vrOriginalOrder);
    groups[i]->SetCondition(groupConditions_[i]);
    // The pair has these options already: it tells those who show its group. A cross-tab's groups have no
    // pair: their places lie behind those of the report's groups.
    if (RDGroupAreaPair* group = report.GetGroupAreaPair(uint16_t(i))) group->SetGroupCondition(*groups[i]);
  }
  takeStylesFromData(report);  // The subtitle of a chart names the group in which it stands, if that is a text.
  if (auto e = charts_.restore(report)) return e;
  for (const Shown& kept : shown_) {
    RDReportObject* shows = GetObjectAtLocation(report, kept.location);
    auto* object = dynamic_cast<RDFieldObject*>(shows);
    auto* text = dynamic_cast<RDTextObject*>(shows);
    RDFieldElement* element = text ? text->GetFieldElement(kept.index) : nullptr;
    if (!object && !element) return QMSetError(error::notSupported);
    RDFieldFormat format;
    if (auto e =
            kept.format.read(report, [&](QMArchive& archive) { return format.ReadArchive(archive, report); }))
      return e;
    if (element) {
      element->SetFieldFormat(format);
      text->InvalidateLayout();
      TellObjectChanged(*text, ChangeTextFormat);
      continue;
    }
    if (auto e = SetFieldObjectValue(report, *object, format)) return e;
    if (auto e = object->SetHighlightingConditions(kept.highlighting)) return e;
    object->SetToolTipText(kept.toolTip);
  }
  return 0;
}

}  // namespace vr
