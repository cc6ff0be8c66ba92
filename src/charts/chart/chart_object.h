// A chart in a section. charts/data/analysis_object.h has all that it shares with maps, also its records.
//
//   180 { 179 { ... }  natural size }   parts   definition   181
//
// chart_object.cpp has the bodies, but for CreateFormattedObject, which lies beside the formatted object.
#pragma once
#include "charts/chart/chart_definition.h"
#include "charts/data/analysis_object.h"
#include "charts/values/analysis_grid.h"

namespace vr {

extern const ObjectKind kChartObjectKind;

class RDChartObject : public RDAnalysisObject {
 public:
  RDChartObject() = default;  // Makes an empty object, to be filled by reading.
  RDChartObject(RDSection&, Ref<RDChartDefinition>);

  RDChartDefinition* GetChartDefinition() const { return static_cast<RDChartDefinition*>(GetDefinition()); }
  RDChartStyle* GetChartStyle() const;  // null without a definition

  // The values that a chart shows while there are no data. Null without a definition.
  const DSAnalysisGrid* GetSampleValues() const;
  // Does what the style has left to do before a drawing in that rectangle. The sample values are then in the
  // graph. Answers false if there is nothing to draw.
  bool PrepareGraph(QMDrawContext&, const Rect&, RDChartStyle&) const;

  const ObjectKind& kind() const override { return kChartObjectKind; }
  void UpdateStyleFromData() override;
  // False if a chart of that type would lack values, or leave some out.
  bool CanShowDataAs(const ChartStyleSettings&) const;
  bool RemoveField(const RDFieldDefinition*) override;  // False also if its type then lacks values.
  ErrorCode StoreData(QMArchive&) const override;
  ErrorCode LoadData(QMArchive&) override;
  ErrorCode UpdateAfterChange() override;  // A chart does not stay in a page header or footer.
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form: older_charts.cpp.

 protected:
  Ref<RDAnalysisObjectDefinition> makeDefinition(RDReportDefinition* report) const override {
    return makeRef<RDChartDefinition>(report);
  }

 private:
  mutable Ref<DSAnalysisGrid> sample_;
};

}  // namespace vr
