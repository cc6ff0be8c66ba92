// What a chart shows, and its style.
//
//   296   284 ... 285   289 { style }   297
//
// The records from 284 to 285 are the data, which the base class stores.
#pragma once
#include "charts/chart/chart_style.h"
#include "charts/data/analysis_definition.h"
#include "charts/data/cross_tab_value_grid.h"

namespace vr {

class RDChartDefinition : public RDAnalysisObjectDefinition {
 public:
  explicit RDChartDefinition(RDReportDefinition* report = nullptr) : RDAnalysisObjectDefinition(report) {}
  RDChartDefinition(RDReportDefinition&, std::unique_ptr<RDValueGridDefinitionBase>, Ref<RDChartStyle>);

  RDChartStyle* GetChartStyle() const { return style_.get(); }  // null only while it is read
  void SetChartStyle(Ref<RDChartStyle> style) { style_ = std::move(style); }
  void UpdateStyleFromData();  // Makes its default titles anew.

  ErrorCode ResolveAfterLoad() override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  uint16_t GetFirstTag() const override;
  ErrorCode LoadTSLVBody(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection*) override;
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form: older_charts.cpp.

 protected:
  // What the older form says of any data.
  struct OlderData {
    GridLayout layout;
    bool subdivided;           // A second group divides the first.
    RDFieldDefinition* value;  // null for none
  };
  // Makes the value grid of them. The classes of older charts override it (older_charts.cpp).
  virtual ErrorCode makeOlderGrid(const OlderData&, std::unique_ptr<RDValueGridDefinitionBase>&) const;

 private:
  void UpgradeOldForm();  // that of a detail grid: IsOldForm

  Ref<RDChartStyle> style_;
};

}  // namespace vr
