// A cross-tab in a section: summaries by groups of rows and groups of columns.
//
//   185 { 184 { ... }, grand totals, widths of total labels, flags of the grand totals' lines }   parts   186
#pragma once
#include "engine/grids/cross_tab_definition.h"
#include "engine/grids/object/grid_object.h"

namespace vr {

extern const ObjectKind kCrossTabObjectKind;

class RDCrossTabObject : public RDGridObjectOf<CrossTabContents> {
 public:
  RDCrossTabObject();  // Makes an empty object, to be filled by reading.
  // The next two functions make a cross-tab. CreateDefault gives it only its grand totals; null if the report
  // can take no more.
  static std::unique_ptr<RDCrossTabObject> CreateDefault(RDSection&);
  static std::unique_ptr<RDCrossTabObject> CreateFromExpert(RDSection&, std::unique_ptr<RDCrossTabStyle>);
  ~RDCrossTabObject() override;

  RDCrossTabDefinition& GetDefinition() const { return static_cast<RDCrossTabDefinition&>(*definition_); }
  RDCrossTabStyle& GetStyle() const { return GetDefinition().GetStyle(); }
  // [Axis::Columns] is the grand-total column, whose colour clients know as RowGrandTotalColor.
  Color GetGrandTotalColour(Axis) const;
  void SetGrandTotalColour(Axis, Color);

  // ---- CrossTabContents. Groups are counted through the rows, then the columns.
  size_t GetDataKindCount() const override;
  ErrorCode RemoveEmptyGroups() override;
  void CollectValueGridFields(FieldCollector&) const override;
  size_t GetGroupCount() const override;
  RDGroupOptions* GetGroup(size_t index) override;
  RDGroupOptions* FindGroup(GroupOwner rowOrColumn, uint8_t index) override;
  RDFieldDefinition* GetRankingSummary(const RDGroupOptions&) const override;
  bool RemoveField(const RDFieldDefinition*) override;
  void Refresh() override;

  // ---- RDGridObject
  ErrorCode StoreLayout(QMArchive&) override;
  ErrorCode LoadLayout(QMArchive&) override;
  int32_t GetRowLabelBandWidth() const override;
  int32_t GetColumnLabelBandHeight() const override;
  int32_t GetGridLineWidth(GridLineKind) const override;  // A hidden grand total's line takes no room.

  // ---- RDReportObject
  const ObjectKind& kind() const override { return kCrossTabObjectKind; }
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  void listLines(std::vector<GridLine>&) const override;  // also those beside the grand totals
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;

 private:
  RDCrossTabObject(RDSection&, std::unique_ptr<RDCrossTabStyle>);
  ErrorCode storeContents(QMArchive&);
  ErrorCode loadContents(QMArchive&, RDSection*);
  int32_t shownLabels(Axis, int32_t band, GridLineKind betweenLevels) const;
};

}  // namespace vr
