// What a cross-tab shows: groups made of fields, a grand total on each side, and summaries.
#pragma once
#include "engine/grids/grid_definition.h"
#include "model/enums.h"

namespace vr {

class RDCrossTabObject;
struct CrossTabGroupDescription;
struct CrossTabSummarizedField;
struct VCrossTabDescription;
struct VCrossTabSummarizedField;

class RDCrossTabDefinition : public RDGridObjectDefinition {
 public:
  explicit RDCrossTabDefinition(RDCrossTabObject&, std::unique_ptr<RDCrossTabStyle> = nullptr);

  using RDGridObjectDefinition::GetStyle;
  RDCrossTabStyle& GetStyle() override { return *style_; }

  size_t GetGroupCount(Axis axis) const override { return GetCount(axis) ? GetCount(axis) - 1 : 0; }
  RDGridGroup* GetGroup(Axis axis, size_t i) const override { return GetAt(axis, i + 1); }
  ErrorCode Pivot() override;

  // ---- Groups. The first on a side brings the grand total along.
  ErrorCode AddGrandTotal(Axis);  // Does nothing if there is one.
  ErrorCode AddGroup(Axis, RDFieldDefinition&);
  // The place counts the grand total in.
  ErrorCode InsertGroup(Axis, size_t place, const RDGroupOptions&, std::string alias);
  const RDGroupOptions* GetGroupOptions(Axis, size_t group) const;  // null past the end
  size_t GetGroupIndex(const RDGridGroup&) const;                   // 0 also for one that is not here
  bool SharesOrderField() const;  // a row and a column are ordered by the same formula
  void NotifyOrderFields();       // tells those who depend on such formulas that these are stale
  // Names the first group whose field has no value of each record that is read, as a formula of printing time
  // has none, in error::crossTabRowFieldMissing or crossTabColumnFieldMissing.
  ErrorCode CheckGroupFields() const;

  // ---- Summaries
  ErrorCode InsertSummarizedField(size_t place, const VCrossTabSummarizedField&);
  RDFieldDefinition* GetSummarizedField(size_t) const;  // what the summary summarises

  // ---- As a whole
  void Describe(VCrossTabDescription&) const;
  ErrorCode Describe(CrossTabDescription&) const;
  // Keeps the groups and summaries that stay, with their objects. The style has its own part of this.
  ErrorCode ApplyDescription(const CrossTabDescription&);

  // For undo and the clipboard. They read into an empty definition. The contents are all but the style.
  ErrorCode StoreToArchive(QMArchive&);
  ErrorCode LoadFromArchive(QMArchive&, RDSection*);
  ErrorCode StoreContents(QMArchive&);
  ErrorCode LoadContents(QMArchive&, RDSection*);

 private:
  std::unique_ptr<RDGridCell> CreateCell() override;
  std::unique_ptr<RDGridGroup> CreateGroup(Axis) override;
  ErrorCode applyGroups(Axis, const std::vector<CrossTabGroupDescription>&,
                        std::vector<std::pair<RDGridGroup*, std::string>>& aliases);
  // A summary that no cell takes does not stay in the report beyond the reference.
  ErrorCode findOrMakeSummary(const VCrossTabSummarizedField&, FieldReference&) const;
  ErrorCode applySummaries(const std::vector<CrossTabSummarizedField>&);
  ErrorCode readSummaries(QMArchive&, RDSection&);

  std::unique_ptr<RDCrossTabStyle> style_;  // never null
};

}  // namespace vr
