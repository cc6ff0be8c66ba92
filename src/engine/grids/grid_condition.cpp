/*
 * Keeps the group options behind a row or column of a cross-tab, answers questions about them and
 * stores them. Attach ties the options to their group by a number made from the grid and the
 * group, so it has to run again when either the number or the options change. The record form
 * stores the options always and is attached later by the grid; the archive form begins with a flag
 * and attaches at once.
 */
#include "engine/grids/grid_condition.h"

#include "engine/grids/object/grid_object.h"
#include "framework/objects/archived_class.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kConditionTag = 223, kConditionEndTag = 224;

}  // namespace

void RDGridGroupCondition::BindLabelObject(RDFieldObject& label) {
  // A formula of the label that does not fit the new field stays stale, and says why when it runs.
  static_cast<void>(label.SetFieldDefinition(GetGroupNameField()));
}

// ---- Cross-tabs

RDFieldDefinition* RDCrossTabGroupCondition::GetGroupNameField() const {
  return options_.GetGroupNameField();
}

void RDCrossTabGroupCondition::Attach(RDGridGroup& group) {
  // A group outside a grid has no number to attach by. Otherwise grid 3 and group 2 give 3 * 256 +
  // 2 = 770, which works as long as the group number stays below 256.
  if (!group.GetDefinition()) return;
  const RDGridObject& grid = group.GetDefinition()->GetGridObject();
  // The grid's number in the high byte tells its groups from those of other grids.
  options_.Attach(group.IsRow() ? GroupOwner::Row : GroupOwner::Column,
                  uint16_t(grid.GetGridNumber() << 8 | group.GetGroupNumber()), grid.GetReportDefinition(),
                  /*attached=*/true);
}

bool RDCrossTabGroupCondition::IsSubtotalSuppressed() const {
  return options_.groupFlags[kSuppressSubtotalFlag];
}

bool RDCrossTabGroupCondition::IsLabelSuppressed() const {
  return options_.groupFlags[kSuppressLabelFlag];
}

bool RDCrossTabGroupCondition::IsSpecifiedOrder() const {
  return options_.GetSortDirection() == vrSpecifiedOrder;
}

void RDCrossTabGroupCondition::CollectOrderField(std::vector<RDFieldDefinition*>& fields,
                                                 bool customOrder) const {
  RDFormulaFieldDefinition* formula = options_.GetSpecifiedOrderFormula();
  // The formula is added to what the list already holds. A group without one adds nothing.
  if (formula && options_.HasCustomGroupOrder() == customOrder) fields.push_back(formula);
}

// ---- Stored forms

ErrorCode RDCrossTabGroupCondition::SaveTSLV(QMTSLVStream& stream) {
  // The opening tag is a bare mark as well, so the options stand between two marks and not inside
  // a record.
  if (auto e = writeEndMark(stream, kConditionTag)) return e;
  if (auto e = options_.SaveToStream(stream)) return e;
  return writeEndMark(stream, kConditionEndTag);
}

ErrorCode RDCrossTabGroupCondition::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = readEndMark(stream, kConditionTag)) return e;
  if (auto e = options_.LoadFromStream(stream, nullptr)) return e;
  return readEndMark(stream, kConditionEndTag);
}

ErrorCode RDCrossTabGroupCondition::SerializeEx(QMArchive&) {
  return QMSetError(error::notSupported);
}

ErrorCode RDCrossTabGroupCondition::StoreToArchive(QMArchive& archive) const {
  // Without a condition field only a false flag is written, and reading stops after it.
  const bool isGroup = GetConditionField();
  if (auto e = archive.WriteBool(isGroup)) return e;
  return isGroup ? options_.StoreToMemoryArchive(archive) : 0;
}

ErrorCode RDCrossTabGroupCondition::LoadFromArchive(QMArchive& archive, RDSection* section,
                                                    RDGridGroup& group) {
  uint16_t isGroup = 0;
  std::unique_ptr<RDGroupOptions> options;
  // For a false flag this returns 0 and leaves the present options as they are.
  if (auto e = archive.ReadWord(isGroup); e || !isGroup) return e;
  if (!section) return QMSetError(error::notSupported);
  if (CreateArchived(archive, options) ||
      options->LoadFromMemoryArchive(archive, *section->GetReportDefinition(), section))
    return QMSetError(error::notSupported);
  // The options were read into a separate object, so an error before this point has not touched
  // the present ones.
  options_ = *options;
  Attach(group);
  return 0;
}

}  // namespace vr
