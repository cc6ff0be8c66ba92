// Shows one summary of a cross-tab, by its outermost row, its outermost column, or both.
//
//   290 { number of the cross-tab, layout, summary, subdivided, bound }   291
//
// "Bound" says that there was a cross-tab when this was stored. It is sought again after loading.
#pragma once
#include "charts/data/value_grid_definition.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDCrossTabObject;

class RDCrossTabValueGridDefinition : public RDValueGridDefinitionBase {
 public:
  explicit RDCrossTabValueGridDefinition(RDReportDefinition&);
  RDCrossTabValueGridDefinition(RDReportDefinition&, RDCrossTabObject&, size_t summary, GridLayout,
                                bool subdivided);
  ~RDCrossTabValueGridDefinition() override;

  ValueGridKind GetKind() const override { return ValueGridKind::CrossTab; }
  RDCrossTabObject* GetCrossTabObject() const { return crossTab_; }  // null if it has gone
  void SetCrossTabObject(RDCrossTabObject*);

  // What the chart or map shows of the cross-tab as that is now.
  GridLayout GetLayoutMode() const;
  void SetLayoutMode(GridLayout layout) { layout_ = layout; }
  // Whether a second group divides the first. Also: GetSubdivideFlag.
  bool IsSubdivided() const;
  void SetSubdivided(bool subdivided) { subdivided_ = subdivided; }

  RDFieldDefinition* GetSummarizedField() const;  // the summary; null without a cross-tab or a summary
  size_t GetSummaryIndex() const;                 // 0 without one
  void SetSummaryIndex(size_t);

  uint16_t GetShownLevel() const override;
  // A cross-tab in a group within its own area stands there many times. Then it shows all of them together.
  bool ShowsSeveralCrossTabs() const { return crossTabLevel() > level_; }

  size_t GetConditionCount() const override { return subdivided_ ? 2 : 1; }
  bool IsComplete() const override { return layout_ != GridLayout::None && GetSummarizedField(); }
  const RDReportObject* GetShownGrid() const override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode ResolveAfterLoad() override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&) override;

  struct Stored;

 private:
  ErrorCode LoadTSLVBody(QMTSLVStream&) override;
  Stored toStored() const;
  void takeStored(const Stored&);
  uint16_t crossTabLevel() const;  // of the area in which the cross-tab stands

  RDCrossTabObject* crossTab_ = nullptr;
  GridLayout layout_ = GridLayout::Columns;
  bool subdivided_ = false, bound_ = false;
  uint8_t gridNumber_ = 0;  // by which it finds the cross-tab again
  size_t summary_ = 0;
  struct Shown {
    bool isKnown = false;  // There was a summary; it may have gone since.
    FieldReference summary{nullptr, CountedAs::Nothing}, ofField{nullptr, CountedAs::Nothing};
  } shown_;
};

}  // namespace vr
