// A chart on a page. The chart engine draws it, and finds what lies at a point.
#pragma once
#include "output/formatting/analysis/formatted_analysis.h"

namespace vr {

class DSChartInterface;

class PFFormattedChartObject : public PFFormattedAnalysisObject, public Pooled<PFFormattedChartObject> {
 public:
  using Pooled<PFFormattedChartObject>::operator new;
  using Pooled<PFFormattedChartObject>::operator delete;
  explicit PFFormattedChartObject(RDChartObject& chart, PFFormattedSection* section = nullptr)
      : PFFormattedAnalysisObject(chart, section) {}

  ErrorCode DrawPicture(QMDrawContext&, const Rect&) override;  // Draws the graph as it is.
  ErrorCode Save(PageContentWriter&, Point offset) override;

 private:
  ErrorCode drawAnalysis(QMDrawContext&, const Rect&) override;
  ErrorCode findDataPoint(const Rect&, Point, std::optional<DataPoint>&) const override;
  ErrorCode describePoint(const Rect&, Point, std::string&) const override;

  DSChartInstance& chart() const { return static_cast<DSChartInstance&>(*instance_); }
  // The interface, with this drawing's graph and numbers. Answers error::notSupported if there is none.
  ErrorCode bind(DSChartInterface*&) const;
};

}  // namespace vr
